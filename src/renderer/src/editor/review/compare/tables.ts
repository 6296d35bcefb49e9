// Whether the comparison of two tables is a table that can be shown and resolved.
import { TableMap } from '@tiptap/pm/tables'
import { documentSchema, type NodeJson } from '../../schema'
import { resolvedDoc } from '../resolve'

const cellsOf = (table?: NodeJson): string =>
  JSON.stringify(
    table?.content?.map(row => row.content?.map(({ attrs }) => [attrs?.colspan ?? 1, attrs?.rowspan ?? 1])),
  )

const resolvedCells = (table: NodeJson, accept: boolean): string =>
  cellsOf(resolvedDoc({ type: 'doc', content: [table] }, accept).content[0])

function isEven(table: NodeJson): boolean {
  const { problems } = TableMap.get(documentSchema().nodeFromJSON(table))
  return !problems?.some(({ type }) => type !== 'colwidth mismatch')
}

/** Its rows are even, accepting gives the cells of the second table, and rejecting those of the first. */
export function isSoundTable(compared: NodeJson, first: NodeJson, second: NodeJson): boolean {
  const cells = cellsOf(compared)
  if (cells === cellsOf(first) && cells === cellsOf(second)) return true
  return (
    (isEven(compared) || !isEven(first) || !isEven(second)) &&
    resolvedCells(compared, true) === cellsOf(second) &&
    resolvedCells(compared, false) === resolvedCells(first, false)
  )
}
