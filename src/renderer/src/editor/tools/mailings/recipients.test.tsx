// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DialogProvider } from '../../../ui'
import { newList } from './lists'
import { RecipientsDialog } from './RecipientsDialog'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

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
  const type = (cell: HTMLInputElement, text: string) =>
    act(() => {
      cell.focus()
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(cell, text)
      cell.dispatchEvent(new Event('input', { bubbles: true }))
    })
  const pressEscape = () =>
    act(async () => {
      const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true })
      document.activeElement!.dispatchEvent(key)
    })
  type(name, 'Anna')
  type(company, 'Smth')
  await pressEscape()
  expect([name.value, company.value]).toEqual(['Anna', ''])
  expect(question()).toBeNull()
  await pressEscape()
  expect(question()).not.toBeNull()
  await pressEscape()
  expect(question()).toBeNull()
  expect(onClose).not.toHaveBeenCalled()
  type(name, '')
  type(company, '')
  await pressEscape()
  expect(onClose).toHaveBeenCalledOnce()
})
