// A sheet's conditional formats.

import { fromFileFormula } from '../../../calc/fileFormula'
import { type FileRule, ruleToExcel } from '../../../conditional/fileRules'
import type { CondRule } from '../../../model/records'
import { tag, textTag } from '../../markup'
import { WARNINGS } from '../warnings'
import { areaName, type BookContext } from './context'

/** Icons that the first version of the format did not know: they stand in a list of their own, at the part's end. */
const NEWER_ICONS = new Set(['3Stars', '3Triangles', '5Boxes'])
const NEWER_LISTS = {
  uri: '{78C0D931-6437-407d-A8EE-F0AAD7539E65}',
  'xmlns:x14': 'http://schemas.microsoft.com/office/spreadsheetml/2009/9/main',
  'xmlns:xm': 'http://schemas.microsoft.com/office/excel/2006/main',
}

export function newerRulesXml(rules: readonly CondRule[]): string {
  const lists = rules.map((rule, i) => {
    const [{ type, priority, iconSet = '', reverse, showValue, cfvo = [] }] = ruleToExcel(rule, i + 1).rules
    if (!NEWER_ICONS.has(iconSet)) return ''
    const points = cfvo.map(point =>
      tag(
        'x14:cfvo',
        { type: point.type, gte: point.gte === false && 0 },
        textTag('xm:f', String(point.value)),
      ),
    )
    const id = `{${crypto.randomUUID().toUpperCase()}}`
    const written = tag(
      'x14:cfRule',
      { type, priority, id },
      tag('x14:iconSet', { iconSet, reverse, showValue: showValue === false && 0 }, points.join('')),
    )
    return tag('x14:conditionalFormatting', {}, written + textTag('xm:sqref', areaName(rule.range)))
  })
  const content = lists.join('')
  return content && tag('extLst', {}, tag('ext', NEWER_LISTS, tag('x14:conditionalFormattings', {}, content)))
}

export function rulesXml(rules: readonly CondRule[], { formulas, styles, lost }: BookContext): string {
  const lists = rules.map((rule, i) => {
    const [written] = ruleToExcel(rule, i + 1).rules
    if (NEWER_ICONS.has(written.iconSet ?? '')) return ''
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
function drawnXml({ type, cfvo, color = [], iconSet, reverse, showValue }: FileRule): string {
  if (!cfvo) return ''
  const points = cfvo.map(point =>
    tag('cfvo', { type: point.type, val: point.value, gte: point.gte === false && 0 }),
  )
  const colors = [color].flat().map(({ argb }) => tag('color', { rgb: argb }))
  return tag(type, { iconSet, reverse, showValue: showValue === false && 0 }, [...points, ...colors].join(''))
}
