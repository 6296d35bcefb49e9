// The texts that the thesaurus and the translator begin with, and where their answers go.

import { storedText, type TextCell } from '../../checks'
import { rangesOf, type SheetController, typeInto } from '../../commands'
import { inReadingOrder, key } from '../../model/address'
import type { CellKey } from '../../model/records'

const FIRST_WORD = /[\p{L}\p{M}'’-]+/u
/** How far past the first cell of a selected area texts are offered. */
const MORE_ROWS = 200
const MORE_COLS = 20

export function activeWord({ cmd: { value } }: SheetController): string {
  return (typeof value === 'string' && FIRST_WORD.exec(value)?.[0]) || ''
}

export function insertSynonym(ctl: SheetController, synonym: string): void {
  if (!ctl.editing.commit('none')) return
  const { book, sheet } = ctl
  const { r, c } = ctl.sel.active
  const cell = sheet.cell(r, c)
  const text = storedText(cell)
  const v = text.replace(FIRST_WORD, () => synonym)
  if (FIRST_WORD.test(text)) ctl.apply('cells', () => book.setCell(sheet, r, c, { ...cell, v }, true))
  else typeInto(ctl, sheet, r, c, synonym)
}

export function selectedTexts(ctl: SheetController): TextCell[] {
  const { book, sheet, sel } = ctl
  const hidden = ctl.filteredOf()
  // By their cells: areas may overlap.
  const cells = new Map<CellKey, TextCell>()
  for (const range of rangesOf(sel).sort(inReadingOrder)) {
    const { top, left, bottom, right } = book.clip(sheet, range)
    for (let r = top; r <= Math.min(bottom, top + MORE_ROWS); r++) {
      if (hidden.has(r)) continue
      for (let c = left; c <= Math.min(right, left + MORE_COLS); c++) {
        const text = storedText(sheet.cell(r, c))
        if (text.trim()) cells.set(key(r, c), { r, c, text })
      }
    }
  }
  return [...cells.values()]
}

/** Into the cell of the only selected text, or a line for each where they are as many; otherwise into the active cell. */
export function insertTranslation(ctl: SheetController, translation: string): void {
  if (!ctl.editing.commit('none')) return
  const { book, sheet, sel } = ctl
  const cells = selectedTexts(ctl)
  const texts = cells.length > 1 ? translation.split(/\r?\n/) : [translation]
  const entries =
    cells.length === texts.length
      ? cells.map((cell, i) => ({ ...cell, text: texts[i] }))
      : [{ ...sel.active, text: translation }]
  ctl.apply('cells', () =>
    book.transact(() => {
      for (const { r, c, text } of entries) typeInto(ctl, sheet, r, c, text)
    }),
  )
}
