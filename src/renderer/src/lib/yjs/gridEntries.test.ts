/*
 * Puts cell names, near misses and places outside the grid into one map and checks that lookup,
 * order, deletion and a copy to another document work as with a plain map.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { GridEntries } from './gridEntries'

const NAMES = [
  '0,0',
  '5,12',
  '1048575,16383',
  '12,5',
  '05,12',
  '5,012',
  '5',
  '5,',
  ',5',
  '5,1,2',
  '',
  '-5,1',
  '5.1',
  'a,b',
]
/**
 * Row 2 ** 20 and column 2 ** 14 are the first ones past the grid; the last name is longer than 13
 * characters.
 */
const OUTSIDE = ['1048576,0', '0,16384', '99999999999999,1']

test('a map of cells keeps every name apart, in the order in which they came', () => {
  const sheet = new Y.Doc().getMap<Y.Map<unknown>>('sheet')
  const cells = sheet.set('cells', new Y.Map<unknown>())
  expect(cells._map).toBeInstanceOf(GridEntries)
  const names = [...NAMES, ...OUTSIDE]
  for (const name of names) cells.set(name, `first ${name}`)
  // Writing again replaces each entry where it stands, so the order stays.
  for (const name of names) cells.set(name, name)
  cells.delete('5,12')
  const left = names.filter(name => name !== '5,12')
  expect([...cells.entries()]).toEqual(left.map(name => [name, name]))
  // A deleted entry stays in _map, marked as deleted: 16 against 17.
  expect([cells.size, cells._map.size]).toEqual([left.length, names.length])
  expect(names.filter(name => cells.has(name))).toEqual(left)
  expect(cells.get('7,7')).toBeUndefined()

  const other = new Y.Doc()
  Y.applyUpdate(other, Y.encodeStateAsUpdate(sheet.doc!))
  expect(other.getMap('sheet').toJSON()).toEqual(sheet.toJSON())
})
