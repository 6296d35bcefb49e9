// @vitest-environment happy-dom

import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DialogProvider } from '../ui'
import { ChartDialog } from './ChartDialog'
import { NEW_DRAWINGS } from './newDrawings'

// Tells React that this environment uses act, so that it does not warn about updates in the tests.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

async function open(onClose = () => undefined as void) {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => act(() => root.unmount()))
  const nothing = () => undefined
  await act(() =>
    root.render(
      <DialogProvider>
        <ChartDialog isChange spec={NEW_DRAWINGS.chart} onDone={nothing} onClose={onClose} notify={nothing} />
      </DialogProvider>,
    ),
  )
  // In document order, row by row: three inputs to a row, as the step from 2 to 5 below shows.
  const cells = [...document.querySelectorAll<HTMLInputElement>('.chart-grid input')]
  const press = async (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    // The key goes to whatever has the focus at that moment, which may be a cell or an open
    // question.
    await act(async () => void document.activeElement!.dispatchEvent(event))
    // Where the focus is afterwards, as an index into the cells or -1 outside them, and whether
    // the key was used up.
    return [cells.indexOf(document.activeElement as HTMLInputElement), event.defaultPrevented]
  }
  return { cells, press }
}

test('Enter goes down the figures of a chart, and from the last one on it is the dialog’s', async () => {
  const { cells, press } = await open()
  cells[2].focus()
  expect(await press('Enter')).toEqual([5, true])
  expect(await press('ArrowUp')).toEqual([2, true])
  cells.at(-1)!.focus()
  // On the last figure the focus stays and the key is not prevented, so the dialog can still act
  // on it.
  expect(await press('Enter')).toEqual([cells.length - 1, false])
})

test('Escape takes back a figure of a chart, and asks before it loses the others', async () => {
  const onClose = vi.fn()
  const { cells, press } = await open(onClose)
  const type = (cell: HTMLInputElement, text: string) =>
    act(() => {
      cell.focus()
      // React keeps track of the value through a setter on the element itself. Calling the
      // prototype's setter goes past it, so the input event counts as a real change.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(cell, text)
      cell.dispatchEvent(new Event('input', { bubbles: true }))
    })
  const question = () => document.querySelector('#questions .modal')
  const { value } = cells[5]
  await type(cells[4], '123')
  await type(cells[5], '9')
  await press('Escape')
  // The first Escape restores only the focused cell; the 123 typed earlier stays, and nothing is
  // asked.
  expect([cells[4].value, cells[5].value, question()]).toEqual(['123', value, null])
  await press('Escape')
  expect(question()).not.toBeNull()
  await press('Escape')
  // The third Escape closes the question alone: the dialog stays open and onClose has not been
  // called.
  expect([question(), onClose.mock.calls.length]).toEqual([null, 0])
})
