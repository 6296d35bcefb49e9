// Sheet rules: the conditional formats and the data validation of a worksheet.

import { attribute, childrenNamed, elementsIn, textIn, type XmlElement } from '../../../office'
import { fromFileFormula } from '../../calc/fileFormula'
import { type FileRule, ruleFromExcel } from '../../conditional/fileRules'
import { parseRange } from '../../model/address'
import { isComparing } from '../../model/copiedRules'
import { calendarDate } from '../../model/dates'
import { newId } from '../../model/ids'
import type { CellRange, CondRule, ValidationRule } from '../../model/records'
import { countedFrom, countsFromCell } from '../../model/references'
import type { ReadColor } from './colors'
import { first, flag, numberOf } from './parts'
import { type FileStyles, fileLook } from './styles'

/** Each area of a list becomes a rule of its own, and every drawing goes through all of them. */
const MOST_AREAS = 5000
const MOST_RULES = 20_000

/** The areas that a rule names. Newer lists keep theirs in an element. */
function areasOf(element: XmlElement): CellRange[] {
  const text = attribute(element, 'sqref') || textOf(first(element, 'sqref'))
  return text
    .split(/\s+/)
    .slice(0, MOST_AREAS)
    .flatMap(part => parseRange(part) ?? [])
}

const textOf = (element: XmlElement | undefined) => (element ? textIn(element) : '')

/** Formulas of such a list count from its top left cell, those of a rule here from its own range's. */
function moved(formula: string, areas: readonly CellRange[], { top, left }: CellRange): string {
  const firstRow = Math.min(...areas.map(area => area.top))
  const firstCol = Math.min(...areas.map(area => area.left))
  if (top === firstRow && left === firstCol) return formula
  return countedFrom(`=${formula}`, top - firstRow, left - firstCol).slice(1)
}

/** Lists that newer programs add: what older ones cannot show, such as formulas that read other sheets. */
export function newerLists(extensions: readonly XmlElement[], local: string): XmlElement[] {
  return extensions
    .flatMap(list => childrenNamed(list, 'ext'))
    .flatMap(ext => childrenNamed(first(ext, `${local}s`), local))
}

// Conditional formats

/** Newest first, as priorities say. `onUnknown` hears of rules that have no equivalent. */
export function readCondRules(
  lists: readonly XmlElement[],
  styles: FileStyles,
  color: ReadColor,
  onUnknown: () => void,
): CondRule[] {
  const extended = new Set(
    lists.flatMap(list => childrenNamed(list, 'cfRule')).map(rule => textOf(first(rule, 'extLst')).trim()),
  )
  const found: { priority: number; rules: CondRule[] }[] = []
  let count = 0
  for (const list of lists) {
    if (count > MOST_RULES) {
      onUnknown()
      break
    }
    const areas = areasOf(list)
    for (const element of childrenNamed(list, 'cfRule')) {
      // Only further settings of a rule that the older list holds too.
      if (extended.has(attribute(element, 'id')) && attribute(element, 'id')) continue
      const rule = readRule(element, styles, color)
      // The same at each reading, by which a file knows what was changed.
      const set = areas.length > 1 ? `file${found.length}` : undefined
      const rules = areas.flatMap((range): CondRule | CondRule[] => {
        const formulae = rule.formulae?.map(formula => moved(formula, areas, range))
        const read = ruleFromExcel(range, { ...rule, formulae }, newId())
        return read ? { ...read, ...(set && isComparing(read) && { set }) } : []
      })
      if (isUnknown(element) || (areas.length && !rules.length)) onUnknown()
      else {
        found.push({ priority: rule.priority, rules })
        count += rules.length
      }
    }
  }
  return found.sort((a, b) => a.priority - b.priority).flatMap(({ rules }) => rules)
}

/** So many standard deviations above the average: here there is only the average. */
const isUnknown = (rule: XmlElement) => (numberOf(rule, 'stdDev') ?? 0) > 0

function readRule(element: XmlElement, styles: FileStyles, color: ReadColor): FileRule {
  const type = attribute(element, 'type')
  const drawing = first(element, type)
  const colors = childrenNamed(drawing, 'color').map(each => argbOf(color(each)))
  const own = first(element, 'dxf')
  const text = attribute(element, 'text')
  return {
    type,
    priority: numberOf(element, 'priority') ?? Number.MAX_SAFE_INTEGER,
    operator: attribute(element, 'operator') || undefined,
    formulae: elementsIn(element)
      .filter(({ local }) => local === 'formula' || local === 'f')
      .map(textIn),
    text: text || undefined,
    timePeriod: attribute(element, 'timePeriod') || undefined,
    rank: numberOf(element, 'rank'),
    percent: flag(element, 'percent'),
    bottom: flag(element, 'bottom'),
    aboveAverage: flag(element, 'aboveAverage', true),
    equalAverage: flag(element, 'equalAverage'),
    stopIfTrue: flag(element, 'stopIfTrue'),
    style: own ? fileLook(own, color) : styles.look(numberOf(element, 'dxfId')),
    color: type === 'dataBar' ? (colors[0] ?? argbOf(color(first(drawing, 'fillColor')))) : colors,
    iconSet: attribute(drawing, 'iconSet') || '3TrafficLights1',
    reverse: flag(drawing, 'reverse'),
    showValue: flag(drawing, 'showValue', true),
    cfvo: childrenNamed(drawing, 'cfvo').map(limit => ({
      type: attribute(limit, 'type'),
      value: attribute(limit, 'val') || textOf(first(limit, 'f')),
      gte: flag(limit, 'gte', true),
    })),
  }
}

const argbOf = (color: string | undefined) => (color ? { argb: `FF${color.slice(1)}` } : {})

// Data validation

export const TYPES: Readonly<Record<string, ValidationRule['type']>> = {
  whole: 'whole',
  decimal: 'decimal',
  list: 'list',
  date: 'date',
  time: 'time',
  textLength: 'length',
  custom: 'custom',
}
export const OPERATORS: Readonly<Record<string, NonNullable<ValidationRule['op']>>> = {
  between: 'between',
  notBetween: 'notBetween',
  equal: 'eq',
  notEqual: 'ne',
  greaterThan: 'gt',
  lessThan: 'lt',
  greaterThanOrEqual: 'ge',
  lessThanOrEqual: 'le',
}
const ALERTS: Readonly<Record<string, 'stop' | 'warning' | 'info'>> = {
  warning: 'warning',
  information: 'info',
}

export function readValidations(elements: readonly XmlElement[], dayShift: number): ValidationRule[] {
  return elements.slice(0, MOST_RULES).flatMap(element => {
    const areas = areasOf(element)
    const type = TYPES[attribute(element, 'type')] ?? 'any'
    const op = OPERATORS[attribute(element, 'operator')] ?? 'between'
    const hasTwo = isOfValues(type) && (op === 'between' || op === 'notBetween')
    const limit = (name: string, range: CellRange) => {
      // LibreOffice writes both for every rule.
      if (type === 'any' || (name === 'formula2' && !hasTwo)) return undefined
      const formula = textOf(first(element, name)).trim().replace(/^=/, '')
      return formula ? limitOf(moved(formula, areas, range), type, dayShift) : undefined
    }
    const rest = {
      type,
      op,
      blank: flag(element, 'allowBlank'),
      // The file's word for it means the opposite.
      dropdown: !flag(element, 'showDropDown'),
      ...message('input', flag(element, 'showInputMessage'), {
        title: attribute(element, 'promptTitle'),
        text: attribute(element, 'prompt'),
      }),
      ...alert(element),
    }
    if (type === 'any' && !rest.input) return []
    return areas.map(range => {
      const a = limit('formula1', range)
      const b = limit('formula2', range)
      const counts = type === 'list' && !!a && !isSameEverywhere(a)
      return {
        range,
        ...rest,
        ...(counts && { counts }),
        ...(a !== undefined && { a }),
        ...(b !== undefined && { b }),
      }
    })
  })
}

const isOfValues = (type: ValidationRule['type']) => type !== 'list' && type !== 'custom'

/** A list that is typed, or cells with $. */
const isSameEverywhere = (source: string) =>
  !source.startsWith('=') || (!source.includes('(') && !countsFromCell(source))

function message(name: 'input', isShown: boolean, { title, text }: { title: string; text: string }) {
  if (!isShown || !(title || text)) return {}
  return { [name]: { ...(title && { title }), ...(text && { text }) } } as Pick<ValidationRule, 'input'>
}

function alert(element: XmlElement): Pick<ValidationRule, 'error'> {
  const title = attribute(element, 'errorTitle')
  const text = attribute(element, 'error')
  // Without an alert the entry is taken whatever it is.
  const off = !flag(element, 'showErrorMessage')
  const style = off ? 'info' : (ALERTS[attribute(element, 'errorStyle')] ?? 'stop')
  if (style === 'stop' && !title && !text) return {}
  return { error: { style, ...(off && { off }), ...(title && { title }), ...(text && { text }) } }
}

/** A list between quotes and a plain number stand as they are typed, everything else as a formula. */
function limitOf(formula: string, type: ValidationRule['type'], dayShift: number): string {
  const text = /^"((?:[^"]|"")*)"$/.exec(formula)
  if (text && type === 'list') return text[1].replaceAll('""', '"')
  const number = Number(formula)
  if (type !== 'custom' && type !== 'list' && Number.isFinite(number)) {
    return type === 'date' ? dateText(number + dayShift) : String(number)
  }
  return `=${fromFileFormula(formula)}`
}

/** A date as every computer reads it, whatever order its people write dates in. */
function dateText(serial: number): string {
  if (!Number.isInteger(serial) || serial < 61) return String(serial)
  const { year, month, day } = calendarDate(serial)
  return [String(year), String(month + 1).padStart(2, '0'), String(day).padStart(2, '0')].join('-')
}
