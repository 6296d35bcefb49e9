// The commands of the Page Layout tab: the theme, the sheet's print settings and its background.

import { bridge } from '../../../../../bridge'
import { tr } from '../../../i18n'
import { shrinkPicture } from '../../../pictures'
import { THEMES } from '../../../themes'
import { clippedRange, commandGroup, type SheetController } from '../../commands'
import type { BookTheme, SheetPageSetup } from '../../model/records'
import { setTheme, themeOf } from '../../model/theme'
import type { Sheet } from '../../model/workbook'
import { selectionIds } from '../objects'
import { PAGE_SETUP_DIALOG, type SetupTab } from '../pageSetup'
import type { ArrangeCommands } from './arrange'

interface PageCommands {
  readonly theme: BookTheme
  readonly page: SheetPageSetup
  setTheme(change: Partial<BookTheme>): void
  applyNamed(id: string): void
  /** A field given as nothing is removed. A text box names its sheet: it may be left for another one. */
  setPage(fields: SheetPageSetup, sheet?: Sheet): void
  pageSetup(tab?: SetupTab): void
  customMargins(): void
  printTitles(): void
  printArea(how: 'set' | 'add' | 'clear'): void
  breaks(how: 'insert' | 'remove' | 'reset'): void
  background(remove?: boolean): void
}

declare module '../../commands/contract' {
  interface SheetCommands {
    /**
     * Merging into SheetCommands gives the layout entry the members of both interfaces, matching
     * PAGE_LAYOUT and ARRANGE, which are both registered under 'layout'.
     */
    readonly layout: PageCommands & ArrangeCommands
  }
}

/**
 * One shared object for sheets without settings; it must not be changed in place, or the change
 * would show up on all of them.
 */
const NO_SETUP: SheetPageSetup = {}
const PICTURE_FILES = ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp']
const BACKGROUND_EDGE = 800 // px

const pageOf = ({ sheet }: SheetController) => sheet.field('page') ?? NO_SETUP

/**
 * Lays the given fields over the stored ones and drops those that end up null or undefined: {
 * scale: 80 } with { scale: undefined, fitW: 1 } becomes { fitW: 1 }. Values such as 0 and false
 * are kept.
 */
function setPage(ctl: SheetController, fields: SheetPageSetup, sheet = ctl.sheet): void {
  const old = sheet.field('page') ?? NO_SETUP
  const kept = Object.entries({ ...old, ...fields }).filter(([, value]) => (value ?? null) !== null)
  const page = Object.fromEntries(kept)
  // The text comparison depends on key order. Spreading the old record first keeps its keys in
  // place, so setting a field to the value it already has writes nothing.
  if (JSON.stringify(page) !== JSON.stringify(old)) ctl.book.setSheet(sheet.id, { page })
}

/**
 * An id that matches no theme changes nothing.
 */
function applyNamed({ book }: SheetController, id: string): void {
  const theme = THEMES.find(theme => theme.id === id)
  if (theme) setTheme(book, { colors: theme.colors, fonts: theme.fonts, effect: theme.effect })
}

function pageSetup(ctl: SheetController, tab: SetupTab = 'page'): void {
  // Kinds are looked up only to decide on the chart tab; without an object map they are all
  // undefined and the tab stays out.
  const kinds = selectionIds(ctl).map(id => ctl.sheet.peek('objects')?.get(id)?.kind)
  ctl.show(PAGE_SETUP_DIALOG, { tab, chart: kinds.some(kind => kind === 'chart' || kind === 'map') })
}

function printArea(ctl: SheetController, how: 'set' | 'add' | 'clear'): void {
  const added = clippedRange(ctl)
  // With 'set', or 'add' when no area exists yet, old is the selection itself and the box below
  // equals it. Adding D4:E5 to A1:B2 gives the enclosing A1:E5, not two separate areas.
  const old = (how === 'add' && pageOf(ctl).area) || added
  const area = {
    top: Math.min(old.top, added.top),
    left: Math.min(old.left, added.left),
    bottom: Math.max(old.bottom, added.bottom),
    right: Math.max(old.right, added.right),
  }
  setPage(ctl, { area: how === 'clear' ? undefined : area })
}

function breaks(ctl: SheetController, how: 'insert' | 'remove' | 'reset'): void {
  // Works on one axis. The index is removed first, so inserting a break twice leaves one: [5, 10]
  // with 7 becomes [5, 7, 10]. Index 0 gets no break, having nothing before it. An empty list
  // becomes undefined, which makes setPage drop the field.
  const changed = (old: readonly number[] = [], at: number) => {
    const others = how === 'reset' ? [] : old.filter(index => index !== at)
    const all = how === 'insert' && at > 0 ? [...others, at] : others
    // Sorting in place is fine here because filter and spread have already made a new array. The
    // comparator is needed, as the default order would put 10 before 9.
    return all.length ? all.sort((a, b) => a - b) : undefined
  }
  const { rowBreaks, colBreaks } = pageOf(ctl)
  // Both axes change in one write: inserting at row index 4, column index 2 adds a break on each,
  // while in the first column only the row break is added.
  const { r, c } = ctl.sel.active
  setPage(ctl, { rowBreaks: changed(rowBreaks, r), colBreaks: changed(colBreaks, c) })
}

async function chooseBackground(ctl: SheetController): Promise<void> {
  // Taken before the first await, so the picture goes to the sheet the command started on even if
  // another one is active by the time the file is chosen.
  const { book, sheet } = ctl
  try {
    const file = await bridge?.openFile([{ name: tr('صورة'), extensions: PICTURE_FILES }])
    if (!file) return
    const extension = file.name.split('.').at(-1)!.toLowerCase()
    // The MIME type for both spellings is image/jpeg, so jpg has to be rewritten; the other
    // extensions in the list are used as they are.
    const type = `image/${extension === 'jpg' ? 'jpeg' : extension}`
    const background = await shrinkPicture(new Blob([file.data as BlobPart], { type }), BACKGROUND_EDGE)
    // By now the command itself has long returned, so the write goes through ctl.apply with its
    // own need and the sheet remembered above.
    ctl.apply('cells', () => book.setSheet(sheet.id, { background }), sheet)
  } catch (error) {
    // A failure to open, shrink or store the picture ends here with one message, since background
    // does not wait for this promise.
    console.error('[sheet background]', error)
    await ctl.dialogs.info('الخلفية', 'تعذّرت قراءة هذه الصورة. اختر صورة أخرى.')
  }
}

function background(ctl: SheetController, remove = false): void {
  if (remove) ctl.book.setSheet(ctl.sheet.id, { background: null })
  else void chooseBackground(ctl)
}

export const PAGE_LAYOUT = commandGroup<PageCommands>(
  {
    theme: { read: ({ book }) => themeOf(book) },
    page: { read: pageOf },
    setTheme: { needs: 'cells', run: ({ book }, change) => setTheme(book, change) },
    applyNamed: { needs: 'cells', run: applyNamed },
    setPage: { needs: 'cells', run: setPage },
    pageSetup: { needs: 'cells', commits: true, run: pageSetup },
    customMargins: { needs: 'cells', commits: true, run: ctl => pageSetup(ctl, 'margins') },
    printTitles: { needs: 'cells', commits: true, run: ctl => pageSetup(ctl, 'sheet') },
    printArea: { needs: 'cells', onOneArea: how => how !== 'clear', run: printArea },
    breaks: { needs: 'cells', run: breaks },
    background: { needs: 'cells', run: background },
  },
  'layout',
)
