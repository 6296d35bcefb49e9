// A formula that is being worked out: a tree of parts, some of which have their values, and its text.

import { type FormulaNode, isError, type Rows, type Value } from '../calc'
import type { CellValue } from '../model/records'
import { formattedText } from '../model/text/formats'

/** The parser's trees are shared, so what is worked out stands beside their nodes. */
export interface Part {
  node: FormulaNode
  /** Null for an argument that is left empty. */
  args: (Part | null)[]
  /** `value` is what the formula goes on with, so a reference stays one; `text` shows what it holds. */
  result?: { value: Value; text: string }
  /** It stands in the place of the IF that chose it. */
  isChosen?: boolean
}

export type Span = readonly [start: number, end: number]

const PREC: Readonly<Record<string, number>> = {
  ':': 9,
  ' ': 8,
  ',': 7,
  '%': 6,
  '^': 5,
  '*': 4,
  '/': 4,
  '+': 3,
  '-': 3,
  '&': 2,
}

/** So many rows of an array are written, and so many elements of a row. */
export const SHOWN = 6

export function partOf(node: FormulaNode): Part {
  const args: (FormulaNode | null)[] = node.arguments ?? node.elements?.flat() ?? []
  return { node, args: args.map(arg => (arg ? partOf(arg) : null)) }
}

export const isLiteral = ({ type }: FormulaNode): boolean => type === 'Literal' || type === 'ErrorLiteral'

export function valueText(value: CellValue | Rows): string {
  if (Array.isArray(value)) return `{${firstOf(value, ';', row => firstOf(row, ',', valueText))}}`
  if (typeof value === 'string') return `"${value.replaceAll('"', '""')}"`
  return isError(value) ? value.message : formattedText(value ?? 0)
}

function firstOf<T>(list: readonly T[], separator: string, text: (item: T) => string): string {
  return [...list.slice(0, SHOWN).map(text), ...(list.length > SHOWN ? ['…'] : [])].join(separator)
}

/** A node that has no parts. LET and LAMBDA are worked out whole. */
export function leafText(node: FormulaNode): string {
  if (node.type === 'Literal') return valueText(node.value)
  if (node.type === 'Identifier') return node.name
  return node.type === 'ReferenceIdentifier' || node.type === 'ErrorLiteral' ? node.value : '?'
}

/** The formula with the values so far, and where the marked part stands in it. */
export function writeOut(root: Part, marked: Part | null): { text: string; span: Span | null } {
  let text = '='
  let span: Span | null = null

  const write = (part: Part | null, precedence = 0, isRight = false) => {
    if (!part) return
    const start = text.length
    const { node, args, result } = part
    if (result) text += result.text
    else if (node.type === 'UnaryExpression') {
      const isAfter = node.operator === '%' || node.operator === '#'
      if (!isAfter) text += node.operator
      write(args[0], PREC['%'])
      if (isAfter) text += node.operator
    } else if (node.type === 'BinaryExpression') {
      const own = PREC[node.operator] ?? 1
      const isWrapped = own < precedence || (own === precedence && isRight)
      if (isWrapped) text += '('
      write(args[0], own)
      text += node.operator
      write(args[1], own, true)
      if (isWrapped) text += ')'
    } else if (node.type === 'CallExpression') writeList(`${leafText(node.callee)}(`, args, args.length, ')')
    else if (node.type === 'ArrayExpression') writeList('{', args, node.elements[0].length, '}')
    else text += leafText(node)
    if (part === marked) span = [start, text.length]
  }

  const writeList = (before: string, parts: Part['args'], width: number, after: string) => {
    text += before
    parts.forEach((part, i) => {
      if (i) text += i % width ? ',' : ';'
      write(part)
    })
    text += after
  }

  write(root)
  return { text, span }
}
