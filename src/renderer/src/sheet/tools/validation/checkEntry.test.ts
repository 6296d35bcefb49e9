/*
 * Sets one rule on A1 of a one-cell workbook and checks which typed texts pass. The cell's format
 * matters: under 0%, a typed 7 means 0.07 and lies between 0 and 0.2, while 21 means 0.21 and does
 * not.
 */
import { expect, test } from 'vitest'
import { parseRange } from '../../model/address'
import { bookOf } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { type RuleSettings, setValidation } from '../../validation'
import { checkEntry } from './checkEntry'

test.each<[string, RuleSettings, string[], string[]]>([
  ['0%', { type: 'decimal', a: '0', b: '0.2' }, ['7', '7%', '0.07', '20'], ['21', '0.3']],
  ['0%', { type: 'whole', a: '0', b: '10' }, ['0', '700'], ['7']],
  ['0%', { type: 'list', a: '7%, 19%' }, ['7', '0.19', '19%'], ['20']],
  ['0%', { type: 'custom', a: '=A1<1' }, ['7'], ['100']],
  ['d/m/yyyy', { type: 'date', op: 'ge', a: '2026-08-11' }, ['12/8/2026'], ['10/8/2026']],
  ['hh:mm', { type: 'time', a: '8:00', b: '17:00' }, ['8:30'], ['18:00']],
  ['@', { type: 'length', op: 'eq', a: '10' }, ['0501234567'], ['501234567']],
])('in a cell with the format %s, %j judges what the cell would hold', (fmt, rule, good, bad) => {
  const { book, sheet } = bookOf([[{ s: { fmt } }]])
  const { ctl } = screenOf(book)
  setValidation(book, sheet, parseRange('A1')!, rule)
  // An accepted entry gives null and a refused one a promise, so the plain negation sorts them
  // without awaiting any dialog.
  expect([...good, ...bad].filter(text => !checkEntry(ctl, { sheet, r: 0, c: 0, text }))).toEqual(good)
})
