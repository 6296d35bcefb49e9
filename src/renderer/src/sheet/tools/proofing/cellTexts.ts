// The texts that the thesaurus and the translator begin with, and where their answers go.

import { storedText, type TextCell } from '../../checks'
import { clippedRange, type SheetController, typeInto } from '../../commands'

const FIRST_WORD = /[\p{L}\p{M}'’-]+/u
/** How far past the selection's first cell texts are offered. */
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
  if (FIRST_WORD.test(text)) ctl.apply('cells', () => book.setCell(sheet, r, c, { ...cell, v }))
  else typeInto(ctl, sheet, r, c, synonym)
}

export function selectedTexts(ctl: SheetController): TextCell[] {
  const { top, left, bottom, right } = clippedRange(ctl)
  const hidden = ctl.filteredOf()
  const cells: TextCell[] = []
  for (let r = top; r <= Math.min(bottom, top + MORE_ROWS); r++) {
    if (hidden.has(r)) continue
    for (let c = left; c <= Math.min(right, left + MORE_COLS); c++) {
      const text = storedText(ctl.sheet.cell(r, c))
      if (text.trim()) cells.push({ r, c, text })
    }
  }
  return cells
}

/** A line for each selected text where they are as many; otherwise all of it into the active cell. */
export function insertTranslation(ctl: SheetController, translation: string): void {
  if (!ctl.editing.commit('none')) return
  const { book, sheet, sel } = ctl
  const cells = selectedTexts(ctl)
  const lines = translation.split(/\r?\n/)
  const entries =
    cells.length > 1 && cells.length === lines.length
      ? cells.map((cell, i) => ({ ...cell, text: lines[i] }))
      : [{ ...sel.active, text: translation }]
  ctl.apply('cells', () =>
    book.transact(() => {
      for (const { r, c, text } of entries) typeInto(ctl, sheet, r, c, text)
    }),
  )
}
