// Numbered lists go on counting over what stands between their parts, and keep the form of their numbers, whichever command,
// key or paste divided or lengthened one. Parts between which nothing stands any more are one list again.
import { Extension } from '@tiptap/core'
import type { NodeType, Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { canJoin } from '@tiptap/pm/transform'
import { isFromSync } from '../positions'
import { shownStyle } from '../schema/numberForm'

interface List {
  node: PmNode
  pos: number
  parent: PmNode | null
  /** The last one beside it of its kind; a numbered one ends with the number before its first. */
  before?: List
}

export const listNumbers = () =>
  new Plugin({
    key: new PluginKey('listNumbers'),
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      if (transactions.some(isFromSync) || transactions.every(isInTexts)) return null
      const lists = listsOf(before)
      if (!lists.length) return null
      const place = (pos: number, side: number) =>
        transactions.reduce((at, { mapping }) => mapping.map(at, side), pos)
      const was = lists.filter(isNumbered)
      for (const [pos, start] of goingOn(was, doc, place)) tr.setNodeAttribute(pos, 'start', start)
      for (const [pos, style] of leftAlone(was, before, doc)) tr.setNodeAttribute(pos, 'listStyle', style)
      for (const pos of metAgain(lists, before, tr.doc, place).reverse()) tr.join(pos)
      return tr.docChanged ? tr : null
    },
  })

export const ListNumbers = Extension.create({
  name: 'listNumbers',
  addProseMirrorPlugins: () => [listNumbers()],
})

const firstOf = ({ attrs }: PmNode) => Number(attrs.start) || 1

/** Of top-level blocks: most stay as they are from one edit to the next. */
const known = new WeakMap<PmNode, boolean>()

const isList = ({ type }: PmNode) => type.name.endsWith('List')
const isNumbered = ({ node }: List) => node.type.name === 'orderedList'

function holdsList(block: PmNode): boolean {
  let holds = known.get(block)
  if (holds === undefined) {
    holds = isList(block)
    block.descendants(node => {
      holds ||= isList(node)
      return !holds && !node.isTextblock
    })
    known.set(block, holds)
  }
  return holds
}

function listsOf(doc: PmNode): List[] {
  const lists: List[] = []
  const last = new Map<PmNode | null, Map<NodeType, List>>()
  doc.descendants((node, pos, parent) => {
    if (isList(node)) {
      const beside = last.get(parent) ?? new Map<NodeType, List>()
      const before = beside.get(node.type)
      const goesOn =
        before && (!isNumbered(before) || firstOf(node) === firstOf(before.node) + before.node.childCount)
      const list = { node, pos, parent, ...(goesOn && { before }) }
      last.set(parent, beside.set(node.type, list))
      lists.push(list)
    }
    return !node.isTextblock && (parent !== doc || holdsList(node))
  })
  return lists
}

/** Where two parts of a list have come to stand side by side. */
function metAgain(
  was: readonly List[],
  before: PmNode,
  doc: PmNode,
  place: (pos: number, side: number) => number,
): number[] {
  const looks = ({ attrs: { start, ...looks } }: PmNode) => JSON.stringify(looks)
  return was.flatMap(list => {
    if (!list.before || before.resolve(list.pos).nodeBefore === list.before.node) return []
    const pos = place(list.pos, 1)
    const { nodeBefore, nodeAfter } = doc.resolve(pos)
    const isWhole = nodeAfter?.type === list.node.type && place(list.pos + 1, -1) === pos + 1
    const isOne = isWhole && nodeBefore?.type === nodeAfter.type && looks(nodeBefore) === looks(nodeAfter)
    return isOne && canJoin(doc, pos) ? [pos] : []
  })
}

/** The lists that need another first number, in the order of the text. */
function goingOn(
  was: readonly List[],
  doc: PmNode,
  place: (pos: number, side: number) => number,
): Map<number, number> {
  const starts = new Map<number, number>()
  const ofItem = new Map(was.flatMap(list => list.node.children.map(item => [item, list])))
  const inPlace = new Map<number, List>()
  for (const list of was) {
    const pos = place(list.pos, 1)
    if (place(list.pos + 1, -1) === pos + 1) inPlace.set(pos, list)
  }
  const ends = new Map<List, { parent: PmNode | null; next: number }>()
  for (const { node, pos, parent } of listsOf(doc).filter(isNumbered)) {
    const same = inPlace.get(pos)
    const list = same ?? node.children.map(item => ofItem.get(item)).find(Boolean)
    if (!list) continue
    const before = same ? same.before : list
    const end = before && ends.get(before)
    const start = end && end.parent === parent ? end.next : firstOf(node)
    if (start !== firstOf(node)) starts.set(pos, start)
    ends.set(list, { parent, next: start + node.childCount })
  }
  return starts
}

const isIn = (parent: PmNode | null) => parent?.type.name === 'listItem'

/** Lists that stood in an item, and stand by themselves now: they keep the numbers of their level. */
function leftAlone(was: readonly List[], before: PmNode, doc: PmNode): [pos: number, style: string][] {
  const inner = new Map(
    was.filter(({ parent }) => isIn(parent)).flatMap(list => list.node.children.map(item => [item, list])),
  )
  if (!inner.size) return []
  const styleOf = ({ pos }: List) => {
    const $pos = before.resolve(pos)
    const around = Array.from({ length: $pos.depth }, (_, depth) => $pos.node(depth + 1)).filter(isList)
    return shownStyle(
      'orderedList',
      around.map(({ type, attrs }) => ({ type: type.name, attrs })),
    )
  }
  return listsOf(doc)
    .filter(isNumbered)
    .flatMap(({ node, pos, parent }) => {
      const list = isIn(parent) || node.attrs.listStyle ? undefined : inner.get(node.firstChild!)
      const style = list && styleOf(list)
      return style && style !== 'decimal' ? [[pos, style] as [number, string]] : []
    })
}

/** Whether no block came, went or was divided. */
function isInTexts({ steps, docs, doc }: Transaction): boolean {
  const isText = (node: PmNode, from: number, to: number) => {
    const $from = node.resolve(from)
    return $from.parent.isTextblock && to <= $from.end()
  }
  return steps.every((step, i) => {
    let isInside = true
    step.getMap().forEach((from, to, newFrom, newTo) => {
      isInside &&= isText(docs[i], from, to) && isText(docs[i + 1] ?? doc, newFrom, newTo)
    })
    return isInside
  })
}
