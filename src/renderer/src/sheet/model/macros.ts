// Macros: the recorded steps that a workbook keeps, and their words in the list of steps.

import { isRecord } from '../../../../common/cleaning'
import { tr, trAs, trWith } from '../../i18n/words'
import { cellName } from './address'
import { isRange, isStorableName, isText, oneOf, type Plain, STYLE, type Test } from './checks'
import type { SheetMacro, SheetMacroStep } from './records'
import type { Workbook } from './workbook'

const isOffsets = ({ top, left, bottom, right }: Plain): boolean =>
  [top, left, bottom, right].every(Number.isSafeInteger) &&
  Number(top) <= Number(bottom) &&
  Number(left) <= Number(right)

/** An empty value takes its field off the cells. */
const isStyleChange: Test = change =>
  isRecord(change) &&
  Object.entries(change).every(
    ([field, value]) => Object.hasOwn(STYLE, field) && (!value || STYLE[field as keyof typeof STYLE](value)),
  )

const STEPS: Readonly<Record<SheetMacroStep['kind'], (step: Plain, relative: boolean) => boolean>> = {
  select: (step, relative) => (relative ? isOffsets(step) : isRange(step)),
  enter: ({ text }) => isText(text),
  style: ({ change }) => isStyleChange(change),
  clear: ({ what }) => oneOf('all contents formats')(what),
  insert: ({ what }) => oneOf('rows cols cellsDown cellsRight')(what),
  remove: ({ what }) => oneOf('rows cols cellsUp cellsLeft')(what),
}

function cleanMacro(name: string, macro: Plain): SheetMacro {
  const { key, description } = macro
  const relative = macro.relative === true
  const isStep = (step: unknown): step is SheetMacroStep =>
    isRecord(step) &&
    typeof step.kind === 'string' &&
    Object.hasOwn(STEPS, step.kind) &&
    STEPS[step.kind as keyof typeof STEPS](step, relative)
  const isWhole = Array.isArray(macro.steps) && macro.steps.every(isStep) && !macro.damaged
  return {
    name,
    steps: Array.isArray(macro.steps) ? macro.steps.filter(isStep) : [],
    relative,
    ...(typeof key === 'string' && /^[A-Z]$/.test(key) && { key }),
    ...(typeof description === 'string' && description && { description }),
    ...(!isWhole && { damaged: true }),
  }
}

/** A macro keeps the steps that can be read, and is marked when there were others. */
export function cleanMacros(value: unknown): Record<string, SheetMacro> {
  const macros: Record<string, SheetMacro> = {}
  for (const [name, macro] of Object.entries(isRecord(value) ? value : {})) {
    if (isStorableName(name) && isRecord(macro)) macros[name] = cleanMacro(name, macro)
  }
  return macros
}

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
  const { [name]: _, ...rest } = macrosOf(book)
  const next = macro ? { ...macrosOf(book), [name]: macro } : rest
  book.setProp('macros', Object.keys(next).length ? next : null)
}

export function stepText(step: SheetMacroStep, relative: boolean): string {
  const signed = (n: number) => (n < 0 ? String(n) : `+${n}`)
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
