// Numbered lists go on counting over what stands between their parts, and keep the form of their numbers, whichever command,
// key or paste divided or lengthened one. Parts between which nothing stands any more are one list again.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { TableMap } from '@tiptap/pm/tables'
import { canJoin } from '@tiptap/pm/transform'
import { isFromSync } from '../positions'
import { LIST_STEP, levelApart, shownStyle } from '../schema/numberForm'

interface List {
  node: PmNode
  pos: number
  parent: PmNode | null
  /** What its numbers run through: its parent, or the column of a table. */
  run: object | null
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
      for (const [pos, looks] of leftAlone(lists, before, tr.doc, place))
        for (const [name, value] of Object.entries(looks))
          if (tr.doc.nodeAt(pos)!.attrs[name] !== value) tr.setNodeAttribute(pos, name, value)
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
const isNumbered = ({ node }: Pick<List, 'node'>) => node.type.name === 'orderedList'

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

/** In a table numbers go on from row to row. */
function columnOf(doc: PmNode, list: number, columns: Map<PmNode, Map<number, object>>): object {
  const $list = doc.resolve(list)
  const table = $list.node(-2)
  const column = TableMap.get(table).colCount($list.before() - $list.start(-2))
  const known = columns.get(table) ?? new Map<number, object>()
  const run = known.get(column) ?? {}
  columns.set(table, known.set(column, run))
  return run
}

const isCell = (node: PmNode | null) => /cell/.test(String(node?.type.spec.tableRole))

function listsOf(doc: PmNode): List[] {
  const lists: List[] = []
  const last = new Map<object | null, Map<string, List>>()
  const columns = new Map<PmNode, Map<number, object>>()
  doc.descendants((node, pos, parent) => {
    if (isList(node)) {
      const run = isCell(parent) ? columnOf(doc, pos, columns) : parent
      const beside = last.get(run) ?? new Map<string, List>()
      const kind = `${node.type.name} ${levelApart(node)}`
      const before = beside.get(kind)
      const goesOn =
        before && (!isNumbered(before) || firstOf(node) === firstOf(before.node) + before.node.childCount)
      const list = { node, pos, parent, run, ...(goesOn && { before }) }
      last.set(run, beside.set(kind, list))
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

interface End {
  run: object | null
  next: number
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
  const ends = new Map<List, End>()
  const moved = new Set<List>()
  /** Of a list that is gone: where its numbers would have begun. */
  const endOf = (list: List, run: object | null): End | undefined => {
    if (ends.has(list) || moved.has(list)) return ends.get(list)
    return list.before ? endOf(list.before, run) : { run, next: firstOf(list.node) }
  }
  /** The last ones on each level. */
  const above = new Map<object | null, Map<number, End>>()
  for (const { node, pos, parent, run } of listsOf(doc).filter(isNumbered)) {
    const same = inPlace.get(pos)
    const list = same ?? node.children.map(item => ofItem.get(item)).find(Boolean)
    const ended = above.get(run) ?? new Map()
    above.set(run, ended)
    if (!list) {
      const end = ended.get(levelApart(node))
      if (end?.next === firstOf(node)) end.next += node.childCount
      continue
    }
    // Items that went up a level begin anew there, and so do those that stand under them now.
    if (levelApart(node) !== levelApart(list.node)) {
      ends.delete(list)
      moved.add(list)
      continue
    }
    const first = isCell(parent) ? firstInColumn(list) : null
    const before = first ?? (same ? same.before : list)
    const end = before && (first || !same ? ends.get(before) : endOf(before, run))
    const start =
      end && end.run === run ? end.next : firstOf(first && first !== list && !end ? first.node : node)
    if (start !== firstOf(node)) starts.set(pos, start)
    const next = { run, next: start + node.childCount }
    // Items that went elsewhere, as down a level, are not where the rest of their list ends.
    if (first || same || (ends.get(list)?.run ?? run) === run) ends.set(first ?? list, next)
    ended.set(levelApart(node), next)
  }
  return starts
}

/** Whatever becomes of the rows, the cells that counted on from one another do so from above. */
const firstInColumn = (list: List): List =>
  list.before && isCell(list.before.parent) ? firstInColumn(list.before) : list

const isIn = (parent: PmNode | null) => parent?.type.name === 'listItem'

/** The lists around a place, the outermost first; those around a table are not those of its cells. */
function around(doc: PmNode, pos: number): { node: PmNode; pos: number }[] {
  const $pos = doc.resolve(pos)
  const lists: { node: PmNode; pos: number }[] = []
  for (let { depth } = $pos; depth > 0 && !$pos.node(depth).type.spec.tableRole; depth--)
    if (isList($pos.node(depth))) lists.unshift({ node: $pos.node(depth), pos: $pos.before(depth) })
  return lists
}

/** Where a list was left alone before: it counts on from the one above it, and the one right below it from both. */
function listsAbove(lists: readonly List[]): Map<List, List> {
  const found = new Map<List, List>()
  const last = new Map<PmNode | null, List>()
  for (const list of lists) {
    const { node, pos, parent } = list
    const above = last.get(parent)
    last.set(parent, list)
    if (!above) continue
    const isBeside = above.pos + above.node.nodeSize === pos
    const countsOn = firstOf(node) > 1 || /^[1-9]/.test(node.attrs.under ?? '')
    if (levelApart(node) ? countsOn : levelApart(above.node) && isBeside) found.set(list, above)
  }
  return found
}

/**
 * Lists that stood in an item whose line has left them, and stand by themselves now: they stay on their level, and count on from
 * the items above, as under the last of these.
 */
function leftAlone(
  was: readonly List[],
  before: PmNode,
  doc: PmNode,
  place: (pos: number, side: number) => number,
): Map<number, Record<string, unknown>> {
  const looks = new Map<number, Record<string, unknown>>()
  if (!was.some(({ parent }) => isIn(parent))) return looks
  const ofItem = new Map(was.flatMap(list => list.node.children.map(item => [item, list])))
  const inPlace = new Map<number, List>()
  for (const list of was)
    list.node.forEach((_, offset) => {
      inPlace.set(place(list.pos + offset + 2, -1), list)
    })
  const byPlace = new Map(was.map(list => [list.pos, list]))
  const above = listsAbove(was)
  const wholeOf = (list: List): List => {
    const [outer] = around(before, list.pos)
    const whole = outer ? byPlace.get(outer.pos)! : list
    const part = (isNumbered(whole) && whole.before) || above.get(whole)
    return part ? wholeOf(part) : whole
  }
  const last = new Map<List | undefined, number[]>()
  for (const { node, pos, parent } of listsOf(doc)) {
    if (isIn(parent)) continue
    const stayed = inPlace.get(pos + 2)
    const list = stayed ?? ofItem.get(node.firstChild!)
    const whole = list && wholeOf(list)
    const numbers = last.get(whole) ?? []
    let level = levelApart(node)
    let start = firstOf(node)
    if (list && isIn(list.parent) && node.type.name !== 'taskList') {
      const lists = around(before, list.pos).map(({ node }) => node)
      const shown = shownStyle(
        node.type.name,
        lists.map(({ type, attrs }) => ({ type: type.name, attrs })),
      )
      const listStyle = node.attrs.listStyle ?? (/^(decimal|disc)$/.test(shown) ? null : shown)
      const own: Record<string, unknown> = { listStyle }
      if (stayed) {
        level = lists.length + levelApart(lists[0])
        own.indent = level * LIST_STEP
        if (isNumbered({ node })) {
          start = numbers[level] ? numbers[level] + 1 : firstOf(node)
          own.start = start
          if (listStyle === 'multilevel')
            own.under = Array.from({ length: level }, (_, i) => numbers[i] ?? 0).join('.')
        }
      }
      looks.set(pos, own)
    }
    last.set(whole, lastNumbers(node, level, start, numbers))
  }
  return looks
}

/** The numbers on all levels after a list. */
function lastNumbers(list: PmNode, level: number, start: number, above: readonly number[]): number[] {
  const numbers = Array.from({ length: level }, (_, i) => above[i] ?? 0)
  numbers.push(list.type.name === 'orderedList' ? start + list.childCount - 1 : 0)
  const below = list.lastChild?.children.findLast(isList)
  return below ? lastNumbers(below, level + 1, firstOf(below), numbers) : numbers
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
