// The names of columns in tables that several people change at once.
//
// A table is stored row by row, and whoever writes in it knows only what he has heard of. By the names of their columns, all devices
// see alike which cells of a row belong to which column, which it lacks, and which column is gone.
import type * as Y from 'yjs'

/** A list of entries, one for each step that adds cells, or makes columns go or come back. */
const LOG = 'columns'

interface Entry {
  /** By the names that cells have, with blanks between them: for each client, its number and the clocks. */
  cells?: Record<string, number[][]>
  /** These are the first names of all cells in a table: several people may tell them at once, each beside what he has changed. */
  isFirst?: true
  gone?: string[]
  back?: string[]
  /** All columns of a table, where some are new, with those that were gone by then. */
  order?: string[]
}

const NONE: readonly string[] = []

export const keyOf = ({ client, clock }: Y.ID): string => `${client}.${clock}`

const textsIn = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter(each => typeof each === 'string') : []

export class ColumnNames {
  readonly #log: Y.Array<Entry>
  #read = 0
  /** By client and clock. */
  #names = new Map<number, Map<number, string[]>>()
  #gone = new Set<string>()
  /** By each of its columns, those of a table. */
  #orders = new Map<string, readonly string[]>()

  constructor(ydoc: Y.Doc) {
    this.#log = ydoc.getArray(LOG)
    // Entries of others may come in between.
    this.#log.observe(({ changes: { delta } }) => {
      const isAtEnd = delta.length < 2 || (delta.length === 2 && delta[0].retain === this.#read)
      if (!isAtEnd || (delta[0]?.retain ?? 0) < this.#read) this.#forget()
    })
  }

  #forget(): void {
    this.#read = 0
    this.#names = new Map()
    this.#gone = new Set()
    this.#orders = new Map()
  }

  #catchUp(): void {
    if (this.#read === this.#log.length) return
    for (const entry of this.#log.slice(this.#read)) {
      const { cells, isFirst, gone, back, order } = Object(entry) as Entry
      for (const [names, lists] of Object.entries(Object(cells) as object)) {
        const own = names.split(' ')
        for (const list of Array.isArray(lists) ? lists : []) {
          const [client, ...clocks] = Array.isArray(list) ? list : []
          if (!this.#names.has(client)) this.#names.set(client, new Map())
          const known = this.#names.get(client)!
          for (const clock of clocks) if (!isFirst || !known.has(clock)) known.set(clock, own)
        }
      }
      for (const name of textsIn(gone)) this.#gone.add(name)
      for (const name of textsIn(back)) this.#gone.delete(name)
      const columns = joinedOrder(this.#orderWith(textsIn(order)), textsIn(order))
      for (const name of columns) this.#orders.set(name, columns)
    }
    this.#read = this.#log.length
  }

  /** Grows with each name that is told. */
  get size(): number {
    return this.#log.length
  }

  /** Answers the function that ends it. */
  observe(listener: (event: unknown, change: Y.Transaction) => void): () => void {
    this.#log.observe(listener)
    return () => this.#log.unobserve(listener)
  }

  /** Of the columns in which a cell stands; none where nobody has named them. */
  of(id: Y.ID): readonly string[] {
    this.#catchUp()
    return this.#names.get(id.client)?.get(id.clock) ?? NONE
  }

  isGone(name: string): boolean {
    this.#catchUp()
    return this.#gone.has(name)
  }

  #orderWith(names: Iterable<string>): readonly string[] {
    for (const name of names) if (this.#orders.has(name)) return this.#orders.get(name)!
    return []
  }

  /** All columns of a table, of which `rows` have some, with those that are gone: alike on every device. */
  inOrder(rows: readonly (readonly string[])[]): string[] {
    this.#catchUp()
    // One with a column twice, as where a cell has come back beside a merged one, says least of their order.
    const isDoubled = (names: readonly string[]) => Number(new Set(names).size < names.length)
    const present = rows
      .toSorted((a, b) => isDoubled(a) - isDoubled(b) || b.length - a.length)
      .reduce(joinedOrder, [])
    return joinedOrder(present, this.#orderWith(present))
  }

  tell(told: {
    cells?: readonly (readonly [Y.ID, readonly string[]])[]
    isFirst?: true
    gone?: string[]
    back?: string[]
    order?: string[]
  }): void {
    const cells: Record<string, number[][]> = {}
    for (const [{ client, clock }, names] of told.cells ?? []) {
      const key = names.join(' ')
      cells[key] ??= []
      const lists = cells[key]
      const list = lists.find(([each]) => each === client)
      if (list) list.push(clock)
      else lists.push([client, clock])
    }
    const { isFirst, ...lists } = told
    const entry: Entry = Object.fromEntries(
      Object.entries({ ...lists, cells }).filter(([, list]) => Object.keys(list).length),
    )
    if (isFirst) entry.isFirst = true
    if (Object.keys(lists).some(name => name in entry)) this.#log.push([entry])
  }
}

/** Each new one stands behind the one before it. */
export function joinedOrder(columns: readonly string[], more: readonly string[]): string[] {
  const all = [...columns]
  // A cell that has just come back stands beside the merged one that still has its column.
  const own = [...new Set(more)]
  for (const [i, name] of own.entries())
    if (!all.includes(name)) all.splice(i ? all.indexOf(own[i - 1]) + 1 : 0, 0, name)
  return all
}

const known = new WeakMap<Y.Doc, ColumnNames>()

/** To be asked before anything arrives: of a list that nobody has asked for, Yjs makes another object when somebody does. */
export function columnNames(ydoc: Y.Doc): ColumnNames {
  if (!known.has(ydoc)) known.set(ydoc, new ColumnNames(ydoc))
  return known.get(ydoc)!
}

export interface Slotted<Cell> {
  cell: Cell
  row: number
  /** Its first column, and how many it takes. */
  at: number
  cols: number
  rows: number
}

/** Where cells stand that may reach over several rows and columns. */
export function slotsOf<Cell>(
  rows: readonly (readonly Cell[])[],
  spanOf: (cell: Cell) => { cols: number; rows: number },
): { slots: Slotted<Cell>[]; widths: number[] } {
  const taken: boolean[][] = rows.map(() => [])
  const slots: Slotted<Cell>[] = []
  for (const [row, cells] of rows.entries()) {
    let at = 0
    for (const cell of cells) {
      while (taken[row][at]) at++
      const span = spanOf(cell)
      for (let r = row; r < Math.min(rows.length, row + span.rows); r++)
        for (let c = at; c < at + span.cols; c++) taken[r][c] = true
      slots.push({ cell, row, at, ...span })
    }
  }
  return { slots, widths: taken.map(row => row.filter(Boolean).length) }
}
