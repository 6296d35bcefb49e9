// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { keepKeyboardHome } from './keyboard'

// Checks both sides of one rule: focusGrid leaves the keyboard with an input inside
// data-keeps-focus, yet takes it after a press elsewhere.
test('what keeps the keyboard, such as a name being typed, keeps it from the program, and not from a press on a cell', () => {
  const { book } = bookOf([])
  const { ctl } = screenOf(book, { onOpen: [keepKeyboardHome] })
  document.body.innerHTML = '<i></i><div data-keeps-focus><input><button></button></div><textarea></textarea>'
  onTestFinished(() => document.body.replaceChildren())
  const [cells, name, button] = ['i', 'input', 'button'].map(tag => document.querySelector<HTMLElement>(tag)!)
  ctl.focus.cell = document.querySelector('textarea')
  const press = (place: Element) => {
    // A dispatched event moves no focus by itself, so a change comes from the listener of
    // keepKeyboardHome or from focusGrid, in the order of a real press.
    place.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    ctl.focusGrid()
    return document.activeElement
  }
  name.focus()
  ctl.focusGrid()
  expect(document.activeElement).toBe(name)
  expect(press(button)).toBe(name)
  expect(press(cells)).toBe(ctl.focus.cell)
})
