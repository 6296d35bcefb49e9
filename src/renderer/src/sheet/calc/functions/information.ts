// Information: what a value, a cell or the workbook is.

import { cellRef } from '../../model/address'
import type { CellValue } from '../../model/records'
import type { Call } from '../call'
import { FormulaCell } from '../cells'
import { type FunctionTable, fail, manyAt, sound } from '../define'
import { mayGiveReferences } from '../references'
import { ERR, FormulaError, Ref, scalar, toNumber, toText } from '../values'

/**
 * The sign is dropped because -3 % 2 is -1 in JavaScript and would match neither rest. Fractions
 * are cut off first: -3.7 becomes 3, which is odd.
 */
const parity = (rest: number) => (value: CellValue) => {
  if (typeof value === 'boolean') return fail()
  return Math.abs(Math.trunc(sound(toNumber(value)))) % 2 === rest
}

/**
 * The position in this list gives the number: #DIV/0! stands second and counts as 2. Inserting or
 * moving an entry renumbers those after it.
 */
const ERROR_ORDER: readonly CellValue[] = [
  ERR.nil,
  ERR.div0,
  ERR.value,
  ERR.ref,
  ERR.name,
  ERR.num,
  ERR.na,
  ERR.data,
  ERR.spill,
]
/** #SPILL! counts as 9 and #CALC! as 14: between them stand errors that do not occur here. */
const errorNumber = (value: CellValue) =>
  value === ERR.calc
    ? 14
    : ERROR_ORDER.indexOf(value) + 1 || (value instanceof FormulaError ? fail() : fail(ERR.na))

const TYPES: Readonly<Record<string, number>> = { number: 1, string: 2, boolean: 4 }

function typeOf(call: Call): number {
  const value = call.contents(call.evaluated(0))
  // An array of one cell is not counted as an array here; it goes on as its single value.
  if (Array.isArray(value) && (value.length > 1 || value[0].length > 1)) return 64
  const single = scalar(value)
  // A blank counts as a number, 1. Error values are objects, which TYPES does not list, so they
  // give 16.
  return single === null ? 1 : (TYPES[typeof single] ?? 16)
}

function isFormula(call: Call): boolean {
  const { sheet, range } = call.cell(0)
  const cells = call.engine.cellsOf(sheet)
  // The entry is looked up directly, not through its value, so the engine is told here which cell
  // was read.
  call.engine.note(cells, range.top, range.left, range.top, range.left)
  return cells.get(range.top, range.left) instanceof FormulaCell
}

/**
 * Captures the zeros right after the first point: 0.00 gives 2 places and 0.0# gives 1.
 */
const PLACES = /^[^.]*\.?(0*)/

/** A cell's number format in short: G, a letter and its decimal places, or D1 for dates. */
function formatCode(code: string): string {
  if (!code || code === 'General') return 'G'
  const places = code.includes('.') ? PLACES.exec(code)![1].length : 0
  if (code.includes('%')) return `P${places}`
  // Quoted texts and bracketed parts are taken out before the search for date letters. Otherwise
  // the d of [Red]0.00 would make it a date; as it is, the answer is F2.
  return /[dmy]/i.test(code.replace(/"[^"]*"|\[[^\]]*\]/g, '')) ? 'D1' : `F${places}`
}

const TEXT_MARKS: Readonly<Record<string, string>> = { right: '"', center: '^' }

function cell(call: Call): CellValue {
  const what = call.text(0).toLowerCase()
  const { engine, place } = call
  // Without a second argument the formula's own cell is described.
  const ref =
    call.args.length > 1
      ? call.reference(1)
      : new Ref(place.cells.sheet, { top: place.row, left: place.col, bottom: place.row, right: place.col })
  const { sheet, range } = ref
  const { top: r, left: c } = range
  engine.noteTopic('looks')
  // Read only by the kinds of answer that need it. CELL("row") without a reference can so be
  // answered without asking for the value of its own cell.
  const value = () => engine.valueAt(engine.cellsOf(sheet), r, c)
  const style = sheet.cell(r, c)?.s ?? {}
  const fmt = style.fmt ?? ''
  switch (what) {
    case 'address':
      return cellRef(r, c)
    case 'row':
      return r + 1
    case 'col':
      return c + 1
    case 'contents':
      return value()
    case 'type':
      // A blank is b and a text l; numbers, truth values and errors are all v.
      return value() === null ? 'b' : typeof value() === 'string' ? 'l' : 'v'
    case 'width':
      return Math.round(sheet.colWidth(c) / 7)
    case 'filename':
      return sheet.name
    case 'protect':
      // A cell counts as locked until its style says otherwise, so one without a style gives 1.
      return style.unlocked ? 0 : 1
    case 'color':
      return /\[red\]/i.test(fmt) ? 1 : 0
    case 'parentheses':
      return fmt.includes('(') ? 1 : 0
    case 'prefix':
      // Only texts have a mark: a quote when right-aligned, a caret when centred, and an
      // apostrophe for every other alignment or none.
      return typeof value() === 'string' ? (TEXT_MARKS[style.ha ?? ''] ?? "'") : ''
    case 'format':
      return formatCode(fmt)
    default:
      return fail()
  }
}

const INFO: Readonly<Record<string, CellValue>> = {
  recalc: 'Automatic',
  system: 'pcdos',
  release: '16.0',
  origin: '$A:$A$1',
}

function info(call: Call): CellValue {
  const what = call.text(0).toLowerCase()
  if (what === 'numfile') return call.engine.book.sheets().length
  // Object.hasOwn keeps out inherited names: INFO("constructor") has to fail, not return a
  // function of the prototype.
  return Object.hasOwn(INFO, what) ? INFO[what] : fail()
}

function sheetNumber(call: Call): CellValue {
  const { engine, place } = call
  const value = call.args.length
    ? call.evaluated(0)
    : new Ref(place.cells.sheet, { top: 0, left: 0, bottom: 0, right: 0 })
  // A reference answers with the sheet that it points to; any other value is taken as the name of
  // a sheet.
  const sheet = value instanceof Ref ? value.sheet : engine.names.sheet(toText(call.single(0)))
  // Sheets are matched by id, and their position counts from 1. An unknown name gives #N/A.
  return sheet ? engine.book.sheets().findIndex(({ id }) => id === sheet.id) + 1 : ERR.na
}

/**
 * Entries in square brackets pair a signature with a function of plain values. Those with call
 * receive the Call itself, since they need references, the formula's place or the engine.
 */
export const INFORMATION: FunctionTable = {
  ISBLANK: ['e', value => value === null],
  ISNUMBER: ['e', value => typeof value === 'number'],
  ISTEXT: ['e', value => typeof value === 'string'],
  ISNONTEXT: ['e', value => typeof value !== 'string'],
  ISLOGICAL: ['e', value => typeof value === 'boolean'],
  ISERROR: ['e', value => value instanceof FormulaError],
  ISERR: ['e', value => value instanceof FormulaError && value !== ERR.na],
  ISNA: ['e', value => value === ERR.na],
  ISEVEN: ['v', parity(0)],
  ISODD: ['v', parity(1)],
  ISREF: { call: call => call.evaluated(0) instanceof Ref },
  ISFORMULA: { call: isFormula, options: manyAt(0) },
  N: ['v', value => (typeof value === 'number' ? value : typeof value === 'boolean' ? Number(value) : 0)],
  NA: ['', () => ERR.na],
  TYPE: { call: typeOf },
  'ERROR.TYPE': ['e', errorNumber],
  CELL: {
    call: cell,
    options: { many: ([what, ref], isMany) => isMany(what) || mayGiveReferences(ref, isMany) },
  },
  INFO: { call: info, options: { ...manyAt(0), topic: 'sheets' } },
  SHEET: {
    call: sheetNumber,
    options: { many: ([arg], isMany) => arg?.type !== 'range' && isMany(arg), topic: 'sheets' },
  },
  SHEETS: { call: call => call.engine.book.sheets().length, options: { topic: 'sheets' } },
}
