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
 * Makes rows as long as each other where somebody has added or deleted a column and others have written rows without having heard of
 * it, such as new or sorted ones. The editor would fill them up at their ends, on each device with cells of its own: then
 * all other rows would be short, and what stands behind the column would be in the wrong one.
 */
export function fillShortRows({ changed, doc }: Y.Transaction, { mapping }: ProsemirrorBinding): void {
  const tables = new Set<Y.XmlElement>()
  for (const [type, keys] of changed) {
    const table = type instanceof Y.XmlElement && type.nodeName === 'tableRow' ? type.parent : type
    if (keys.has(null) && table instanceof Y.XmlElement && table.nodeName === 'table') tables.add(table)
  }
  for (const table of tables) {
    const node = table._item?.deleted ? null : mapping.get(table)
    const problems = (node instanceof PmNode && TableMap.get(node).problems) || []
    const short = problems.flatMap(each => (each.type === 'missing' ? [each] : []))
    if (!short.length) continue
    doc.transact(() => {
      const { added, isLeft } = columnsApart(table, node as PmNode, short)
      if (isLeft) {
        for (const row of rowsOf(table))
          if (!short.some(each => table.get(each.row) === row)) row.delete(added[0])
        return
      }
      for (const { row, n } of short)
        for (let i = 0; i < n; i++) addCell(table.get(row) as Y.XmlElement, added[i])
    }, 'contentGuard')
  }
}

const rowsOf = (table: Y.XmlElement) => table.toArray() as Y.XmlElement[]

/** Behind the last cell, unless it is known where the others have one more. */
function addCell(row: Y.XmlElement, at = row.length): void {
  const { tableCell } = documentSchema().nodes
  const [cell] = toShared(Fragment.from(tableCell.createAndFill()))
  if (at >= row.length) fill(row, lastIn(row), () => row.push([cell]))
  else fill(row, (row.get(at) as Y.XmlElement)._item!.id, () => row.insert(at, [cell]))
}

/** Whether a cell came into its row after that was written: then something outside of it was written right before. */
function isAddedLater(row: Y.XmlElement, at: number): boolean {
  const { client, clock } = (row.get(at) as Y.XmlElement)._item!.id
  if (!clock) return true
  let last: Y.Item | Y.GC | null = Y.getItem(row.doc!.store, Y.createID(client, clock - 1))
  if (!(last instanceof Y.Item)) return false // long gone
  while (last && last !== row._item) last = (last.parent as Y.AbstractType<unknown>)._item
  return !last
}

/** The columns that short rows lack, or one that is left of what somebody has deleted. None where cells are merged. */
function columnsApart(table: Y.XmlElement, node: PmNode, short: readonly { row: number; n: number }[]) {
  const isPlain = node.children.every(row =>
    row.children.every(({ attrs }) => attrs.colspan === 1 && attrs.rowspan === 1),
  )
  const full = rowsOf(table).flatMap((row, i) => (short.some(each => each.row === i) ? [] : [{ row, i }]))
  const missing = short[0].n
  if (!isPlain || !full.length || short.some(({ n }) => n !== missing)) return { added: [] }
  const columns = Array.from(full[0].row.toArray().keys())
  const added = columns.filter(at => full.some(({ row }) => isAddedLater(row, at)))
  if (added.length >= missing) return { added: added.slice(-missing) }
  const isEmpty = ({ childCount, firstChild }: PmNode) => childCount === 1 && !firstChild!.childCount
  const left = columns.filter(at => full.every(({ i }) => isEmpty(node.child(i).child(at))))
  return missing === 1 && left.length ? { added: left.slice(-1), isLeft: true } : { added: [] }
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
