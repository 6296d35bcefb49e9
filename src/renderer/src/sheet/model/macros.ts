// Macros: the recorded steps that a workbook keeps, and their words in the list of steps.

import {
  among,
  byName,
  type Fields,
  isRecord,
  keyOf,
  listOf,
  matching,
  NEEDED,
  recordWith,
  text,
  that,
  word,
  yes,
} from '../../../../common/cleaning'
import { tr, trAs, trWith } from '../../i18n/words'
import { cellName } from './address'
import { isRange, isStorableName, STYLE } from './checks'
import type { CellRange, SheetMacro, SheetMacroStep } from './records'
import type { Workbook } from './workbook'

/**
 * Negative numbers pass as well, which recorded offsets need; fractions and numbers too large to
 * be exact do not.
 */
const whole = that<number>(Number.isSafeInteger)
const offsets = recordWith(
  { top: whole, left: whole, bottom: whole, right: whole },
  { top: NEEDED, left: NEEDED, bottom: NEEDED, right: NEEDED },
)

/**
 * Equal bounds are in order, so a single cell passes, while top 2 with bottom 1 does not.
 */
const isInOrder = ({ top, left, bottom, right }: CellRange) => top <= bottom && left <= right

/** An empty value takes its field off the cells. */
const isStyleChange = (change: unknown): boolean =>
  isRecord(change) &&
  Object.entries(change).every(([name, value]) => {
    // The name is checked before the value, so a field that STYLE lacks spoils the whole change
    // even when its value is empty. A change without fields passes.
    const field = keyOf(STYLE)(name)
    return field !== undefined && (!value || STYLE[field](value) !== undefined)
  })

/** A step is played whole or not at all. */
const STEPS: Readonly<Record<SheetMacroStep['kind'], (step: Fields, relative: boolean) => unknown>> = {
  select(step, relative) {
    // In a relative macro these are distances that may be below zero, so only whole numbers in
    // order are asked for; isRange judges absolute places.
    const moved = offsets(step)
    return relative ? moved && isInOrder(moved) : isRange(step)
  },
  enter: step => text(step.text) !== undefined,
  style: ({ change }) => isStyleChange(change),
  clear: ({ what }) => among('all', 'contents', 'formats')(what),
  insert: ({ what }) => among('rows', 'cols', 'cellsDown', 'cellsRight')(what),
  remove: ({ what }) => among('rows', 'cols', 'cellsUp', 'cellsLeft')(what),
}

const stepOf = (relative: boolean) =>
  that<SheetMacroStep>(step => {
    // Anything but a record of a known kind gives a falsy kind here, and the next line then stops
    // before it looks up a check.
    const kind = isRecord(step) && keyOf(STEPS)(step.kind)
    return kind && STEPS[kind](step as Fields, relative)
  })

const macroOf = recordWith<Omit<SheetMacro, 'name' | 'steps' | 'damaged'>>(
  { relative: yes, key: matching(/^[A-Z]$/), description: word },
  { relative: false },
)

/**
 * Checks the name and the macro's own fields first, because the steps can only be judged once it
 * is known whether they are relative.
 */
function cleanMacro(value: unknown, name: string): SheetMacro | undefined {
  const macro = isStorableName(name) ? macroOf(value) : undefined
  if (!macro) return undefined
  const { steps, damaged } = value as Fields
  const sound = listOf(stepOf(macro.relative))(steps) ?? []
  // With 5 stored steps of which 4 are sound, the macro is marked. Once that is saved, 4 of 4
  // match, so the earlier mark has to be carried on or the loss would no longer show.
  const isWhole = Array.isArray(steps) && steps.length === sound.length && !damaged
  return { name, steps: sound, ...macro, ...(!isWhole && { damaged: true }) }
}

/** A macro keeps the steps that can be read, and is marked when there were others. */
export const cleanMacros = (value: unknown): Record<string, SheetMacro> => byName(cleanMacro)(value) ?? {}

/**
 * Keyed by the stored object itself, so a new object is cleaned anew, while one changed in place
 * would keep its old result. Weak keys let replaced records go.
 */
const cache = new WeakMap<object, Record<string, SheetMacro>>()

/** The same record while the macros stay as they are: every key of the grid asks for it. */
export function macrosOf(book: Workbook): Record<string, SheetMacro> {
  const stored = book.prop('macros')
  if (!isRecord(stored)) return {}
  if (!cache.has(stored)) cache.set(stored, cleanMacros(stored))
  return cache.get(stored)!
}

/** Null deletes the macro of that name. */
export function saveMacro(book: Workbook, macro: SheetMacro | null, name: string): void {
  // Builds a new record in both cases, since the one from macrosOf is shared through the cache and
  // must not be changed. What gets stored is thus the cleaned form of all macros.
  const { [name]: _, ...rest } = macrosOf(book)
  const next = macro ? { ...macrosOf(book), [name]: macro } : rest
  book.setProp('macros', Object.keys(next).length ? next : null)
}

export function stepText(step: SheetMacroStep, relative: boolean): string {
  const signed = (n: number) => (n < 0 ? String(n) : `+${n}`)
  // A relative place one row up in the same column reads [-1, +0]; zero gets a plus sign too.
  const place = (r: number, c: number) => (relative ? `[${signed(r)}, ${signed(c)}]` : cellName(r, c))
  switch (step.kind) {
    case 'select': {
      const first = place(step.top, step.left)
      const one = step.top === step.bottom && step.left === step.right
      return `${tr('تحديد')} ${first}${one ? '' : `:${place(step.bottom, step.right)}`}`
    }
    case 'enter':
      return trWith('كتابة «{0}»', step.text)
    case 'style':
      return `${trAs('تنسيق', 'Format')} ${Object.keys(step.change).join(', ')}`
    case 'clear':
      return tr('مسح')
    case 'insert':
      return tr('إدراج')
    case 'remove':
      return tr('حذف')
    default:
      return ''
  }
}
