// What this device's writes replaced in cells, for as long as the server has not confirmed them. When another device has
// changed the same cell, that tells which of the two changed what: its contents, or only its look.

import * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { sameValue } from '../plain'
import type { CellRecord } from '../records'
import type { Edit } from '../undo/edits'
import type { Workbook } from '../workbook'
import { type Birth, Births } from './births'

const CONTENT = ['f', 'v', 'dt', 'pic'] as const

/** Whether a change gave a cell other contents, and not only another look. */
export const isOwnContent = (before: CellRecord | null, after: CellRecord): boolean =>
  CONTENT.some(field => !sameValue(before?.[field], after[field]))

const withContent = (record: CellRecord | null, { f, v, dt, pic }: CellRecord): CellRecord => ({
  ...record,
  f,
  v,
  dt,
  pic,
})

/** Of the writes of one client: lists of the same length, as there may be a million. */
interface Replaced {
  client: number
  clocks: number[]
  before: (CellRecord | null)[]
  isLook: boolean[]
  /** Which writes had put it there. */
  clients: number[]
  since: number[]
}

interface Note {
  before: CellRecord | null
  isLook: boolean
  by: Birth
}

const emptyNotes = (client: number): Replaced => ({
  client,
  clocks: [],
  before: [],
  isLook: [],
  clients: [],
  since: [],
})

export function watchReplaced(book: Workbook): void {
  book.undo.onEdit((edit, change) => noteReplaced(book, edit, change))
}

const NONE = Y.createID(0, 0)

/** What stood in free cells is not noted: there was nothing. */
function noteReplaced(book: Workbook, { maps }: Edit, change: Y.Transaction): void {
  const { doc, beforeState, afterState } = change
  const client = doc.clientID
  const [from, to] = [beforeState.get(client) ?? 0, afterState.get(client) ?? 0]
  const notes = emptyNotes(client)
  for (const { path, writes } of maps) {
    const cells = path.length === 2 && path[1] === 'cells' && book.sheet(path[0])?.cells
    if (!cells) continue
    let births: Births | null = null
    for (const { to: k, before, after } of writes) {
      if (k === null || !before || !after) continue
      let item = cells._map.get(k) ?? null
      // Another transaction may have followed by now.
      while (item && item.id.client === client && item.id.clock >= to) item = item.left
      if (!item) continue
      births ??= new Births(doc, path[0])
      const { lastId } = item
      // What was only moved is still what it was.
      if (!Y.compareIDs(births.find(lastId), lastId)) continue
      let old = item.left
      while (old && old.id.client === client && old.id.clock >= from) old = old.left
      const by = births.find(old?.lastId ?? NONE)
      notes.clocks.push(lastId.clock)
      notes.before.push(before as CellRecord)
      notes.isLook.push(!isOwnContent(before as CellRecord, after as CellRecord))
      notes.clients.push(by.client)
      notes.since.push(by.clock)
    }
  }
  if (notes.clocks.length) unconfirmedOf(doc).add([notes])
}

/** What was put together here stands on what the other device had written. */
export function noteJoined(
  doc: Y.Doc,
  { client, clock }: Y.ID,
  now: CellRecord,
  theirs: CellRecord,
  by: Birth,
): void {
  const isLook = [!isOwnContent(theirs, now)]
  const notes = { client, clocks: [clock], before: [theirs], isLook, clients: [by.client], since: [by.clock] }
  unconfirmedOf(doc).add([notes satisfies Replaced])
}

/** Made when it is first asked, and again when there are more notes. */
const indexes = new WeakMap<Y.Doc, { size: number; last: unknown; notes: Map<number, Map<number, Note>> }>()

function notesOf(doc: Y.Doc): Map<number, Map<number, Note>> {
  const { notes: all } = unconfirmedOf(doc)
  const known = indexes.get(doc)
  if (known && known.size === all.length && known.last === all.at(-1)) return known.notes
  const notes = new Map<number, Map<number, Note>>()
  for (const { client, clocks, before, isLook, clients, since } of all as Replaced[]) {
    const own = notes.get(client) ?? new Map<number, Note>()
    notes.set(client, own)
    clocks.forEach((clock, i) => {
      own.set(clock, { before: before[i], isLook: isLook[i], by: { client: clients[i], clock: since[i] } })
    })
  }
  indexes.set(doc, { size: all.length, last: all.at(-1), notes })
  return notes
}

/**
 * What stood in a cell before this device wrote there, as the others know it, and which write had put it there. Where only its
 * look was changed, it has the contents of `now`: moves may have changed a formula since. `isKnown` tells of an earlier write
 * whether the others know it, given the one that followed here.
 */
export function replacedBy(
  doc: Y.Doc,
  write: Birth,
  now: CellRecord | null,
  isKnown: (earlier: Birth, next: Birth) => boolean,
): Pick<Note, 'before' | 'by'> | null {
  const notes = notesOf(doc)
  const noteOf = ({ client, clock }: Birth) => notes.get(client)?.get(clock)
  let isLook = true
  let next = write
  for (let note = noteOf(write); note; note = noteOf(next)) {
    const { before, by } = note
    isLook &&= note.isLook
    if (isKnown(by, next)) return { before: now && isLook ? withContent(before, now) : before, by }
    next = by
  }
  return null
}
