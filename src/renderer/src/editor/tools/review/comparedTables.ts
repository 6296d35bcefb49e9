// The heading words of compared tables. A Word file has them bold, and does not tell whether they are so by the table's look alone.
import { tableGrid } from '../../formats/plain'
import type { DocumentJson, NodeJson } from '../../schema'
import { cellLook } from '../../table/model/tableStyles'

function withoutBold({ marks = [], content, ...node }: NodeJson): NodeJson {
  const others = marks.filter(({ type }) => type !== 'bold')
  return {
    ...node,
    ...(others.length > 0 && { marks: others }),
    ...(content && { content: content.map(withoutBold) }),
  }
}

/** The cells whose words are bold whatever marks they have. */
function boldCells(table: NodeJson): Set<NodeJson> {
  const { columns, rows } = tableGrid(table)
  const bold = rows.flatMap((cells, row) =>
    cells.flatMap(({ cell, column }) => {
      const look = cellLook(table.attrs ?? {}, row, column, rows.length, columns)
      return cell && (look ? look.bold : cell.type === 'tableHeader') ? [cell] : []
    }),
  )
  return new Set(bold)
}

/** Words that their table makes bold have that from it alone. */
export function withBoldOfTables(doc: DocumentJson): DocumentJson {
  const visit = <T extends NodeJson>(node: T, bold?: Set<NodeJson>): T => {
    if (!node.content) return node
    const inside = node.type === 'table' ? boldCells(node) : bold
    const content = node.content.map(child => visit(inside?.has(child) ? withoutBold(child) : child, inside))
    return { ...node, content }
  }
  return visit(doc)
}
