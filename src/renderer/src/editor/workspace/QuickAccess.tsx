// The word processor's commands in the quick access toolbar.

import { type ReactNode, useState } from 'react'
import { readPreference, writePreference } from '../../lib/preferences'
import { Btn, Icon, Popover, QuickAccess, Swatches, TEXT_COLORS, UndoSteps } from '../../ui'
import { type Command, type EditorContext, isAllowed, runCommand, useFollow } from '../actions'
import { SCREEN_COMMANDS } from '../actions/screenCommands'
import { CHECK_SPELLING } from '../tools/proofing/commands'
import { goInHistory } from '../undo/steps'

/**
 * Builds the word processor's buttons for the quick access toolbar and hands them, with a default
 * choice and a storage key, to the shared QuickAccess component. Each id in ITEMS has a label
 * there and an entry in `shown` that makes its controls. Whether undo and redo are possible is
 * followed from the editor, while the font colour is local state that is also written to the
 * preferences. Save, undo, redo, print and spelling go through runCommand; new, open and colour
 * act directly.
 */
const ITEMS_KEY = 'quorvel.quickAccess'
const COLOR_KEY = 'quorvel.quickAccess.color'
/**
 * Stands in until a colour has been stored.
 */
const FIRST_COLOR = '#c00000'

/**
 * The order of the keys is the order in which the items are handed on, since `ids` is read from
 * here. A new key also needs an entry in `shown`, or the types do not match.
 */
const ITEMS = {
  new: 'مستند جديد',
  open: 'فتح',
  save: 'حفظ',
  undo: 'تراجع',
  redo: 'إعادة',
  print: 'طباعة',
  color: 'لون الخط',
  spelling: 'التدقيق الإملائي',
} as const
type ItemId = keyof typeof ITEMS

const ids = Object.keys(ITEMS) as ItemId[]
/**
 * New, open and spelling are offered as items too, but are not among the defaults.
 */
const DEFAULTS: readonly ItemId[] = ['save', 'undo', 'redo', 'print', 'color']

export function WordQuickAccess(context: EditorContext) {
  const { editor, actions } = context
  const { viewing } = actions
  const [color, setColor] = useState(() => readPreference(COLOR_KEY) || FIRST_COLOR)
  // `viewing` comes from the actions and not from the editor, so it is given as a dependency for
  // the two answers to be worked out again when it changes.
  const { canUndo, canRedo } = useFollow(
    editor,
    () => ({
      canUndo: isAllowed(SCREEN_COMMANDS.undo, context),
      canRedo: isAllowed(SCREEN_COMMANDS.redo, context),
    }),
    [viewing],
  )

  // Remembers the colour for the button and for the next start, then applies it. The chain takes
  // focus first, so that typing goes on in the text after a click on the toolbar.
  const paint = (next: string) => {
    setColor(next)
    writePreference(COLOR_KEY, next)
    editor.chain().focus().setColor(next).run()
  }
  // A label that differs from the command's own, as undo and redo pass, brings a tip with the
  // command's real name and its first key. Otherwise the tip is left undefined.
  const command = (name: Command, label = name.label, disabled = false) => (
    <Btn
      icon={name.icon && <Icon name={name.icon} size={18} />}
      label={label}
      shortcut={name.keys?.[0]}
      tip={label === name.label ? undefined : `${name.label} (${name.keys?.[0]})`}
      disabled={disabled}
      onClick={() => runCommand(name, context)}
    />
  )

  const shown: Record<ItemId, () => ReactNode> = {
    new: () => <Btn icon={<Icon name="file" size={18} />} label="مستند جديد" onClick={actions.newDocument} />,
    open: () => (
      <Btn icon={<Icon name="folder" size={18} />} label="فتح" onClick={() => void actions.openFile()} />
    ),
    save: () => command(SCREEN_COMMANDS.save),
    // The button and the list of steps share `canUndo`, so they are disabled together. The list
    // steps back through goInHistory and not through the command.
    undo: () => (
      <>
        {command(SCREEN_COMMANDS.undo, 'تراجع سريع', !canUndo)}
        <UndoSteps disabled={!canUndo} depth={actions.undoDepth} undo={() => goInHistory(editor, 'undo')} />
      </>
    ),
    redo: () => command(SCREEN_COMMANDS.redo, 'إعادة سريعة', !canRedo),
    print: () => command(SCREEN_COMMANDS.print),
    spelling: () => command(CHECK_SPELLING),
    // The button paints with the remembered colour again; the popover beside it picks another,
    // which becomes the remembered one.
    color: () => (
      <>
        <Btn
          icon={
            <span className="rb-icon-stack">
              <Icon name="font-color" size={18} />
              <span className="rb-indicator" style={{ backgroundColor: color }} />
            </span>
          }
          label="لون الخط السريع"
          tip={ITEMS.color}
          disabled={viewing}
          onClick={() => paint(color)}
        />
        <Popover compact icon={<Icon name="chevron-down" size={12} />} label="ألوان الخط" disabled={viewing}>
          {close => (
            <Swatches
              colors={TEXT_COLORS}
              current={color}
              clearLabel="اللون التلقائي"
              onPick={next => {
                paint(next)
                close()
              }}
              onClear={() => {
                // Only the text loses its colour. The state and the preference stay, so the button
                // still paints with the last colour picked.
                editor.chain().focus().unsetColor().run()
                close()
              }}
            />
          )}
        </Popover>
      </>
    ),
  }
  const items = ids.map(id => ({ id, label: ITEMS[id], controls: shown[id]() }))
  return <QuickAccess items={items} defaults={DEFAULTS} storageKey={ITEMS_KEY} />
}
