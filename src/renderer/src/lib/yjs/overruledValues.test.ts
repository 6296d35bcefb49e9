/*
 * Lets two documents write one key while apart, swap whole updates, and checks what undo leaves on
 * both. Only the device called here has an undo manager, so each step is taken there and then
 * carried over. The last test needs no second device: a value undone on the same one stands in the
 * way.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import '.'

/** Both write the key twice while apart. The value of the greater client stands. */
function afterBothWrote(otherClient: number) {
  const [here, there] = [5, otherClient].map(clientID => Object.assign(new Y.Doc(), { clientID }))
  const meet = () => {
    // An undo manager tracks only the origin null unless told otherwise, so what comes in as
    // 'server' makes no step.
    Y.applyUpdate(there, Y.encodeStateAsUpdate(here), 'server')
    Y.applyUpdate(here, Y.encodeStateAsUpdate(there), 'server')
    return [here, there].map(ydoc => ydoc.getMap().get('shape'))
  }
  here.getMap().set('shape', 'old')
  meet()
  const history = new Y.UndoManager(here.getMap(), { captureTimeout: 0 })
  for (const step of [1, 2]) {
    here.getMap().set('shape', `mine ${step}`)
    there.getMap().set('shape', `theirs ${step}`)
  }
  meet()
  return { history, meet, there }
}

test('undo goes back past the values that gave way, and redo forth', () => {
  const { history, meet } = afterBothWrote(1)
  for (const [way, value] of [
    ['undo', 'mine 1'],
    ['undo', 'old'],
    ['redo', 'mine 1'],
    ['redo', 'mine 2'],
  ] as const) {
    history[way]()
    expect(meet()).toEqual([value, value])
  }
  // An entry lent to a stack while a step ran, and not taken back, would be counted here.
  expect([history.undoStack.length, history.redoStack.length]).toEqual([2, 0])
})

test('a value of the other device that stands is not undone', () => {
  const won = afterBothWrote(9)
  won.history.undo()
  expect(won.meet()).toEqual(['theirs 2', 'theirs 2'])

  const later = afterBothWrote(1)
  later.there.getMap().set('shape', 'later')
  later.meet()
  later.history.undo()
  expect(later.meet()).toEqual(['later', 'later'])
})

test('undo brings a removed value back past one that can be redone no more', () => {
  const map = new Y.Doc().getMap()
  map.set('transition', 'fade')
  const history = new Y.UndoManager(map, { captureTimeout: 0 })
  const depths: number[] = []
  map.delete('transition')
  map.set('transition', 'wipe')
  history.undo()
  // A new change empties the redo stack, so "wipe" can no longer be redone.
  map.set('notes', 'later')
  history.on('stack-item-added', () => depths.push(history.redoStack.length))
  while (history.undo());
  expect(map.toJSON()).toEqual({ transition: 'fade' })
  expect(depths).toEqual([1, 2])
})
