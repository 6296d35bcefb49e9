// @vitest-environment happy-dom
import { afterEach, beforeAll, expect, test } from 'vitest'
import { startRegionKeys } from './regions'

beforeAll(startRegionKeys)
afterEach(() => document.body.replaceChildren())

const open = () => {
  document.body.innerHTML = `<div class="ribbon"><div class="rb-panel">
      <button id="bold"></button><button id="menu" aria-haspopup="true"></button>
      <select id="size"><option>11</option></select></div></div>
    <div data-region="document"><button id="find"></button>
      <div id="text" contenteditable="true" tabindex="0"></div></div>
    <button id="zoom"></button>`
  document.getElementById('text')!.focus()
}
const focusAfter = (id: string, event: Event) => {
  const element = document.getElementById(id)!
  element.focus()
  element.dispatchEvent(event)
  return document.activeElement!.id
}

test('a command that a key chose in the ribbon finds the focus in the document', () => {
  open()
  const press = () => new MouseEvent('click', { bubbles: true, detail: 0 })
  expect([focusAfter('bold', press()), focusAfter('menu', press())]).toEqual(['text', 'menu'])
})

test('a choice in a list of the ribbon ends in the document, also of what was chosen already', () => {
  open()
  const click = (detail: number) => new MouseEvent('click', { bubbles: true, detail })
  const change = new Event('change', { bubbles: true })
  const [opened, same, other] = [click(1), click(0), change].map(event => focusAfter('size', event))
  expect([opened, same, other]).toEqual(['size', 'text', 'text'])
})

test('Ctrl+A in a list leaves the keyboard there, and the selected text alone', () => {
  open()
  const key = () =>
    new KeyboardEvent('keydown', { key: 'a', code: 'KeyA', ctrlKey: true, bubbles: true, cancelable: true })
  const [inList, inText] = [key(), key()]
  expect([focusAfter('size', inList), focusAfter('text', inText)]).toEqual(['size', 'text'])
  expect([inList.defaultPrevented, inText.defaultPrevented]).toEqual([true, false])
})

test('a letter that is typed on a tab goes into the text, but not over selected words or a cell', () => {
  open()
  document.body.insertAdjacentHTML(
    'afterbegin',
    '<div class="ribbon"><div class="rb-tabs"><button id="tab" role="tab"></button></div></div>',
  )
  const text = document.getElementById('text')!
  text.textContent = 'words'
  const type = (from: HTMLElement) => {
    from.focus()
    const letter = new KeyboardEvent('keydown', { key: 'h', bubbles: true, cancelable: true })
    return [focusAfter('tab', letter), letter.defaultPrevented]
  }
  getSelection()!.collapse(text.firstChild, 1)
  expect(type(text)).toEqual(['text', false])
  getSelection()!.selectAllChildren(text)
  expect(type(text)).toEqual(['tab', true])
  text.parentElement!.innerHTML = '<textarea id="cell" data-over-cell></textarea>'
  expect(type(document.getElementById('cell')!)).toEqual(['tab', true])
})

test('F6 goes to the entry that is current, not to where it was in another', () => {
  open()
  const entry = (id: string) => `<li aria-current="${id === 'second'}"><input id="${id}"></li>`
  document.body.insertAdjacentHTML(
    'beforeend',
    `<ol data-region="pane">${['first', 'second'].map(entry).join('')}</ol>`,
  )
  document.getElementById('first')!.focus()
  const next = new KeyboardEvent('keydown', { key: 'F6', bubbles: true, cancelable: true })
  expect(focusAfter('bold', next)).toBe('second')
})

test('Tab goes round the text, where the next one would write', () => {
  open()
  const tab = (shiftKey: boolean) =>
    new KeyboardEvent('keydown', { key: 'Tab', shiftKey, bubbles: true, cancelable: true })
  expect([focusAfter('find', tab(false)), focusAfter('zoom', tab(true))]).toEqual(['zoom', 'find'])
})
