import { expect, test } from 'vitest'
import { inReadingOrder } from './readingOrder'

/** Names of lines as they stand on the page: a row for each text, a letter for each column of two. */
function page(rows: readonly string[], drawn: string): string {
  const lines = [...drawn].map((name, i) => {
    const row = rows.findIndex(text => text.includes(name))
    const isWide = rows[row]!.trim().length === 1 && !rows[row]!.startsWith(' ')
    const x = isWide ? 0 : rows[row]!.indexOf(name) * 100
    return { name, x, y: row * 20, w: isWide ? 290 : 90, h: 14, drawn: i, rtl: false }
  })
  return inReadingOrder(lines)
    .map(({ name }) => name)
    .join('')
}

test.each([
  ['columns one after the other', ['T', 'ad', 'be', 'cf'], 'Tabcdef', 'Tabcdef'],
  ['the rows of a table', ['abc', 'def', 'ghi'], 'abcdefghi', 'abcdefghi'],
  ['a foot that was drawn first', ['T', ' a', 'b', ' F'], 'FTab', 'TabF'],
  ['a cell that was drawn last', ['abc', 'def', 'ghi'], 'abcdfghie', 'abcdefghi'],
  ['a corrected line of a column', ['T', 'ad', 'be', 'cf'], 'Tacdefb', 'Tabcdef'],
])('%s', (_name, rows, drawn, read) => {
  expect(page(rows, drawn)).toBe(read)
})
