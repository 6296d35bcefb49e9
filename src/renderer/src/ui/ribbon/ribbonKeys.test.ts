// @vitest-environment happy-dom
import type { KeyboardEvent } from 'react'
import { expect, test } from 'vitest'
import { ribbonKeys } from './ribbonKeys'

test('a typed size opens its list, which takes the next digits too', () => {
  document.body.innerHTML = '<div class="rb-group"><select></select></div>'
  const target = document.querySelector('select')!
  const opened: string[] = []
  for (const key of ['2', ' ', 'F6']) {
    target.showPicker = () => opened.push(key)
    ribbonKeys({ key, target } as unknown as KeyboardEvent<HTMLElement>)
  }
  expect(opened).toEqual(['2'])
})
