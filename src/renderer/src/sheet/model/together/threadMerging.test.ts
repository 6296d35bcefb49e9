// Two devices that write to one thread at the same moment.

import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { bookOf } from '../../testing/books'
import { addMessage, threadAt, toggleResolved } from '../threads'
import { Workbook } from '../workbook'

/**
 * Both workbooks write to the thread before either hears of the other, then swap updates through a
 * plain document and must show the same messages. Replies made at once are ordered by their time,
 * and both orders of client ids are run, as these settle which version wins.
 */
const say = (book: Workbook, text: string, at: number, cell = '0,0') =>
  book.transact(() => addMessage(book.sheets()[0], cell, { author: '', text, at }, 'last'))

describe.each([
  [1, 2],
  [2, 1],
])('devices %i and %i', (...clients) => {
  /** They meet through a server, which keeps nothing of what is replaced. */
  function devices() {
    const { book } = bookOf()
    say(book, 'why?', 1)
    const server = new Y.Doc()
    const send = (from: Y.Doc, to: Y.Doc) =>
      Y.applyUpdate(to, Y.encodeStateAsUpdate(from, Y.encodeStateVector(to)), 'remote')
    send(book.ydoc, server)
    const [a, b] = clients.map(clientID => {
      const doc = Object.assign(new Y.Doc(), { clientID })
      send(server, doc)
      return new Workbook(doc)
    })
    function texts(cell = '0,0') {
      // One round is not enough: a device that sees a version give way writes its messages back,
      // and that write has to travel too.
      for (const { ydoc } of [a, b, a, b, a, b]) {
        send(ydoc, server)
        send(server, ydoc)
      }
      const [here, there] = [a, b].map(each => threadAt(each.sheets()[0], cell))
      expect(here).toEqual(there)
      return here?.items.map(({ text }) => text)
    }
    return { a, b, texts }
  }

  test('replies and first comments are all kept, oldest first', () => {
    const { a, b, texts } = devices()
    say(a, 'two', 2)
    say(b, 'three', 3)
    say(a, 'four', 4)
    say(a, 'mine', 5, '1,1')
    say(b, 'yours', 6, '1,1')
    expect(texts()).toEqual(['why?', 'two', 'three', 'four'])
    expect(texts('1,1')).toEqual(['mine', 'yours'])
  })

  test('resolving loses no reply', () => {
    const { a, b, texts } = devices()
    say(a, 'two', 2)
    // If this version wins, "two" is missing from it and is put back with the thread open again;
    // if the reply wins, the other has nothing to add.
    toggleResolved(b.sheets()[0], '0,0')
    expect(texts()).toEqual(['why?', 'two'])
  })

  test('a reply that was undone stays away', () => {
    const { a, texts } = devices()
    say(a, 'two', 2)
    // The reply has to reach the second device first, or that would hold no copy which it could
    // wrongly put back.
    expect(texts()).toEqual(['why?', 'two'])
    a.undo.undo()
    expect(texts()).toEqual(['why?'])
  })
})
