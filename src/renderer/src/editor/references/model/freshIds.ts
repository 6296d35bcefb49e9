// Ids of pasted content: a copied note or generated table is another one, and never shares its id.
import { Fragment, type Mark, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { commentsOn, isDeleted, withComments } from '../../schema'
import { newTableId, tableSpecOf } from './tables'

/** The content with new ids wherever the document already has them. `pos` is where it will stand. */
export function withFreshIds(slice: Slice, doc: PmNode, pos: number): Slice {
  const pasted = countIds(slice.content)
  if (!pasted.notes.size && !pasted.rows.size) return slice
  const present = countIds(doc.content)
  const tableHere = tableSpecOf(doc.resolve(pos).node(1)?.attrs ?? {})?.id
  const tableIds = new Map<string, string | null>()
  for (const [id, rows] of pasted.rows) {
    const rowsThere = present.rows.get(id)
    // Some rows of a table put elsewhere are plain text: as a table they would grow to a whole one.
    if (rowsThere && id !== tableHere) tableIds.set(id, rows < rowsThere ? null : newTableId())
  }
  const renewed = (node: PmNode): PmNode => {
    const content = mapFragment(node.content, renewed)
    const attrs = { ...node.attrs }
    if (node.type.name === 'noteRef' && present.notes.has(attrs.id)) attrs.id = crypto.randomUUID()
    const spec = tableSpecOf(attrs)
    const id = spec && tableIds.get(spec.id)
    if (id !== undefined && spec) attrs.gen = id && JSON.stringify({ ...spec, id })
    return node.isText ? node : node.type.create(attrs, content, node.marks)
  }
  // A whole table keeps its first row's settings only when that row is no loose end that joins other text.
  const isTable = [...tableIds.values()].some(Boolean)
  const content = mapFragment(slice.content, renewed)
  return isTable ? new Slice(content, 0, 0) : new Slice(content, slice.openStart, slice.openEnd)
}

/**
 * A bookmark and a comment stay with their place: a copy beside it has none. Of those that are struck out the copy is the
 * new place. `from` and `to` enclose what the content replaces.
 */
export function withoutKnownPlaces(slice: Slice, doc: PmNode, from: number, to: number): Slice {
  const known = new Set<unknown>()
  doc.descendants((node, pos) => {
    if (!(node.isInline || node.isLeaf) || (pos >= from && pos + node.nodeSize <= to)) return
    if (isDeleted(node)) return
    if (node.type.name === 'bookmark') known.add(node.attrs.name)
    for (const id of commentsOn(node)) known.add(id)
  })
  if (!known.size) return slice
  const kept = (node: PmNode): PmNode | null => {
    if (node.type.name === 'bookmark' && known.has(node.attrs.name)) return null
    const marked = node.mark(node.marks.filter(mark => !isComment(mark) || !known.has(mark.attrs.id)))
    if (!node.isLeaf) return marked.copy(mapFragment(node.content, kept))
    const attrs = withComments(node.attrs, id => (known.has(id) ? undefined : id))
    return attrs === node.attrs ? marked : node.type.create(attrs)
  }
  return new Slice(mapFragment(slice.content, kept), slice.openStart, slice.openEnd)
}

const isComment = ({ type }: Mark): boolean => type.name === 'comment'

function countIds(content: Fragment) {
  const notes = new Set<string>()
  const rows = new Map<string, number>()
  content.descendants(node => {
    if (node.type.name === 'noteRef') notes.add(node.attrs.id)
    const id = tableSpecOf(node.attrs)?.id
    if (id) rows.set(id, (rows.get(id) ?? 0) + 1)
  })
  return { notes, rows }
}

/** Without those that change into nothing. */
function mapFragment(fragment: Fragment, change: (node: PmNode) => PmNode | null): Fragment {
  const nodes: PmNode[] = []
  fragment.forEach(node => {
    const changed = change(node)
    if (changed) nodes.push(changed)
  })
  return Fragment.fromArray(nodes)
}
