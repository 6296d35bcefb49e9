// The edit of a cell: how it opens, takes references and is committed. It belongs to the cell where it began.

import type { SheetSelection } from '../grid/props'
import { rangeName, union } from '../model/address'
import type { CellPosition, CellRange } from '../model/records'
import { renameSheetIn, sheetPrefix } from '../model/references'
import { entryAt } from '../model/text/entry'
import { isInText } from '../model/typing'
import type { Sheet, Workbook } from '../model/workbook'
import type { SheetController } from './controller'
import { recordEntry, wholeFormula, writeEntry, writeEverywhere } from './entryWriting'
import { readField, selectInField, writeField } from './formulaMarks'
import type { SeenCells } from './seenCells'
import { areaAt, cellSelection, isActiveSeen, type KeyMove, moveActive } from './selection'

export interface TextSpan {
  start: number
  end: number
}

export interface CellEdit {
  text: string
  /** "enter": begun by typing, so that arrows commit; "edit": arrows move the caret. */
  mode: 'enter' | 'edit'
  source: 'cell' | 'bar'
  /** The reference that pointing put in last. */
  point: TextSpan | null
  /** The cells of that reference: where it began, and the corner that arrow keys move. */
  pointed?: { sheetId: string; anchor: CellPosition; corner: CellPosition }
  /** A function that was offered without arguments: committed so, it changes nothing. */
  offered?: string
  /** Backspace has emptied the cell's entry: committed so, it empties the cell. */
  emptied?: true
  /** Where the apostrophe stands that the entry began with, as it would not have stayed a text: nobody typed it. */
  mark?: number
  caret: number
  /** Where the rest begins that another entry of the column offers: it is selected, and the next letter takes its place. */
  offeredFrom?: number
  /** Where it began: the active cell of that selection takes the entry. */
  sheetId: string
  sel: SheetSelection
  /** Other devices have filled all free rows: the entry begins a record in one that is inserted for it. */
  ownRow?: boolean
  /** Since others write in the workbook: what its user has seen of its cells. */
  seen?: SeenCells
  /** What the sheets were called when it began: a formula may still use these names. */
  sheetNames?: ReadonlyMap<string, string>
  /** The user has accepted it in spite of a check. */
  checked?: boolean
}

/** Without the rest that is only offered. */
export const asTyped = (edit: CellEdit): CellEdit =>
  edit.offeredFrom === edit.caret ? { ...edit, text: edit.text.slice(0, edit.caret) } : edit

const BEFORE_REFERENCE = /[=(,+\-*/^&<>:;،؛\s]$/
/** A formula, or a "+" that may begin one. */
const FORMULA_START = /^(=|\+$|\+(?!\d))/

/** Sheets that somebody has renamed meanwhile bear their new names in the formula. */
function withNewNames(book: Workbook, entry: string, { sheetNames }: CellEdit): string {
  if (!entry.startsWith('=') || !sheetNames) return entry
  const sheets = book.sheets()
  let text = entry
  for (const { id, name } of sheets) {
    const old = sheetNames.get(id)
    if (old && old !== name && !sheets.some(each => each.name === old)) text = renameSheetIn(text, old, name)
  }
  return text
}

/** Where the apostrophe of an edit stands after a change; undefined when it went. */
function movedMark({ text, mark }: CellEdit, { text: next, caret }: CellEdit): number | undefined {
  if (mark === undefined || next === text) return mark
  const moved = next.length - text.length + mark
  if (caret <= moved && next.endsWith(text.slice(mark))) return moved
  return next.startsWith(text.slice(0, mark + 1)) ? mark : undefined
}

/** What was typed in front of the apostrophe belongs to the text, and the apostrophe does not. */
function withoutMark(sheet: Sheet | null, { text, mark, sel: { active } }: CellEdit): string {
  if (!mark || !sheet) return text
  const v = text.slice(0, mark) + text.slice(mark + 1)
  return v.startsWith('=') ? v : entryAt(sheet, active.r, active.c, { ...sheet.cell(active.r, active.c), v })
}

export class Editing {
  /** A check waits for the user's answer. */
  #asking = false

  constructor(private readonly ctl: SheetController) {}

  get edit(): CellEdit | null {
    return this.ctl.state.edit
  }

  /** Whether a press on the grid puts a reference into the formula; in a new entry an arrow key does it too. */
  get pointing(): boolean {
    const { edit } = this
    if (!edit || !FORMULA_START.test(edit.text)) return false
    const before = edit.text.slice(0, edit.caret)
    return !!edit.point || (BEFORE_REFERENCE.test(before) && !isInText(before))
  }

  /** How many edits have ended: the formula bar then shows its cell again, also where it has not drawn the edit. */
  ended = 0

  /** Whether another sheet is shown than the one of the edited cell. */
  get away(): boolean {
    return !!this.edit && this.edit.sheetId !== this.ctl.sheet.id
  }

  /** Opens an edit of the active cell; without a text, of its own entry. False when protection refuses. */
  start(
    text: string | null,
    mode: CellEdit['mode'],
    source: CellEdit['source'] = 'cell',
    caret?: number,
  ): boolean {
    const { ctl } = this
    const { sheet } = ctl
    const row = text === null ? null : ctl.record.ownRow
    const sel = row === null ? ctl.sel : cellSelection(sheet, row, ctl.sel.active.c)
    if (!ctl.protection.mayEdit(sel.active.r, sel.active.c)) return false
    if (source === 'cell' && !isActiveSeen(ctl)) return false
    const entry = text ?? entryAt(sheet, sel.active.r, sel.active.c)
    if (row !== null) {
      ctl.set({ sel })
      ctl.record.stay(sheet, row)
    }
    const sheetNames = new Map(ctl.book.sheets().map(({ id, name }) => [id, name]))
    const place = {
      sheetId: sheet.id,
      sel,
      ownRow: row !== null,
      sheetNames,
      source: ctl.covered ? 'bar' : source,
    }
    const mark = text === null && entry.startsWith("'") ? 0 : undefined
    this.#put({ ...place, text: entry, mark, mode, point: null, caret: caret ?? entry.length })
    ctl.reveal(sel.active.r, sel.active.c)
    ctl.focusGrid()
    return true
  }

  /** Changes the open edit. With `selectTo`, the text from the caret up to there stands selected. */
  change(patch: Partial<CellEdit>, selectTo?: number): void {
    const { edit } = this
    if (!edit) return
    const next = { ...edit, ...patch }
    this.#put({ ...next, mark: movedMark(edit, next) }, selectTo)
  }

  /** Puts a text in place of a part of the edit's, and the caret after it. */
  replace({ start, end }: TextSpan, text: string, isReference = false): void {
    const { edit } = this
    if (!edit) return
    const caret = start + text.length
    const point = isReference ? { start, end: caret } : null
    this.change({ text: edit.text.slice(0, start) + text + edit.text.slice(end), caret, point })
    this.ctl.focusGrid()
  }

  /** At the caret of the open edit; without one, as the start of a formula. */
  insertText(text: string): void {
    const caret = this.edit?.caret
    if (caret === undefined) this.start(`=${text}`, 'enter')
    else this.replace({ start: caret, end: caret }, text)
  }

  point(range: CellRange, how: 'click' | 'drag'): void {
    const { top, left, bottom, right } = range
    this.#pointAt(range, { r: top, c: left }, { r: bottom, c: right }, how === 'drag')
  }

  /** From the cell pointed at last, or the one that is edited, to where `next` leads; with `extend` as far as there. */
  pointOn(next: (from: CellPosition) => CellPosition, extend: boolean): void {
    const { edit, ctl } = this
    if (!edit) return
    const { sheet } = ctl
    const { pointed } = edit
    const isNew = !edit.point || edit.caret !== edit.point.end || pointed?.sheetId !== sheet.id
    const start = this.away ? ctl.sel.active : edit.sel.active
    const corner = next(isNew ? start : pointed!.corner)
    const anchor = extend ? (isNew ? start : pointed!.anchor) : corner
    const [from, to] = [areaAt(sheet, anchor), areaAt(sheet, corner)]
    this.#pointAt(extend ? union(from, to) : { ...to, bottom: to.top, right: to.left }, anchor, corner)
    ctl.reveal(corner.r, corner.c)
  }

  #pointAt(range: CellRange, anchor: CellPosition, corner: CellPosition, isDrag = false): void {
    const { edit } = this
    if (!edit) return
    const { sheet } = this.ctl
    // A "+" on the number pad stands for the "=".
    if (edit.text.startsWith('+')) this.change({ text: `=${edit.text.slice(1)}` })
    const { point, caret } = edit
    const replaces = point && (isDrag || caret === point.end)
    const place = replaces ? point : { start: caret, end: caret }
    // The second corner of a range is on the sheet of the first.
    const isCorner = edit.text[place.start - 1] === ':'
    const name = (this.away && !isCorner ? sheetPrefix(sheet.name) : '') + rangeName(range)
    this.replace(place, name, true)
    this.change({ pointed: { sheetId: sheet.id, anchor, corner } })
  }

  cancel(): void {
    const { edit } = this
    if (edit) {
      this.#put(null)
      this.ctl.visitSheet(edit.sheetId)
    }
    this.ctl.focusGrid()
  }

  /** Writes the edit, with `all` into every selected cell. False while it stays open for a question. */
  commit(move: KeyMove | 'none' = 'down', all = false): boolean {
    const { ctl, edit } = this
    if (!edit) return true
    if (this.#asking) return false
    const sheet = ctl.book.sheet(edit.sheetId)
    const typed = wholeFormula(ctl, edit.sheetId, withoutMark(sheet, edit))
    const text = withNewNames(ctl.book, typed, edit)
    ctl.visitSheet(edit.sheetId)
    if (sheet && !edit.checked) {
      for (const check of all ? [] : ctl.lists.commitChecks) {
        const question = check(ctl, { sheet, ...edit.sel.active, text })
        if (!question) continue
        void this.#await(question, move)
        return false
      }
    }
    this.#put(null)
    if (sheet && text !== edit.offered) {
      recordEntry(ctl, edit, text, all)
      const write = all && !edit.ownRow ? writeEverywhere : writeEntry
      write(ctl, sheet, edit, text)
    }
    if (move !== 'none' && sheet === ctl.sheet) {
      ctl.set({ sel: edit.sel })
      if (!all) moveActive(ctl, move)
    }
    ctl.returnFocus()
    return true
  }

  async #await(question: Promise<'accept' | 'retry' | 'drop'>, move: KeyMove | 'none'): Promise<void> {
    this.#asking = true
    const answer = await question.finally(() => {
      this.#asking = false
    })
    if (answer === 'drop') return this.cancel()
    if (answer === 'retry') this.change({ caret: 0, point: null }, this.edit?.text.length)
    else {
      this.change({ checked: true })
      this.commit(move)
    }
    this.ctl.focusGrid()
  }

  /** The editors are written at once, not when the screen is drawn: the next key must find the new text. */
  #put(edit: CellEdit | null, selectTo?: number): void {
    const before = this.edit
    if (before && !edit) this.ended++
    this.ctl.set({ edit })
    const { cell, bar, editor } = this.ctl.focus
    const inCell = !!cell && writeField(cell, edit && editor === cell ? edit.text : '')
    const inBar = !!bar && !!edit && writeField(bar, edit.text)
    if (!edit || !editor) return
    // A caret that is right already is left alone: setting it would end a composition.
    const moved = edit.caret !== before?.caret && readField(editor).start !== edit.caret
    if ((editor === cell ? inCell : inBar) || moved || selectTo !== undefined) {
      selectInField(editor, edit.caret, selectTo)
    }
  }
}
