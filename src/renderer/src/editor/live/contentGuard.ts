// What the shared document holds must fit the schema. What merging emptied is filled; anything else stays untouched.
import { Fragment, type NodeType, type Node as PmNode, type Schema } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { isCommon, writeCommonAnew } from '../../lib/yjs'
import type { Span } from '../undo/copies'
import { nodeOf } from '../undo/othersWords'

/** The binding tells marks of one type on the same letters apart by a hash after the name. */
const OVERLAP_HASH = /--[a-zA-Z0-9+/=]{8}$/

interface Gap {
  element: Y.XmlFragment
  missing: Fragment
}

/**
 * Fills containers that merging emptied, outside undo. Gives false, and changes nothing, when the document holds what
 * this version does not know.
 */
export function fillEmptied(fragment: Y.XmlFragment, schema: Schema): boolean {
  const gaps: Gap[] = []
  if (!findGaps(fragment, schema.topNodeType, schema, gaps)) return false
  fragment.doc?.transact(() => {
    for (const { element, missing } of gaps)
      fill(element, [element._start?.id], () => element.insert(0, toShared(missing)))
  }, 'contentGuard')
  return gaps.length > 0
}

/** Each device finds the same gap, also when what once filled it is gone. `name` tells what is missing of several things. */
export function fill(
  { doc, _item }: Y.XmlFragment,
  beside: readonly (Y.ID | undefined)[],
  write: () => void,
  name = '',
): void {
  const place = [_item?.id, ...beside].map(id => (id ? `${id.client}.${id.clock}` : ''))
  writeCommonAnew(doc!, `gap ${place.join(' ')}${name}`, write)
}

/** What was filled in where something is again that an undo has brought back. */
export function fillersBeside(restored: readonly Span[], { store }: Y.Doc): Y.ID[] {
  const holders = new Set<unknown>()
  for (const { to, length } of restored)
    for (let clock = to.clock; clock < to.clock + length; ) {
      const item = clock < Y.getState(store, to.client) && Y.getItem(store, Y.createID(to.client, clock))
      if (!item) break
      if (item instanceof Y.Item && !item.deleted && nodeOf(item)) holders.add(item.parent)
      clock = item.id.clock + item.length
    }
  const isFiller = ({ id, deleted }: Y.Item) => isCommon(id.client) && !deleted
  return [...(holders as Set<Y.AbstractType<any>>)].flatMap(({ _start }) => {
    const fillers: Y.ID[] = []
    for (let item = _start; item; item = item.right) if (isFiller(item) && nodeOf(item)) fillers.push(item.id)
    return fillers
  })
}

function findGaps(element: Y.XmlFragment, type: NodeType, schema: Schema, gaps: Gap[]): boolean {
  const children: PmNode[] = []
  for (const child of element.toArray()) {
    if (child instanceof Y.XmlText) {
      if (!knowsMarks(child, schema)) return false
      if (child.length) children.push(schema.text('-'))
      continue
    }
    if (!(child instanceof Y.XmlElement)) return false
    const childType = schema.nodes[child.nodeName]
    if (!childType || !findGaps(child, childType, schema, gaps)) return false
    children.push(childType.create())
  }
  const missing = type.contentMatch.fillBefore(Fragment.from(children), true)
  if (!missing) return false
  if (missing.size) gaps.push({ element, missing })
  return true
}

const knowsMarks = (text: Y.XmlText, schema: Schema) =>
  text
    .toDelta()
    .every(({ attributes = {} }: { attributes?: Record<string, unknown> }) =>
      Object.keys(attributes).every(name => schema.marks[name.replace(OVERLAP_HASH, '')]),
    )

export const toShared = (content: Fragment): Y.XmlElement[] =>
  content.content.map(node => {
    const element = new Y.XmlElement(node.type.name)
    // A row may be empty for the schema, when cells of other rows reach into it; a new one needs a cell.
    const isBareRow = node.type.spec.tableRole === 'row' && !node.childCount
    const cell = isBareRow ? node.type.schema.nodes.tableCell.createAndFill() : null
    element.insert(0, toShared(cell ? Fragment.from(cell) : node.content))
    return element
  })
