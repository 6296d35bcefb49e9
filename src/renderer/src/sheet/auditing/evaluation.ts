// Evaluate Formula: a formula worked out one part at a time, the leftmost and innermost first.

import {
  type Calc,
  ERR,
  type EvalPosition,
  type FormulaNode,
  FUNCTION_NAMES,
  isError,
  Lambda,
  parseFormula,
  Ref,
  type Rows,
  toBool,
  type Value,
} from '../calc'
import type { CellValue } from '../model/records'
import type { Sheet } from '../model/workbook'
import { isLiteral, leafText, type Part, partOf, SHOWN, type Span, valueText, writeOut } from './parts'

export interface EvalStep {
  text: string
  /** The part that the next step works out. */
  span: Span | null
  done: boolean
}

const MOST_STEPS = 200

/** Which argument takes the call's place, by the value of the first; none where the call itself has the answer. */
const CHOICES = new Map<string, (first: CellValue) => number | null>([
  ['IF', first => (isError(toBool(first)) ? null : toBool(first) ? 1 : 2)],
  ['IFERROR', first => (isError(first) ? 1 : 0)],
  ['IFNA', first => (first === ERR.na ? 1 : 0)],
])

const choiceOf = ({ node }: Part) => node.callee && CHOICES.get(leafText(node.callee).toUpperCase())

/** The last step is not `done` when the formula is too long to be shown to its end. */
export function evaluateSteps(calc: Calc, sheet: Sheet, r: number, c: number): EvalStep[] {
  const formula = sheet.cell(r, c)?.f
  if (!formula) return []
  const tree = parseFormula(formula)
  if (isError(tree)) return [{ text: formula, span: null, done: true }]
  try {
    return stepsOf(calc, partOf(tree as FormulaNode), { sheet, row: r, col: c })
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
    return [{ text: formula, span: null, done: false }] // nested deeper than the call stack goes
  }
}

function stepsOf(calc: Calc, root: Part, at: EvalPosition): EvalStep[] {
  const steps: EvalStep[] = []
  while (steps.length < MOST_STEPS) {
    const part = nextPart(root)
    if (!part) return [...steps, { text: `=${resultText(calc, root, at)}`, span: null, done: true }]
    steps.push({ ...writeOut(root, part), done: false })
    const chosen = chosenArgument(calc, part, at)
    if (chosen) Object.assign(part, chosen, { isChosen: true })
    else {
      const value = workOut(calc, part, at)
      part.result = { value, text: shownAs(calc, part.node, value) }
    }
  }
  return steps
}

function nextPart(part: Part | null): Part | null {
  if (!part || part.result || isLiteral(part.node)) return null
  for (const arg of choiceOf(part) ? part.args.slice(0, 1) : part.args) {
    const next = nextPart(arg)
    if (next) return next
  }
  return part
}

function chosenArgument(calc: Calc, call: Part, at: EvalPosition): Part | null {
  const choice = choiceOf(call)
  const [first] = call.args
  if (!choice || !first) return null
  const value = calc.deref(workOut(calc, first, at))
  // An array chooses for each of its elements.
  const index = Array.isArray(value) ? null : choice(value)
  return index === null ? null : (call.args[index] ?? null)
}

function workOut(calc: Calc, part: Part, at: EvalPosition): Value {
  if (part.result) return part.result.value
  const { node, args } = part
  try {
    return calc.evaluate(node.arguments ? { ...node, arguments: args.map(operandOf) } : node, at)
  } catch (error) {
    return isError(error) ? error : null
  }
}

/** Addresses and names go in as they are written: some functions tell them from other operands. */
function operandOf(part: Part | null): FormulaNode | null {
  if (!part) return null
  const { node, result, isChosen } = part
  const isWritten = node.type === 'ReferenceIdentifier' && !isChosen
  return result && !isWritten ? { type: 'Literal', value: result.value } : node
}

function shownAs(calc: Calc, node: FormulaNode, value: Value): string {
  if (value instanceof Ref) {
    const blocks = [value, ...value.more].map(block => cornerOf(calc, block))
    if (blocks.length === 1) return valueText(blocks[0])
    return valueText(blocks.flatMap(block => (Array.isArray(block) ? block : [[block]])))
  }
  const isFunctionName = value === ERR.name && FUNCTION_NAMES.includes(leafText(node).toUpperCase())
  return value instanceof Lambda || isFunctionName ? leafText(node) : valueText(value)
}

/** As much of a block as is shown, and a row and a column more to tell that it goes on. */
function cornerOf(calc: Calc, { sheet, range }: Ref): CellValue | Rows {
  const { top, left, bottom, right } = calc.book.clip(sheet, range)
  const corner = { top, left, bottom: Math.min(bottom, top + SHOWN), right: Math.min(right, left + SHOWN) }
  return calc.deref(new Ref(sheet, corner))
}

/** What a cell makes of the value: it can hold no function and no union, and several values need room. */
function resultText(calc: Calc, root: Part, at: EvalPosition): string {
  if (calc.value(at.sheet, at.row, at.col) === ERR.spill) return ERR.spill.message
  const value = workOut(calc, root, at)
  const held = value instanceof Ref && !value.more.length ? cornerOf(calc, value) : calc.deref(value)
  return valueText(Array.isArray(held) && held.length === 1 && held[0].length === 1 ? held[0][0] : held)
}
