// @vitest-environment happy-dom

import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { TickList } from './TickList'

test.each([
  ['pa', undefined, ['Paper', 'Paint']],
  ['pa', ['Home'], ['Paper', 'Paint']],
  ['x', undefined, null],
  ['', undefined, null],
  ['1250.5', undefined, ['1,250.500']],
])('a search for "%s" where %j is ticked gives %j', async (search, checked, wanted) => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const box = document.body.appendChild(document.createElement('div'))
  const root = createRoot(box)
  let applied: string[] | null | undefined
  const values = ['Home', 'Paper', 'Paint', '1,250.500']
  await act(() =>
    root.render(
      <TickList
        values={values}
        checked={checked}
        onApply={texts => {
          applied = texts
        }}
        onClose={() => undefined}
      />,
    ),
  )
  const field = box.querySelector<HTMLInputElement>('input[type=search]')!
  await act(() => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, search)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await act(() => box.querySelector<HTMLButtonElement>('button[type=submit]')!.click())
  expect(applied).toEqual(wanted)
  await act(() => root.unmount())
})
