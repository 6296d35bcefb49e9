// Aligned cuts: a cell that was cut and pasted is still the one that it was, whatever others have done to it meanwhile. Of two copies
// of a sheet, the one has it where it was cut to, and it leaves the other one with all that was done to it there. So the merge takes
// it for a new cell, and has only rows and columns to put into one order.

import type * as Y from 'yjs'
import { key, unkey } from '../address'
import type { CellKey } from '../records'
import { isFilled } from '../regions'
import type { Sheet } from '../workbook'
import { type Birth, BirthSet, Births, nameOf } from './births'
import { settleCell, withLook } from './contested'
import type { Cell, Copy } from './copies'
import { entryOf, writeBefore } from './lineage'
import { followAll, isOfRows, type Move, traceAll } from './moves'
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
type ByWord = ReadonlyMap<string, Changed>

/** A copy of the sheet, and what was moved in it since both were one; null where that is not known. */
export interface Side {
  copy: Copy
  moves: readonly Move[] | null
}

interface Changes extends Side {
  changed: ByWord
  /** Those of which the other copy has nothing. */
  alone: ByWord
  /** Where it has pasted something. */
  pasted: ReadonlySet<CellKey>
}

/** A word that gives way to what was pasted in its place. */
interface Covered {
  k: CellKey
  cell: Cell
  isOwn: boolean
  /** An undo has brought it back, or what stands there. */
  isBack: boolean
  /** The cells around it, where its record is no more. */
  stood?: ReadonlyMap<CellKey, Cell>
}

/** A cell that the other side has cut: where it had its place in the copy that stands, and where it stands in the other one. */
export interface CutCell {
  here: CellKey
  there: CellKey
  cell: Cell
}

const ownName = ({ own, client, clock, isBack }: Cell): Birth => own ?? { client, clock, isBack }

function rename(cell: Cell, { client, clock, isBack }: Birth): void {
  cell.own ??= { client: cell.client, clock: cell.clock, isBack: cell.isBack }
  Object.assign(cell, { client, clock, isBack })
}

/**
 * Where a place of one copy is in the other one. Null where its row or column has come in since, and undefined where the other side
 * has deleted that.
 */
function placeIn(k: CellKey, from: Side, to: Side): CellKey | null | undefined {
  const base = from.moves && to.moves ? traceAll(from.moves, k) : null
  return base === null ? null : (followAll(to.moves!, base) ?? undefined)
}

export class Alignment {
  readonly covered: Covered[] = []
  /** Cells that have a look from the other side, or another name. */
  readonly joined = new Set<Cell>()
  /** Cells that stay where they stand, though the other side has pasted them elsewhere, with their births there. */
  readonly pasted: [Cell, Birth][] = []
  readonly cut: CutCell[] = []
  /** Where the side of the copy that stands has pasted something. */
  readonly pastedHere: ReadonlySet<CellKey>
  /** Of the other copy, cells whose place is in the one that stands. */
  readonly homes = new Map<Cell, CellKey>()
  /** The same for those that were only cut into another column: there their records stand. */
  readonly besides = new Map<Cell, CellKey>()
  /** Cut cells in which something was written in the copy that stands, by their places there. */
  readonly written = new Map<Cell, CellKey>()
  readonly #doc: Y.Doc
  readonly #births: Births
  readonly #cuts: Births
  readonly #returned: Returned
  /** Which write last held a cell, of those that both sides know. */
  readonly #lastWrite: (birth: Birth) => Birth | null
  readonly #wordOf: (write: Birth) => string

  /** To be made before anything else is read out of both copies. */
  constructor(
    { id, cells }: Sheet,
    private readonly own: Side,
    private readonly server: Side,
    private readonly isOwnStanding: boolean,
  ) {
    this.#doc = cells.doc!
    this.#births = new Births(this.#doc, id)
    this.#cuts = new Births(this.#doc, 'cut')
    this.#returned = new Returned(this.#doc, id)
    this.#wordOf = wordNames(this.#doc, id)
    this.#lastWrite = this.#births.lastWrites(this.#isShared, own.copy.moves)
    const put = [own, server].map(side => this.#putElsewhere(side))
    const [here, there] = [
      this.#changedIn(own.copy, server.copy, put),
      this.#changedIn(server.copy, own.copy, put.toReversed()),
    ]
    const pairs = this.#pairsOf(here, there)
    const paired = new Set([...pairs].flat())
    const changesOf = (side: Side, changed: ByWord): Changes => ({
      ...side,
      changed,
      alone: new Map([...changed].filter(([, each]) => !paired.has(each))),
      pasted: new Set([...changed.values()].flatMap(({ k, isMoved }) => (isMoved ? k : []))),
    })
    const sides = [changesOf(own, here), changesOf(server, there)]
    const [standing, other] = isOwnStanding ? sides : sides.toReversed()
    this.pastedHere = standing.pasted
    this.#nameEmptied(standing, other)
    this.#coverPasted(standing, other)
    this.#coverPasted(other, standing)
    this.#leaveGone(standing, other)
    this.#leaveGone(other, standing)
    for (const [mine, theirs] of pairs)
      if (mine.isMoved || theirs.isMoved) this.#place(mine, theirs, standing, other)
  }

  #isShared = (write: Birth) => this.own.copy.hasHeard(write) && this.server.copy.hasHeard(write)

  /** What it was before it was cut, or what stood there before it. */
  #before(birth: Birth): { was: Birth | null; isMoved: boolean } {
    const { client, clock } = this.#cuts.find(birth)
    if (client !== birth.client || clock !== birth.clock) return { was: { client, clock }, isMoved: true }
    const below = writeBefore(entryOf(this.#doc, birth), birth)
    const born = below && this.#births.find(below)
    return { was: born && { client: born.client, clock: born.clock }, isMoved: false }
  }

  /** Cells that a merge has put where they were cut to, with what others had typed in them: these words bear no name of a paste. */
  #putElsewhere({ copy, moves }: Side): BirthSet {
    const found = new BirthSet()
    for (const [k, cell] of moves ? copy.cells() : []) {
      const name = ownName(cell)
      if (this.#isShared(cell.id) || !this.#isShared(name)) continue
      const home = entryOf(this.#doc, this.#lastWrite(name) ?? name)?.parentSub
      const at = home && followAll(moves!, home)
      if (at && at !== k) found.add(name)
    }
    return found
  }

  #changedIn(copy: Copy, other: Copy, [put, putThere]: readonly BirthSet[]): ByWord {
    const changed = new Map<string, Changed>()
    const there = new BirthSet()
    for (const cell of other.cells().values()) there.add(ownName(cell))
    for (const [k, cell] of copy.cells()) {
      const isPut = put.has(ownName(cell))
      if (there.has(ownName(cell)) && !isPut && !putThere.has(ownName(cell))) continue
      let shared: Birth | null = ownName(cell)
      let since: Birth | null = null
      let isMoved = isPut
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
  #sameIn({ cell }: Changed, side: ByWord, other: ByWord): Changed | undefined {
    let at: Birth | null = ownName(cell)
    for (let word = this.#wordOf(at); ; word = this.#wordOf(at)) {
      if (other.has(word)) return other.get(word)
      at = this.#returned.before(at) ?? this.#before(at).was
      if (!at || side.has(this.#wordOf(at))) return undefined
    }
  }

  /** What this device has, and the server, of the same cells. */
  #pairsOf(here: ByWord, there: ByWord): Map<Changed, Changed> {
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

  /**
   * What one side has cut, and the other has emptied where it had stood, bears the name by which that one has dropped it. A record
   * that comes in with something new keeps it.
   */
  #nameEmptied(standing: Changes, other: Changes): void {
    const emptiedBy = ({ copy, moves }: Side, { alone }: Changes) =>
      [...alone.values()].filter(({ shared, isMoved }) => {
        const home = isMoved && shared && entryOf(this.#doc, this.#lastWrite(shared) ?? shared)?.parentSub
        const at = home && moves ? followAll(moves, home) : null
        return !!home && !(at && copy.cells().has(at))
      })
    for (const each of emptiedBy(other, standing)) this.#nameAsKnown(each)
    const emptied = emptiedBy(standing, other)
    if (!emptied.length) return
    const rowOf = (k: CellKey) => unkey(k)[0]
    const changed = new Map([...other.changed.values()].map(each => [each.cell, each]))
    const [written, left] = [new Set<number>(), new Set<number>()]
    for (const [k, cell] of other.copy.cells()) {
      // A formula goes along with cells that it names.
      const isAlong = !!cell.record?.f && !!cell.item.origin
      if (!changed.has(cell)) left.add(rowOf(k))
      else if (!changed.get(cell)!.isMoved && !isAlong && !this.#isShared(ownName(cell)))
        written.add(rowOf(k))
    }
    for (const each of emptied)
      if (left.has(rowOf(each.k)) || !written.has(rowOf(each.k))) this.#nameAsKnown(each)
  }

  /** Whether it still has the word that both sides knew. */
  #isAsKnown({ cell, shared }: Changed): boolean {
    return !!shared && this.#wordOf(ownName(cell)) === this.#wordOf(shared)
  }

  /** It bears the name by which the other side has dropped it. */
  #nameAsKnown(changed: Changed): void {
    if (this.#isAsKnown(changed)) rename(changed.cell, changed.shared!)
  }

  /** Where one side has pasted something, what the other one has typed over the same cell gives way. */
  #coverPasted(side: Changes, by: Changes): void {
    for (const k of by.pasted) {
      const at = placeIn(k, by, side)
      if (at) this.#cover(side, at, by)
    }
  }

  /** What was typed there, or brought back, gives way; in a free cell only where that `isMet`. */
  #cover({ copy, alone }: Changes, k: CellKey, by: Changes, isMet = false): void {
    const cell = copy.cells().get(k)
    const typed = cell && alone.get(this.#wordOf(ownName(cell)))
    if (!typed || !cell.record || !isFilled(cell.record)) return
    const name = ownName(cell)
    const { hasHeard, hasDropped } = by.copy
    // Whoever has pasted over it knew it.
    if (hasDropped(name)) return
    // To whoever knew the word, and has not heard that it was gone, it had stood there all the time.
    const was = this.#returned.before(name, hasHeard)
    const hasStood = !!was && hasHeard(this.#returned.word(was))
    const isBack = !!this.#returned.before(name) && !hasStood
    if (!isBack && !isMet && (!typed.shared || typed.isMoved)) return
    this.covered.push({ k, cell, isOwn: copy === this.own.copy, isBack })
    copy.cells().delete(k)
  }

  /** The words that one side has cut, brought back or pasted something over, whatever has become of them since. */
  #takenBy({ copy }: Side): Set<string> {
    const taken = new Set<string>()
    for (const last of (copy.map.content as Y.ContentType).type._map.values()) {
      let isCovered = false
      for (let at: Y.Item | null = last; at; at = at.left) {
        const { client } = at.id
        for (let { clock } = at.lastId; clock >= at.id.clock && copy.hasHeard(at.id); clock--) {
          const { client: by, clock: since } = this.#births.find({ client, clock })
          const birth = { client: by, clock: since }
          const isPut =
            !this.#isShared(birth) && (this.#before(birth).isMoved || !!this.#returned.before(birth))
          if (isPut || isCovered) taken.add(this.#wordOf(birth))
          // What had met it by chance gave way together with what it was typed over.
          isCovered = isPut || (isCovered && copy.hasLost(birth))
        }
      }
    }
    return taken
  }

  /**
   * A record that one side has cut or pasted over, and of which nothing is left by now, is a deleted one: what the other side has
   * typed in it would stand alone in its former place.
   */
  #leaveGone(side: Changes, by: Changes): void {
    const { copy, alone, changed } = side
    const lastCut = this.#cuts.lastWrites(() => true)
    const typed = [...alone.values()].filter(each => {
      const { record } = each.cell
      const name = ownName(each.cell)
      const last = lastCut(name)
      const isNew = !this.#isAsKnown(each) || by.copy.hasLost(name)
      // Whoever has cut his word himself means it to stand there.
      return isNew && !each.isMoved && !!record && isFilled(record) && !!last && nameOf(last) === nameOf(name)
    })
    if (!typed.length) return
    const stood = new Map(copy.cells())
    const filledAt = (r: number, col: number): Cell | undefined => {
      const cell = stood.get(key(r, col))
      return cell?.record && isFilled(cell.record) ? cell : undefined
    }
    /** Whether the other side still has a cell of the same record, which ends where the rows around it are empty as well. */
    const isLeft = (k: CellKey) =>
      [-1, 1].some(step => {
        const [r, c] = unkey(k)
        for (let col = c + step; [r, r - 1, r + 1].some(row => filledAt(row, col)); col += step) {
          const cell = filledAt(r, col)
          if (cell && !alone.has(this.#wordOf(ownName(cell)))) return true
        }
        return false
      })
    const gone = typed.filter(({ k }) => !isLeft(k))
    const taken = gone.length ? this.#takenBy(by) : null
    const isThere = (word: string) => changed.has(word) || by.changed.has(word)
    for (const { k, cell } of gone) {
      const [, ...under] = [...copy.history(cell.id)].map(write => this.#wordOf(write))
      if (!under.some(word => taken!.has(word) && !isThere(word))) continue
      this.covered.push({ k, cell, isOwn: copy === this.own.copy, isBack: false, stood })
      copy.cells().delete(k)
    }
  }

  /** The same cell in both copies, of which one side at least has cut it. */
  #place(mine: Changed, theirs: Changed, standing: Changes, other: Changes): void {
    const [here, there] = this.isOwnStanding ? [mine, theirs] : [theirs, mine]
    const name = ownName(there.cell)
    const isOne = this.#wordOf(name) === this.#wordOf(ownName(here.cell))
    // What gave way there by chance was written over it as well.
    const isWritten = !isOne && (!this.#isAsKnown(here) || other.copy.hasLost(ownName(here.cell)))
    const to = placeIn(there.k, other, standing)
    // Of two that were pasted into one cell, one stays where it is.
    const isFree = to === null || (to !== undefined && to !== here.k && !standing.pasted.has(to))
    const goes = there.isMoved && !here.isMoved && isFree
    if (!goes) {
      const met = placeIn(here.k, standing, other)
      if (met && met !== there.k && !isOne && !this.#isAsKnown(there)) this.#cover(other, met, standing, true)
    }
    this.#join(mine, theirs)
    if (!goes) {
      this.homes.set(there.cell, here.k)
      // The others know it as what was pasted.
      if (!isOne || !this.isOwnStanding || here.isMoved || !there.isMoved) return
      this.pasted.push([here.cell, name])
      this.joined.add(here.cell)
      return
    }
    this.cut.push({ here: here.k, there: there.k, cell: there.cell })
    standing.copy.cells().delete(here.k)
    const { client, clock } = there.cell.id
    rename(there.cell, standing.copy.hasHeard(name) ? { client, clock } : name)
    if (isWritten) {
      there.cell.record = here.cell.record
      there.cell.own = ownName(here.cell)
      this.written.set(there.cell, here.k)
    }
    const base = standing.moves && traceAll(standing.moves, here.k)
    const beside = base && other.moves && followAll(other.moves.filter(isOfRows), base)
    if (beside && unkey(beside)[0] === unkey(there.k)[0]) this.besides.set(there.cell, here.k)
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
        cell.record = withLook(cell.record!, both)
        this.joined.add(cell)
      }
      for (const each of [mine, theirs]) this.#nameAsKnown(each)
    } else if (!own.twin && nameOf(own) !== nameOf(other)) {
      rename(other, own)
      other.twin = own
      own.twin = other
    }
  }
}
