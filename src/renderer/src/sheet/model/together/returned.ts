// Returned cells: whoever has heard that a cell was gone gets a new one when undo brings it back. To all others it is the cell
// that it was, as if nobody had touched it: so what they did to it meanwhile stands. A word that gets another look is the same one
// to everybody, and each device tells of its user's looks which words they were given to.

import type * as Y from 'yjs'
import type { CellKey } from '../records'
import { changedIn } from '../undo/edits'
import type { Sheet } from '../workbook'
import type { Arrival } from './arrival'
import {
  type Birth,
  Births,
  beforeCuts,
  encodeRuns,
  nameOf,
  placeIn,
  type Run,
  readTable,
  runsOf,
} from './births'
import { deletedHere } from './replaced'

/** How many returns are remembered: of each window, and in all. */
const MOST_OWN = 50
const MOST = 300

interface Table {
  sheetId: string
  /** Whoever has heard of this write of the same device knows that the cells were gone. */
  told: number
  /** The first of the new entries, and what these were before. */
  first: number
  runs: Uint8Array
  /** When it was written: the oldest are forgotten. */
  time: number
}

/** Each window writes over its own oldest one, so that little is left of those in the document. */
const tablesOf = (doc: Y.Doc): Y.Map<Table> => doc.getMap('returned')

const byAge = (tables: Y.Map<Table>): [string, Table][] =>
  [...tables].sort(([, a], [, b]) => a.time - b.time || a.first - b.first)

const isOwn = (doc: Y.Doc, name: string): boolean => name.startsWith(`${doc.clientID} `)

function freeName(doc: Y.Doc, tables: Y.Map<Table>): string {
  let i = 0
  while (tables.has(`${doc.clientID} ${i}`)) i++
  return `${doc.clientID} ${i}`
}

function writeTable(doc: Y.Doc, tables: Y.Map<Table>, table: Omit<Table, 'time'>): void {
  const known = byAge(tables)
  const own = known.filter(([name]) => isOwn(doc, name))
  const name = own.length < MOST_OWN ? freeName(doc, tables) : own[0][0]
  tables.set(name, { ...table, time: Date.now() })
  for (const [oldest] of known.slice(0, Math.max(0, tables.size - MOST)))
    if (oldest !== name) tables.delete(oldest)
}

function addRun(runs: Run[], client: number, clock: number, length = 1): void {
  const last = runs.at(-1)
  if (last?.client === client && last.clock + last.length === clock) last.length += length
  else runs.push({ client, clock, length })
}

/** Gathers what returned cells were, in the order in which their new entries are written. */
export class ReturnedList {
  readonly #blocks: { first: number; length: number; runs: Run[] }[] = []

  /** `place` is that of the new entry among all. */
  add(place: number, { client, clock }: Birth): void {
    let block = this.#blocks.at(-1)
    if (!block || block.first + block.length !== place) {
      block = { first: place, length: 0, runs: [] }
      this.#blocks.push(block)
    }
    block.length++
    addRun(block.runs, client, clock)
  }

  /** `first` is the clock of the first new entry; whoever has heard of `told` knows that the cells were gone, or put together. */
  write(doc: Y.Doc, sheetId: string, first: number, told: number): void {
    if (!this.#blocks.length) return
    for (const { first: place, runs } of this.#blocks.slice(-MOST_OWN))
      writeTable(doc, tablesOf(doc), { sheetId, told, first: first + place, runs: encodeRuns(runs) })
  }
}

/** The same for words that were only given another look. */
const looksOf = (doc: Y.Doc): Y.Map<Table> => doc.getMap('looks')

/** A table is forgotten once so much was written after it: the looks of a hundred thousand words that stand in no order. */
const MOST_BYTES = 1_000_000
/** What a table takes besides its runs. */
const TABLE_BYTES = 100
/** A window goes on in its latest table until that is so long, as it is written anew each time. */
const OPEN_BYTES = 1000
/** More could be too large for one value. */
const TABLE_WORDS = 200_000

/** Notes that some writes of this window, by their clocks, have left words what they were. */
export function writeLooks(doc: Y.Doc, sheetId: string, looks: readonly (readonly [number, Birth])[]): void {
  if (!looks.length) return
  const tables = looksOf(doc)
  const sorted = looks.toSorted(([a], [b]) => a - b)
  for (let i = 0; i < sorted.length; i += TABLE_WORDS)
    addLooks(doc, tables, sheetId, sorted.slice(i, i + TABLE_WORDS))
  let since = 0
  for (const [name, { runs }] of byAge(tables).reverse()) {
    if (since > MOST_BYTES) tables.delete(name)
    since += runs.length + TABLE_BYTES
  }
}

function addLooks(
  doc: Y.Doc,
  tables: Y.Map<Table>,
  sheetId: string,
  looks: readonly (readonly [number, Birth])[],
): void {
  const own = [...tables].filter(([name, table]) => isOwn(doc, name) && table.sheetId === sheetId)
  const [name, latest] = own.sort(([, a], [, b]) => a.told - b.told).at(-1) ?? []
  const open = latest && latest.runs.length < OPEN_BYTES && latest.told < looks[0][0] ? latest : null
  const first = open?.first ?? looks[0][0]
  const runs = open ? runsOf(readTable(doc.clientID, first, open.runs)) : []
  let next = open ? open.told + 1 : first
  for (const [at, { client, clock }] of looks) {
    // What else was written between them is what it is.
    if (at > next) addRun(runs, doc.clientID, next, at - next)
    addRun(runs, client, clock)
    next = at + 1
  }
  const table = { sheetId, told: next - 1, first, runs: encodeRuns(runs), time: Date.now() }
  tables.set(open ? name! : freeName(doc, tables), table)
}

interface Known {
  told: number
  runs: ReturnType<typeof readTable>
}

/** By their writers, in the order of what these wrote. */
type Tables = Map<number, Known[]>

function readTables(map: Y.Map<Table>, sheetId: string): Tables {
  const tables: Tables = new Map()
  for (const [name, table] of map) {
    if (table.sheetId !== sheetId) continue
    const client = Number(name.split(' ')[0])
    const known = tables.get(client) ?? []
    tables.set(client, known)
    known.push({ told: table.told, runs: readTable(client, table.first, table.runs) })
  }
  for (const known of tables.values()) known.sort((a, b) => a.runs.first - b.runs.first)
  return tables
}

function tableOf(tables: Tables, { client, clock }: Birth): Known | undefined {
  const known = tables.get(client)
  if (!known) return undefined
  let low = 0
  let high = known.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (known[middle].runs.end <= clock) low = middle + 1
    else high = middle
  }
  return known[low]?.runs.first <= clock ? known[low] : undefined
}

function formerIn(
  tables: Tables,
  write: Birth,
  hasHeard: (write: Birth) => boolean = () => false,
): Birth | null {
  const found = tableOf(tables, write)
  if (!found || hasHeard({ client: write.client, clock: found.told })) return null
  const { starts, clients, clocks } = found.runs
  const run = placeIn(starts, write.clock)
  return { client: clients[run], clock: clocks[run] + write.clock - starts[run] }
}

/** Tells what the returned cells of one sheet were before. */
export class Returned {
  readonly #tables: Tables
  readonly #looks: Tables

  constructor(doc: Y.Doc, sheetId: string) {
    this.#tables = readTables(tablesOf(doc), sheetId)
    this.#looks = readTables(looksOf(doc), sheetId)
  }

  /** The write that gave a cell its word, whoever has given it another look since, or has brought it back. */
  word(birth: Birth): Birth {
    let now = birth
    for (;;) {
      const was = this.before(now) ?? formerIn(this.#looks, now)
      if (!was || isSame(was, now)) return now
      now = was
    }
  }

  /** What a word was before it got another look; null for all other writes. */
  look(write: Birth): Birth | null {
    const was = formerIn(this.#looks, write)
    return was && !isSame(was, write) ? was : null
  }

  /** What a cell is to a side that has heard of some writes. */
  known(birth: Birth, hasHeard: (write: Birth) => boolean): Birth {
    let now = birth
    for (let was = this.before(now, hasHeard); was; was = this.before(now, hasHeard)) now = was
    return now
  }

  /** What a cell was when it was last brought back; null where that was never, or is known to this side. */
  before(birth: Birth, hasHeard: (write: Birth) => boolean = () => false): Birth | null {
    return formerIn(this.#tables, birth, hasHeard)
  }

  /** Whoever has heard of this write knows that a word was gone from where it has been brought back to. */
  endBefore(write: Birth): Birth {
    return { client: write.client, clock: tableOf(this.#tables, write)?.told ?? write.clock }
  }

  /** Whether a step was taken back with it. What was only put together with a look was never away. */
  isUndone(write: Birth): boolean {
    const found = tableOf(this.#tables, write)
    return !!found && found.told < write.clock
  }
}

const isSame = (one: Birth, other: Birth) => one.client === other.client && one.clock === other.clock

/** Tells which word a write has left in its cell, whoever has coloured that, brought it back, or cut and pasted it before. */
export function wordFinder(doc: Y.Doc, sheetId: string): (write: Birth) => Birth {
  const [returned, former] = [new Returned(doc, sheetId), beforeCuts(doc, sheetId)]
  return write => {
    let now = write
    for (;;) {
      const was = former(returned.word(now))
      if (isSame(was, now)) return now
      now = was
    }
  }
}

export function wordNames(doc: Y.Doc, sheetId: string): (write: Birth) => string {
  const wordOf = wordFinder(doc, sheetId)
  return write => nameOf(wordOf(write))
}

/**
 * Cells that this device had emptied, and that others have changed and changed back without having heard of that, or have written
 * anew, since an entry of theirs had covered them.
 */
export function emptiedHere(sheet: Sheet, arrival: Arrival): CellKey[] {
  const { change } = arrival
  const { doc } = change
  const gone = deletedHere(doc)
  if (!gone && ![...tablesOf(doc)._map.values()].some(({ id }) => arrival.isNew(id))) return []
  const returned = new Returned(doc, sheet.id)
  const births = new Births(doc, sheet.id, change)
  const bornAt = (write: Birth): Birth => {
    const { client, clock, isBack } = births.find(write)
    return { client, clock, isBack }
  }
  let lastWrite: ReturnType<Births['lastWrites']> | undefined
  return changedIn(change, sheet.cells).filter(k => {
    const last = sheet.cells._map.get(k)
    const newest = arrival.newest(last)
    if (!newest || newest.deleted || arrival.before(last)) return false
    let here: Y.Item | null = newest
    while (here && arrival.isNew(here.id)) here = here.left
    if (!here) return false
    const birth = bornAt(newest.lastId)
    if (!isSame(birth, newest.lastId)) return !birth.isBack && !!gone?.(birth)
    const was = returned.known(birth, write => !arrival.isNew(write))
    if (was === birth || !isSame(was, bornAt(here.lastId))) return false
    lastWrite ??= births.lastWrites(() => true)
    const place = lastWrite(was)
    return !!place && isSame(place, here.lastId)
  })
}
