// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest'
import { shieldSecondPresses } from './secondPress'

const TEXT = '<p>text</p>'
const DIALOG = '<div class="modal-backdrop"><button class="btn">Insert</button></div>'
/**
 * Rows of one kind side by side: the next row counts as a home of the first one's button, so it
 * may take its place.
 */
const ROWS =
  '<ul><li><button class="btn">First</button></li><li><button class="btn">Second</button></li></ul>'

const BIN =
  '<div class="pane-line"><button class="icon-btn">Done</button><button class="icon-btn bin"></button></div>'
const CARD = `<div><article class="card">${BIN}<p>Words</p></article></div>`
const NOTICE = '<p class="notice">Words<button class="bin"></button></p>'
const BAR = '<button class="bin">Start</button>'
/**
 * Each `aside` is a layer of its own, which sets its button apart from an equal one in the next
 * pane.
 */
const PANE = '<aside><header><button class="bin">Close</button></header></aside>'

const at = (selector: string) => document.querySelector(selector)!
const shield = () => document.querySelector<HTMLElement>('.press-shield')
let heard: string[] = []
let clock = 0
/** What the browser finds under the pointer. */
let under: Element | null = null

// The time of changes in the page comes from here, and that of events from `send`. Both read one
// clock, as the shield compares them.
vi.spyOn(performance, 'now').mockImplementation(() => clock)
/**
 * Holds the frame asked for last. Nothing is drawn until `pass` runs it, so a test decides whether
 * the shield is looked for before a press or not.
 */
let frame: FrameRequestCallback | undefined
vi.stubGlobal('requestAnimationFrame', (draw: FrameRequestCallback) => {
  frame = draw
})
document.elementFromPoint = () => under
shieldSecondPresses()

beforeEach(() => {
  // The listeners are installed once and keep their state between tests. Ten seconds are far
  // beyond the 500 ms of a double click, so the next press starts afresh.
  clock += 10_000
  document.body.innerHTML = `<div id="root"><main>${TEXT}</main></div><div></div>`
  heard = []
})

function send(type: string, target: Element, x: number, detail = 0): void {
  const event = new Event(type, { bubbles: true, cancelable: true })
  // Events made by code are not trusted, and an untrusted press ends the watch instead of being
  // shielded. The time is set because the span between presses is reckoned from it.
  Object.defineProperties(event, { timeStamp: { value: clock }, isTrusted: { value: true } })
  target.dispatchEvent(
    Object.assign(event, { button: 0, clientX: x, clientY: 5, screenX: x, screenY: 5, detail }),
  )
}
/**
 * What the shield stops is caught at the window, before it gets to the target, and so is missing
 * in `heard`. The detail of 1 marks a click of the pointer: with 0 it would pass as one from a
 * key.
 */
function click(target: Element, { x = 5 } = {}): void {
  const listen = ({ type }: Event) => heard.push(type)
  for (const type of ['pointerdown', 'mousedown', 'click'])
    target.addEventListener(type, listen, { once: true })
  send('pointerdown', target, x)
  send('mousedown', target, x, 1)
  send('pointerup', target, x)
  send('click', target, x, 1)
}
function pass(ms: number): void {
  clock += ms
  frame?.(clock)
}

test('the second press on a button that closed its dialog does nothing to the text behind it', () => {
  document.body.insertAdjacentHTML('beforeend', DIALOG)
  click(at('button'))
  at('.modal-backdrop').remove()
  under = at('p')
  heard = []
  pass(100)
  click(shield()!)
  pass(300)
  click(shield()!) // some click thrice
  expect(heard).toEqual([])
  // The last press came 400 ms after the first and moved the end of the wait. At 1000 ms, 600 have
  // gone by since, more than 500, so the frame takes the shield away.
  pass(600)
  expect(shield()).toBeNull()
  click(at('p'))
  expect(heard).toEqual(['pointerdown', 'mousedown', 'click'])
})

test('a button that works through everything or opens something takes one press of a double click, others take both', () => {
  document.body.insertAdjacentHTML(
    'beforeend',
    '<button data-once>All</button><button aria-expanded="false">Versions</button><button>Next</button>',
  )
  for (const [name, times] of [
    ['All', 1],
    ['Versions', 1],
    ['Next', 2],
  ] as const) {
    // Lets the press of the round before run out, with its shield.
    pass(10_000)
    const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!
    under = button
    heard = []
    click(button)
    pass(100)
    click(shield() ?? button)
    expect(heard.filter(type => type === 'click')).toHaveLength(times)
  }
})

test('a double click on an answer of a quiz neither turns the next slide nor answers the next question alike', () => {
  const answer = '<section><div class="player-el clickable"><p>Yes</p></div></section>'
  for (const next of [TEXT, answer]) {
    pass(10_000)
    at('main').innerHTML = answer
    click(at('.clickable p'))
    // Even the very same markup is refused here. A button drawn anew would take the press, but an
    // answer that is followed has no like on the next slide.
    at('main').innerHTML = next
    under = at('main p')
    pass(100)
    heard = []
    click(shield() ?? under)
    expect(heard).toEqual([])
  }
})

test.each([
  ['turn slides', '.show-floor', '<p>Two</p>', true],
  ['answer no question that has just come', '.show-floor', '<p class="clickable">Yes</p>', false],
  ['press nothing behind the show', 'main', '<button>Delete</button>', false],
])('quick presses on a show %s', (_name, place, next, expected) => {
  at('main').innerHTML = '<div class="show-floor"><p>One</p></div>'
  click(at('main p'))
  // Either the inside of the floor changes and the floor itself stays, or the floor goes with all
  // that is in it. While it stays, only something to follow under the pointer brings the shield.
  at(place).innerHTML = next
  under = at('main p, main button')
  pass(100)
  heard = []
  click(shield() ?? under)
  expect(heard.includes('click')).toBe(expected)
})

test('quick presses that go on count again after a second', () => {
  document.body.insertAdjacentHTML('beforeend', DIALOG)
  click(at('button'))
  at('.modal-backdrop').remove()
  under = at('p')
  // Presses on the shield extend the wait, but to no later than 500 ms after the first plus 500
  // more. The one at 1000 ms is still held, as 1000 - 500 is not above 500; the one at 1200 ms is
  // past it.
  const counted = Array.from({ length: 6 }, () => {
    pass(200)
    heard = []
    click(shield() ?? at('p'))
    return heard.includes('click') && !shield()
  })
  expect(counted).toEqual([false, false, false, false, false, true])
})

test('only a press that had to wait while its place was changed counts as one on the shield before that is drawn', async () => {
  const counted: boolean[] = []
  for (const pressed of [100, 400]) {
    clock += 10_000
    document.body.insertAdjacentHTML('beforeend', DIALOG)
    under = at('button')
    click(under)
    const first = clock
    at('.modal-backdrop').remove()
    clock += 300 // the work took that long
    // Lets the observer note the change at 300 ms. The pointer still finds the old button, so no
    // shield is laid yet.
    await Promise.resolve()
    // The clock goes back, as a press that waited bears the time it was made. At 100 ms it is
    // older than the change and is held; at 400 ms it is newer and counts.
    clock = first + pressed
    heard = []
    click(at('p'))
    counted.push(heard.includes('click'))
  }
  expect(counted).toEqual([false, true])
})

test('a pointer that moves on finds no shield', () => {
  document.body.insertAdjacentHTML('beforeend', DIALOG)
  click(at('button'))
  at('.modal-backdrop').remove()
  under = at('p')
  pass(100)
  expect(shield()).not.toBeNull()
  // From 5 to 40 is 35 px, well beyond the 6 px that count as the same place.
  send('pointermove', document.body, 40)
  expect(shield()).toBeNull()
})

test.each([
  ['its button drawn anew', '<button class="btn">Next</button>', 'button'],
  ['all rows drawn anew', ROWS, 'button'],
  ['the next row in its place', ROWS, 'li:last-child button'],
  ['a field in place of the words', '<button class="btn">Title</button><input>', 'input'],
])('quick presses go on with %s', (_name, html, next) => {
  at('main').innerHTML = html
  const [first, now] = [at('button'), at(next)]
  click(first)
  // Rows drawn anew are no longer in the homes noted at the press, so there the equal label lets
  // the press through. A row or button that is removed leaves its place to what stood beside it,
  // which is in those homes.
  if (first === now) at('main').innerHTML = html
  else (first.closest('li') ?? first).remove()
  under = at(next)
  pass(100)
  expect(shield()).toBeNull()
  heard = []
  click(under)
  expect(heard).toEqual(['pointerdown', 'mousedown', 'click'])
})

test.each([
  ['the next comment', `<aside><div>${CARD}${CARD}</div></aside>`, 'aside > div > div', true],
  ['the next line of a pane', `<aside>${BIN}${BIN}</aside>`, '.pane-line', true],
  ['the next notice', NOTICE + NOTICE, '.notice', true],
  ['the pane beside it', PANE + PANE, 'aside', false],
  ['another command', `<p>${BAR}</p><section>${BAR.replace('Start', 'Delete')}</section>`, 'main > p', false],
  ['the dialog under it', DIALOG + DIALOG, '.modal-backdrop', false],
])('a quick press on what closes or deletes may go on to %s', (_name, html, row, expected) => {
  at('main').innerHTML = html
  const button = () => at('.bin, .modal-backdrop button')
  click(button())
  // The button found next has the same class in every case. What decides is whether it lies in the
  // same layer, and in a row like the removed one or under the same label: "Start" and "Delete"
  // have neither in common.
  at(row).remove()
  under = button()
  pass(100)
  heard = []
  click(shield() ?? under)
  expect(heard.includes('click')).toBe(expected)
})
