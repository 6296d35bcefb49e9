// Tables on slides that several people change at once: each cell is known by its row and its column. So all devices see alike what
// a row lacks, what stands twice, and what belongs to a row or column that is gone.
import * as Y from 'yjs'
import { matches } from '../../../../common/matches'
import { type ColumnNames, columnNames, joinedOrder, keyOf } from '../../lib/columns'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { claim, type Dependent, rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { isCommon, writeCommon } from '../../lib/yjs'
import type { CellLine } from './cellPlace'
import { CELL_END } from './runs'
import { linesIn } from './tableGrid'

const ROW_END = '\n'
const ENDS = new RegExp(`[${ROW_END}${CELL_END}]`)
const isEnd = (letter: string) => ENDS.test(letter)
/** The origin of what makes rows even: no step of undo. */
const EVENING = 'evenRows'
/** The origin of what only tells of rows and columns. */
const NAMING = 'columns'

interface Letter {
  id: Y.ID
  length: 1
  /** Its place among the letters that stand. */
  at: number
}

/** Known by the letter that ends it. */
interface Cell {
  end: Y.ID
  letters: Letter[]
  /** Where they begin among the letters that stand. */
  start: number
  isGone: boolean
}

type Ended = Pick<Cell, 'end' | 'letters'>

interface Row {
  end: Y.ID
  /** Where that stands. */
  at: number
  cells: Cell[]
  isGone: boolean
}

const isFiller = ({ end, letters }: Cell) => letters.length === 1 && isCommon(end.client)

/** The names of its row and its column. */
type Place = readonly [row: string, column: string]

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)

/** `rest`: cells behind the last row, where others have deleted that. */
function readTable(text: Y.Text, isThere: (item: Y.Item) => boolean): { rows: Row[]; rest: Cell[] } {
  const rows: Row[] = []
  let cells: Cell[] = []
  let letters: Letter[] = []
  let [at, start] = [0, 0]
  for (let item = text._start; item; item = item.right) {
    const { content, deleted: isGone } = item
    if (!item.countable) continue
    for (let i = 0; isThere(item) && i < item.length; i++) {
      const id = shifted(item.id, i)
      const sign = content instanceof Y.ContentString ? content.str[i] : ''
      letters.push({ id, length: 1, at: at + (isGone ? 0 : i) })
      if (sign === CELL_END) cells.push({ end: id, letters, start, isGone })
      else if (sign === ROW_END) rows.push({ end: id, at: at + i, cells, isGone })
      else continue
      if (sign === ROW_END) cells = []
      letters = []
      start = at + (isGone ? 0 : i + 1)
    }
    if (!isGone) at += item.length
  }
  return { rows, rest: cells }
}

const present = (text: Y.Text) => readTable(text, ({ deleted }) => !deleted)
const standing = (text: Y.Text) => present(text).rows
const isTable = (text: Y.Text) =>
  !!text._item?.parentSub?.startsWith('letters:') && !text._item.deleted && text.toString().includes(CELL_END)

/** What is written there has these for its neighbours, on every device that finds the same. */
function besideOf(text: Y.Text, at: number): string[] {
  let left = at
  for (let item = text._start; item; item = item.right) {
    if (item.deleted || !item.countable) continue
    if (left < item.length) {
      const before = left ? shifted(item.id, left - 1) : item.left?.lastId
      return [before ? keyOf(before) : '', keyOf(shifted(item.id, left))]
    }
    left -= item.length
  }
  return []
}

/** Whether a change has added or deleted rows or cells. */
function hasNewGrid(text: Y.Text, { beforeState, deleteSet }: Y.Transaction): boolean {
  for (let item = text._start; item; item = item.right) {
    const { id, content, deleted } = item
    const isNew = !isCommon(id.client) && id.clock + item.length > (beforeState.get(id.client) ?? 0)
    if (isNew === deleted || !(isNew || Y.isDeleted(deleteSet, id))) continue
    if (content instanceof Y.ContentString && ENDS.test(content.str)) return true
  }
  return false
}

/** Also those whose letters begin with the change. */
const tablesIn = ({ changed }: Y.Transaction): Y.Text[] =>
  [...changed].flatMap(([type, keys]) => {
    const shared = type as unknown
    const texts = shared instanceof Y.Map ? [...keys].map(key => shared.get(key ?? '')) : [shared]
    return texts.filter((each): each is Y.Text => each instanceof Y.Text && isTable(each))
  })

/** Lists with the same entries, each once: those first whose order most of them share. */
function byAgreement(lists: readonly (readonly string[])[]): (readonly string[])[] {
  const kinds = new Map<string, { list: readonly string[]; count: number }>()
  for (const list of lists) {
    const kind = kinds.get(list.join()) ?? { list, count: 0 }
    kinds.set(list.join(), { list, count: kind.count + 1 })
  }
  const agrees = (one: readonly string[], other: readonly string[]) => {
    const places = other.map(each => one.indexOf(each)).filter(place => place >= 0)
    return places.every((place, i) => !i || place > places[i - 1])
  }
  const all = [...kinds.values()]
  const votes = new Map(
    all.map(({ list }) => [
      list,
      all.reduce((sum, other) => sum + (agrees(list, other.list) ? other.count : 0), 0),
    ]),
  )
  return [...votes.keys()].sort((a, b) => votes.get(b)! - votes.get(a)! || b.length - a.length)
}

interface Sign {
  id: Y.ID
  sign: string
}

/** The next letter that stands on one side of an item, of those that are meant. */
function signBeside(
  item: Y.Item,
  side: 'left' | 'right',
  isMeant: (sign: string) => boolean = () => true,
): Sign | undefined {
  for (let next = item[side]; next; next = next[side]) {
    const { id, length, content, deleted } = next
    if (deleted || !(content instanceof Y.ContentString)) continue
    for (let i = 0; i < length; i++) {
      const at = side === 'left' ? length - 1 - i : i
      if (isMeant(content.str[at])) return { id: shifted(id, at), sign: content.str[at] }
    }
  }
  return undefined
}

interface Part {
  text: Y.Text
  letters: Letter[]
  place: readonly string[]
}

class Tables {
  readonly #names: ColumnNames
  /** What goes then is no row and no column. */
  #isEvening = false
  /** Cells and rows that this user has deleted, by the letters that end them. */
  readonly #deleted = new Map<string, Part>()
  /** By each of their letters. */
  readonly #partOf = new Map<string, Part>()

  constructor(private readonly undo: UndoManager) {
    this.#names = columnNames(undo.doc)
  }

  #note(end: Y.ID, part: Part): void {
    this.#deleted.set(keyOf(end), part)
    for (const { id } of part.letters) this.#partOf.set(keyOf(id), part)
  }

  #isOwn = (id: Y.ID): boolean => id.client === this.undo.doc.clientID || unconfirmedOf(this.undo.doc).has(id)

  /** Tells which row and column each cell belongs to that was written here, as the table stands then. */
  name(text: Y.Text, change: Y.Transaction): void {
    if (!hasNewGrid(text, change)) return
    const names = this.#names
    const { beforeState, deleteSet } = change
    // The first step that changes a table writes its letters, too.
    const { rows: before } = readTable(text, ({ id, deleted }) => {
      const isNew = !isCommon(id.client) && id.clock >= (beforeState.get(id.client) ?? 0)
      return !isNew && (!deleted || Y.isDeleted(deleteSet, id))
    })
    const after = standing(text)
    const told = new Map<string, [Y.ID, readonly string[]]>()
    const tell = (id: Y.ID, own: readonly string[]) => told.set(keyOf(id), [id, own])
    const table = keyOf(text._item!.id)
    const isFirst = !before.some(({ end }) => names.of(end).length)
    if (isFirst)
      for (const [r, { end, cells }] of before.entries()) {
        tell(end, [`${table}/r${r}`])
        for (const [c, cell] of cells.entries()) tell(cell.end, [`${table}/r${r}`, `${table}/c${c}`])
      }
    const of = this.#namesIn(text, id => told.get(keyOf(id))?.[1] ?? names.of(id))
    const isEven = after.every(({ cells }) => cells.length === after[0].cells.length)
    const columns: string[] = []
    for (const { cells } of after)
      for (const [c, { end }] of cells.entries()) if (of(end)[1]) columns[c] ??= of(end)[1]
    for (const { end, cells } of after) {
      const [row = `${keyOf(end)}/r`] = of(end)
      if (!names.of(end).length) tell(end, [row])
      for (const [c, cell] of cells.entries()) {
        const own = of(cell.end)
        if (own.length) tell(cell.end, own)
        else if (isEven) tell(cell.end, [row, (columns[c] ??= `${keyOf(cell.end)}/c`)])
      }
    }
    const rows = new Set(after.flatMap(({ end }) => of(end)))
    const places = new Set(after.flatMap(({ cells }) => cells.map(({ end }) => of(end).join())))
    const gone = new Set<string>()
    const added = this.#rowsTakenBack()
    for (const { end, at, cells, isGone } of before) {
      const [row] = of(end)
      if (isGone && row && !rows.has(row)) gone.add(row)
      if (isGone) this.#note(end, { text, letters: [{ id: end, length: 1, at }], place: of(end) })
      for (const cell of cells) {
        const place = of(cell.end)
        if (!cell.isGone || !place.length) continue
        this.#note(cell.end, { text, letters: cell.letters, place })
        if (rows.has(place[0]) && !added.has(place[0]) && !places.has(place.join())) gone.add(place[1])
      }
    }
    const isNew = ({ client, clock }: Y.ID) => !isCommon(client) && clock >= (beforeState.get(client) ?? 0)
    // A row that comes back tells nothing of the columns in which it has cells.
    const returned = after.flatMap(({ end, cells }) =>
      isNew(end) ? of(end) : cells.flatMap(cell => (isNew(cell.end) ? of(cell.end).slice(1) : [])),
    )
    const back = [...new Set(returned)].filter(name => names.isGone(name) && !gone.has(name))
    const newlyGone = this.#isEvening ? [] : [...gone].filter(name => !names.isGone(name))
    const had = [...new Set(before.flatMap(row => row.cells.flatMap(({ end }) => of(end)[1] ?? [])))]
    const hasNew = isFirst || (isEven && columns.some(name => !had.includes(name)))
    const order = hasNew ? names.inOrder([had, columns]) : []
    const cells = [...told.values()].filter(([id]) => !names.of(id).length)
    text.doc!.transact(() => names.tell({ cells, gone: newlyGone, back, order }), NAMING)
  }

  /** Rows that an undo would take away: where others have brought one back, its cells say nothing of their columns. */
  #rowsTakenBack(): Set<string> {
    const { undoing, redoing, taken } = this.undo
    const rows = new Set<string>()
    for (const { insertions } of undoing || redoing ? taken : [])
      for (const [client, ranges] of insertions.clients)
        for (const { clock, len } of ranges)
          for (let i = 0; i < len; i++) {
            const [row, column] = this.#names.of(Y.createID(client, clock + i))
            if (row && !column) rows.add(row)
          }
    return rows
  }

  /** Without cells of other rows, which may still stand here. */
  #columnsOf = ({ end, cells }: Row): string[] => {
    const [own] = this.#names.of(end)
    return cells.flatMap(cell => {
      const [row, column] = this.#names.of(cell.end)
      return row === own && column ? [column] : []
    })
  }

  /** The columns that rows have, as they stand in most of them. What was filled in says nothing of that. */
  #columnsIn(rows: readonly Row[]): string[] {
    const all = rows.map(this.#columnsOf)
    const written = rows.map(row => ({ ...row, cells: row.cells.filter(cell => !isFiller(cell)) }))
    const told = this.#names.inOrder([all.flat().slice(0, 1)])
    const known = byAgreement([...written.map(this.#columnsOf), told]).reduce<readonly string[]>(
      joinedOrder,
      [],
    )
    return this.#names.inOrder([known, ...all]).filter(name => all.some(row => row.includes(name)))
  }

  /** Where several people have added or brought back cells of a row at once, some may be on the wrong side of others. */
  #misplacedIn(rows: readonly Row[]): Cell[] {
    const columns = this.#columnsIn(rows)
    const columnOf = ({ end }: Cell) => this.#names.of(end)[1]
    const inOrder = (cells: readonly Cell[]) => {
      const named = cells.filter(columnOf)
      const kept = matches(named.map(columnOf), columns).map(([i]) => named[i])
      return { named, kept: new Set(kept) }
    }
    return rows.flatMap(({ cells }) => {
      const all = inOrder(cells)
      if (all.kept.size === all.named.length) return []
      const written = inOrder(cells.filter(cell => !isFiller(cell)))
      return all.named.filter(cell => !written.kept.has(cell))
    })
  }

  /** What a copy is of, where nobody has told its name yet. */
  #namesIn(text: Y.Text, toldOf = (id: Y.ID) => this.#names.of(id)): (id: Y.ID) => readonly string[] {
    const originals = new Map<string, Y.ID>()
    for (let item = text._start; item; item = item.right)
      for (let i = 0; item.redone && i < item.length; i++)
        originals.set(keyOf(shifted(item.redone, i)), shifted(item.id, i))
    const of = (id: Y.ID): readonly string[] => {
      const own = toldOf(id)
      const original = own.length ? undefined : originals.get(keyOf(id))
      return original ? of(original) : own
    }
    return of
  }

  /** What a letter of a cell comes back before. Without an answer, it stands beside what it was. */
  placeOf(letter: Y.Item): Y.ID | undefined {
    if (!(letter.parent instanceof Y.Text) || !isTable(letter.parent)) return undefined
    const part = this.#partOf.get(keyOf(letter.id)) ?? this.#partOf.get(keyOf(letter.lastId))
    if (!part || part.place.length < 2) return undefined
    const { store } = this.undo.doc
    const returned = ({ id }: Letter): Y.ID[] => {
      const item = Y.getItem(store, id)
      return item instanceof Y.Item && item.redone ? [shifted(item.redone, id.clock - item.id.clock)] : []
    }
    const last = part.letters.findLastIndex(({ id }) => keyOf(id) === keyOf(letter.lastId))
    const [behind] = part.letters.slice(last + 1).flatMap(returned)
    if (behind) return behind
    const before = part.letters.slice(0, last).flatMap(returned).at(-1)
    if (before) {
      const item = Y.getItem(store, before) as Y.Item
      return before.clock < item.lastId.clock ? shifted(before, 1) : item.right?.id
    }
    // Nobody else writes between the words of a cell and its end.
    const beside = isEnd(letter.content.getContent().at(-1)) ? undefined : letter.right?.id
    if (this.undo.isExact) return beside
    const [row, column] = part.place
    const of = this.#namesIn(part.text)
    const rows = standing(part.text)
    const home = rows.find(({ end }) => of(end)[0] === row)
    if (!home) return beside
    const columnsOf = (line: Row) =>
      line.cells.flatMap(({ end }) => (of(end)[0] === of(line.end)[0] ? (of(end)[1] ?? []) : []))
    const columns = this.#names.inOrder(rows.map(columnsOf))
    const at = columns.indexOf(column)
    const placeIn = (cell?: Cell) =>
      cell && of(cell.end)[0] === row ? columns.indexOf(of(cell.end)[1]) : NaN
    const placeAt = ({ id }: Sign) => placeIn(home.cells.find(({ end }) => Y.compareIDs(end, id)))
    // Others may be adding or bringing back cells at once: all stay in order where each stands beside its old letters.
    const left = signBeside(letter, 'left')
    const right = signBeside(letter, 'right', isEnd)
    const isBehind = !left || left.sign === ROW_END || placeAt(left) < at
    const isBefore = !!right && (Y.compareIDs(right.id, home.end) || placeAt(right) > at)
    if (isBehind && isBefore) return beside
    const next = home.cells.find(cell => placeIn(cell) > at)
    return next?.letters[0].id ?? home.end
  }

  /** After a delivery, or an undo of this user. */
  even(text: Y.Text, isLocal: boolean): void {
    const names = this.#names
    const surplus = this.#surplusIn(text)
    const moving = this.#movingIn(text, surplus)
    const own = surplus.filter(({ end }) => !isLocal && this.#isOwn(end) && !moving.has(names.of(end).join()))
    if (own.length) this.undo.wait(this.#keep(text, own))
    if (!isLocal) this.#takeAlong(text, surplus, own)
    if (surplus.length && !isLocal) this.#claimTwins(text, surplus)
    const drop = () => {
      const places = new Set(surplus.flatMap(({ letters }) => letters.map(({ at }) => at)))
      for (const at of [...places].sort((a, b) => b - a)) text.delete(at, 1)
    }
    this.#isEvening = true
    if (surplus.length) text.doc!.transact(drop, isLocal ? null : EVENING)
    this.#isEvening = false
    text.doc!.transact(() => this.#fillUp(text, moving), EVENING)
  }

  /** So that their letters can come back. */
  #keep(text: Y.Text, cells: readonly Ended[]): Step['deletions'] {
    const letters = rangesOf(cells.flatMap(cell => cell.letters))
    for (const cell of cells)
      this.#note(cell.end, { text, letters: cell.letters, place: this.#names.of(cell.end) })
    text.doc!.transact(
      change =>
        Y.iterateDeletedStructs(change, letters, item => {
          if (item instanceof Y.Item) item.keep = true
        }),
      EVENING,
    )
    return letters
  }

  /** Cells that others have added or brought back in a row or column which this user has deleted: they come back with it. */
  #takeAlong(text: Y.Text, surplus: readonly Ended[], own: readonly Ended[]): void {
    for (const cell of surplus) {
      const place = this.#names.of(cell.end)
      const gone = place.filter(name => this.#names.isGone(name))
      if (place.length < 2 || gone.length !== 1 || own.includes(cell)) continue
      const step = this.#stepWithout(text, gone[0])
      if (step) step.deletions = Y.mergeDeleteSets([step.deletions, this.#keep(text, [cell])])
    }
  }

  /** The last of this user's steps that has deleted a row or column as a whole. */
  #stepWithout(text: Y.Text, name: string): Step | undefined {
    const parts = [...this.#deleted.values()].filter(part => part.text === text)
    return [...this.undo.undoStack, ...this.undo.redoStack].findLast(({ deletions }) => {
      const isOf = ({ letters }: Part) => Y.isDeleted(deletions, letters.at(-1)!.id)
      const rows = parts.flatMap(part => (part.place.length === 1 && isOf(part) ? part.place : []))
      return (
        rows.includes(name) ||
        parts.some(part => part.place[1] === name && !rows.includes(part.place[0]) && isOf(part))
      )
    })
  }

  /** Where others have brought back the same cells, theirs go with the next redo of this user. */
  #claimTwins(text: Y.Text, surplus: readonly Ended[]): void {
    const nameOf = ({ end }: Ended) => this.#names.of(end).join()
    const going = new Set(surplus.map(({ end }) => keyOf(end)))
    const ends = standing(text).flatMap(({ end, at, cells }): Ended[] => [
      { end, letters: [{ id: end, length: 1, at }] },
      ...cells,
    ])
    const twins = new Map(ends.filter(({ end }) => !going.has(keyOf(end))).map(each => [nameOf(each), each]))
    for (const cell of surplus) {
      const twin = twins.get(nameOf(cell))
      const step = this.undo.redoStack.find(({ insertions }) => Y.isDeleted(insertions, cell.end))
      if (twin && step) claim(step, twin.letters)
    }
  }

  /** The words of cells that stand elsewhere than in their row and column, which are both there and lack them. */
  #movingIn(text: Y.Text, surplus: readonly Ended[]): Map<string, string> {
    const names = this.#names
    const moving = new Map<string, string>()
    if (!surplus.length) return moving
    const going = new Set(surplus.map(({ end }) => keyOf(end)))
    const there = new Set(
      standing(text)
        .flatMap(({ end, cells }) => [end, ...cells.map(cell => cell.end)])
        .filter(end => !going.has(keyOf(end)))
        .map(end => names.of(end).join()),
    )
    const written = text.toString()
    for (const { end, letters } of surplus) {
      const place = names.of(end)
      if (place.length < 2 || !there.has(place[0]) || there.has(place.join()) || names.isGone(place[1]))
        continue
      const words = letters.slice(0, -1).map(({ at }) => written[at])
      moving.set(place.join(), words.join(''))
    }
    return moving
  }

  /**
   * Answers a cell with its own words. Where several people have brought cells back at once, the letters of each belong to the next end
   * that he has brought, whatever of the others stands between; and `next` may stand between the words of a cell and what ends that.
   */
  #ownWordsIn(all: readonly Cell[]): (cell: Cell, next?: Cell) => Cell {
    const nameIn = (client: number, { end }: Cell) => [client, ...this.#names.of(end)].join()
    const brought = new Set(all.map(cell => nameIn(cell.end.client, cell)))
    const places = new Map(all.map((cell, at) => [cell, at]))
    return (cell, next) => {
      const { client } = cell.end
      const isTwin = (other?: Cell) =>
        !!other && other.end.client !== client && brought.has(nameIn(client, other))
      const at = places.get(cell)!
      let [first, last] = [at, at]
      while (isTwin(all[first - 1])) first--
      while (isTwin(all[last + 1])) last++
      const others = new Set(all.slice(first, last + 1).map(({ end }) => end.client))
      if (next?.letters.length === 1) others.add(next.end.client)
      others.delete(client)
      const before = all
        .slice(first, at)
        .flatMap(({ letters }) => letters.filter(({ id }) => id.client === client))
      return { ...cell, letters: [...before, ...cell.letters.filter(({ id }) => !others.has(id.client))] }
    }
  }

  /** Rows and cells of what is gone, and those that stand twice. */
  #surplusIn(text: Y.Text): Ended[] {
    const names = this.#names
    const surplus = new Set<Ended>()
    const rows = new Set<string>()
    const cells = new Map<string, Cell>()
    const { rows: all, rest } = present(text)
    const withOwnWords = this.#ownWordsIn(all.flatMap(row => row.cells))
    for (const cell of rest) if (names.of(cell.end).length) surplus.add(cell)
    for (const row of all) {
      const [name] = names.of(row.end)
      const isSurplus = !!name && (rows.has(name) || names.isGone(name))
      if (name) rows.add(name)
      if (isSurplus) surplus.add({ end: row.end, letters: [{ id: row.end, length: 1, at: row.at }] })
      for (const [i, cell] of row.cells.entries()) {
        const place = names.of(cell.end) as Place
        if (!place.length) continue
        const other = cells.get(place.join())
        if (place.some(each => names.isGone(each)) || place[0] !== name || isSurplus)
          surplus.add(withOwnWords(cell))
        else if (other && (!isFiller(other) || isFiller(cell)))
          surplus.add(withOwnWords(cell, row.cells[i + 1]))
        else {
          if (other) surplus.add(other)
          cells.set(place.join(), cell)
        }
      }
    }
    return surplus.size ? [...surplus] : this.#misplacedIn(all)
  }

  #fillUp(text: Y.Text, moving: ReadonlyMap<string, string>): void {
    const names = this.#names
    const rows = standing(text)
    const columnOf = ({ end }: Cell) => names.of(end)[1]
    const columns = this.#columnsIn(rows)
    for (const { end, at, cells } of rows.toReversed()) {
      const [row] = names.of(end)
      for (const [i, column] of [...columns.entries()].reverse()) {
        if (!row || cells.some(cell => columnOf(cell) === column)) continue
        const next = cells.find(cell => columns.indexOf(columnOf(cell)) > i)
        const start = next?.start ?? at
        const words = moving.get([row, column].join())
        const cell = (words ?? '') + CELL_END
        const place = ['cell', ...besideOf(text, start), column, ...(words ? [words] : [])].join(' ')
        for (let times = 1; !writeCommon(text.doc!, `${place} ${times}`, () => text.insert(start, cell)); )
          times++
        const made = standing(text)
          .flatMap(line => line.cells)
          .find(each => each.start === start && each.letters.length === cell.length)
        if (made) names.tell({ cells: [[made.end, [row, column]]] })
      }
    }
  }

  /** Of what a step has deleted, cells whose row or column is not there, and what others have brought back already. */
  dependent(deletions: Step['deletions'], isRest = false): Dependent {
    const names = this.#names
    const parts = [...this.#deleted].flatMap(([key, part]) => {
      const [client, clock] = key.split('.').map(Number)
      return Y.isDeleted(deletions, Y.createID(client, clock)) && !part.text._item?.deleted ? [part] : []
    })
    const [waiting, back]: Letter[][] = [[], []]
    // What is left of a step brings no row back that has gone since.
    const rows = parts.flatMap(({ place }) => (place.length === 1 ? place : []))
    const returning = new Set(rows.filter(row => !isRest || !names.isGone(row)))
    // The step has deleted these as a whole.
    const columns = new Set(
      parts.flatMap(({ place: [row, column] }) => (column && !isRest && !returning.has(row) ? [column] : [])),
    )
    const there = new Map<Y.Text, Set<string>>()
    for (const { text, letters, place } of parts) {
      if (!there.has(text)) {
        const surplus = new Set(this.#surplusIn(text).map(({ end }) => keyOf(end)))
        const lines = standing(text)
        const cells = lines
          .flatMap(row => row.cells)
          .filter(({ end, letters }) => letters.length > 1 || !isCommon(end.client))
        const ends = [...lines, ...cells].filter(({ end }) => !surplus.has(keyOf(end)))
        there.set(text, new Set(ends.map(({ end }) => names.of(end).join())))
      }
      const [row, column] = place
      // One that others bring back may still be on its way: without it, the cell would come to stand in another row.
      const hasRow = returning.has(row) || there.get(text)!.has(row)
      const hasColumn = !column || columns.has(column) || !names.isGone(column)
      if (there.get(text)!.has(place.join())) back.push(...letters)
      else if (!hasRow || !hasColumn) waiting.push(...letters)
    }
    return { waiting: rangesOf(waiting), back: rangesOf(back) }
  }
}

/**
 * To be called in the change that puts a deleted row or column back, with the name that it had: whoever deleted it knows it again, and
 * his undo brings no second one.
 */
export function nameAgain(text: Y.Text, line: CellLine, name: string, at: number): void {
  const lines = linesIn(text)
  const [rows, columns] =
    line === 'row' ? [lines.row.with(at, name), lines.col] : [lines.row, lines.col.with(at, name)]
  // Where the table has no names yet, letters stand for them.
  if ([...rows, ...columns].some(each => !each.includes('/'))) return
  const cells = standing(text).flatMap((row, r): [Y.ID, string[]][] => {
    const ends = row.cells.map(({ end }, c): [Y.ID, string[]] => [end, [rows[r], columns[c]]])
    if (line === 'col') return ends.slice(at, at + 1)
    return r === at ? [[row.end, [name]], ...ends] : []
  })
  columnNames(text.doc!).tell({ cells })
}

const tables = new WeakMap<UndoManager, Tables>()

export const dependentCells = (
  undo: UndoManager,
  deletions: Step['deletions'],
  isRest?: boolean,
): Dependent => tables.get(undo)!.dependent(deletions, isRest)

/** What ends the parts of a text that have places of their own: cells have theirs by the names of their rows and columns. */
export const cellsIn = (text: Y.AbstractType<unknown>) =>
  text instanceof Y.Text && isTable(text) ? ENDS : undefined

export const placeOfLetter = (undo: UndoManager, letter: Y.Item) => tables.get(undo)?.placeOf(letter)

/** Answers the function that ends it. */
export function keepRowsEven(undo: UndoManager): () => void {
  const { doc } = undo
  const own = new Tables(undo)
  tables.set(undo, own)
  const changed = new Map<Y.Text, boolean>()
  const note = (change: Y.Transaction) => {
    if (change.origin === EVENING || change.origin === NAMING) return
    for (const text of tablesIn(change)) {
      if (change.local) own.name(text, change)
      if (!change.local || change.origin === undo) changed.set(text, undo.undoing || undo.redoing)
    }
  }
  const even = () => {
    const texts = [...changed]
    changed.clear()
    if (texts.length) undo.bringWaiting()
    for (const [text, isLocal] of texts) if (isTable(text)) own.even(text, isLocal)
  }
  doc.on('afterTransaction', note)
  doc.on('afterAllTransactions', even)
  return () => {
    doc.off('afterTransaction', note)
    doc.off('afterAllTransactions', even)
  }
}
