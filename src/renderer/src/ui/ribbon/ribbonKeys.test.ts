// @vitest-environment happy-dom
import type { KeyboardEvent } from 'react'
import { expect, test } from 'vitest'
import { ribbonKeys } from './ribbonKeys'

// Of the three keys, '2' alone may reach showPicker. The space is one character too but is ruled
// out by name, and 'F6' is longer than one character.
test('a typed size opens its list, which takes the next digits too', () => {
  document.body.innerHTML = '<div class="rb-group"><select></select></div>'
  const target = document.querySelector('select')!
  const opened: string[] = []
  for (const key of ['2', ' ', 'F6']) {
    // Set anew on each pass, so the recorder holds that pass's key.
    target.showPicker = () => opened.push(key)
    // A bare object is enough: none of these keys gets as far as preventDefault, and with no
    // modifier set isChord never calls getModifierState.
    ribbonKeys({ key, target } as unknown as KeyboardEvent<HTMLElement>)
  }
  expect(opened).toEqual(['2'])
})

// Going forward, 'menu' is no field and leads to the first control of the next group, 'across'
// skips the plain button for 'up', and 'up', the last field, leads on to 'more'.
test('Tab goes through the fields of a group as in a form, then to the next group', () => {
  const field = (id: string) => `<input id="${id}">`
  document.body.innerHTML = `<div class="rb-panel">
    <div class="rb-group"><button id="menu"></button>${field('across')}<button></button>${field('up')}</div>
    <div class="rb-group"><button id="more"></button>${field('cells')}</div></div>
    <div data-region="document">${field('text')}</div>`
  const after = (id: string, shiftKey = false) => {
    const target = document.getElementById(id)!
    target.focus()
    ribbonKeys({
      key: 'Tab',
      shiftKey,
      target,
      preventDefault: () => undefined,
    } as unknown as KeyboardEvent<HTMLElement>)
    return document.activeElement!.id
  }
  expect(['menu', 'across', 'up'].map(id => after(id))).toEqual(['more', 'up', 'more'])
  // Backwards from 'cells' there is no earlier field, so the group before is entered at its first
  // control, the button 'menu', and not at its last field.
  expect([after('up', true), after('cells', true)]).toEqual(['across', 'menu'])
  // Every Tab above left a focusin listener that lives for 300 ms. They run in the order they were
  // added, so the one for 'menu' has the last word.
  document.getElementById('text')!.focus() // as the command of the field that was left does
  expect(document.activeElement!.id).toBe('menu')
})

test('the arrow keys go on from a list that fills its row', () => {
  document.body.innerHTML =
    '<div class="rb-group" style="direction: rtl"><select id="format"></select><button id="money"></button></div>'
  const after = (id: string, key: string) => {
    const target = document.getElementById(id)!
    target.focus()
    const event = { key, target, preventDefault: () => undefined }
    ribbonKeys(event as unknown as KeyboardEvent<HTMLElement>)
    return document.activeElement!.id
  }
  // There is no layout in this environment, so the boxes are given by hand: the same width from 0
  // to 100, one at 0 to 20 and the other at 30 to 50, which makes two rows.
  const box = (top: number) => () => ({ left: 0, right: 100, top, bottom: top + 20 }) as DOMRect
  document.getElementById('format')!.getBoundingClientRect = box(0)
  document.getElementById('money')!.getBoundingClientRect = box(30)
  // In a right-to-left group ArrowLeft means one further in the order of the controls and
  // ArrowRight one back. Before the first control there is none, so the last press leaves the
  // focus on 'format'.
  expect([after('format', 'ArrowLeft'), after('money', 'ArrowRight'), after('format', 'ArrowRight')]).toEqual(
    ['money', 'format', 'format'],
  )
})
