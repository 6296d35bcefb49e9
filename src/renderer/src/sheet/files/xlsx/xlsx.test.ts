/*
 * Checks what a workbook becomes when its xlsx file is read, and in some tests what comes back
 * after it is written again. Most tests hand bits of XML to fileOf, which completes them to a
 * small archive in memory. From there firstSheet gives the plain data of the reader, while
 * resultsOf also loads that data into a Workbook and lets Calc work out the answers. Stored values
 * in the XML often differ from the right result on purpose, which shows whether a cell was
 * calculated or kept its value. The round trips take a snapshot while Calc is still open, write
 * it, and read the bytes or their XML.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { openArchive, writeArchive } from '../../../office'
import { circularCells } from '../../auditing'
import { Calc } from '../../calc/calc'
import { parseRange } from '../../model/address'
import { loadBookData } from '../../model/bookData'
import { layoutOf } from '../../model/layout'
import { createTable } from '../../model/lists/tableEdits'
import type { BookSheetData } from '../../model/records'
import { sheetInFront, Workbook } from '../../model/workbook'
import { bookOf } from '../../testing/books'
import { snapshotOf } from '../snapshot'
import { readXlsx } from '.'
import { headerParts } from './page'
import { WARNINGS } from './warnings'
import { writeXlsx } from './write'

// Some tests silence the console; without this their mocks would stay in place for the tests that
// follow.
afterEach(() => void vi.restoreAllMocks())

/**
 * The variable pieces of a test file. Apart from "more", each is the inner XML of a part, which
 * fileOf puts into the root element.
 */
interface Package {
  /** What stands in the first worksheet. */
  sheet: string
  styles?: string
  workbook?: string
  sheetRels?: string
  /**
   * Whole parts by their path in the archive. One with the path of a standard part replaces it.
   */
  more?: Record<string, string>
}

const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
/**
 * "rest" takes further attributes, such as the TargetMode of a link that leads out of the file.
 */
const rel = (id: string, kind: string, target: string, rest = '') =>
  `<Relationship Id="${id}" Type="${OFFICE}/${kind}" Target="${target}" ${rest}/>`
const rels = (...list: string[]) => `<Relationships>${list.join('')}</Relationships>`

/**
 * Builds the smallest workbook that these tests need: two sheets, the first with an Arabic name,
 * so that names beyond ASCII are exercised throughout. "more" is spread last and therefore wins. A
 * test that replaces the workbook's relationships has to declare s1 again, or its first sheet is
 * not linked. There is no content types part, so the reader has to do without one.
 */
function fileOf({ sheet, styles = '', workbook = '', sheetRels = '', more = {} }: Package): Uint8Array {
  const parts: Record<string, string> = {
    '_rels/.rels': rels(rel('a', 'officeDocument', 'xl/workbook.xml')),
    'xl/workbook.xml': `<workbook><sheets><sheet name="ورقة" r:id="s1"/><sheet name="Other" r:id="s2"/></sheets>${workbook}</workbook>`,
    'xl/_rels/workbook.xml.rels': rels(
      rel('s1', 'worksheet', 'worksheets/sheet1.xml'),
      rel('s2', 'worksheet', 'worksheets/sheet2.xml'),
      rel('st', 'styles', 'styles.xml'),
    ),
    'xl/worksheets/sheet1.xml': `<worksheet>${sheet}</worksheet>`,
    'xl/worksheets/sheet2.xml': '<worksheet><sheetData/></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': rels(sheetRels),
    'xl/styles.xml': `<styleSheet>${styles}</styleSheet>`,
    ...more,
  }
  return writeArchive(Object.entries(parts).map(([name, content]) => ({ name, content })))
}

/**
 * Gives the sheet as the reader leaves it, before a Workbook is made: formulas are still texts,
 * and the values are those taken from the file.
 */
async function firstSheet(file: Package): Promise<BookSheetData> {
  return (await readXlsx(fileOf(file))).book.sheets[0]
}

/** What the cells of the first sheet come to, by their addresses. */
async function resultsOf(file: Package, ...addresses: string[]): Promise<unknown[]> {
  const { book: data } = await readXlsx(fileOf(file))
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  const calc = new Calc(book)
  // Each address becomes a formula of its own, asked from 99, 99, well clear of the cells in these
  // small sheets. That is why callers may also pass an expression such as A1+1.
  const results = addresses.map(address => calc.evalAt(`=${address}`, book.sheets()[0], 99, 99))
  calc.close()
  // Errors arrive as objects, so their message is taken and a test can compare with '#N/A'. Null,
  // the answer for an empty cell, passes through unchanged.
  return results.map(value => (typeof value === 'object' && value ? value.message : value))
}

const data = (...rows: string[]) => `<sheetData>${rows.join('')}</sheetData>`

describe('looks', () => {
  // A cell's s counts the entries of cellXfs from 0, and fontId, fillId and borderId count their
  // own lists likewise. So 1 is the font, 2 the solid fill, 3 the pattern with borders, and 4 the
  // number format with alignment. The border style "odd" does not exist; such an edge is expected
  // to come out thin.
  const styles = `
    <fonts><font/><font><b/><u val="double"/><sz val="12"/><name val="Amiri"/><color theme="4" tint="-0.25"/></font></fonts>
    <fills><fill/><fill/><fill><patternFill patternType="solid"><fgColor theme="0" tint="-0.5"/></patternFill></fill>
      <fill><patternFill patternType="lightGrid"><fgColor indexed="10"/></patternFill></fill></fills>
    <borders><border/><border diagonalUp="1"><start style="odd"/><diagonal style="thin"><color rgb="FF00FF00"/></diagonal></border></borders>
    <numFmts><numFmt numFmtId="170" formatCode="0.0&quot; كغ&quot;"/></numFmts>
    <cellXfs><xf/><xf fontId="1"/><xf fillId="2"/><xf fillId="3" borderId="1"/>
      <xf numFmtId="170"><alignment horizontal="center" vertical="center" textRotation="135" readingOrder="2"/></xf></cellXfs>`

  test('come with theme and indexed colours, lighter or darker', async () => {
    const cells = [1, 2, 3, 4].map((s, i) => `<c r="${'ABCD'[i]}1" s="${s}"><v>1</v></c>`)
    const sheet = await firstSheet({ sheet: data(`<row r="1">${cells.join('')}</row>`), styles })
    // Theme colour 0 is white, and a tint of -0.5 halves its lightness, which gives #808080.
    // Rotations above 90 turn downwards in the file, so 135 is read as 90 - 135 = -45.
    expect(sheet.cells).toEqual({
      '0,0': { v: 1, s: { b: true, u: true, ul: 'double', size: 12, font: 'Amiri', color: '#2f5597' } },
      '0,1': { v: 1, s: { fill: '#808080' } },
      '0,2': {
        v: 1,
        s: {
          pat: { type: 'lightGrid', color: '#ff0000' },
          bl: { style: 'thin' },
          bu: { style: 'thin', color: '#00ff00' },
        },
      },
      '0,3': { v: 1, s: { fmt: '0.0" كغ"', ha: 'center', va: 'middle', rot: -45, dir: 'rtl' } },
    })
  })

  test('rows without values keep the height of their file, their fill and their hiding', async () => {
    const sheet = await firstSheet({
      sheet: data(
        '<row r="1" ht="30" customHeight="1"><c r="B1"><v>1</v></c></row>',
        '<row r="2" hidden="1" ht="15"/>',
        '<row r="3" ht="15" customHeight="false"><c r="A3" s="2"/></row>',
        '<row r="4" s="2" customFormat="1"/><row r="5"><c r="A5"><v>1</v></c></row>',
      ),
      styles,
    })
    // Heights are points in the file and pixels here, so 30 becomes 40 and 15 becomes 20. Row 2
    // keeps its height with "auto" because nobody set it by hand. Row 3 has a height that is not
    // custom either, but is not hidden, and gets no entry.
    expect(sheet.rows).toEqual({
      0: { h: 40 },
      1: { hidden: true, h: 20, auto: true },
      3: { s: { fill: '#808080' } },
    })
    // Row 4 has a look but no cells. Its fill is put on cells as far as the sheet's data goes,
    // here columns A and B, and column C gets none.
    expect(['2,0', '3,0', '3,1', '3,2'].map(key => sheet.cells![key]?.s?.fill)).toEqual([
      '#808080',
      '#808080',
      '#808080',
      undefined,
    ])
  })

  test('numbers that somebody shows as ticks stay numbers, which sums count', async () => {
    // The format shows a tick for positive and negative numbers and an empty box for 0, so it
    // looks like a checkbox. If the cell were turned into TRUE, SUM(A1) would skip it and give 0
    // instead of 1.
    const ticks =
      '<numFmts><numFmt numFmtId="170" formatCode="&quot;☑&quot;;&quot;☑&quot;;&quot;☐&quot;"/></numFmts>'
    const sheet = data('<row r="1"><c r="A1" s="1"><v>1</v></c><c r="B1"><f>SUM(A1)</f><v>1</v></c></row>')
    const file = { sheet, styles: `${ticks}<cellXfs><xf/><xf numFmtId="170"/></cellXfs>` }
    expect(await resultsOf(file, 'A1', 'B1')).toEqual([1, 1])
  })

  test('whole columns and rows never become a record for each cell', async () => {
    // These are rows 2 to 200, each merged over 16,384 columns, or about 3.3 million cells. The
    // later merge of A1:B3 overlaps two of them.
    const merges = Array.from({ length: 199 }, (_, i) => `<mergeCell ref="A${i + 2}:XFD${i + 2}"/>`).join('')
    const started = performance.now()
    const sheet = await firstSheet({
      sheet: `<cols><col min="1" max="16384" width="10" style="2"/></cols>
        ${data('<row r="1"><c r="A1"><v>1</v></c></row>')}
        <mergeCells>${merges}<mergeCell ref="A1:B3"/></mergeCells>
        <dataValidations><dataValidation type="list" sqref="A1:Z1048576"><formula1>"a,b"</formula1></dataValidation></dataValidations>
        <conditionalFormatting sqref="A1:XFD1048576"><cfRule type="duplicateValues" priority="1"/></conditionalFormatting>`,
      styles,
    })
    // The time limit is generous and only catches work done cell by cell; the counts below hold on
    // a machine of any speed.
    expect(performance.now() - started).toBeLessThan(5000)
    expect(Object.keys(sheet.cells!)).toHaveLength(1)
    expect(Object.keys(sheet.cols!).length).toBeLessThan(100)
    // All 199 whole rows survive, so it is the overlapping A1:B3 that was dropped. Had it won,
    // rows 2 and 3 would be missing.
    expect(Object.keys(sheet.merges!)).toHaveLength(199)
  })
})

describe('formulas', () => {
  const row = (r: number, ...cells: string[]) => `<row r="${r}">${cells.join('')}</row>`
  // Column A holds 1, 2 and 3 in rows 1 to 3. Tests that need other cells in a row replace that
  // entry.
  const numbers = [1, 2, 3].map(r => row(r, `<c r="A${r}"><v>${r}</v></c>`))

  test('of the older kind take one cell of a range, but sum it where they always did', async () => {
    const formulas = [
      'A1:A3*2',
      'SUM(A1:A3*2)',
      'SUMPRODUCT(A1:A3*2)',
      'SUM(A1:A3)',
      'All+1',
      'SUM(LEN(A1:A3))',
      'SUM(_xlfn._xlws.FILTER(A1:A3,A1:A3&gt;1))',
    ]
    const cells = formulas.map((f, i) => `<c r="${'BCDEFGH'[i]}2"><f>${f}</f></c>`)
    const sheet = data(numbers[0], row(2, '<c r="A2"><v>2</v></c>', ...cells), numbers[2])
    const workbook = `<definedNames><definedName name="All">ورقة!$A$1:$A$3</definedName></definedNames>`
    // The formulas stand in row 2, so a range that is cut to one cell gives A2 = 2. A1:A3*2 is
    // then 4, even inside SUM, and the name All gives 2 + 1 = 3. SUMPRODUCT takes the whole range,
    // (1+2+3)*2 = 12, as does plain SUM with 6. LEN sees one cell and gives 1, while FILTER keeps
    // 2 and 3 and comes to 5.
    expect(await resultsOf({ sheet, workbook }, 'B2', 'C2', 'D2', 'E2', 'F2', 'G2', 'H2')).toEqual([
      4, 4, 12, 6, 3, 1, 5,
    ])
  })

  test('know names apart that differ by their digits', async () => {
    const cells = ['Rate1', 'Rate2'].map((f, i) => `<c r="${'BC'[i]}1"><f>${f}*2</f></c>`)
    const workbook = `<definedNames><definedName name="Rate1">ورقة!$A$1</definedName>
      <definedName name="Rate2">ورقة!$A$1:$A$3</definedName></definedNames>`
    const sheet = await firstSheet({ sheet: data(row(1, ...cells)), workbook })
    // Rate1 is a single cell and needs no sign. Rate2 covers three, so it gets the @ that takes
    // one of them. Mixing the two names up would put the @ on both or on neither.
    expect(Object.values(sheet.cells!).map(cell => cell.f)).toEqual(['=Rate1*2', '=@Rate2*2'])
  })

  test('take an empty choice as 0', async () => {
    // A1 is 1. The first two formulas choose a branch that is there but empty, which is 0; the
    // third has no second branch at all, which is FALSE. The last adds a space before the comma
    // and a nested IF, to make finding the empty places harder.
    const cells = ['IF(A1=1,,2)', 'IF(A1=2,1,)', 'IF(A1=2,1)', 'IF((A1=1) ,,IF(A1,,))'].map(
      (f, i) => `<c r="${'BCDE'[i]}1"><f>${f}</f></c>`,
    )
    const sheet = data(row(1, '<c r="A1"><v>1</v></c>', ...cells))
    expect(await resultsOf({ sheet }, 'B1', 'C1', 'D1', 'E1')).toEqual([0, 0, false, 0])
  })

  test('of a data table are worked out again', async () => {
    // A table with one input: the values in column A take the place of D1 in the formula at the
    // head, B2. With 2 and 3 that gives 20 and 30, while D1 itself stays 1 and B2 stays 10.
    const table = '<f t="dataTable" ref="B3:B4" dt2D="0" dtr="0" r1="D1"/>'
    const sheet = data(
      row(1, '<c r="D1"><v>1</v></c>'),
      row(2, '<c r="B2"><f>D1*10</f></c>'),
      row(3, `<c r="A3"><v>2</v></c><c r="B3">${table}<v>20</v></c>`),
      row(4, '<c r="A4"><v>3</v></c><c r="B4"><v>30</v></c>'),
    )
    expect(await resultsOf({ sheet }, 'B2', 'B3', 'B4')).toEqual([10, 20, 30])
  })

  test.each([
    ['above its results', 'B', [50, 70]],
    ['in another column', 'C', [20, 30]],
  ])('of a data table from LibreOffice go on where its formula stands %s', async (_where, col, results) => {
    // The arguments are the formula's cell, the input cell and the value to put there. The stored
    // values 20 and 30 differ from the calculated 50 and 70, which tells the two cases apart.
    const result = (r: number) => `<c r="B${r}"><f>TABLE(${col}$1,$D$1,$A${r})</f><v>${r}0</v></c>`
    const sheet = data(
      row(1, `<c r="${col}1"><f>D1*10</f></c><c r="D1"><v>1</v></c>`),
      row(2, '<c r="A2"><v>5</v></c>', result(2)),
      row(3, '<c r="A3"><v>7</v></c>', result(3)),
    )
    expect(await resultsOf({ sheet }, 'B2', 'B3')).toEqual(results)
    const { warnings } = await readXlsx(fileOf({ sheet }))
    // With the formula in column C the cells keep their stored 20 and 30, and the warning has to
    // say so.
    expect(warnings).toEqual(col === 'B' ? [] : [WARNINGS.formulas])
  })

  test('of an array fill all its cells, whatever they give', async () => {
    // The stored 0 is wrong for each of these arrays, so a right answer has to come from
    // calculating.
    const array = (at: string, ref: string, f: string) =>
      `<c r="${at}"><f t="array" ref="${ref}">${f}</f><v>0</v></c>`
    const sheet = data(
      row(
        1,
        '<c r="A1"><v>1</v></c>',
        array('B1', 'B1:B3', 'SUM(A1:A3)'),
        array('C1', 'C1:C3', 'A1:A2*2'),
        array('D1', 'D1', 'A1:A3*2'),
        array('E1', 'E1:G1', 'TRANSPOSE(A1:A3)'),
      ),
      ...numbers.slice(1),
    )
    const results = await resultsOf({ sheet }, 'B3', 'C2', 'C3', 'D1', 'D2', 'G1')
    // One result fills the whole of B1:B3. Two results in three cells leave #N/A in C3. D1 is an
    // array of one cell, so it shows the first value and D2 stays empty. TRANSPOSE lays 1, 2, 3
    // across E1:G1.
    expect(results).toEqual([6, 4, '#N/A', 2, null, 3])
  })

  test('that give as many values as they find go on doing so after a program dropped the mark for it', async () => {
    // The stored areas have two rows, but column A holds three different numbers. B3 and C3 are
    // filled only if the formulas are free to grow beyond the area in the file, and D3 = 6 only if
    // the reference to B1 follows that growth.
    const [found, sorted] = ['_xlfn._xlws.SORT(_xlfn.UNIQUE(A1:A9))', '_xlfn._xlws.SORT(A1:A9)']
    const sheet = data(
      row(
        1,
        '<c r="A1"><v>3</v></c>',
        `<c r="B1"><f t="array" ref="B1:B2">${found}</f><v>1</v></c>`,
        `<c r="C1"><f t="array" ref="C1:C2">${sorted}</f><v>1</v></c>`,
        '<c r="D1"><f t="array" ref="D1:D2">_xlfn.ANCHORARRAY(B1)*2</f><v>2</v></c>',
      ),
      row(2, '<c r="A2"><v>1</v></c><c r="B2"><v>3</v></c><c r="C2"><v>3</v></c>'),
      row(3, '<c r="A3"><v>2</v></c>'),
    )
    const cells = ['B1', 'B2', 'B3', 'C1', 'C2', 'C3', 'D2', 'D3']
    expect(await resultsOf({ sheet }, ...cells)).toEqual([1, 2, 3, 1, 2, 3, 4, 6])
  })

  // Each pair is a formula and the area that the file gives for it. The area may fit the result,
  // be too small for it as with SORT(F2:F9) in seven rows, or be a single cell.
  test.each([
    ['SORT(F2:F8)', 'A1:A7'],
    ['SORT(F2:F9)', 'A1:A7'], // a row was inserted there
    ['SORT(F2:F8)', 'A1'], // it had no room
    ['SORTBY(E2:F8,F2:F8)', 'A1:B7'],
    ['SORT(F:F)', 'A1:A7'],
    ['LET(x,C5,x*2)', 'A1'],
    ['LET(x,F2:F8,x*2)', 'A1:A7'],
    ['SEQUENCE(5)', 'A1:A5'],
    ['VSTACK(F2:F4,G2:G4)', 'A1:A6'],
    ['BYROW(E2:F8,LAMBDA(row,SUM(row)))', 'A1:A7'],
    ['XLOOKUP(C5,E2:E8,F2:H8)', 'A1:C1'],
    ['ROUND(F2:F8*1.14,2)', 'A1:A7'],
  ])('read %s as before after a program dropped the mark for it', async (f, ref) => {
    const sheet = await firstSheet({
      sheet: data(row(1, `<c r="A1"><f t="array" ref="${ref}">${f}</f><v>1</v></c>`)),
    })
    expect(sheet.cells!['0,0'].f).toBe(`=${f}`)
  })

  test('that were filled down, that name another workbook, or that are none', async () => {
    // B2 has only the number of the shared formula. It is rebuilt from B1 moved down one row: A1
    // becomes A2, and $A$1 stays.
    const file = fileOf({
      sheet: data(
        row(1, '<c r="A1"><v>5</v></c><c r="B1"><f t="shared" si="0" ref="B1:B2">A1*$A$1</f><v>25</v></c>'),
        row(2, '<c r="A2"><v>6</v></c><c r="B2"><f t="shared" si="0"/><v>30</v></c>'),
        row(3, '<c r="A3"><f>[1]ورقة!A1</f><v>7</v></c><c r="B3"><f>Far*2</f><v>8</v></c>'),
        row(
          4,
          '<c r="A4"><f>1+(</f><v>9</v></c><c r="B4" t="e"><v>#N/A</v></c><c r="C4"><f>Sales[2019]</f></c>',
        ),
      ),
      workbook: `<definedNames><definedName name="Far">'[1]ورقة'!A1</definedName></definedNames>`,
    })
    const { book, warnings } = await readXlsx(file)
    // A3 and B3 lead to another workbook, B3 by way of a name, and keep just their values, as does
    // the unreadable A4. An error without a formula becomes the formula =#N/A. The reference to
    // Sales is kept although the file has no such table.
    expect(book.sheets[0].cells).toEqual({
      '0,0': { v: 5 },
      '0,1': { v: 25, f: '=A1*$A$1' },
      '1,0': { v: 6 },
      '1,1': { v: 30, f: '=A2*$A$1' },
      '2,0': { v: 7 },
      '2,1': { v: 8 },
      '3,0': { v: 9 },
      '3,1': { v: '#N/A', f: '=#N/A' },
      '3,2': { f: '=@Sales[2019]' },
    })
    // Two cells have lost a link, yet the warning stands once.
    expect(warnings).toEqual(['الارتباطات بمصنفات أخرى', 'بعض الصيغ'])
  })

  test('days counted from 1904 stay the same days', async () => {
    const styles = '<cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="21"/></cellXfs>'
    const cells = [0, 1, 2].map(s => `<c r="${'ABC'[s]}1" s="${s}"><v>0.5</v></c>`)
    const sheet = await firstSheet({
      sheet: data(row(1, ...cells)),
      styles,
      workbook: '<workbookPr date1904="1"/>',
    })
    // The two ways of counting days lie 1,462 days apart. Only the cell with a date format is
    // moved, to 0.5 + 1462; a plain number and a time of day have no day to correct.
    expect(Object.values(sheet.cells!).map(cell => cell.v)).toEqual([0.5, 1462.5, 0.5])
  })

  test('times that were saved with 15 digits are as long as others of the same length', async () => {
    const styles = '<cellXfs><xf/><xf numFmtId="21"/><xf numFmtId="22"/></cellXfs>'
    // Divides whole seconds by those of a day, so toEqual compares with the exact number that
    // calculating the time would give.
    const time = (hours: number, minutes: number, seconds: number) =>
      (hours * 3600 + minutes * 60 + seconds) / 86_400
    // 8:01:08 is 28868 / 86400 = 0.334120370370370…, and a file with 15 digits drops the rest.
    // Such values are brought back to the exact fraction, tenths of a second included. The last
    // two must stay as they are: one has no time format, and the other has too few digits to be a
    // time cut at 15.
    const stored: [value: string, look: number, read: number][] = [
      ['0.33412037037037', 1, time(8, 1, 8)],
      ['0.367418981481482', 1, time(8, 49, 5)],
      ['0.390626157407407', 1, time(9, 22, 30.1)],
      ['46339.3923611111', 2, 46339 + time(9, 25, 0)],
      ['0.33412037037037', 0, 0.33412037037037],
      ['0.3341203703', 1, 0.3341203703],
    ]
    const cells = stored.map(([value, look], i) => `<c r="${'ABCDEF'[i]}1" s="${look}"><v>${value}</v></c>`)
    const sheet = await firstSheet({ sheet: data(row(1, ...cells)), styles })
    expect(Object.values(sheet.cells!).map(cell => cell.v)).toEqual(stored.map(([, , read]) => read))
  })
})

describe('rules and lists', () => {
  test('conditional formats go by priority and count from the corner of their whole list', async () => {
    const { cond } = await firstSheet({
      sheet: `${data()}
        <conditionalFormatting sqref="C2:C5 A1:A5"><cfRule type="expression" priority="2" dxfId="0"><formula>A1&gt;5</formula></cfRule></conditionalFormatting>
        <conditionalFormatting sqref="A1"><cfRule type="beginsWith" operator="beginsWith" text="م" priority="1" stopIfTrue="1"/></conditionalFormatting>`,
      styles:
        '<dxfs><dxf><numFmt numFmtId="164" formatCode="0.0%"/><fill><patternFill><bgColor theme="5"/></patternFill></fill></dxf></dxfs>',
    })
    // The rule with priority 1 comes first although it stands later in the file. Its neighbour's
    // formula counts from A1, the top left corner of both areas together, not from C2, which is
    // named first. Seen from C2, A1>5 is therefore C2>5. One rule with two areas becomes two.
    expect(cond).toMatchObject([
      { kind: 'text', op: 'begins', a: 'م', stop: true },
      { kind: 'formula', a: '=C2>5', range: { left: 2 }, style: { fill: '#ed7d31', fmt: '0.0%' } },
      { kind: 'formula', a: '=A1>5', range: { left: 0 } },
    ])
  })

  test('validation says what it said', async () => {
    const { validations } = await firstSheet({
      sheet: `${data()}<dataValidations>
        <dataValidation type="date" operator="greaterThan" allowBlank="1" showErrorMessage="1" sqref="A1 C1"><formula1>46235</formula1></dataValidation>
        <dataValidation type="list" showDropDown="1" showErrorMessage="1" errorStyle="warning" error="لا" sqref="B1"><formula1>Other!$A$1:$A$9</formula1></dataValidation>
      </dataValidations>`,
    })
    // Day 46235 is read as a date text, and the two areas of the first rule become two rules.
    // showDropDown="1" hides the arrow, hence dropdown: false.
    expect(validations).toMatchObject([
      { type: 'date', op: 'gt', a: '2026-08-01', blank: true, range: { left: 0 } },
      { type: 'date', range: { left: 2 } },
      { type: 'list', a: '=Other!$A$1:$A$9', dropdown: false, error: { style: 'warning', text: 'لا' } },
    ])
  })

  test('a filter hides its rows again by itself', async () => {
    // Rows 2 to 5 are the records, and those that are not قلم are hidden, as a saved filter leaves
    // them. Of the two empty hidden rows added below, row 6 belongs to the filter's range and row
    // 9 does not.
    const cells = ['قلم', 'دفتر', 'قلم', 'ورق'].map(
      (text, i) =>
        `<row r="${i + 2}" ${text === 'قلم' ? '' : 'hidden="1"'}><c r="A${i + 2}" t="inlineStr"><is><t>${text}</t></is></c></row>`,
    )
    const filtered = (column: string) =>
      firstSheet({
        sheet: `${data(...cells, '<row r="6" hidden="1"/>', '<row r="9" hidden="1"/>')}<autoFilter ref="A1:B6"><filterColumn colId="0">${column}</filterColumn></autoFilter>`,
      })
    const chosen = await filtered('<filters><filter val="قلم"/></filters>')
    expect(chosen.filter).toMatchObject({ criteria: { 0: ['قلم'] } })
    // Only row 9 was hidden by hand. The rows that the filter hid must not be listed here too, or
    // they would stay hidden once it is cleared.
    expect(chosen.rows).toEqual({ 8: { hidden: true } })
    // The empty row below the last record is free for the next one.
    expect(chosen.hiding?.rows).toEqual([2, 2, 4, 4])
    // A pattern that ends in * becomes a rule for how the text begins.
    const custom = await filtered('<customFilters><customFilter val="ق*"/></customFilters>')
    expect(custom.filter?.rules).toEqual({ 0: { kind: 'custom', a: { op: 'begins', v: 'ق' } } })
    // Icons are no condition here, so what the file left to be seen is chosen.
    expect((await filtered('<iconFilter iconSet="3Arrows"/>')).filter?.criteria).toEqual({ 0: ['قلم'] })
  })

  test('a conversation reads as it was said, and not as its note tells older programs', async () => {
    const comment = (person: string, text: string) =>
      `<threadedComment ref="A1" personId="${person}"><text>${text}</text></threadedComment>`
    const sheet = await firstSheet({
      sheet: data('<row r="1"><c r="A1"><v>1</v></c></row>'),
      sheetRels: rel('c', 'comments', '../comments1.xml') + rel('t', 'threadedComment', '../talk1.xml'),
      more: {
        'xl/_rels/workbook.xml.rels': rels(
          rel('s1', 'worksheet', 'worksheets/sheet1.xml'),
          rel('p', 'person', 'people.xml'),
        ),
        'xl/people.xml': '<personList><person displayName="Huda" id="1"/></personList>',
        'xl/talk1.xml': `<ThreadedComments>${comment('1', 'Paid?')}${comment('2', 'Yes\n')}</ThreadedComments>`,
        'xl/comments1.xml':
          '<comments><commentList><comment ref="A1"><text><t>[Threaded comment] Your version…</t></text></comment></commentList></comments>',
      },
    })
    // Person 2 is not in the list, so that answer stands without a name. The line break at its end
    // is dropped, and the text meant for older programs does not appear.
    expect(sheet.cells!['0,0'].note).toBe('Huda: Paid?\nYes')
  })

  test('names, tables, notes, links and print settings are there', async () => {
    const { book } = await readXlsx(
      fileOf({
        sheet: `<sheetViews><sheetView rightToLeft="1" showGridLines="0" zoomScale="80"><pane ySplit="1" state="frozen"/></sheetView></sheetViews>
          ${data('<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c></row>')}
          <hyperlinks><hyperlink ref="A1" r:id="web"/><hyperlink ref="B1" r:id="bad"/></hyperlinks>
          <pageMargins left="0.25" right="0.25" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>
          <pageSetup paperSize="8" orientation="landscape"/>`,
        sheetRels:
          rel('web', 'hyperlink', 'https://example.org/', 'TargetMode="External"') +
          rel('bad', 'hyperlink', 'javascript:alert(1)', 'TargetMode="External"') +
          rel('t', 'table', '../tables/table1.xml') +
          rel('c', 'comments', '../comments1.xml'),
        workbook: `<definedNames><definedName name="rate">0.15</definedName><definedName name="rate" localSheetId="1">0.2</definedName>
          <definedName name="_xlnm.Print_Titles" localSheetId="0">ورقة!$A:$A,ورقة!$1:$2</definedName></definedNames>`,
        more: {
          'xl/tables/table1.xml':
            '<table displayName="Sales" ref="A1:B9" totalsRowCount="1"><tableStyleInfo name="TableStyleMedium7" showRowStripes="1"/></table>',
          'xl/comments1.xml':
            '<comments><commentList><comment ref="C3"><text><r><t>انظر </t></r><r><t>هنا</t></r></text></comment></commentList></comments>',
        },
      }),
    )
    const [sheet] = book.sheets
    expect(sheet).toMatchObject({ rtl: true, gridlines: false, freezeRows: 1, zoom: 0.8 })
    // The web address is kept, but the javascript: one is not taken over as a link. C3 has no cell
    // in the file and gets one for its note, whose two runs are joined.
    expect(sheet.cells).toEqual({
      '0,0': { v: 1, link: 'https://example.org/' },
      '0,1': { v: 2 },
      '2,2': { note: 'انظر هنا' },
    })
    // Margins of a known set are read as its name, and paper size 8 is A3. The title rows and
    // columns count from 0, so $1:$2 becomes [0, 1].
    expect(sheet.page).toEqual({
      margins: 'narrow',
      size: 'A3',
      orientation: 'landscape',
      titleCols: [0, 0],
      titleRows: [0, 1],
    })
    expect(Object.values(sheet.tables!)).toMatchObject([
      { name: 'Sales', style: 'green', totals: true, banded: true },
    ])
    // The same name may exist once for the book and once for a sheet. The second gets a key with
    // the index of its sheet, so neither overwrites the other. The name for the print titles went
    // into the page settings and must not show up here.
    expect(book.props?.names).toEqual({
      rate: { ref: '=0.15' },
      'rate@#1': { ref: '=0.2', scope: '#1' },
    })
  })
})

test('elements may have prefixes, and texts any character', async () => {
  // Puts the less usual forms of XML into one sheet: a comment that contains a tag, prefixes,
  // single quotes, CDATA, a character by its number, and the _x0041_ that spreadsheets use for
  // "A". The second cell has no address and follows the first one, so it is B1.
  const xml = `<?xml version="1.0"?><!-- <x> --><x:worksheet xmlns:x="m"><x:sheetData><x:row r='1'>
    <x:c r="A1" t="str"><x:v><![CDATA[a<b]]>&amp;&#x627;_x0041_</x:v></x:c><x:c><x:v> 1e3 </x:v></x:c></x:row></x:sheetData></x:worksheet>`
  const { book } = await readXlsx(fileOf({ sheet: '', more: { 'xl/worksheets/sheet1.xml': xml } }))
  expect(book.sheets[0].cells).toEqual({ '0,0': { v: 'a<b&اA' }, '0,1': { v: 1000 } })
})

// Each case must fail as a whole; half a sheet that opens without complaint would lose data on the
// next save.
test.each([
  ['a cut element', '<worksheet><sheetData><row'],
  ['tags that do not fit', '<worksheet><sheetData></worksheet></sheetData>'],
  ['an unknown entity', '<worksheet><sheetData><row><c><f>&bomb;</f></c></row></sheetData></worksheet>'],
])('a damaged sheet is refused: %s', async (_name, xml) => {
  vi.spyOn(console, 'warn').mockReturnValue(undefined)
  const file = fileOf({ sheet: '', more: { 'xl/worksheets/sheet1.xml': xml } })
  await expect(readXlsx(file)).rejects.toThrow('invalid')
})

test('formulas nested a thousand deep have an answer, and what cannot be read keeps its value', async () => {
  vi.spyOn(console, 'error').mockReturnValue(undefined)
  // Opens the same bracket or call "depth" times around A1 and closes it as often, so a right
  // result is always A1 itself.
  const nested = (open: string, depth: number) => `${open.repeat(depth)}A1${')'.repeat(depth)}`
  const cells = [nested('(', 1000), nested('ABS(', 100), nested('ABS(', 1000), nested('(', 50_000)].map(
    (f, i) => `<c r="${'BCDE'[i]}1"><f>${f}</f><v>7</v></c>`,
  )
  const sheet = data(`<row r="1"><c r="A1"><v>7</v></c>${cells.join('')}</row>`)
  const [brackets, few, many, unread] = await resultsOf({ sheet }, 'B1', 'C1', 'D1', 'E1')
  // A thousand brackets and a hundred calls have to be calculated. With 50,000 brackets the
  // formula cannot be read, and the stored 7 remains.
  expect([brackets, few, unread]).toEqual([7, 7, 7])
  // How deep calls may go is up to the machine's call stack.
  expect([7, '#VALUE!']).toContain(many)
})

test('read for their values, formulas whose results the file lacks are worked out', async () => {
  const row =
    '<row r="1"><c r="A1"><v>2</v></c><c r="B1"><f>A1*2</f></c><c r="C1"><f>B1+1</f><v></v></c><c r="D1"><f>A1</f><v>7</v></c><c r="E1" t="str"><f>""</f><v></v></c></row>'
  const { book } = await readXlsx(fileOf({ sheet: data(row) }), { valuesOnly: true })
  const { cells = {} } = book.sheets[0]
  // B1 has no stored value and C1 an empty one, so both are calculated: 2*2 = 4 and 4+1 = 5. D1
  // keeps its stored 7 although A1 is 2. The empty text in E1 counts as a result, and its cell has
  // no value.
  expect([0, 1, 2, 3, 4].map(c => cells[`0,${c}`]?.v)).toEqual([2, 4, 5, 7, undefined])
})

test('header texts leave out the codes of fonts and colours', () => {
  // &L, &C and &R start the three parts, and && is one ampersand. In the middle part, R&&&D is
  // thus R, an ampersand and the date, not a code that starts at the second sign.
  expect(headerParts('&L&"Arial,Bold"&12تقرير &D&CR&&&D && &P&R&KFF0000&N')).toEqual({
    l: 'تقرير &[Date]',
    c: 'R&&[Date] & &[Page]',
    r: '&[Pages]',
  })
})

describe('what cannot be worked out here', () => {
  // Twice can be calculated here. Shade cannot, but that shows only by following it to Look, which
  // calls a macro function.
  const names = `<definedNames><definedName name="Twice">_xlfn.LAMBDA(_xlpm.x,_xlpm.x*2)</definedName>
    <definedName name="Shade">Look+1</definedName><definedName name="Look">GET.CELL(38,A1)</definedName></definedNames>`
  const { ownFunctions, otherBooks, formulas } = WARNINGS

  // Each row has a cell, the expression asked of it, the answer and the warnings. A kept 7 gives
  // A1+1 = 8, and a kept #DIV/0! has the error type 2. From "but not a named function" on, the
  // formula can be calculated, and the answer differs from the stored 7: Twice(2) is 4.
  test.each([
    ['a function of a macro', '<c><f>تفقيط(5)*2</f><v>7</v></c>', 'A1+1', 8, [ownFunctions]],
    ['one of an add-in', '<c t="str"><f>_xll.Quote("x")</f><v>up</v></c>', 'A1', 'up', [ownFunctions]],
    ['one in a name', '<c><f>Shade</f><v>7</v></c>', 'A1', 7, [ownFunctions]],
    ['a newer function', '<c><f>_xlfn.PIVOTBY(1)</f><v>7</v></c>', 'A1', 7, [formulas]],
    ['a kept error', '<c t="e"><f>Tax(1)</f><v>#DIV/0!</v></c>', 'ERROR.TYPE(A1)', 2, [ownFunctions]],
    ['one of a link', '<c t="e"><f>[1]Data!A1</f><v>#N/A</v></c>', 'ISNA(A1)', true, [otherBooks]],
    ['no stored value', '<c><f>Tax(1)</f></c>', 'A1+1', '#N/A', [ownFunctions]],
    ['a kept empty text', '<c t="str"><f>Tax(1)</f><v></v></c>', 'ISTEXT(A1)', true, [ownFunctions]],
    ['a typed empty text', '<c t="inlineStr"><is><t/></is></c>', 'COUNTA(A1)', 1, []],
    ['but not a named function', '<c><f>Twice(2)</f><v>7</v></c>', 'A1', 4, []],
    ['nor one of LET', '<c><f>LET(f,LAMBDA(x,x+1),f(2))</f><v>7</v></c>', 'A1', 3, []],
    ['nor a call in a text', '<c><f>LEN("Tax(1)")</f><v>7</v></c>', 'A1', 6, []],
    ['nor an empty branch', '<c><f>IF(TRUE,,2)+1</f><v>7</v></c>', 'A1', 1, []],
  ])('keeps its stored value: %s', async (_name, cell, asked, wanted, warnings) => {
    const file = { sheet: data(`<row>${cell}</row>`), workbook: names }
    expect(await resultsOf(file, asked)).toEqual([wanted])
    expect((await readXlsx(fileOf(file))).warnings).toEqual(warnings)
  })

  test.each([
    ['VLOOKUP(2,CHOOSE({1,2},B1:B2,A1:A2),2,0)', 20],
    ['SUM(VLOOKUP(20,A1:B2,{1,2},0))', 22],
    ['SUMPRODUCT(SUBTOTAL(9,OFFSET(A1,ROW(A1:A2)-1,0)))', 30],
    ['SUMPRODUCT(SUMIF(INDIRECT({"A1:A2","B1:B2"}),"&gt;0"))', 33],
  ])('but arrays in a plain formula of a file can: %s', async (formula, wanted) => {
    // The cells hold 10 and 20 in column A and 1 and 2 in column B. CHOOSE swaps the columns, so
    // looking up 2 finds 20. The list {1,2} fetches both columns, 20 + 2 = 22. The last two add up
    // single cells, 10 + 20 = 30, and whole columns, 30 + 3 = 33.
    const sheet = data(
      `<row><c><v>10</v></c><c><v>1</v></c><c><f>${formula}</f></c></row>`,
      '<row><c><v>20</v></c><c><v>2</v></c></row>',
    )
    expect(await resultsOf({ sheet }, 'C1')).toEqual([wanted])
  })

  test.each<[string, Partial<Package>, string[]]>([
    ['iterative calculation', { workbook: '<calcPr iterate="1"/>' }, [WARNINGS.iteration]],
    ['a missing part', { sheetRels: rel('c', 'comments', '../comments1.xml') }, [WARNINGS.missingParts]],
    ['but no missing printer', { sheetRels: rel('p', 'printerSettings', '../printer.bin') }, []],
  ])('is named: %s', async (_name, file, warnings) => {
    const opened = await readXlsx(fileOf({ sheet: data(), ...file }))
    // What was lost and what was damaged come in separate lists; joining them also shows that the
    // missing printer settings are named in neither.
    expect([...opened.warnings, ...(opened.damaged ?? [])]).toEqual(warnings)
  })
})

test('a circle of a file calculated by iteration shows its stored results until something that it reads changes', async () => {
  // The stored numbers are a settled circle: 760.8696 * 8 / 100 is 60.8696, and 700 more is
  // 760.8696 again. D1 reads the circle but is not part of it.
  const cells = [
    '<c r="A1"><v>8</v></c><c r="B1"><f>C1*A1/100</f><v>60.8696</v></c>',
    '<c r="C1"><f>700+B1</f><v>760.8696</v></c><c r="D1"><f>C1*2</f><v>1521.7392</v></c>',
  ]
  const file = { sheet: data(`<row r="1">${cells.join('')}</row>`), workbook: '<calcPr iterate="1"/>' }
  const book = new Workbook(new Y.Doc())
  loadBookData(book, (await readXlsx(fileOf(file))).book, 'seed')
  const [sheet] = book.sheets()
  const calc = new Calc(book)
  const shown = () => [1, 2, 3].map(c => calc.value(sheet, 0, c))
  expect([shown(), circularCells(calc).length]).toEqual([[60.8696, 760.8696, 1521.7392], 0])
  book.setCell(sheet, 0, 0, { v: 10 })
  // With A1 at 10 the stored results no longer hold. B1 and C1 are now reported as the circle, and
  // D1, which follows from C1, shows 0 without being counted.
  expect([shown(), circularCells(calc).length]).toEqual([[0, 0, 0], 2])
  calc.close()
})

test('parts are found in any letter case', async () => {
  const sheet = await firstSheet({
    sheet: data('<row><c t="s"><v>0</v></c></row>'),
    more: { 'xl/sharedstrings.xml': '<sst><si><t>قلم</t></si></sst>' },
  })
  expect(sheet.cells).toEqual({ '0,0': { v: 'قلم' } })
})

test('formulas with links to other workbooks calculate with the values that the file holds of them', async () => {
  // The file holds a value for B2 of Rates, the sheet with index 0 in sheetNames. It holds none
  // for Fees and none for the name Rate, so those two cells can only keep their results.
  const file = {
    sheet: data(
      '<row r="1"><c r="A1"><v>300</v></c><c r="B1"><f>A1*[1]Rates!$B$2</f><v>280.8</v></c>',
      '<c r="C1"><f>A1*[1]Fees!$B$2</f><v>7</v></c><c r="D1"><f>[1]Rates!Rate</f><v>8</v></c></row>',
    ),
    workbook: '<externalReferences><externalReference r:id="x"/></externalReferences>',
    more: {
      'xl/_rels/workbook.xml.rels': rels(
        rel('s1', 'worksheet', 'worksheets/sheet1.xml'),
        rel('x', 'externalLink', 'externalLinks/externalLink1.xml'),
      ),
      'xl/externalLinks/externalLink1.xml':
        '<externalLink><externalBook><sheetNames><sheetName val="Rates"/><sheetName val="Fees"/></sheetNames>' +
        '<sheetDataSet><sheetData sheetId="0"><row r="2"><cell r="B2"><v>1.17</v></cell></row></sheetData>' +
        '</sheetDataSet></externalBook></externalLink>',
    },
  }
  const { book, warnings } = await readXlsx(fileOf(file))
  expect(book.sheets[0].cells).toMatchObject({
    '0,1': { f: '=A1*[1]Rates!$B$2' },
    '0,2': { v: 7 },
    '0,3': { v: 8 },
  })
  expect(warnings).toEqual([WARNINGS.otherBooks])
  // 300 * 1.17 is 351, not the stored 280.8, so B1 was really calculated from the value held for
  // the other workbook.
  expect(await resultsOf(file, 'B1', 'C1')).toEqual([351, 7])
})

test('rows and columns without a size have the one that their file gives them, and get it back', async () => {
  const sheet = (format: string) =>
    `<sheetFormatPr ${format}/>${data('<row r="1"><c r="A1"><v>1</v></c></row>')}`
  const { book: data1 } = await readXlsx(fileOf({ sheet: sheet('baseColWidth="8" defaultRowHeight="15"') }))
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data1, 'seed')
  const layout = layoutOf(book.sheets()[0])
  // Row and column 7 lie outside the data, so these are the sheet's default sizes. The row's 15
  // points are 20 pixels.
  expect([layout.rowH(7), layout.colW(7)]).toEqual([20, 69])
  const calc = new Calc(book)
  // Going through JSON proves that the writer needs plain data alone, with no live objects of the
  // book. The snapshot takes the calculator, which is therefore closed only afterwards.
  const written = writeXlsx(JSON.parse(JSON.stringify(snapshotOf(book, calc))))
  calc.close()
  expect(openArchive(written.bytes).text('xl/worksheets/sheet1.xml')).toContain('defaultRowHeight="15"')
  expect((await readXlsx(written.bytes)).book.sheets[0]).toMatchObject({ rowH: 20, colW: 69 })
})

// Tabs count from 0. In the last case the file names a hidden sheet as the one in front, so the
// first sheet that can be seen is shown instead.
test.each([
  ['1', '', 'Other'],
  ['0', '', 'ورقة'],
  ['1', ' state="hidden"', 'ورقة'],
])('a workbook shows the sheet first that stood in front: tab %s%s', async (active, state, name) => {
  // The whole part is replaced because fileOf can neither put a view before the sheets nor give
  // one of them a state.
  const file = fileOf({
    sheet: '',
    more: {
      'xl/workbook.xml': `<workbook><bookViews><workbookView activeTab="${active}"/></bookViews><sheets><sheet name="ورقة" r:id="s1"/><sheet name="Other" r:id="s2"${state}/></sheets></workbook>`,
    },
  })
  const book = new Workbook(new Y.Doc())
  loadBookData(book, (await readXlsx(file)).book, 'seed')
  expect(sheetInFront(book).name).toBe(name)
})

test('rules name the cells of a table, which other programs allow there alone', async () => {
  const { book, sheet } = bookOf([
    ['Item', 'Qty'],
    ['a', 1],
    ['b', 2],
  ])
  const range = parseRange('A2:A3')!
  createTable(book, sheet, parseRange('A1:B3')!, true)
  // The three lists are a column of the table, the same cells as a plain range, and a range whose
  // references count from each cell.
  book.setSheet(sheet.id, {
    cond: [{ id: 'a', kind: 'formula', range, a: '=$B2>SUM(Table1[Qty])/2', style: { b: true } }],
    validations: [
      { range, type: 'list', a: '=Table1[Item]' },
      { range, type: 'list', a: '=A2:A3' },
      { range, type: 'list', a: '=A2:B2', counts: true },
    ],
  })
  const calc = new Calc(book)
  const written = writeXlsx(JSON.parse(JSON.stringify(snapshotOf(book, calc))))
  calc.close()
  const { cond, validations } = (await readXlsx(written.bytes)).book.sheets[0]
  // Table1[Qty] becomes the cells it covers, $B$2:$B$3. $B2 keeps its relative row, as the
  // condition has to move from row to row.
  expect(cond?.[0].a).toBe('=$B2>SUM($B$2:$B$3)/2')
  // The first two come back alike with fixed references. In the third the references stay
  // relative, and from that the reader knows again that it counts.
  expect(validations?.map(({ a, counts }) => [a, counts])).toEqual([
    ['=$A$2:$A$3', undefined],
    ['=$A$2:$A$3', undefined],
    ['=A2:B2', true],
  ])
})

test('a rule that compares cells of several areas is one, here and in the file', async () => {
  const rules = '<cfRule type="duplicateValues" dxfId="0" priority="1"/>'
  const file = fileOf({
    sheet: `${data('<row r="1"><c r="A1"><v>1</v></c></row>')}<conditionalFormatting sqref="A1:A9 C1:C9">${rules}</conditionalFormatting>`,
    styles: '<dxfs><dxf><font><b/></font></dxf></dxfs>',
  })
  const { book: read } = await readXlsx(file)
  const book = new Workbook(new Y.Doc())
  loadBookData(book, read, 'seed')
  const [first, second] = book.sheets()[0].field('cond')!
  // The two areas are read as two rules with the same set. That tie is what lets a value in column
  // A be a duplicate of one in column C.
  expect([first.set, second.range.left]).toEqual([second.set, 2])
  const calc = new Calc(book)
  const written = writeXlsx(JSON.parse(JSON.stringify(snapshotOf(book, calc))))
  calc.close()
  const xml = openArchive(written.bytes).text('xl/worksheets/sheet1.xml')!
  // The pattern is greedy, so a second element on the same line would be part of the match and
  // fail the test. Written as two elements, each area would look for duplicates by itself.
  expect(xml.match(/<conditionalFormatting .*<\/conditionalFormatting>/)?.[0]).toBe(
    `<conditionalFormatting sqref="A1:A9 C1:C9">${rules}</conditionalFormatting>`,
  )
})
