// A section break tells the columns of what stands before it. Where text is moved past breaks, or breaks past text,
// every block keeps its own.
import { Extension } from '@tiptap/core'
import { type Node as PmNode, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { isFromSync } from '../positions'
import { readBlockRevision } from '../schema/revisions'
import { cleanColumns, DEFAULT_LAYOUT, type DocLayout } from './model'

const isBreak = (node: PmNode) => node.type.name === 'sectionBreak'
const textOf = (columns: unknown) => JSON.stringify(cleanColumns(columns))

/** Of the text's blocks; `last` are those of the last section. */
export function columnsOfBlocks(doc: PmNode, last: unknown): Map<PmNode, string> {
  const own = new Map<PmNode, string>()
  let present = textOf(last)
  for (const node of doc.children.toReversed()) {
    if (isBreak(node)) present = textOf(node.attrs.columns)
    else own.set(node, present)
  }
  return own
}

/** Puts breaks where blocks would get the columns of others. Those that are new stand as what follows them. */
export function keepColumns(tr: Transaction, own: ReadonlyMap<PmNode, string>, last: unknown): void {
  const { doc } = tr
  const { sectionBreak } = doc.type.schema.nodes
  let wanted = textOf(last)
  let end = doc.content.size
  let next: unknown
  for (const node of doc.children.toReversed()) {
    const had = isBreak(node) ? textOf(node.attrs.columns) : (own.get(node) ?? wanted)
    // It goes with the tracked text that it was put in for.
    const trackBlock = readBlockRevision(next)?.kind === 'ins' ? next : null
    if (!isBreak(node) && had !== wanted)
      tr.insert(end, sectionBreak.create({ kind: 'continuous', columns: had, trackBlock }))
    wanted = had
    next = node.attrs.trackBlock
    end -= node.nodeSize
  }
}

/** Copied text with breaks in it: only the text behind it told the columns of its end. */
function withLastColumns(slice: Slice, { doc, selection }: EditorState, last: unknown): Slice {
  const { content, openStart } = slice
  const end = content.lastChild
  const isText = end && !isBreak(end) && !(end.isTextblock && !end.content.size)
  if (!isText || !content.content.some(isBreak)) return slice
  const { $to } = selection
  const block = $to.depth ? $to.node(1) : $to.nodeBefore
  const columns = block && columnsOfBlocks(doc, last).get(block)
  if (!columns) return slice
  const closing = doc.type.schema.nodes.sectionBreak.create({ kind: 'continuous', columns })
  return new Slice(content.addToEnd(closing), openStart, 0)
}

const MOVES = ['cut', 'paste', 'drop']

const countBreaks = (doc: PmNode) => doc.children.filter(isBreak).length

/** Text was moved or taken away, and breaks may have gone or come with it. */
function concernsColumns(transactions: readonly Transaction[], before: PmNode, after: PmNode): boolean {
  if (!transactions.some(tr => tr.docChanged) || transactions.some(isFromSync)) return false
  const [had, has] = [countBreaks(before), countBreaks(after)]
  const isMove = transactions.some(tr => MOVES.includes(tr.getMeta('uiEvent')))
  if (isMove ? !had && !has : has >= had) return false
  // Who takes away nothing but a break wants the columns of what follows.
  const left = new Set(after.children)
  return (
    after.childCount >= before.childCount || before.children.some(node => !isBreak(node) && !left.has(node))
  )
}

/** Of the blocks before a step, and of the one in whose middle it began, by what stands there now. */
function ownColumns(
  transactions: readonly Transaction[],
  { doc, selection }: EditorState,
  after: PmNode,
  last: unknown,
): Map<PmNode, string> {
  const own = columnsOfBlocks(doc, last)
  const { $from } = selection
  const columns = $from.depth && $from.pos > $from.start(1) ? own.get($from.node(1)) : undefined
  if (!columns) return own
  let place = $from.before(1)
  for (const { mapping } of transactions) {
    const { pos, deletedAfter } = mapping.mapResult(place)
    if (deletedAfter) return own
    place = pos
  }
  const now = after.nodeAt(place)
  if (now && !own.has(now)) own.set(now, columns)
  return own
}

export const KeptColumns = Extension.create<{ getLayout: () => DocLayout }>({
  name: 'keptColumns',
  addOptions: () => ({ getLayout: () => DEFAULT_LAYOUT }),
  addProseMirrorPlugins() {
    const { getLayout } = this.options
    return [
      new Plugin({
        props: { transformCopied: (slice, { state }) => withLastColumns(slice, state, getLayout().columns) },
        appendTransaction(transactions, before, { doc, tr }) {
          if (!concernsColumns(transactions, before.doc, doc)) return null
          const last = getLayout().columns
          keepColumns(tr, ownColumns(transactions, before, doc, last), last)
          return tr.docChanged ? tr : null
        },
      }),
    ]
  },
})
