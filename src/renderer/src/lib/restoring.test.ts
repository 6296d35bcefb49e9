// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { offerOrphan, orphansOf } from './orphans'
import { tellInterrupted } from './restoring'

test('whoever types on while another device goes back to a version has a card before his next letter, and the way back in it', () => {
  const ydoc = new Y.Doc()
  const orphans = orphansOf(ydoc)
  const stop = orphans.subscribe(() => undefined)
  const field = document.body.appendChild(document.createElement('textarea'))
  const notices: string[] = []
  const back: string[] = []
  const interrupted = {
    message: 'The document was put back.',
    isInDocument: (target: Element) => target === field,
    goBack: (words: string) => back.push(words),
  }
  tellInterrupted(ydoc, interrupted, text => notices.push(text))
  /** Answers whether the key still writes where the keyboard is. */
  const press = (key: string, target: Element = field) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))

  expect(press('Enter')).toBe(false) // it would split a line that he has not seen
  expect(press('x', document.body)).toBe(true)
  expect(orphans.get()).toEqual([])
  expect(press('s')).toBe(true)
  expect(press('o')).toBe(true)
  expect(orphans.get()).toMatchObject([{ message: interrupted.message, text: '', caret: 0 }])
  expect(notices).toEqual([interrupted.message, '']) // the card says it by now
  orphans.get()[0].putBack?.('so it goes on')
  expect(back).toEqual(['so it goes on'])
  stop()
})

test('the way back takes along what was typed on in a card that came with it, and no word twice', () => {
  const ydoc = new Y.Doc()
  const orphans = orphansOf(ydoc)
  const stop = orphans.subscribe(() => undefined)
  offerOrphan(ydoc, { message: 'Earlier.', text: 'stays' })
  const back: string[] = []
  let press: () => void = () => expect.fail('no way back')
  const interrupted = { message: '', isInDocument: () => false, goBack: (words: string) => back.push(words) }
  tellInterrupted(ydoc, interrupted, (_text, action) => {
    press = action!.run
  })
  offerOrphan(ydoc, { message: 'A sentence.', text: 'It was ago.' })
  orphans.change(orphans.get()[1].id, { words: 'It was long ago.' })
  press()
  expect(back).toEqual(['long '])
  expect(orphans.get().map(({ text }) => text)).toEqual(['stays'])
  stop()
})
