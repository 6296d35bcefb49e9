// A sheet's conditional formats.

import { fromFileFormula } from '../../../calc/fileFormula'
import { type FileRule, ruleToExcel } from '../../../conditional/fileRules'
import type { CondRule } from '../../../model/records'
import { tag, textTag } from '../../markup'
import { WARNINGS } from '../warnings'
import { areaName, type BookContext } from './context'

export function rulesXml(rules: readonly CondRule[], { formulas, styles, lost }: BookContext): string {
  const lists = rules.map((rule, i) => {
    const [written] = ruleToExcel(rule, i + 1).rules
    const { type, priority, operator, rank, percent, bottom, aboveAverage, equalAverage, stopIfTrue } =
      written
    const texts = (written.formulae ?? []).map(formula => formulas.alone(fromFileFormula(formula)))
    if (texts.includes(null)) {
      lost.add(WARNINGS.someRules)
      return ''
    }
    const attributes = {
      type,
      dxfId: written.style && styles.look(written.style),
      priority,
      stopIfTrue,
      aboveAverage: aboveAverage === false && 0,
      percent,
      bottom,
      operator,
      rank,
      equalAverage,
    }
    const content = texts.map(text => textTag('formula', text!)).join('') + drawnXml(written)
    return tag('conditionalFormatting', { sqref: areaName(rule.range) }, tag('cfRule', attributes, content))
  })
  return lists.join('')
}

/** Bars, colour scales and icons. */
function drawnXml({ type, cfvo, color = [], iconSet, reverse }: FileRule): string {
  if (!cfvo) return ''
  const points = cfvo.map(point => tag('cfvo', { type: point.type, val: point.value }))
  const colors = [color].flat().map(({ argb }) => tag('color', { rgb: argb }))
  return tag(type, { iconSet, reverse }, [...points, ...colors].join(''))
}
