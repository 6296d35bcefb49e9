// Tables on slides that several people change at once: each cell is known by its row and its column. So all devices see alike what
// a row lacks, what stands twice, and what belongs to a row or column that is gone.
import * as Y from 'yjs'
import { type ColumnNames, columnNames, keyOf } from '../../lib/columns'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { type Dependent, rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { isCommon, writeCommon } from '../../lib/yjs'
import { CELL_END } from './runs'

const ROW_END = '\n'
const ENDS = new RegExp(`[${ROW_END}${CELL_END}]`)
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

class Tables {
  readonly #names: ColumnNames
  /** Cells and rows that this user has deleted, by the letters that end them. */
  readonly #deleted = new Map<string, { text: Y.Text; letters: Letter[]; place: readonly string[] }>()

  constructor(private readonly undo: UndoManager) {
    this.#names = columnNames(undo.doc)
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
    const originals = new Map<string, Y.ID>()
    for (let item = text._start; item; item = item.right)
      for (let i = 0; item.redone && i < item.length; i++)
        originals.set(keyOf(shifted(item.redone, i)), shifted(item.id, i))
    const of = (id: Y.ID): readonly string[] => {
      const own = told.get(keyOf(id))?.[1] ?? names.of(id)
      const original = own.length ? undefined : originals.get(keyOf(id))
      return original ? of(original) : own
    }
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
    const there = new Set(
      after.flatMap(({ end, cells }) => [end, ...cells.map(cell => cell.end)]).flatMap(of),
    )
    const rows = new Set(after.flatMap(({ end }) => of(end)))
    const places = new Set(after.flatMap(({ cells }) => cells.map(({ end }) => of(end).join())))
    const gone = new Set<string>()
    const added = this.#rowsTakenBack(text)
    for (const { end, at, cells, isGone } of before) {
      const [row] = of(end)
      if (isGone && row && !rows.has(row)) gone.add(row)
      if (isGone)
        this.#deleted.set(keyOf(end), { text, letters: [{ id: end, length: 1, at }], place: of(end) })
      for (const cell of cells) {
        const place = of(cell.end)
        if (!cell.isGone || !place.length) continue
        this.#deleted.set(keyOf(cell.end), { text, letters: cell.letters, place })
        if (rows.has(place[0]) && !added.has(place[0]) && !places.has(place.join())) gone.add(place[1])
      }
    }
    const back = [...there].filter(name => names.isGone(name) && !gone.has(name))
    const newlyGone = [...gone].filter(name => !names.isGone(name))
    const had = [...new Set(before.flatMap(row => row.cells.flatMap(({ end }) => of(end)[1] ?? [])))]
    const isNew = isFirst || (isEven && columns.some(name => !had.includes(name)))
    const order = isNew ? names.inOrder([had, columns]) : []
    const cells = [...told.values()].filter(([id]) => !names.of(id).length)
    text.doc!.transact(() => names.tell({ cells, gone: newlyGone, back, order }), NAMING)
  }

  /** Rows that an undo would take away: where others have brought one back, its cells say nothing of their columns. */
  #rowsTakenBack(text: Y.Text): Set<string> {
    const { undoing, redoing, taken } = this.undo
    const isOf = (id: Y.ID) => taken.some(({ insertions }) => Y.isDeleted(insertions, id))
    const rows = undoing || redoing ? readTable(text, () => true).rows : []
    return new Set(rows.flatMap(({ end }) => (isOf(end) ? this.#names.of(end).slice(0, 1) : [])))
  }

  /** Without cells of other rows, which may still stand here. */
  #columnsOf = ({ end, cells }: Row): string[] => {
    const [own] = this.#names.of(end)
    return cells.flatMap(cell => {
      const [row, column] = this.#names.of(cell.end)
      return row === own && column ? [column] : []
    })
  }

  /** The columns that rows have, as those stand in which nothing was filled in. */
  #columnsIn(rows: readonly Row[]): string[] {
    const all = rows.map(this.#columnsOf)
    const written = rows.map(row => ({ ...row, cells: row.cells.filter(cell => !isFiller(cell)) }))
    const known = this.#names.inOrder(written.map(this.#columnsOf))
    return this.#names.inOrder([known, ...all]).filter(name => all.some(row => row.includes(name)))
  }

  /** What was filled in before others have brought back a column beside it may be on the wrong side of that. */
  #misplacedIn(rows: readonly Row[]): Cell[] {
    const columns = this.#columnsIn(rows)
    const isInOrder = (cells: readonly Cell[]) => {
      const named = cells.flatMap(({ end }) => this.#names.of(end)[1] ?? [])
      const places = named.map(column => columns.indexOf(column))
      return places.every((place, i) => !i || place > places[i - 1])
    }
    return rows.flatMap(({ cells }) => {
      const written = cells.filter(cell => !isFiller(cell))
      return isInOrder(written) && !isInOrder(cells) ? cells.filter(isFiller) : []
    })
  }

  /** What a letter of a cell comes back before, where its row stands by now. */
  placeOf(letter: Y.Item): Y.ID | undefined {
    const isOf = ({ letters }: { letters: Letter[] }) =>
      letters.some(
        ({ id }) =>
          id.client === letter.id.client &&
          id.clock >= letter.id.clock &&
          id.clock < letter.id.clock + letter.length,
      )
    const part =
      letter.parent instanceof Y.Text && isTable(letter.parent) && [...this.#deleted.values()].findLast(isOf)
    if (!part || part.place.length < 2) return undefined
    const [row, column] = part.place
    const rows = standing(part.text)
    const home = rows.find(({ end }) => this.#names.of(end)[0] === row)
    if (!home) return undefined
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
    const columns = this.#names.inOrder(rows.map(this.#columnsOf))
    const at = columns.indexOf(column)
    const next = home.cells.find(({ end }) => columns.indexOf(this.#names.of(end)[1]) > at)
    return next?.letters[0].id ?? home.end
  }

  /** After a delivery, or an undo of this user. */
  even(text: Y.Text, isLocal: boolean): void {
    const names = this.#names
    const surplus = this.#surplusIn(text)
    const own = surplus.filter(({ end }) => !isLocal && this.#isOwn(end))
    if (own.length) {
      const letters = rangesOf(own.flatMap(cell => cell.letters))
      for (const cell of own)
        this.#deleted.set(keyOf(cell.end), { text, letters: cell.letters, place: names.of(cell.end) })
      text.doc!.transact(
        change =>
          Y.iterateDeletedStructs(change, letters, item => {
            if (item instanceof Y.Item) item.keep = true
          }),
        EVENING,
      )
      this.undo.wait(letters)
    }
    const drop = () => {
      const places = new Set(surplus.flatMap(({ letters }) => letters.map(({ at }) => at)))
      for (const at of [...places].sort((a, b) => b - a)) text.delete(at, 1)
    }
    if (surplus.length) text.doc!.transact(drop, isLocal ? null : EVENING)
    text.doc!.transact(() => this.#fillUp(text), EVENING)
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
  #surplusIn(text: Y.Text): Pick<Cell, 'end' | 'letters'>[] {
    const names = this.#names
    const surplus = new Set<Pick<Cell, 'end' | 'letters'>>()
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

  #fillUp(text: Y.Text): void {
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
        const place = ['cell', ...besideOf(text, start), column].join(' ')
        for (
          let times = 1;
          !writeCommon(text.doc!, `${place} ${times}`, () => text.insert(start, CELL_END));
        )
          times++
        const made = standing(text)
          .flatMap(each => each.cells)
          .find(cell => cell.start === start && cell.letters.length === 1)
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
    const returning = new Set(parts.flatMap(({ place }) => (place.length === 1 ? place : [])))
    // The step has deleted these as a whole.
    const columns = new Set(
      parts.flatMap(({ place: [row, column] }) => (column && !isRest && !returning.has(row) ? [column] : [])),
    )
    const there = new Map<Y.Text, Set<string>>()
    for (const { text, letters, place } of parts) {
      if (!there.has(text)) {
        const surplus = new Set(this.#surplusIn(text).map(({ end }) => keyOf(end)))
        const rows = standing(text)
        const cells = rows
          .flatMap(row => row.cells)
          .filter(({ end, letters }) => letters.length > 1 || !isCommon(end.client))
        const ends = [...rows, ...cells].filter(({ end }) => !surplus.has(keyOf(end)))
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

const tables = new WeakMap<UndoManager, Tables>()

export const dependentCells = (
  undo: UndoManager,
  deletions: Step['deletions'],
  isRest?: boolean,
): Dependent => tables.get(undo)!.dependent(deletions, isRest)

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
