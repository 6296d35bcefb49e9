// Quoting what is selected: each of several table cells, where the framework would take the first one alone, and lines beside a
// quotation together with it, where it would quote that twice.
import { Extension } from '@tiptap/core'
import { NodeRange, type Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { highlighted } from '../../lib/selectedParagraphs'

const isQuote = ({ type }: PmNode) => type.name === 'blockquote'

/** Takes the frames off the quotations among neighbours that begin there. */
function unquote(tr: Transaction, blocks: readonly PmNode[], start: number): void {
  let end = start + blocks.reduce((size, { nodeSize }) => size + nodeSize, 0)
  // From the last to the first, so that the places of those before stay right.
  for (const block of blocks.toReversed()) {
    end -= block.nodeSize
    if (isQuote(block)) tr.lift(inside(tr, end, block), tr.doc.resolve(end).depth)
  }
}

function inside({ doc }: Transaction, pos: number, { nodeSize }: PmNode): NodeRange {
  const $start = doc.resolve(pos + 1)
  return new NodeRange($start, doc.resolve(pos + nodeSize - 1), $start.depth)
}

/** The selected lines alone leave the quotations, which follow each other. */
function leaveQuotes(tr: Transaction, from: number, to: number, quotes: readonly PmNode[], start: number) {
  let end = start + quotes.reduce((size, { nodeSize }) => size + nodeSize, 0)
  for (const quote of quotes.toReversed()) {
    end -= quote.nodeSize
    const [first, last] = [Math.max(from, end + 2), Math.min(to, end + quote.nodeSize - 2)]
    const range = tr.doc.resolve(first).blockRange(tr.doc.resolve(last), isQuote)
    if (range) tr.lift(range, range.depth - 1)
  }
}

/** In one quotation. */
function quoteAll(tr: Transaction, blocks: readonly PmNode[], { start, end, depth }: NodeRange): void {
  const earlier = tr.mapping.maps.length
  unquote(tr, blocks, start)
  const last = tr.mapping.slice(earlier).map(end)
  const range = new NodeRange(tr.doc.resolve(start + 1), tr.doc.resolve(last - 1), depth)
  tr.wrap(range, [{ type: tr.doc.type.schema.nodes.blockquote }])
}

/** Cells that are quotations throughout become plain again; else all of them become quotations. */
function toggleQuotes(tr: Transaction, selection: CellSelection): void {
  const cells: { cell: PmNode; pos: number }[] = []
  selection.forEachCell((cell, pos) => cells.push({ cell, pos }))
  const isQuoted = cells.every(({ cell }) => cell.children.every(isQuote))
  // From the last to the first, so that the places of those before stay right.
  for (const { cell, pos } of cells.sort((a, b) => b.pos - a.pos)) {
    if (isQuoted) unquote(tr, cell.children, pos + 1)
    else if (!cell.children.every(isQuote))
      tr.wrap(inside(tr, pos, cell), [{ type: tr.doc.type.schema.nodes.blockquote }])
  }
}

export const QuotedCells = Extension.create({
  name: 'quotedCells',
  priority: 90, // its command takes the place of the framework's
  addCommands: () => ({
    toggleBlockquote:
      () =>
      ({ tr, chain, dispatch }) => {
        const { selection } = tr
        if (selection instanceof CellSelection) {
          if (dispatch) toggleQuotes(tr, selection)
          return true
        }
        const { $from, $to } = highlighted(selection)
        const range = $from.blockRange($to)
        const blocks = range?.parent.children.slice(range.startIndex, range.endIndex) ?? []
        if (!range || !blocks.some(isQuote)) return chain().toggleWrap('blockquote').run()
        if (dispatch && blocks.every(isQuote)) leaveQuotes(tr, $from.pos, $to.pos, blocks, range.start)
        else if (dispatch) quoteAll(tr, blocks, range)
        return true
      },
  }),
})
