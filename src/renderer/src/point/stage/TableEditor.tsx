// Typing in the cells of a table, which take plain text.

import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { trWith } from '../../i18n'
import { inLastRow } from '../../lib/lastRow'
import { sharesOf, sumOf } from '../insert'
import type { Deck, DeckTheme, SlideElement } from '../model'
import { type PassedRows, wasLast } from './passedRows'
import { TableView } from './render'
import { caretIn, cellsIn, moveByLine, type OwnRow, placeOf, setCaret, useTableCaret } from './tableCaret'
import { drawnRows } from './tableHeight'

export interface RowHeights {
  heights: number[] | undefined
  h: number
}

interface TableEditorProps {
  el: SlideElement
  theme: DeckTheme
  deck: Deck
  slideId: string
  passed: PassedRows
  /** `caret` counts the cell's letters before it. `rows` are the heights that the words ask for, where those change. */
  onCell: (row: number, col: number, text: string, caret: number, rows?: RowHeights) => void
  onFocusCell: (row: number, col: number) => void
  onAddRow: () => void
  onExit: () => void
}

// biome-ignore lint/performance/useDomNodeTextContent: only it reads a <br> as a line break
const textIn = (cell: HTMLElement) => cell.innerText.replace(/\n$/, '')

const isLineKey = ({ key, shiftKey, ctrlKey, altKey, metaKey, nativeEvent }: KeyboardEvent) =>
  (key === 'ArrowDown' || key === 'ArrowUp') &&
  !(shiftKey || ctrlKey || altKey || metaKey || nativeEvent.isComposing)

const keyOf = ({ heights, h }: RowHeights) => [h, ...(heights ?? [])].join()

export function TableEditor(props: TableEditorProps) {
  const { el, theme, deck, slideId, passed, onCell, onFocusCell, onAddRow, onExit } = props
  const root = useRef<HTMLDivElement>(null)
  const rowHeights = useRowHeights(root, el)
  const cells = () => cellsIn(root.current)
  const own = useRef<OwnRow>({ row: -1, does: null })
  useTableCaret(root, own, deck, slideId, el.id)
  const goOn = (row: number, isWritten: boolean) => {
    const isSame = row === own.current.row
    const isEnd = row === placeOf(cells().at(-1)!)[0]
    const isLast = isEnd || (!isSame && wasLast(passed, row, deck, slideId, el.id))
    own.current = { row, does: inLastRow(own.current.does, { isSame, isLast, isWritten }) }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it opens
  useLayoutEffect(() => {
    setCaret(cells()[0])
  }, [])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) {
      event.preventDefault()
      onExit()
    } else if (event.key === 'Tab') {
      event.preventDefault()
      const all = cells()
      const cell = event.target as HTMLElement
      const next = all.indexOf(cell) + (event.shiftKey ? -1 : 1)
      const isAtEnd = !event.shiftKey && (next === all.length || placeOf(all[next])[0] !== placeOf(cell)[0])
      const isNewRow = isAtEnd && (next === all.length || !!own.current.does)
      if (isNewRow) flushSync(onAddRow)
      setCaret(cells()[next])
      // Whoever has just added a row himself sees what is there.
      if (isNewRow) {
        own.current.does = 'writes'
        passed.current = []
      }
    } else if (isLineKey(event)) {
      event.preventDefault()
      moveByLine(cells(), event.target as HTMLElement, event.key === 'ArrowDown')
    }
    // A press with Ctrl goes on to the canvas, whose undo covers the cells too.
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation()
  }

  return (
    <div
      ref={root}
      className="table-editor"
      onKeyDown={onKeyDown}
      onMouseDown={({ target }) => {
        if (target instanceof HTMLTableCellElement)
          setCaret(target.querySelector<HTMLElement>('.cell-editor') ?? undefined)
      }}
    >
      <TableView
        el={el}
        theme={theme}
        cell={(row, col, text) => (
          <Cell
            place={`${row} ${col}`}
            text={text}
            onInput={(typed, caret) => {
              goOn(row, true)
              onCell(row, col, typed, caret, rowHeights())
            }}
            onFocus={() => {
              goOn(row, false)
              onFocusCell(row, col)
            }}
          />
        )}
      />
    </div>
  )
}

/**
 * A row grows with its words, and goes back with them to what it had when typing began. Another font may need more room
 * than the table's file gives it: that is no change of the table.
 */
function useRowHeights(root: RefObject<HTMLElement | null>, { table, h }: SlideElement) {
  const began = useRef<RowHeights & { least: number[] }>(null)
  /** What typing has made of them. */
  const grown = useRef<RowHeights>(undefined)
  const count = table?.rows.length ?? 0
  const now = keyOf({ heights: table?.heights, h })
  // biome-ignore lint/correctness/useExhaustiveDependencies: when it opens, and when anything but typing changes them
  useLayoutEffect(() => {
    if (grown.current && keyOf(grown.current) === now) return
    const own = sharesOf(table?.heights, count).map(share => share * h)
    began.current = { heights: table?.heights, h, least: drawnRows(root.current, own) }
    grown.current = undefined
  }, [count, now])

  return (): RowHeights | undefined => {
    const { least, heights, h } = began.current!
    const drawn = drawnRows(root.current, least)
    const wasGrown = grown.current
    const isGrown = drawn.some((height, i) => height > least[i])
    grown.current = isGrown ? { heights: drawn, h: Math.round(sumOf(drawn)) } : undefined
    return grown.current ?? (wasGrown && { heights, h })
  }
}

interface CellProps {
  place: string
  text: string
  onInput: (text: string, caret: number) => void
  onFocus: () => void
}

function Cell({ place, text, onInput, onFocus }: CellProps) {
  const cell = useRef<HTMLDivElement>(null)
  const shown = useRef<string>(null)

  // Also the focused cell follows: a row added or removed above it puts another text in its place.
  useLayoutEffect(() => {
    if (!cell.current || text === shown.current) return
    shown.current = text
    cell.current.textContent = text
    if (cell.current === document.activeElement) setCaret(cell.current)
  }, [text])

  return (
    <div
      ref={cell}
      className="cell-editor"
      role="textbox"
      aria-label={trWith('خلية {0}-{1}', ...place.split(' ').map(at => Number(at) + 1))}
      data-place={place}
      contentEditable="plaintext-only"
      onFocus={onFocus}
      onInput={event => {
        shown.current = textIn(event.currentTarget)
        onInput(shown.current, caretIn(event.currentTarget))
      }}
    />
  )
}
