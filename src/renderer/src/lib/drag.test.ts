// @vitest-environment happy-dom

import { afterEach, expect, test } from 'vitest'
import { startDrag } from './drag'

/** What a drag tells, and what others on the page hear beside it. */
let told: string[] = []
/**
 * `pointercancel` and `blur` are not among these, so the cases that end with them expect the
 * drag's word alone.
 */
const HEARD = ['pointermove', 'pointerdown', 'pointerup', 'mousemove', 'mouseup', 'keydown']
for (const type of HEARD)
  document.body.addEventListener(type, event => {
    told.push(`page: ${event instanceof KeyboardEvent ? event.key : type}`)
  })

interface Place {
  x?: number
  buttons?: number
  pointerId?: number
}

/**
 * The defaults match the press in `drag`: pointer 1 with its main button held. `buttons: 0` thus
 * stands for a release that went unheard.
 */
function send(type: string, { x = 0, buttons = 1, pointerId = 1 }: Place = {}): void {
  const event = new Event(type, { bubbles: true, cancelable: true })
  document.body.dispatchEvent(Object.assign(event, { clientX: x, clientY: 0, buttons, pointerId }))
}
const pressEscape = () =>
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))

function drag(type: 'pointerdown' | 'mousedown', isClickable = false) {
  // The press is handed over as a plain object and never dispatched, so it leaves no `page:
  // pointerdown` in `told`.
  const press = { type, button: 0, target: document.body, clientX: 0, clientY: 0, pointerId: 1 }
  return startDrag(press, {
    isClickable,
    onMove: ({ clientX }) => told.push(`to ${clientX}`),
    onEnd: how => told.push(how),
  })
}

// The releases come before the reset, because the page's listeners note them too.
afterEach(() => {
  send('pointerup')
  send('mouseup')
  told = []
})

test.each<[string, () => void, string[]]>([
  ['dropped', () => send('pointerup'), ['dropped', 'page: pointerup']],
  [
    'let go where nobody heard of it',
    () => send('pointermove', { x: 9, buttons: 0 }),
    ['dropped', 'page: pointermove'],
  ],
  [
    'pressed anew after a release that nobody heard',
    () => send('pointerdown'),
    ['dropped', 'page: pointerdown'],
  ],
  ['taken by the system', () => send('pointercancel'), ['lost']],
  ['left with the window', () => window.dispatchEvent(new Event('blur')), ['lost']],
  ['given up with Escape', pressEscape, ['givenUp']],
])('a drag that is %s ends once', (_name, end, expected) => {
  const giveUp = drag('pointerdown')
  send('pointermove') // where it was pressed
  send('pointermove', { x: 5 })
  send('pointermove', { x: 80, pointerId: 2 })
  // A second finger's press neither ends the drag nor reaches the page: the list below would show
  // it.
  send('pointerdown', { pointerId: 2 })
  told = told.filter(each => each !== 'page: pointermove')
  expect(told).toEqual(['to 5'])
  told = []
  end()
  // Giving up a drag that has ended must add nothing, neither a second end nor `givenUp`.
  giveUp()
  expect(told).toEqual(expected)
})

test.each(['pointer', 'mouse'] as const)(
  'until the button of the %s is let go, nobody takes over what was given up',
  kind => {
    drag(`${kind}down`)
    send(`${kind}move`, { x: 5 })
    pressEscape()
    pressEscape() // a key that is held repeats
    // The button is still down, so this move reaches neither `onMove` nor the page.
    send(`${kind}move`, { x: 9 })
    send('pointerup')
    expect(told).toEqual(['to 5', 'givenUp'])
    send('mouseup')
    told = []
    // With the button up, the page hears keys and moves again.
    pressEscape()
    send(`${kind}move`, { x: 12 })
    expect(told).toEqual(['page: Escape', `page: ${kind}move`])
  },
)

test('what can be clicked is dragged once the hand does more than tremble, and then all the way', () => {
  drag('mousedown', true)
  // Three pixels from the press still count as trembling, and the page gets the move. Four start
  // the drag, and the way back to 1 is then told as well.
  send('mousemove', { x: 3 })
  send('mousemove', { x: 4 })
  send('mousemove', { x: 1 })
  send('mouseup')
  expect(told).toEqual(['page: mousemove', 'to 4', 'to 1', 'page: mouseup', 'dropped'])
})
