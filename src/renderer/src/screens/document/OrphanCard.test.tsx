// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { offerOrphan, orphansOf } from '../../lib/orphans'
import { DialogProvider } from '../../ui'
import { OrphanCards } from './OrphanCard'

// React reads this global to learn that updates are wrapped in act; without it, each act here
// would log a warning that the environment does not support it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/**
 * Mounts the cards over a Y.Doc of their own and returns the means to drive them. The unmounting
 * is registered before the first render, so it runs even when the test fails halfway.
 */
function showCards() {
  const ydoc = new Y.Doc()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => act(() => root.unmount()))
  act(() =>
    root.render(
      <DialogProvider>
        <OrphanCards ydoc={ydoc} />
      </DialogProvider>,
    ),
  )
  // Looked up anew at each call, since cards come and go between the steps of a test.
  const fields = () => [...document.querySelectorAll<HTMLTextAreaElement>('.orphan-card textarea')]
  /** Answers what tells that it stands again. */
  const offer = (message: string) => {
    // The card's effect calls whenBack with its listener, which is kept here so that the function
    // returned below can play the row's return. Until that effect has run, telling does nothing;
    // act sees to it that it has.
    let onBack: () => unknown = () => undefined
    const whenBack = (tell: () => unknown) => {
      onBack = tell
      return () => undefined
    }
    // It does nothing, but has to be there: a card without putBack ends when its row is back even
    // if it holds words, and the case with 'tea' would fail.
    const putBack = () => undefined
    act(() => void offerOrphan(ydoc, { message, text: '', caret: 0, putBack, whenBack, isKept: true }))
    return () => act(() => void onBack())
  }
  // Goes straight to the store and not through the textarea, and reaches the card that is listed
  // first.
  const type = (words: string) => act(() => orphansOf(ydoc).change(orphansOf(ydoc).get()[0].id, { words }))
  return { ydoc, fields, offer, type }
}

test('a second card leaves the keyboard to the one in which its user types', () => {
  const { fields, offer } = showCards()
  offer('first')
  offer('second')
  // The first card took the focus when it came. The second finds the focus inside an .orphan-card
  // and leaves it there.
  expect(fields().indexOf(document.activeElement as HTMLTextAreaElement)).toBe(0)
})

// Words count as the user's own if something is left of them after trimming and they are not the
// settled ones: 'tea\n' keeps its card, '' lets it go.
test.each([
  ['words that were typed there', 'tea\n', ['tea\n']],
  ['none', '', []],
])(
  'a card without the keyboard goes when its row is back, unless it holds words: %s',
  (_name, words, left) => {
    const { fields, offer, type } = showCards()
    const tellBack = offer('row')
    if (words) type(words)
    // With the keyboard still in the card, the row's return would end the card in both cases, and
    // the test could not tell them apart.
    act(() => fields()[0].blur())
    tellBack()
    expect(fields().map(({ value }) => value)).toEqual(left)
  },
)

test('whoever has typed nothing in the card takes back his last step, though the cell that he was in has gone', () => {
  const { ydoc } = showCards()
  const cell = document.body.appendChild(document.createElement('input'))
  cell.focus()
  act(() => void offerOrphan(ydoc, { message: 'row', text: 'Pears', caret: 5 }))
  // Removed only now, because the card notes the focused element at its first render. That element
  // is no longer connected when the key comes, so the card sends the key on from the body.
  cell.remove()
  const heard = vi.fn()
  const listening = new AbortController()
  onTestFinished(() => listening.abort())
  // The window outlives the test, so the listener is tied to a signal that is aborted when the
  // test ends.
  window.addEventListener('keydown', ({ key, target }) => heard(key, target), { signal: listening.signal })
  const press = { key: 'z', code: 'KeyZ', ctrlKey: true, bubbles: true, cancelable: true }
  act(() => void document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', press)))
  // One call, not two: the card stops the event that was pressed and dispatches a copy on the
  // body, which bubbles up to the window. Ctrl+Z is passed on only because the words still equal
  // the offered 'Pears'.
  expect(heard.mock.calls).toEqual([['z', document.body]])
})

test('whoever searches the document instead of typing in the card is there again, and a row that he had only come to is not spoken of', () => {
  const ydoc = new Y.Doc()
  const grid = document.body.appendChild(document.createElement('input'))
  const found: string[] = []
  grid.addEventListener('keydown', ({ key }) => void found.push(key))
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => act(() => root.unmount()))
  act(() =>
    root.render(
      <DialogProvider>
        <OrphanCards ydoc={ydoc} />
      </DialogProvider>,
    ),
  )
  const search = () => {
    const press = { key: 'f', code: 'KeyF', ctrlKey: true, bubbles: true, cancelable: true }
    act(() => void document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', press)))
  }
  const left = () =>
    orphansOf(ydoc)
      .get()
      .map(({ message }) => message)
  for (const [message, isAhead] of [
    ['ahead', true],
    ['own', false],
  ] as const) {
    // The focus has to be in the grid before the card comes, since the card returns to whatever
    // had it at that moment.
    grid.focus()
    act(() => void offerOrphan(ydoc, { message, text: '', caret: 0, isEntry: true, isAhead, isKept: true }))
    expect(document.activeElement).not.toBe(grid)
    search()
    expect(document.activeElement).toBe(grid)
  }
  expect(found).toEqual(['f', 'f'])
  // Ctrl+F leads away from both cards, but ends only the one that has isAhead and no words; the
  // other stays listed.
  expect(left()).toEqual(['own'])
  grid.remove()
})

test('Enter leads from a card to a cell that still stands, also after a pause, and the card then leaves its user there', () => {
  const { ydoc, fields } = showCards()
  const grid = document.body.appendChild(document.createElement('input'))
  onTestFinished(() => grid.remove())
  const putBack = vi.fn()
  // Null leaves the key to the card. For Enter it answers the step to take, which the card runs
  // after giving up the focus.
  const leadOn = (key: string) => {
    if (key !== 'Enter') return null
    return () => {
      // A card that has leadOn and no caret counts as passed: its user writes elsewhere by now,
      // and the card must not pull him back.
      orphansOf(ydoc).change(orphansOf(ydoc).get()[0].id, { caret: undefined })
      grid.focus()
    }
  }
  act(() => void offerOrphan(ydoc, { message: 'row', text: '8', caret: 1, isEntry: true, leadOn, putBack }))
  const press = (key: string) =>
    act(() => {
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
      // An event's timeStamp is read-only, hence the property on the event itself. Five seconds
      // ahead is well beyond the card's PAUSE of 1000 ms, so the key counts as one pressed after a
      // pause.
      Object.defineProperty(event, 'timeStamp', { value: performance.now() + 5000 })
      document.activeElement!.dispatchEvent(event)
    })
  press('ArrowUp')
  expect(document.activeElement).toBe(fields()[0])
  press('Enter')
  expect([document.activeElement, fields()[0].value]).toEqual([grid, '8'])
  act(() => document.querySelector<HTMLElement>('.orphan-card .primary')!.click())
  // The second argument is the caret. A passed card puts its words back quietly and gives
  // undefined, so the focus can stay in the grid.
  expect(putBack).toHaveBeenCalledWith('8', undefined)
})
