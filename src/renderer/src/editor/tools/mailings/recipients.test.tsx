// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DialogProvider } from '../../../ui'
import { newList } from './lists'
import { RecipientsDialog } from './RecipientsDialog'

// Drives RecipientsDialog in a simulated DOM with the input and keydown events that a user would
// cause. Both tests mount the dialog on a root of their own inside a DialogProvider, and address
// its cells as the inputs without a type attribute, four to a row. The helpers wrap their events
// in act, so React has rendered before the next assertion reads the page. The flag set here tells
// React that act is expected in this environment.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

const type = (cell: HTMLInputElement, text: string) =>
  act(() => {
    cell.focus()
    // React shadows the value property on the input itself to track changes. The prototype's
    // setter bypasses that, so the input event is seen as a real change; a plain assignment would
    // be ignored.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(cell, text)
    cell.dispatchEvent(new Event('input', { bubbles: true }))
  })
const press = (key: string) =>
  act(async () => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    // The key goes to whichever cell type() focused last. A dispatched Tab does not move the focus
    // natively, so any move comes from the dialog's own handler.
    document.activeElement!.dispatchEvent(event)
  })

test('Tab leads from the end of a typed list to a new recipient, and leaves no empty one', async () => {
  const onSave = vi.fn()
  const shown = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => act(() => shown.unmount()))
  act(() =>
    shown.render(
      <DialogProvider>
        <RecipientsDialog list={newList()} onSave={onSave} onClose={() => undefined} />
      </DialogProvider>,
    ),
  )
  const boxes = () => [...document.querySelectorAll<HTMLInputElement>('td input:not([type])')]
  // at(-4) and at(-1) are the first and last cells of the bottom row. They are looked up again
  // after Tab, when a new row has become the bottom one.
  for (const name of ['Anna', 'Omar']) {
    type(boxes().at(-4)!, name)
    type(boxes().at(-1)!, 'Dubai')
    await press('Tab')
    expect(document.activeElement).toBe(boxes().at(-4))
  }
  // The last cell of Anna's row, with Omar's below it: Tab goes to the next row's first cell.
  type(boxes()[3], 'Ajman')
  await press('Tab')
  expect(document.activeElement).toBe(boxes()[4])
  act(() => document.querySelector<HTMLElement>('.btn.primary')!.click())
  // The second Tab of the loop left a third, blank row behind; the saved list must not contain it.
  expect(onSave.mock.calls[0][0].rows.map(({ values }: { values: string[] }) => values)).toEqual([
    ['Anna', '', '', 'Ajman'],
    ['Omar', '', '', 'Dubai'],
  ])
})

test('Escape takes back a cell of a typed list, and asks before it loses the others', async () => {
  const onClose = vi.fn()
  const shown = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => act(() => shown.unmount()))
  act(() =>
    shown.render(
      <DialogProvider>
        <RecipientsDialog list={newList()} onSave={() => undefined} onClose={onClose} />
      </DialogProvider>,
    ),
  )
  const question = () => document.querySelector('#questions .modal')
  const [name, company] = document.querySelectorAll<HTMLInputElement>('td input:not([type])')
  type(name, 'Anna')
  type(company, 'Smth')
  // The focus is in the company cell, so 'Smth' goes while 'Anna' stays, and no question comes up
  // yet.
  await press('Escape')
  expect([name.value, company.value]).toEqual(['Anna', ''])
  expect(question()).toBeNull()
  // This cell has nothing left to take back, so Escape now means closing, which would lose 'Anna'.
  await press('Escape')
  expect(question()).not.toBeNull()
  // Here Escape answers the question with no: the question goes and the dialog stays open.
  await press('Escape')
  expect(question()).toBeNull()
  expect(onClose).not.toHaveBeenCalled()
  // With both cells blank there is nothing to lose, so a single Escape closes without asking.
  type(name, '')
  type(company, '')
  await press('Escape')
  expect(onClose).toHaveBeenCalledOnce()
})
