// Undo takes back what its user did, and no word that somebody else wrote there since. What holds such words stays,
// whatever it is: a heading, a list, a table.
import * as Y from 'yjs'
import { isOthersStep, type Step } from '../../lib/undo'
import { documentSchema } from '../schema'
import { holderOf, lineageOf } from './copies'

/** Ranges of one client's items, in order. */
class Ranges {
  readonly #clients = new Map<number, { clock: number; end: number }[]>()
  #isSorted = true

  add({ client, clock }: Y.ID, length: number): void {
    const ranges = this.#clients.get(client)
    const last = ranges?.at(-1)
    if (last?.end === clock) last.end += length
    else if (ranges) ranges.push({ clock, end: clock + length })
    else this.#clients.set(client, [{ clock, end: clock + length }])
    this.#isSorted = false
  }

  has({ client, clock }: Y.ID): boolean {
    if (!this.#isSorted) for (const ranges of this.#clients.values()) ranges.sort((a, b) => a.clock - b.clock)
    this.#isSorted = true
    const ranges = this.#clients.get(client) ?? []
    let low = 0
    let high = ranges.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (ranges[middle].end <= clock) low = middle + 1
      else high = middle
    }
    return low < ranges.length && ranges[low].clock <= clock
  }
}

export const typeOf = ({ content }: Y.Item) => (content instanceof Y.ContentType ? content.type : null)
export const nodeOf = (item: Y.Item) => {
  const type = typeOf(item)
  return type instanceof Y.XmlElement ? documentSchema().nodes[type.nodeName] : undefined
}

/** Whether an element may be in another, at one place of it at least. */
export function canHold(holder: Y.Item, item: Y.Item): boolean {
  const [around, inner] = [holder, item].map(nodeOf)
  if (!around || !inner) return true
  const seen = new Set([around.contentMatch])
  for (const match of seen) {
    if (match.matchType(inner)) return true
    for (let i = 0; i < match.edgeCount; i++) seen.add(match.edge(i).next)
  }
  return false
}

/** What the items of a step are by now: what was undone and done again has other numbers. */
export function* presentItems(
  store: Y.Doc['store'],
  insertions: Step['insertions'],
): Generator<[Y.Item, Y.ID, number]> {
  function* within(client: number, clock: number, end: number): Generator<[Y.Item, Y.ID, number]> {
    const structs = store.clients.get(client)
    if (!structs || end <= clock) return
    for (let i = Y.findIndexSS(structs, clock); i < structs.length && structs[i].id.clock < end; i++) {
      const item = structs[i]
      if (!(item instanceof Y.Item)) continue
      const from = Math.max(clock, item.id.clock)
      const length = Math.min(end, item.id.clock + item.length) - from
      if (item.redone) {
        const start = item.redone.clock + from - item.id.clock
        yield* within(item.redone.client, start, start + length)
      } else if (!item.deleted) yield [item, Y.createID(client, from), length]
    }
  }
  for (const [client, ranges] of insertions.clients)
    for (const { clock, len } of ranges) yield* within(client, clock, clock + len)
}

export const isCell = (item: Y.Item): boolean => /cell$/.test(nodeOf(item)?.spec.tableRole ?? '')
export const isWord = (item: Y.Item): boolean =>
  item.content instanceof Y.ContentString || !!nodeOf(item)?.isLeaf

/** Whether there is anything to be read in an element. */
export function holdsWords(type: Y.AbstractType<unknown>): boolean {
  for (let item = type._start; item; item = item.right) {
    const inner = typeOf(item)
    if (!item.deleted && (isWord(item) || (inner && holdsWords(inner)))) return true
  }
  return false
}

const heldBy = new WeakMap<Step, Set<Y.Item>>()

/** The lines and what is around them that the last undo or redo of a step has left, as `heldIn` had found them. */
export const leftBy = (step: Step | null): ReadonlySet<Y.Item> =>
  new Set([...((step && heldBy.get(step)) ?? [])].filter(typeOf))

/**
 * What the step added and what stays nevertheless: elements in which others wrote since, and copies of words that do not
 * come back where they stood, because others have remade that line. Ask when all has come back that will.
 */
export function heldIn(step: Step, ydoc: Y.Doc): ReadonlySet<Y.Item> {
  // Words that somebody had deleted, and has brought back, go again with what he did.
  const held = findHeld(step, ydoc, !isOthersStep(step))
  heldBy.set(step, held)
  return held
}

/** Whether nothing is left for an undo of the step: it only added what stays. */
export function isAllHeld(step: Step, { scope, doc }: Y.UndoManager): boolean {
  const held = findHeld(step, doc, false)
  if (!held.size) return false
  const isInScope = (item: Y.Item) => scope.some(type => Y.isParentOf(type as Y.AbstractType<unknown>, item))
  const isAttribute = (item: Y.Item) => item.parentSub !== null
  for (const [item] of presentItems(doc.store, step.insertions)) {
    const isPart = isAttribute(item) && held.has(holderOf(item)!)
    if (!held.has(item) && !isPart && (isAttribute(item) || isWord(item)) && isInScope(item)) return false
  }
  for (const [client, ranges] of step.deletions.clients) {
    const structs = doc.store.clients.get(client) ?? []
    for (const { clock, len } of ranges)
      for (let i = Y.findIndexSS(structs, clock); structs[i]?.id.clock < clock + len; i++) {
        const item = structs[i]
        if (!(item instanceof Y.Item) || Y.isDeleted(step.insertions, item.id)) continue
        const isLost = isAttribute(item) ? !holderOf(item)?.deleted : isWord(item)
        if (isLost && isInScope(item)) return false
      }
  }
  return true
}

function findHeld(step: Step, ydoc: Y.Doc, hasRestored = true): Set<Y.Item> {
  const own = new Ranges()
  const added: Y.Item[] = []
  const texts: [Y.Item, Y.ID, number][] = []
  for (const present of presentItems(ydoc.store, step.insertions)) {
    const [item, id, length] = present
    own.add(id, length)
    if (item.content instanceof Y.ContentString) texts.push(present)
    else if (typeOf(item) && item.parentSub === null) added.push(item)
  }
  const isOwn = (item: Y.Item) => own.has(item.id)
  const lineage = lineageOf(ydoc)
  const isOthers = ({ client }: Y.ID) => client !== ydoc.clientID
  const wasHere = (id: Y.ID) => Y.isDeleted(step.insertions, id)
  const isForeignWord = (item: Y.Item): boolean => {
    if (item.deleted) return false
    if (item.content instanceof Y.ContentString) {
      for (let i = 0; i < item.length; i++) {
        const id = Y.createID(item.id.client, item.id.clock + i)
        // This user may have copied it since, with the line or the table that it is in.
        if (!own.has(id) && isOthers(lineage.rootOf(id))) return true
      }
      return false
    }
    const type = typeOf(item)
    if (!type || isOwn(item)) return false
    // The text of a line belongs to no step, whoever wrote the line anew: only the words in it count.
    if (isOthers(item.id) && !(type instanceof Y.XmlText)) return !!nodeOf(item)?.isLeaf || holdsWords(type)
    for (let child = type._start; child; child = child.right) if (isForeignWord(child)) return true
    return false
  }
  const held = new Set<Y.Item>()
  const hold = (item: Y.Item | null) => {
    for (let holder = item; holder && !held.has(holder); holder = holderOf(holder))
      if (isOwn(holder)) held.add(holder)
  }
  const isLast = (letter: Y.ID) => lineage.isLast(letter, wasHere) || lineage.isLeftAlone(letter, step)
  for (const [item, { client, clock }, length] of hasRestored ? texts : [])
    for (let i = 0; i < length; i++) if (isLast(Y.createID(client, clock + i))) hold(item)
  for (const item of added) {
    const note = typeOf(item)!._map.get('content') // the text of a footnote is an attribute of its number
    if (note && !note.deleted && !own.has(note.lastId) && isOthers(note.lastId)) hold(item)
  }
  // Others may have brought back a column: its cells go with their rows.
  const isReturnedCell = (row: Y.Item, cell: Y.Item) => {
    const root =
      isCell(cell) && lineage.isBroughtBack(cell.id) && Y.getItem(ydoc.store, lineage.rootOf(cell.id))
    const home = root instanceof Y.Item && holderOf(root)
    return !!home && Y.compareIDs(lineage.rootOf(home.id), lineage.rootOf(row.id))
  }
  for (const item of added)
    for (let child = typeOf(item)!._start; child; child = child.right)
      if (!isReturnedCell(item, child) && isForeignWord(child)) hold(child)
  if (held.size) {
    // A line that this user had cut and pasted, or deleted and brought back, stays whole with what others wrote in it: it stands
    // nowhere else.
    for (const [item, id] of texts) {
      const text = holderOf(item)
      const line = text && holderOf(text)
      // What he had written with the step itself goes with it, also where another undo has brought it back since.
      const isBack = wasHere(id) && lineage.isRestored(id)
      if (line && held.has(line) && (isBack || lineage.isOnlyLeft(id, wasHere))) hold(item)
    }
    holdWhole(held, added, hold)
  }
  return held
}

/** A table keeps its cells, and an item or a cell its first line. */
function holdWhole(held: Set<Y.Item>, added: readonly Y.Item[], hold: (item: Y.Item) => void): void {
  const tableOf = (item: Y.Item | null) => {
    while (item && nodeOf(item)?.spec.tableRole !== 'table') item = holderOf(item)
    return item
  }
  const tables = new Set([...held].filter(item => nodeOf(item)?.spec.tableRole).map(tableOf))
  for (const item of added) {
    const role = nodeOf(item)?.spec.tableRole
    if (role && role !== 'table' && tables.has(tableOf(item))) hold(item)
  }
  for (const item of [...held]) {
    const node = nodeOf(item)
    if (!node || node.inlineContent || !node.contentMatch.defaultType?.isTextblock) continue
    let first = typeOf(item)!._start
    while (first?.deleted) first = first.right
    if (first && nodeOf(first)?.isTextblock && needsFirstLine(item)) hold(first)
  }
}

/** Whether its content begins with a line in any case. */
function needsFirstLine(item: Y.Item): boolean {
  const { contentMatch, spec } = nodeOf(item)!
  return spec.tableRole === 'cell' || spec.tableRole === 'header_cell' || contentMatch.edgeCount === 1
}
