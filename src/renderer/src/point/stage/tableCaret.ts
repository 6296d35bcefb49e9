// The caret in a table's cell, among the letters of others.

import { type RefObject, useLayoutEffect } from 'react'
import { flushSync } from 'react-dom'
import * as Y from 'yjs'
import { type InLastRow, inLastRow } from '../../lib/lastRow'
import { type CaretPlace, caretNow, caretPlace, cellAtLetter, type Deck, lettersBeforeCell } from '../model'
import { isOnSelection, wordAround } from '../text/wordAround'

interface CellPlace {
  row: number
  col: number
  /** How many of the cell's letters stand before it. */
  at: number
}

/** A caret that is to stay behind its letter. */
interface Followed extends CellPlace {
  text: string
  place: CaretPlace | null
}

export const cellsIn = (root: HTMLElement | null) => [
  ...(root?.querySelectorAll<HTMLElement>('.cell-editor') ?? []),
]

/** Its row and its column: cells that others cover are not there. */
export const placeOf = ({ dataset: { place = '' } }: HTMLElement) => place.split(' ').map(Number)

export function caretIn(cell: HTMLElement): number {
  const selection = getSelection()
  if (!selection?.focusNode || !cell.contains(selection.focusNode)) return 0
  const before = document.createRange()
  before.selectNodeContents(cell)
  before.setEnd(selection.focusNode, selection.focusOffset)
  return before.toString().length + before.cloneContents().querySelectorAll('br').length
}

export function setCaret(cell: HTMLElement | undefined, at = Number.POSITIVE_INFINITY): void {
  if (!cell) return
  if (cell !== document.activeElement) cell.focus({ preventScroll: true })
  const text = cell.firstChild
  const isPlain = text instanceof Text && text === cell.lastChild
  if (isPlain) getSelection()?.collapse(text, Math.max(0, Math.min(at, text.length)))
  else getSelection()?.collapse(cell, cell.childNodes.length)
}

/** Nowhere where no such cell is open. */
export function setCaretAt(root: HTMLElement | null, { row, col, at }: CellPlace): void {
  setCaret(
    cellsIn(root).find(cell => placeOf(cell).join() === `${row},${col}`),
    at,
  )
}

/** The one that covers a place of the table: a merged cell stands at several. */
const cellAt = (cells: readonly HTMLElement[], row: number, col: number) =>
  cells.find(cell => {
    const [top, left] = placeOf(cell)
    const { rowSpan, colSpan } = cell.closest<HTMLTableCellElement>('td, th')!
    return row >= top && row < top + rowSpan && col >= left && col < left + colSpan
  })

/** To the next line of a cell, and from its last one to the cell below; or up. */
export function moveByLine(cells: readonly HTMLElement[], cell: HTMLElement, isDown: boolean): void {
  const selection = getSelection()
  if (!selection?.rangeCount) return
  if (isDown) selection.collapseToEnd()
  else selection.collapseToStart()
  const placeNow = () => {
    const { focusNode, focusOffset } = selection
    const [caret] = selection.getRangeAt(0).getClientRects() // none in an empty line
    return { focusNode, focusOffset, caret }
  }
  const was = placeNow()
  selection.modify('move', isDown ? 'forward' : 'backward', 'line')
  const is = placeNow()
  // Where there is no other line, the browser goes to an end of this one.
  const isSameLine = was.caret && is.caret && was.caret.top === is.caret.top
  if (!isSameLine && (was.focusNode !== is.focusNode || was.focusOffset !== is.focusOffset)) return
  selection.collapse(was.focusNode, was.focusOffset)
  const [row, col] = placeOf(cell)
  const next = cellAt(
    cells,
    isDown ? row + cell.closest<HTMLTableCellElement>('td, th')!.rowSpan : row - 1,
    col,
  )
  if (!next) return
  setCaret(next)
  const { top, bottom, left, right } = next.getBoundingClientRect()
  const end = getComputedStyle(next).direction === 'rtl' ? left + 1 : right - 1
  const place = document.caretPositionFromPoint(was.caret?.left ?? end, isDown ? top + 1 : bottom - 1)
  if (place && next.contains(place.offsetNode)) selection.collapse(place.offsetNode, place.offset)
}

/** Takes the word under the pointer. Where that is beside the text, the caret goes there. */
export function takeWordAt({ clientX: x, clientY: y }: Pick<MouseEvent, 'clientX' | 'clientY'>): void {
  const cell = document.elementFromPoint(x, y)?.closest('td, th')?.querySelector<HTMLElement>('.cell-editor')
  if (!cell) return
  setCaret(cell)
  const letter = document.caretPositionFromPoint(x, y)
  if (!letter || !cell.contains(letter.offsetNode)) return
  const { offsetNode: node, offset } = letter
  const [from, to] = (node instanceof Text && wordAround(node.data, offset)) || [offset, offset]
  getSelection()?.setBaseAndExtent(node, from, node, to)
  if (!isOnSelection({ clientX: x, clientY: y })) getSelection()?.collapse(node, offset)
}

/** The row that the caret is in. */
export interface OwnRow {
  row: number
  does: InLastRow
}

/** When others type before the caret, or move its row, it stays behind its letter. */
export function useTableCaret(
  root: RefObject<HTMLElement | null>,
  own: RefObject<OwnRow>,
  deck: Deck,
  slideId: string,
  id: string,
) {
  useLayoutEffect(() => {
    const { ydoc } = deck
    const rows = () => deck.element(slideId, id)?.table?.rows ?? []
    const caret = () => {
      const cell = cellsIn(root.current).find(each => each === document.activeElement)
      if (!cell) return null
      const [row, col] = placeOf(cell)
      return { row, col, at: caretIn(cell) }
    }
    let count = 0
    let before: Followed | null = null
    /** The same of what has just arrived: its rows may lack cells, until the program evens them at once. */
    let arrived: Followed | null = null
    /** What follows from a change is one with it. */
    let last: Y.Transaction | null = null
    const onBefore = (change: Y.Transaction) => {
      const isFollowing = !!last
      last = change
      if (isFollowing) return
      count = rows().length
      const isEvening = change.local && !deck.undo.trackedOrigins.has(change.origin)
      const now = change.local ? null : caret()
      before = isEvening ? arrived : now && { ...now, text: rows()[now.row]?.[now.col] ?? '', place: null }
      if (isEvening) return
      arrived = before
      queueMicrotask(() => {
        arrived = null
      })
      const letters = before && deck.letters(slideId, id)
      if (!before || !letters) return
      const index = lettersBeforeCell(rows(), before.row, before.col) + before.at
      // At a cell's start the letter behind the caret counts: the one before it is the end of another cell.
      before.place = before.at
        ? caretPlace(letters, index)
        : { letter: Y.createRelativePositionFromTypeIndex(letters, index) }
    }
    const placeNow = ({ row, col, at, text, place }: Followed): CellPlace => {
      const letters = deck.letters(slideId, id)
      const index = place && letters && caretNow(letters, place)
      if (index !== null) {
        const there = cellAtLetter(rows(), index)
        // Another cell may have taken these words, and then stands where they were.
        const isHandedOn = !there.at && rows()[there.row]?.[there.col]?.startsWith(text.slice(0, at))
        return isHandedOn ? { ...there, at } : there
      }
      const now = rows()[row]?.[col] ?? '' // nobody had written there yet
      return { row, col, at: now.startsWith(text.slice(0, at)) ? at : at + now.length - text.length }
    }
    const onAfter = (change: Y.Transaction) => {
      if (change !== last) return
      last = null
      if (change.local && rows().length > count) {
        const { row, does } = own.current
        const isLast = row === rows().length - 1
        own.current.does = inLastRow(does, { isSame: true, isLast, isWritten: false, isAdded: true })
      }
      if (!before) return
      const { row, col, at } = placeNow(before)
      before = null
      own.current.row = row
      flushSync(() => undefined) // the cells show what has arrived
      const now = caret()
      if (now?.row === row && now.col === col && now.at === at) return
      setCaretAt(root.current, { row, col, at })
    }
    ydoc.on('beforeTransaction', onBefore)
    ydoc.on('afterTransaction', onAfter)
    return () => {
      ydoc.off('beforeTransaction', onBefore)
      ydoc.off('afterTransaction', onAfter)
    }
  }, [root, own, deck, slideId, id])
}
