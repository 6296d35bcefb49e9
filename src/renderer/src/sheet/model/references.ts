// References: the cells that a formula's text names, and the text rewritten when those cells move.

import {
  parse,
  parseA1Ref,
  parseStructRef,
  type ReferenceA1,
  stringifyA1Ref,
  stringifyStructRef,
  tokenize,
} from '@borgar/fx'
import { latinDigits } from '../../../../common/digits'
import { holds, overlaps } from './address'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from './records'
import { type Axis, isApart, type Shift, shiftIn, shiftSpan } from './shift'

/** Its sheet prefix, the last part naming the sheet, and its bounds, each with a flag for "$". */
export type FormulaReference = ReferenceA1 & {
  /** Its sheets are written as a run, which may be down to one: Jan:Jan!A1 is what Jan has of a run that has parted. */
  isRun?: boolean
  /** Written as a range, which may be down to one cell: the list that it reads has one record, and may get more. */
  isArea?: boolean
}

export interface ReferenceAt {
  text: string
  start: number
  end: number
  /** A name or a structured reference. */
  named?: true
}

interface Piece {
  type: string
  /** As the parser reads it. */
  value: string
  /** As it was typed. */
  text: string
  /** Of one that names cells. */
  reference?: FormulaReference
}

const CELLS = new Set(['range', 'range_beam', 'range_ternary'])
const NAMED = new Set(['range_named', 'structured'])

const ARABIC_FORMULA_CHARS = /[،؛٪٠-٩٫]/
/** Text, sheet names, columns, and names: what an Arabic digit or comma is part of. Then what stands free. */
const FORMULA_PARTS =
  /"(?:[^"]|"")*"?|'(?:[^']|'')*'?|\[[^\]]*\]?|[\p{L}_\\][\p{L}\p{M}\p{N}_.\\]*|[،؛٪]|[٠-٩٫]+/gu

/** The formula with Arabic separators, signs and free-standing numbers written in Latin, character for character. */
export function latinFormula(formula: string): string {
  if (!ARABIC_FORMULA_CHARS.test(formula)) return formula
  return formula.replace(FORMULA_PARTS, part => {
    if (part === '،') return ','
    if (part === '؛') return ';'
    if (part === '٪') return '%'
    return /^[٠-٩٫]/.test(part) ? latinDigits(part) : part
  })
}

/** A fill asks for the same formula in every cell. */
let latest: { formula: string; pieces: readonly Piece[] | null } | undefined

function piecesOf(formula: string): readonly Piece[] | null {
  if (latest?.formula !== formula) latest = { formula, pieces: readPieces(formula) }
  return latest.pieces
}

function readPieces(formula: string, mergeRefs = true): Piece[] | null {
  try {
    let at = 0
    const options = { withLocation: false, negativeNumbers: false, mergeRefs }
    return tokenize(latinFormula(formula), options).map(token => {
      const text = formula.slice(at, at + token.value.length)
      at += token.value.length
      const parsed = CELLS.has(token.type) ? (parseA1Ref(token.value) as FormulaReference) : undefined
      const reference = parsed && {
        ...parsed,
        isRun: isRunIn(token.value, parsed),
        isArea: hasEnds(token.value),
      }
      return { type: token.type, value: token.value, text, reference }
    })
  } catch {
    return null // a text that no formula can begin with stays as it is
  }
}

/** All that a formula consists of, as it was typed: addresses fall into sheets, cells and the signs between them. */
export function formulaTokens(formula: string): readonly { type: string; text: string }[] {
  return readPieces(formula, false) ?? [{ type: 'unknown', text: formula }]
}

/** Whether it names cells of this sheet, for a formula that stands there. */
const isOn = (sheetName: string, { context = [] }: FormulaReference): boolean =>
  context.length < 2 && (context[0] ?? sheetName).toLowerCase() === sheetName.toLowerCase()

const cellsIn = (text: string) => text.slice(text.lastIndexOf('!') + 1)

/** Whether it is written as a range. The sheets before it may be one, too. */
const hasEnds = (text: string) => cellsIn(text).includes(':')

/** Whether sheets before it are written as a run. The parser tells a run of one from any other reference to it by nothing. */
const isRunIn = (text: string, { context = [] }: FormulaReference) =>
  context.length === 1 && text.slice(0, text.lastIndexOf('!') + 1).includes(':')

const writtenContext = ({ context = [], isRun }: FormulaReference): string[] =>
  isRun && context.length === 1 && !context[0].includes(':') ? [`${context[0]}:${context[0]}`] : context

function writtenRef(reference: FormulaReference): string {
  const text = stringifyA1Ref({ ...reference, context: writtenContext(reference) })
  return reference.isArea && !hasEnds(text) ? `${text}:${cellsIn(text)}` : text
}

/**
 * Passes every cell reference through `change`, which may put a text in its place; where that gives nothing, #REF! takes
 * it.
 */
export function rewriteRefs(
  formula: string,
  change: (reference: FormulaReference) => FormulaReference | string | null | undefined,
): string {
  const pieces = piecesOf(formula)
  if (!pieces) return formula
  let result = ''
  for (const { text, reference } of pieces) {
    if (!reference) {
      result += text
      continue
    }
    const next = change(reference)
    result += typeof next === 'string' ? next : next ? writtenRef(next) : '#REF!'
  }
  return result
}

/** What a change of formulas makes of one reference; null where nothing is left of it. */
export function referenceAfter(
  reference: FormulaReference,
  change: (formula: string) => string,
): FormulaReference | null {
  let after: FormulaReference | null = null
  rewriteRefs(change(`=${writtenRef(reference)}`), next => {
    after = next
    return next
  })
  return after
}

const isSign = ({ type }: Piece) => type === 'operator'

/** Functions that take what they work on in one argument as well as in several. */
const LISTED =
  /^(?:_xlfn\.)?(?:SUM|SUMSQ|PRODUCT|(?:AVERAGE|COUNT|MAX|MIN|STDEVP?|VARP?)A?|(?:STDEV|VAR)\.[PS]|MEDIAN|GEOMEAN|HARMEAN|AVEDEV|DEVSQ|KURT|SKEW|AND|OR|XOR|CONCAT|VSTACK)$/i

/** The references that such functions take as they are: to these, more cells are more values, and none counts its columns. */
function valuesIn(formula: string): ReadonlySet<FormulaReference> {
  const found = new Set<FormulaReference>()
  const signs = piecesOf(formula)?.filter(({ type }) => type !== 'whitespace') ?? []
  const brackets: boolean[] = []
  for (const [i, { value, reference }] of signs.entries()) {
    const [before, after] = [signs[i - 1], signs[i + 1]]
    if (value === '(') brackets.push(before?.type === 'func' && LISTED.test(before.value))
    else if (value === ')') brackets.pop()
    else if (
      reference &&
      brackets.at(-1) &&
      '(,'.includes(before.value) &&
      ',)'.includes(after?.value ?? ')')
    )
      found.add(reference)
  }
  return found
}

/**
 * Of each reference in its order, the call that goes through it side by side with others, as SUMIFS and SUM((A2:A9="x")*B2:B9) do:
 * those of one call have to stay as long as each other. Null for any other. `isMeant` tells which functions do so besides those that
 * add up values.
 */
export function callsTogether(formula: string, isMeant: (name: string) => boolean): (number | null)[] {
  const found: (number | null)[] = []
  const values = valuesIn(formula)
  const signs = piecesOf(formula)?.filter(({ type }) => type !== 'whitespace') ?? []
  /** The outermost such call at each bracket. */
  const calls: (number | null)[] = []
  for (const [i, { value, reference }] of signs.entries()) {
    const call = calls.at(-1) ?? null
    const { type, value: name } = signs[i - 1] ?? {}
    const isCall = type === 'func' && (LISTED.test(name) || isMeant(name))
    if (value === '(') calls.push(call ?? (isCall ? i : null))
    else if (value === ')') calls.pop()
    else if (reference) found.push(values.has(reference) ? null : call)
  }
  return found
}

/**
 * Passes the references that such a function takes, or that stand in a union, through `part`, which may give others for one, or null
 * where it stays. Then `join` may make one of two that follow each other. Any other reference is passed as one alone: others for it
 * are a union, which is a plain reference again once one is left.
 */
export function partRefs(
  formula: string,
  part: (reference: FormulaReference, isAlone: boolean) => readonly FormulaReference[] | null,
  join: (first: FormulaReference, second: FormulaReference) => FormulaReference | null,
): string {
  const pieces = piecesOf(formula)
  const signs = pieces?.filter(({ type }) => type !== 'whitespace') ?? []
  const brackets: { isUnion: boolean; isList: boolean; start: number; isJoined?: boolean }[] = []
  let result = ''
  /** The argument right before, and where it begins in the result. */
  let last: { reference: FormulaReference; start: number } | null = null
  let i = 0
  for (const { type, value, text, reference } of pieces ?? []) {
    if (type === 'whitespace') {
      result += text
      continue
    }
    const [before, after] = [signs[i - 1], signs[i + 1]]
    i++
    if (value === '(') {
      const isUnion = !before || before.type === 'fx_prefix' || (isSign(before) && before.value !== ')')
      const isList = isUnion || (before.type === 'func' && LISTED.test(before.value))
      brackets.push({ isUnion, isList, start: result.length })
    }
    const bracket = brackets.at(-1)
    if (value === ')') brackets.pop()
    if (
      !reference ||
      !bracket?.isList ||
      !'(,'.includes(before.value) ||
      !',)'.includes(after?.value ?? ')')
    ) {
      if (value === ')' && last && bracket?.isUnion && bracket.isJoined && last.start === bracket.start + 1) {
        result = result.slice(0, bracket.start) + writtenRef(last.reference)
        last = null
        continue
      }
      if (value !== ',' || before?.value === ',') last = null
      const others = (reference && part(reference, true)) ?? []
      const written = others.map(writtenRef).join(',')
      result += others.length > 1 ? `(${written})` : written || text
      continue
    }
    const parts = part(reference, false)
    if (parts && !parts.length) result += '#REF!'
    for (const [nth, each] of (parts ?? [reference]).entries()) {
      const joined: FormulaReference | null = last && join(last.reference, each)
      if (joined) result = result.slice(0, last!.start)
      else if (nth) result += ','
      if (joined) bracket.isJoined = true
      last = { reference: joined ?? each, start: result.length }
      result += joined || parts ? writtenRef(last.reference) : text
    }
  }
  return pieces ? result : formula
}

/** The formula as it reads copied that many rows down and columns across. */
export function moveFormula(formula: string, dRow: number, dCol: number): string {
  return dRow || dCol ? moveRefs(formula, dRow, dCol, () => true) : formula
}

/** The same for a formula that goes with all cells that it names, also those with a $; null where it names others beside the block. */
export function moveWithin(formula: string, block: CellRange, dRow: number, dCol: number): string | null {
  let isWithin = true
  const moved = rewriteRefs(formula, reference => {
    isWithin &&= goesAlong(reference, { block })
    if (!isWithin) return reference
    const { top, left, bottom, right } = reference.range as CellRange
    const place = { top: top + dRow, left: left + dCol, bottom: bottom + dRow, right: right + dCol }
    if (place.bottom >= MAX_ROWS || place.right >= MAX_COLS) return null
    return { ...reference, range: { ...reference.range, ...place } }
  })
  return isWithin ? moved : null
}

function movedRef(reference: FormulaReference, dRow: number, dCol: number): FormulaReference | null {
  const range = { ...reference.range }
  const moved = [
    ['top', '$top', dRow, MAX_ROWS],
    ['bottom', '$bottom', dRow, MAX_ROWS],
    ['left', '$left', dCol, MAX_COLS],
    ['right', '$right', dCol, MAX_COLS],
  ] as const
  for (const [bound, fixed, by, limit] of moved) {
    const i = range[bound]
    if (i === null || i === undefined || range[fixed]) continue
    if (i + by < 0 || i + by >= limit) return null
    range[bound] = i + by
  }
  return { ...reference, range }
}

const moveRefs = (
  formula: string,
  dRow: number,
  dCol: number,
  isMoved: (reference: FormulaReference) => boolean,
): string =>
  rewriteRefs(formula, reference => (isMoved(reference) ? movedRef(reference, dRow, dCol) : reference))

/** Whether a formula on the same sheet names cells of these rows and columns, and not all of their rows. */
function isListed(reference: FormulaReference, sheetName: string, list: CellRange, r: number): boolean {
  const { top, bottom, left, right } = reference.range
  if (!isOn(sheetName, reference)) return false
  if (typeof top !== 'number' || typeof bottom !== 'number') return false
  if ((left ?? 0) > list.right || (right ?? MAX_COLS) < list.left) return false
  if (top <= list.top && bottom >= list.bottom) return false
  const isNear = bottom >= r - 1 && top <= r + 1
  return isNear || (bottom >= list.top && top <= list.bottom)
}

/**
 * The formula of a record that went from row `from` to row `to` of a list whose rows changed places. Its own cells go along. With
 * `placeOf`, which tells where each row of the list went, it goes on naming the same other records; without it, those are meant as
 * in a copy. What is named beside the list, and all rows together, stay the same cells.
 */
export function orderFormula(
  formula: string,
  sheetName: string,
  list: CellRange,
  from: number,
  to: number,
  placeOf?: (row: number) => number | undefined,
): string {
  if (from === to && (!placeOf || !namesOtherRow(formula, from))) return formula
  return rewriteRefs(formula, reference => {
    if (!isListed(reference, sheetName, list, from)) return reference
    const { range } = reference
    const row = range.top!
    const isOther = placeOf && row === range.bottom && !range.$top
    if (isOther && (row < list.top || row > list.bottom)) return reference
    const place = isOther ? placeOf(row) : undefined
    return place === undefined
      ? movedRef(reference, to - from, 0)
      : { ...reference, range: { ...range, top: place, bottom: place } }
  })
}

/** Whether it names a row without a $ that is not its own, or may do so: a quick look, before it is parsed. */
function namesOtherRow(formula: string, row: number): boolean {
  const own = String(row + 1)
  for (const [, number] of formula.matchAll(/[a-z:](\d+)/gi)) if (number !== own) return true
  return false
}

/**
 * On which side the formula of a record in row `r` reads other records of its list, as a running balance does that above
 * it; null where it reads none.
 */
export function neighboursRead(
  formula: string,
  sheetName: string,
  list: CellRange,
  r: number,
): 'above' | 'below' | null {
  let side: 'above' | 'below' | null = null
  rewriteRefs(formula, reference => {
    const { top, bottom, left, right, $top, $bottom } = reference.range
    if (isOn(sheetName, reference) && typeof top === 'number' && typeof bottom === 'number') {
      const isBeside = (left ?? 0) <= list.right && (right ?? MAX_COLS) >= list.left
      const isSoFar = ($top && !$bottom && bottom === r) || ($bottom && !$top && top === r)
      const isWhole = !isSoFar && top <= list.top && bottom >= list.bottom
      const isAbove = !$bottom && top < r && (bottom === r - 1 || bottom === r)
      const isBelow = !$top && bottom > r && (top === r + 1 || top === r)
      if (isBeside && !isWhole && (isAbove || isBelow)) side ??= isAbove ? 'above' : 'below'
    }
    return reference
  })
  return side
}

/** The formula of a record as it reads in a list turned upside down: what went on from the row above does from the one below. */
export function mirrorFormula(formula: string, sheetName: string, list: CellRange): string {
  const mirrored = (r: number) => list.top + list.bottom - r
  return rewriteRefs(formula, reference => {
    const { range } = reference
    const { top, bottom, $top, $bottom } = range
    if (!isOn(sheetName, reference) || typeof top !== 'number' || typeof bottom !== 'number') return reference
    if ($top && $bottom) return reference
    // What counts from the heading on means the first record.
    const first = top === list.top - 1 && bottom >= list.top ? list.top : top
    if (first < list.top || bottom > list.bottom) return reference
    const turned = { top: mirrored(bottom), bottom: mirrored(first), $top: $bottom, $bottom: $top }
    return { ...reference, range: { ...range, ...turned } }
  })
}

/**
 * The formula with cells of row `to` where it has such of row `from` on its own sheet, and without a $. What counts from a
 * fixed row down to `from`, as A$2:A5 does, ends with `to`.
 */
export function withOtherRow(formula: string, sheetName: string, from: number, to: number): string {
  return rewriteRefs(formula, reference => {
    const { range } = reference
    const { top, bottom, $top, $bottom } = range
    if (!isOn(sheetName, reference) || $bottom || bottom !== from) return reference
    const isSoFar = $top && typeof top === 'number' && top <= Math.min(from, to)
    if (!isSoFar && ($top || top !== from)) return reference
    return { ...reference, range: { ...range, top: isSoFar ? top : to, bottom: to } }
  })
}

/** Whether a formula on the same sheet reads any of these cells by this reference. */
export function readsAnyOf(
  { context = [], range }: FormulaReference,
  sheetName: string,
  cells: CellRange,
): boolean {
  const [top, left] = [range.top ?? 0, range.left ?? 0]
  const [bottom, right] = [range.bottom ?? MAX_ROWS, range.right ?? MAX_COLS]
  const isHere = !context.length || context.some(name => name.toLowerCase() === sheetName.toLowerCase())
  return isHere && overlaps({ top, bottom, left, right }, cells)
}

/** Whether the formula reads cells of its own sheet between two rows alone, and none with a $. */
export function readsOnlyRows(formula: string, first: number, last: number): boolean {
  let isOnly = true
  rewriteRefs(formula, reference => {
    const { top, bottom, $top, $bottom } = reference.range
    const isNear = typeof top === 'number' && top >= first && typeof bottom === 'number' && bottom <= last
    if (reference.context?.length || $top || $bottom || !isNear) isOnly = false
    return reference
  })
  return isOnly
}

/** Whether the formula names rows of other sheets without a $: copied to another row, it reads others there, too. */
export const readsRowsElsewhere = (formula: string, sheetName: string): boolean =>
  !!piecesOf(formula)?.some(({ reference }) => {
    if (!reference || isOn(sheetName, reference)) return false
    const { top, bottom, $top, $bottom } = reference.range
    return (typeof top === 'number' && !$top) || (typeof bottom === 'number' && !$bottom)
  })

/**
 * Whether the formula in row `r` counts from there to cells of its own sheet that stand in or beyond rows that a copy
 * leaves out: in the copy it would name others.
 */
export function reachesOver(
  formula: string,
  sheetName: string,
  r: number,
  isLeftOut: (row: number) => boolean,
): boolean {
  const isApart = (row: number | null | undefined) => {
    if (typeof row !== 'number') return false
    for (let at = Math.min(row, r); at <= Math.max(row, r); at++) if (isLeftOut(at)) return true
    return false
  }
  return !!piecesOf(formula)?.some(({ reference }) => {
    if (!reference || !isOn(sheetName, reference)) return false
    const { top, bottom, $top, $bottom } = reference.range
    return (!$top && isApart(top)) || (!$bottom && isApart(bottom))
  })
}

/** Whether it names the same cells wherever the formula is copied. */
const isFixed = ({ range }: FormulaReference): boolean =>
  !!(range.$top && range.$left && range.$bottom && range.$right)

/**
 * The formula after rows or columns were inserted or deleted on the sheet named `sheetName`; with `within`, only in the
 * columns or rows of that block. With `fixedOnly`, references without $ stay.
 */
export function shiftFormula(
  formula: string,
  sheetName: string,
  onSheet: boolean,
  shift: Shift,
  within?: CellRange,
  fixedOnly = false,
): string {
  const [first, last] = shift.axis === 'rows' ? (['left', 'right'] as const) : (['top', 'bottom'] as const)
  const isWithin = ({ range }: FormulaReference) =>
    !within ||
    ((range[first] ?? -1) >= within[first] && (range[last] ?? Number.POSITIVE_INFINITY) <= within[last])
  const isMoved = (reference: FormulaReference) => isWithin(reference) && !(fixedOnly && !isFixed(reference))
  return placeSpans(formula, sheetName, onSheet, shift.axis, (lo, hi, reference) =>
    isMoved(reference)
      ? shiftSpan(
          lo,
          hi,
          shiftIn(shift, reference.range.left ?? undefined, reference.range.right ?? undefined),
        )
      : undefined,
  )
}

/** Whether it names cells of this sheet alone: what becomes of a run of sheets, `runs.ts` says. */
export function concerns({ context = [] }: FormulaReference, sheetName: string, onSheet: boolean): boolean {
  // Two parts name a sheet of another workbook.
  return context.length
    ? context.length === 1 && context[0].toLowerCase() === sheetName.toLowerCase()
    : onSheet
}

/**
 * What has become of a formula where its references beside some columns of the sheet went another way than all others; null where
 * they can't be told apart.
 */
export function bothWays(
  formula: string,
  sheetName: string,
  onSheet: boolean,
  columns: { left: number; right: number },
  [here, beside]: readonly [string, string],
): string | null {
  const [pieces, own, others] = [formula, here, beside].map(piecesOf)
  if (!pieces || own?.length !== pieces.length || others?.length !== pieces.length) return null
  const isBeside = (reference: FormulaReference) =>
    concerns(reference, sheetName, onSheet) &&
    isApart(columns, reference.range.left ?? 0, reference.range.right ?? MAX_COLS)
  return pieces.map(({ reference }, i) => (reference && isBeside(reference) ? others : own)[i].text).join('')
}

/**
 * The formula with other rows or columns where it names such of the sheet named `sheetName`: `place` gets the first and the
 * last of each reference, and gives null for one of which nothing is left, or nothing for one that stays.
 */
export function placeSpans(
  formula: string,
  sheetName: string,
  onSheet: boolean,
  axis: Axis,
  place: (
    lo: number,
    hi: number,
    reference: FormulaReference,
  ) => readonly [number, number] | null | undefined,
): string {
  const [low, high] = axis === 'rows' ? (['top', 'bottom'] as const) : (['left', 'right'] as const)
  let isChanged = false
  const next = rewriteRefs(formula, reference => {
    const lo = reference.range[low]
    const hi = reference.range[high]
    if (!concerns(reference, sheetName, onSheet) || typeof lo !== 'number' || typeof hi !== 'number')
      return reference
    const span = place(Math.min(lo, hi), Math.max(lo, hi), reference)
    if (span === undefined || (span?.[0] === lo && span[1] === hi)) return reference
    isChanged = true
    return span && { ...reference, range: { ...reference.range, [low]: span[0], [high]: span[1] } }
  })
  // Written anew, `=sum(a1:a1)` would read otherwise, and so be a change to every device.
  return isChanged ? next : formula
}

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

/** A block of cells that moved on its own, perhaps to another sheet. */
export interface BlockMove {
  from: string
  to: string
  block: CellRange
  rows: number
  cols: number
  /**
   * It holds all that its columns have, and whoever names these as a whole means it: in its new place whole columns again,
   * or a part of such as have something else, too.
   */
  columns?: 'whole' | 'part'
}

/** Tells, of blocks that move in this order, those from which a formula may name a cell. */
export function movesNamed(moves: readonly BlockMove[]): (formula: string) => readonly BlockMove[] {
  if (moves.length < 2) return () => moves
  const byRow = new Map<number, number[]>()
  for (const [i, { block }] of moves.entries())
    for (let r = block.top; r <= block.bottom; r++) {
      const inRow = byRow.get(r)
      if (inRow) inRow.push(i)
      else byRow.set(r, [i])
    }
  return formula => {
    const named = new Set<number>()
    for (const [digits] of formula.matchAll(/\d+/g))
      for (const i of byRow.get(Number(digits) - 1) ?? []) named.add(i)
    return [...named].sort((a, b) => a - b).map(i => moves[i])
  }
}

/**
 * In each cell of a rule's range, a reference without $ means another cell. A rule that goes along with the block takes
 * those that lie in it; in one that stays, a reference follows when all cells that it means have moved.
 */
export interface MovedRule {
  range: CellRange
  goes?: boolean
}

/**
 * The formula after such a move: references that lie in the block whole go with it. The formula stands on the sheet
 * `here`; its references without a sheet's name meant `home`, which is another where the formula moved as well.
 * References that `stays` names stay.
 */
export function followMove(
  formula: string,
  home: string,
  here: string,
  move: BlockMove,
  rule?: MovedRule,
  stays: (reference: FormulaReference) => boolean = () => false,
): string {
  const { block, rows, cols, columns } = move
  const namesRow = () =>
    formula.match(/\d+/g)?.some(n => Number(n) > block.top && Number(n) <= block.bottom + 1)
  if (isSame(home, here) && !columns && !namesRow()) return formula
  const growing = columns === 'whole' && !rule ? valuesIn(formula) : null
  let isChanged = false
  const next = rewriteRefs(formula, reference => {
    const context = reference.context ?? []
    const sheet = context[0] ?? home
    const isHere = isSame(sheet, move.from) && !stays(reference)
    const isMoved = isHere && goesAlong(reference, move, rule)
    const columnsNow = isHere && !isMoved && growing?.has(reference) ? movedWithin(reference, move) : null
    const target = isMoved ? move.to : sheet
    const isKept = !isMoved && !columnsNow && (context.length || isSame(target, here))
    if (context.length > 1 || isKept) return reference
    isChanged = true
    const { top, left, bottom, right } = reference.range
    const range = { ...reference.range, ...columnsNow }
    if (isMoved) {
      if (typeof top === 'number') range.top = top + rows
      if (typeof bottom === 'number') range.bottom = bottom + rows
      if (typeof top !== 'number' && columns === 'part')
        Object.assign(range, {
          top: block.top + rows,
          bottom: block.bottom + rows,
          $top: true,
          $bottom: true,
        })
      range.left = left! + cols
      range.right = right! + cols
    }
    // On another sheet, the cell has left its run.
    const isRun = reference.isRun && isSame(target, sheet)
    return { ...reference, isRun, context: context.length || !isSame(target, here) ? [target] : [], range }
  })
  return isChanged ? next : formula
}

/**
 * The columns of a range after some of them went whole in front of the others or behind them: it still has them, and their old place.
 * Null where nothing changes, or where they have left it. Rows are records, which join their list.
 */
function movedWithin({ range }: FormulaReference, { from, to, block, rows, cols }: BlockMove) {
  const { left, right } = range
  if (rows || !cols || !isSame(from, to) || typeof left !== 'number' || typeof right !== 'number') return null
  const [first, last] = [Math.max(block.left, left), Math.min(block.right, right)]
  if (first > last || first !== block.left || last !== block.right) return null
  const rest = { left: first === left ? last + 1 : left, right: last === right ? first - 1 : right }
  if (first + cols > rest.right + 1 || last + cols < rest.left - 1) return null
  const now = { left: Math.min(left, first + cols), right: Math.max(right, last + cols) }
  return now.left === left && now.right === right ? null : now
}

function goesAlong(
  { range }: FormulaReference,
  { block, columns }: Pick<BlockMove, 'block' | 'columns'>,
  rule?: MovedRule,
): boolean {
  const { top, left, bottom, right, $top, $left, $bottom, $right } = range
  if (typeof top !== 'number' && typeof bottom !== 'number') {
    const isMeant = columns && (!rule || ($left && $right))
    return !!isMeant && Number(left) >= block.left && Number(right) <= block.right
  }
  if (typeof top !== 'number' || typeof left !== 'number') return false
  if (typeof bottom !== 'number' || typeof right !== 'number') return false
  const isFixed = $top && $left && $bottom && $right
  if (!rule || isFixed) return holds(block, { top, left, bottom, right })
  const meant = {
    top,
    left,
    bottom: bottom + ($bottom ? 0 : rule.range.bottom - rule.range.top),
    right: right + ($right ? 0 : rule.range.right - rule.range.left),
  }
  return rule.goes ? overlaps(block, meant) : holds(block, meant) && !holds(block, rule.range)
}

const BOUNDS = {
  rows: ['top', 'bottom', '$top', '$bottom'],
  cols: ['left', 'right', '$left', '$right'],
} as const

const isCounted = ({ range }: FormulaReference): boolean =>
  Object.values(BOUNDS).some(([low, high, $low, $high]) =>
    [range[low], range[high]].some((at, i) => typeof at === 'number' && !range[i ? $high : $low]),
  )

/** Whether what a defined name stands for depends on the cell that uses it. */
export const countsFromCell = (formula: string): boolean =>
  !!piecesOf(formula)?.some(({ reference }) => reference && isCounted(reference))

/** Whether the formula of a rule that counts from this cell reaches other cells over an edge of the sheet. */
export const reachesAround = (formula: string, { r, c }: CellPosition): boolean =>
  !!piecesOf(formula)?.some(({ reference }) => {
    if (!reference) return false
    const { top, bottom, left, right, $top, $bottom, $left, $right } = reference.range
    const isFar = (at: number | null | undefined, fixed: unknown, own: number, count: number) =>
      typeof at === 'number' && !fixed && Math.abs(at - own) > count / 2
    return (
      isFar(top, $top, r, MAX_ROWS) ||
      isFar(bottom, $bottom, r, MAX_ROWS) ||
      isFar(left, $left, c, MAX_COLS) ||
      isFar(right, $right, c, MAX_COLS)
    )
  })

/** The formula with a $ before every row and column. */
export const withAllFixed = (formula: string): string =>
  countsFromCell(formula)
    ? rewriteRefs(formula, ({ range, ...rest }) => ({
        ...rest,
        range: { ...range, $top: true, $left: true, $bottom: true, $right: true },
      }))
    : formula

/**
 * A defined name's formula after `change`. Rows and columns without $ count from the cell that uses the name, so they go
 * with none: only those with $ follow, and the names of sheets. The same holds for a rule that reaches around the sheet.
 */
export function changeNamed(formula: string, change: (formula: string) => string): string {
  if (!countsFromCell(formula)) return changeList(formula, change)
  const listed = changeLines(formula, change)
  if (listed !== null) return listed
  const counted: FormulaReference[] = []
  // In the place of each stands a name, which no change of cells concerns.
  const masked = rewriteRefs(formula, reference => {
    if (!isCounted(reference)) return reference
    return `${prefixOf(reference)}_counted.${counted.push(reference) - 1}`
  })
  const next = change(masked).replace(/_counted\.(\d+)/g, (_mask, i) => {
    const { range, ...rest } = counted[i]
    const followed = { ...range }
    for (const axis of ['rows', 'cols'] as const) {
      const lines = followedLines({ ...rest, range }, axis, change)
      if (!lines) return '#REF!'
      Object.assign(followed, lines)
    }
    return stringifyA1Ref({ context: [], range: followed })
  })
  return next === rewriteRefs(formula, reference => reference) ? formula : next
}

/** The references of a formula that is a list of cells, if only of one run of sheets. */
function runsListed(formula: string): FormulaReference[] | null {
  const listed = piecesOf(formula)?.filter(({ type }) => type !== 'whitespace' && type !== 'fx_prefix') ?? []
  const isList = listed.every(({ value, reference }, i) => (i % 2 ? value === ',' : reference))
  const references = listed.flatMap(({ reference }) => reference ?? [])
  return isList && references.some(({ isRun }) => isRun) ? references : null
}

/** A run of sheets that is a name, or stands in a list of cells, may part as among the arguments of a sum. */
const changeList = (formula: string, change: (formula: string) => string): string =>
  runsListed(formula) ? `=${change(`=SUM(${formula.slice(1)})`).slice('=SUM('.length, -1)}` : change(formula)

/** The same where only columns, or only rows, have a $: whole ones follow, and all have the same cells of them. Null for any other. */
function changeLines(formula: string, change: (formula: string) => string): string | null {
  const references = runsListed(formula)
  if (!references) return null
  const [{ range, isArea }] = references
  for (const axis of ['rows', 'cols'] as const) {
    const [low, high, $low, $high] = BOUNDS[axis]
    const [, , $first, $last] = BOUNDS[axis === 'rows' ? 'cols' : 'rows']
    const counted = { [low]: range[low], [high]: range[high], [$low]: false, [$high]: false }
    const isAlike = references.every(
      ({ range: own }) =>
        own[$first] &&
        own[$last] &&
        !own[$low] &&
        !own[$high] &&
        own[low] === range[low] &&
        own[high] === range[high],
    )
    if (!isAlike || typeof range[low] !== 'number' || typeof range[high] !== 'number') continue
    const whole = rewriteRefs(formula, each => ({
      ...each,
      range: { ...each.range, [low]: null, [high]: null },
    }))
    const changed = changeList(whole, change)
    return changed === whole
      ? formula
      : rewriteRefs(changed, each => ({ ...each, isArea, range: { ...each.range, ...counted } }))
  }
  return null
}

/**
 * The formula of a name or a rule as it reads for another cell, that many rows down and columns across. Beyond the sheet's
 * end it goes on at the beginning: for A1, the last row is the one above.
 */
export function countedFrom(formula: string, dRow: number, dCol: number): string {
  if (!countsFromCell(formula)) return formula
  const around = <At extends number | null | undefined>(at: At, fixed: unknown, by: number, count: number) =>
    typeof at !== 'number' || fixed ? at : (at + by + count) % count
  return rewriteRefs(formula, reference => {
    const range = { ...reference.range }
    range.top = around(range.top, range.$top, dRow, MAX_ROWS)
    range.bottom = around(range.bottom, range.$bottom, dRow, MAX_ROWS)
    range.left = around(range.left, range.$left, dCol, MAX_COLS)
    range.right = around(range.right, range.$right, dCol, MAX_COLS)
    return { ...reference, range }
  })
}

/** Where the rows or columns with $ are after the change; null when they are gone. Sheets that differ by then leave them as they were. */
function followedLines(
  reference: FormulaReference,
  axis: Axis,
  change: (formula: string) => string,
): Partial<FormulaReference['range']> | null {
  const { range } = reference
  const fixed = BOUNDS[axis].slice(0, 2).filter((_, i) => range[BOUNDS[axis][i + 2]]) as ('top' | 'left')[]
  if (!fixed.length) return {}
  const [low, high] = BOUNDS[axis]
  const whole = { top: null, left: null, bottom: null, right: null } as unknown as FormulaReference['range']
  const lines = { ...whole, [low]: range[fixed[0]], [high]: range[fixed.at(-1)!] }
  const all = { $top: true, $left: true, $bottom: true, $right: true }
  const found: Partial<FormulaReference['range']>[] = []
  rewriteRefs(change(`=${stringifyA1Ref({ ...reference, range: { ...lines, ...all } })}`), moved => {
    const ends = [moved.range[low], moved.range[high]]
    found.push(Object.fromEntries(fixed.map((name, i) => [name, ends[fixed.length > 1 ? i : 0]])))
    return moved
  })
  return found.length > 1 ? {} : (found[0] ?? null)
}

/**
 * The formula in a copy of its block that has rows in place of columns. `placeOf` tells where cells of the block stand there:
 * the formula goes on with those. All others, and those with both $, are the same cells as before.
 */
export function turnFormula(
  formula: string,
  home: string,
  here: string,
  placeOf: (r: number, c: number) => CellPosition | null,
): string {
  return rewriteRefs(formula, reference => {
    const { context = [], range } = reference
    const { top, left, bottom, right, $top, $left, $bottom, $right } = range
    const isHome = !context.length || (context.length === 1 && isSame(context[0], home))
    const isFixed = $top && $left && $bottom && $right
    const first = isHome && !isFixed ? placeOf(top ?? -1, left ?? -1) : null
    const last = first && placeOf(bottom ?? -1, right ?? -1)
    if (!first || !last)
      return context.length || isSame(home, here) ? reference : { ...reference, context: [home] }
    const cells = { top: first.r, left: first.c, bottom: last.r, right: last.c }
    return {
      ...reference,
      context: context.length ? [here] : context,
      range: { ...range, ...cells, ...turnedSigns(range) },
    }
  })
}

/** What is fixed of a range whose rows become columns. */
export const turnedSigns = ({ $top, $left, $bottom, $right }: FormulaReference['range']) => ({
  ...{ $top: $left, $left: $top },
  ...{ $bottom: $right, $right: $bottom },
})

const prefixOf = (reference: FormulaReference): string =>
  reference.context?.length
    ? stringifyA1Ref({ context: writtenContext(reference), range: A1 }).slice(0, -2)
    : ''

/** A sheet's name as it stands before "!" in a formula: in quotes only where it needs them. */
export function sheetPrefix(name: string): string {
  const plain = /^[\p{L}_][\p{L}\p{N}_.]*$/u.test(name)
  const text = prefixOf({ context: [name], range: A1 })
  return plain || text.startsWith("'") ? text : `'${name.replaceAll("'", "''")}'!`
}
const A1 = { top: 0, left: 0, bottom: 0, right: 0, $top: false, $left: false, $bottom: false, $right: false }

/** The formula after the sheet `from` took the name `to`. */
export function renameSheetIn(formula: string, from: string, to: string): string {
  if (!formula.includes('!')) return formula
  const pieces = piecesOf(formula)
  if (!pieces) return formula
  const wanted = from.toLowerCase()
  return pieces
    .map(({ type, text }) => {
      if (!CELLS.has(type) && !NAMED.has(type) && type !== 'context') return text
      const prefix = /^(?:'((?:[^']|'')*)'|([^'![]+))(!|$)/.exec(text)
      if (!prefix || (type !== 'context' && !prefix[3])) return text
      const names = (prefix[1]?.replaceAll("''", "'") ?? prefix[2]).split(':')
      if (!names.some(name => name.toLowerCase() === wanted)) return text
      const next = names.map(name => (name.toLowerCase() === wanted ? to : name))
      const written = next.length === 1 ? sheetPrefix(to) : `'${next.join(':').replaceAll("'", "''")}'!`
      return (prefix[3] ? written : written.slice(0, -1)) + text.slice(prefix[0].length)
    })
    .join('')
}

const SHEET_PREFIX = /^(?:'(?:[^']|'')*'|[^'![]+)!/

/** Passes every name and structured reference through `change`, with the sheet's name that stands before it or none. */
function rewriteNamed(formula: string, change: (text: string, sheet: string | null) => string): string {
  const pieces = piecesOf(formula)
  if (!pieces) return formula
  return pieces
    .map(({ type, text }) => {
      if (!NAMED.has(type)) return text
      const [prefix = ''] = SHEET_PREFIX.exec(text) ?? []
      const sheet = prefix ? prefix.slice(0, -1).replace(/^'|'$/g, '').replaceAll("''", "'") : null
      return prefix + change(text.slice(prefix.length), sheet)
    })
    .join('')
}

/** The formula after the table `from` took the name `to`; null for one that has gone. */
export function renameTableIn(formula: string, from: string, to: string | null): string {
  const wanted = from.toLowerCase()
  if (!formula.toLowerCase().includes(wanted)) return formula
  if (to === null && formulaParams(formula).some(name => name.toLowerCase() === wanted)) return formula
  return rewriteNamed(formula, text => {
    const bracket = text.indexOf('[')
    const name = bracket < 0 ? text : text.slice(0, bracket)
    if (name.toLowerCase() !== wanted) return text
    return to === null ? '#REF!' : to + text.slice(name.length)
  })
}

/**
 * The formula after columns of a table took other titles, or went (null), given by `titleKey` of the old ones. Inside the
 * table, its columns are named without it.
 */
export function renameColumnsIn(
  formula: string,
  table: string,
  titles: ReadonlyMap<string, string | null>,
  isInside: boolean,
): string {
  if (!formula.includes('[')) return formula
  const wanted = table.toLowerCase()
  return rewriteNamed(formula, text => {
    const reference = text.includes('[') && parseStructRef(text)
    if (!reference) return text
    const { table: owner, columns = [] } = reference
    const isMeant = owner ? owner.toLowerCase() === wanted : isInside
    if (!isMeant || !columns.some(name => titles.has(titleKey(name)))) return text
    if (columns.some(name => titles.get(titleKey(name)) === null)) return '#REF!'
    const renamed = { ...reference, columns: columns.map(name => titles.get(titleKey(name)) ?? name) }
    return stringifyStructRef(renamed, { thisRow: /#this row/i.test(text) })
  })
}

/** What two titles of a table have in common that formulas take for the same. */
export const titleKey = (title: string): string => title.trim().toLowerCase()

/** The formula after a defined name became `to`; `isMeant` says whether it stands for that one after a sheet's name. */
export function renameNameIn(
  formula: string,
  from: string,
  to: string,
  isMeant: (sheet: string | null) => boolean,
): string {
  const wanted = from.toLowerCase()
  if (!formula.toLowerCase().includes(wanted)) return formula
  if (formulaParams(formula).some(name => name.toLowerCase() === wanted)) return formula
  return rewriteNamed(formula, (text, sheet) => (text.toLowerCase() === wanted && isMeant(sheet) ? to : text))
}

/** The references of a formula with their places in its text; names and structured references on request. */
export function formulaRefs(formula: string, withNames: boolean): ReferenceAt[] {
  const found: ReferenceAt[] = []
  let start = 0
  for (const { type, text } of piecesOf(formula) ?? []) {
    const end = start + text.length
    if (CELLS.has(type)) found.push({ text, start, end })
    else if (withNames && NAMED.has(type)) found.push({ text, start, end, named: true })
    start = end
  }
  return found
}

const SIGNED = /^[+-]+\(*(?:\$?[A-Z]{1,3}\$?\d|'|[A-Z][A-Z\d.]*\(|[\p{L}_][\p{L}\p{N}_.]*!)/iu
const OPERATORS = new Set(['fx_prefix', 'operator'])

/** Whether a text that begins with a sign is a formula over cells, and not a remark such as "-A4 paper". */
export function isSignedFormula(text: string, isName: (name: string) => boolean): boolean {
  const pieces = SIGNED.test(text) && piecesOf(`=${text}`)?.filter(({ type }) => type !== 'whitespace')
  if (!pieces) return false
  const isOperand = (i: number) => i < pieces.length && !OPERATORS.has(pieces[i].type)
  return pieces.every(({ type, value }, i) => {
    if (type === 'unknown' || (type === 'range_named' && !isName(value))) return false
    return !(isOperand(i) && isOperand(i + 1))
  })
}

/** The `$` signs of a reference as F4 turns them: A1, $A$1, A$1, $A1, and A1 again. */
export function turnFixed(reference: string): string {
  const start = reference.lastIndexOf('!') + 1
  const turned = rewriteRefs(`=${reference.slice(start)}`, ({ range, ...rest }) => {
    const [$row, $col] = [!!range.$top === !!range.$left, !range.$left]
    return { ...rest, range: { ...range, $top: $row, $bottom: $row, $left: $col, $right: $col } }
  })
  return reference.slice(0, start) + turned.slice(1)
}

/** The formula without the name of the sheet that it stands on. */
export function withoutOwnSheet(formula: string, sheetName: string): string {
  if (!formula.includes('!')) return formula
  return rewriteRefs(formula, reference =>
    isOn(sheetName, reference) ? { ...reference, context: [] } : reference,
  )
}

/** The formula as it says the same on another sheet. */
export const withOwnSheet = (formula: string, sheetName: string): string =>
  rewriteRefs(formula, reference =>
    reference.context?.length ? reference : { ...reference, context: [sheetName] },
  )

/** Whether the formula needs nothing but cells of its own sheet, and so can be copied to another workbook. */
export function needsOnlyCells(formula: string, isFunction: (name: string) => boolean): boolean {
  const params = new Set(formulaParams(formula).map(name => name.toLowerCase()))
  return !!piecesOf(formula)?.every(({ type, value, reference }) => {
    if (reference) return !reference.context?.length
    if (!NAMED.has(type) && type !== 'func') return type !== 'context'
    return params.has(value.toLowerCase()) || (type === 'func' && isFunction(value))
  })
}

/** The names that the formula's LET and LAMBDA bring in, in the order of the tree; one may be there twice. */
export function formulaParams(formula: string): string[] {
  if (!/\b(?:LET|LAMBDA)\s*\(/i.test(formula)) return []
  try {
    const tokens = tokenize(latinFormula(formula), { withLocation: false, negativeNumbers: true })
    return paramsIn(parse(tokens, { permitArrayRanges: true }))
  } catch {
    return [] // a formula that does not parse brings in nothing
  }
}

function paramsIn(root: unknown): string[] {
  const names: string[] = []
  // A list of what is left in place of recursion: formulas nest thousands deep.
  const left: unknown[] = [root]
  while (left.length) {
    const node = left.pop()
    if (typeof node !== 'object' || node === null) continue
    if (Array.isArray(node)) {
      left.push(...node.toReversed())
      continue
    }
    const { type, declarations, params } = node as { type?: string; declarations?: any[]; params?: any[] }
    if (type === 'LetExpression') names.push(...declarations!.map(each => each.id.name))
    if (type === 'LambdaExpression') names.push(...params!.map(each => each.name))
    left.push(...Object.values(node).toReversed())
  }
  return names
}
