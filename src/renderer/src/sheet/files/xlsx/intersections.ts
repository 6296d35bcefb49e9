// Intersections: formulas as other programs mean them, where a range in the place of one value is one of its cells.

import { isSingle, paramAt, signatureOf } from '../../calc/define'
import { type FormulaNode, parseFormula, readable } from '../../calc/formula'
import { lookupFunction } from '../../calc/functions'
import { ARRAYS } from '../../calc/functions/arrays'
import { isError } from '../../calc/values'

/**
 * What the arguments of a function take; the last letter counts for all further ones:
 * V one value; R a reference, whose operators still work with one value each; A values of any number.
 */
const KINDS: Readonly<Record<string, string>> = {
  AGGREGATE: 'VVA',
  AREAS: 'R',
  AVERAGEIF: 'RVR',
  AVERAGEIFS: 'RRV',
  CELL: 'VR',
  CHITEST: 'A',
  'CHISQ.TEST': 'A',
  CHOOSE: 'VR',
  COLUMN: 'R',
  CORREL: 'A',
  COUNTIF: 'RV',
  COUNTIFS: 'RV',
  COVAR: 'A',
  'COVARIANCE.P': 'A',
  'COVARIANCE.S': 'A',
  FORECAST: 'VA',
  'FORECAST.LINEAR': 'VA',
  FORMULATEXT: 'R',
  FREQUENCY: 'R',
  FTEST: 'A',
  'F.TEST': 'A',
  HLOOKUP: 'VRVV',
  HYPERLINK: 'V',
  IF: 'VR',
  IFERROR: 'V',
  IFNA: 'V',
  IFS: 'VR',
  INDEX: 'AV',
  INDIRECT: 'V',
  INTERCEPT: 'A',
  ISFORMULA: 'R',
  ISREF: 'R',
  LARGE: 'RV',
  LOOKUP: 'VA',
  MATCH: 'VRV',
  MAXIFS: 'RRV',
  MDETERM: 'A',
  MINIFS: 'RRV',
  MINVERSE: 'A',
  MMULT: 'A',
  MODE: 'A',
  'MODE.SNGL': 'A',
  'MODE.MULT': 'A',
  N: 'R',
  OFFSET: 'RV',
  PEARSON: 'A',
  PROB: 'AAV',
  RANK: 'VRV',
  'RANK.EQ': 'VRV',
  'RANK.AVG': 'VRV',
  ROW: 'R',
  RSQ: 'A',
  SHEET: 'R',
  SHEETS: 'R',
  SLOPE: 'A',
  SMALL: 'RV',
  STEYX: 'A',
  SUBTOTAL: 'VR',
  SUMIF: 'RVR',
  SUMIFS: 'RRV',
  SUMPRODUCT: 'A',
  SUMX2MY2: 'A',
  SUMX2PY2: 'A',
  SUMXMY2: 'A',
  SWITCH: 'VVR',
  T: 'R',
  TRANSPOSE: 'A',
  TTEST: 'AAV',
  'T.TEST': 'AAV',
  VLOOKUP: 'VRVV',
  XLOOKUP: 'VRRV',
  XMATCH: 'VRV',
}

/** The criteria of these stand in every second place after the first. */
const IN_PAIRS = new Set(['AVERAGEIFS', 'COUNTIFS', 'MAXIFS', 'MINIFS', 'SUMIFS'])

/** Their result is one of their arguments, so those are used as the result is. */
const PASSES_ON = new Set(['CHOOSE', 'IF', 'IFS', 'SWITCH'])

/** These decide before they look further: even within an array function they test one value. */
const DECIDES = new Set(['CHOOSE', 'IF'])

type Kind = 'V' | 'R' | 'A'

function kindOf(name: string, i: number): Kind {
  if (IN_PAIRS.has(name)) {
    const first = name === 'COUNTIFS' ? 0 : 1
    return i >= first && (i - first) % 2 === 1 ? 'V' : 'R'
  }
  const kinds = KINDS[name]
  if (kinds) return (kinds[i] ?? kinds.at(-1)) as Kind
  const several = Object.hasOwn(ARRAYS, name) ? 'A' : 'R'
  const definition = lookupFunction(name)
  if (!definition || 'call' in definition) return several
  return isSingle(paramAt(signatureOf(definition[0]), i)?.kind ?? '') ? 'V' : several
}

interface Mark {
  at: number
  text: string
}

/** How an expression is used: as one value, as cells, or as any number of values. */
interface Use {
  kind: Kind
  /** A function around it takes operators and functions of single values cell by cell. */
  inArray: boolean
}

const ONE: Use = { kind: 'V', inArray: false }
const MOST_SHAPES = 20_000

/** Marks the formulas of one workbook. Columns of filled-down formulas are looked at once. */
export class Intersections {
  private readonly shapes = new Map<string, readonly Mark[] | null>()
  private marks: Mark[] = []

  /**
   * `isBlock` says whether a defined name stands for more than one cell; `hasNumberedNames` that names such as
   * "Rate2020" mean different things by their digits, as the addresses of cells do not here.
   */
  constructor(
    private readonly isBlock: (name: string) => boolean,
    private readonly hasNumberedNames: boolean,
  ) {}

  /**
   * The formula, with "=", as it reads where ranges may give several values: "@" marks what meant one cell.
   * Null for a text that is no formula.
   */
  mark(formula: string): string | null {
    const shape = this.hasNumberedNames
      ? formula
      : formula.replace(/\d+/g, digits => (digits === '0' ? '0' : '1'))
    const isExact = shape.length === formula.length
    const known = this.shapes.get(shape)
    if (known === null) return null
    if (known && !known.length) return formula
    const text = readable(formula)
    const marks = known && isExact ? known : this.marksOf(text)
    if (this.shapes.size >= MOST_SHAPES) this.shapes.clear()
    if (!marks?.length || (isExact && text === formula)) this.shapes.set(shape, marks)
    if (!marks?.length) return marks && formula
    let result = ''
    let from = 0
    for (const { at, text: sign } of marks) {
      result += text.slice(from, at) + sign
      from = at
    }
    return result + text.slice(from)
  }

  private marksOf(formula: string): Mark[] | null {
    const tree = parseFormula(formula)
    if (isError(tree)) return null
    this.marks = []
    this.visit(tree as FormulaNode, ONE)
    return this.marks.sort((a, b) => a.at - b.at)
  }

  private visit(node: FormulaNode, use: Use): void {
    const isArray = use.inArray || use.kind === 'A'
    const wantsOne = use.kind === 'V' && !use.inArray
    switch (node.type) {
      case 'ReferenceIdentifier':
        if (wantsOne && this.isSeveral(node)) this.markAt(node)
        return
      case 'UnaryExpression':
        if (node.operator !== '@' && node.operator !== '#')
          this.visit(node.arguments[0], { kind: 'V', inArray: isArray })
        return
      case 'BinaryExpression':
        this.visitBinary(node, wantsOne, { kind: 'V', inArray: isArray })
        return
      case 'CallExpression':
        this.visitCall(node, use, isArray)
        if (wantsOne && givesSeveral(node)) this.markAt(node)
        return
      default: // constants, and LET and LAMBDA, which only know the newer way
    }
  }

  private markAt(node: FormulaNode): void {
    this.marks.push({ at: node.loc![0], text: '@' })
  }

  private isSeveral({ value, kind }: FormulaNode): boolean {
    if (kind === 'beam') return true
    if (kind === 'range') return value.includes(':', value.lastIndexOf('!') + 1)
    if (kind === 'name') return this.isBlock(value)
    return !ONE_IN_TABLE.test(value)
  }

  private visitBinary(node: FormulaNode, wantsOne: boolean, operand: Use): void {
    // A sum of thousands of terms leans to the left.
    let at = node
    while (at.type === 'BinaryExpression') {
      const [left, right] = at.arguments
      if (at.operator === ':' || at.operator === ' ' || at.operator === ',') {
        const [start, end] = at.loc!
        if (wantsOne && at.operator !== ',')
          this.marks.push({ at: start, text: '@(' }, { at: end, text: ')' })
        return
      }
      this.visit(right, operand)
      at = left
    }
    this.visit(at, operand)
  }

  private visitCall(node: FormulaNode, use: Use, isArray: boolean): void {
    const name = nameOf(node)
    const inArray = isArray && !DECIDES.has(name)
    node.arguments.forEach((argument: FormulaNode | null | undefined, i: number) => {
      if (!argument) return
      const kind = kindOf(name, i)
      this.visit(argument, { kind: kind === 'R' && PASSES_ON.has(name) ? use.kind : kind, inArray })
    })
  }
}

const nameOf = ({ callee }: FormulaNode): string =>
  String(callee?.name ?? callee?.value ?? '')
    .replace(/^_xlfn\.(?:_xlws\.)?/i, '')
    .toUpperCase()

/** Of a range they take the first cell. */
const OF_FIRST_CELL = new Set(['COLUMN', 'N', 'ROW', 'T'])

/** A cell in the row of the formula, or below or above a column: Sales[@Price], Sales[[#Totals],[Price]]. */
const ONE_IN_TABLE = /@|#this row|\[\[#(?:totals|headers)\],\[[^\]]*\]\]$/i

/** Functions whose result may be several cells or values. */
function givesSeveral(node: FormulaNode): boolean {
  const name = nameOf(node)
  const args: (FormulaNode | null | undefined)[] = node.arguments
  // A row or a column of 0 means all of them, and only numbers that are written out are surely not 0.
  if (name === 'INDEX') return args.slice(1).some(arg => arg?.type !== 'Literal' || Number(arg.value) === 0)
  if (OF_FIRST_CELL.has(name)) return /:/.test(args[0]?.value ?? '')
  if (name === 'OFFSET') return args.length > 3
  const definition = lookupFunction(name)
  const options = definition && ('call' in definition ? definition.options : definition[2])
  return options?.many === true
}
