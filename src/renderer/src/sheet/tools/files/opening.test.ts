/*
 * Checks what opening does with a workbook in which one packed part is damaged. A tiny workbook is
 * built from text parts, bytes of one part are overwritten in the finished archive, and the result
 * goes through openWorkbookFile with a stub store. Opening and notices write to one list, whose
 * first entry decides the case.
 */
import { strFromU8 } from 'fflate'
import { expect, test } from 'vitest'
import type { DocStore } from '../../../lib/docStore'
import { writeArchive } from '../../../office'
import { readXlsx } from '../../files'
import { openWorkbookFile } from './opening'

const RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
/**
 * Ids count from r0 in the order of the links. The sheet in the workbook part refers to r0, so the
 * worksheet has to stay first in its list.
 */
const rels = (...links: [kind: string, target: string][]) =>
  `<Relationships>${links.map(([kind, target], i) => `<Relationship Id="r${i}" Type="${RELATION}/${kind}" Target="${target}"/>`).join('')}</Relationships>`
const PARTS = {
  '_rels/.rels': rels(['officeDocument', 'xl/workbook.xml']),
  'xl/workbook.xml': `<workbook xmlns:r="${RELATION}"><sheets><sheet name="Pay" sheetId="1" r:id="r0"/></sheets></workbook>`,
  'xl/_rels/workbook.xml.rels': rels(
    ['worksheet', 'sheet1.xml'],
    ['styles', 'styles.xml'],
    ['sharedStrings', 'sharedStrings.xml'],
  ),
  'xl/sheet1.xml':
    '<worksheet><sheetData><row r="1"><c r="A1" t="s"><v>0</v></c><c r="B1"><v>42</v></c></row></sheetData></worksheet>',
  'xl/styles.xml': '<styleSheet><fonts count="1"><font><sz val="11"/></font></fonts></styleSheet>',
  'xl/sharedStrings.xml': '<sst><si><t>Huda Karim Nasser</t></si></sst>',
}

test.each([
  ['styles no longer unpack opens', 'styles.xml', 'opened'],
  [
    'words no longer unpack is refused: its amounts would be of nobody',
    'sharedStrings.xml',
    'تعذّر فتح الملف',
  ],
])('a workbook whose %s', async (_case, part, expected) => {
  const data = writeArchive(Object.entries(PARTS).map(([name, content]) => ({ name, content })))
  // Read as Latin-1, each byte is one character, so the index is a byte offset. Adding the name's
  // length and 3 for `xl/` lands just behind the name: 13 bytes on for styles.xml.
  const start = strFromU8(data, true).indexOf(`xl/${part}`) + part.length + 3
  // Deflate data that begins with 0xff has the reserved block type 3, which no unpacker accepts.
  data.fill(0xff, start, start + 20)
  const told: string[] = []
  const store = {
    catchUp: async () => undefined,
    links: () => ({}),
    noteTime: async () => undefined,
    linkedDoc: () => null,
    list: () => [],
    create: () => ({ id: 'd' }),
  } as unknown as DocStore
  // Calls readXlsx directly, so the test needs no worker.
  const readers = [{ name: 'Excel', extensions: ['xlsx'], read: (bytes: Uint8Array) => readXlsx(bytes) }]
  await openWorkbookFile(
    readers,
    { store, onOpen: () => told.push('opened'), notify: async title => void told.push(title) },
    { name: 'pay.xlsx', path: '/pay.xlsx', modified: 1, data },
  )
  expect(told[0]).toBe(expected)
})
