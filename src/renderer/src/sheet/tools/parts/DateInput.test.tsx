// @vitest-environment happy-dom

import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { DateInput } from './DateInput'

// Types a text into the date field as a user would, then checks what is stored and shown, first
// with the focus still in the field and then after it leaves. The flag tells React that updates
// are wrapped in `act`.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

// The same 1/4/2026 is 1 April in British order and 4 January in American, while dots mean day
// first in both. An unfinished date is stored as typed.
test.each([
  ['en-GB', '1/4/2026', '2026-04-01', '1/4/2026'],
  ['en-US', '1/4/2026', '2026-01-04', '1/4/2026'],
  ['en-US', '1.4.2026', '2026-04-01', '4/1/2026'],
  ['en-US', '١/٤/٢٠٢٦', '2026-01-04', '1/4/2026'],
  ['en-US', '1/4/', '1/4/', '1/4/'],
] as const)('among dates as in %s, a field takes %s for %s', async (order, typed, stored, shown) => {
  let value = ''
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const draw = () => root.render(<DateInput value={value} order={order} onChange={change} />)
  const change = (next: string) => {
    value = next
    draw()
  }
  await act(draw)
  const [field, calendar] = document.querySelectorAll('input')
  // React replaces the `value` setter on the element itself, so the prototype's is called;
  // otherwise the input event would seem to change nothing.
  const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!
  await act(() => {
    field.focus()
    set!.call(field, typed)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  expect([value, field.value]).toEqual([stored, typed])
  await act(() => field.blur())
  expect([field.value, calendar.value]).toEqual([shown, stored === typed ? '' : stored])
  await act(() => root.unmount())
})
