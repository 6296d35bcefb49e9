// Results of formulas in tables. The document has them as text, and their cells know the formula; files of word processors
// have fields, which stand here as nodes of their own.
import { controlsAsText } from '../developer/model/controls'
import type { NodeJson } from '../schema/json'
import { standingText } from '../schema/sides'
import {
  type CellFormula,
  cellFormula,
  cellsToward,
  newResult,
  placeOfResult,
  readFormula,
  storedFormula,
  workedOut,
} from '../table/model/formula'
import { leadingNumber } from '../table/model/values'
import { runsRtl, textOf } from './cssTerms'
import { tableGrid } from './plain'

export const TABLE_RESULT = 'tableResult'

const isCell = ({ type }: NodeJson) => type === 'tableCell' || type === 'tableHeader'
const isStruck = ({ marks }: NodeJson) => marks?.some(({ type }) => type === 'deletion')

/** A copy in which each result that still stands in its cell is a field; `isAsked` tells which. */
export function withResultFields<Node extends NodeJson>(
  node: Node,
  isAsked: (range: string | null) => boolean = () => true,
  table?: NodeJson,
): Node {
  if (!node.content) return node
  const around = node.type === 'table' ? node : table
  const content = node.content.map(child => withResultFields(child, isAsked, around))
  const isSame = content.every((child, i) => child === node.content![i])
  const inner = isSame ? node : { ...node, content }
  if (!isCell(node) || !node.attrs?.formula) return inner
  const { formula: stored, ...attrs } = node.attrs
  const formula = cellFormula(stored)
  const range = around ? plainRange(formula, node, around) : null
  return { ...inner, ...(isAsked(range) && withField(inner, formula, range)), attrs }
}

const INTEGER = /^\s*-?[0-9]+\s*$/
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'

/** How many of some cells every program counts: the first ones are whole numbers, and the others say none. */
export function plainNumbers(texts: readonly string[]): number {
  const end = texts.findIndex(text => !INTEGER.test(text))
  const count = end < 0 ? texts.length : end
  return texts.slice(count).every(text => leadingNumber(text) === null) ? count : 0
}

/**
 * The cells that are counted, as "B1:B3", where every program comes to the same result. LibreOffice does so on opening, and
 * knows neither Arabic digits nor units, forms of numbers, gaps or the decimals of other countries.
 */
function plainRange(stored: CellFormula, cell: NodeJson, table: NodeJson): string | null {
  const { formula, result } = stored
  const { direction = 'ABOVE' } = readFormula(formula) ?? {}
  const isUpright = direction === 'ABOVE' || direction === 'BELOW'
  const grid = tableGrid(table)
  const cells = grid.rows.flatMap((places, row) => places.map(place => ({ ...place, row })))
  const own = cells.find(place => place.cell === cell)
  const isMerged = cells.some(({ covered, columns }) => covered || columns > 1)
  if (!own || isMerged || grid.columns > LETTERS.length || (!isUpright && runsRtl(table))) return null
  const counted = cellsToward(cells, own, direction, false)
  const plain = counted.slice(
    0,
    plainNumbers(counted.map(({ cell }) => (cell?.content ?? []).map(textOf).join('\n'))),
  )
  if (!plain.length || !INTEGER.test(result) || stored.counted !== undefined) return null
  const ends = [plain[0], plain.at(-1)!].map(({ row, column }) => `${LETTERS[column]}${row + 1}`)
  return (direction === 'ABOVE' || direction === 'LEFT' ? ends.reverse() : ends).join(':')
}

function withField(node: NodeJson, stored: CellFormula, range: string | null): NodeJson | null {
  const { formula, format, result, counted } = stored
  const attrs = { formula, format, cached: result, range, counted }
  return withOther(node, result, ({ marks }) => ({ type: TABLE_RESULT, attrs, ...(marks && { marks }) }))
}

/** With something else in the place of a cell's result. Null where the result is not found. */
function withOther(node: NodeJson, result: string, other: (text: NodeJson) => NodeJson): NodeJson | null {
  for (const [i, child] of (node.content ?? []).entries()) {
    const { text } = child
    const at = text === undefined || isStruck(child) ? -1 : placeOfResult(text, result)
    if (text !== undefined && at < 0) continue
    const part = (words = '') => (words ? [{ ...child, text: words }] : [])
    const found =
      text === undefined
        ? withOther(child, result, other)
        : [...part(text.slice(0, at)), other(child), ...part(text.slice(at + result.length))]
    if (found) return { ...node, content: node.content!.toSpliced(i, 1, ...[found].flat()) }
  }
  return null
}

export const tablesIn = (node: NodeJson): NodeJson[] => [
  ...(node.type === 'table' ? [node] : []),
  ...(node.content ?? []).flatMap(tablesIn),
]

/**
 * A copy in which the results that stand as they were written are worked out anew, as `followFormulas` does in an open text. `known`
 * are tables whose results are right.
 */
export function withNewResults<Node extends NodeJson>(node: Node, known: ReadonlySet<NodeJson>): Node {
  if (!node.content || known.has(node)) return node
  const content = node.content.map(child => withNewResults(child, known))
  const isSame = content.every((child, i) => child === node.content![i])
  const inner = isSame ? node : { ...node, content }
  return node.type === 'table' ? withOwnResults(inner) : inner
}

function withOwnResults<Table extends NodeJson>(table: Table): Table {
  const cells = tableGrid(table).rows.flatMap((places, row) =>
    places.flatMap(({ cell, ...place }) => (cell ? [{ ...place, row, cell }] : [])),
  )
  const changed = new Map<NodeJson, NodeJson>()
  for (const own of cells) {
    const first = own.cell
    if (!first.attrs?.formula) continue
    const now = newResult(first.attrs.formula, formula =>
      workedOut(formula, cells, own, {
        isRtl: () => runsRtl(table),
        textOf: ({ cell: { content = [] } }) =>
          controlsAsText({ type: 'doc', content }).content.map(standingText).join('\n'),
      }),
    )
    const filled = now && withOther(first, now.before, text => ({ ...text, text: now.result }))
    if (!filled) continue
    own.cell = { ...filled, attrs: { ...filled.attrs, formula: now.formula } } // others may count it
    changed.set(first, own.cell)
  }
  if (!changed.size) return table
  const rows = table.content!.map(row => ({
    ...row,
    content: row.content?.map(cell => changed.get(cell) ?? cell),
  }))
  return { ...table, content: rows }
}

/** The other way round. */
export function withResultTexts<Node extends NodeJson>(node: Node): Node {
  if (!node.content) return node
  const content = node.content.map(child =>
    child.type === TABLE_RESULT ? asText(child) : withResultTexts(child),
  )
  if (content.every((child, i) => child === node.content![i])) return node
  const field = isCell(node) && fieldIn(node)
  const formula = field ? storedOf(field) : undefined
  return { ...node, content, ...(formula && { attrs: { ...node.attrs, formula } }) }
}

const storedOf = ({ attrs = {} }: NodeJson) =>
  storedFormula({
    ...{ formula: attrs.formula, format: attrs.format },
    ...{ result: attrs.cached, counted: attrs.counted },
  })

const asText = ({ attrs, marks }: NodeJson): NodeJson => ({
  type: 'text',
  text: attrs!.cached,
  ...(marks && { marks }),
})

/** Not those of a table in the cell. */
const fieldIn = ({ content = [] }: NodeJson): NodeJson | undefined =>
  content
    .map(child => (child.type === TABLE_RESULT ? child : isCell(child) ? undefined : fieldIn(child)))
    .find(found => found)

/** The code of the field in a Word file. */
export const codeOfResult = ({ formula, format }: Record<string, any>): string =>
  format ? `${formula} \\# "${format}"` : formula

const CODE = /^\s*(=[^\\]*?)\s*(?:\\#\s*(?:"([^"]*)"|([^\s"\\]+))\s*)?(?:\\\*\s*MERGEFORMAT\s*)?$/i
const FORMAT = /^((#,##)?0(\.0+)?)?$/

/** Null for a formula, or a form of numbers, that is not known here. */
export function resultOfCode(code: string): Pick<CellFormula, 'formula' | 'format'> | null {
  const [, formula = '', quoted, plain] = CODE.exec(code) ?? []
  const format = quoted ?? plain ?? ''
  return readFormula(formula) && FORMAT.test(format) ? { formula, format } : null
}
