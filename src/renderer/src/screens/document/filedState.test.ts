/*
 * Checks when FiledState hands back the document's state as it was at hold(), and when it answers
 * undefined. The base link meets the conditions for holding, and a row changes at most one of
 * them. The order matters: hold() comes before the edit to February, so a state that is found must
 * still say January.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import type { LinkedFile } from '../../lib/fileLinks'
import { FiledState } from './filedState'

const JANUARY: LinkedFile = { path: '/a/january.xlsx', id: 'd', modified: 5, lost: ['PivotTables'] }

test.each<[string, Partial<LinkedFile>, { own?: boolean; others?: boolean }, boolean]>([
  ['with all changes', {}, {}, true],
  ['that keeps everything', { lost: undefined }, {}, false],
  ['that lacked changes of the last sitting', { behind: 'here' }, {}, false],
  ['that lacked changes of others', { behind: 'others' }, {}, false],
  ['while somebody typed', {}, { own: true }, false],
  ['while others typed', {}, { others: true }, false],
])('the state of a file %s', (_name, link, { own = false, others = false }, isKnown) => {
  const ydoc = new Y.Doc()
  const figures = ydoc.getMap('figures')
  figures.set('A1', 'of January')
  const file = { ...JANUARY, ...link }
  const document = { ydoc, hasOthersChanges: others, changes: { happened: () => own } as never }
  const filed = new FiledState(document, { fileOf: () => file }, 'd')
  filed.hold()
  figures.set('A1', 'of February')
  // The lookup compares path and modified only, so a link that has fallen behind since hold()
  // still finds the state.
  const state = filed.in({ ...file, behind: 'here' })
  const then = new Y.Doc()
  if (state) Y.applyUpdate(then, state)
  expect(then.getMap('figures').get('A1')).toBe(isKnown ? 'of January' : undefined)
  expect(filed.in({ ...file, modified: 6 })).toBeUndefined() // written by another window since
})
