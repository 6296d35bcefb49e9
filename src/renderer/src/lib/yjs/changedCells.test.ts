/*
 * Writes cells in one Yjs transaction and checks that the names noted for it read the same through
 * the observer's event, forEach, spreading and Array.from.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import '.'

test('a change tells which cells it has written, each once and in their order', () => {
  const ydoc = new Y.Doc()
  const sheet = ydoc.getMap<Y.Map<unknown>>()
  sheet.set('cells', new Y.Map())
  const cells = sheet.get('cells')!
  const told: unknown[] = []
  cells.observe(({ keysChanged, keys }) => told.push([...keysChanged], [...keys.keys()]))
  let names: Set<string | null> | undefined
  ydoc.on('afterTransaction', ({ changed }) => {
    names = changed.get(cells as never)
  })
  ydoc.transact(() => {
    // Two names come twice and must be noted once, at their first place; "other" is no row and
    // column, so it is kept apart from the cells.
    for (const name of ['3,1', '0,0', 'other', '3,1', '200000,16000', 'other']) cells.set(name, 1)
  })
  const wanted = ['3,1', '0,0', 'other', '200000,16000']
  const seen: unknown[] = []
  names!.forEach(name => {
    seen.push(name)
  })
  expect([...told, seen, [...new Set(names)], Array.from(names!)]).toEqual(Array(5).fill(wanted))
  expect([names!.size, names!.has('0,0'), names!.has('0,1'), names!.has(null)]).toEqual([
    4,
    true,
    false,
    false,
  ])
  // This writes to the sheet alone, so the transaction has no entry for the cells.
  ydoc.transact(() => sheet.set('beside', new Y.Map()))
  expect(names).toBeUndefined()
})
