// @vitest-environment happy-dom

import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { ChartDialog } from './ChartDialog'
import { NEW_DRAWINGS } from './newDrawings'

test('Enter goes down the figures of a chart, and from the last one on it is the dialog’s', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const nothing = () => undefined
  await act(() =>
    root.render(
      <ChartDialog isChange spec={NEW_DRAWINGS.chart} onDone={nothing} onClose={nothing} notify={nothing} />,
    ),
  )
  const cells = [...document.querySelectorAll<HTMLInputElement>('.chart-grid input')]
  const press = async (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    await act(() => document.activeElement!.dispatchEvent(event))
    return [cells.indexOf(document.activeElement as HTMLInputElement), event.defaultPrevented]
  }
  cells[2].focus()
  expect(await press('Enter')).toEqual([5, true])
  expect(await press('ArrowUp')).toEqual([2, true])
  cells.at(-1)!.focus()
  expect(await press('Enter')).toEqual([cells.length - 1, false])
  await act(() => root.unmount())
})
