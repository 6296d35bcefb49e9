// Help, lessons, news and support.

import { type BridgeKeys, commandGroup, type KeyBinding, type SheetController } from '../../commands'
import { SHEET_ARTICLES } from './articles'
import { SHEET_LESSONS } from './lessons'
import { FEEDBACK_DIALOG, HELP_PANES, type HelpPanel } from './panes'

export { HELP_TAB } from './HelpTab'
export { FEEDBACK_DIALOG, HELP_PANES }

interface HelpCommands {
  /**
   * Null when none of the panes in HELP_PANES is on show.
   */
  readonly panel: HelpPanel | null
  /** Closes the pane when it is the one shown. */
  show(panel: HelpPanel): void
  feedback(): void
}

declare module '../../commands/contract' {
  interface SheetCommands {
    readonly help: HelpCommands
  }
}

/**
 * Object.keys returns plain strings; the cast holds because HelpPanel is defined as the keys of
 * this same object.
 */
const PANELS = Object.keys(HELP_PANES) as HelpPanel[]

/**
 * A toggle: asking for the pane on show hides it. isShown and hide get the same object that was
 * passed to show, which works because HELP_PANES is built once.
 */
function show(ctl: SheetController, panel: HelpPanel): void {
  const pane = HELP_PANES[panel]
  if (ctl.isShown(pane)) ctl.hide(pane)
  else ctl.show(pane)
}

/**
 * `panel` is worked out from what is shown each time it is read, so there is no second state to
 * keep in step when a pane is closed by its own button.
 */
export const HELP = commandGroup<HelpCommands>(
  {
    panel: { read: ctl => PANELS.find(panel => ctl.isShown(HELP_PANES[panel])) ?? null },
    show: { needs: 'cells', commits: true, run: show },
    feedback: { needs: 'cells', commits: true, run: ctl => ctl.show(FEEDBACK_DIALOG) },
  },
  'help',
)

export const HELP_KEY: KeyBinding = {
  keys: ['F1'],
  ignores: ['Ctrl', 'Alt', 'Shift'],
  // F1 only opens. Without the test on the left, `show` would close a help pane that is already
  // there.
  run: ({ cmd: { help } }) => help.panel === 'help' || help.show('help'),
}

export const HELP_BRIDGE: BridgeKeys = {
  // Passes on the id of each article and a plain boolean for whether it has a `show`, not the
  // value itself.
  helpArticles: () => SHEET_ARTICLES.map(({ id, show }) => ({ id, show: !!show })),
  lessons: () => SHEET_LESSONS,
}
