// @vitest-environment happy-dom

import { act, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { changeTable } from '../insert'
import { type Deck, TYPING, themeOf } from '../model'
import { deckWith, el, exchange, secondDevice, slideOf } from '../testing/decks'
import { usePassedRows } from './passedRows'
import { TableEditor } from './TableEditor'

const tableOf = (deck: Deck) => deck.element('a', 't')!.table!

/**
 * Patches the whole table, since a cell has no patch of its own. `with` copies the list of rows
 * and the one row, so the table that was read from the deck stays as it was.
 */
function write(deck: Deck, row: number, col: number, text: string): void {
  const table = tableOf(deck)
  deck.updateEl(
    'a',
    't',
    { table: { ...table, rows: table.rows.with(row, table.rows[row].with(col, text)) } },
    TYPING,
  )
}

function addRow(deck: Deck, row: number): void {
  deck.updateEl('a', 't', changeTable(deck.element('a', 't')!, 'rowBelow', { row, col: 0 })!)
}

/**
 * `usePassedRows` has to run above the early return: it goes on following the deck while no editor
 * is open, which the case of the table still to be opened relies on.
 */
function Editor({ deck, isOpen }: { deck: Deck; isOpen: boolean }) {
  const passed = usePassedRows(deck, 'a')
  const [, draw] = useState(0)
  // Follows the focus through `onFocusCell`, so a row that Tab asks for comes in right below the
  // focused one.
  const [row, setRow] = useState(0)
  // Draws within the change itself. `TableEditor` looks up its cells straight after adding a row,
  // and would not find the new ones if the drawing came later.
  useLayoutEffect(() => deck.observe(() => flushSync(() => draw(n => n + 1))), [deck])
  if (!isOpen) return null
  return (
    <TableEditor
      el={deck.element('a', 't')!}
      theme={themeOf(deck.theme)}
      deck={deck}
      slideId="a"
      passed={passed}
      onCell={(r, c, text) => write(deck, r, c, text)}
      onFocusCell={setRow}
      onAddRow={() => addRow(deck, row)}
      onExit={() => undefined}
    />
  )
}

// `setSystemTime` shifts the date even where no fake timers run, and the shift would last into the
// next test.
afterEach(() => void vi.useRealTimers())

/** Two people at one table, and the keys of the one who is here. */
function open(rows: string[][], isOpen = true) {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const here = deckWith([slideOf('a', [el('t', { kind: 'table', table: { rows } })])])
  // The two decks share nothing until `meet`, so what either does before it counts as done at the
  // same time.
  const there = secondDevice(here)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const show = (isOpen: boolean) => act(() => root.render(<Editor deck={here} isOpen={isOpen} />))
  show(isOpen)
  const focused = () => document.activeElement as HTMLElement
  return {
    here,
    there,
    focused,
    // Looked up anew at each call, row by row. In a table of two columns, cell 3 is the second of
    // row 1, and cell 5 the second of row 2.
    cells: () => [...document.querySelectorAll<HTMLElement>('.cell-editor')],
    tab: () =>
      act(() => focused().dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }))),
    // Replaces all the text of the focused cell. The event must bubble, as React listens at the
    // root.
    type: (text: string) =>
      act(() => {
        focused().textContent = text
        focused().dispatchEvent(new InputEvent('input', { bubbles: true }))
      }),
    meet: () => act(() => exchange(here, there)),
    edit: () => show(true),
    close: () => act(() => root.unmount()),
  }
}

test('Tab behind the last cell leads into a new row, and not into one that somebody else has added there', () => {
  const { here, there, focused, cells, tab, type, meet, close } = open([['Ali', 'plan']])
  // Opening has put the caret into the first cell, so this only leads to "plan", the last one.
  tab()
  addRow(there, 0)
  write(there, 1, 0, 'Huda')
  meet()
  for (const words of ['Omar', 'sums']) {
    // The first Tab leaves row 0 and adds a row above Huda's, though hers is already there. The
    // second only goes from cell 2 to cell 3 of that new row.
    tab()
    type(words)
  }
  // One that comes in above moves his row down.
  meet()
  addRow(there, 0)
  write(there, 1, 0, 'Rim')
  meet()
  // Omar's row is now row 2 and Huda's row 3. Sami must get a row between them, not write over her
  // name.
  tab()
  type('Sami')
  const rows = [
    ['Ali', 'plan'],
    ['Rim', ''],
    ['Omar', 'sums'],
    ['Sami', ''],
    ['Huda', ''],
  ]
  expect(tableOf(here).rows).toEqual(rows)

  // Whoever only corrects a row among others goes on in the next one.
  act(() => cells()[5].focus())
  // Row 2 was entered anew and has others below it, so Tab goes from cell 5 to cell 6, Sami's, and
  // adds nothing.
  type('sum')
  tab()
  expect(focused().textContent).toBe('Sami')
  expect(tableOf(here).rows).toEqual(rows.with(2, ['Omar', 'sum']))
  close()
})

// Four names mean that Tab has added a row above Huda's. Three mean that it went into hers, where
// "Omar" replaced her name.
test.each([
  ['just', 0, true, ['Ali', 'Rim', 'Omar', 'Huda']],
  ['just, with the table still to be opened,', 0, false, ['Ali', 'Rim', 'Omar', 'Huda']],
  ['long', 5, true, ['Ali', 'Rim', 'Omar']],
])('whoever comes into a row that others have %s added theirs below', (_name, seconds, isOpen, names) => {
  const rows = [
    ['Ali', 'plan'],
    ['Rim', 'sums'],
  ]
  const { here, there, cells, tab, type, meet, edit, close } = open(rows, isOpen)
  addRow(there, 1)
  write(there, 2, 0, 'Huda')
  meet()
  vi.setSystemTime(Date.now() + seconds * 1000)
  edit()
  act(() => cells()[3].focus())
  tab()
  type('Omar')
  expect(tableOf(here).rows.map(([name]) => name)).toEqual(names)
  close()
})

test('Tab goes on in the row that the user himself has added below the last one', () => {
  const { here, cells, tab, type, close } = open([['Ali', 'plan']])
  act(() => cells()[1].focus())
  type('sums')
  // This row comes from outside the editor's own Tab. The next Tab must find it, and not add a
  // third.
  act(() => addRow(here, 0))
  tab()
  type('Huda')
  expect(tableOf(here).rows).toEqual([
    ['Ali', 'sums'],
    ['Huda', ''],
  ])
  close()
})

test('whoever writes in a row of his own goes on in his cell when another has added a column before it', () => {
  const { here, there, focused, cells, type, close } = open([['Ali', 'plan']])
  act(() => addRow(here, 0))
  act(() => cells()[3].focus())
  type('sums')
  there.updateEl('a', 't', changeTable(there.element('a', 't')!, 'colBefore', { row: 0, col: 1 })!)
  // The other has not heard of that row yet, and gives it no cell.
  act(() => Y.applyUpdate(here.ydoc, Y.encodeStateAsUpdate(there.ydoc), 'server'))
  // The new row came with two cells, and the other's change makes three columns. The empty cell
  // goes in at column 1, so "sums" moves from place "1 1" to "1 2", and the focus with it.
  expect(tableOf(here).rows).toEqual([
    ['Ali', '', 'plan'],
    ['', '', 'sums'],
  ])
  expect([focused().dataset.place, focused().textContent]).toEqual(['1 2', 'sums'])
  close()
})
