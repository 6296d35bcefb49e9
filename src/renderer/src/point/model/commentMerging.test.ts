import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { deckWith, exchange, secondDevice, slideOf } from '../testing/decks'
import { Deck } from '.'
import { watchComments } from './commentMerging'

const comment = (id: string, at: number) => ({ id, author: 'سارة', text: id, at })
const listed = (deck: Deck) => deck.slide('a')!.comments ?? []
const idsOf = (deck: Deck) => listed(deck).map(({ id }) => id)
const add = (deck: Deck, id: string, at: number) =>
  deck.setSlide('a', { comments: [...listed(deck), comment(id, at)] })

/** The list of the greater client stands. */
function devices(otherClient: number, comments = [comment('old', 1)]) {
  const one = deckWith([slideOf('a', [], comments.length ? { comments } : {})])
  const other = secondDevice(one)
  one.ydoc.clientID = 5
  other.ydoc.clientID = otherClient
  return [one, other]
}

test.each([
  [1, []],
  [9, []],
  [1, [comment('old', 1)]],
  [9, [comment('old', 1)]],
])('comments written apart all stay, oldest first, and can then be deleted (%#)', (client, old) => {
  const [one, other] = devices(client, old)
  add(one, 'p', 2)
  add(other, 'q', 3)
  add(one, 'r', 4)
  // The server frees the list that gave way before either device hears of it.
  const server = new Y.Doc()
  for (let round = 0; round < 2; round++) {
    for (const { ydoc } of [one, other]) Y.applyUpdate(server, Y.encodeStateAsUpdate(ydoc))
    for (const { ydoc } of [one, other]) Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(server), 'server')
  }
  const all = [...old.map(({ id }) => id), 'p', 'q', 'r']
  expect([idsOf(one), idsOf(other)]).toEqual([all, all])
  expect([one, other].map(({ undo }) => undo.undoStack.length)).toEqual([2, 1])

  one.setSlide('a', { comments: listed(one).filter(({ id }) => id === 'r') })
  exchange(one, other)
  expect([idsOf(one), idsOf(other)]).toEqual([['r'], ['r']])
  other.setSlide('a', { comments: null })
  exchange(one, other)
  expect([idsOf(one), idsOf(other)]).toEqual([[], []])
})

test.each([1, 9])(
  'a comment outlives a list that another device wrote and removed meanwhile (%#)',
  client => {
    const [one, other] = devices(client, [])
    add(one, 'p', 2)
    add(other, 'q', 3)
    other.setSlide('a', { comments: null })
    exchange(one, other)
    exchange(one, other)
    expect(idsOf(one)).toContain('p')
    expect(idsOf(other)).toEqual(idsOf(one))
  },
)

test('a stored copy that is sent without a deck keeps its comments', () => {
  const [one, other] = devices(9)
  add(one, 'p', 2)
  add(other, 'q', 3)
  const closed = new Y.Doc()
  Y.applyUpdate(closed, Y.encodeStateAsUpdate(one.ydoc))
  watchComments(closed)
  Y.applyUpdate(closed, Y.encodeStateAsUpdate(other.ydoc), 'server')
  expect(idsOf(new Deck(closed))).toEqual(['old', 'p', 'q'])
})
