// @vitest-environment happy-dom

import { act, useLayoutEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { changeTable } from '../insert'
import { type Deck, TYPING, themeOf } from '../model'
import { deckWith, el, exchange, secondDevice, slideOf } from '../testing/decks'
import { TableEditor } from './TableEditor'

const tableOf = (deck: Deck) => deck.element('a', 't')!.table!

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

function Editor({ deck }: { deck: Deck }) {
  const [, draw] = useState(0)
  const [row, setRow] = useState(0)
  useLayoutEffect(() => {
    const redraw = () => draw(n => n + 1)
    deck.ydoc.on('afterTransaction', redraw)
    return () => deck.ydoc.off('afterTransaction', redraw)
  }, [deck])
  return (
    <TableEditor
      el={deck.element('a', 't')!}
      theme={themeOf(deck.theme)}
      deck={deck}
      slideId="a"
      onCell={(r, c, text) => write(deck, r, c, text)}
      onFocusCell={setRow}
      onAddRow={() => addRow(deck, row)}
      onExit={() => undefined}
    />
  )
}

test('Tab behind the last cell leads into a new row, and not into one that somebody else has added there', () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const here = deckWith([slideOf('a', [el('t', { kind: 'table', table: { rows: [['Ali', 'plan']] } })])])
  const there = secondDevice(here)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  act(() => root.render(<Editor deck={here} />))
  const cells = () => [...document.querySelectorAll<HTMLElement>('.cell-editor')]
  const focused = () => document.activeElement as HTMLElement
  const tab = () =>
    act(() => focused().dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true })))
  const type = (text: string) =>
    act(() => {
      focused().textContent = text
      focused().dispatchEvent(new InputEvent('input', { bubbles: true }))
    })
  const meet = () => act(() => exchange(here, there))

  tab()
  addRow(there, 0)
  write(there, 1, 0, 'Huda')
  meet()
  for (const words of ['Omar', 'sums']) {
    tab()
    type(words)
  }
  // One that comes in above moves his row down.
  meet()
  addRow(there, 0)
  write(there, 1, 0, 'Rim')
  meet()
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
  type('sum')
  tab()
  expect(focused().textContent).toBe('Sami')
  expect(tableOf(here).rows).toEqual(rows.with(2, ['Omar', 'sum']))
  act(() => root.unmount())
})
