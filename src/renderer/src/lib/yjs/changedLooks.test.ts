/*
 * Gives a text random looks over 200 seeds, passing every letter's full looks each time as an
 * editor's binding would. The text must show exactly the looks set last, and a second device that
 * applies the same looks again must write nothing.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import '.'
import { random } from '../testing/random'

test('letters that are given all of their looks have these, and others keep what they had set and did not change', () => {
  for (let seed = 1; seed <= 200; seed++) {
    const below = random(seed)
    const [here, there] = [1, 2].map(clientID => Object.assign(new Y.Doc(), { clientID }))
    const text = here.getText()
    text.insert(0, 'abcdefgh')
    const looks = Array.from({ length: text.length }, () => ({}) as Record<string, unknown>)
    const change = (name: string) => {
      const [from, value] = [below(text.length), below(2) ? { size: below(3) } : null]
      // One to four letters from a random place, cut off at the end of the text.
      for (let at = from; at < Math.min(text.length, from + 1 + below(4)); at++) looks[at][name] = value
    }
    for (let i = 0; i < 6; i++) {
      change(['bold', 'size', 'color'][below(3)])
      text.applyDelta(looks.map(attributes => ({ retain: 1, attributes: { ...attributes } })))
    }
    const shown = text
      .toDelta()
      .flatMap(({ insert, attributes = {} }: { insert: string; attributes?: object }) =>
        [...insert].map(() => attributes),
      )
    // A null takes a look away, so it must not show up; the objects, even with size 0, stay.
    const wanted = looks.map(each => Object.fromEntries(Object.entries(each).filter(([, value]) => value)))
    expect([seed, shown]).toEqual([seed, wanted])

    Y.applyUpdate(there, Y.encodeStateAsUpdate(here))
    const before = Y.getState(there.store, there.clientID)
    there.getText().applyDelta(looks.map(attributes => ({ retain: 1, attributes: { ...attributes } })))
    // The clock grows with each item written. The looks arrive there as other objects with equal
    // content, so comparing by identity would write them anew.
    expect(Y.getState(there.store, there.clientID)).toBe(before)
  }
})
