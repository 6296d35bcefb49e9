// The colours that mark what the formula being typed refers to.

import type { GridAddition } from '../../commands'
import type { Highlight } from '../../grid'
import { parseRange, splitReference } from '../../model/address'
import { formulaRefs } from '../../model/references'

const REF_COLORS = ['#2563eb', '#dc2626', '#7c3aed', '#059669', '#d97706', '#db2777', '#0891b2']
const NONE: readonly Highlight[] = []

/** On the sheet of that name; `here`: the formula's own. */
function highlightsOf(formula: string, sheetName: string, here: boolean): Highlight[] {
  const texts = new Set(formulaRefs(formula, false).map(({ text }) => text))
  const ranges = [...texts].flatMap(text => {
    const { sheet, range } = splitReference(text)
    return (
      ((sheet === null ? here : sheet.toLowerCase() === sheetName.toLowerCase())
        ? parseRange(range)
        : null) ?? []
    )
  })
  return ranges.map((range, i) => ({ range, color: REF_COLORS[i % REF_COLORS.length] }))
}

let last = { of: '', highlights: NONE }

export const referenceHighlights: GridAddition = ({ editing: { edit, away }, sheet }) => {
  if (!edit?.text.startsWith('=')) return { highlights: NONE }
  const of = `${away}${sheet.name}${edit.text}`
  if (of !== last.of) last = { of, highlights: highlightsOf(edit.text, sheet.name, !away) }
  return { highlights: last.highlights }
}
