// Joined records: values that are stored whole, such as an element of a slide or the named styles of a text. Of two people who change
// one, both keep what they did: its colour beside a move, a new style beside another.
//
// Whoever knows what both had before them puts their records together when they meet. Both may do so: they write the same. And
// each takes back what he did himself, whatever others have done to the record since.

import * as Y from 'yjs'
import { sameValue, withChanges } from '../../../common/bothChanges'
import { claim, type Step } from './undo'
import { isCommon, type Parted, parted, writeCommon } from './yjs'

/** No step of undo. */
const MERGE = 'merge'

export interface RecordKind {
  /** The record now, with what `changed` has made of `before`. */
  join(before: any, changed: any, now: any): unknown
  /** Whether nothing is left to take back. */
  isSame(one: any, other: any): boolean
  /** Two people may have begun it at once. */
  isShared?: boolean
  /** It is written again at every pause, and so its versions are needed longer than Yjs keeps them. */
  isTyped?: boolean
}

export const PLAIN: RecordKind = { join: withChanges, isSame: sameValue, isShared: true }

/**
 * Ask before a record is written that its map may lack, such as a setting of the document, with what it means where there is none. Two who write the first one at
 * once then have that before them, as with all later ones: each can take back his own part.
 */
export function beginRecord(map: Y.Map<any>, key: string, none: unknown): void {
  if (map.has(key) || typeof none !== 'object' || !none) return
  const name = map._item ? [map._item.id.client, map._item.id.clock] : Y.findRootTypeKey(map)
  const place = JSON.stringify([name, key, none])
  writeCommon(map.doc!, place, () => map.set(key, none))
}

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)

/** What an entry held; undefined where the document has forgotten it. */
function valueAt({ store }: Y.Doc, id: Y.ID): unknown {
  const item: Y.Item | Y.GC = Y.getItem(store, id)
  if (!(item instanceof Y.Item) || !(item.content instanceof Y.ContentAny)) return undefined
  return item.content.arr[id.clock - item.id.clock]
}

// Versions of a record are known by their ids: Yjs joins and parts the items that hold them.

/** The one that stands before it, be it what it replaced or what others wrote at the same time. */
function versionBefore({ store }: Y.Doc, id: Y.ID): Y.ID | null {
  const item = Y.getItem(store, id)
  return id.clock > item.id.clock ? shifted(id, -1) : (item.left?.lastId ?? null)
}

function replacedBy({ store }: Y.Doc, id: Y.ID): Y.ID | null {
  const item = Y.getItem(store, id)
  return id.clock > item.id.clock ? shifted(id, -1) : item.origin
}

/** An empty text is one. */
const isMissing = (value: unknown) => !value && value !== ''

/** An element of a text has its records as attributes. */
function write(holder: Y.AbstractType<any>, key: string, value: unknown): void {
  if (holder instanceof Y.XmlElement) holder.setAttribute(key, value as string)
  else (holder as Y.Map<unknown>).set(key, value)
}

interface Versions {
  /** What others have written over that of this user. */
  theirs: Y.ID[]
  own: Y.ID
  /** The step that wrote it, and what this had replaced. */
  step: Step
  before: Y.ID
}

/** None where this user has changed nothing, or has added the record: to undo that would take away what others did to it. */
function versionsOf(
  ydoc: Y.Doc,
  last: Y.ID,
  isNew: (id: Y.ID) => boolean,
  steps: readonly Step[],
): Versions | null {
  const isOf = ({ insertions }: Step, id: Y.ID) => Y.isDeleted(insertions, id)
  const stepOf = (id: Y.ID) => steps.find(step => isOf(step, id))
  const theirs: Y.ID[] = []
  let own: Y.ID | null = last
  for (; own && (isNew(own) || !stepOf(own)); own = versionBefore(ydoc, own)) theirs.push(own)
  const step = own && stepOf(own)
  if (!own || !step) return null
  let before = replacedBy(ydoc, own)
  while (before && isOf(step, before)) before = replacedBy(ydoc, before)
  return before && { theirs, own, step, before }
}

/** What a step has made of a record. What others write after that, and the step takes over, may have replaced an earlier one. */
interface Made {
  own: unknown
  was: unknown
  before: Y.ID
}

/** All that was written since: where one version in between stayed, undo would find nothing to bring back. */
function writtenSince(ydoc: Y.Doc, before: Y.ID, last: Y.ID): Y.ID[] {
  const ids: Y.ID[] = []
  for (let id: Y.ID | null = last; id && !Y.compareIDs(id, before); id = versionBefore(ydoc, id)) ids.push(id)
  return ids
}

/** Answers the function that stops it. */
export function joinRecords(
  undo: Y.UndoManager,
  kindOf: (map: Y.AbstractType<any>, key: string) => RecordKind | null,
): () => void {
  const { doc } = undo
  /** What steps had made of records, and of what: Yjs forgets the one, and the other is changed here. */
  const made = new WeakMap<Step, Map<string, Made>>()

  const madeBy = ({ step, own, before }: Versions, name: string) => {
    const known = made.get(step) ?? new Map<string, Made>()
    made.set(step, known)
    const pair = known.get(name) ?? { own: valueAt(doc, own), was: valueAt(doc, before), before }
    known.set(name, pair)
    return pair
  }

  /** Versions of what is typed, each as long as this document is open. */
  const typed = new Map<string, unknown>()
  const nameOf = ({ client, clock }: Y.ID) => `${client} ${clock}`
  /** What undo is to bring back is changed in the document itself. */
  const known = (id: Y.ID) => typed.get(nameOf(id)) ?? valueAt(doc, id)

  function remember(last: Y.Item | undefined): void {
    for (let item = last ?? null; item?.content instanceof Y.ContentAny; item = item.left) {
      if (typed.has(nameOf(item.lastId))) return
      item.content.arr.forEach((value, i) => {
        typed.set(nameOf(shifted(item!.id, i)), value)
      })
    }
  }

  /** Two devices may have joined the same texts: these are one version, though each has written its own. */
  function lastCommon({ fallen, standing }: Parted['ways']): unknown {
    const values = new Set(standing.map(known))
    return fallen.map(known).find(value => value !== undefined && values.has(value))
  }

  /** What undo brings back of a record has what others have done to it. */
  function keepOwnSteps(change: Y.Transaction, newest: Y.ID, name: string, kind: RecordKind): void {
    const steps = [...undo.undoStack, ...undo.redoStack]
    const isNew = ({ client, clock }: Y.ID) => clock >= (change.beforeState.get(client) ?? 0)
    const all: (Versions & { last: Y.ID; was: unknown; wrote: unknown })[] = []
    for (let last = newest; ; ) {
      const versions = versionsOf(doc, last, isNew, steps)
      if (!versions || all.some(({ step }) => step === versions.step)) break
      const { own, was, before } = madeBy(versions, name)
      all.push({ ...versions, before, last, was, wrote: own })
      last = before
    }
    let now = valueAt(doc, newest)
    for (const { theirs, step, last, before, was, wrote } of all) {
      const item: Y.Item | Y.GC = Y.getItem(doc.store, before)
      if ([was, wrote, now].some(isMissing)) return
      if (!(item instanceof Y.Item && item.content instanceof Y.ContentAny)) return
      const left = kind.join(wrote, was, now)
      // What was written at the same time as the last one may have come in below it.
      const since = writtenSince(doc, before, last)
      if ((theirs.length || since.some(isNew)) && !kind.isSame(left, now))
        claim(
          step,
          since.map(id => ({ id, length: 1 })),
        )
      item.content.arr = item.content.arr.with(before.clock - item.id.clock, left)
      now = left
    }
  }

  const meet = (change: Y.Transaction) => {
    for (const [type, keys] of change.changed) {
      const map = type as Y.AbstractType<any> as Y.Map<unknown>
      for (const key of keys) {
        const kind = key === null ? null : kindOf(map, key)
        if (!kind || key === null) continue
        if (kind.isTyped) remember(map._map.get(key))
        if (change.local) continue
        for (const { fallen, known: id, ways } of parted(change, map, key)) {
          const before = kind.isTyped ? lastCommon(ways) : id ? known(id) : undefined
          const isBegun = !id || isCommon(id.client)
          if (isMissing(before) && !(isBegun && kind.isShared)) continue
          const now = valueAt(doc, map._map.get(key)!.lastId)
          const joined = kind.join(before, fallen, now)
          if (!sameValue(joined, now)) doc.transact(() => write(type, key, joined), MERGE)
        }
        const last = map._map.get(key)
        const name = `${map._item ? `${map._item.id.client} ${map._item.id.clock}` : Y.findRootTypeKey(map)} ${key}`
        if (last && !last.deleted) keepOwnSteps(change, last.lastId, name, kind)
      }
    }
  }
  doc.on('afterTransaction', meet)
  return () => doc.off('afterTransaction', meet)
}
