// Aligned cuts: a cell that was cut and pasted is still the one that it was. Where nothing else was moved, it gets one place in both
// copies of a sheet before these are merged. So the merge knows of no cuts: what the other side has made of the cell stands there.

import type * as Y from 'yjs'
import type { CellKey } from '../records'
import { isFilled } from '../regions'
import type { Sheet } from '../workbook'
import { type Birth, Births, nameOf } from './births'
import { settleCell } from './contested'
import type { Cell, Copy } from './copies'
import { entryOf, writeBefore } from './lineage'
import { replacedBy } from './replaced'
import { Returned, wordNames } from './returned'

/** A cell that is not the same in both copies. */
interface Changed {
  k: CellKey
  cell: Cell
  /** The last write of it that both sides know, unless an undo has brought it back of whose end they know. */
  shared: Birth | null
  /** The first one after that, if it has changed more than the place. */
  since: Birth | null
  /** Whether it was cut since then, or such a cut taken back. */
  isMoved: boolean
}

/** By their words. */
type Side = ReadonlyMap<string, Changed>

/** A word that gives way to what was pasted in its place. */
interface Covered {
  k: CellKey
  cell: Cell
  isOwn: boolean
  /** An undo has brought it back, or what stands there. */
  isBack: boolean
}

const ownName = (cell: Cell): Birth => cell.own ?? cell

function rename(cell: Cell, { client, clock, isBack }: Birth): void {
  cell.own ??= { client: cell.client, clock: cell.clock, isBack: cell.isBack }
  Object.assign(cell, { client, clock, isBack })
}

class Alignment {
  readonly covered: Covered[] = []
  /** Cells that have a look from the other side. */
  readonly joined = new Set<Cell>()
  /** Cells that stand where the other side has pasted them, with their births there. */
  readonly pasted: [Cell, Birth][] = []
  readonly #doc: Y.Doc
  readonly #births: Births
  readonly #cuts: Births
  readonly #returned: Returned
  readonly #wordOf: (write: Birth) => string

  constructor(
    { id, cells }: Sheet,
    private readonly own: Copy,
    private readonly server: Copy,
  ) {
    this.#doc = cells.doc!
    this.#births = new Births(this.#doc, id)
    this.#cuts = new Births(this.#doc, 'cut')
    this.#returned = new Returned(this.#doc, id)
    this.#wordOf = wordNames(this.#doc, id)
    const [here, there] = [this.#changedIn(own, server), this.#changedIn(server, own)]
    this.#align(here, there, this.#pairsOf(here, there))
  }

  #isShared = (write: Birth) => this.own.hasHeard(write) && this.server.hasHeard(write)

  /** What it was before it was cut, or what stood there before it. */
  #before(birth: Birth): { was: Birth | null; isMoved: boolean } {
    const { client, clock } = this.#cuts.find(birth)
    if (client !== birth.client || clock !== birth.clock) return { was: { client, clock }, isMoved: true }
    const below = writeBefore(entryOf(this.#doc, birth), birth)
    const born = below && this.#births.find(below)
    return { was: born && { client: born.client, clock: born.clock }, isMoved: false }
  }

  #changedIn(copy: Copy, other: Copy): Side {
    const changed = new Map<string, Changed>()
    for (const [k, cell] of copy.cells()) {
      const same = other.cells().get(k)
      if (same && nameOf(same.id) === nameOf(cell.id)) continue
      let shared: Birth | null = ownName(cell)
      let since: Birth | null = null
      let isMoved = false
      while (shared && !this.#isShared(shared)) {
        const back = this.#returned.before(shared, other.hasHeard)
        const look: Birth | null = back ? null : this.#returned.look(shared)
        if (look) since = shared
        if (back ?? look) shared = back ?? look
        else if (this.#returned.before(shared)) {
          isMoved = true
          shared = null
        } else {
          const earlier = this.#before(shared)
          isMoved ||= earlier.isMoved
          if (!earlier.isMoved) since = shared
          shared = earlier.was
        }
      }
      changed.set(this.#wordOf(ownName(cell)), { k, cell, shared, since, isMoved })
    }
    return changed
  }

  /** The same cell on the other side: it has the same word there, or one that was written over on this side. */
  #sameIn({ cell }: Changed, side: Side, other: Side): Changed | undefined {
    let at: Birth | null = ownName(cell)
    for (let word = this.#wordOf(at); ; word = this.#wordOf(at)) {
      if (other.has(word)) return other.get(word)
      at = this.#before(at).was
      if (!at || side.has(this.#wordOf(at))) return undefined
    }
  }

  /** What this device has, and the server, of the same cells. */
  #pairsOf(here: Side, there: Side): Map<Changed, Changed> {
    const pairs = new Map<Changed, Changed>()
    for (const mine of here.values()) {
      const theirs = this.#sameIn(mine, here, there)
      if (theirs) pairs.set(mine, theirs)
    }
    const paired = new Set(pairs.values())
    for (const theirs of there.values()) {
      const mine = paired.has(theirs) ? undefined : this.#sameIn(theirs, there, here)
      if (mine && !pairs.has(mine)) pairs.set(mine, theirs)
    }
    return pairs
  }

  #align(here: Side, there: Side, pairs: ReadonlyMap<Changed, Changed>): void {
    const { own, server } = this
    const paired = new Set(pairs.values())
    const alone = [
      ...[...here.values()].filter(mine => !pairs.has(mine)).map(mine => [mine, server] as const),
      ...[...there.values()].filter(theirs => !paired.has(theirs)).map(theirs => [theirs, own] as const),
    ]
    for (const [changed, other] of alone) this.#nameEmptied(changed, other)
    // Of two that were pasted into one cell, the later one goes back.
    const taken = new Set([...there.values()].flatMap(({ k, isMoved }) => (isMoved ? k : [])))
    const toServers = new Map<CellKey, [Changed, Changed]>()
    const toOwn = new Map<CellKey, [Changed, Changed]>()
    for (const [mine, theirs] of pairs) {
      this.#join(mine, theirs)
      if (mine.k === theirs.k) continue
      if (theirs.isMoved || taken.has(mine.k)) toServers.set(theirs.k, [mine, theirs])
      else toOwn.set(mine.k, [theirs, mine])
    }
    this.#move(own, server, here, toServers)
    this.#move(server, own, there, toOwn)
    for (const [{ k, isMoved }, other] of alone)
      if (isMoved) this.#cover(other, k, other === own ? here : there)
  }

  /** What was emptied where it had stood goes from its new place too. */
  #nameEmptied(changed: Changed, other: Copy): void {
    const { shared } = changed
    const last = shared && this.#births.lastWrites(this.#isShared, this.own.moves)(shared)
    const home = shared && entryOf(this.#doc, last ?? shared)?.parentSub
    if (home && !other.cells().has(home)) this.#nameAsKnown(changed)
  }

  /** Whether it still has the word that both sides knew. */
  #isAsKnown({ cell, shared }: Changed): boolean {
    return !!shared && this.#wordOf(ownName(cell)) === this.#wordOf(shared)
  }

  /** It bears the name by which the other side has dropped it. */
  #nameAsKnown(changed: Changed): void {
    if (this.#isAsKnown(changed)) rename(changed.cell, changed.shared!)
  }

  /** Both sides call a word by one name. One that was written over on either side has gone, but for its new look. */
  #join(mine: Changed, theirs: Changed): void {
    const [own, other] = [mine.cell, theirs.cell]
    if (this.#wordOf(ownName(own)) !== this.#wordOf(ownName(other))) {
      const { since } = mine
      const before = since && replacedBy(this.#doc, since, null, () => true)?.before
      if (before && own.record && other.record && theirs.since) {
        const { both } = settleCell(before, own.record, other.record)
        const isMine = this.#isAsKnown(theirs)
        const cell = isMine ? own : other
        cell.record = both
        this.joined.add(cell)
      }
      for (const each of [mine, theirs]) this.#nameAsKnown(each)
    } else if (!own.twin && nameOf(own) !== nameOf(other)) {
      rename(other, own)
      other.twin = own
      own.twin = other
    }
  }

  /** What was typed there, or brought back, gives way. */
  #cover(copy: Copy, k: CellKey, side: Side): void {
    const cell = copy.cells().get(k)
    const typed = cell && side.get(this.#wordOf(ownName(cell)))
    if (!typed || !cell.record || !isFilled(cell.record)) return
    const isBack = !!this.#returned.before(ownName(cell))
    if (!isBack && (!typed.shared || typed.isMoved)) return
    this.covered.push({ k, cell, isOwn: copy === this.own, isBack })
    copy.cells().delete(k)
  }

  /** In one copy, cells go where the other side has them. */
  #move(copy: Copy, other: Copy, side: Side, going: ReadonlyMap<CellKey, [Changed, Changed]>): void {
    const cells = copy.cells()
    for (const [{ k }] of going.values()) cells.delete(k)
    for (const [to, [changed, twin]] of going) {
      const { cell } = changed
      this.#cover(copy, to, side)
      const typed = cells.get(to)
      const name = ownName(twin.cell)
      const isOne = this.#wordOf(name) === this.#wordOf(ownName(cell))
      if (!typed?.record || !isFilled(typed.record) || this.#isShared(typed.id)) {
        if (isOne) this.pasted.push([cell, name])
        cells.set(to, cell)
        continue
      }
      // It was to go back, and something else stands there by now.
      if (!twin.isMoved) {
        this.covered.push({ k: to, cell, isOwn: copy === this.own, isBack: true })
        continue
      }
      // Somebody has written in the free cell: there are two words for it now.
      const isNewer = !isOne && !this.#isAsKnown(changed)
      rename(isNewer ? cell : twin.cell, name)
      if (isNewer) other.cells().set(to, cell)
    }
  }
}

/** To be called before anything else is read out of both copies. */
export const alignCuts = (
  sheet: Sheet,
  own: Copy,
  server: Copy,
): Pick<Alignment, 'covered' | 'joined' | 'pasted'> => new Alignment(sheet, own, server)

/** On which sheets that was done when a device has joined: what it wrote in cells that others have cut stands in these. */
export const alignedIn = new WeakMap<Y.Transaction, Set<Sheet>>()
