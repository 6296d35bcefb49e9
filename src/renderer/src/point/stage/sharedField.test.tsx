// @vitest-environment happy-dom

import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { TYPING } from '../model'
import { deckWith, exchange, secondDevice, slideOf } from '../testing/decks'
import { NotesField } from './NotesField'

// Mounts the notes field on one of two decks that stand for two devices, lets the other deck
// write, and reads the outcome from the textarea itself. Changes cross only when exchange is
// called, so each case decides what the field knows and when.
test.each([
  ['before anyone has typed there', false],
  ['after both have typed there', true],
])('the caret keeps its place among the letters of others, %s', (_case, isTyped) => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const here = deckWith([slideOf('a', [], { notes: 'the pump' })])
  const there = secondDevice(here)
  if (isTyped) here.setSlide('a', { notes: 'the pumps' }, TYPING, 9)
  exchange(here, there)

  const root = createRoot(document.body.appendChild(document.createElement('div')))
  act(() => root.render(<NotesField deck={here} slideId="a" />))
  const field = document.querySelector('textarea')!
  field.focus()
  field.setSelectionRange(3, 3)
  // The six letters of "Today " land before the caret, so 3 becomes 9, whichever way the field
  // finds its new place.
  const { notes = '' } = there.slide('a')!
  there.setSlide('a', { notes: `Today ${notes}` }, TYPING, 6)
  act(() => exchange(here, there))
  expect(field.value).toBe(`Today ${notes}`)
  expect(field.selectionStart).toBe(9)
  // The next test takes the first textarea in the document, so this one must be gone by then.
  act(() => root.unmount())
})

test('an empty line of notes begins where the others do, unless these differ', () => {
  const sideOf = (notes: string) => {
    const root = createRoot(document.body.appendChild(document.createElement('div')))
    const deck = deckWith([slideOf('a', [], { notes })])
    act(() => root.render(<NotesField deck={deck} slideId="a" dir="auto" />))
    const { dir } = document.querySelector('textarea')!
    act(() => root.unmount())
    return dir
  }
  // Only lines that agree give a side; a line of digits after an Arabic one leaves it at auto.
  expect(['سطر\n', 'line\n', 'سطر\nline\n', 'سطر\n1948\n', ''].map(sideOf)).toEqual([
    'rtl',
    'ltr',
    'auto',
    'auto',
    'auto',
  ])
})
