// Commands that make or begin an entry in the active cell, and going to cells by their name.

import { linkAddress } from '../../../lib/linkAddress'
import type { DialogField } from '../../../ui'
import { Ref } from '../../calc'
import {
  belowActiveCell,
  type CommitCheck,
  cellRange,
  clippedRange,
  commandGroup,
  type EntryCommands,
  isOneCell,
  type KeyBinding,
  type MenuEntry,
  metEntry,
  pinActiveCell,
  rangeSelection,
  rememberFunctions,
  type SheetController,
  selectedSize,
  takeFormats,
  typeInto,
} from '../../commands'
import { todaySerial } from '../../conditional'
import { expandMerges } from '../../grid'
import { inRange, parseRange, rangeName, splitAreas, splitReference } from '../../model/address'
import { autoSum } from '../../model/autoSum'
import { isFileLink, isOpenLink } from '../../model/checks'
import { validName } from '../../model/names'
import { type CellRange, LONGEST_TEXT } from '../../model/records'
import { sheetPrefix } from '../../model/references'
import { isFilled } from '../../model/regions'
import { seenRegion } from '../../model/spilled'
import { shownText } from '../../model/text/cellText'
import { cellToEntry, dateFormatAt, dateOrderIn } from '../../model/text/entry'
import { PARSE_LOCALE } from '../../model/text/formats'
import { shortDateIn } from '../../model/text/typedDates'
import { bothNotes } from '../../model/together/contested'
import { tellGivenWay } from '../../model/together/givingWay'
import { entriesAround } from '../../model/typing'
import type { Sheet } from '../../model/workbook'
import { cellWatch, followedText } from '../picking'

const LINK_COLOR = '#0563c1'

/**
 * A single cell is passed as its own range, a larger selection clipped. The formula that comes
 * back opens as an edit and is not committed, so that the user can still change it.
 */
function doAutoSum(ctl: SheetController, fn = 'SUM'): void {
  const { book, sheet, calc, sel } = ctl
  const single = isOneCell(sheet, sel.range)
  const entry = autoSum(book, sheet, calc, single ? cellRange(sel.active) : clippedRange(ctl), fn, (r, c) =>
    takeFormats(ctl, sheet, cellRange({ r, c })),
  )
  if (!entry) return
  const { formula } = entry
  ctl.selectCell(entry.r, entry.c)
  const isEmpty = formula.endsWith('()')
  // Without a range to offer, the caret goes between the parentheses: "=SUM()" has six characters,
  // so it stands at 5. A formula with a range has it at the end.
  const isStarted = ctl.editing.start(formula, 'edit', 'cell', formula.length - (isEmpty ? 1 : 0))
  if (isStarted && isEmpty) ctl.editing.change({ offered: formula })
}

/** Types today's date, as the dates around are typed. */
function insertDate({ sheet, sel, editing }: SheetController): void {
  // The order matters only if no date format is found for the cell itself; then the short date is
  // built from it.
  const order = dateOrderIn(sheet, cellRange(sel.active)) ?? PARSE_LOCALE
  const fmt = dateFormatAt(sheet, sel.active.r, sel.active.c) ?? shortDateIn(order)
  // The date goes in as an entry and is committed at once, provided that the edit could start.
  if (editing.start(cellToEntry({ v: todaySerial(), s: { fmt } }), 'enter')) editing.commit('none')
}

/** Cells and defined names are places in the workbook, all else is an address. Undefined where nothing could open it. */
function linkTo({ calc, sheet }: SheetController, typed: string, was = ''): string | undefined {
  // One that came with a file may lead where nothing here could.
  if (typed === was) return typed || undefined
  // A place may be typed with or without the leading #.
  const place = typed.replace(/^#/, '')
  const cells = place ? calc.block(place, sheet) : null
  // A reference is stored with its sheet's name, so that it means the same cells from anywhere. A
  // defined name goes on to the last step and is stored as # and the name.
  if (cells && !validName(place)) return `#${sheetPrefix(cells.sheet.name)}${rangeName(cells.range)}`
  // The way to a file can be corrected, though nothing here makes such links.
  if (!cells && isFileLink(was) && isFileLink(typed) && !/^www\.|@/i.test(typed)) return typed
  // A text typed with # is kept as a place even if no cells were found, and isOpenLink then
  // decides about it.
  const address = cells || typed !== place ? `#${place}` : linkAddress(typed)
  return isOpenLink(address) ? address : undefined
}

/**
 * Rows may move and others may write while the dialog is open. So the cell is pinned before the
 * question and read again after it, and what was seen at first is kept for comparison.
 */
async function addLink(ctl: SheetController): Promise<void> {
  const { book, sheet, calc } = ctl
  const { r, c } = ctl.sel.active
  const shown = shownText(sheet, calc, r, c)
  const seen = sheet.cell(r, c) ?? null
  // While the dialog is open, an address that names cells follows them when they move. Only the
  // place within the text is replaced, so a leading # stays.
  const watch = cellWatch(ctl, (text, ...shifted) => {
    const place = text.trim().replace(/^#/, '')
    return calc.block(place, sheet) ? text.replace(place, followedText(place, ...shifted)) : text
  })
  const fields = [
    { name: 'address', label: 'العنوان', en: 'Address', value: sheet.cell(r, c)?.link ?? 'https://', watch },
    { name: 'text', label: 'النص المعروض', value: shown },
  ]
  const pinned = pinActiveCell(ctl)
  const answer = await ctl.dialogs.form('ارتباط تشعبي', fields, 'إدراج')
  // Asked before the answer is looked at, so the pin is used up on cancel too; without a place
  // there is nothing to write to.
  const at = pinned()
  if (!answer || !at) return
  const address = answer.address.trim()
  const cell = sheet.cell(at.r, at.c)
  // A number or a formula stays what it is, and goes on counting in sums.
  const contents =
    answer.text === shown && shown && isFilled(cell) ? {} : { f: undefined, v: answer.text || address }
  // Undefined if the shown text was left alone in a filled cell: then only link and look change.
  // An emptied text falls back to the address.
  const typed = contents.v
  // What others have written there meanwhile stands.
  const lost = typed === undefined ? null : metEntry(sheet, at, seen, `'${typed}`)?.lost
  // An untouched address keeps the link that the cell has now, not the one it had when the dialog
  // opened.
  const link = address === fields[0].value ? cell?.link : linkTo(ctl, address, cell?.link)
  const { color, u, ...look } = cell?.s ?? {}
  const isLinkLook = !!cell?.link && color === LINK_COLOR
  // A new link takes the link colour only where the cell has none. Without a link, colour and
  // underline go only if the colour is still the link colour: a red cell keeps its red when it
  // gets a link, and its red and underline when it loses it.
  const s = link ? { ...cell?.s, color: color ?? LINK_COLOR, u: true } : isLinkLook ? look : cell?.s
  ctl.apply(
    'insertHyperlinks',
    () => book.setCell(sheet, at.r, at.c, { ...cell, ...(!lost && contents), link, s }),
    sheet,
  )
  // After the change, the user learns which text was not written because another's stands there.
  if (lost) tellGivenWay(book, [lost])
}

async function addNote(ctl: SheetController): Promise<void> {
  const { book, sheet } = ctl
  const { r, c } = ctl.sel.active
  const value = sheet.cell(r, c)?.note
  const field: DialogField = { name: 'note', label: 'نص الملاحظة', en: 'Note text', type: 'lines', value }
  const pinned = pinActiveCell(ctl)
  const answer = await ctl.dialogs.form('ملاحظة', [field], 'حفظ')
  const at = pinned()
  if (!answer || !at) return
  const cell = sheet.cell(at.r, at.c)
  // Merged from three states: the note when the dialog opened, the answer, and the note as it is
  // now. Writing the answer alone would drop what another has put there meanwhile.
  const note = bothNotes(value, answer.note.trim(), cell?.note)
  ctl.apply('cells', () => book.setCell(sheet, at.r, at.c, { ...cell, note }))
}

function pickFromList(ctl: SheetController): void {
  const entries = entriesAround(ctl.sheet, ctl.calc, ctl.sel.active.r, ctl.sel.active.c)
  const corner = belowActiveCell(ctl)
  if (!entries.length || !corner) return
  // The entries are texts, also those that would read as a number or a formula.
  const pick = (text: string) => {
    // The leading apostrophe marks a text: an entry 12 is typed as '12. The active cell is read at
    // the press, not when the menu opened.
    typeInto(ctl, ctl.sheet, ctl.sel.active.r, ctl.sel.active.c, `'${text}`)
    ctl.run.type(ctl.sheet)
  }
  ctl.openMenu(
    corner.x,
    corner.y,
    entries.map(label => ({ label, own: true, run: () => pick(label) })),
  )
}

/**
 * The cells that one part of a typed text means, or null. What reads as a range is never looked up
 * as a name.
 */
function cellsNamed(ctl: SheetController, text: string): { sheet: Sheet; range: CellRange } | null {
  if (validName(text) && !parseRange(text)) {
    const { calc, sheet } = ctl
    const { r, c } = ctl.sel.active
    // The active cell goes along because a name can be relative to the cell that uses it.
    const named = calc.named(text, { sheet, row: r, col: c }) ?? calc.resolve(text, sheet)
    // A name may also stand for a value or a formula without a place, and there is nowhere to go
    // then.
    return named instanceof Ref ? named : null
  }
  const parts = splitReference(text)
  const sheet = parts.sheet === null ? ctl.sheet : ctl.book.sheetByName(parts.sheet)
  const range = parseRange(parts.range)
  return sheet && range && range.top <= range.bottom && range.left <= range.right ? { sheet, range } : null
}

/**
 * False if the text leads nowhere; the name box then asks again. Selection and sheet stay as they
 * were in that case.
 */
function goToText(ctl: SheetController, text: string): boolean {
  // A keyword and not a name: it selects the filled region around the active cell, which stays
  // active, and widens it to whole merged cells.
  if (text === '__region') {
    const { active, anchor } = ctl.sel
    const region = seenRegion(ctl.sheet, ctl.calc, active.r, active.c)
    ctl.select({ active, anchor, range: expandMerges(ctl.sheet, region) })
    return true
  }
  // Reversed so that the last area becomes the main one: of A1, C3 and E5, `found` is E5 and the
  // others are C3 and A1.
  const [found, ...others] = splitAreas(text.trim())
    .map(part => cellsNamed(ctl, part))
    .reverse()
  // A part that means nothing gives null, whose sheet is undefined, so it fails the comparison
  // just as an area on another sheet does. The sheet is switched last, when all parts have passed.
  if (!found || others.some(other => other?.sheet !== found.sheet) || !ctl.showSheet(found.sheet.id))
    return false
  const { top, left, bottom, right } = found.range
  // Back in the order in which they were typed: A1, then C3.
  const areas = others.flatMap(other => other?.range ?? []).reverse()
  if (areas.length) ctl.select({ ...rangeSelection(found.range), areas })
  else if (top === bottom && left === right) ctl.selectCell(top, left)
  else ctl.selectRange(found.range)
  return true
}

const tellTooLong = ({ dialogs }: SheetController): Promise<void> =>
  dialogs.info('النص طويل', 'تتسع الخلية لما لا يزيد على 32767 حرفًا. اختصر النص أو وزّعه على خلايا.')

/**
 * A text of exactly the greatest length passes. For a longer one the commit waits until the notice
 * is closed and then gets 'retry'.
 */
export const checkLength: CommitCheck = (ctl, { text }) =>
  text.length > LONGEST_TEXT ? tellTooLong(ctl).then(() => 'retry') : null

/** A paste into an open entry. A whole table would hold the window up, and could not be committed. */
export function onPasteIntoEntry(ctl: SheetController, event: ClipboardEvent): void {
  // Only the pasted text is measured. One that fits goes in the usual way, and if the entry
  // becomes too long by it, checkLength stops it at the commit.
  const length = event.clipboardData?.getData('text/plain').length ?? 0
  if (length <= LONGEST_TEXT) return
  event.preventDefault()
  void tellTooLong(ctl)
}

export const ENTRY = commandGroup<EntryCommands>({
  insertFunction: {
    needs: 'cells',
    // Inserted with its open parenthesis, so that the arguments can follow at once.
    run: ({ editing }, name) => {
      rememberFunctions(`${name}(`)
      editing.insertText(`${name}(`)
    },
  },
  autoSum: { needs: 'cells', commits: true, onOneArea: true, size: selectedSize, run: doAutoSum },
  insertDate: { needs: 'cells', commits: true, run: insertDate },
  link: { needs: 'insertHyperlinks', commits: true, run: ctl => void addLink(ctl) },
  note: { needs: 'cells', commits: true, run: ctl => void addNote(ctl) },
  pickFromList: { needs: 'cells', commits: true, run: pickFromList },
  goToText: { needs: 'cells', commits: true, run: goToText },
})

export const ENTRY_KEYS: readonly KeyBinding[] = [
  {
    keys: ['Alt+ArrowDown'],
    // A cell under a validation rule is left out here, so that the key stays free for a binding of
    // its own.
    when: ({ sheet, sel: { active } }) =>
      !sheet.field('validations')?.some(({ range }) => inRange(range, active.r, active.c)),
    run: ({ cmd }) => cmd.pickFromList(),
  },
  { keys: ['Ctrl+K'], ignores: ['Shift'], run: ({ cmd }) => cmd.link() },
  { keys: ['Ctrl+;'], ignores: ['Shift'], run: ({ cmd }) => cmd.insertDate() },
  { keys: ['Alt+='], ignores: ['Shift'], run: ({ cmd }) => cmd.autoSum() },
  { keys: ['F2'], run: ({ editing }) => editing.start(null, 'edit') },
  {
    keys: ['Backspace'],
    // Opens an empty entry, and marks it as emptied only if the edit did start.
    run: ({ editing }) => editing.start('', 'enter') && editing.change({ emptied: true }),
  },
]

/**
 * Adds its lines to the menu of a cell only; in other places it gives none.
 */
export const entryMenu: MenuEntry = ({ cmd, sheet, sel: { active } }, place) =>
  place === 'cell'
    ? [
        'separator',
        { label: 'اختيار من قائمة منسدلة…', shortcut: 'Alt+↓', run: () => cmd.pickFromList() },
        {
          label: sheet.cell(active.r, active.c)?.note ? 'تعديل الملاحظة' : 'إدراج ملاحظة',
          run: () => cmd.note(),
        },
        { label: 'ارتباط…', shortcut: 'Ctrl+K', run: () => cmd.link() },
      ]
    : []
