// What someone had seen when he split, joined, emptied or changed the type of lines. The binding then deletes letters and writes
// copies elsewhere; what others typed meanwhile was not copied, and their devices must know which letters these are.
import * as Y from 'yjs'
import {
  type Delivery,
  deletedThere,
  deliveryOf,
  deliveryUnderWay,
  unsentTest,
} from '../../../../../common/sync'
import { isRestoring, type Restored, restoredBy } from '../../../lib/restoring'
import { bringsCopies, holderOf, lineageOf } from '../../undo/copies'

/** One entry for each client, so that those of two who act at once both arrive. */
const RECORDS = 'seen'
const MOST_RECORDS = 20
const MOST_CLIENTS = 100

export interface SeenRecord {
  /** How much of each person's writing in the changed lines had arrived: the clock by client. */
  seen: Record<string, number>
  /** Earlier versions read nothing without it: once what was deleted. */
  gone: Record<string, number[]>
  /** The document went back to a version. Earlier versions of the program tell no more of that, and read nothing else. */
  isRestore?: true
}

/** Whether an edit split, joined or remade lines. Typing in a line copies nothing. */
export function movesLines({ changed, deleteSet }: Y.Transaction): boolean {
  if (!deleteSet.clients.size) return false
  for (const [type, keys] of changed) if (type instanceof Y.XmlFragment && keys.has(null)) return true
  return false
}

/** Whoever typed in such a line meanwhile still has his letters there: alone, or beside others that were written in its place. */
function emptiesLine({ changed, deleteSet, beforeState }: Y.Transaction): boolean {
  const stands = ({ deleted, countable, id }: Y.Item) =>
    !deleted && countable && id.clock < (beforeState.get(id.client) ?? 0)
  const isEmptied = ({ _start }: Y.AbstractType<any>) => {
    for (let item = _start; item; item = item.right) if (stands(item)) return false
    return true
  }
  return (
    deleteSet.clients.size > 0 &&
    [...changed.keys()].some(type => type instanceof Y.XmlText && isEmptied(type))
  )
}

/**
 * Whether words may stand in another line now: the last line of a text stays where it was joined to the one above, without any. Not so where
 * `isInLines`: its user has only written over what it had.
 */
export const movesWords = (change: Y.Transaction, isInLines = false): boolean =>
  movesLines(change) || (!isInLines && emptiesLine(change))

/** Whoever has written what stands beside something that a change has put into a row, or taken out of it. */
function* writersBeside(
  row: Y.AbstractType<any>,
  { beforeState, deleteSet }: Y.Transaction,
): Generator<number> {
  const isPut = ({ id, deleted }: Y.Item) => !deleted && id.clock >= (beforeState.get(id.client) ?? 0)
  let last: Y.Item | null = null
  let isBeside = false
  for (let item = row._start; item; item = item.right) {
    const isChanged = isPut(item) || Y.isDeleted(deleteSet, item.id)
    if (isChanged && last) yield last.id.client
    if (!item.deleted && isBeside) yield item.id.client
    if (!item.deleted) last = item
    isBeside = isChanged || (isBeside && item.deleted)
  }
}

/** Whoever has begun what stands beside a line, or beside what holds it: that may go where its words go. */
function* writersAround(text: Y.XmlText): Generator<number> {
  for (let at = text._item; at; at = holderOf(at))
    for (const side of ['left', 'right'] as const) {
      let next = at[side]
      while (next?.deleted) next = next[side]
      if (next) yield next.id.client
    }
}

/** Whose letters stood in the lines that were edited here, those of the latest edits last. */
const metIn = new WeakMap<Y.Doc, Set<number>>()

/**
 * What there is to tell of an edit at its end; null when it moved and emptied no lines. Others hear of several edits at
 * once, and of the last record alone: it covers those before it. `isTorn` where it took away words that went elsewhere, or more than
 * its user knew of.
 */
export function seenIn(change: Y.Transaction, isTorn = false): SeenRecord | null {
  const { doc, changed, deleteSet } = change
  const met = metIn.get(doc) ?? new Set()
  metIn.set(doc, met)
  const meet = (client: number) => {
    met.delete(client)
    if (client !== doc.clientID) met.add(client)
  }
  for (const client of deleteSet.clients.keys()) meet(client)
  const isMoving = isTorn || movesWords(change)
  for (const type of changed.keys())
    if (type instanceof Y.XmlText) {
      for (let item = type._start; item; item = item.right) meet(item.id.client)
      if (isMoving) for (const client of writersAround(type)) meet(client)
    } else if (type instanceof Y.XmlFragment) for (const client of writersBeside(type, change)) meet(client)
  const isRestore = isRestoring(change)
  if (!isMoving && !isRestore) return null
  const record: SeenRecord = { seen: {}, gone: {}, ...(isRestore && { isRestore }) }
  for (const client of [...met].slice(-MOST_CLIENTS)) record.seen[client] = Y.getState(doc.store, client)
  return record
}

export function tellSeen(doc: Y.Doc, record: SeenRecord | null): void {
  if (!record) return
  const records = doc.getMap(RECORDS)
  const own = String(doc.clientID)
  // Others hear of it together with what was changed here without connection, and that had seen less.
  const last = records._map.get(own)
  if (last && unsentTest(deliveryUnderWay(doc))(last.lastId)) return
  if (records.size > MOST_RECORDS) for (const key of records.keys()) if (key !== own) records.delete(key)
  records.set(own, record)
}

export interface Unseen {
  /** Whether the sender of a delivery did not know a letter that stood here. */
  isUnseen: (id: Y.ID, item: Y.Item) => boolean
  /** Whether he can have known a letter at all, wherever it stood. */
  isNew: (id: Readonly<{ client: number; clock: number }>) => boolean
  /** Whether it is for this device to put such letters right: only one may do it. */
  isOwn: (id: Y.ID) => boolean
  /**
   * Whether the sender has deleted a letter by itself, and so had seen it. He may have told less: others hear of several edits at once.
   */
  isMet?: (id: Y.ID) => boolean
  /** Whether the sender tells nothing of whoever has written a letter: he has met none of his where he has changed something. */
  isUntold?: (id: Y.ID) => boolean
  /** The sender. Not known after a time without connection, or of an earlier version. */
  by?: number
  /** Where the document went back to a version. */
  restored?: Restored | null
}

/** Null when the delivery moved and emptied no lines. */
export function unseenIn(change: Y.Transaction): Unseen | null {
  const delivery = deliveryOf(change)
  // Where nothing goes, both may have written the same lines anew: only words that were added to one of the copies belong elsewhere.
  const isJoining = !!delivery?.stateVector && bringsCopies(change)
  if (!delivery || !(change.deleteSet.clients.size || isJoining)) return null
  const record = readRecord(change)
  const areLinesMoved = !!record || movesLines(change)
  const restored = restoredBy(change)
  if (!areLinesMoved && !isJoining) return null
  if (delivery.stateVector) {
    const isUnsent = unsentTest(delivery)
    if (!change.deleteSet.clients.size) {
      const lineage = lineageOf(change.doc)
      const isAdded: Unseen['isUnseen'] = (id, { content }) =>
        content instanceof Y.ContentString && isUnsent(lineage.rootOf(id))
      return { isUnseen: isAdded, isNew: isUnsent, isOwn: () => true, restored }
    }
    // Where words have gone from lines that stay, whole lines that somebody has begun there stay as well.
    const isInKnownLine = (item: Y.Item) => {
      const text = item.content instanceof Y.ContentString && holderOf(item)
      return !!text && !isUnsent(text.id)
    }
    const isUnseen: Unseen['isUnseen'] = areLinesMoved
      ? isUnsent
      : (id, item) => isUnsent(id) && isInKnownLine(item)
    return { isUnseen, isNew: isUnsent, isOwn: () => true, restored }
  }
  const isOwn = ({ client }: Y.ID) => client === change.doc.clientID
  if (!record) return { isUnseen: untoldTest(change, delivery), isNew: () => true, isOwn }
  const { seen, by, isRestore } = record
  const isNew: Unseen['isNew'] = ({ client, clock }) => client !== by && clock >= (seen[client] ?? 0)
  /** Whoever writes in a text knows it, also if he had seen less when he began to. */
  const isWrittenIn = (text: Y.AbstractType<any>) => {
    const isSenders = ({ id, deleted }: Y.Item) =>
      !deleted && id.client === by && id.clock >= (change.beforeState.get(by) ?? 0)
    for (let item = text._start; item; item = item.right) if (isSenders(item)) return true
    return false
  }
  const known = new Map<unknown, boolean>()
  const isInKnownText = ({ parent, content }: Y.Item) => {
    const text = parent as Y.AbstractType<any>
    if (!(content instanceof Y.ContentString) || !text._item || !isNew(text._item.id)) return false
    if (!known.has(text)) known.set(text, isWrittenIn(text))
    return known.get(text)!
  }
  const isUnseen: Unseen['isUnseen'] = (id, item) =>
    isNew(id) &&
    (item.deleted || (change.changed.has(item.parent as Y.AbstractType<any>) && !isInKnownText(item)))
  const isDeletedThere = deletedThere(delivery)
  const isMet = (id: Y.ID) =>
    isDeletedThere(id) && isNew(outermostDeleted(Y.getItem(change.doc.store, id) as Y.Item).id)
  const isUntold = ({ client }: Y.ID) => client !== by && seen[client] === undefined
  const start = change.beforeState.get(by) ?? 0
  const told: Restored | null = isRestore
    ? {
        isKnown: id => !isNew(id),
        isOfVersion: ({ client, clock }) => client === by && clock >= start,
        isKept: false,
      }
    : null
  return { isUnseen, isNew, isOwn, isMet, isUntold, by, restored: restored ?? told }
}

function outermostDeleted(item: Y.Item): Y.Item {
  let outermost = item
  for (let holder = holderOf(item); holder?.deleted; holder = holderOf(holder)) outermost = holder
  return outermost
}

/** What the sender cannot have known, as far as he has told; null where he has moved no lines. */
export function newToSender(change: Y.Transaction): ((id: Y.ID) => boolean) | null {
  const delivery = deliveryOf(change)
  if (delivery?.stateVector) return unsentTest(delivery)
  const record = readRecord(change)
  return record && (({ client, clock }) => client !== record.by && clock >= (record.seen[client] ?? 0))
}

function readRecord({ doc, beforeState, afterState }: Y.Transaction): (SeenRecord & { by: number }) | null {
  const map = doc.getMap(RECORDS)
  for (const [client, end] of afterState) {
    const start = beforeState.get(client) ?? 0
    if (end === start) continue
    const structs = doc.store.clients.get(client)!
    for (let i = structs.length - 1; i >= 0 && structs[i].id.clock >= start; i--) {
      const item = structs[i]
      if (!(item instanceof Y.Item) || item.parent !== map || !(item.content instanceof Y.ContentAny))
        continue
      const [record] = item.content.getContent()
      if (record?.seen && record.gone) return { ...record, by: client }
    }
  }
  return null
}

/** An earlier version of the program records nothing. What went with its line, and is not among what he deleted, is new to him. */
function untoldTest(change: Y.Transaction, { updates }: Delivery): (id: Y.ID) => boolean {
  const deleted = updates.map(update => Y.decodeUpdate(update).ds)
  return id => Y.isDeleted(change.deleteSet, id) && !deleted.some(each => Y.isDeleted(each, id))
}
