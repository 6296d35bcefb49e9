// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { utf8 } from './delimitedText'
import { readHtmlTables } from './webPage'

// Language 1031 masked with 0x3ff gives 7, not English, so a code counts here when it reproduces
// the shown text: 00000 turns 123 into 00123 and stays, while TT.MM.JJJJ is dropped and the date
// format comes from reading 05.01.2026.
test('a page from a German LibreOffice has its numbers and dates', () => {
  const cells = [
    ['13,601', '13,6012', '0,000'],
    ['1.075', '1075', '#.##0'],
    ['1,075', '1,075', ''],
    ['05.01.2026', '46027', 'TT.MM.JJJJ'],
    ['00123', '123', '00000'],
  ].map(
    ([text, value, code]) => `<tr><td sdval="${value}" sdnum="1031;${code && `0;${code}`}">${text}</td></tr>`,
  )
  const [sheet] = readHtmlTables(utf8(`<table>${cells.join('')}</table>`)).sheets
  expect(Object.values(sheet.cells!).map(({ v, s }) => [v, s?.fmt])).toEqual([
    [13.6012, undefined],
    [1075, undefined],
    [1.075, undefined],
    [46_027, 'dd.mm.yyyy'],
    [123, '00000'],
  ])
})

test('paragraphs and lines of a cell stay parted', () => {
  const cells = [
    '<p>12</p><p>34</p>',
    '<p>a</p>\n<p>b</p>',
    'a<div>b</div>c',
    '1<br>2',
    '<p><b>1</b>2</p>',
    '10<sup>6</sup>',
  ]
  // No closing td tags are needed: the HTML parser ends a cell where the next one starts, so these
  // are six cells of one row.
  const [sheet] = readHtmlTables(utf8(`<table><tr><td>${cells.join('<td>')}</table>`)).sheets
  expect(Object.values(sheet.cells!).map(({ v }) => v)).toEqual([
    '12\n34',
    'a\nb',
    'a\nb\nc',
    '1\n2',
    12,
    '10⁶',
  ])
})
