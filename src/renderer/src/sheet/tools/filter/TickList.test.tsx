// @vitest-environment happy-dom

import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { TickList } from './TickList'

const drawn = async (
  values: string[],
  checked?: string[],
  onApply: (texts: string[] | null) => void = () => undefined,
) => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  Element.prototype.checkVisibility ??= () => true
  const box = document.body.appendChild(document.createElement('div'))
  const root = createRoot(box)
  await act(() =>
    root.render(<TickList values={values} checked={checked} onApply={onApply} onClose={() => undefined} />),
  )
  return { box, root, field: box.querySelector<HTMLInputElement>('input[type=search]')! }
}

test.each([
  ['pa', undefined, ['Paper', 'Paint']],
  ['pa', ['Home'], ['Paper', 'Paint']],
  ['x', undefined, null],
  ['', undefined, null],
  ['1250.5', undefined, ['1,250.500']],
])('a search for "%s" where %j is ticked gives %j', async (search, checked, wanted) => {
  let applied: string[] | null | undefined
  const { box, root, field } = await drawn(['Home', 'Paper', 'Paint', '1,250.500'], checked, texts => {
    applied = texts
  })
  await act(() => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, search)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await act(() => box.querySelector<HTMLButtonElement>('button[type=submit]')!.click())
  expect(applied).toEqual(wanted)
  await act(() => root.unmount())
})

test('ticks stay with their values when others write, and go over to a new name', async () => {
  const applied: (string[] | null)[] = []
  const { box, root } = await drawn(['Cedar', 'Nile', 'Oasis'])
  const write = (values: string[]) =>
    act(() =>
      root.render(
        <TickList
          values={values}
          checked={undefined}
          onApply={texts => applied.push(texts)}
          onClose={() => undefined}
        />,
      ),
    )
  const press = (place: number) =>
    act(() => box.querySelectorAll<HTMLInputElement>('input[type=checkbox]')[place].click())
  const apply = () => act(() => box.querySelector<HTMLButtonElement>('button[type=submit]')!.click())
  await press(0)
  await press(2)
  await write(['Abydos', 'Cedar', 'Nile', 'Oasis'])
  await apply()
  await write(['Abydos', 'Cedar', 'Delta', 'Oasis'])
  await apply()
  expect(applied).toEqual([['Nile'], ['Delta']])
  await act(() => root.unmount())
})

test('arrow keys lead from the search to the last value of a long list, and to the first', async () => {
  const { root, field } = await drawn(Array.from({ length: 365 }, (_, i) => `day ${i + 1}`))
  const pressed = async (key: string) => {
    await act(() => field.focus())
    await act(() => field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })))
    return document.activeElement?.closest('label')?.textContent
  }
  expect([await pressed('ArrowUp'), await pressed('ArrowDown')]).toEqual(['day 365', '(تحديد الكل)'])
  await act(() => root.unmount())
})
