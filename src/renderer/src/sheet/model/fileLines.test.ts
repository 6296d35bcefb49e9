/*
 * Follows rows inserted and then removed by the thousands, first as ranges in the file's own row
 * numbers, then as the shifts that lead from the file to today.
 */
import { expect, test } from 'vitest'
import { fileSheetAfter, shiftsSince } from './fileLines'
import { scattered } from './shift'

test('lines of the file are known again after thousands went at once, some of them new', () => {
  const odd = Array.from({ length: 30_000 }, (_, i) => 2 * i + 1)
  const grown = fileSheetAfter({ sheet: 0 }, { axis: 'rows', at: 4, count: 2 })
  const left = fileSheetAfter(grown, scattered('rows', odd, -1))
  // The new rows 4 and 5 stood among them: the fifth went again.
  const gone = odd.filter(line => line !== 5).map(line => (line > 5 ? line - 2 : line))
  // With 1 and 3 gone, new row 4 stands at 2.
  expect(left.rows).toEqual({ gone: gone.map(line => [line, 1]), added: [[2, 1]] })
  expect(shiftsSince(left)).toEqual([scattered('rows', gone, -1), { axis: 'rows', at: 2, count: 1 }])
})
