/*
 * Checks that an id from newFileId gives back its kind and still passes as a UUID, and that an
 * address without a known app falls back to word.
 */
import { expect, test } from 'vitest'
import { UUID_RE } from '../../../common/apps'
import { appOfAddress, fileKind, newFileId } from './apps'

test.each(['word', 'sheet', 'point'] as const)('an id made for %s says so, and the server takes it', kind => {
  const id = newFileId(kind)
  expect(fileKind(id)).toBe(kind)
  expect(id).toMatch(UUID_RE)
})

test.each([
  ['?app=pdf&doc=x', 'pdf'],
  ['?app=other', 'word'],
  ['', 'word'],
])('the address "%s" runs %s', (search, app) => {
  expect(appOfAddress(search)).toBe(app)
})
