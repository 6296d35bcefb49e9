// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { ControllerContext } from '../../commands'
import { shiftCells } from '../../model/positions'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { cellPick } from './picking'
import { RangeBox } from './RangeBox'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

function Box({ first }: { first: string }) {
  const [value, setValue] = useState(first)
  return <RangeBox label="x" value={value} onChange={setValue} />
}

test.each([
  ['A1:H9', 'A3:H11'],
  ['=$A$1:$B$2', '=$A$3:$B$4'],
  ['A1,Other!B2', 'A3,Other!B2'],
  ['Other!A1:H9', 'Other!A1:H9'],
  ['half a refer', 'half a refer'],
  ['', ''],
])('"%s" in an open dialog goes along with rows that another device inserts', (first, moved) => {
  const { here, there } = twoWindows([['a'], ['b']])
  here.book.addSheet('Other')
  const { ctl } = screenOf(here.book)
  const place = document.createElement('div')
  const shown = createRoot(place)
  onTestFinished(() => act(() => shown.unmount()))
  act(() =>
    shown.render(
      <ControllerContext value={ctl}>
        <Box first={first} />
      </ControllerContext>,
    ),
  )
  act(() => void shiftCells(there.book, there.sheet, 'rows', 0, 2))
  expect(place.querySelector('input')!.value).toBe(moved)
})

test('so does the box of a form that takes cells', () => {
  const { here, there } = twoWindows([['a'], ['b']])
  const { ctl } = screenOf(here.book)
  let text = 'A1:A2'
  onTestFinished(
    cellPick(ctl).watch(follow => {
      text = follow(text)
    }),
  )
  shiftCells(there.book, there.sheet, 'rows', 0, 2)
  expect(text).toBe('A3:A4')
})
