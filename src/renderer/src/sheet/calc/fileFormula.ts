// File formulas: a formula as cells hold it, and in the longer form that workbook files write.

import { type FormulaNode, parseFormula, readable } from './formula'
import { FUTURE, WORKSHEET } from './functionNames'
import { isError } from './values'

interface Edit {
  start: number
  end: number
  text: string
}

/**
 * The file's form of a formula, both without "=": newer functions and the names of LET and LAMBDA get their
 * prefixes, "#" and "@" become functions. Each of `tables`, in small letters, is written as Table1[] where it is named whole:
 * by its name alone, LibreOffice would take its titles, too.
 */
export function toFileFormula(source: string, tables: readonly string[] = []): string {
  const text = readable(`=${source}`)
  const tree = parseFormula(text)
  if (isError(tree)) return text.slice(1)
  const edits: Edit[] = []
  collect(tree as FormulaNode, new Map(tables.map(name => [name, 'table'])), edits)
  // Edits at one place keep the order in which the tree gave them: outer ones open first.
  edits.sort((a, b) => a.start - b.start || a.end - b.end)
  let result = ''
  let at = 1
  for (const { start, end, text: next } of edits) {
    result += text.slice(at, start) + next
    at = end
  }
  return result + text.slice(at)
}

/** The names in force, in small letters: tables, and what LET and LAMBDA bring. */
type Names = ReadonlyMap<string, 'table' | 'own'>

function collect(node: FormulaNode, names: Names, edits: Edit[]): void {
  const insert = (start: number, text: string) => edits.push({ start, end: start, text })
  const isOwn = (name: string) => names.get(name.toLowerCase()) === 'own'
  const [start, end] = node.loc!
  switch (node.type) {
    case 'ReferenceIdentifier':
      if (isOwn(node.value)) insert(start, '_xlpm.')
      else if (names.has(node.value.toLowerCase())) insert(end, '[]')
      return
    case 'UnaryExpression': {
      const [arg] = node.arguments
      if (node.operator === '@') edits.push({ start, end: start + 1, text: '_xlfn.SINGLE(' })
      if (node.operator === '#') insert(firstOf(arg), '_xlfn.ANCHORARRAY(')
      collect(arg, names, edits)
      if (node.operator === '#') edits.push({ start: end - 1, end, text: ')' })
      if (node.operator === '@') insert(end, ')')
      return
    }
    case 'CallExpression': {
      const { callee } = node
      const name = callee.name ?? callee.value
      if (name && isOwn(name)) insert(callee.loc[0], '_xlpm.')
      else if (callee.type === 'Identifier') insert(callee.loc[0], filePrefix(name))
      else collect(callee, names, edits)
      for (const arg of node.arguments) if (arg) collect(arg, names, edits)
      return
    }
    case 'LetExpression':
    case 'LambdaExpression':
      collectNames(node, names, edits)
      return
    case 'ArrayExpression':
      for (const element of node.elements.flat()) collect(element, names, edits)
      return
    default:
      for (const arg of node.arguments ?? []) collect(arg, names, edits)
  }
}

/** LET and LAMBDA, whose own names are marked as far as they reach. */
function collectNames(node: FormulaNode, around: Names, edits: Edit[]): void {
  edits.push({ start: node.loc![0], end: node.loc![0], text: '_xlfn.' })
  const names = new Map(around)
  const bring = (id: FormulaNode) => {
    names.set(id.name.toLowerCase(), 'own')
    edits.push({ start: id.loc![0], end: id.loc![0], text: '_xlpm.' })
  }
  for (const param of node.params ?? []) bring(param)
  for (const { id, init } of node.declarations ?? []) {
    bring(id)
    collect(init, names, edits)
  }
  collect(node.body, names, edits)
}

/** Where an expression begins; one that ends in "#" counts only that mark as its own place. */
function firstOf(node: FormulaNode): number {
  const [first] = node.arguments ?? []
  return first && node.type !== 'CallExpression' ? Math.min(node.loc![0], firstOf(first)) : node.loc![0]
}

function filePrefix(name: string): string {
  const upper = name.toUpperCase()
  return WORKSHEET.has(upper) ? '_xlfn._xlws.' : FUTURE.has(upper) ? '_xlfn.' : ''
}

/**
 * Texts and sheet names, which keep what looks like a prefix, what stands behind the name of a whole table, and the prefixes, those of
 * functions with the names behind them.
 */
const PARTS =
  /"(?:[^"]|"")*"?|'(?:[^']|'')*'?|\[\]|_xlfn\.(?:_xlws\.)?(ANCHORARRAY|SINGLE)\s*\(|_xlpm\.|(?:_xl(?:fn|ws)\.)+([\w.]*)/gi

const AREA = String.raw`(?:'(?:[^']|'')*'!)?[^\s()+\-*/^&=<>,;"'~]+`
/** Areas that are an argument: without brackets of their own, each would be one. */
const AREAS = String.raw`(?<=[\p{L}\d_.]\(|,)(${AREA}(?:~${AREA})+)(?=[,)])`
const SPELLING = new RegExp(
  String.raw`"(?:[^"]|"")*"?|${AREAS}|'(?:[^']|'')*'?|\[[^[\]]*\]|(~)|(?<![\p{L}\d_.])(TRUE|FALSE)\(\)|(\dE[+-])0+(?=\d)`,
  'gu',
)

/** LibreOffice writes (A1~C1) for (A1,C1), TRUE() for TRUE, Sales[#all] for Sales[#All] and 1E+020 for 1E+20. */
function usualSpelling(formula: string): string {
  if (!/~|\(\)|\[#[a-z]|E[+-]0/.test(formula)) return formula
  return formula.replace(SPELLING, (part, areas, sign, truth, power) => {
    if (areas) return `(${areas.replaceAll('~', ',')})`
    if (sign) return ','
    return truth ?? power ?? (part.startsWith('[#') ? part.replace(/(?<=[# ])[a-z]/g, capital) : part)
  })
}

const capital = (letter: string) => letter.toUpperCase()

/** The cell's form of a file's formula, without the "=" that some programs write. */
export function fromFileFormula(written: string): string {
  const formula = usualSpelling(written.startsWith('=') ? written.slice(1) : written)
  if (!formula.includes('_xl') && !formula.includes('[]') && !/_xl/i.test(formula)) return formula
  let result = ''
  let at = 0
  PARTS.lastIndex = 0
  for (let found = PARTS.exec(formula); found; found = PARTS.exec(formula)) {
    const [part, operator, name = ''] = found
    if (/^["']/.test(part)) continue
    // LibreOffice writes those that it lacks in small letters.
    result += formula.slice(at, found.index) + name.toUpperCase()
    at = found.index + part.length
    if (operator) {
      const end = closing(formula, at)
      const inner = fromFileFormula(formula.slice(at, end))
      const operand = isOneOperand(inner) ? inner : `(${inner})`
      result += operator.toUpperCase() === 'SINGLE' ? `@${operand}` : `${operand}#`
      at = end + 1
    }
    PARTS.lastIndex = at
  }
  return result + formula.slice(at)
}

/** Where the bracket closes that was opened just before. */
function closing(text: string, from: number): number {
  let depth = 1
  const parts = /"(?:[^"]|"")*"?|'(?:[^']|'')*'?|[()]/g
  parts.lastIndex = from
  for (let found = parts.exec(text); found; found = parts.exec(text)) {
    if (found[0] === '(') depth++
    if (found[0] === ')' && --depth === 0) return found.index
  }
  return text.length
}

/** A reference, a name, one call or one pair of brackets, to which an operator can be written without brackets. */
function isOneOperand(text: string): boolean {
  if (/^(?:'(?:[^']|'')*'!)?[^\s()+\-*/^&=<>,;"']+$/.test(text)) return true
  const call = /^(?:[\p{L}_][\p{L}\p{N}_.]*)?\(/u.exec(text)
  return !!call && closing(text, call[0].length) === text.length - 1
}
