// The clipboard commands. A paste knows this window's own copy, and then brings formulas and looks along. So it does with that of
// another window of the workbook.

import { tr } from '../../../i18n'
import { type Clip as AnyClip, clipOf, isWritingClip, readClip, writeClip } from '../../../lib/clipboard'
import { holdsPictures } from '../../../pictures'
import {
  type ClipboardCommands,
  commandGroup,
  isActiveSeen,
  isOneCell,
  type KeyBinding,
  type MenuEntry,
  rangesOf,
  type SheetController,
  selectedSize,
  takeFormats,
} from '../../commands'
import { cellCount, inReadingOrder, union } from '../../model/address'
import { type Clip, canMerge, copySteps, escapeHtml, type PasteMode, pasteSteps } from '../../model/clipboard'
import { asItStands } from '../../model/copiedCells'
import { filledBefore } from '../../model/lists/filledBefore'
import { holdsList } from '../../model/lists/movedLists'
import { joinLists } from '../../model/lists/newRecords'
import { type CellRange, MAX_ROWS } from '../../model/records'
import { eachPart, part } from '../../model/slices'
import { storedOrder } from '../../model/text/storedOrder'
import { textSteps } from '../../model/textToCells'
import { listedEntries } from '../../validation'
import { formulaSteps } from './broughtFormulas'
import { joiningPasted } from './joining'
import { copyObjects, hasObjects, holdsObjects, pasteObjects } from './objects'
import { copiedElsewhere, countCopy, isCutElsewhere, isStill, withOrigin } from './otherWindow'
import { pastePictures } from './pictures'
import { isOnePlace, placesToPaste } from './places'
import { broughtIn, htmlTableToText, mergesIn, withLooks } from './webTable'

/** Characters of pasted text for each cell, roughly. */
const FIELD_LENGTH = 8

/**
 * For a copy whose areas share neither their columns nor their rows.
 */
const SEPARATE = 'لا تُنسخ مناطق متفرقة معًا إلا إذا كانت في الأعمدة نفسها أو الصفوف نفسها.'
const ONE_CUT = 'لا تُقص إلا منطقة واحدة في كل مرة.'
/**
 * Follows a paste of cells that were cut elsewhere, since the paste here does not empty their
 * source.
 */
const STAYS = 'ما يُقص من مصنف آخر يبقى فيه أيضًا.'
/**
 * Without a full stop, as it comes last when it is joined with the notice above.
 */
const RESULTS = 'لُصقت نتائج بعض الصيغ دون صيغها'

/**
 * The selected blocks in the order of the sheet: those that stand in the same columns, or in the same rows, are copied as
 * one. Null when they cannot go together; the user is told.
 */
function blocksToCopy(ctl: SheetController, cut: boolean): CellRange[] | null {
  const { book, sheet, sel } = ctl
  const { top, left, bottom, right } = sel.range
  const areas = rangesOf(sel)
  // Measured against the active range: A1:C1 with A3:C3 has the same columns and passes, A1:A5
  // with C2:C5 passes neither check.
  const isColumn = areas.every(area => area.left === left && area.right === right)
  const isRow = areas.every(area => area.top === top && area.bottom === bottom)
  if (areas.length > 1 && (cut || !(isColumn || isRow))) {
    ctl.toast(cut ? ONE_CUT : SEPARATE)
    return null
  }
  const blocks: CellRange[] = []
  // Sorted into a copy, so the selection keeps its order. An area that touches or overlaps the
  // block before it is merged with it: A1:C1 and A2:C2 become A1:C2, while A3:C3 after A1:C1 stays
  // apart.
  for (const area of areas.toSorted(inReadingOrder)) {
    const last = blocks.at(-1)
    const isNext = last && area.top <= last.bottom + 1 && area.left <= last.right + 1
    if (isNext) blocks[blocks.length - 1] = union(last, area)
    else blocks.push(area)
  }
  // Limits taken for the whole span at once. Blocks that begin beyond them are dropped and the
  // others end there, so a selected whole column does not run to the last possible row.
  const { bottom: end, right: side } = book.clip(sheet, blocks.reduce(union))
  return blocks
    .filter(block => block.top <= end && block.left <= side)
    .map(block => ({ ...block, bottom: Math.min(block.bottom, end), right: Math.min(block.right, side) }))
}

const hasWholeColumns = ({ sel: { range } }: SheetController): boolean =>
  range.top === 0 && range.bottom === MAX_ROWS - 1

/** Of the objects that are selected, or of the cells. Undefined when the user gave it up, or was told why not. */
function copied(ctl: SheetController, cut: boolean): AnyClip | Promise<AnyClip | undefined> {
  // Counted before anything can fail, so a copy that is given up counts too.
  countCopy()
  if (hasObjects(ctl)) {
    // Without this, an earlier copy of cells would still be held as this window's own.
    ctl.set({ clip: null })
    return copyObjects(ctl, cut)
  }
  const { sheet, calc } = ctl
  const blocks = blocksToCopy(ctl, cut)
  // The user was told already. Being a promise, this makes onCopyEvent leave the event's data
  // alone, and the clip in the state stays.
  if (!blocks) return Promise.resolve(undefined)
  const isWhole = cut && hasWholeColumns(ctl)
  // Gives the clip at once or a promise of it, and the state's clip is set when reading is done.
  // Blocks are read together over their common span.
  const clip = ctl.afterReading(
    () => copySteps(sheet, calc, blocks.reduce(union), cut, blocks, isWhole || undefined),
    clip => {
      // Cells from columns apart are pasted like those of another workbook: no block of this one is behind them.
      ctl.set({ clip: blocks.some(({ left }) => left !== blocks[0].left) ? null : clip })
      // A single block alone is marked with where it comes from.
      return blocks.length > 1 ? clip : withOrigin(ctl, clip)
    },
  )
  return clip as Clip | Promise<Clip | undefined>
}

const copyToSystem = (ctl: SheetController, cut: boolean): Promise<void> => writeClip(copied(ctl, cut))

/**
 * Null when nothing was copied here or the clipboard has moved on since; the paste then goes by
 * the given text and html.
 */
const ownCopy = (ctl: SheetController, text: string, html: string): Clip | null =>
  ctl.clip && isStill(ctl, ctl.clip, { text, html }) ? ctl.clip : null

const takesFormulas = (mode: PasteMode) => mode !== 'formats' && mode !== 'values'

function pasteOwn(ctl: SheetController, copy: Clip, mode: PasteMode): unknown {
  const { book, calc, sheet, protection } = ctl
  const places = placesToPaste(ctl, asItStands(copy), mode === 'transpose')
  if (!places) return
  // Plans the steps for every place without writing. The writes come back as functions and run
  // together below.
  const read = () => eachPart(places, place => pasteSteps(book, calc, copy, sheet, place, mode))
  return ctl.applyPlanned('cells', read, writes => {
    // Planning can take a while, so the sheet that the paste was meant for is shown again first.
    if (!ctl.showSheet(sheet.id)) return
    // Remembered to tell two failures apart: if nothing was written and this has not changed, the
    // cells did not fit, and the user is told so.
    const { refusals } = protection
    const clip = asItStands(copy)
    // Has to be made before the writing and is called after it, with the ranges that were written.
    const join = joiningPasted(ctl, clip, places)
    // One transaction, so several places are undone in one step. Writes that return nothing drop
    // out.
    const written = book.transact(() => writes.flatMap(write => write() ?? []))
    if (written.length) {
      join(written, {
        areRecords: mode !== 'formats' && !(clip.cut && holdsList(sheet, written[0])),
        hasFormulas: takesFormulas(mode),
        isTransposed: mode === 'transpose',
      })
      // A cut is used up by its first paste; a copy can be pasted again.
      if (clip.cut) ctl.set({ clip: null })
      // The last place becomes the active range and the ones before it the further areas.
      ctl.selectRange(written.at(-1)!, written.slice(0, -1))
    } else if (protection.refusals === refusals) {
      void ctl.dialogs.info('تعذّر اللصق', 'الخلايا المقصوصة لا تتسع لها الورقة من هذا الموضع. لم يتغير شيء.')
    }
  })
}

function doPaste(ctl: SheetController, text: string, html: string, mode: PasteMode = 'all'): unknown {
  // A single selected cell that is hidden from view takes no paste.
  if (isOneCell(ctl.sheet, ctl.sel.range) && !isActiveSeen(ctl)) return
  // From the most to the least that is known of the source: this window's clip, a copy found in
  // another window, objects, and at last plain text or a table.
  if (ownCopy(ctl, text, html)) return pasteOwn(ctl, ctl.state.clip!, mode)
  const again = copiedElsewhere(ctl, html)
  if (again)
    return ctl.afterReading(again, found =>
      found ? pasteOwn(ctl, found, mode) : pasteForeign(ctl, text, html, mode),
    )
  if (!pasteObjects(ctl, html)) return pasteForeign(ctl, text, html, mode)
}

function pasteForeign(ctl: SheetController, text: string, html: string, mode: PasteMode): unknown {
  // A table in the html goes before the plain text, as looks and formulas can be taken from it.
  const table = /<table/i.test(html) ? htmlTableToText(html) : null
  const fields = table || text
  if (!fields || !isOnePlace(ctl)) return
  const { book, calc, sheet, protection } = ctl
  const { active, anchor } = ctl.sel
  const hidden = new Set(ctl.filteredOf())
  const hasLooks = mode === 'all' || mode === 'transpose'
  const read = function* () {
    const brought = table ? broughtIn(html, hasLooks) : undefined
    const typing = textSteps(book, sheet, fields, active, hidden, listedEntries(calc, sheet), brought)
    // Typing the fields is all that plain text, or a paste of values or formats, needs. Otherwise
    // the formulas are worked out in a second pass, and each pass is half of the progress.
    if (!table || !takesFormulas(mode)) return { ...(yield* typing), hasResults: false }
    const { writes, range } = yield* part(typing, 0, 0.5)
    return { range, ...(yield* part(formulaSteps(html, writes, range, hidden, storedOrder(book)), 0.5, 1)) }
  }
  return ctl.applyPlanned('cells', read, ({ writes, range, hasResults }) => {
    if (!ctl.showSheet(sheet.id)) return
    const { refusals } = protection
    // Must be read before the cells are written. Hidden rows are passed over and make the stretch
    // longer: 3 lines with 2 hidden rows reach over 5.
    const wasFilled = filledBefore(sheet, active, fields.split('\n').length + hidden.size)
    book.setAllowedCells(writes)
    const looks = table && withLooks(html, sheet, range, hidden, !hasLooks)
    if (looks) book.setAllowedCells(looks)
    // Left out when rows are hidden, since the rows of the table and of the sheet then no longer
    // run side by side.
    const merges = hasLooks && !hidden.size ? mergesIn(html, range) : []
    if (merges.length && canMerge(sheet, range)) book.mergeEach(sheet, range, merges)
    takeFormats(ctl, sheet, range)
    joinLists(book, sheet, calc, range, wasFilled)
    ctl.select({ active, anchor, range })
    // After a refusal by the protection, neither of the notices below is added.
    if (protection.refusals !== refusals) return
    const notices = [...(isCutElsewhere(ctl, html) ? [STAYS] : []), ...(hasResults ? [RESULTS] : [])]
    if (notices.length) ctl.toast(notices.map(tr).join(' '))
  })
}

/** Pictures go over the cells, everything else into them. */
async function pasteAny(ctl: SheetController, clip: AnyClip, mode?: PasteMode): Promise<void> {
  const { text, html } = clip
  // Objects of a sheet may come with a picture of themselves, so they are ruled out before the
  // clip is treated as pictures.
  if (!holdsObjects(html) && holdsPictures(clip)) return pastePictures(ctl, clip)
  // Plain text alone comes from elsewhere: what is copied here has both forms.
  if (text || html) ctl.cmd.pasteData(text, html || escapeHtml(text), mode)
  else ctl.toast('لا يوجد في الحافظة ما يُلصق')
}

export const CLIPBOARD = commandGroup<ClipboardCommands>({
  copy: { needs: 'cells', commits: true, run: ctl => copyToSystem(ctl, false) },
  cut: { needs: 'cells', commits: true, run: ctl => copyToSystem(ctl, true) },
  paste: {
    needs: 'cells',
    async run(ctl, mode) {
      // Reading a long list takes a moment. What is typed in it comes after the paste, which goes where it was asked for.
      const end = ctl.pendingSteps.begin()
      try {
        await pasteAny(ctl, await readClip(), mode)
      } finally {
        // In finally, so the pending step ends even when the clipboard cannot be read.
        end(true)
      }
    },
  },
  pasteData: {
    needs: 'cells',
    commits: true,
    isEntry: true,
    // An estimate in cells. An own copy counts as the larger of the block and the selection, as
    // one cell may fill many; 800 characters from elsewhere count as 100 cells.
    size(ctl, text, html) {
      const clip = ownCopy(ctl, text, html)
      return clip ? Math.max(cellCount(clip.range), selectedSize(ctl)) : text.length / FIELD_LENGTH
    },
    run: doPaste,
  },
})

/** The system's copy and cut events, while the grid has the keyboard. */
export function onCopyEvent(ctl: SheetController, event: ClipboardEvent): void {
  const clip = copied(ctl, event.type === 'cut')
  // Without data of its own the event changes nothing: a long list comes into the clipboard later.
  if (clip instanceof Promise) return void writeClip(clip)
  // Keeps the browser from putting its own selection in. This and setData have to happen while the
  // event is handled, so a clip that is still a promise goes through writeClip.
  event.preventDefault()
  event.clipboardData?.setData('text/plain', clip.text)
  event.clipboardData?.setData('text/html', clip.html)
}

export function onPasteEvent(ctl: SheetController, event: ClipboardEvent): void {
  event.preventDefault()
  // While a copy is still being written, the event may carry older data, so the paste reads the
  // clipboard itself instead.
  if (isWritingClip()) ctl.cmd.paste()
  else if (event.clipboardData) void pasteAny(ctl, clipOf(event.clipboardData))
}

export const PASTE_VALUES_KEY: KeyBinding = {
  keys: ['Ctrl+Shift+V'],
  run: ({ cmd }) => cmd.paste('values'),
}

/** Beside the original, and past the clipboard. */
export const DUPLICATE_KEY: KeyBinding = {
  keys: ['Ctrl+D'],
  when: hasObjects,
  // Calls copyObjects directly rather than through copied, which would clear the clip of cells in
  // the state.
  run: ctl => void pasteObjects(ctl, copyObjects(ctl, false).html),
}

export const clipboardMenu: MenuEntry = ({ cmd }) => [
  { label: 'قص', shortcut: 'Ctrl+X', run: () => cmd.cut() },
  { label: 'نسخ', shortcut: 'Ctrl+C', run: () => cmd.copy() },
  { label: 'لصق', shortcut: 'Ctrl+V', run: () => cmd.paste('all') },
  { label: 'لصق القيم فقط', shortcut: 'Ctrl+Shift+V', run: () => cmd.paste('values') },
  { label: 'لصق مع تبديل الصفوف والأعمدة', run: () => cmd.paste('transpose') },
]
