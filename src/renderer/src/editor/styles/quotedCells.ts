// Quoting selected table cells: each of them, where the framework would take the first one alone.
import { Extension } from '@tiptap/core'
import { NodeRange, type Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'

const isQuote = ({ type }: PmNode) => type.name === 'blockquote'

/** Cells that are quotations throughout become plain again; else all of them become quotations. */
function toggleQuotes(tr: Transaction, selection: CellSelection): void {
  const cells: { cell: PmNode; pos: number }[] = []
  selection.forEachCell((cell, pos) => cells.push({ cell, pos }))
  const isQuoted = cells.every(({ cell }) => cell.children.every(isQuote))
  const inside = (pos: number, { nodeSize }: PmNode) => {
    const $start = tr.doc.resolve(pos + 1)
    return new NodeRange($start, tr.doc.resolve(pos + nodeSize - 1), $start.depth)
  }
  // From the last to the first, so that the places of those before stay right.
  for (const { cell, pos } of cells.sort((a, b) => b.pos - a.pos)) {
    if (isQuoted) {
      const quotes: { quote: PmNode; at: number }[] = []
      cell.forEach((quote, offset) => {
        quotes.unshift({ quote, at: pos + 1 + offset })
      })
      for (const { quote, at } of quotes) {
        const range = inside(at, quote)
        tr.lift(range, range.depth - 1)
      }
    } else if (!cell.children.every(isQuote)) {
      tr.wrap(inside(pos, cell), [{ type: tr.doc.type.schema.nodes.blockquote }])
    }
  }
}

export const QuotedCells = Extension.create({
  name: 'quotedCells',
  priority: 90, // its command takes the place of the framework's
  addCommands: () => ({
    toggleBlockquote:
      () =>
      ({ tr, commands, dispatch }) => {
        const { selection } = tr
        if (!(selection instanceof CellSelection)) return commands.toggleWrap('blockquote')
        if (dispatch) toggleQuotes(tr, selection)
        return true
      },
  }),
})
