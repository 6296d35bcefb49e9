// The colours that mark what the formula being typed refers to.

import type { GridAddition } from '../../commands'
import type { Highlight } from '../../grid'
import { parseRange, splitReference } from '../../model/address'
import { formulaRefs } from '../../model/references'
import { runOfSheets } from '../../model/runs'
import type { Sheet, Workbook } from '../../model/workbook'

/**
 * Turns the references in a formula being typed into coloured ranges for the grid, which asks
 * through referenceHighlights. Texts are made distinct first, then kept if they point at the shown
 * sheet, so colours count only ranges drawn here: =A1+B2+A1 gives two.
 */
const REF_COLORS = ['#2563eb', '#dc2626', '#7c3aed', '#059669', '#d97706', '#db2777', '#0891b2']
const NONE: readonly Highlight[] = []

/** On that sheet; `here`: the formula's own. */
function highlightsOf(formula: string, book: Workbook, on: Sheet, here: boolean): Highlight[] {
  const texts = new Set(formulaRefs(formula, false).map(({ text }) => text))
  // A reference without a sheet name belongs to the formula's own sheet, so it counts only while
  // that sheet is shown.
  const isMeant = (name: string | null) =>
    name === null ? here : book.sheetByName(name) === on || runOfSheets(book, [name]).includes(on)
  const ranges = [...texts].flatMap(text => {
    const { sheet, range } = splitReference(text)
    return (isMeant(sheet) && parseRange(range)) || []
  })
  return ranges.map((range, i) => ({ range, color: REF_COLORS[i % REF_COLORS.length] }))
}

/**
 * While nothing in the key changes, the grid gets the same array again.
 */
let last = { of: '', highlights: NONE }

export const referenceHighlights: GridAddition = ({ editing: { edit, away }, book, sheet }) => {
  if (!edit?.text.startsWith('=')) return { highlights: NONE }
  const of = `${away}${sheet.name}${edit.text}`
  if (of !== last.of) last = { of, highlights: highlightsOf(edit.text, book, sheet, !away) }
  return { highlights: last.highlights }
}
