// A sheet's data validation.

import { isAnchored } from '../../../model/anchoredRules'
import type { ValidationRule } from '../../../model/records'
import { withAllFixed } from '../../../model/references'
import { readTyped } from '../../../model/text/entry'
import { joinsSheets } from '../../formulaForms'
import { LOSSES } from '../../losses'
import { tag, tagIfAny, textTag } from '../../markup'
import { OPERATORS, TYPES } from '../rules'
import { areaName, type BookContext } from './context'

/** Of a list that stands in the rule itself: a longer one makes other programs call the file damaged. */
const LONGEST_LIST = 255
/**
 * Longer titles and texts are cut to these lengths by ruleXml and the rule is still written,
 * unlike a rule whose list is too long.
 */
const LONGEST = { title: 32, text: 255 }

/**
 * Looks a table up backwards, from our word to the file's; undefined if no entry has that value.
 */
const nameIn = (table: Readonly<Record<string, string>>, value: string) =>
  Object.keys(table).find(name => table[name] === value)

/** Null for a limit that a file cannot hold. */
function limitXml(text: string, rule: ValidationRule, { formulas }: BookContext): string | null {
  const { type } = rule
  // A custom limit counts as a formula even without "=". Unless the rule is anchored, its
  // references are made absolute, so =A2:A3 goes out as $A$2:$A$3 and names the same cells for the
  // whole range.
  if (text.startsWith('=') || type === 'custom')
    return joinsSheets(text) ? null : formulas.alone(isAnchored(rule) ? text : withAllFixed(text))
  if (type === 'list') {
    // Blank items are dropped: "a، b;;c" becomes "a,b,c". Quotes are doubled next, so each one
    // counts twice towards LONGEST_LIST.
    const items = text.split(/[,،;]/).flatMap(item => item.trim() || [])
    const list = items.join(',').replaceAll('"', '""')
    return list.length > LONGEST_LIST ? null : `"${list}"`
  }
  // One that cannot be read refuses nothing here; as 0 it would refuse every entry there.
  const limit = readTyped(text)?.value
  return typeof limit === 'number' ? String(limit) : null
}

function ruleXml(rule: ValidationRule, context: BookContext): string | null {
  const { type, op = 'between', range, blank, dropdown, input, error } = rule
  const hasSecond = op === 'between' || op === 'notBetween'
  const limits = [rule.a, hasSecond ? rule.b : undefined].map(limit =>
    limit?.trim() ? limitXml(limit.trim(), rule, context) : undefined,
  )
  // Null is a limit that the file cannot hold, undefined one that was not given. A missing second
  // limit passes; a missing first one does so only for the type "any".
  if (limits.includes(null) || (type !== 'any' && limits[0] === undefined)) return null
  const words = (name: 'title' | 'text', { [name]: text = '' } = {} as { title?: string; text?: string }) =>
    text.slice(0, LONGEST[name]) || undefined
  const attributes = {
    type: nameIn(TYPES, type),
    errorStyle: error?.style === 'info' ? 'information' : error?.style === 'warning' && 'warning',
    operator: op !== 'between' && nameIn(OPERATORS, op),
    allowBlank: blank !== false,
    showDropDown: dropdown === false, // the file's word for it means the opposite
    showInputMessage: !!input,
    showErrorMessage: !error?.off,
    errorTitle: words('title', error),
    error: words('text', error),
    promptTitle: words('title', input),
    prompt: words('text', input),
    sqref: areaName(range),
  }
  const formulas = limits.map((limit, i) => textTag(`formula${i + 1}`, limit ?? undefined))
  return tag('dataValidation', attributes, formulas.join(''))
}

export function validationsXml(rules: readonly ValidationRule[], context: BookContext): string {
  const written = rules.flatMap(rule => {
    const xml = ruleXml(rule, context)
    // A rule that cannot be written is noted as lost and left out, while the others are still
    // written.
    if (xml === null) context.lost.add(LOSSES.validations)
    return xml ?? []
  })
  return tagIfAny('dataValidations', written.length ? { count: written.length } : {}, written.join(''))
}
