/*
 * Checks how OwnChanges tells this window's edits from those of others, and how it takes them
 * back. Both tests build a fresh pair of linked documents, edit on either side and then ask the
 * recorder on the first one. What counts is the resulting content, not whether edits took place.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { OwnChanges } from './ownChanges'

const read = (ydoc: Y.Doc) => [ydoc.getText('text').toDelta(), ydoc.getMap('settings').toJSON()]

/** Two devices on one document. What one writes reaches the other at once. */
function devices() {
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  here.getText('text').insert(0, 'one two three')
  here.getMap('settings').set('margin', 10)
  Y.applyUpdate(there, Y.encodeStateAsUpdate(here))
  // The origin 'line' marks an update that came from the other device, so it isn't sent back.
  here.on('update', (update, origin) => origin !== 'line' && Y.applyUpdate(there, update, 'line'))
  there.on('update', (update, origin) => origin !== 'line' && Y.applyUpdate(here, update, 'line'))
  // Recording begins after the first text and margin are in, so these are the state that taking
  // back returns to.
  const changes = new OwnChanges(here, read, ['planting'])
  // With no capture time each edit is an undo step of its own: undoing a deletion leaves the
  // insertion before it alone.
  const undo = new Y.UndoManager([here.getText('text'), here.getMap('settings')], { captureTimeout: 0 })
  return { here, there, changes, undo, text: here.getText('text'), settings: here.getMap('settings') }
}

test.each<[string, (d: ReturnType<typeof devices>) => void, boolean]>([
  ['nothing', () => undefined, false],
  ['edits of others', ({ there }) => there.getText('text').insert(0, 'x'), false],
  ['first content', ({ here, text }) => here.transact(() => text.insert(0, 'x'), 'planting'), false],
  ['a letter', ({ text }) => text.insert(3, 'x'), true],
  ['a letter that went again', ({ text }) => [text.insert(3, 'x'), text.delete(3, 1)], false],
  ['a word written anew', ({ text }) => [text.delete(0, 3), text.insert(0, 'one')], false],
  ['an edit undone', ({ text, undo }) => [text.delete(0, 4), undo.undo()], false],
  ['a setting', ({ settings }) => settings.set('margin', 20), true],
  ['a setting put back', ({ settings }) => [settings.set('margin', 20), settings.set('margin', 10)], false],
])('%s: own changes exist', (_name, act, expected) => {
  const both = devices()
  act(both)
  expect(both.changes.exist()).toBe(expected)
})

test('taking back leaves what others wrote', () => {
  const { there, changes, undo, text, settings } = devices()
  text.insert(0, 'mine ')
  there.getText('text').insert(there.getText('text').length, ' theirs')
  // Undone and done again, this deletion has a tangled history, yet "two " has to come back.
  text.delete(text.toString().indexOf('two'), 4)
  undo.undo()
  undo.redo()
  text.delete(text.toString().indexOf('one'), 3)
  settings.set('margin', 20)
  there.getMap('settings').set('color', 'red')
  // Two spaces remain: one from "mine ", one that stood after the deleted "one".
  expect(text.toString()).toBe('mine  three theirs')
  changes.takeBack()
  expect(text.toString()).toBe('one two three theirs')
  expect(settings.toJSON()).toEqual({ margin: 10, color: 'red' })
  expect(there.getText('text').toString()).toBe('one two three theirs')
  expect(changes.exist()).toBe(false)
})
