// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { ControllerContext } from '../../commands'
import { shiftCells } from '../../model/positions'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { NameBox } from './NameBox'

// React expects this flag wherever `act` is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

test('what is typed in the name box stays while another inserts rows above; an untouched name follows its cell', async () => {
  const { here, there } = twoWindows([['a'], ['b'], ['c']])
  const { ctl, select } = screenOf(here.book)
  select('A3')
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => act(() => root.unmount()))
  const box = () => document.querySelector<HTMLInputElement>('.name-box')!
  // One row goes in at the top of the other window's sheet, so the selected A3 becomes A4, then A5
  // on the second call.
  const insert = () => act(async () => void shiftCells(there.book, there.sheet, 'rows', 0, 1))
  act(() =>
    root.render(
      <ControllerContext value={ctl}>
        <NameBox />
      </ControllerContext>,
    ),
  )
  act(() => box().focus())
  await insert()
  // Selected: the next letter takes its place.
  expect([box().value, box().selectionStart, box().selectionEnd]).toEqual(['A4', 0, 2])
  // Set without an input event: the box finds typing only by comparing its value with its default,
  // here B1 with A4.
  box().value = 'B1'
  await insert()
  expect(box().value).toBe('B1')
  // Leaving without Enter drops B1 and shows the selection's name after both inserts.
  act(() => box().blur())
  expect(box().value).toBe('A5')
})
