// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { writeLayout } from '../pageLayout/model'
import { merge, openClient } from '../testing/clients'
import { SETTINGS_ORIGIN } from './history'

type Change = (value: any) => unknown
const item = (id: string) => ({ id, name: id })
const THREAD = { id: 'C', text: 'why?', resolved: false, replies: [] }
/**
 * Makes a new thread and leaves the given one as it was, since `THREAD` serves two cases and is
 * read again for the value expected after the undo.
 */
const reply =
  (createdAt: number): Change =>
  thread => ({ ...thread, replies: [...thread.replies, { createdAt }] })

// After the name come the map, the key, the value both start with, the two changes and what both
// shall see. In the last case `resolved` stays false: whoever marked the thread had not seen the
// reply, so it is open again.
test.each<[string, string, string, unknown, Change, Change, unknown]>([
  [
    'new styles',
    'settings',
    'namedStyles',
    undefined,
    (all = []) => [...all, item('a')],
    (all = []) => [...all, item('b')],
    [item('a'), item('b')],
  ],
  [
    'columns and the line between them',
    'settings',
    'columns',
    { count: 1, line: false },
    now => ({ ...now, count: 2 }),
    now => ({ ...now, line: true }),
    { count: 2, line: true },
  ],
  [
    'two replies',
    'comments',
    'C',
    THREAD,
    reply(1),
    reply(2),
    { ...THREAD, replies: [{ createdAt: 1 }, { createdAt: 2 }] },
  ],
  [
    'a reply and a mark as resolved',
    'comments',
    'C',
    THREAD,
    reply(1),
    thread => ({ ...thread, resolved: true }),
    { ...THREAD, replies: [{ createdAt: 1 }] },
  ],
])(
  '%s of two people at once both hold, and each takes back his own',
  (_name, map, key, first, one, other, both) => {
    const start = new Y.Doc()
    if (first) start.getMap(map).set(key, first)
    // Both load the same starting state, so their changes build on one common value.
    const clients = [1, 2].map(id => openClient(`${id}`, Y.encodeStateAsUpdate(start), undefined, id))
    const now = () => clients.map(({ ydoc }) => ydoc.getMap(map).get(key))
    for (const [i, { ydoc }] of clients.entries()) {
      const values = ydoc.getMap(map)
      // Read before anything is merged, so neither change knows of the other.
      const value = [one, other][i](values.get(key))
      if (map === 'settings') writeLayout(ydoc, { [key]: value }, SETTINGS_ORIGIN)
      else ydoc.transact(() => values.set(key, value), SETTINGS_ORIGIN)
    }
    const meet = () => {
      // The second round passes on what a client may write in answer to the first.
      for (let i = 0; i < 2; i++) merge(clients)
    }
    meet()
    // Which style comes first is left open here, but the next check wants the same order in both
    // clients.
    const bySize = (value: unknown) =>
      Array.isArray(value) ? value.toSorted((a, b) => a.id.localeCompare(b.id)) : value
    expect(now().map(bySize)).toEqual([both, both])
    expect(now()[0]).toEqual(now()[1])
    clients[1].editor.commands.undo()
    meet()
    // Only the first client's change is left: for the columns, `{ count: 2, line: false }`.
    expect(now()).toEqual(Array(2).fill(one(first)))
    for (const { close } of clients) close()
  },
)
