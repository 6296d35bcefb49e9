// Cells that somebody has deleted with their row or column. Undo brings them back only where both stand: if others have deleted
// the other one meanwhile, the cell waits until they have brought that back.

import * as Y from 'yjs'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { type Dependent, rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { isCommon } from '../../lib/yjs'
import { CELL_END } from './runs'

const ROW_END = '\n'

interface Letter {
  id: Y.ID
  length: 1
  sign?: string
}

interface Cell {
  letters: Letter[]
  /** The last of them. */
  end: Letter
  isGone: boolean
}

interface Row {
  end: Letter
  cells: Cell[]
  isGone: boolean
}

/** A cell of a table, as that was before the cell went. */
interface Place {
  text: Y.Text
  rows: readonly Row[]
  row: number
  col: number
}

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)
const keyOf = ({ client, clock }: Y.ID) => `${client}.${clock}`
const signAt = ({ content }: Y.Item, at: number) =>
  content instanceof Y.ContentString ? content.str[at] : undefined

/** The origin of what goes with a row or column that others have deleted: no step of undo. */
const DROPPING = 'deletedCells'

const isTable = (text: Y.Text) =>
  !!text._item?.parentSub?.startsWith('letters:') && text.toString().includes(CELL_END)

const deletedCells = new WeakMap<Y.Doc, Map<string, Place>>()

/** Answers the function that ends it. */
export function noteDeletedCells(undo: UndoManager): () => void {
  const ydoc = undo.doc
  const places = new Map<string, Place>()
  deletedCells.set(ydoc, places)
  const isOwn = ({ id }: Letter) => id.client === ydoc.clientID || unconfirmedOf(ydoc).has(id)
  const note = (change: Y.Transaction) => {
    if (!change.deleteSet.clients.size || change.origin === DROPPING) return
    const texts = new Set<Y.Text>()
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      const parent = item instanceof Y.Item && item.parent
      if (parent instanceof Y.Text) texts.add(parent)
    })
    for (const text of [...texts].filter(isTable)) {
      const rows = rowsBefore(text, change)
      const place = (isNoted: (cell: Cell) => boolean) => {
        for (const [row, { cells }] of rows.entries())
          for (const [col, cell] of cells.entries())
            if (isNoted(cell)) places.set(keyOf(cell.end.id), { text, rows, row, col })
      }
      if (change.local) place(({ isGone }) => isGone)
      const isAgain = change.origin === undo && undo.redoing
      if (change.local && !isAgain) continue
      const left = leftOf(rows, isOwn).filter(({ end }) => isAgain || isOwn(end))
      if (!left.length) continue
      place(cell => left.includes(cell))
      const letters = rangesOf(left.flatMap(cell => cell.letters))
      if (!isAgain) undo.wait(letters)
      ydoc.transact(
        dropping =>
          Y.iterateDeletedStructs(dropping, letters, item => {
            if (!(item instanceof Y.Item)) return
            item.keep = true
            item.delete(dropping)
          }),
        isAgain ? null : DROPPING,
      )
    }
  }
  ydoc.on('afterTransaction', note)
  return () => ydoc.off('afterTransaction', note)
}

/**
 * Cells that whoever deleted their row or column had not heard of, or had seen come back: he means all of it. Of single cells, others
 * take away their own alone.
 */
function leftOf(rows: readonly Row[], isOwn: (letter: Letter) => boolean): Cell[] {
  const known = rows.filter(({ isGone, end }) => !isGone && !isOwn(end))
  // What short rows were filled up with goes by itself.
  const isFiller = ({ letters, end }: Cell) => letters.length === 1 && isCommon(end.id.client)
  const isColumnGone = (col: number) =>
    known.filter(({ cells }) => cells[col]?.isGone && !isFiller(cells[col])).length * 2 > known.length
  return rows.flatMap(({ cells, isGone }) =>
    cells.filter((cell, col) => !cell.isGone && (isGone || isColumnGone(col))),
  )
}

function rowsBefore(text: Y.Text, { beforeState, deleteSet }: Y.Transaction): Row[] {
  const rows: Row[] = []
  let cells: Cell[] = []
  let letters: Cell['letters'] = []
  for (let item = text._start; item; item = item.right) {
    const { id, deleted: isGone, countable, length } = item
    // The first step that changes a table writes its letters, too.
    const isNew = !isCommon(id.client) && id.clock >= (beforeState.get(id.client) ?? 0)
    if (!countable || isNew || (isGone && !Y.isDeleted(deleteSet, id))) continue
    for (let i = 0; i < length; i++) {
      const sign = signAt(item, i)
      const end: Letter = { id: shifted(id, i), length: 1, sign }
      letters.push(end)
      if (sign === CELL_END) cells.push({ end, letters, isGone })
      else if (sign === ROW_END) {
        rows.push({ end, cells, isGone })
        cells = []
      } else continue
      letters = []
    }
  }
  return rows
}

/** Of what a step has deleted, cells whose row or column is not there, and those that others have brought back already. */
export function dependentCells(ydoc: Y.Doc, deletions: Step['deletions']): Dependent {
  const [waiting, back]: Letter[][] = [[], []]
  const copies = new Map<Y.Text, Copies>()
  for (const { text, rows, row, col } of deletedCells.get(ydoc)?.values() ?? []) {
    const { end, letters } = rows[row].cells[col]
    if (!Y.isDeleted(deletions, end.id) || text._item?.deleted) continue
    if (!copies.has(text)) copies.set(text, new Copies(text))
    const { isStanding, rootOf } = copies.get(text)!
    const stands = (letter: Letter) => isStanding(letter, id => Y.isDeleted(deletions, id))
    const others = rows.filter((each, i) => i !== row && stands(each.end))
    const beside = others.filter(({ cells }) => cells[col] && stands(cells[col].end))
    if (letters.length > 1 && letters.every(letter => isStanding(rootOf(letter)))) {
      back.push(...letters)
      if (isStanding(rootOf(rows[row].end))) back.push(rows[row].end)
    } else if (!stands(rows[row].end) || beside.length * 2 < others.length) waiting.push(...letters)
  }
  return { waiting: rangesOf(waiting), back: rangesOf(back) }
}

interface Copy {
  item: Y.Item
  /** The clock of the letter that its first one would be a copy of. */
  of: number
}

/** What an undo brings back is written right before what had stood there. So copies are known on all devices. */
class Copies {
  /** By the client of the letters that they may be copies of. */
  readonly #copies = new Map<number, Copy[]>()
  readonly #byItem = new Map<Y.Item, Copy>()
  readonly #store: Y.Doc['store']

  constructor(text: Y.Text) {
    this.#store = text.doc!.store
    const ends = new Map<string, Copy>()
    for (let item = text._start; item; item = item.right) {
      const { id, origin, rightOrigin } = item
      if (!rightOrigin) continue
      // Something was written between the letters of a copy since.
      const head = origin?.client === id.client ? ends.get(keyOf(origin)) : undefined
      const isRest = head && Y.compareIDs(rightOrigin, head.item.rightOrigin)
      const copy = { item, of: isRest ? head.of + head.item.length : rightOrigin.clock }
      ends.set(keyOf(item.lastId), copy)
      this.#byItem.set(item, copy)
      const copies = this.#copies.get(rightOrigin.client)
      if (copies) copies.push(copy)
      else this.#copies.set(rightOrigin.client, [copy])
    }
  }

  /** The letter that a copy, or a copy of a copy, was made of. */
  rootOf = (letter: Letter): Letter => {
    const item = Y.getItem(this.#store, letter.id) as Y.Item
    const copy = this.#byItem.get(item)
    if (!copy) return letter
    const id = Y.createID(item.rightOrigin!.client, copy.of + letter.id.clock - item.id.clock)
    if (id.clock >= Y.getState(this.#store, id.client)) return letter
    const source = Y.getItem(this.#store, id)
    if (!(source instanceof Y.Item) || !source.deleted || source.parent !== item.parent) return letter
    const sign = signAt(source, id.clock - source.id.clock) ?? letter.sign
    return sign === letter.sign ? this.rootOf({ ...letter, id }) : letter
  }

  /** Where a letter stands by now, or what of it comes back. */
  heirOf = (
    { id, sign }: Pick<Letter, 'id' | 'sign'>,
    isReturning: (id: Y.ID) => boolean = () => false,
    passed = new Set<string>(),
  ): Y.ID | undefined => {
    const item = Y.getItem(this.#store, id)
    if (isReturning(id) || !item.deleted) return id
    if (passed.has(keyOf(id))) return undefined
    passed.add(keyOf(id))
    if (item instanceof Y.Item && item.redone) {
      const own = { id: shifted(item.redone, id.clock - item.id.clock), sign }
      const heir = this.heirOf(own, isReturning, passed)
      if (heir) return heir
    }
    for (const { item: copy, of } of this.#copies.get(id.client) ?? []) {
      const at = id.clock - of
      if (at < 0 || at >= copy.length) continue
      const found = signAt(copy, at) ?? sign
      if (sign && found !== sign) continue
      const heir = this.heirOf({ id: shifted(copy.id, at), sign }, isReturning, passed)
      if (heir) return heir
    }
    return undefined
  }

  isStanding = (letter: Pick<Letter, 'id' | 'sign'>, isReturning?: (id: Y.ID) => boolean): boolean =>
    !!this.heirOf(letter, isReturning)
}

/** Where others have brought letters of tables back. Whole rows come back where they stood, single cells into their rows. */
export function tableLineage(ydoc: Y.Doc, step: Step | undefined) {
  const { store } = ydoc
  const hasRows = [...(deletedCells.get(ydoc)?.values() ?? [])].some(
    ({ rows, row }) => step && Y.isDeleted(step.deletions, rows[row].end.id),
  )
  const copies = new Map<Y.Text, Copies | null>()
  let signs: Map<string, string | undefined> | undefined
  return {
    heirOf: (id: Y.ID): Y.ID | undefined => {
      const item = Y.getItem(store, id)
      const text = item instanceof Y.Item && item.parent
      if (hasRows || !(text instanceof Y.Text)) return undefined
      if (!copies.has(text)) copies.set(text, isTable(text) ? new Copies(text) : null)
      signs ??= signsIn(ydoc)
      const sign = signs.get(keyOf(id))
      return sign ? copies.get(text)?.heirOf({ id, sign }) : undefined
    },
    isReturned: () => false,
    sourceOf: () => undefined,
    endsOf: () => [],
  }
}

/** By letter: nothing else is kept of what others have deleted. */
function signsIn(ydoc: Y.Doc): Map<string, string | undefined> {
  const tables = new Set([...(deletedCells.get(ydoc)?.values() ?? [])].map(({ rows }) => rows))
  const letters = [...tables].flatMap(rows =>
    rows.flatMap(({ cells, end }) => [...cells.flatMap(cell => cell.letters), end]),
  )
  return new Map(letters.map(({ id, sign }) => [keyOf(id), sign]))
}
