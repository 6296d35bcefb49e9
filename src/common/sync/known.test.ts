import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { isKnown } from './known'

test('a copy knows an update when it has all that it brings and all that it takes away', () => {
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  const send = () => Y.encodeStateAsUpdate(there, Y.encodeStateVector(here))
  there.getMap().set('a', 1)
  expect(isKnown(here, send())).toBe(false)
  Y.applyUpdate(here, send())
  expect(isKnown(here, send())).toBe(true)
  there.getMap().delete('a')
  expect(isKnown(here, send())).toBe(false)
  Y.applyUpdate(here, send())
  here.getMap().set('b', 2)
  expect(isKnown(here, send())).toBe(true)
})
