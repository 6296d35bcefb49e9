// Renewal: a step that moves cells may put all of its sheet's into a new map.
//
// Yjs keeps an entry for every cell that was ever written, for as long as their map lives. With the old map goes all that
// had gathered in it, so that a workbook can be sorted as often as anyone likes.

import * as Y from 'yjs'
import { BirthList, BirthSet, Births, forgetBirths } from './births'
import type { DeleteSet } from './freeing'
import { ownClock } from './moves'
import type { CellKey, CellRecord } from './records'
import type { CellWrites, Sheet } from './workbook'

/** How many replaced entries a sheet may keep, by how many cells stand in it. */
export const mostReplaced = (standing: number): number => Math.max(20_000, standing / 5)

export type Cells = Y.Map<CellRecord>

function* standingIn({ _map: cells }: Cells): Generator<[CellKey, Y.Item]> {
  for (const entry of cells) if (!entry[1].deleted) yield entry
}

/** The record that an entry of a cell holds. */
export const recordIn = ({ content }: Y.Item): CellRecord => (content as Y.ContentAny).arr.at(-1)

/** Writes cells that have changed places. */
export function putMoved({ sheet, keys, records, from }: Required<CellWrites>, most = mostReplaced): void {
  const { cells } = sheet
  const ydoc = cells.doc!
  const born = new Births(ydoc, sheet.id)
  const standing: Y.Item[] = []
  let replaced = keys.length
  for (const last of cells._map.values()) {
    if (last.deleted) replaced++
    else standing.push(last)
    for (let item = last.left; item; item = item.left) replaced++
  }
  const isRenewed = replaced > most(standing.length)

  const births = new BirthList()
  const start = ownClock(ydoc) + (isRenewed ? 1 : 0)
  for (let i = 0; i < keys.length; i++) {
    if (!records[i]) continue
    const source = cells._map.get(from[i])
    if (source) births.add(born.find(source.lastId))
    else births.add({ client: ydoc.clientID, clock: start + births.length })
  }

  if (isRenewed) {
    renew(sheet, keys, records, standing, born, births)
    bornIn.set(cells, born)
  } else {
    keys.forEach((k, i) => {
      const record = records[i]
      if (record) cells.set(k, record)
      else if (cells.has(k)) cells.delete(k)
    })
  }
  births.write(ydoc, sheet.id, start)
}

/** The births of cells in replaced maps, for as long as undo keeps those. */
const bornIn = new WeakMap<Cells, Births>()

/** The entry that undo has brought back as this one. Others may have written after it. */
export function sourceOf({ id }: Y.Item, last: Y.Item | null | undefined): Y.Item | null {
  let item = last ?? null
  while (item && !Y.compareIDs(item.redone, id)) item = item.left
  return item
}

/** What stood at the key before an entry, also in the maps from which undo has brought it back. */
export function entryBefore(item: Y.Item): Y.Item | null {
  for (let at: Y.Item | null = item; at; ) {
    if (at.left) return at.left
    const map = (at.parent as Cells)._item
    const source: Y.Item | null = map && sourceOf(map, map.left)
    if (!(source?.content instanceof Y.ContentType)) return null
    at = sourceOf(at, source.content.type._map.get(at.parentSub!))
  }
  return null
}

/** What undo has brought back since the clock, by the clock of the copy. */
function restoredBy(deletions: DeleteSet, doc: Y.Doc, from: number): Map<number, Y.Item> {
  const sources = new Map<number, Y.Item>()
  for (const [client, spans] of deletions.clients) {
    const structs = doc.store.clients.get(client) ?? []
    for (const { clock, len } of spans) {
      for (let i = Y.findIndexSS(structs, clock); structs[i]?.id.clock < clock + len; i++) {
        const { redone } = structs[i] as Y.Item
        if (redone?.client === doc.clientID && redone.clock >= from)
          sources.set(redone.clock, structs[i] as Y.Item)
      }
    }
  }
  return sources
}

/** Of cells that came back beside an undo: where they had stood until then, or the entry that holds them. */
export type Origins = Map<CellKey, CellKey | Y.Item>

/**
 * Called before undo moves cells back, and its result after that: what stood before and stands now is still the same
 * cell. The rest is born anew, since others have dropped it.
 */
export function keepBirths(sheet: Sheet, deletions: DeleteSet) {
  const { cells: last } = sheet
  const standing = new Map(last ? standingIn(last) : [])
  return (from: number, origins?: Origins): void => {
    const { cells } = sheet
    const doc = cells?.doc
    if (!doc) return // undo has taken the sheet away
    const sources = restoredBy(deletions, doc, from)
    const before = new Births(doc, sheet.id)
    const bornAs = (item: Y.Item) => (bornIn.get(item.parent as Cells) ?? before).find(item.lastId)
    const written = [...standingIn(cells)]
      .filter(([, { id }]) => id.client === doc.clientID && id.clock >= from)
      .sort((a, b) => a[1].id.clock - b[1].id.clock)
      .map(([k, { id }]) => {
        const origin = origins?.get(k)
        const carried = typeof origin === 'string' ? standing.get(origin) : undefined
        return { id, carried, was: sources.get(id.clock) ?? (origin instanceof Y.Item ? origin : undefined) }
      })
    if (!written.length) return

    const restored = new BirthSet()
    for (const { was } of written) if (was) restored.add(bornAs(was))
    const stood = new BirthSet()
    for (const item of standing.values()) if (restored.has(before.find(item.lastId))) stood.add(before)

    const births = new BirthList()
    const start = written[0].id.clock
    for (const { id, was, carried } of written) {
      const { client, clock } = id
      while (start + births.length < clock) births.add({ client, clock: start + births.length })
      const birth = was ? bornAs(was) : carried && before.find(carried.lastId)
      if (birth && (!was || stood.has(birth))) births.add(birth)
      else births.add({ client, clock, isBack: !!was })
    }
    if (cells !== last) {
      bornIn.set(last, before)
      forgetBirths(doc, sheet.id)
    }
    births.write(doc, sheet.id, start)
  }
}

/** The map of cells that a change from elsewhere has replaced by another; null when it replaced none. */
export function replacedCells({ map }: Sheet, { beforeState }: Y.Transaction): Cells | null {
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  const last = map._map.get('cells')
  if (!last || !isNew(last)) return null
  let item = last.left
  while (item && isNew(item)) item = item.left
  return item?.content instanceof Y.ContentType ? (item.content.type as Cells) : null
}

function renew(
  sheet: Sheet,
  keys: readonly CellKey[],
  records: readonly (CellRecord | null)[],
  standing: readonly Y.Item[],
  born: Births,
  births: BirthList,
): void {
  const cells = sheet.map.set('cells', new Y.Map<CellRecord>())
  const emptied = new Set<CellKey>()
  keys.forEach((k, i) => {
    const record = records[i]
    if (record) cells.set(k, record)
    else emptied.add(k)
  })
  for (const item of standing) {
    const k = item.parentSub!
    if (cells._map.has(k) || emptied.has(k)) continue
    cells.set(k, recordIn(item))
    births.add(born.find(item.lastId))
  }
  forgetBirths(cells.doc!, sheet.id)
}
