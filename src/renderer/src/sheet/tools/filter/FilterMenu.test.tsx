// @vitest-environment happy-dom

import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { ControllerContext } from '../../commands'
import { shiftCells } from '../../model/positions'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { FILTER_MENU } from './FilterMenu'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

test('an open filter menu filters its own column, wherever others have moved that, and closes when it is gone', async () => {
  const { here, there } = twoWindows([
    ['Name', 'Group'],
    ['tea', 'hot'],
    ['cola', 'cold'],
  ])
  const { ctl, cmd, select } = screenOf(here.book)
  Element.prototype.checkVisibility ??= () => true
  select('B2')
  cmd.toggleFilter()
  let isOpen = true
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => act(() => root.unmount()))
  const settle = () => act(() => new Promise(done => setTimeout(done, 50)))
  const { View } = FILTER_MENU
  act(() =>
    root.render(
      <ControllerContext value={ctl}>
        <View
          args={{ col: 1, x: 0, y: 0 }}
          onClose={() => {
            isOpen = false
          }}
        />
      </ControllerContext>,
    ),
  )
  await settle()
  const labels = () => [...document.querySelectorAll('.tick-list label')].map(label => label.textContent)
  const offered = labels()
  expect(offered).toHaveLength(3)
  await act(() => document.querySelectorAll<HTMLInputElement>('.tick-list input')[1].click())
  act(() => void shiftCells(there.book, there.sheet, 'cols', 0, 1))
  await settle()
  expect(labels()).toEqual(offered)
  await act(() => document.querySelector<HTMLButtonElement>('.filter-menu button[type=submit]')!.click())
  expect(here.sheet.field('filter')?.criteria).toEqual({ 2: [offered[2]] })
  isOpen = true
  act(() => void shiftCells(there.book, there.sheet, 'cols', 2, -1))
  await settle()
  expect(isOpen).toBe(false)
})
