// @vitest-environment happy-dom
import { afterAll, expect, test, vi } from 'vitest'
import { startFieldUndo } from './fieldUndo'

// Undo runs in a timeout and a pause ends a step, so the tests move the clock by hand.
vi.useFakeTimers()
afterAll(() => void vi.useRealTimers())
startFieldUndo()

function addField(value: string) {
  const field = document.body.appendChild(document.createElement('input'))
  field.value = value
  return field
}

/** As the browser does it. */
function type(field: HTMLInputElement, text: string): void {
  field.focus()
  for (const data of text) {
    const init = { inputType: 'insertText', data, bubbles: true, cancelable: true }
    // The old text is read at `beforeinput`, so this has to come before the value changes.
    field.dispatchEvent(new InputEvent('beforeinput', init))
    field.value += data
    field.dispatchEvent(new InputEvent('input', init))
  }
}

function press(key: string): void {
  const event = { key, ctrlKey: true, bubbles: true, cancelable: true }
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', event))
  // Runs the timeout in which the key is carried out; until then a listener can still claim it.
  vi.runAllTimers()
}

test('Ctrl+Z and Ctrl+Y change the field with the keyboard and no other', () => {
  const [name, card] = [addField('Minutes'), addField('a line')]
  type(name, ' of May')
  type(card, ' more')
  const values = () => [name.value, card.value]
  press('z')
  expect(values()).toEqual(['Minutes of May', 'a line'])
  press('z')
  expect(values()).toEqual(['Minutes of May', 'a line'])
  press('y')
  expect(values()).toEqual(['Minutes of May', 'a line more'])
  name.focus()
  press('z')
  expect(values()).toEqual(['Minutes', 'a line more'])
})

test('what replaces selected text is a step of its own, however soon it is typed', () => {
  const field = addField('')
  type(field, 'Energy')
  field.select()
  for (const inputType of ['beforeinput', 'input']) {
    // Set between the two events: at the first, the selected 'Energy' still stands there and
    // becomes the state to go back to.
    if (inputType === 'input') field.value = 'x'
    field.dispatchEvent(new InputEvent(inputType, { inputType: 'insertText', data: 'x', bubbles: true }))
  }
  type(field, 'yz')
  const values = [field.value]
  for (let i = 0; i < 2; i++) {
    press('z')
    values.push(field.value)
  }
  expect(values).toEqual(['xyz', 'Energy', ''])
})

test('what the program has written into a field is not undone, nor a key that the page takes for the document', () => {
  const field = addField('')
  type(field, 'first')
  field.value = 'another record'
  press('z')
  expect(field.value).toBe('another record')
  // Written without events, so the '!' typed next begins a new history from here. The mark added
  // after it counts as no change of text, and undo still works.
  field.value += '\u200e' // as behind an Arabic name in a formula
  type(field, '!')
  field.value += '\u200e'
  press('z')
  expect(field.value).toBe('another record\u200e')
  type(field, '!')
  field.addEventListener('keydown', event => event.preventDefault())
  press('z')
  expect(field.value).toBe('another record\u200e!')
})

test('what a command of the page makes of the typed letters goes back with them', () => {
  const field = addField('')
  type(field, '1.5')
  // Longer than the pause of 1000 ms, so '00' is a step of its own, with '1.5' as the state before
  // it.
  vi.advanceTimersByTime(5000)
  type(field, '00')
  field.value = '1500'
  // No `beforeinput` came first, so '1500' becomes the last state without a new step. Otherwise it
  // would differ from the '1.500' that was typed, and undo would do nothing.
  field.dispatchEvent(new InputEvent('input', { inputType: 'insertText', data: '1500', bubbles: true }))
  press('z')
  expect(field.value).toBe('1.5')
})
