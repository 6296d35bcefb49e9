// Recording revisions: text marked as deleted, inserted or reformatted, with who did it and when.
import type { Mark, Node as PmNode, Schema } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { Mappable } from '@tiptap/pm/transform'
import {
  type BlockRevision,
  FORMAT_MARKS,
  isRevisedWhole,
  REVISION_MARKS,
  readBlockRevision,
} from '../schema'
import { joinKeepingNextMark, removeBlock, removeFromTable } from './removal'

export interface Stamp {
  author: string
  date: string
}

/** Now, to the minute: what one person does within it carries one date. */
export const revisionDate = (): string => `${new Date().toISOString().slice(0, 16)}:00Z`

const blockRevision = (kind: BlockRevision['kind'], { author, date }: Stamp): string =>
  JSON.stringify({ kind, author, date })

const markNamed = (node: PmNode, name: string): Mark | undefined =>
  node.marks.find(mark => mark.type.name === name)

const isTracked = (node: PmNode) => 'trackBlock' in node.attrs

/** A removal waits until everything is marked, and then runs from the end, so that positions stay true. */
interface Removal {
  at: number
  run: () => void
}

/** A stretch of the document, from one place to another. */
export type Stretch = [from: number, to: number]

/**
 * Deletes a range: the author's own insertions go for good, everything else stays and is marked. So is what he is writing
 * `elsewhere`.
 */
export function markDeleted(
  tr: Transaction,
  from: number,
  to: number,
  stamp: Stamp,
  elsewhere: readonly Stretch[] = [],
): void {
  const { deletion } = tr.doc.type.schema.marks
  const struck: Stretch[] = []
  const revised: number[] = []
  const removals: Removal[] = []
  const own = { kind: 'ins', author: stamp.author } as const
  const isOwn = (value: unknown) => {
    const revision = readBlockRevision(value)
    return revision?.kind === own.kind && revision.author === own.author
  }
  const isElsewhere = (start: number, end: number) => elsewhere.some(([from, to]) => from < end && to > start)
  const isDeleted = (node: PmNode) => readBlockRevision(node.attrs.trackBlock)?.kind === 'del'
  const remove = (at: number, run: () => void) => removals.push({ at, run })

  tr.doc.nodesBetween(from, to, (node, pos, parent, index) => {
    const end = pos + node.nodeSize
    const isWhole = pos >= from && end <= to
    if (node.isInline) {
      const start = Math.max(pos, from)
      const stop = Math.min(end, to)
      const isInserted = markNamed(node, 'insertion')?.attrs.author === stamp.author
      const [own, others] = isInserted ? parted(start, stop, elsewhere) : [[], [[start, stop] as Stretch]]
      for (const [from, to] of own) remove(from, () => tr.delete(from, to))
      if (!markNamed(node, 'deletion')) struck.push(...others)
      return false
    }
    if (isWhole && keepsNoRevision(node) && isRevisedWhole(node, own) && !isElsewhere(pos, end)) {
      remove(pos, () => removeBlock(tr, pos))
      return false
    }
    if (node.isTextblock) {
      if (end - 1 < from || end - 1 >= to || !isTracked(node)) return true
      if (isOwn(node.attrs.trackBlock) && !isElsewhere(pos, end))
        remove(pos, () => joinKeepingNextMark(tr, pos))
      else if (!isDeleted(node)) revised.push(pos)
      return true
    }
    if (node.type.spec.tableRole === 'row' && isWhole) {
      if (isOwn(node.attrs.trackBlock) && !isElsewhere(pos, end)) {
        const table = tr.doc.resolve(pos).before()
        remove(pos, () => removeFromTable(tr, table, [index], []))
        return false
      }
      if (!isDeleted(node)) revised.push(pos)
      return true
    }
    if (node.type.spec.tableRole?.includes('cell')) return !outlives(node, pos, parent, tr.doc, to)
    if (!node.isLeaf) return true
    if (!isWhole) return false
    if (isOwn(node.attrs.trackBlock)) remove(pos, () => removeBlock(tr, pos))
    else if (!isDeleted(node)) revised.push(pos)
    return false
  })

  for (const [start, stop] of struck) tr.addMark(start, stop, deletion.create(stamp))
  for (const pos of revised) tr.setNodeAttribute(pos, 'trackBlock', blockRevision('del', stamp))
  for (const { run } of removals.sort((a, b) => b.at - a.at)) run()
}

/** The parts of a stretch that lie outside of others, which are in order, and those that lie in them. */
function parted(
  from: number,
  to: number,
  others: readonly Stretch[],
): [outside: Stretch[], inside: Stretch[]] {
  const inside = others.flatMap(([start, end]): Stretch[] =>
    start < to && end > from ? [[Math.max(start, from), Math.min(end, to)]] : [],
  )
  const ends = [from, ...inside.flat(), to]
  const outside: Stretch[] = []
  for (let i = 0; i < ends.length; i += 2) if (ends[i] < ends[i + 1]) outside.push([ends[i], ends[i + 1]])
  return [outside, inside]
}

/** Boxes and controls: they go when everything in them does. */
const keepsNoRevision = ({ type }: PmNode) => Boolean(type.spec.isolating) && !type.spec.tableRole

/** Whether a cell of a deleted row reaches into rows that stay: then it stays too, with its text. */
function outlives(cell: PmNode, pos: number, row: PmNode | null, doc: PmNode, to: number): boolean {
  if (!row || cell.attrs.rowspan <= 1) return false
  const $row = doc.resolve(doc.resolve(pos).before())
  let end = $row.pos + row.nodeSize
  if (end > to) return false // the row itself stays
  const table = $row.parent
  const last = Math.min(table.childCount, $row.index() + cell.attrs.rowspan)
  for (let i = $row.index() + 1; i < last; i++) end += table.child(i).nodeSize
  return end > to
}

/** Marks a range as inserted, with the paragraph marks, rows, rules and page breaks in it. */
export function markInserted(tr: Transaction, from: number, to: number, stamp: Stamp): void {
  if (to <= from) return
  const { insertion, deletion, formatChange } = tr.doc.type.schema.marks
  tr.removeMark(from, to, deletion)
  tr.removeMark(from, to, formatChange)
  tr.addMark(from, to, insertion.create(stamp))
  const revised: number[] = []
  tr.doc.nodesBetween(from, to, (node, pos) => {
    const end = pos + node.nodeSize
    if (node.isTextblock) {
      if (isTracked(node) && end - 1 >= from && end - 1 < to) revised.push(pos)
      return false
    }
    if (isTracked(node) && pos >= from && end <= to) revised.push(pos)
    return true
  })
  for (const pos of revised) tr.setNodeAttribute(pos, 'trackBlock', blockRevision('ins', stamp))
}

/** The marks of letters that are typed among others with these. */
export function marksOfInserted(
  marks: readonly Mark[],
  { marks: types }: Schema,
  stamp: Stamp,
): readonly Mark[] {
  const looks = marks.filter(({ type }) => !(REVISION_MARKS as readonly string[]).includes(type.name))
  return types.insertion.create(stamp).addToSet(looks)
}

/** An empty line like another one, as a new one. */
export const insertedLike = (line: PmNode, stamp: Stamp): PmNode =>
  line.type.create(isTracked(line) ? { ...line.attrs, trackBlock: blockRevision('ins', stamp) } : line.attrs)

/** Notes the earlier look of text whose formatting changed; `map` leads from `before` into the tracked document. */
export function noteFormat(
  tr: Transaction,
  before: PmNode,
  from: number,
  to: number,
  map: Pick<Mappable, 'map'>,
  stamp: Stamp,
): void {
  const { formatChange } = tr.doc.type.schema.marks
  const noted: [from: number, to: number, look: string][] = []
  before.nodesBetween(from, to, (node, pos) => {
    if (!node.isText) return
    const look = node.marks.filter(mark => FORMAT_MARKS.includes(mark.type.name)).map(mark => mark.toJSON())
    const start = map.map(Math.max(pos, from), 1)
    const stop = map.map(Math.min(pos + node.nodeSize, to), -1)
    // The tracked document knows what an earlier step of the same edit has noted.
    if (stop > start) {
      tr.doc.nodesBetween(start, stop, (text, at) => {
        if (!text.isText || isRevised(text)) return
        noted.push([Math.max(at, start), Math.min(at + text.nodeSize, stop), JSON.stringify(look)])
      })
    }
  })
  for (const [start, stop, look] of noted) {
    tr.addMark(start, stop, formatChange.create({ ...stamp, before: look }))
  }
}

export const isRevised = (node: PmNode) =>
  node.marks.some(mark => (REVISION_MARKS as readonly string[]).includes(mark.type.name))
