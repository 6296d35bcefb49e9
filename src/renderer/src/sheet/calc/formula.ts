// Formulas: their text as a tree, and as expressions that a whole column of filled-down formulas shares.

import { parse, parseA1Ref, tokenize } from '@borgar/fx'
import type { CellError, CellValue } from '../model/records'
import { MAX_COLS, MAX_ROWS } from '../model/records'
import { latinFormula } from '../model/references'
import { ERR, errorOf, isError, type Value } from './values'

/** The parser's tree: what each kind of node carries stands in `compileNode`. */
export interface FormulaNode {
  type: string
  loc?: readonly number[]
  [field: string]: any
}

/** A bound of a reference: `at` counts from the formula's own cell unless it is fixed by "$". */
export interface Bound {
  at: number
  fixed: boolean
}

export type Expr =
  | { type: 'value'; value: Value }
  | { type: 'array'; rows: Expr[][] }
  /** `sheet` holds the names before "!": one, or the two ends of a run; null for the formula's own sheet. */
  | { type: 'cell'; sheet: SheetNames; row: Bound; col: Bound }
  | { type: 'range'; sheet: SheetNames; top: Bound; left: Bound; bottom: Bound; right: Bound }
  | { type: 'name'; text: string; isName: boolean }
  | { type: 'unary'; op: string; arg: Expr }
  /** `length` counts the operators in a row, as those of a long sum. */
  | { type: 'binary'; op: string; a: Expr; b: Expr; length: number }
  /** `name` is in capitals and without a file's prefix; empty when `callee` gives the function. */
  | { type: 'call'; name: string; callee: Expr | null; args: (Expr | null)[] }
  | { type: 'let'; names: string[]; values: Expr[]; body: Expr }
  | { type: 'lambda'; params: string[]; body: Expr }

export type SheetNames = readonly string[] | null

const CACHE_LIMIT = 50_000

const trees = new Map<string, FormulaNode | CellError>()

/** The tree of a formula's text, or #NAME? for a text that does not parse. Trees are shared: never change one. */
export function parseFormula(text: string): FormulaNode | CellError {
  const known = trees.get(text)
  if (known) return known
  const tree = parseText(text)
  if (trees.size >= CACHE_LIMIT) trees.clear()
  trees.set(text, tree)
  return tree
}

/** "@A1#", which the parser does not know, means "@(A1#)". */
const BOTH = /"(?:[^"]|"")*"|@((?:'(?:[^']|'')*'!)?[\p{L}\p{N}_.$!\\]+)#/gu

/** A deleted cell of a sheet, as some files write it. */
const LOST = /"(?:[^"]|"")*"|(?:'(?:[^']|'')*'|[\p{L}\p{N}_.]+)!#REF!/gu

/** Texts, names in quotes or brackets, and arrays, whose signs are their own; words, with the bracket of a call; numbers. */
const PARTS =
  /"(?:[^"]|"")*"?|'(?:[^']|'')*'?|\[[^\]]*\]?|\{(?:"(?:[^"]|"")*"|[^}"])*\}?|[\p{L}_\\$][\p{L}\p{M}\p{N}_.:\\$]*(?:\s*\()?|\d[\d.,:]*|\)(?:\s*\()?|[(;]/gu

const THOUSANDS = /^[1-9]\d{0,2},\d{3}$/

/**
 * Much of the world parts arguments by semicolons, and then a comma is the decimal sign. It is so outside of calls, too, where
 * a comma between two numbers has no other meaning but that of thousands.
 */
function withPoints(text: string): string {
  const hasSemicolons = text.includes(';') && text.match(PARTS)!.includes(';')
  const open: string[] = []
  return text.replace(PARTS, part => {
    if (part === ';') return ','
    if (part.startsWith(')')) open.pop()
    if (part.endsWith('(')) open.push(part)
    if (!/^\d+,\d+$/.test(part)) return part
    const isInCall = open.length > 0 && open.at(-1) !== '('
    return hasSemicolons || !(isInCall || THOUSANDS.test(part)) ? part.replace(',', '.') : part
  })
}

/** The text as the parser takes it. */
export function readable(text: string): string {
  let latin = latinFormula(text)
  if (latin.includes(';') || /\d,\d/.test(latin)) latin = withPoints(latin)
  if (latin.includes('!#REF!')) latin = latin.replace(LOST, part => (part.startsWith('"') ? part : '#REF!'))
  if (!latin.includes('@') || !latin.includes('#')) return latin
  return latin.replace(BOTH, (whole, operand) => (operand ? `@(${operand}#)` : whole))
}

function parseText(text: string): FormulaNode | CellError {
  try {
    const tokens = tokenize(readable(text), { withLocation: true, negativeNumbers: true })
    return parse(tokens, { permitArrayRanges: true }) as unknown as FormulaNode
  } catch {
    return ERR.name // no formula, or nested deeper than the parser can go
  }
}

const shapes = new Map<string, Expr | 'own'>()

/**
 * The formula of a cell as an expression. Formulas that say the same seen from their own cells, as a column of
 * filled-down ones does, share one: it is parsed only once.
 */
export function expressionOf(text: string, r: number, c: number): Expr {
  const { key, cells } = shapeOf(text, r, c)
  const known = shapes.get(key)
  if (known && known !== 'own') return known
  if (known === 'own') return compile(text, r, c).expr
  const made = compile(text, r, c)
  if (shapes.size >= CACHE_LIMIT) shapes.clear()
  // A word that only looks like a cell, such as a sheet's name, is not counted from the formula's own cell.
  shapes.set(key, made.corners === cells ? made.expr : 'own')
  return made.expr
}

/** An expression whose references mean the same cells wherever it is worked out. */
export const fixedExpression = (text: string): Expr => expressionFrom(text, FIXED)

/** Texts and names in quotes, and "!" without a sheet before it: in a name, that is the one of the cell that uses it. */
const ANY_SHEET = /"(?:[^"]|"")*"|'(?:[^']|'')*'|(?<![\p{L}\p{N}_.\]'])!(?=[$\p{L}\d])/gu

/** A defined name's: what it says without "$" lies as far from the cell that uses the name as from A1. */
export const nameExpression = (text: string): Expr =>
  expressionFrom(
    text.includes('!') ? text.replace(ANY_SHEET, part => (part === '!' ? '' : part)) : text,
    NAME,
  )

function expressionFrom(text: string, from: Origin): Expr {
  const key = `${from === NAME ? '\u0003' : '\0'}${text}`
  const known = shapes.get(key)
  if (known && known !== 'own') return known
  const tree = parseFormula(text)
  const expr = isError(tree) ? ({ type: 'value', value: tree } as Expr) : compileNode(tree, from)
  if (shapes.size >= CACHE_LIMIT) shapes.clear()
  shapes.set(key, expr)
  return expr
}

const nodes = new WeakMap<object, Expr>()

/** One node of a parser's tree. */
export function nodeExpression(node: FormulaNode): Expr {
  const known = nodes.get(node)
  if (known) return known
  const expr = compileNode(node, FIXED)
  nodes.set(node, expr)
  return expr
}

function compile(text: string, r: number, c: number): { expr: Expr; corners: number } {
  const tree = parseText(text)
  if (isError(tree)) return { expr: { type: 'value', value: tree }, corners: -1 }
  const from: Origin = { r, c, corners: 0 }
  try {
    return { expr: compileNode(tree as FormulaNode, from), corners: from.corners }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
    return { expr: { type: 'value', value: ERR.name }, corners: -1 }
  }
}

const isWord = (code: number) =>
  (code >= 97 && code <= 122) ||
  (code >= 65 && code <= 90) ||
  (code >= 48 && code <= 57) ||
  code === 95 || // _
  code === 46 || // .
  code === 36 || // $
  code === 92 || // \
  code > 127

/**
 * The formula's text with the addresses of cells written as distances from its own cell, and how many there are.
 * Goes through the text by hand: with a column of 100,000 different formulas this is what opening it costs.
 */
function shapeOf(text: string, r: number, c: number): { key: string; cells: number } {
  let key = ''
  let from = 0
  let cells = 0
  let i = 0
  const { length } = text
  while (i < length) {
    const code = text.charCodeAt(i)
    if (code === 34 || code === 39) {
      const end = text.indexOf(code === 34 ? '"' : "'", i + 1)
      i = end < 0 ? length : end + 1
    } else if (code === 91) {
      const end = text.indexOf(']', i)
      i = end < 0 ? length : end + 1
    } else if (isWord(code)) {
      const start = i
      while (i < length && isWord(text.charCodeAt(i))) i++
      const next = text.charCodeAt(i)
      // "(" follows a function, "!" a sheet, "[" a table.
      if (next === 40 || next === 33 || next === 91 || i - start > 12) continue
      const place = relative(text, start, i, r, c)
      if (!place) continue
      key += text.slice(from, start) + place
      from = i
      cells++
    } else {
      i++
    }
  }
  return { key: from ? key + text.slice(from) : text, cells }
}

/** A cell's address as a distance, or the empty text for any other word. */
function relative(text: string, start: number, end: number, r: number, c: number): string {
  let i = start
  const fixedCol = text.charCodeAt(i) === 36
  if (fixedCol) i++
  let col = 0
  let letters = 0
  for (; i < end; i++, letters++) {
    const letter = text.charCodeAt(i) & ~32
    if (letter < 65 || letter > 90 || text.charCodeAt(i) < 65) break
    col = col * 26 + letter - 64
  }
  if (!letters || letters > 3 || col > MAX_COLS) return ''
  const fixedRow = text.charCodeAt(i) === 36
  if (fixedRow) i++
  let row = 0
  const digits = i
  for (; i < end; i++) {
    const digit = text.charCodeAt(i) - 48
    if (digit < 0 || digit > 9) return ''
    row = row * 10 + digit
  }
  if (i === digits || row < 1 || row > MAX_ROWS) return ''
  return `\u0001${fixedRow ? `$${row}` : row - 1 - r}${fixedCol ? `$${col}` : `,${col - 1 - c}`}\u0002`
}

/** The cell that references count from; FIXED for references that stay where they are. */
interface Origin {
  r: number
  c: number
  /** Counts the addresses of cells met. */
  corners: number
}
const FIXED: Origin = { r: -1, c: -1, corners: 0 }
const NAME: Origin = { r: 0, c: 0, corners: 0 }

const PREFIX = /^_xlfn\.(?:_xlws\.)?/i

function compileNode(node: FormulaNode, from: Origin): Expr {
  const inner = (each: FormulaNode) => compileNode(each, from)
  switch (node.type) {
    case 'Literal':
      return { type: 'value', value: node.value as CellValue }
    case 'ErrorLiteral':
      return { type: 'value', value: errorOf(node.value) }
    case 'ReferenceIdentifier':
      return compileReference(node.value, node.kind, from)
    case 'Identifier':
      return { type: 'name', text: node.name, isName: true }
    case 'ArrayExpression':
      return { type: 'array', rows: node.elements.map((row: FormulaNode[]) => row.map(inner)) }
    case 'UnaryExpression':
      return { type: 'unary', op: node.operator, arg: inner(node.arguments[0]) }
    case 'BinaryExpression':
      return compileBinary(node, from)
    case 'CallExpression':
      return compileCall(node, from)
    case 'LetExpression':
      return {
        type: 'let',
        names: node.declarations.map((each: FormulaNode) => each.id.name),
        values: node.declarations.map((each: FormulaNode) => inner(each.init)),
        body: inner(node.body),
      }
    case 'LambdaExpression':
      return {
        type: 'lambda',
        params: node.params.map((each: FormulaNode) => each.name),
        body: inner(node.body),
      }
    default:
      return { type: 'value', value: ERR.name }
  }
}

/** A long sum leans to the left, one node for each term: gone through without a call for each. */
function compileBinary(node: FormulaNode, from: Origin): Expr {
  const spine: FormulaNode[] = []
  let first = node
  while (first.type === 'BinaryExpression') {
    spine.push(first)
    first = first.arguments[0]
  }
  let expr = compileNode(first, from)
  for (const { operator, arguments: args } of spine.reverse()) {
    const length = expr.type === 'binary' ? expr.length + 1 : 1
    expr = { type: 'binary', op: operator, a: expr, b: compileNode(args[1], from), length }
  }
  return expr
}

function compileCall(node: FormulaNode, from: Origin): Expr {
  const args = node.arguments.map((each: FormulaNode | null | undefined) =>
    each ? compileNode(each, from) : null,
  )
  const { callee } = node
  const name = callee.type === 'Identifier' ? callee.name : callee.kind === 'name' ? callee.value : null
  if (name === null) return { type: 'call', name: '', callee: compileNode(callee, from), args }
  const plain = name.replace(PREFIX, '').toUpperCase()
  // What files write for "#" and "@".
  if (plain === 'ANCHORARRAY' && args[0]) return { type: 'unary', op: '#', arg: args[0] }
  if (plain === 'SINGLE' && args[0]) return { type: 'unary', op: '@', arg: args[0] }
  return { type: 'call', name: plain, callee: null, args }
}

function compileReference(text: string, kind: string, from: Origin): Expr {
  const named: Expr = { type: 'name', text, isName: kind === 'name' }
  if (kind !== 'range' && kind !== 'beam') return named
  const reference = parseA1Ref(text) as any
  if (!reference?.range) return named
  const context: string[] = reference.context ?? []
  // A part in front of the sheet names another workbook: the file may hold some of its values.
  const isOutside = context.length > 1
  const sheet = isOutside ? [`[${context[0]}]${context[1]}`] : context.length ? context[0].split(':') : null
  const { range } = reference
  const bound = (at: number | null | undefined, fixed: boolean, own: number): Bound => {
    if (from === FIXED || fixed || at === null || at === undefined) return { at: at ?? 0, fixed: true }
    return { at: at - own, fixed: false }
  }
  const row = (at: number | null, fixed: boolean) => bound(at, fixed, from.r)
  const col = (at: number | null, fixed: boolean) => bound(at, fixed, from.c)
  if (kind === 'beam') {
    // Written without cells, whole columns and rows have the same text wherever the formula of a cell stands.
    const whole = (at: number | null | undefined, otherwise: number, fixed: boolean): Bound => ({
      at: at ?? otherwise,
      fixed: from !== NAME || fixed || typeof at !== 'number',
    })
    return {
      type: 'range',
      sheet,
      top: whole(range.top, 0, range.$top),
      left: whole(range.left, 0, range.$left),
      bottom: whole(range.bottom, MAX_ROWS - 1, range.$bottom),
      right: whole(range.right, MAX_COLS - 1, range.$right),
    }
  }
  const [single] = text.slice(text.lastIndexOf('!') + 1).split(':', 2)
  if (single.length === text.length - text.lastIndexOf('!') - 1) {
    from.corners++
    return { type: 'cell', sheet, row: row(range.top, range.$top), col: col(range.left, range.$left) }
  }
  from.corners += 2
  return {
    type: 'range',
    sheet,
    top: row(range.top, range.$top),
    left: col(range.left, range.$left),
    bottom: row(range.bottom, range.$bottom),
    right: col(range.right, range.$right),
  }
}
