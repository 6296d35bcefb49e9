// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Replica } from '../../../../server/src/replica'
import { offerOrphan, orphansOf } from './orphans'
import { goBack, restoredBy, tellInterrupted, watchRestores } from './restoring'
import { unconfirmedOf } from './unconfirmed'

test('whoever types on while another device goes back to a version has a card before his next letter, and his words where he was', () => {
  vi.useFakeTimers()
  const ydoc = new Y.Doc()
  const orphans = orphansOf(ydoc)
  const stop = orphans.subscribe(() => undefined)
  const field = document.body.appendChild(document.createElement('textarea'))
  const notices: string[] = []
  const written: string[] = []
  const interrupted = {
    message: 'The document was put back.',
    isInDocument: (target: Element) => target === field,
    writeHere: () => (words: string) => void written.push(words),
  }
  const tell = () => {
    tellInterrupted(ydoc, interrupted, text => notices.push(text))
  }
  /** Answers whether the key still writes where the keyboard is. */
  const press = (key: string, target: Element = field) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))

  tell()
  // They would change lines that he has not seen.
  for (const key of ['Enter', 'Enter', 'Backspace']) expect(press(key)).toBe(false)
  // A key aimed outside the document passes untouched: it opens no card, and the line breaks led
  // so far stay as they are.
  expect(press('x', document.body)).toBe(true)
  expect(orphans.get()).toEqual([])
  // The first letter opens the card and ends the hold. Its own default is not prevented, so the
  // answer is true and the letter can land in the field that has the keyboard by then.
  expect(press('s')).toBe(true)
  expect(press('o')).toBe(true)
  // Two Enters less one Backspace leave one line break, with the caret behind it at 1. The 'o'
  // found no listener any more, so there is still one card.
  expect(orphans.get()).toMatchObject([{ message: interrupted.message, text: '\n', caret: 1 }])
  orphans.get()[0].putBack?.('so it goes on')
  expect(written).toEqual(['so it goes on'])
  vi.runAllTimers()
  expect(notices).toEqual([]) // the card says it
  // The card from before counts as known now: one card against one, so the notice comes. Running
  // the timers also ends the two seconds of holding keys.
  tell()
  vi.runAllTimers()
  expect(notices).toEqual([interrupted.message])
  tell()
  // A card offered by anyone between the telling and its timer replaces the notice, here two cards
  // against one.
  offerOrphan(ydoc, { message: 'What he had written.' })
  vi.runAllTimers()
  expect(notices).toHaveLength(1)
  stop()
  vi.useRealTimers()
})

test('the server keeps what stood there each time that somebody goes back to a version', () => {
  const ydoc = new Y.Doc()
  const text = ydoc.getText('default')
  text.insert(0, 'Short.')
  const first = Y.encodeStateAsUpdate(ydoc)
  const server = new Replica(() => first)
  for (const label of ['one', 'two']) {
    // Taken before the change, so that the update below carries this change alone. The second
    // round matters because the map then has its entries already and they are written over.
    const had = Y.encodeStateVector(ydoc)
    goBack(ydoc, { label, createdAt: 1 }, had, null, () => text.insert(0, '!'))
    expect(server.take(Y.encodeStateAsUpdate(ydoc, had))?.before).not.toBeNull()
  }
  const had = Y.encodeStateVector(ydoc)
  text.insert(0, '?')
  expect(server.take(Y.encodeStateAsUpdate(ydoc, had))?.before).toBeNull()
})

test('what stood here is in a version if the server had it when another went back', () => {
  for (const isSent of [true, false]) {
    const [here, there] = [new Y.Doc(), new Y.Doc()]
    here.getText('default').insert(0, 'Mine.')
    Y.applyUpdate(there, Y.encodeStateAsUpdate(here))
    if (isSent) unconfirmedOf(here).confirming()()
    const kept: unknown[] = []
    // Asks for the map before the change arrives. Otherwise the change would be noted under a type
    // without a kind, and `restoredBy` would answer null.
    watchRestores(here, () => undefined)
    here.on('afterTransaction', change => kept.push(restoredBy(change)?.isKept))
    const version = { label: 'one', createdAt: 1 }
    // An empty state vector stands for a version made before anything was written.
    goBack(there, version, Y.encodeStateVector(new Y.Doc()), null, () =>
      there.getText('default').delete(0, 5),
    )
    Y.applyUpdate(here, Y.encodeStateAsUpdate(there, Y.encodeStateVector(here)))
    // The update arrives as one transaction, hence one entry. Unconfirmed letters in the state
    // before it make `isKept` false.
    expect(kept).toEqual([isSent])
  }
})
