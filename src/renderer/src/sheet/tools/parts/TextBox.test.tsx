// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { TextBox } from './TextBox'

// React wants this flag before `act` is used outside a test library, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/**
 * Reports the text of each render, so the test can compare the state, which has no marks, with the
 * box, which has them.
 */
function Dialog({ first, onText }: { first: string; onText: (text: string) => void }) {
  const [text, setText] = useState(first)
  onText(text)
  return <TextBox label="x" value={text} onChange={setText} />
}

test('a formula with Arabic pieces has marks in its box alone, and the caret stays behind what was typed', () => {
  let value = ''
  const keep = (text: string) => {
    value = text
  }
  const place = document.body.appendChild(document.createElement('div'))
  const shown = createRoot(place)
  onTestFinished(() => act(() => shown.unmount()))
  act(() => shown.render(<Dialog first={'=IF(A1="ناجح","راسب")'} onText={keep} />))
  const box = place.querySelector('input')!
  expect(box.value).toBe('=IF(A1="ناجح"\u200e,"راسب"\u200e)')
  const at = box.value.indexOf(',') + 1
  act(() => {
    // The prototype's setter gets past React's own tracking of the element's value; a plain
    // assignment would make the input event look like no change.
    Reflect.set(HTMLInputElement.prototype, 'value', box.value.replace(',', ',B1&'), box)
    box.setSelectionRange(at + 3, at + 3)
    box.dispatchEvent(new Event('input', { bubbles: true }))
  })
  // The comma is at 14, behind the first mark, so `at` is 15 and the caret belongs at 18, after
  // the three typed characters.
  expect([value, box.selectionStart]).toEqual(['=IF(A1="ناجح",B1&"راسب")', at + 3])
})
