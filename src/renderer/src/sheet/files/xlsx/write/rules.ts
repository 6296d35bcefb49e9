// A sheet's conditional formats.

import { fromFileFormula } from '../../../calc/fileFormula'
import { type FileRule, ruleToExcel } from '../../../conditional/fileRules'
import { NEGATIVE_BAR } from '../../../conditional/rules'
import { formulasOf } from '../../../model/anchoredRules'
import { sameValue } from '../../../model/plain'
import type { CondRule } from '../../../model/records'
import { joinsSheets } from '../../formulaForms'
import { tag, textTag } from '../../markup'
import { WARNINGS } from '../warnings'
import { areaName, type BookContext } from './context'

/** Icons that the first version of the format did not know: they stand in a list of their own, at the part's end. */
const NEWER_ICONS = new Set(['3Stars', '3Triangles', '5Boxes'])
const SETTINGS = '{B025F937-C7B1-47D3-B67F-A62EFF666E3E}'
const NEWER_LISTS = {
  uri: '{78C0D931-6437-407d-A8EE-F0AAD7539E65}',
  'xmlns:x14': 'http://schemas.microsoft.com/office/spreadsheetml/2009/9/main',
  'xmlns:xm': 'http://schemas.microsoft.com/office/excel/2006/main',
}

/** Bars from 0 to the highest value. The first version of the format begins them at the lowest one. */
const isAutomatic = ({ kind, limits }: CondRule) => kind === 'bars' && !limits

/** Under which a rule's further settings stand apart from it. */
function settingsId({ id }: CondRule): string {
  const codes = [...id].map(letter => letter.charCodeAt(0).toString(16).padStart(2, '0'))
  const digits = codes.join('').slice(-32).padStart(32, '0').toUpperCase()
  return `{${digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')}}`
}

/** The rules of one set that still say the same: in a file they are one, over all of their areas. */
function alike(rule: CondRule, rules: readonly CondRule[]): readonly CondRule[] {
  const test = ({ id: _id, range: _range, ...rest }: CondRule) => rest
  return rule.set ? rules.filter(other => sameValue(test(other), test(rule))) : [rule]
}

/** Each rule by itself, and sets whole. */
export const inSets = (rules: readonly CondRule[]): (readonly CondRule[])[] =>
  rules.map(rule => alike(rule, rules)).filter((set, i) => set[0] === rules[i])

const areasOf = (rules: readonly CondRule[]) => rules.map(({ range }) => areaName(range)).join(' ')

const isRefused = (rule: CondRule) => formulasOf(rule).some(joinsSheets)

const listXml = (set: readonly CondRule[], written: string) =>
  tag('x14:conditionalFormatting', {}, written + textTag('xm:sqref', areasOf(set)))

function barsXml(rule: CondRule): string {
  const rgb = (color: string) => ({ rgb: `FF${color.slice(1).toUpperCase()}` })
  const content = [
    '<x14:cfvo type="autoMin"/><x14:cfvo type="autoMax"/>',
    tag('x14:negativeFillColor', rgb(NEGATIVE_BAR)) + tag('x14:axisColor', rgb('#000000')),
  ]
  const look = { minLength: 0, maxLength: 100, showValue: rule.bare && 0 }
  return tag(
    'x14:cfRule',
    { type: 'dataBar', id: settingsId(rule) },
    tag('x14:dataBar', look, content.join('')),
  )
}

export function newerRulesXml(rules: readonly CondRule[]): string {
  const lists = rules.map((rule, i) => {
    const set = alike(rule, rules)
    if (set[0] !== rule || isRefused(rule)) return ''
    if (isAutomatic(rule)) return listXml(set, barsXml(rule))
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
    return listXml(set, written)
  })
  const content = lists.join('')
  return content && tag('extLst', {}, tag('ext', NEWER_LISTS, tag('x14:conditionalFormattings', {}, content)))
}

export function rulesXml(rules: readonly CondRule[], { formulas, styles, lost }: BookContext): string {
  const lists = rules.map((rule, i) => {
    const set = alike(rule, rules)
    if (set[0] !== rule) return ''
    if (isRefused(rule)) {
      lost.add(WARNINGS.someRules)
      return ''
    }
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
    const formulae = texts.map(text => textTag('formula', text!)).join('')
    const content = formulae + drawnXml(written) + (isAutomatic(rule) ? settingsXml(rule) : '')
    return tag('conditionalFormatting', { sqref: areasOf(set) }, tag('cfRule', attributes, content))
  })
  return lists.join('')
}

const settingsXml = (rule: CondRule) => {
  const { 'xmlns:x14': x14 } = NEWER_LISTS
  const link = tag('ext', { uri: SETTINGS, 'xmlns:x14': x14 }, textTag('x14:id', settingsId(rule)))
  return tag('extLst', {}, link)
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
