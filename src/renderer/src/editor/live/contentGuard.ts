// What the shared document holds must fit the schema. What merging emptied is filled, and so are rows that it left short;
// anything else stays untouched.
import { Fragment, type NodeType, Node as PmNode, type Schema } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { writeCommon } from '../../lib/yjs'
import { documentSchema } from '../schema'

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
      fill(element, element._start?.id, () => element.insert(0, toShared(missing)))
  }, 'contentGuard')
  return gaps.length > 0
}

/** Each device finds the same gap. */
function fill({ doc, _item }: Y.XmlFragment, beside: Y.ID | undefined, write: () => void): void {
  const place = [_item?.id, beside].map(id => (id ? `${id.client}.${id.clock}` : ''))
  if (!writeCommon(doc!, `gap ${place.join(' ')}`, write)) write()
}

/**
 * Fills rows to which others have added a column that their writer had not heard of, or the other way round. The editor would do
 * so as well, on each device with cells of its own: then all other rows would be short.
 */
export function fillShortRows({ changed, doc }: Y.Transaction, { mapping }: ProsemirrorBinding): void {
  const tables = new Set<Y.XmlElement>()
  for (const [type, keys] of changed) {
    const table = type instanceof Y.XmlElement && type.nodeName === 'tableRow' ? type.parent : type
    if (keys.has(null) && table instanceof Y.XmlElement && table.nodeName === 'table') tables.add(table)
  }
  const short: [row: Y.XmlElement, cells: number][] = []
  for (const table of tables) {
    const node = table._item?.deleted ? null : mapping.get(table)
    for (const problem of (node instanceof PmNode && TableMap.get(node).problems) || [])
      if (problem.type === 'missing') short.push([table.get(problem.row) as Y.XmlElement, problem.n])
  }
  if (!short.length) return
  doc.transact(() => {
    for (const [row, cells] of short)
      for (let i = 0; i < cells; i++) {
        const { tableCell } = documentSchema().nodes
        const [cell] = toShared(Fragment.from(tableCell.createAndFill()))
        fill(row, lastIn(row), () => row.push([cell]))
      }
  }, 'contentGuard')
}

function lastIn({ _start }: Y.XmlElement): Y.ID | undefined {
  let last = _start
  while (last?.right) last = last.right
  return last?.lastId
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

const toShared = (content: Fragment): Y.XmlElement[] =>
  content.content.map(node => {
    const element = new Y.XmlElement(node.type.name)
    // A row may be empty for the schema, when cells of other rows reach into it; a new one needs a cell.
    const isBareRow = node.type.spec.tableRole === 'row' && !node.childCount
    const cell = isBareRow ? node.type.schema.nodes.tableCell.createAndFill() : null
    element.insert(0, toShared(cell ? Fragment.from(cell) : node.content))
    return element
  })
