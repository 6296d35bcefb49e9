/*
 * Covers the trip from stored page settings to the dialog's texts and back. Each case fills a form
 * with formOf, lays the typed texts over it and hands it to collect with the untouched form as the
 * opened one. The groups cover values that are corrected, references that are refused, and records
 * that pass through without a change.
 */
import { expect, test } from 'vitest'
import { parseRange } from '../../model/address'
import type { SheetPageSetup } from '../../model/records'
import { collect, formOf, type SetupForm } from './form'

const typed = (patch: Partial<SetupForm>, page: SheetPageSetup = {}) =>
  collect({ ...formOf(page), ...patch }, formOf(page))

// Out-of-range numbers are pulled to the nearest limit, so a scale of 5 gives 10. An empty left
// margin returns to the opened 1.78, and a lone 'x' for columns means X:X, index 23.
test.each<[Partial<SetupForm>, SheetPageSetup]>([
  [{ scale: '5' }, { scale: 10 }],
  [
    { scale: '', firstPage: '2.5' },
    { scale: 100, firstPage: 3 },
  ],
  [
    { fit: true, fitW: '0', firstPage: '-3' },
    { scale: undefined, fitW: undefined, firstPage: undefined },
  ],
  [
    { top: '1.905', left: '1.778', header: '12' },
    { margins: 'normal', hfMargin: { header: 10, footer: 0.76 } },
  ],
  [
    { top: '1.9', left: '' },
    { margins: 'custom', custom: { top: 1.9, bottom: 1.91, left: 1.78, right: 1.78 } },
  ],
  [
    { titleRows: '5', titleCols: 'x' },
    { titleRows: [4, 4], titleCols: [23, 23] },
  ],
  [
    { titleRows: 'a1:c3', area: '$B$2:$A$1' },
    { titleRows: [0, 2], area: parseRange('A1:B2')! },
  ],
])('%j is stored as %j', (patch, stored) => {
  expect(typed(patch)).toMatchObject(stored)
})

// 'A:B' covers every row and '1:2' every column, so neither can name titles of the other kind.
test.each<Partial<SetupForm>>([
  { area: 'x' },
  { titleRows: 'x' },
  { titleRows: 'A:B' },
  { titleCols: '1:2' },
])('%j is refused', patch => {
  expect(typed(patch)).toBeNull()
})

test('OK without a change keeps the settings, and moves older ones to their present form', () => {
  const page: SheetPageSetup = {
    fitH: 2,
    margins: 'narrow',
    area: parseRange('B:D')!,
    titleRows: [0, 1],
    errors: 'na',
  }
  // toEqual ignores undefined properties, so the fields that collect clears need not be listed.
  expect(typed({}, page)).toEqual({ ...page, orientation: 'portrait', size: 'A4', hf: {} })
  expect(typed({}, { fitWidth: true, header: 'Budget' })).toMatchObject({
    fitW: 1,
    fitWidth: undefined,
    header: undefined,
    hf: { header: { c: 'Budget' } },
  })
})
