// Births: which write first put a cell's content there, however often the cell was moved since. Two devices that moved
// the same cells while they were apart tell by it what is still the same cell, what is new and what was emptied.
//
// A cell that never moved was born with its own entry. For moved ones a table goes with the step that moved them.

import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import * as Y from 'yjs'

/** How many cells one table holds: together they could be too large for one value. */
const TABLE_CELLS = 200_000

/** Runs of entries that follow each other, as their births do. */
interface Table {
  client: number
  first: number
  end: number
  starts: number[]
  clients: number[]
  clocks: number[]
}

/** Added to the client of a cell that an undo brought back. Clients are numbers of 32 bits. */
const BACK = 2 ** 32

const tablesOf = (doc: Y.Doc) => doc.getMap<Uint8Array>('births')

const read = new WeakMap<Uint8Array, Table>()

export function readTable(client: number, first: number, bytes: Uint8Array): Table {
  const known = read.get(bytes)
  if (known) return known
  const table: Table = { client, first, end: first, starts: [], clients: [], clocks: [] }
  const decoder = decoding.createDecoder(bytes)
  const names = Array.from({ length: decoding.readVarUint(decoder) }, () => decoding.readVarUint(decoder))
  while (decoding.hasContent(decoder)) {
    table.starts.push(table.end)
    table.clients.push(names[decoding.readVarUint(decoder)])
    table.clocks.push(decoding.readVarUint(decoder))
    table.end += decoding.readVarUint(decoder)
  }
  read.set(bytes, table)
  return table
}

export const encodeRuns = (runs: readonly Run[]): Uint8Array =>
  encoding.encode(encoder => {
    const clients = [...new Set(runs.map(({ client }) => client))]
    encoding.writeVarUint(encoder, clients.length)
    for (const client of clients) encoding.writeVarUint(encoder, client)
    const places = new Map(clients.map((client, i) => [client, i]))
    for (const { client, clock, length } of runs) {
      encoding.writeVarUint(encoder, places.get(client)!)
      encoding.writeVarUint(encoder, clock)
      encoding.writeVarUint(encoder, length)
    }
  })

/** The last place in an ascending list whose value is not above `n`. */
export function placeIn(list: readonly number[], n: number): number {
  let low = 0
  let high = list.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (list[middle] <= n) low = middle + 1
    else high = middle
  }
  return low - 1
}

/** The write with which a cell's content began. */
export interface Birth {
  client: number
  clock: number
  /** It was brought back by an undo, after others had dropped it. */
  isBack?: boolean
  /** Its own, where a merge calls it by one that both sides know (`returned.ts`). */
  own?: Birth
}

export const nameOf = ({ client, clock }: Birth): string => `${client} ${clock}`

/** Births that follow each other. */
export interface Run {
  client: number
  clock: number
  length: number
}

export const runsOf = ({ starts, end, clients, clocks }: Table): Run[] =>
  starts.map((start, i) => ({ client: clients[i], clock: clocks[i], length: (starts[i + 1] ?? end) - start }))

/** The runs of a table that began with one client, in the order of their births. */
interface Runs {
  order: number[]
  clocks: number[]
}

const NO_RUNS: Runs = { order: [], clocks: [] }

function runsByBirth({ clients, clocks }: Table): Map<number, Runs> {
  const runs = new Map<number, Runs>()
  clients.forEach((born, i) => {
    const own = runs.get(born % BACK) ?? { order: [], clocks: [] }
    own.order.push(i)
    runs.set(born % BACK, own)
  })
  for (const own of runs.values()) {
    own.order.sort((a, b) => clocks[a] - clocks[b])
    own.clocks = own.order.map(i => clocks[i])
  }
  return runs
}

/** Tells where the cells of one sheet were born. */
export class Births implements Birth {
  /** What the last `find` found. */
  client = 0
  clock = 0
  isBack = false
  private readonly tables = new Map<number, Table[]>()
  private last: Table | undefined
  private run = 0

  /** Given a change under way, it knows the tables too that the change has removed. */
  constructor(doc: Y.Doc, sheetId: string, change?: Y.Transaction) {
    for (const [name, item] of tablesOf(doc)._map) {
      if (!name.startsWith(`${sheetId} `)) continue
      const isThere = !item.deleted || (change && Y.isDeleted(change.deleteSet, item.id))
      if (!isThere || !(item.content instanceof Y.ContentBinary)) continue
      const [client, first] = name.split(' ').slice(-2).map(Number)
      this.add(readTable(client, first, item.content.content))
    }
  }

  private add(table: Table): void {
    const tables = this.tables.get(table.client) ?? []
    tables.splice(
      placeIn(
        tables.map(({ first }) => first),
        table.first,
      ) + 1,
      0,
      table,
    )
    this.tables.set(table.client, tables)
  }

  /**
   * Tells which write last held a cell, of those that one side had heard of: its birth, or what moved it since. Null where
   * several have moved it, and the log of that side does not tell in which order.
   */
  lastWrites(
    isHere: (write: Birth) => boolean,
    moves: readonly Moving[] = [],
  ): (birth: Birth) => Birth | null {
    const timeOf = ({ client, clock }: Birth) =>
      moves.findLastIndex(move =>
        [move, ...(move.earlier ?? [])].some(({ by, from }) => by === client && from <= clock),
      )
    const heard = [...this.tables.values()]
      .flat()
      .filter(({ client, first }) => isHere({ client, clock: first }))
      .map(table => ({ table, runs: runsByBirth(table) }))
    return birth => {
      let last: Birth | null = null
      for (const { table, runs } of heard) {
        const { order, clocks } = runs.get(birth.client) ?? NO_RUNS
        const run = order[placeIn(clocks, birth.clock)]
        if (run === undefined) continue
        const clock = table.starts[run] + birth.clock - table.clocks[run]
        if (clock >= (table.starts[run + 1] ?? table.end)) continue
        const next: Birth = { client: table.client, clock }
        const later: number = last && last.client !== next.client ? timeOf(next) - timeOf(last) : 0
        if (!later && last && last.client !== next.client) return null
        if (!last || later > 0 || (!later && last.clock < clock)) last = next
      }
      return last ?? birth
    }
  }

  /** Whether a cell began with this write, which has not merely moved it. */
  isBorn(write: Birth): boolean {
    const { client, clock } = this.find(write)
    return client === write.client && clock === write.clock
  }

  /** Whether a move has put a cell there: one from elsewhere, or one that was deleted. */
  isPut(write: Birth): boolean {
    return this.find(write).isBack || !this.isBorn(write)
  }

  find({ client, clock }: Birth): this {
    this.client = client
    this.clock = clock
    this.isBack = false
    let table = this.last
    if (!table || table.client !== client || clock < table.first || clock >= table.end) {
      const tables = this.tables.get(client)
      table = tables?.findLast(({ first }) => first <= clock)
      if (!table || clock >= table.end) return this
      this.last = table
      this.run = 0
    }
    const { starts } = table
    // Cells of one row mostly stand together.
    const isNear = starts[this.run] <= clock && !(starts[this.run + 1] <= clock)
    if (!isNear) this.run = placeIn(starts, clock)
    const born = table.clients[this.run]
    this.isBack = born >= BACK
    this.client = born % BACK
    this.clock = table.clocks[this.run] + clock - starts[this.run]
    return this
  }
}

/** In place of a client: the new entry itself, by its place among them. */
const ITSELF = -1

/** Gathers the births of cells in the order in which their new entries are written. */
export class BirthList {
  private readonly runs: Run[] = []
  length = 0

  /** A cell that an undo brings back. */
  addBack(): void {
    this.put(ITSELF, this.length)
  }

  add(birth: Birth): void {
    const { client, clock, isBack } = birth.own ?? birth
    this.put(isBack ? client + BACK : client, clock)
  }

  private put(client: number, clock: number): void {
    const last = this.runs.at(-1)
    this.length++
    const follows = last && last.client === client && last.clock + last.length === clock
    if (follows && this.length % TABLE_CELLS !== 1) last.length++
    else this.runs.push({ client, clock, length: 1 })
  }

  /** `first` is the clock of the first new entry. */
  write(doc: Y.Doc, sheetId: string, first: number): void {
    const tables = tablesOf(doc)
    for (let i = 0, clock = first; i < this.runs.length; ) {
      const runs: Run[] = []
      const start = clock
      for (; i < this.runs.length && clock - start < TABLE_CELLS; i++) {
        const run = this.runs[i]
        const isItself = run.client === ITSELF
        runs.push(isItself ? { ...run, client: doc.clientID + BACK, clock: first + run.clock } : run)
        clock += run.length
      }
      tables.set(`${sheetId} ${doc.clientID} ${start}`, encodeRuns(runs))
    }
  }
}

/** How many pastes of each window are remembered as cuts. */
const MOST_CUTS = 50

const cutsOf = (sheetId: string) => `cut ${sheetId}`

/** In place of a sheet's id, for cells that went from it to another one. */
export const leaving = (sheetId: string) => `${sheetId}>`

/** Cells that were cut and pasted are new ones. Whoever wrote in them without having heard of it finds them by what they were. */
export function writeCut(doc: Y.Doc, sheetId: string, list: BirthList, first: number): void {
  const tables = tablesOf(doc)
  const own = [...tables.keys()].filter(name => name.startsWith(`${cutsOf(sheetId)} ${doc.clientID} `))
  const clockOf = (name: string) => Number(name.split(' ').at(-1))
  own.sort((a, b) => clockOf(b) - clockOf(a))
  for (const name of own.slice(MOST_CUTS - 1)) tables.delete(name)
  list.write(doc, cutsOf(sheetId), first)
}

/**
 * Tells what the cells of a sheet were before they were cut, however often; the same for all others. To a side that has heard of
 * some of the cuts, a cell is what the last of these made of it.
 */
export function beforeCuts(
  doc: Y.Doc,
  sheetId: string,
  hasHeard: (write: Birth) => boolean = () => false,
): (birth: Birth) => Birth {
  const cuts = new Births(doc, cutsOf(sheetId))
  return birth => {
    let now = birth
    for (;;) {
      if (hasHeard(now)) return now
      const { client, clock } = cuts.find(now)
      if (client === now.client && clock === now.clock) return now
      now = { client, clock }
    }
  }
}

/** What a cell was, and as what it was pasted. */
export interface Pasted {
  was: Birth
  now: Birth
}

/** Tells all that a cell of a sheet was before it was cut, on whatever sheets that was, the latest first. */
export function cutTrail(doc: Y.Doc, sheetId: string): (write: Birth) => Pasted[] {
  const [births, cuts] = [new Births(doc, sheetId), new Births(doc, 'cut')]
  const plain = ({ client, clock }: Birth): Birth => ({ client, clock })
  return write => {
    const trail: Pasted[] = []
    for (let now = plain(births.find(write)); ; now = trail.at(-1)!.was) {
      const was = plain(cuts.find(now))
      if (was.client === now.client && was.clock === now.clock) return trail
      trail.push({ was, now })
    }
  }
}

/** How many cuts of cells of a sheet one side has yet to hear of. */
export const cutsSince = (doc: Y.Doc, sheetId: string, isNew: (write: Birth) => boolean): number =>
  [...tablesOf(doc)._map].filter(
    ([name, item]) => name.startsWith(`${cutsOf(sheetId)} `) && !item.deleted && isNew(item.id),
  ).length

/** For cells that are no more. */
export function forgetBirths(doc: Y.Doc, sheetId: string): void {
  const tables = tablesOf(doc)
  for (const name of [...tables.keys()]) if (name.startsWith(`${sheetId} `)) tables.delete(name)
}

/** Entries by their birth. */
export class BirthSet {
  private readonly clocks = new Map<number, Set<number>>()
  size = 0

  add({ client, clock }: Birth): void {
    const clocks = this.clocks.get(client) ?? new Set()
    this.clocks.set(client, clocks)
    this.size += clocks.has(clock) ? 0 : 1
    clocks.add(clock)
  }

  has = ({ client, clock }: Birth): boolean => this.clocks.get(client)?.has(clock) ?? false

  delete({ client, clock }: Birth): void {
    if (this.clocks.get(client)?.delete(clock)) this.size--
  }

  *values(): Generator<Birth> {
    for (const [client, clocks] of this.clocks) for (const clock of clocks) yield { client, clock }
  }
}

/** From which write on a device knew a logged move, with those for which it stands. */
interface Moving {
  by: number
  from: number
  earlier?: readonly Moving[]
}

const fallen = new WeakMap<Y.Transaction, Birth[]>()

/** For a map which is about to go. */
export function noteFallen(doc: Y.Doc, found: Birth[]): void {
  if (found.length) fallen.set(doc._transaction!, found)
}

export const fallenIn = (doc: Y.Doc): Birth[] | undefined => fallen.get(doc._transaction!)
