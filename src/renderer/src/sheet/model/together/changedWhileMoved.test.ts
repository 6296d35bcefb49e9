// A filter that one changes while the other moves rows: both hold, whoever is heard first.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { shiftCells } from '../positions'
import type { SheetFilter } from '../records'
import { Workbook } from '../workbook'

const FILTER: SheetFilter = { range: { top: 0, left: 0, bottom: 5, right: 1 }, criteria: {} }

function openBoth(client: number, isFiltered: boolean) {
  const doc = new Y.Doc()
  doc.clientID = client
  const one = new Workbook(doc)
  one.ensureSheet('S')
  for (let r = 0; r < 6; r++) one.setCell(one.sheets()[0], r, 0, { v: `row ${r}` })
  if (isFiltered) one.setSheet(one.sheets()[0].id, { filter: FILTER })
  const copy = new Y.Doc()
  copy.clientID = 5
  Y.applyUpdate(copy, Y.encodeStateAsUpdate(doc))
  return [one, new Workbook(copy)]
}

/** What is done, whether the list was filtered before, the filter that the one wants, and where it has to stand. */
const changes: [string, boolean, SheetFilter | null, SheetFilter | undefined][] = [
  ['takes the filter away', true, null, undefined],
  ['filters the list', false, FILTER, { range: { ...FILTER.range, bottom: 4 }, criteria: {} }],
  [
    'filters by another value',
    true,
    { ...FILTER, criteria: { 0: ['row 4'] } },
    { range: { ...FILTER.range, bottom: 4 }, criteria: { 0: ['row 4'] } },
  ],
]
const cases = changes.flatMap(change =>
  [1, 9].flatMap(client => [0, 1, 'both online'].map(first => [...change, client, first] as const)),
)

test.each(cases)(
  'one deletes a row and the other %s (%#)',
  (_name, isFiltered, filter, expected, client, first) => {
    const books = openBoth(client, isFiltered)
    const [one, other] = books
    const line = new Line(books, () => 0)
    const isOnline = first === 'both online'
    if (!isOnline) for (const book of books) line.disconnect(book)
    shiftCells(one, one.sheets()[0], 'rows', 2, -1)
    other.setSheet(other.sheets()[0].id, { filter: filter as never })
    for (const book of first ? [other, one] : books) {
      if (!isOnline) line.reconnect(book)
      line.settle()
    }
    for (const book of books) {
      expect(book.sheets()[0].map.get('filter') ?? undefined).toEqual(expected)
      expect(book.sheets()[0].cell(2, 0)?.v).toBe('row 3')
    }
  },
)
