// Workbooks saved into the file that came: what the change does not concern is as it was.

import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { openArchive, plantCarried, readRelationships, writeArchive } from '../../../../office'
import { Calc } from '../../../calc'
import { parseRange, unkey } from '../../../model/address'
import { loadBookData } from '../../../model/bookData'
import { continueLines } from '../../../model/continuing'
import { renameSheet, shiftCells, shiftLines } from '../../../model/positions'
import { type CellRange, type CellRecord, type CondRule, DEFAULT_ROW_HEIGHT } from '../../../model/records'
import { setResultWidths } from '../../../model/resultWidths'
import { addSheetCopy } from '../../../model/sheetCopy'
import { type Sheet, Workbook } from '../../../model/workbook'
import { typedIn } from '../../../testing/books'
import { sortRange } from '../../../testing/lists'
import { type SavedFile, savedAfter, snapshotFor } from '../../../testing/savedFiles'
import { readDodoGrid, writeDodoGrid } from '../../native'
import { readXlsx } from '..'
import { chartWarning } from '../warnings'
import { savedXlsx } from '.'
import { openBaseline, packBaseline } from './baseline'

const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'

interface Package {
  /** Rows, and what stands after them. */
  rows: string
  after?: string
  book?: string
  strings?: string[]
  more?: Record<string, string | Uint8Array>
  sheetRels?: string
}

const rel = (id: string, kind: string, target: string) =>
  `<Relationship Id="${id}" Type="${OFFICE}/${kind}" Target="${target}"/>`

function fileOf({
  rows,
  after = '',
  book = '',
  strings = [],
  more = {},
  sheetRels = '',
}: Package): Uint8Array {
  const parts: Record<string, string | Uint8Array> = {
    '[Content_Types].xml':
      '<Types><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ' +
      'ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/></Types>',
    '_rels/.rels': `<Relationships>${rel('a', 'officeDocument', 'xl/workbook.xml')}</Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${OFFICE}">${book}<sheets><sheet name="One" sheetId="1" r:id="s1"/><sheet name="Two" sheetId="2" r:id="s2"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships>${rel('s1', 'worksheet', 'worksheets/sheet1.xml')}${rel('s2', 'worksheet', 'worksheets/sheet2.xml')}${rel('st', 'styles', 'styles.xml')}${rel('ss', 'sharedStrings', 'sharedStrings.xml')}${rel('cc', 'calcChain', 'calcChain.xml')}</Relationships>`,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${MAIN}" xmlns:r="${OFFICE}"><sheetData>${rows}</sheetData>${after}</worksheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': `<Relationships>${sheetRels}</Relationships>`,
    'xl/worksheets/sheet2.xml': `<worksheet xmlns="${MAIN}"><sheetData><row r="1"><c r="A1"><f>One!A1*2</f><v>2</v></c></row></sheetData></worksheet>`,
    'xl/styles.xml': `<styleSheet xmlns="${MAIN}"><fonts count="2"><font><sz val="11"/></font><font><color theme="4"/><name val="Amiri"/><scheme val="minor"/></font></fonts><fills count="1"><fill/></fills><borders count="1"><border/></borders><cellXfs count="3"><xf/><xf fontId="1" xfId="7"/><xf numFmtId="14"/></cellXfs></styleSheet>`,
    'xl/sharedStrings.xml': `<sst xmlns="${MAIN}" uniqueCount="${strings.length}">${strings.map(text => `<si>${text}</si>`).join('')}</sst>`,
    'xl/calcChain.xml': '<calcChain/>',
    ...more,
  }
  return writeArchive(Object.entries(parts).map(([name, content]) => ({ name, content })))
}

const SHEET = 'xl/worksheets/sheet1.xml'
const set = (name: string, record: CellRecord | null) => (book: Workbook, sheet: Sheet) => {
  const [, letters, number] = /^([A-Z])(\d+)$/.exec(name)!
  book.setCell(sheet, Number(number) - 1, letters.charCodeAt(0) - 65, record)
}

test('a sum over several sheets has in the file what it has of each', async () => {
  const book = '<definedNames><definedName name="Total">SUM(One:Two!$A$2)</definedName></definedNames>'
  const file = fileOf({ rows: '<row r="1"><c r="C1"><f>SUM(One:Two!A2)</f><v>0</v></c></row>', book })
  const { after } = await savedAfter(file, book => shiftCells(book, book.sheets()[1], 'rows', 1, 1))
  expect(after.text(SHEET)).toContain('<f>SUM(One:One!A2,Two:Two!A3)</f>')
  expect(after.text('xl/workbook.xml')).toContain('>SUM(One:One!$A$2,Two:Two!$A$3)<')
})

test('the sheet that was shown when the file was saved is the one that it shows, and the only one selected', async () => {
  const views = (rest = '') => `<sheetViews><sheetView${rest} workbookViewId="0"/></sheetViews>`
  const sheet = `<worksheet xmlns="${MAIN}">${views(' tabSelected="1"')}<sheetData/></worksheet>`
  const file = fileOf({ rows: '', more: { [SHEET]: sheet } })
  const { after } = await savedAfter(file, (book, sheet) => {
    book.setProp('front', book.sheets()[1].id)
    book.setCell(sheet, 0, 0, { v: 5 })
  })
  expect(after.text('xl/workbook.xml')).toContain('<bookViews><workbookView activeTab="1"/></bookViews>')
  expect(after.text(SHEET)).toContain(views())
  // A hidden one cannot be shown first.
  const hidden = await savedAfter(file, (book, sheet) => book.setSheet(sheet.id, { hidden: true }))
  expect(hidden.after.text('xl/workbook.xml')).toContain('activeTab="1"')
  // The first one may be another by now.
  const view = '<bookViews><workbookView activeTab="0"/></bookViews>'
  const moved = await savedAfter(fileOf({ rows: '', book: view }), book =>
    book.moveSheet(book.sheets()[1].id, 0),
  )
  expect((await readXlsx(moved.bytes)).book.props?.front).toBeUndefined()
})

test('cells that a formula fills keep their texts in the file', async () => {
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c><c r="C1" t="str"><f t="array" ref="C1:C2">{"a";"b"}&amp;A1</f><v>a1</v></c></row><row r="2"><c r="C2" t="s"><v>0</v></c></row>',
    strings: ['<t>b1</t>'],
  })
  const { after } = await savedAfter(file, set('B1', { v: 5 }))
  expect(after.text('xl/sharedStrings.xml')).toContain('<t>b1</t>')
})

describe('a changed cell', () => {
  const row = (...cells: string[]) => `<row r="1" spans="1:2">${cells.join('')}</row>`

  test.each<[string, Package, (book: Workbook, sheet: Sheet) => void, string[], string]>([
    [
      'is all that is written, with the results that follow from it',
      { rows: row('<c r="A1" s="1"><v>1</v></c>', '<c r="B1"><f> A1 + 1 </f><v>2</v></c>') },
      set('A1', { v: 5, s: { font: 'Amiri', color: '#4472c4' } }),
      [SHEET, 'xl/worksheets/sheet2.xml'],
      row('<c r="A1" s="1"><v>5</v></c>', '<c r="B1"><f> A1 + 1 </f><v>6</v></c>'),
    ],
    [
      'is written with such results also where they got another look',
      { rows: row('<c r="A1"><v>1</v></c>', '<c r="B1"><f> A1 + 1 </f><v>2</v></c>') },
      (book, sheet) => {
        set('A1', { v: 5 })(book, sheet)
        book.setCell(sheet, 0, 1, { ...sheet.cell(0, 1)!, s: { font: 'Amiri', color: '#4472c4' } })
      },
      [SHEET, 'xl/worksheets/sheet2.xml'],
      row('<c r="A1"><v>5</v></c>', '<c r="B1" s="1"><f> A1 + 1 </f><v>6</v></c>'),
    ],
    [
      'leaves an array formula of one cell as it is',
      { rows: row('<c r="A1"><v>1</v></c>', '<c r="B1"><f t="array" ref="B1">SUM(A2:A3*2)</f><v>0</v></c>') },
      set('A1', { v: 5 }),
      [SHEET, 'xl/worksheets/sheet2.xml'],
      row('<c r="A1"><v>5</v></c>', '<c r="B1"><f t="array" ref="B1">SUM(A2:A3*2)</f><v>0</v></c>'),
    ],
    [
      'takes the look of another one with its theme and its style, when it was plain',
      { rows: row('<c r="A1" s="1"><v>1</v></c>', '<c r="B1"><v>2</v></c>') },
      set('B1', { v: 1, s: { font: 'Amiri', color: '#4472c4' } }),
      [SHEET],
      row('<c r="A1" s="1"><v>1</v></c>', '<c r="B1" s="1"><v>1</v></c>'),
    ],
    [
      'keeps the theme colour of its letters when it becomes bold',
      { rows: row('<c r="A1" s="1"><v>1</v></c>') },
      set('A1', { v: 1, s: { font: 'Amiri', color: '#4472c4', b: true } }),
      [SHEET, 'xl/styles.xml'],
      row('<c r="A1" s="3"><v>1</v></c>'),
    ],
    [
      'counts days as its file does',
      { rows: row('<c r="A1" s="2"><v>100</v></c>'), book: '<workbookPr date1904="1"/>' },
      (book, sheet) => book.setCell(sheet, 0, 0, { ...sheet.cell(0, 0), v: 1563 }),
      [SHEET, 'xl/worksheets/sheet2.xml'],
      row('<c r="A1" s="2"><v>101</v></c>'),
    ],
    [
      'counts them so in a copied sheet as well',
      { rows: row('<c r="A1" s="2"><v>100</v></c>'), book: '<workbookPr date1904="1"/>' },
      (book, sheet) => book.addSheet('Copy', 0, sheet),
      [
        '[Content_Types].xml',
        'xl/_rels/workbook.xml.rels',
        'xl/calcChain.xml',
        'xl/workbook.xml',
        'xl/worksheets/sheet3.xml',
      ],
      row('<c r="A1" s="2"><v>100</v></c>'),
    ],
    [
      'leaves the formula that others took from it to them',
      {
        rows: row(
          '<c r="A1"><f t="shared" ref="A1:B1" si="0">A2+1</f><v>1</v></c>',
          '<c r="B1"><f t="shared" si="0"/><v>1</v></c>',
        ),
      },
      set('A1', { v: 4 }),
      ['xl/_rels/workbook.xml.rels', SHEET, 'xl/worksheets/sheet2.xml', 'xl/calcChain.xml'],
      row('<c r="A1"><v>4</v></c>', '<c r="B1"><f>B2+1</f><v>1</v></c>'),
    ],
  ])('%s', async (_name, file, change, changed, rows) => {
    const saved = await savedAfter(fileOf(file), change)
    expect(saved.isOriginal).toBe(true)
    expect(saved.changed.sort()).toEqual(changed.sort())
    expect(saved.after.text(SHEET)).toContain(`<sheetData>${rows}</sheetData>`)
  })

  test('takes its old text out of the file, and keeps the looks of words in others', async () => {
    const runs = '<r><t>a</t></r><r><rPr><b/></rPr><t>b</t></r>'
    const file = fileOf({
      rows: row('<c r="A1" t="s"><v>0</v></c>', '<c r="B1" t="s"><v>1</v></c>'),
      strings: ['<t>secret</t>', runs],
    })
    const { after } = await savedAfter(file, set('A1', { v: 'public' }))
    expect(after.text('xl/sharedStrings.xml')).toBe(
      `<sst xmlns="${MAIN}" uniqueCount="3"><si><t/></si><si>${runs}</si><si><t xml:space="preserve">public</t></si></sst>`,
    )
  })

  test('that is the title of a table stands in the table as well', async () => {
    const table = (title: string, other = 'b', end = 4) =>
      `<table id="1" name="T" displayName="T" ref="A1:B${end}"><tableColumns count="2"><tableColumn id="1" name="${title}"/><tableColumn id="2" name="${other}"/></tableColumns></table>`
    const file = fileOf({
      rows:
        row('<c r="A1" t="s"><v>0</v></c>', '<c r="B1" t="s"><v>1</v></c>') +
        '<row r="2"><c r="A2"><v>7</v></c><c r="B2"><v>7</v></c></row>',
      strings: ['<t>a</t>', '<t>b</t>'],
      after: '<tableParts count="1"><tablePart r:id="t"/></tableParts>',
      sheetRels: rel('t', 'table', '../tables/table1.xml'),
      more: { 'xl/tables/table1.xml': table('a') },
    })
    const { after, isOriginal } = await savedAfter(file, set('A1', { v: 'Net & gross' }))
    expect(isOriginal).toBe(true)
    expect(after.text('xl/tables/table1.xml')).toBe(table('Net &amp; gross'))
    const empty = await savedAfter(file, (book, sheet) => shiftCells(book, sheet, 'rows', 1, -3))
    expect([empty.isOriginal, empty.after.text('xl/tables/table1.xml')]).toEqual([true, table('a', 'b', 2)])
    // The next row takes the place of the titles.
    const next = await savedAfter(file, (book, sheet) => shiftCells(book, sheet, 'rows', 0, -1))
    expect([next.isOriginal, next.after.text('xl/tables/table1.xml')]).toEqual([true, table('72', '7', 3)])
    expect(next.after.text(SHEET)).toMatch(/<c r="A1" t="s"><v>2<.*<c r="B1" t="s"><v>3</)
  })

  test.each<[string, (book: Workbook, sheet: Sheet) => void, string, string]>([
    ['a new title', set('A1', { v: 'new' }), 'A1:C4" totalsRowCount="1"', 'T[[#This Row],[new]]*2'],
    ['no column that went', (book, sheet) => shiftCells(book, sheet, 'cols', 0, -1), 'A1:B4" totals', ''],
    [
      'no totals that went',
      (book, sheet) => shiftCells(book, sheet, 'rows', 3, -1),
      'A1:C3">',
      'T[[#This Row],[a]]*2',
    ],
  ])('of a table that is calculated from others leave it %s', async (_what, change, ref, formula) => {
    const column = (id: number, name: string, content = '') =>
      `<tableColumn id="${id}" name="${name}">${content}</tableColumn>`
    const calculated = '<calculatedColumnFormula>T[[#This Row],[a]]*2</calculatedColumnFormula>'
    const columns = column(1, 'a') + column(2, 'b', calculated) + column(3, 'c')
    const file = fileOf({
      rows:
        row(...['A', 'B', 'C'].map((c, i) => `<c r="${c}1" t="s"><v>${i}</v></c>`)) +
        [2, 3, 4].map(r => `<row r="${r}"><c r="A${r}"><v>7</v></c><c r="C${r}"><v>7</v></c></row>`).join(''),
      strings: ['<t>a</t>', '<t>b</t>', '<t>c</t>'],
      after: '<tableParts count="1"><tablePart r:id="t"/></tableParts>',
      sheetRels: rel('t', 'table', '../tables/table1.xml'),
      more: {
        'xl/tables/table1.xml': `<table id="1" name="T" displayName="T" ref="A1:C4" totalsRowCount="1"><tableColumns count="3">${columns}</tableColumns></table>`,
      },
    })
    const { after, isOriginal } = await savedAfter(file, change)
    const table = after.text('xl/tables/table1.xml')!
    expect([isOriginal, /<calculatedColumnFormula>(.*)<\/calc/.exec(table)?.[1] ?? '']).toEqual([
      true,
      formula,
    ])
    expect(table).toContain(`ref="${ref}`)
  })
})

describe('results', () => {
  const cells = (...formulas: [f: string, stored?: string, type?: string][]) =>
    formulas
      .map(
        ([f, stored, type], i) =>
          `<c r="${'BCDEFGH'[i]}1"${type ? ` t="${type}"` : ''}><f>${f}</f>${stored === undefined ? '<v/>' : `<v>${stored}</v>`}</c>`,
      )
      .join('')
  const sheetWith = (...formulas: Parameters<typeof cells>) =>
    fileOf({ rows: `<row r="1"><c r="A1"><v>1</v></c>${cells(...formulas)}</row>` })

  test('that the file lacks, or has otherwise than the window, come with the first change', async () => {
    const file = sheetWith(
      ['A1*3'],
      ['A1&amp;&quot;&lt;&quot;'],
      ['SUM(_xlfn._xlws.FILTER(A1:A2,A1:A2&gt;0))', '#NAME?', 'e'],
      ['NOW()'],
      ['A1=1', '1', 'b'],
    )
    const { after, changed } = await savedAfter(file, set('A9', { v: 5 }))
    const now = /<f>NOW\(\)<\/f><v>([\d.]+)/.exec(after.text(SHEET)!)?.[1]
    expect(changed).toEqual([SHEET])
    expect(Number(now)).toBeGreaterThan(40_000)
    expect(after.text(SHEET)).toContain(
      cells(
        ['A1*3', '3'],
        ['A1&amp;&quot;&lt;&quot;', '1&lt;', 'str'],
        ['SUM(_xlfn._xlws.FILTER(A1:A2,A1:A2&gt;0))', '1'],
        ['NOW()', now],
        ['A1=1', '1', 'b'],
      ),
    )
  })

  test('stand in all cells that a formula fills, also when those become more or fewer', async () => {
    const column = (after: SavedFile['after']) =>
      [...after.text(SHEET)!.matchAll(/<c r="(B\d)"[^>]*>(?:<f[^>]*ref="([^"]*)".*?<\/f>)?<v>([^<]*)/g)].map(
        ([, name, ref, value]) => [name, ref ?? '', value].join(' '),
      )
    const first = await savedAfter(sheetWith(), set('B1', { f: '=SEQUENCE(A1+1)' }))
    expect(column(first.after)).toEqual(['B1 B1:B2 1', 'B2  2'])
    const more = await savedAfter(first.bytes, set('A1', { v: 2 }))
    expect(column(more.after)).toEqual(['B1 B1:B3 1', 'B2  2', 'B3  3'])
    const fewer = await savedAfter(more.bytes, set('A1', { v: 1 }))
    expect([column(fewer.after), fewer.isOriginal]).toEqual([['B1 B1:B2 1', 'B2  2'], true])
  })

  test('stay as they are where only the moment, or another program, makes them others', async () => {
    const formulas: Parameters<typeof cells> = [
      ['TODAY()', '40000'],
      ['B1+1', '40001'],
      ['MID(CELL(&quot;filename&quot;),4,9)', 'One', 'str'],
      ['MYOWN(A1)', '7'],
      ['E1+1', '8'],
      ['MYOWN(A2)'],
      ['G1+1'],
    ]
    const { after } = await savedAfter(sheetWith(...formulas), set('A9', { v: 5 }))
    expect(after.text(SHEET)).toContain(cells(...formulas))
  })

  test.each<[string, string, (book: Workbook, sheet: Sheet) => void, boolean]>([
    ['does not read the change', 'OWN(B1)+[1]!Rate+[1]Far!A1+A2', set('A1', { v: 5 }), false],
    ['reads nothing that is there', 'OWN(Two!#REF!)', set('A1', { v: 5 }), false],
    ['reads it', 'OWN($A$1:$A$3)', set('A1', { v: 5 }), true],
    ['reads it by a name', 'OWN(Amount)', set('A1', { v: 5 }), true],
    ['reads a result that follows from it', 'OWN(One!D1)', set('A1', { v: 5 }), true],
    ['reads it, and is alone on its sheet', 'OWN(One!A1)', set('A1', { v: 5 }), true],
    ['reads its place, which only looks otherwise', 'OWN(A1)', set('A1', { v: 1, s: { b: true } }), false],
    ['may read any cell', 'OWN(INDIRECT("A2"))', set('A1', { v: 5 }), true],
    [
      'reads moved cells',
      'OWN(A1)',
      (book, sheet) => shiftLines(book, sheet, { axis: 'rows', at: 1, count: 1 }),
      true,
    ],
    [
      'reads none of the moved cells',
      'OWN([1]Prices!$A$1)',
      (book, sheet) => shiftLines(book, sheet, { axis: 'rows', at: 1, count: 1 }),
      false,
    ],
  ])(
    'are to be worked out anew where a formula that needs a macro or another workbook %s',
    async (name, formula, change, isMarked) => {
      const unknown = cells([formula.replaceAll('"', '&quot;'), '7'])
      const isAlone = name.endsWith('sheet')
      const file = fileOf({
        rows: `<row r="1"><c r="A1"><v>1</v></c>${isAlone ? '' : unknown}<c r="D1"><f>A1*2</f><v>2</v></c></row>`,
        book: '<definedNames><definedName name="Amount">One!$A$1</definedName></definedNames>',
        more: isAlone
          ? {
              'xl/worksheets/sheet2.xml': `<worksheet xmlns="${MAIN}"><sheetData><row r="1">${unknown}</row></sheetData></worksheet>`,
            }
          : {},
      })
      const { after, isOriginal } = await savedAfter(file, change)
      expect([isOriginal, after.text('xl/workbook.xml')!.includes('fullCalcOnLoad="1"')]).toEqual([
        true,
        isMarked,
      ])
      expect(after.text(isAlone ? 'xl/worksheets/sheet2.xml' : SHEET)).toContain(unknown)
    },
  )

  test('follow by a name that counts from their cells, or that another sheet has too', async () => {
    const file = fileOf({
      rows: `<row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>2</v></c><c r="B2"><f>Twice</f><v>4</v></c></row>`,
      book: '<definedNames><definedName name="Twice">One!$A1*2</definedName><definedName name="Twice" localSheetId="1">5</definedName></definedNames>',
    })
    const changed = await savedAfter(file, (book, sheet) => book.setCell(sheet, 1, 0, { v: 3 }))
    expect(changed.after.text(SHEET)).toContain('<f>Twice</f><v>6</v>')
    const moved = await savedAfter(file, (book, sheet) => {
      shiftLines(book, sheet, { axis: 'rows', at: 0, count: 1 })
      shiftLines(book, sheet, { axis: 'cols', at: 0, count: 1 })
    })
    expect(moved.after.text('xl/workbook.xml')).toContain('>One!$B1*2<')
  })

  test('keep a formula that needs a macro when the cell goes from which they had its text', async () => {
    const shared = (name: string, rest: string) => `<c r="${name}"><f t="shared" ${rest}<v>7</v></c>`
    const file = fileOf({
      rows: `<row r="1">${shared('B1', 'ref="B1:C1" si="0">OWN(A2&amp;"$&amp;")</f>')}${shared('C1', 'si="0"/>')}</row>`,
    })
    const { after, lost } = await savedAfter(file, set('B1', { v: 4 }))
    expect(after.text(SHEET)).toContain(
      '<c r="B1"><v>4</v></c><c r="C1"><f>OWN(B2&amp;&quot;$&amp;&quot;)</f><v>7</v></c>',
    )
    expect(lost).toEqual([])
    const moved = await savedAfter(file, (book, sheet) => {
      book.setCell(sheet, 0, 1, null)
      book.setCell(sheet, 8, 1, { v: 7 })
    })
    expect(moved.lost.join()).toContain('One!B9 ')
    const anew = await savedAfter(file, (book, sheet) => book.setSheet(sheet.id, { colW: 90 }))
    expect(anew.lost.join()).toContain('One!B1 One!C1 ')
  })

  test.each<[string, (book: Workbook, sheet: Sheet) => void, string[], string]>([
    [
      'the first is deleted',
      (book, sheet) => shiftCells(book, sheet, 'rows', 1, -1),
      ['C2:C3'],
      'One!E2 One!E3',
    ],
    [
      'another is deleted',
      (book, sheet) => shiftCells(book, sheet, 'rows', 2, -1),
      ['C2:C3', 'D2:D3'],
      'One!E2',
    ],
    ['the first is replaced', set('C2', { v: 5 }), ['D2:D4', 'E2:E4'], 'One!C3 One!C4'],
    ['a row comes between', (book, sheet) => shiftCells(book, sheet, 'rows', 2, 1), ['D2:D5'], 'One!C2'],
    [
      'one is replaced',
      (book, sheet) => {
        for (const c of [2, 4]) book.setCell(sheet, 2, c, { v: 5 })
      },
      ['D2:D4'],
      'One!C2',
    ],
  ])(
    'of one formula for several cells take no other cell with them: %s',
    async (_name, change, filled, named) => {
      const first = (c: string, kind: string) => `<f t="${kind}" ref="${c}2:${c}4"`
      const formulas = [
        `${first('C', 'dataTable')} dt2D="0" dtr="0" r1="A1"/>`,
        `${first('D', 'array')}>A2:A4*2</f>`,
        `${first('E', 'array')}>OWN(A2:A4)</f>`,
      ]
      const row = (r: number) =>
        `<row r="${r}"><c r="A${r}"><v>${r}</v></c><c r="B${r}"><v>${r}</v></c>${formulas.map((f, i) => `<c r="${'CDE'[i]}${r}">${r === 2 ? f : ''}<v>${r * (3 - i)}</v></c>`).join('')}</row>`
      const top = '<row r="1"><c r="A1"><v>1</v></c><c r="C1"><f>A1*3</f><v>3</v></c></row>'
      const below = '<row r="5"><c r="E5"><v>99</v></c></row>'
      const { after, isOriginal, lost } = await savedAfter(
        fileOf({ rows: top + [2, 3, 4].map(row).join('') + below }),
        change,
      )
      const blocks = [...after.text(SHEET)!.matchAll(/<f t="\w+" ref="([^"]*)"/g)].map(([, ref]) => ref)
      expect([isOriginal, blocks]).toEqual([true, filled])
      expect(lost.join()).toContain(named)
    },
  )

  test('with other last digits stay, and so does a formula whose further cells the file lacks', async () => {
    const third = '<c r="B1"><f>1/3</f><v>0.33333333321</v></c>'
    const doubled = '<c r="C1"><f t="array" ref="C1:C2">A1:A2*2</f>'
    const rows = (c1: string, c2: string) =>
      `<row r="1"><c r="A1"><v>1</v></c>${third}${doubled}${c1}</c></row><row r="2"><c r="A2"><v>4</v></c>${c2}</row>`
    const { after, changed } = await savedAfter(fileOf({ rows: rows('<v/>', '') }), set('A9', { v: 5 }))
    expect(changed).toEqual([SHEET])
    expect(after.text(SHEET)).toContain(rows('<v>2</v>', '<c r="C2"><v>8</v></c>'))
  })
})

test('columns are wider only for results that the file gets anew', async () => {
  const wide = new Map([[0, 200]])
  const file = fileOf({ rows: '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>2+3</f><v>5</v></c></row>' })
  const widen = (book: Workbook, sheet: Sheet) => {
    setResultWidths(sheet, new Map([[1, 200]]))
    setResultWidths(book.sheets()[1], wide)
  }
  expect((await savedAfter(file, widen)).changed).toEqual([])
  const { after } = await savedAfter(file, (book, sheet) => {
    widen(book, sheet)
    set('A1', { v: 7 })(book, sheet)
  })
  expect(after.text(SHEET)).not.toContain('<cols>')
  expect(after.text('xl/worksheets/sheet2.xml')).toMatch(/<cols><col [^>]*min="1" max="1"[^>]*bestFit="1"/)
})

test('what stands beside the cells gets what was changed in it', async () => {
  const file = fileOf({
    rows: '<row r="1" ht="30"><c r="A1"><v>1</v></c></row>',
    after:
      '<mergeCells count="1"><mergeCell ref="C1:D1"/></mergeCells><pageMargins left="1" right="1" top="1" bottom="1" header="0" footer="0"/>' +
      '<pageSetup paperSize="9" scale="80" horizontalDpi="600"/><headerFooter><oddFooter>&amp;8Small</oddFooter></headerFooter>',
  })
  const { after, changed } = await savedAfter(file, (book, sheet) => {
    book.setSheet(sheet.id, { page: { ...sheet.field('page'), orientation: 'landscape' }, freezeRows: 1 })
    book.merge(sheet, { top: 2, left: 0, bottom: 3, right: 0 })
    book.setColWidth(sheet, [1], 75)
  })
  const xml = after.text(SHEET)!
  expect(changed).toEqual([SHEET])
  expect(xml).toContain('<mergeCell ref="C1:D1"/><mergeCell ref="A3:A4"/>')
  expect(xml).toContain('<pageSetup paperSize="9" scale="80" horizontalDpi="600" orientation="landscape"/>')
  expect(xml).toContain('<oddFooter>&amp;8Small</oddFooter>')
  expect(xml).toContain('<cols><col min="2" max="2" width="10" customWidth="1"/></cols><sheetData>')
  expect(
    (await readXlsx(writeArchive(after.names.map(name => ({ name, content: after.bytes(name)! }))))).book
      .sheets[0].freezeRows,
  ).toBe(1)
})

test('notes that change their cells keep their authors, their looks and their boxes', async () => {
  const box = (id: number, row: number) =>
    `<n:shape id="_x0000_s${id}"><m:ClientData ObjectType="Note"><m:Anchor>2, 15, ${row}, 2, 5, 15, ${row + 4}, 2</m:Anchor>` +
    `<m:Row>${row}</m:Row><m:Column>1</m:Column></m:ClientData></n:shape>`
  const note = (ref: string, author: number, text: string) =>
    `<comment ref="${ref}" authorId="${author}"><text><r><rPr><b/></rPr><t>${text}</t></r></text></comment>`
  const list = (...notes: string[]) => `<commentList>${notes.join('')}</commentList>`
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
    after: '<legacyDrawing r:id="v"/>',
    sheetRels:
      rel('c', 'comments', '../comments1.xml') + rel('v', 'vmlDrawing', '../drawings/vmlDrawing1.vml'),
    more: {
      'xl/comments1.xml': `<comments><authors><author>Ann</author><author>Ben</author></authors>${list(note('B1', 0, 'Call'), note('B2', 1, 'Less'))}</comments>`,
      'xl/drawings/vmlDrawing1.vml': `<xml xmlns:n="v" xmlns:m="x">${box(1025, 0)}${box(1026, 1)}</xml>`,
    },
  })
  const { after } = await savedAfter(file, (book, sheet) => {
    book.setCell(sheet, 0, 1, { note: 'Less' })
    book.setCell(sheet, 1, 1, null)
    book.setCell(sheet, 4, 1, { note: 'Call' })
  })
  const comments = after.text('xl/comments1.xml')!
  expect(comments).toContain(note('B1', 1, 'Less'))
  expect(comments).toContain(note('B5', 0, 'Call'))
  expect(comments.match(/<comment /g)).toHaveLength(2)
  expect(after.text('xl/drawings/vmlDrawing1.vml')).toContain(box(1025, 4) + box(1026, 0))
})

test('notes and links are changed one by one', async () => {
  const cells = ['A', 'B', 'C'].map(c => `<c r="${c}1"><v>1</v></c>`).join('')
  const file = fileOf({
    rows: `<row r="1">${cells}</row>`,
    after:
      '<hyperlinks><hyperlink ref="A1" r:id="h" tooltip="Stays"/><hyperlink ref="B1" location="Two!A1"/></hyperlinks>' +
      '<legacyDrawing r:id="v"/>',
    sheetRels:
      rel('c', 'comments', '../comments1.xml') +
      rel('v', 'vmlDrawing', '../drawings/vmlDrawing1.vml') +
      `<Relationship Id="h" Type="${OFFICE}/hyperlink" Target="https://example.org" TargetMode="External"/>`,
    more: {
      'xl/comments1.xml':
        '<comments><authors><author>Ann</author></authors><commentList><comment ref="A1" authorId="0"><text><r><rPr><b/></rPr><t>Look</t></r></text></comment><comment ref="B1" authorId="0"><text><t>Old</t></text></comment></commentList></comments>',
      'xl/drawings/vmlDrawing1.vml':
        '<xml xmlns:v="v" xmlns:x="x"><v:shape id="_x0000_s1025"><x:ClientData ObjectType="Button"/></v:shape><v:shape id="_x0000_s1026"><x:ClientData ObjectType="Note"><x:Row>0</x:Row><x:Column>1</x:Column></x:ClientData></v:shape></xml>',
    },
  })
  const { after, isOriginal, bytes } = await savedAfter(file, (book, sheet) => {
    book.setCell(sheet, 0, 1, { v: 1 })
    book.setCell(sheet, 0, 2, { v: 1, note: 'New', link: '#Two!B2' })
  })
  expect(isOriginal).toBe(true)
  expect(after.text(SHEET)).toContain(
    '<hyperlinks><hyperlink ref="A1" r:id="h" tooltip="Stays"/><hyperlink ref="C1" location="Two!B2"/></hyperlinks>',
  )
  expect(after.text('xl/comments1.xml')).toContain('<r><rPr><b/></rPr><t>Look</t></r>')
  expect(after.text('xl/drawings/vmlDrawing1.vml')).toMatch(/Button.*_x0000_s1027.*<x:Column>2</)
  expect((await readXlsx(bytes)).book.sheets[0].cells).toEqual({
    '0,0': { v: 1, link: 'https://example.org', note: 'Look' },
    '0,1': { v: 1 },
    '0,2': { v: 1, link: '#Two!B2', note: 'New' },
  })
})

test('links to files go with their cells, and name what they did in other workbooks', async () => {
  const external = (id: string, target: string) =>
    `<Relationship Id="${id}" Type="${OFFICE}/hyperlink" Target="${target}" TargetMode="External"/>`
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>2</v></c></row><row r="2"><c r="A2"><v>1</v></c></row><row r="3"><c r="A3"><v>3</v></c></row>',
    after:
      '<hyperlinks><hyperlink ref="A1" r:id="p"/><hyperlink ref="A2" r:id="b" location="Two!A1"/><hyperlink ref="A3" r:id="b" location="Two!A9"/></hyperlinks>',
    sheetRels: external('p', 'scans/Amal%202.pdf') + external('b', '../other.xlsx'),
  })
  const { after, bytes, isOriginal } = await savedAfter(file, (book, sheet) => {
    sortRange(book, sheet, new Calc(book), parseRange('A1:A3')!, [{ col: 0 }], false)
    renameSheet(book, book.sheets()[1], 'Costs')
  })
  expect(isOriginal).toBe(true)
  expect(after.text(SHEET)).toMatch(/ref="A3" r:id="b" location="Two!A9".* location="Two!A1"/)
  expect((await readXlsx(bytes)).book.sheets[0].cells).toEqual({
    '0,0': { v: 1, link: '../other.xlsx#Two!A1' },
    '1,0': { v: 2, link: 'scans/Amal%202.pdf' },
    '2,0': { v: 3, link: '../other.xlsx#Two!A9' },
  })
})

test('checks and open areas go from whichever list of the file has them, and the others stay', async () => {
  const newer = (content: string) =>
    `<extLst><ext uri="v" xmlns:x14="x"><x14:dataValidations count="1">${content}</x14:dataValidations></ext></extLst>`
  const list = newer(
    '<x14:dataValidation type="list"><x14:formula1><xm:f>Two!$A$1:$A$3</xm:f></x14:formula1><xm:sqref>B1:B3</xm:sqref></x14:dataValidation>',
  )
  const check = (sqref: string, limit: string) =>
    `<dataValidation type="whole" imeMode="off" operator="greaterThan" sqref="${sqref}"><formula1>${limit}</formula1></dataValidation>`
  const ranges =
    '<protectedRanges><protectedRange sqref="A1 C1" name="a"/><protectedRange sqref="A5" name="b"/></protectedRanges>'
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
    after: `${ranges}<dataValidations count="2">${check('A1:A3 C1:C3', '1')}${check('D1', '2')}</dataValidations>${list}`,
  })
  const without = (r: number, c: number) => (book: Workbook, sheet: Sheet) => {
    const rest = <R extends { range: CellRange }>(rules: readonly R[] = []) =>
      rules.filter(({ range }) => range.top !== r || range.left !== c)
    const [validations, editRanges] = [rest(sheet.field('validations')), rest(sheet.field('editRanges'))]
    book.setSheet(sheet.id, { validations, editRanges })
  }
  const [first, last] = await Promise.all([without(0, 0), without(0, 1)].map(each => savedAfter(file, each)))
  const [xml, other] = [first, last].map(({ after }) => after.text(SHEET)!)
  expect(xml).toContain(
    '<protectedRanges><protectedRange sqref="A5" name="b"/><protectedRange sqref="C1" name="a (2)"/>',
  )
  expect(xml).toContain(`<dataValidations count="2">${check('D1', '2')}<dataValidation type="whole"`)
  expect(xml).toContain(list)
  expect(xml).not.toContain('A1:A3')
  expect(other.slice(other.indexOf('</sheetData>') + 12)).toBe(
    `${ranges}<dataValidations count="2">${check('A1:A3 C1:C3', '1')}${check('D1', '2')}</dataValidations></worksheet>`,
  )
})

test('a link to cells that is kept as an address goes where they are by then', async () => {
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
    after: '<hyperlinks><hyperlink ref="A1" r:id="h"/></hyperlinks>',
    sheetRels: `<Relationship Id="h" Type="${OFFICE}/hyperlink" Target="#Two!A1" TargetMode="External"/>`,
  })
  const { after, isOriginal } = await savedAfter(file, book => {
    const [, two] = book.sheets()
    shiftLines(book, two, { axis: 'rows', at: 0, count: 2 })
    renameSheet(book, two, 'Costs')
  })
  expect([isOriginal, after.text('xl/worksheets/_rels/sheet1.xml.rels')]).toEqual([
    true,
    expect.stringContaining('Target="#Costs!A3"'),
  ])
})

test('frozen rows and titles go with the last of them, and a rule goes on comparing with the cell above', async () => {
  const view =
    '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/><selection pane="bottomLeft"/></sheetView></sheetViews>'
  const rule = (areas: string, formula: string) =>
    `<conditionalFormatting sqref="${areas}"><cfRule type="expression" priority="1"><formula>${formula}</formula></cfRule></conditionalFormatting>`
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>2</v></c></row>',
    after: rule('A1:A9', 'A1&lt;&gt;A1048576'),
    book: '<definedNames><definedName name="_xlnm.Print_Titles" localSheetId="0">One!$1:$1</definedName></definedNames>',
  })
  const parts = openArchive(file)
  const frozen = writeArchive(
    parts.names.map(name => {
      const text = parts.text(name)!
      return { name, content: name === SHEET ? text.replace('<sheetData>', `${view}<sheetData>`) : text }
    }),
  )
  const textsAfter = async (at: number, count: number) => {
    const { after } = await savedAfter(frozen, (book, sheet) =>
      shiftLines(book, sheet, { axis: 'rows', at, count }),
    )
    return [after.text(SHEET)!, after.text('xl/workbook.xml')!] as const
  }
  const [sheet, book] = await textsAfter(0, -1)
  expect(sheet).not.toMatch(/<pane|<selection/)
  expect(book).not.toContain('definedName')
  expect(sheet).toContain(rule('A1:A8', 'A1&lt;&gt;A1048576'))
  const [lower] = await textsAfter(0, 1)
  expect(lower).toContain(rule('A2:A10', 'A2&lt;&gt;A1'))
  expect(lower).toContain('topLeftCell="A3"')
  // A new first record is not scrolled away.
  expect((await textsAfter(1, 1))[0]).toContain('topLeftCell="A2"')
  expect((await textsAfter(3, 1))[0]).toContain(rule('A1:A10', 'A1&lt;&gt;A1048576'))
})

test('a deleted name takes no other with it, in whichever order the file has them', async () => {
  const area = '<definedName name="_xlnm.Print_Area" localSheetId="0">One!$A$1:$B$2</definedName>'
  const { after } = await savedAfter(
    fileOf({
      rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
      book: `<definedNames><definedName name="Own">One!$A$1</definedName>${area}</definedNames>`,
    }),
    book => book.setProp('names', {}),
  )
  expect(after.text('xl/workbook.xml')).toContain(`<definedNames>${area}</definedNames>`)
})

test('rules that nobody changed keep their finer settings', async () => {
  const main = (priority: number) =>
    `<conditionalFormatting sqref="A1:A9"><cfRule type="dataBar" priority="${priority}"><dataBar><cfvo type="min"/><cfvo type="max"/><color rgb="FF638EC6"/></dataBar><extLst><ext><x14:id xmlns:x14="x">{1}</x14:id></ext></extLst></cfRule></conditionalFormatting>`
  const twin =
    '<extLst><ext uri="c" xmlns:x14="x"><x14:conditionalFormattings><x14:conditionalFormatting><x14:cfRule type="dataBar" id="{1}"><x14:dataBar gradient="0"/></x14:cfRule></x14:conditionalFormatting></x14:conditionalFormattings></ext><ext uri="other"/></extLst>'
  const file = fileOf({ rows: '<row r="1"><c r="A1"><v>1</v></c></row>', after: main(3) + twin })
  const rule: CondRule = {
    id: 'new',
    kind: 'cell',
    op: 'gt',
    a: '5',
    range: parseRange('A1:A9')!,
    style: { b: true },
  }
  const added = await savedAfter(file, (book, sheet) =>
    book.setSheet(sheet.id, { cond: [rule, ...sheet.field('cond')!] }),
  )
  const xml = added.after.text(SHEET)!
  expect(added.isOriginal).toBe(true)
  expect(xml).toContain(main(2))
  expect(xml).toContain('<cfRule type="cellIs" dxfId="0" priority="1" operator="greaterThan">')
  expect(xml).toContain(twin)
  // LibreOffice goes by their order in the file.
  expect(xml.indexOf('priority="1"')).toBeLessThan(xml.indexOf('priority="2"'))
  const removed = await savedAfter(file, (book, sheet) => book.setSheet(sheet.id, { cond: [] }))
  expect(removed.after.text(SHEET)).toMatch(
    /<\/sheetData><extLst><ext uri="other"\/><\/extLst><\/worksheet>$/,
  )
})

test('a time plan keeps its looks when its rows change, and begins with its first day', async () => {
  const values = (column: string, list: readonly (number | null)[]) =>
    `<c:val><c:numRef><c:f>One!$${column}$1:$${column}$3</c:f><c:numCache><c:formatCode>General</c:formatCode><c:ptCount val="3"/>${list
      .map((v, i) => (v === null ? '' : `<c:pt idx="${i}"><c:v>${v}</c:v></c:pt>`))
      .join('')}</c:numCache></c:numRef></c:val>`
  const chart = `<c:chartSpace xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:a="a"><c:chart><c:plotArea><c:barChart><c:barDir val="bar"/><c:grouping val="stacked"/><c:ser><c:idx val="0"/>${values('A', [46447, null, 46500])}</c:ser><c:ser><c:idx val="1"/>${values('B', [10, null, 20])}</c:ser></c:barChart><c:valAx><c:scaling><c:min val="46447"/></c:scaling><c:numFmt formatCode="m/d/yyyy" sourceLinked="0"/><c:spPr><a:ln w="9"/></c:spPr></c:valAx></c:plotArea></c:chart></c:chartSpace>`
  const corner = (name: string, at: number) =>
    `<xdr:${name}><xdr:col>${at}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${at}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
  const file = fileOf({
    rows: [46447, 46500]
      .map((day, i) => {
        const r = 1 + 2 * i
        return `<row r="${r}"><c r="A${r}" s="2"><v>${day}</v></c><c r="B${r}"><v>${10 + 10 * i}</v></c></row>`
      })
      .join(''),
    after: '<drawing r:id="d"/>',
    sheetRels: rel('d', 'drawing', '../drawings/drawing1.xml'),
    more: {
      'xl/drawings/drawing1.xml': `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" xmlns:c="c" xmlns:r="${OFFICE}"><xdr:twoCellAnchor>${corner('from', 4)}${corner('to', 9)}<xdr:graphicFrame><xdr:cNvPr id="2" name="Plan"/><c:chart r:id="c"/></xdr:graphicFrame></xdr:twoCellAnchor></xdr:wsDr>`,
      'xl/drawings/_rels/drawing1.xml.rels': `<Relationships>${rel('c', 'chart', '../charts/chart1.xml')}</Relationships>`,
      'xl/charts/chart1.xml': chart,
    },
  })
  const { after, gone } = await savedAfter(file, (book, sheet) => {
    shiftLines(book, sheet, { axis: 'rows', at: 1, count: 1 })
    for (const [r, day] of [46460, 46470, 46500, 46600].entries()) {
      book.setCell(sheet, r + 1, 0, { v: day, s: { fmt: 'm/d/yyyy' } })
      book.setCell(sheet, r + 1, 1, { v: 5 })
    }
    for (const [id, object] of sheet.objects.entries()) {
      const longer = JSON.parse(JSON.stringify(object.chart).replace(/([AB])4/g, '$15'))
      expect(longer.axisMin).toBeUndefined()
      sheet.objects.set(id, { ...object, chart: longer })
    }
  })
  const part = after.text('xl/charts/chart1.xml')!
  expect(gone).toEqual([])
  expect(part).toContain('<a:ln w="9"/>')
  const copies = part.slice(0, part.indexOf('</c:numCache>')).matchAll(/idx="(\d)"><c:v>(\d+)/g)
  expect([...copies].map(([, index, day]) => `${index} ${day}`)).toEqual([
    '0 46447',
    '1 46460',
    '2 46470',
    '3 46500',
    '4 46600',
  ])
})

test('a chart gets what was changed in it, and keeps its own looks', async () => {
  const namespaces = `xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="${OFFICE}"`
  const series = `<c:ser><c:idx val="0"/><c:spPr><a:ln w="9"/></c:spPr><c:val><c:numRef><c:f>One!$A$1:$A$2</c:f></c:numRef></c:val></c:ser>`
  const chart = (title: string) =>
    `<c:chartSpace ${namespaces}><c:chart><c:title><c:tx><c:rich><a:p><a:r><a:rPr sz="900"/><a:t>${title}</a:t></a:r></a:p></c:rich></c:tx></c:title><c:plotArea><c:lineChart>${series}</c:lineChart></c:plotArea></c:chart></c:chartSpace>`
  const corner = (name: string, c: number, r: number) =>
    `<xdr:${name}><xdr:col>${c}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${r}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
  const fileWith = (part: string, rows = '', filter = '', frame = '') =>
    fileOf({
      rows: `<row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>2</v></c></row>${rows}`,
      after: `${filter}<drawing r:id="d"/>`,
      sheetRels: rel('d', 'drawing', '../drawings/drawing1.xml'),
      more: {
        'xl/drawings/drawing1.xml': `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" ${namespaces}><xdr:twoCellAnchor editAs="oneCell">${corner('from', 2, 1)}${corner('to', 6, 9)}<xdr:graphicFrame>${frame}<xdr:cNvPr id="2" name="Mine"/><c:chart r:id="c"/></xdr:graphicFrame></xdr:twoCellAnchor></xdr:wsDr>`,
        'xl/drawings/_rels/drawing1.xml.rels': `<Relationships>${rel('c', 'chart', '../charts/chart1.xml')}</Relationships>`,
        'xl/charts/chart1.xml': part,
      },
    })
  const file = fileWith(chart('Old'))
  const retitle = (_book: Workbook, sheet: Sheet) => {
    for (const [id, object] of sheet.objects.entries()) {
      const anchor = { ...object.anchor, r: 4 }
      sheet.objects.set(id, { ...object, anchor, chart: { ...object.chart!, title: 'New' } })
    }
  }
  const { after, changed, isOriginal } = await savedAfter(file, retitle)
  expect([isOriginal, changed]).toEqual([true, ['xl/drawings/drawing1.xml', 'xl/charts/chart1.xml']])
  expect(after.text('xl/charts/chart1.xml')).toBe(chart('New'))
  const second = await savedAfter(file, (_book, sheet) => {
    for (const object of [...sheet.objects.values()])
      sheet.objects.set('second', { ...object, id: 'second', fromFile: undefined })
  })
  expect(second.after.text('xl/theme/theme1.xml')).toContain('accent1')
  expect(after.text('xl/drawings/drawing1.xml')).toContain(
    `editAs="oneCell">${corner('from', 2, 4)}${corner('to', 6, 12)}`,
  )
  const frame = '<xdr:xfrm><a:ext cx="2857500" cy="1905000"/></xdr:xfrm>'
  const sized = fileWith(chart('Old'), '', '', frame)
  const larger = await savedAfter(sized, (_book, sheet) => {
    for (const [id, object] of sheet.objects.entries()) {
      expect(object).toMatchObject({ w: 300, h: 200 })
      sheet.objects.set(id, { ...object, w: 400 })
    }
  })
  expect(larger.after.text('xl/drawings/drawing1.xml')).toContain('<a:ext cx="3810000" cy="1905000"/>')
  const back = await savedAfter(file, (book, sheet) => {
    for (const count of [1, -1]) shiftCells(book, sheet, 'rows', 1, count)
  })
  expect(back.changed).toEqual([])
  const cell =
    '<c:strRef><c:f>One!$A$1</c:f><c:strCache><c:pt idx="0"><c:v>1</c:v></c:pt></c:strCache></c:strRef>'
  const titledByCell = chart('Old').replace(/<c:rich>.*<\/c:rich>/, cell)
  const typed = (await savedAfter(fileWith(titledByCell), retitle)).after.text('xl/charts/chart1.xml')
  expect(typed).toMatch(/<c:tx><c:rich>.*New.*<a:ln w="9"\/>/)
  expect(typed).not.toContain('strRef')
  // Formulas that were rewritten name a sheet with quotes only where it needs them.
  const longer = await savedAfter(file, (_book, sheet) => {
    for (const [id, object] of sheet.objects.entries()) {
      const chart = JSON.parse(JSON.stringify(object.chart).replace(/'/g, '').replaceAll('A2', 'A3'))
      sheet.objects.set(id, { ...object, chart })
    }
  })
  expect(longer.after.text('xl/charts/chart1.xml')).toMatch(/<a:ln w="9"\/>.*\$A\$3<.*/)
  // What is not shown here stays with the kind that it belongs to, and is named when that goes.
  const cubic = '<c:trendline><c:trendlineType val="poly"/><c:order val="3"/></c:trendline>'
  const asColumns = (_book: Workbook, sheet: Sheet) => {
    for (const [id, object] of sheet.objects.entries())
      sheet.objects.set(id, { ...object, chart: { ...object.chart!, type: 'column' } })
  }
  const fitted = fileWith(chart('Old').replace('<c:val>', `${cubic}$&`))
  expect((await savedAfter(fitted, retitle)).gone).toEqual([])
  expect((await savedAfter(fitted, asColumns)).gone).toEqual([chartWarning('trendline', 'Old')])
  // Rows that a filter hides take no room under it.
  const filtered = fileWith(
    chart('Old'),
    [3, 4].map(r => `<row r="${r}" hidden="1"><c r="A${r}"><v>${r}</v></c></row>`).join(''),
    '<autoFilter ref="A1:A4"><filterColumn colId="0"><filters><filter val="2"/></filters></filterColumn></autoFilter>',
  )
  expect(Object.values((await readXlsx(filtered)).book.sheets[0].objects!)).toMatchObject([
    { h: 6 * DEFAULT_ROW_HEIGHT },
  ])
  expect((await savedAfter(filtered, retitle)).after.text('xl/drawings/drawing1.xml')).toContain(
    `${corner('from', 2, 4)}${corner('to', 6, 10)}`,
  )
})

/** One point. */
const PICTURE = Uint8Array.from(atob('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'), letter =>
  letter.charCodeAt(0),
)

test('a checkbox stays one in another look, and a new one is explained where the file has none', async () => {
  const xfs = (file: SavedFile) =>
    file.after.text('xl/styles.xml')!.match(/<xf [^>]*>(?:<extLst>.*?<\/extLst>)?/g)!
  const styles = (ext: string) =>
    `<styleSheet xmlns="${MAIN}"><fonts><font/></fonts><fills><fill/></fills><borders><border/></borders><cellXfs count="2"><xf/><xf fontId="0">${ext}</xf></cellXfs></styleSheet>`
  const rows = '<row r="1"><c r="A1" s="1" t="b"><v>1</v></c></row>'
  const [own, plain] = ['<extLst><ext uri="x"><p:xfComplement xmlns:p="p" i="3"/></ext></extLst>', ''].map(
    ext => fileOf({ rows, more: { 'xl/styles.xml': styles(ext) } }),
  )
  const bold = await savedAfter(own, set('A1', { v: true, s: { b: true, check: true } }))
  expect(xfs(bold).at(-1)).toContain('xfComplement i="3"')
  const made = await savedAfter(plain, set('A1', { v: true, s: { check: true } }))
  expect(xfs(made).at(-1)).toContain('xfComplement i="0"')
  expect(made.after.names).toContain('xl/featurePropertyBag/featurePropertyBag.xml')
})

test('pictures in cells go with their cells, and new ones stand over theirs', async () => {
  const rich = (name: string, target: string) =>
    `<Relationship Id="${name}" Type="http://schemas.microsoft.com/office/2022/10/relationships/${name}" Target="richData/${target}.xml"/>`
  const list = (count: number, item: (i: number) => string) =>
    Array.from({ length: count }, (_, i) => item(i)).join('')
  const row = (r: number) =>
    `<row r="${r}"><c r="A${r}"><v>${9 - r}</v></c><c r="B${r}" t="e" vm="${r}"><v>#VALUE!</v></c></row>`
  const plain = openArchive(fileOf({ rows: '' })).text('xl/_rels/workbook.xml.rels')!
  const file = fileOf({
    rows: row(1) + row(2),
    more: {
      'xl/_rels/workbook.xml.rels': plain.replace(
        '</Relationships>',
        rel('m', 'sheetMetadata', 'metadata.xml') +
          rich('rdRichValue', 'values') +
          rich('rdRichValueStructure', 'structures') +
          rich('richValueRel', 'links') +
          '</Relationships>',
      ),
      'xl/metadata.xml': `<metadata><metadataTypes><metadataType name="XLRICHVALUE"/></metadataTypes><futureMetadata name="XLRICHVALUE">${list(2, i => `<bk><extLst><ext><rvb i="${i}"/></ext></extLst></bk>`)}</futureMetadata><valueMetadata>${list(2, i => `<bk><rc t="1" v="${i}"/></bk>`)}</valueMetadata></metadata>`,
      'xl/richData/values.xml': `<rvData>${list(2, i => `<rv s="0"><v>5</v><v>${i}</v></rv>`)}</rvData>`,
      'xl/richData/structures.xml':
        '<rvStructures><s t="_localImage"><k n="CalcOrigin"/><k n="_rvRel:LocalImageIdentifier"/></s></rvStructures>',
      'xl/richData/links.xml': `<richValueRels xmlns:r="${OFFICE}"><rel r:id="p0"/><rel r:id="p1"/></richValueRels>`,
      'xl/richData/_rels/links.xml.rels': `<Relationships>${list(2, i => rel(`p${i}`, 'image', `../media/${i}.gif`))}</Relationships>`,
      'xl/media/0.gif': PICTURE,
      'xl/media/1.gif': Uint8Array.from([...PICTURE, 0]),
    },
  })
  const picture = (cell?: CellRecord) => cell?.pic?.startsWith('data:image/gif')
  const { after, isOriginal } = await savedAfter(file, (book, sheet) => {
    expect([picture(sheet.cell(0, 1)), sheet.cell(0, 1)?.v]).toEqual([true, undefined])
    sortRange(book, sheet, new Calc(book), parseRange('A1:B2')!, [{ col: 0 }], false)
  })
  expect([isOriginal, after.names.some(name => name.includes('drawing'))]).toEqual([true, false])
  expect(after.text(SHEET)).toMatch(/"B1" t="e" vm="2">.*"B2" t="e" vm="1">/)
  const more = await savedAfter(file, (book, sheet) =>
    book.setCell(sheet, 4, 4, { pic: 'data:image/png;base64,AAAA' }),
  )
  expect(
    more.after.text(more.after.names.find(name => /drawing\d+\.xml$/.test(name))!)!.match(/<xdr:pic>/g),
  ).toHaveLength(1)
})

describe('the smallest unit is written', () => {
  const drawing = (names: readonly string[]) =>
    `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" xmlns:a="a" xmlns:r="${OFFICE}">${names
      .map(
        (name, i) =>
          `<xdr:oneCellAnchor><xdr:from><xdr:col>${i}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>1</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from><xdr:ext cx="95250" cy="95250"/><xdr:pic><xdr:nvPicPr><xdr:cNvPr id="${i + 2}" name="${name}"/><xdr:cNvPicPr/></xdr:nvPicPr><xdr:blipFill><a:blip r:embed="p"/></xdr:blipFill><xdr:spPr/></xdr:pic><xdr:clientData/></xdr:oneCellAnchor>`,
      )
      .join('')}</xdr:wsDr>`
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>1</v></c></row>',
    after: '<drawing r:id="d"/>',
    sheetRels:
      rel('d', 'drawing', '../drawings/drawing1.xml') +
      rel('c', 'comments', '../comments1.xml') +
      rel('t', 'threadedComment', '../threaded1.xml'),
    more: {
      'xl/drawings/drawing1.xml': drawing(['Low', 'High']),
      'xl/drawings/_rels/drawing1.xml.rels': `<Relationships>${rel('p', 'image', '../media/a.gif')}</Relationships>`,
      'xl/media/a.gif': PICTURE,
      'xl/threaded1.xml':
        '<ThreadedComments><threadedComment ref="A1"><text>Talk</text></threadedComment><threadedComment ref="B1"><text>More</text></threadedComment></ThreadedComments>',
      'xl/comments1.xml':
        '<comments><authors><author>tc={1}</author></authors><commentList><comment ref="A1" authorId="0"><text><t>Talk</t></text></comment><comment ref="B1" authorId="0"><text><t>More</t></text></comment></commentList></comments>',
    },
  })
  const orderOf = (xml = '') => [...xml.matchAll(/ name="(\w+)"/g)].map(([, name]) => name)

  test('for another order of objects', async () => {
    const { after, changed } = await savedAfter(file, (_book, sheet) => {
      const [id, object] = [...sheet.objects.entries()].find(([, { name }]) => name === 'Low')!
      sheet.objects.set(id, { ...object, z: 99 })
    })
    expect([changed, orderOf(after.text('xl/drawings/drawing1.xml'))]).toEqual([
      ['xl/drawings/drawing1.xml'],
      ['High', 'Low'],
    ])
  })

  test('for a picture in a cell, beside those that are there', async () => {
    const pic = 'data:image/png;base64,AAAA'
    const { after, isOriginal } = await savedAfter(file, (book, sheet) => book.setCell(sheet, 4, 4, { pic }))
    expect([isOriginal, orderOf(after.text('xl/drawings/drawing1.xml')).slice(0, 2)]).toEqual([
      true,
      ['Low', 'High'],
    ])
    expect(after.text('xl/drawings/drawing1.xml')!.match(/<xdr:pic>/g)).toHaveLength(3)
  })

  test('for a note in place of a conversation, which is named', async () => {
    const { after, gone } = await savedAfter(file, set('A1', { v: 1, note: 'Done' }))
    expect(after.text('xl/threaded1.xml')).toMatch(/^(?!.*Talk).*More/)
    expect(after.text('xl/comments1.xml')).toContain(
      '<author/></authors><commentList><comment ref="A1" authorId="1">',
    )
    expect(gone).toEqual(['التعليقات'])
  })

  test('for a sensitivity label', async () => {
    const { changed, after } = await savedAfter(file, book =>
      book.setProp('sensitivity', { label: 'internal' }),
    )
    expect(changed.sort()).toEqual(['[Content_Types].xml', '_rels/.rels', 'docProps/custom.xml'])
    expect(after.text('docProps/custom.xml')).toContain('Internal')
  })

  test('and a new sheet prints on the paper of the others, or on its own', async () => {
    const paperOf = async (after: string) => {
      const rows = '<row r="1"><c r="A1"><v>1</v></c></row>'
      const saved = await savedAfter(fileOf({ rows, after }), book => book.addSheet('Three'))
      const part = saved.changed.find(name => /sheet\d+\.xml$/.test(name) && !saved.before.has(name))!
      return saved.after.text(part)!.match(/ paperSize="\d+"/)?.[0]
    }
    expect(await paperOf('<pageSetup paperSize="1"/>')).toBe(' paperSize="1"')
    expect(await paperOf('<pageSetup orientation="portrait"/>')).toBeUndefined()
    expect(await paperOf('')).toBe(' paperSize="9"')
  })
})

test('a long list with rows moved has them written anew, and all around them as it came', async () => {
  const [count, columns] = [11_000, 'ABCDEFGHIJKL']
  const row = (_: unknown, i: number) => {
    const r = i + 1
    const numbers = [...columns.slice(2)].map(c => `<c r="${c}${r}"><v>${r}</v></c>`)
    return `<row r="${r}"><c r="A${r}" t="s" s="1"><v>${r === 3 ? 1 : 0}</v></c><c r="B${r}"><f>C${r}*2</f><v>${r * 2}</v></c>${numbers.join('')}</row>`
  }
  const after =
    '<dataValidations count="1"><dataValidation type="whole" imeMode="off" sqref="D9"><formula1>7</formula1></dataValidation></dataValidations>' +
    `<hyperlinks><hyperlink ref="C2" location="One!C8" tooltip="T"/></hyperlinks><pageSetup paperSize="9" r:id="p"/><extLst><ext uri="own"/></extLst>`
  const two = `<worksheet xmlns="${MAIN}"><sheetData><row r="1"><c r="A1"><f>SUM(One!C1:C11000)</f><v>60505500</v></c></row></sheetData></worksheet>`
  const { after: saved, isOriginal } = await savedAfter(
    fileOf({
      rows: Array.from({ length: count }, row).join(''),
      after,
      strings: ['<r><rPr><b/></rPr><t>half</t></r><r><t> bold</t></r>', '<t>secret</t>'],
      more: { 'xl/worksheets/sheet2.xml': two },
    }),
    (book, sheet) => shiftCells(book, sheet, 'rows', 2, -1),
  )
  const xml = saved.text(SHEET)!
  expect(isOriginal).toBe(true)
  expect(xml).toContain(
    '<row r="3"><c r="A3" s="1" t="s"><v>0</v></c><c r="B3"><f>C3*2</f><v>8</v></c><c r="C3"><v>4</v></c>',
  )
  expect(xml.slice(xml.indexOf('</sheetData>') + 12)).toBe(
    `${after.replace('"D9"', '"D8"').replace('One!C8', 'One!C7')}</worksheet>`,
  )
  expect(saved.text('xl/sharedStrings.xml')).toContain('<t>half</t></r><r><t> bold</t></r></si><si><t/></si>')
  expect(saved.text('xl/worksheets/sheet2.xml')).toContain('<f>SUM(One!C1:C10999)</f><v>60505497</v>')
})

test('the file comes through a native workbook file, and is a macro workbook where that is asked for', async () => {
  const file = fileOf({ rows: '<row r="1"><c r="A1"><v>1</v></c></row>' })
  const first = await readXlsx(file)
  const book = new Workbook(new Y.Doc())
  loadBookData(book, first.book, 'seed')
  plantCarried(book.ydoc, first.carried!)
  const again = readDodoGrid(writeDodoGrid(book, 'Book'))
  const copy = new Workbook(new Y.Doc())
  loadBookData(copy, again.book, 'seed')
  copy.setCell(copy.sheets()[0], 0, 0, { v: 2 })
  const calc = new Calc(copy)
  const [plain, macros] = await Promise.all(
    (['xlsx', 'xlsm'] as const).map(kind => savedXlsx(snapshotFor(copy, calc), kind, again.carried)),
  )
  calc.close()
  expect([plain.isOriginal, macros.isOriginal]).toEqual([true, true])
  const typesOf = ({ bytes }: { bytes: Uint8Array }) => openArchive(bytes).text('[Content_Types].xml')
  expect(openArchive(plain.bytes).text(SHEET)).toContain('<c r="A1"><v>2</v></c>')
  expect([typesOf(plain), typesOf(macros)?.includes('sheet.macroEnabled.main')]).toEqual([
    openArchive(file).text('[Content_Types].xml'),
    true,
  ])
})

const SHARED = resolve(import.meta.dirname, '../../../../../../../../shared/files')
const FILES = [
  'everyday/Budget 2026.xlsx',
  'everyday/Timesheet week 11.xlsx',
  'xlsx/123233_charts.xlsx',
  'xlsx/ExcelPivotTableSample.xlsx',
  'xlsx/WithThreeCharts.xlsx',
  'xlsx/WithChartSheet.xlsx',
  'xlsx/WithConditionalFormatting.xlsx',
  'xlsx/picture.xlsx',
  'xlsx/WithVariousData.xlsx',
  'xlsx/comments.xlsx',
  'xlsx/ExcelTables.xlsx',
  'xlsm/45431.xlsm',
].filter(name => existsSync(join(SHARED, name)))

describe.runIf(FILES.length)('files of other programs, with one number changed', () => {
  test.each(FILES)('%s', async name => {
    let isFound = false
    const { before, after, changed, isOriginal, gone } = await savedAfter(
      readFileSync(join(SHARED, name)),
      book => {
        for (const sheet of book.sheets())
          for (const [k, record] of sheet.cells.entries()) {
            if (isFound || record.f || typeof record.v !== 'number') continue
            isFound = true
            book.setCell(sheet, ...unkey(k), { ...record, v: record.v + 1 })
          }
      },
    )
    expect([isOriginal, gone]).toEqual([true, []])
    // A chart that draws the number has a copy of it.
    const [was, is] = [before, after].map(
      archive => (part: string) => archive.text(part)?.replace(/<c:v>[^<]*/g, '<c:v>'),
    )
    const isCopy = (part: string) => /\/charts\//.test(part) && was(part) === is(part)
    const isSheet = (part: string) => /^xl\/(worksheets|chartsheets)\/sheet\d*\.xml$/i.test(part)
    expect(changed.filter(part => !isSheet(part) && !isCopy(part))).toEqual([])
  })
})

test('a sheet that is hidden now is so in the file, also where that called it visible', async () => {
  const plain = openArchive(fileOf({ rows: '<row r="1"><c r="A1"><v>1</v></c></row>' }))
  const file = writeArchive(
    plain.names.map(name => {
      const content = plain.text(name)!
      return { name, content: content.replaceAll('<sheet name', '<sheet state="visible" name') }
    }),
  )
  const { bytes, isOriginal } = await savedAfter(file, (book, sheet) =>
    book.setSheet(sheet.id, { hidden: true }),
  )
  const { sheets } = (await readXlsx(bytes)).book
  expect([isOriginal, sheets.map(({ hidden }) => !!hidden)]).toEqual([true, [true, false]])
})

test('print areas stay with their sheets when a copy comes between these', async () => {
  const area = (tab: number, ref: string) =>
    `<definedName name="_xlnm.Print_Area" localSheetId="${tab}">${ref}</definedName>`
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
    book: `<definedNames>${area(1, 'Two!$A$1:$C$3')}${area(0, 'One!$A$1:$B$2')}</definedNames>`,
  })
  const { after } = await savedAfter(file, (book, sheet) => void addSheetCopy(book, sheet, 'Copy', 1))
  const areas = [...after.text('xl/workbook.xml')!.matchAll(/localSheetId="(\d)"[^>]*>'?(\w+)/g)]
  expect(areas.map(([, tab, name]) => `${tab} ${name}`).sort()).toEqual(['0 One', '1 Copy', '2 Two'])
})

const BUDGET = join(SHARED, 'everyday/Budget 2026.xlsx')
test.runIf(existsSync(BUDGET))('a chart goes on without the series whose column was deleted', async () => {
  const { bytes } = await savedAfter(readFileSync(BUDGET), (book, sheet) => {
    shiftCells(book, sheet, 'cols', 2, -1)
  })
  const { book } = await readXlsx(bytes)
  const ranges = Object.values(book.sheets[0].objects ?? {}).map(({ chart }) => chart?.range)
  expect(new Set(ranges)).toEqual(new Set(["'Budget'!B5:E11", "'Budget'!B5:B11,'Budget'!F5:F11"]))
})

const CITIES = join(SHARED, 'xlsx/DataTableCities.xlsx')
test.runIf(existsSync(CITIES))(
  'a new record of tables with totals: their filters and charts have it',
  async () => {
    const { after } = await savedAfter(readFileSync(CITIES), book => {
      const sheet = book.sheetByName('Table')!
      const calc = new Calc(book)
      const shift = { axis: 'rows', at: 14, count: 1 } as const
      shiftCells(book, sheet, shift.axis, shift.at, shift.count)
      continueLines(book, sheet, calc, shift, 13)
      calc.close()
    })
    const filters = [1, 2].map(
      n => /autoFilter ref="([^"]+)"/.exec(after.text(`xl/tables/table${n}.xml`)!)?.[1],
    )
    expect(filters).toEqual(['C2:F15', 'I2:L15'])
    const chart = after.text('xl/charts/chart1.xml')
    expect([chart?.includes('$D$15'), chart?.includes('formatCode="0&quot;°&quot;"')]).toEqual([true, true])
  },
)

test('a background comes in place of the old one, beside what else the sheet has', async () => {
  const file = fileOf({
    rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
    after: '<pageMargins left="1"/><picture r:id="b"/><extLst><ext uri="slicers"/></extLst>',
    sheetRels:
      rel('b', 'image', '../media/old.png') + rel('p', 'pivotTable', '../pivotTables/pivotTable1.xml'),
    more: { 'xl/media/old.png': 'old', 'xl/pivotTables/pivotTable1.xml': '<pivotTableDefinition/>' },
  })
  const { after, isOriginal, gone } = await savedAfter(file, (book, sheet) =>
    book.setSheet(sheet.id, { background: `data:image/png;base64,${btoa('new')}` }),
  )
  expect([isOriginal, gone]).toEqual([true, []])
  const [, id] = /<picture r:id="([^"]+)"\/><extLst><ext uri="slicers"\/>/.exec(after.text(SHEET)!) ?? []
  const related = readRelationships(after, SHEET)
  expect(after.text(related.get(id)!.target)).toBe('new')
  expect([...related.values()].map(({ kind }) => kind).sort()).toEqual(['image', 'pivotTable'])
  expect(after.has('xl/media/old.png')).toBe(false)
})

test.each([
  [
    'rows',
    '<x:sheetData/>',
    '<x:sheetData><x:row r="1"><x:c r="A1"><x:v>5</x:v></x:c></x:row></x:sheetData>',
  ],
  [
    'cells',
    '<x:sheetData><x:row r="1" ht="20" /></x:sheetData>',
    '<x:sheetData><x:row r="1" ht="20"><x:c r="A1"><x:v>5</x:v></x:c></x:row></x:sheetData>',
  ],
])('a sheet without %s gets its first in the words of the file', async (_what, data, written) => {
  const sheet = `<x:worksheet xmlns:x="${MAIN}">${data}</x:worksheet>`
  const { after, isOriginal } = await savedAfter(
    fileOf({ rows: '', more: { [SHEET]: sheet } }),
    set('A1', { v: 5 }),
  )
  expect([isOriginal, after.text(SHEET)]).toEqual([true, sheet.replace(data, written)])
})

describe('rows and columns that came or went', () => {
  const cells = (r: number) =>
    ['A', 'B', 'C', 'D'].map((c, i) => `<c r="${c}${r}"><v>${10 * r + i}</v></c>`).join('')
  const rows = Array.from({ length: 12 }, (_, i) => `<row r="${i + 1}">${cells(i + 1)}</row>`).join('')
  const x14 = (sqref: string, content: string) => `${content}<xm:sqref>${sqref}</xm:sqref>`
  const after = [
    '<protectedRanges><protectedRange sqref="B3:C6" name="Open"/></protectedRanges>',
    '<scenarios><scenario name="S"><inputCells r="B3" val="5"/></scenario></scenarios>',
    '<autoFilter ref="B3:D6"><filterColumn colId="2"><customFilters><customFilter operator="greaterThan" val="45"/></customFilters></filterColumn></autoFilter>',
    '<mergeCells count="2"><mergeCell ref="C11:D11"/><mergeCell ref="F3:G3"/></mergeCells>',
    '<conditionalFormatting sqref="B3:B6 D3:D6"><cfRule type="expression" priority="1"><formula>B3&gt;A3</formula></cfRule></conditionalFormatting>',
    '<dataValidations count="1"><dataValidation type="custom" sqref="B3:C6"><formula1>B3&gt;$A3</formula1></dataValidation></dataValidations>',
    '<hyperlinks><hyperlink ref="B3" location="Two!A1"/></hyperlinks>',
    '<rowBreaks count="2" manualBreakCount="2"><brk id="2" man="1"/><brk id="7" man="1"/></rowBreaks>',
    '<cellWatches><cellWatch r="B3"/></cellWatches><ignoredErrors><ignoredError sqref="B3:C6"/></ignoredErrors>',
    '<drawing r:id="d"/><legacyDrawing r:id="v"/><extLst>',
    `<ext uri="c" xmlns:x14="x"><x14:conditionalFormattings><x14:conditionalFormatting>${x14('B3:C6', '<x14:cfRule type="expression" priority="2" id="{1}"><xm:f>Two!B3&gt;B3</xm:f></x14:cfRule>')}</x14:conditionalFormatting></x14:conditionalFormattings></ext>`,
    `<ext uri="s" xmlns:x14="x"><x14:sparklineGroups><x14:sparklineGroup><x14:sparklines>${['One!A2:A9', 'One!B3:D3'].map((cells, i) => `<x14:sparkline>${x14(`F${5 - 2 * i}`, `<xm:f>${cells}</xm:f>`)}</x14:sparkline>`).join('')}</x14:sparklines></x14:sparklineGroup></x14:sparklineGroups></ext>`,
    '</extLst>',
  ].join('')
  const shared = (name: string, text: string) =>
    `<c r="${name}"><f t="shared" ${text ? `ref="E3:E6" si="0">${text}</f>` : 'si="0"/>'}<v>7</v></c>`
  const box = (r: number) =>
    `<v:shape id="n${r}"><x:ClientData ObjectType="Note"><x:Row>${r}</x:Row><x:Column>1</x:Column></x:ClientData></v:shape>`
  const file = () =>
    fileOf({
      rows: [3, 4, 5, 6].reduce(
        (all, r) =>
          all.replace(`<v>${10 * r + 3}</v></c>`, `$&${shared(`E${r}`, r === 3 ? 'OWN(B3,$B$9)' : '')}`),
        rows.replace('<v>31</v>', '<f>SUM(C3:C9)</f><v>0</v>').replace('<row r="4"', '<row r="4" hidden="1"'),
      ),
      after,
      sheetRels:
        rel('d', 'drawing', '../drawings/drawing1.xml') +
        rel('v', 'vmlDrawing', '../drawings/vmlDrawing1.vml') +
        rel('n', 'comments', '../comments1.xml') +
        rel('p', 'pivotTable', '../pivotTables/pivotTable1.xml') +
        rel('c', 'ctrlProp', '../ctrlProps/ctrlProp1.xml'),
      more: {
        'xl/pivotTables/pivotTable1.xml':
          '<pivotTableDefinition><location ref="B3:C6"/></pivotTableDefinition>',
        'xl/drawings/drawing1.xml':
          '<wsDr><twoCellAnchor><from><col>4</col><row>6</row></from></twoCellAnchor></wsDr>',
        'xl/drawings/vmlDrawing1.vml': `<xml xmlns:v="v" xmlns:x="x">${box(2)}${box(3)}</xml>`,
        'xl/comments1.xml':
          '<comments><authors><author/></authors><commentList><comment ref="B3" authorId="0"><text><t>3</t></text></comment><comment ref="B4" authorId="0"><text><t>4</t></text></comment></commentList></comments>',
        'xl/charts/chart1.xml': '<chart><f>One!$A$2:$A$9</f><f>Two!$A$2:$A$9</f></chart>',
        'xl/ctrlProps/ctrlProp1.xml': '<formControlPr fmlaLink="$B$6"/>',
        'xl/pivotCache/pivotCacheDefinition1.xml': '<x><worksheetSource ref="A1:D12" sheet="One"/></x>',
      },
    })

  test('move all that names their cells', async () => {
    const { after, isOriginal } = await savedAfter(file(), (book, sheet) => {
      shiftCells(book, sheet, 'rows', 3, 2)
      shiftCells(book, sheet, 'cols', 0, 1)
    })
    expect(isOriginal).toBe(true)
    const texts = [SHEET, ...after.names.filter(name => /chart|ctrl|Cache|drawing/.test(name))].map(name =>
      after.text(name),
    )
    for (const text of [
      '<c r="C3"><f>SUM(D3:D11)</f>',
      '<mergeCell ref="D13:E13"/>',
      '<xm:f>One!B2:B11</xm:f><xm:sqref>G7</xm:sqref>',
      '<col>5</col><row>8</row>',
      '<f>One!$B$2:$B$11</f><f>Two!$A$2:$A$9</f>',
      'fmlaLink="$C$8"',
      'ref="B1:E14" sheet="One"',
    ])
      expect(texts.join('')).toContain(text)
  })

  test.each<[string, (book: Workbook, sheet: Sheet) => void, string, string[], string[]]>([
    [
      'a row went',
      (book, sheet) => shiftCells(book, sheet, 'rows', 1, -1),
      '$A$1:$A$2',
      ['b', '3'],
      ['1', '3'],
    ],
    ['a number was typed', set('B3', { v: 9 }), '$A$1:$A$3', ['b', 'old', '3'], ['1', '2', '9']],
    [
      'a row was hidden',
      (book, sheet) => book.setHidden(sheet, 'rows', [1], true),
      '$A$1:$A$3',
      ['b', '3'],
      ['1', '3'],
    ],
    ['none of them changed', set('D9', { v: 9 }), '$A$1:$A$3', ['b', 'old', '3'], ['1', '2', '2']],
  ])('are drawn from new copies in charts: %s', async (_name, change, names, texts, numbers) => {
    const points = (values: readonly string[]) =>
      `<c:ptCount val="${values.length}"/>${values.map((value, i) => `<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>`).join('')}`
    const chart = (cells: string, names: readonly string[], values: readonly string[]) =>
      `<c:ser><c:cat><c:strRef><c:f>One!${cells}</c:f><c:strCache>${points(names)}</c:strCache></c:strRef></c:cat>` +
      `<c:val><c:numRef><c:f>One!${cells.replaceAll('A', 'B')}</c:f><c:numCache><c:formatCode>0</c:formatCode>${points(values)}</c:numCache></c:numRef></c:val></c:ser>`
    const row = (r: number, text: string) =>
      `<row r="${r}"><c r="A${r}" t="str"><v>${text}</v></c><c r="B${r}"><v>${r}</v></c></row>`
    // The last number is an old one already, as it came.
    const part = 'xl/charts/chart1.xml'
    const types = `<Types><Default Extension="xml" ContentType="application/xml"/><Override PartName="/${part}" ContentType="application/vnd.openxmlformats-officedocument.drawingml.chart+xml"/></Types>`
    const { after } = await savedAfter(
      fileOf({
        rows: row(1, 'b') + row(2, 'old') + row(3, '3'),
        more: {
          '[Content_Types].xml': types,
          [part]: `<c:chart xmlns:c="c">${chart('$A$1:$A$3', ['b', 'old', '3'], ['1', '2', '2'])}</c:chart>`,
        },
      }),
      change,
    )
    expect(after.text(part)).toBe(`<c:chart xmlns:c="c">${chart(names, texts, numbers)}</c:chart>`)
  })

  test.each<[string, (book: Workbook, sheet: Sheet) => void, string[]]>([
    ['a row went', (book, sheet) => shiftCells(book, sheet, 'rows', 1, -1), ['24', '4', '9', '1', '48']],
    ['a column went', (book, sheet) => shiftCells(book, sheet, 'cols', 0, -1), ['30', '5', '9', '1', '60']],
    [
      'a row went and a number was typed',
      (book, sheet) => {
        shiftCells(book, sheet, 'rows', 1, -1)
        book.setCell(sheet, 0, 0, { v: 11 })
      },
      ['34', '4', '9', '1', '68'],
    ],
    ['a number was typed', set('A1', { v: 11 }), ['46', '5', '9', '1', '92']],
    ['a row came', (book, sheet) => shiftCells(book, sheet, 'rows', 1, 1), ['36', '6', '9', '1', '72']],
  ])('leave no old result in the file: %s', async (_name, change, results) => {
    const numbers = [1, 2, 3].map(
      r => `<row r="${r}"><c r="A${r}"><v>${r}</v></c><c r="B${r}"><v>10</v></c></row>`,
    )
    // A release is that of the program which wrote the file. The length was stored without working it out.
    const sums =
      '<row r="5"><c r="C5"><f>SUM(A1:B3)</f><v>36</v></c><c r="D5"><f>ROW()</f><v>5</v></c><c r="E5" t="str"><f>INFO("release")</f><v>9</v></c><c r="F5"><f>LEN("a")</f><v>0</v></c></row>'
    const two = `<worksheet xmlns="${MAIN}"><sheetData><row r="1"><c r="A1"><f>SUM(One!A1:B3)*2</f><v>72</v></c></row></sheetData></worksheet>`
    const { after, isOriginal } = await savedAfter(
      fileOf({ rows: numbers.join('') + sums, more: { 'xl/worksheets/sheet2.xml': two } }),
      change,
    )
    const written = [SHEET, 'xl/worksheets/sheet2.xml'].flatMap(part =>
      [...after.text(part)!.matchAll(/<\/f><v>([^<]*)/g)].map(([, value]) => value),
    )
    expect([isOriginal, written]).toEqual([true, results])
  })

  test.each<[string, 'rows' | 'cols', number, number, string[], string[]]>([
    [
      'the first row went',
      'rows',
      2,
      -1,
      [
        'sqref="B3:B5 D3:D5"><cfRule type="expression" priority="1"><formula>B3&gt;A3<',
        'sqref="B3:C5"><formula1>B3&gt;$A3<',
        '<xm:f>Two!B4&gt;B3</xm:f></x14:cfRule><xm:sqref>B3:C5<',
        '<rowBreaks count="1" manualBreakCount="1"><brk id="6" man="1"/></rowBreaks><ignoredErrors>',
        '<x14:sparklines><x14:sparkline><xm:f>One!A2:A8</xm:f><xm:sqref>F4</xm:sqref></x14:sparkline></x14:sparklines>',
        '<c r="E3"><f>OWN(B3,$B$8)</f><v>7</v></c>',
        '<location ref="B3:C5"/>',
        '<c r="E5"><f>OWN(B5,$B$8)</f><v>7</v></c>',
        `<xml xmlns:v="v" xmlns:x="x">${box(2).replace('n2', 'n3')}</xml>`,
      ],
      ['inputCells', 'hyperlink', 'F3:G3', 'cellWatch', '#REF!'],
    ],
    [
      'the first column went',
      'cols',
      1,
      -1,
      [
        '<autoFilter ref="B3:C6"><filterColumn colId="1">',
        'sqref="C3:C6"><cfRule type="expression" priority="1"><formula>C3&gt;B3<',
        'sqref="B3:B6"><formula1>B3&gt;$A3<',
        '<mergeCell ref="E3:F3"/>',
        '<c r="D3"><f>OWN(#REF!,#REF!)</f><v>7</v></c>',
      ],
      ['<scenario', 'hyperlink', 'cellWatch', 'ObjectType'],
    ],
    [
      'the column went by which rows were filtered',
      'cols',
      3,
      -1,
      ['<row r="4"><c', '<autoFilter ref="B3:C6"></autoFilter>'],
      ['hidden='],
    ],
    [
      'one of two merged columns went',
      'cols',
      5,
      -1,
      ['<mergeCells count="1"><mergeCell ref="C11:D11"/></mergeCells>'],
      ['ref="F3'],
    ],
    [
      'a column came between the areas of a rule',
      'cols',
      3,
      1,
      [
        'sqref="B3:B6"><cfRule type="expression" priority="1"><formula>B3&gt;A3<',
        'sqref="E3:E6"><cfRule type="expression" priority="1"><formula>E3&gt;C3<',
        '<autoFilter ref="B3:E6"><filterColumn colId="3">',
      ],
      ['#REF!'],
    ],
    [
      'all went',
      'rows',
      2,
      -4,
      ['</sheetData><mergeCells count="1"><mergeCell ref="C7:D7"/></mergeCells><rowBreaks', '<drawing'],
      ['<extLst', 'ObjectType', 'OWN', '<location'],
    ],
  ])('take with them what stands on their cells: %s', async (_name, axis, at, count, there, gone) => {
    const { after, isOriginal } = await savedAfter(file(), (book, sheet) =>
      shiftCells(book, sheet, axis, at, count),
    )
    const parts = [SHEET, 'xl/drawings/vmlDrawing1.vml', 'xl/pivotTables/pivotTable1.xml']
    const texts = parts.map(part => after.text(part)).join('')
    expect(isOriginal).toBe(true)
    for (const text of there) expect(texts).toContain(text)
    for (const text of gone) expect(texts).not.toContain(text)
  })

  test('are in the totals of a table that has a record more', async () => {
    const titles = '<row r="1"><c r="A1" t="s"><v>0</v></c></row>'
    const total = '<row r="4"><c r="A4"><f aca="false">SUBTOTAL(109,A2:A3)</f><v>5</v></c></row>'
    const records = [2, 3].map(r => `<row r="${r}"><c r="A${r}"><v>${r}</v></c></row>`)
    const file = fileOf({
      rows: titles + records.join('') + total,
      strings: ['<t>a</t>'],
      after: '<tableParts count="1"><tablePart r:id="t"/></tableParts>',
      sheetRels: rel('t', 'table', '../tables/table1.xml'),
      more: {
        'xl/tables/table1.xml':
          '<table id="1" name="T" displayName="T" ref="A1:A4" totalsRowCount="1"><tableColumns count="1"><tableColumn id="1" name="a"/></tableColumns></table>',
      },
    })
    const { after, isOriginal } = await savedAfter(file, (book, sheet) => {
      shiftCells(book, sheet, 'rows', 3, 1)
      book.setCell(sheet, 3, 0, { v: 4 })
    })
    expect(isOriginal).toBe(true)
    expect(after.text(SHEET)).toContain('<c r="A5"><f>SUBTOTAL(109,A2:A4)</f><v>9</v></c>')
  })

  /** What the workbook knows beside the cells. */
  const rulesOf = (sheet: Sheet) =>
    JSON.parse(
      JSON.stringify(
        (['cond', 'validations', 'filter', 'page', 'editRanges'] as const).map(
          name => sheet.field(name) ?? null,
        ),
        (name, value) => (name === 'id' || (name && JSON.stringify(value) === '{}') ? undefined : value),
      ),
    )

  test('leave a file that reads as the workbook, whatever they were', async () => {
    let seed = 11
    const random = (end: number) => {
      seed = (seed * 48_271) % 2_147_483_647
      return seed % end
    }
    for (let turn = 0; turn < 15; turn++) {
      let cells: unknown
      const { bytes, isOriginal } = await savedAfter(file(), (book, sheet) => {
        for (let step = 0; step < 5; step++)
          shiftCells(book, sheet, random(3) ? 'rows' : 'cols', random(6), random(2) ? random(3) + 1 : -1)
        book.setCell(sheet, random(9), 1, { v: 'new' })
        cells = [typedIn(sheet), rulesOf(sheet)]
      })
      const { book } = await readXlsx(bytes)
      const again = new Workbook(new Y.Doc())
      loadBookData(again, book, 'seed')
      const [sheet] = again.sheets()
      expect([isOriginal, [typedIn(sheet), rulesOf(sheet)]]).toEqual([true, cells])
    }
  })
})

test.each([
  ['bottom', '<xf><alignment vertical="bottom"/></xf>', { va: 'bottom' }],
  ['\\£', '<xf numFmtId="164"/>', { fmt: '\\£0' }],
] as const)(
  'a file from an earlier version, which read "%s" as a look, is still written into after rows came',
  async (_, xf, look) => {
    const format = '<numFmts><numFmt numFmtId="164" formatCode="\\£0"/></numFmts>'
    const styles = `<styleSheet xmlns="${MAIN}">${format}<cellXfs><xf/>${xf}</cellXfs></styleSheet>`
    const rows = '<row r="1"><c r="A1" s="1"><v>1</v></c></row>'
    const { book: data, carried } = await readXlsx(fileOf({ rows, more: { 'xl/styles.xml': styles } }))
    const { read, anchors } = openBaseline(carried!.asRead!)!
    for (const { sheets } of [data, read]) sheets[0].cells!['0,0'].s = look
    const book = new Workbook(new Y.Doc())
    loadBookData(book, data, 'seed')
    shiftLines(book, book.sheets()[0], { axis: 'rows', at: 0, count: 1 })
    const asRead = packBaseline(read, anchors)
    const written = await savedXlsx(snapshotFor(book, new Calc(book)), 'xlsx', { ...carried!, asRead })
    expect(written.isOriginal).toBe(true)
  },
)

test('a turned weekday is seen whole in a row that another program made for a shorter name', async () => {
  const row = (r: number, isSet: number) =>
    `<row r="${r}" ht="17" customHeight="${isSet}"><c r="A${r}" s="1"><f>DATE(2027,1,7)</f><v>46394</v></c></row>`
  const file = fileOf({
    rows: row(1, 0) + row(2, 1),
    more: {
      'xl/styles.xml': `<styleSheet xmlns="${MAIN}"><numFmts><numFmt numFmtId="164" formatCode="[$-C01]ddd"/></numFmts>
        <cellXfs count="2"><xf/><xf numFmtId="164"><alignment textRotation="90"/></xf></cellXfs></styleSheet>`,
    },
  })
  const heights: number[] = []
  const { after } = await savedAfter(file, (_book, sheet) => {
    heights.push(sheet.rowHeight(0), sheet.rowHeight(1))
  })
  expect(heights).toEqual([65, 23])
  expect(after.text(SHEET)).toContain('<row r="1" ht="17" customHeight="0">')
})

describe('rows without a height of their own', () => {
  const LONG = 'a title that goes on for some lines'
  const cell = (place: string, text: string, look = 1) =>
    `<c r="${place}" s="${look}" t="inlineStr"><is><t>${text}</t></is></c>`
  const file = fileOf({
    rows: [
      `<row r="1">${cell('A1', LONG)}${cell('B1', 'x')}</row>`,
      `<row r="2" ht="15">${cell('A2', LONG)}</row>`,
      `<row r="3" ht="45" customHeight="0">${cell('A3', 'one\ntwo')}</row>`,
      `<row r="4" ht="15" customHeight="1">${cell('A4', LONG)}</row>`,
      `<row r="5">${cell('A5', LONG)}</row><row r="6">${cell('A6', LONG, 0)}</row>`,
      `<row r="7">${cell('A7', 'one\ntwo', 0)}</row><row r="8">${cell('A8', 'short')}</row>`,
    ].join(''),
    after: '<mergeCells><mergeCell ref="A5:A6"/></mergeCells>',
    more: {
      'xl/styles.xml': `<styleSheet xmlns="${MAIN}"><cellXfs count="2"><xf/><xf><alignment wrapText="1"/></xf></cellXfs></styleSheet>`,
    },
  })
  const rowsOf = ({ after }: SavedFile) => after.text(SHEET)!.match(/<row [^>]*>/g)!

  test('show all lines of their texts, and go back as they came', async () => {
    let shown: unknown
    const saved = await savedAfter(file, (_, sheet) => {
      shown = sheet.rows.toJSON()
    })
    expect(shown).toEqual({
      0: { h: 98, auto: true },
      1: { h: 98, auto: true },
      2: { h: 60, auto: true },
      3: { h: 20 },
      6: { h: 43, auto: true },
    })
    expect(saved.changed).toEqual([])
  })

  test('are as tall in the file as large letters make them', async () => {
    const saved = await savedAfter(file, (book, sheet) => {
      for (const r of [5, 7]) book.setCell(sheet, r, 0, { v: 'x', s: { size: r === 7 ? 24 : 10 } })
    })
    const heights = rowsOf(saved).map(row => Number(/ ht="([\d.]+)"/.exec(row)?.[1]))
    expect([heights[5], heights[7] > 30]).toEqual([Number.NaN, true])
  })

  test('stay without one in the file when their text changes', async () => {
    const saved = await savedAfter(file, (book, sheet) => {
      book.setCell(sheet, 0, 0, { ...sheet.cell(0, 0), v: 'two lines now' })
      book.fitRow(sheet, 0, 40)
      book.setRowHeight(sheet, [1], 60)
    })
    expect(rowsOf(saved).slice(0, 2)).toEqual([
      expect.stringMatching(/ ht="30"(?!.*customHeight="(1|true)")/),
      expect.stringMatching(/ ht="45".* customHeight="1"/),
    ])
  })
})

test('rows that a filter hides or shows against its conditions stay so in the file, with the total over them', async () => {
  const row = (r: number, state: string, isHidden: boolean) =>
    `<row r="${r}"${isHidden ? ' hidden="1"' : ''}><c r="A${r}" t="str"><v>${state}</v></c><c r="B${r}"><v>${2 ** r}</v></c></row>`
  const file = fileOf({
    rows: [
      '<row r="1"><c r="A1" t="str"><v>State</v></c><c r="D1"><f>SUBTOTAL(109,B2:B5)</f><v>12</v></c></row>',
      ...[row(2, 'open', false), row(3, 'done', false), row(4, 'open', true), row(5, 'done', true)],
    ].join(''),
    after:
      '<autoFilter ref="A1:B5"><filterColumn colId="0"><filters><filter val="open"/></filters></filterColumn></autoFilter>',
  })
  const hiddenIn = (text: string) => [...text.matchAll(/<row r="(\d+)"[^>]*hidden="1"/g)].map(([, r]) => r)
  const totalIn = (text: string) => /<\/f><v>([^<]*)/.exec(text)?.[1]
  const saved = async (change: (book: Workbook, sheet: Sheet) => void) => {
    const text = (await savedAfter(file, change)).after.text(SHEET)!
    return [hiddenIn(text), totalIn(text)]
  }
  expect(await saved(set('B2', { v: 5 }))).toEqual([['4', '5'], '13'])
  expect(await saved(set('A2', { v: 'done' }))).toEqual([['4', '5'], '12'])
  expect(await saved((book, sheet) => shiftCells(book, sheet, 'rows', 1, 1))).toEqual([['5', '6'], '12'])
  const chosen = { range: parseRange('A1:B5')!, criteria: { 0: ['done'] } }
  expect(await saved((book, sheet) => book.setSheet(sheet.id, { filter: chosen }))).toEqual([
    ['2', '4'],
    '40',
  ])
})

test('a file without the results of its formulas gets them, also when nothing was changed', async () => {
  const file = (b1: string, c1: string) =>
    fileOf({
      rows: `<row r="1"><c r="A1"><v>1</v></c><c r="B1"${b1}</c><c r="C1"${c1}</c><c r="D1" t="e"><f>1/0</f><v>#DIV/0!</v></c></row>`,
    })
  const unknown = '_xlfn.xlookup(1,A1:A2,A1:A2)'
  const whole = file('><f>A1*2</f><v>2</v>', `><f>${unknown}</f><v>1</v>`)
  expect((await savedAfter(whole, () => undefined)).bytes).toEqual(whole)
  const { changed, after } = await savedAfter(
    file('><f>A1*2</f><v></v>', ` t="e"><f>${unknown}</f><v>#NAME?</v>`),
    () => undefined,
  )
  expect(changed).toEqual([SHEET])
  expect([...after.text(SHEET)!.matchAll(/<v>([^<]*)/g)].map(([, v]) => v)).toEqual([
    '1',
    '2',
    '1',
    '#DIV/0!',
  ])
})
