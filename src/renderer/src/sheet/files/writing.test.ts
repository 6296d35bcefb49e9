// Written files, read again: formulas, names, tables, filters, and what each format cannot hold.

import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { type Carried, openArchive, writeArchive } from '../../office'
import { Calc } from '../calc'
import { ICON_SETS } from '../conditional'
import { parseRange } from '../model/address'
import { bookToData, loadBookData } from '../model/bookData'
import type {
  BookData,
  BookSheetData,
  CellStyle,
  CondRule,
  FilterRule,
  SheetPageSetup,
} from '../model/records'
import { finish } from '../model/slices'
import { Workbook } from '../model/workbook'
import {
  LOSSES,
  readOds,
  readXlsx,
  readXmlSpreadsheet,
  snapshotOf,
  utf8,
  writeCsv,
  writeOds,
  writePrn,
  writeXlsx,
  writeXmlSpreadsheet,
} from '.'
import { fromOdsFormula, toOdsFormula } from './ods/formulas'
import { WARNINGS } from './xlsx/warnings'

const range = (text: string) => parseRange(text)!
const text = (bytes: Uint8Array) => new TextDecoder().decode(bytes)

/**
 * Loads the data into a fresh Yjs document, so that tests share no state, and sets up the
 * calculation that the writers take values from.
 */
function opened(data: BookData) {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  return { book, calc: new Calc(book) }
}

/** As the worker gets it. */
function snapshot(data: BookData) {
  const { book, calc } = opened(data)
  // The trip through JSON leaves plain data alone: undefined members vanish, and a Map or a Set
  // would arrive empty.
  return JSON.parse(JSON.stringify(snapshotOf(book, calc)))
}

/**
 * Writes the data and reads the bytes again. Besides the first sheet and the losses it gives
 * access to the written XML, since a wrong file could still be read back well by its own reader.
 */
async function throughXlsx(data: BookData) {
  const { bytes, lost } = writeXlsx(snapshot(data))
  const { book } = await readXlsx(bytes)
  return {
    book,
    sheet: book.sheets[0],
    lost,
    // Takes the path below xl without its ending, such as worksheets/sheet1, and opens the written
    // bytes, not the data read from them.
    part: (name: string) => openArchive(bytes).text(`xl/${name}.xml`)!,
  }
}

const NO_PASSWORD = { hash: '', salt: '' }
/**
 * Three columns wide, while listWith has titles in A1 and B1 alone: the third title has to be made
 * up when the table is written. Tests that do not want this narrow the range to A1:B3.
 */
const TABLE = {
  name: 'Prices',
  range: range('A1:C3'),
  style: 'green',
  header: true,
  totals: false,
  banded: true,
}
/**
 * The formula under test stands in C2, beside the numbers 3 and 4 in A2:A3, so that SUM(A2:A3) is
 * 7. Whatever is given in more replaces a field of the same name.
 */
const listWith = (f: string, more: BookSheetData = {}): BookSheetData => ({
  name: 'List',
  cells: { '0,0': { v: 'Price' }, '0,1': { v: 2026 }, '1,0': { v: 3 }, '2,0': { v: 4 }, '1,2': { f } },
  ...more,
})

describe('XLSX', () => {
  // Each formula comes with a piece of the XML expected for it. The cm attribute marks a dynamic
  // array; an array formula without it is one of the old kind, which fills a fixed block. Where @
  // stands before the whole formula it is written as an ordinary one, and inside a function it
  // becomes _xlfn.SINGLE.
  test.each([
    ['=SUM(A2:A3)', '<f>SUM(A2:A3)</f><v>7</v>'],
    ['=SEQUENCE(3)', 'cm="1"><f t="array" ref="C2:C4">_xlfn.SEQUENCE(3)</f>'],
    ['=SUM(A2:A3*A2:A3)', 'cm="1"><f t="array" ref="C2">'],
    ['=IF(SEQUENCE(2),A2)', '<c r="C2"><f t="array" ref="C2:C3">A2</f>'],
    ['=@A2:A3*2', '<f>A2:A3*2</f><v>6</v>'],
    ['=@(A2:A3 A1:A9)', '<f>A2:A3 A1:A9</f>'],
    ['=SUM(@A2:A3)', '<f>SUM(_xlfn.SINGLE(A2:A3))</f>'],
    ['=SUM(FILTER(A2:A3,A2:A3>3))', 'cm="1"><f t="array" ref="C2">SUM(_xlfn._xlws.FILTER('],
    ['=1/0', 't="e"><f>1/0</f><v>#DIV/0!</v>'],
  ])('%s comes back as it went', async (f, xml) => {
    const { sheet, part, lost } = await throughXlsx({ sheets: [listWith(f)] })
    expect(part('worksheets/sheet1')).toContain(xml)
    // C3 has to stay undefined: SEQUENCE(3) fills C2:C4, and the spilled values must not come back
    // as cells of their own, where they would block the spill.
    expect([sheet.cells!['1,2'].f, sheet.cells!['2,2'], lost]).toEqual([f, undefined, []])
  })

  test('an old array formula kept within its block, which it fills by itself, is written as it was', async () => {
    // ROUND gives 5 and 6 for the prices 3 and 4, which fill C2:C3 without help. TAKE and
    // IF(SEQUENCE(2)) merely hold the result to that block, so the file gets the inner formula
    // with the block as its ref.
    const { sheet, part } = await throughXlsx({
      sheets: [listWith('=TAKE(IF(SEQUENCE(2),ROUND(A2:A3*1.5,0)),2,1)')],
    })
    expect(part('worksheets/sheet1')).toContain('<c r="C2"><f t="array" ref="C2:C3">ROUND(A2:A3*1.5,0)</f>')
    expect(sheet.cells!['1,2'].f).toBe('=ROUND(A2:A3*1.5,0)')
  })

  // An unfinished formula, one with a field access, a TABLE without its data table, and one that
  // names a table which is itself left out.
  test.each(['=SUM(', '=A2.Price', '=TABLE(,A2)', '=SUM(Second[Price])'])(
    '%s is written as its value',
    async f => {
      // Second lies within the range of Prices. The losses expected below name the tables too, and
      // a formula that calls Second has nothing left to refer to.
      const tables = {
        a: { ...TABLE, range: range('A1:B3') },
        b: { ...TABLE, name: 'Second', range: range('A1:A3') },
      }
      const { part, lost } = await throughXlsx({ sheets: [listWith(f, { tables })] })
      // No formula may be in the sheet at all, for C2 holds the only one.
      expect(part('worksheets/sheet1')).not.toContain('<f')
      expect(lost).toEqual([LOSSES.tables, 'الصيغ في List!C2 (حُفظت قيمها)'])
    },
  )

  test('days of the week are whole words in Arabic, which other programs shorten to letters', async () => {
    // 46419 is 1 February 2027. Both cells have the same day, so that the language in the code is
    // the only difference.
    const day = (fmt: string) => ({ v: 46419, s: { fmt } })
    const cells = { '0,0': day('[$-C01]ddd d'), '0,1': day('[$-409]ddd d') }
    const { part } = await throughXlsx({ sheets: [{ cells }] })
    // Collects the codes in the order of the styles part; the Arabic one gains a letter and the
    // English one stays as it was.
    const codes = [...part('styles').matchAll(/formatCode="([^"]+)"/g)].map(([, code]) => code)
    expect(codes).toEqual(['[$-C01]dddd d', '[$-409]ddd d'])
  })

  test('days that are the titles of a table stay days, and read as such in other programs', async () => {
    // The titles of a table must be text in the file, but B1 is a date that shows as 1 and C1 is a
    // plain number.
    const titles = { '0,0': { v: 'Nurse' }, '0,1': { v: 46419, s: { fmt: 'd' } }, '0,2': { v: 2027 } }
    const cells = { ...titles, '1,0': { v: 'Amal' }, '1,1': { v: 'N' }, '1,2': { v: 'E' } }
    const tables = { a: { ...TABLE, range: range('A1:C2') } }
    const { sheet, part } = await throughXlsx({ sheets: [{ cells, tables }] })
    // The day is written as text, and the fourth section of the code, the one for texts, shows the
    // fixed 1 in its place. The three sections before it let the reader tell the day from an
    // ordinary text.
    expect(part('styles')).toContain('formatCode="d;;;&quot;1&quot;"')
    // B1 is a number with the format d again. C1 has no such code to tell what it was, and stays
    // the text 2027.
    expect(['0,1', '0,2'].map(k => sheet.cells![k])).toEqual([titles['0,1'], { v: '2027' }])
    // LibreOffice writes a single character so.
    const resaved = { v: '46419', s: { fmt: 'd;;;\\1' } }
    // The backslash form must be understood like the quoted one, and give back the same number.
    const { sheet: back } = await throughXlsx({ sheets: [{ cells: { ...cells, '0,1': resaved }, tables }] })
    expect(back.cells!['0,1']).toEqual(titles['0,1'])
    // Renamed in another program.
    const renamed = { v: 'Notes', s: { fmt: 'd;;;"1"' } }
    // Notes is no number, so it stays a text. The added sections still have to go, or the cell
    // would show 1 in place of its new title.
    const { sheet: later } = await throughXlsx({ sheets: [{ cells: { ...cells, '0,1': renamed }, tables }] })
    expect(later.cells!['0,1']).toEqual({ v: 'Notes', s: { fmt: 'd' } })
  })

  test('a whole table is written as other programs name it, and what a formula calls like it as its own', async () => {
    const tables = { a: { ...TABLE, range: range('A1:B3') } }
    // LET has a name that differs from the table in case alone, and the text "Prices[]" looks like
    // a reference. Neither may be taken for the table when the brackets are added.
    const f = '=LET(all,INDEX(Prices,2,1)&"Prices[]",prices,2,prices*SUM(Prices[Price]))&ROWS(Prices)'
    const props = { names: { Goods: { ref: '=Prices' } } }
    const { book, sheet, part } = await throughXlsx({ props, sheets: [listWith(f, { tables })] })
    // The table gets its empty brackets, the name of LET gets the prefix _xlpm., and the quoted
    // text is left alone.
    expect(part('worksheets/sheet1')).toContain(
      'INDEX(Prices[],2,1)&amp;&quot;Prices[]&quot;,_xlpm.prices,2,_xlpm.prices*SUM(Prices[Price]))&amp;ROWS(Prices[])</f>',
    )
    // A defined name that stands for the whole table needs the brackets as well.
    expect(part('workbook')).toContain('>Prices[]</definedName>')
    // Reading takes both the brackets and the prefix away again, so nothing of the file's spelling
    // remains.
    expect([sheet.cells!['1,2'].f, book.props?.names]).toEqual([f, props.names])
  })

  test('a table has unique titles, its filter, and formulas that spell it out', async () => {
    // The filter keeps the price 3. A3 holds 4, so the third row is the one that must be hidden.
    const filter = { range: TABLE.range, criteria: { 0: ['3'] } }
    // The title is spelt in small letters on purpose: the file gets it as the table has it.
    const { sheet, part } = await throughXlsx({
      sheets: [listWith('=[@price]*2', { tables: { a: TABLE }, filter })],
    })
    expect(Object.values(sheet.tables!)).toEqual([TABLE])
    // The number 2026 turns into text, and the empty title in C1 is named after its place.
    expect(['0,0', '0,1', '0,2'].map(k => sheet.cells![k].v)).toEqual(['Price', '2026', 'Column3'])
    expect(sheet.cells!['1,2']).toEqual({ f: '=Prices[[#This Row],[Price]]*2', v: 6 })
    expect(part('styles')).toContain('<tableStyle name="Gridmont green"')
    expect(sheet.filter).toEqual(filter)
    expect(part('worksheets/sheet1')).toContain('<row r="3" hidden="1"')
    // The filter has the range of the table and belongs to it; the sheet must not have a second
    // one.
    expect(part('worksheets/sheet1')).not.toContain('autoFilter')
  })

  test('a form comes back with its lists, its protection and the cells that may be filled in', async () => {
    const cells = range('B2:B9')
    // Between them the rules have a written list, a list on another sheet, a date with one limit,
    // a number between a constant and a cell, and a formula of their own. One of them has its
    // error message switched off, which must survive too.
    const form = {
      validations: [
        { range: cells, type: 'list', a: 'نعم,لا', op: 'between', blank: true, dropdown: true },
        {
          range: range('C2'),
          type: 'list',
          a: '=Lists!$A$1:$A$3',
          op: 'between',
          blank: false,
          dropdown: false,
        },
        {
          ...{ range: range('D2:D3'), type: 'date', op: 'ge', a: '2026-03-01', blank: true, dropdown: true },
          input: { title: 'Day', text: 'When?' },
          error: { style: 'warning', text: 'Too early' },
        },
        { range: range('E2'), type: 'whole', op: 'between', a: '1', b: '=C2', blank: true, dropdown: true },
        {
          ...{ range: range('F2'), type: 'custom', op: 'between', a: '=F2>E2', blank: true, dropdown: true },
          error: { style: 'info', off: true },
        },
      ],
      protect: { hash: 'aGFzaA==', salt: 'c2FsdA==', allow: ['formatCells', 'sort', 'objects'] },
      editRanges: [{ title: 'Notes', range: range('G1:G9'), hash: '83AF', salt: '' }],
      cells: { '1,1': { s: { unlocked: true } }, '1,2': { f: '=1+1', s: { hiddenF: true } } },
      rows: { 3: { lvl: 1 }, 4: { lvl: 2, hidden: true } },
      cols: { 5: { w: 72, lvl: 1 } },
    } as BookSheetData
    // The sheet Lists has to exist, as the second rule refers to it.
    const data = {
      sheets: [{ name: 'Form', ...form }, { name: 'Lists' }],
      props: { protectBook: NO_PASSWORD },
    }
    const { book, lost } = await throughXlsx(data)
    expect(lost).toEqual([])
    // Compared loosely, because reading may add fields that the form did not have. B2 has no
    // value, only an unlocked style, and must come back all the same.
    expect(book.sheets[0]).toMatchObject(form)
    expect(book.props?.protectBook).toEqual(NO_PASSWORD)
  })

  test('a table from a file keeps its style there until it is given another one here', async () => {
    const styled = async (style: string) => {
      // fileStyle is the name that the table had in its file, and style is what this program shows
      // for it.
      const table = { ...TABLE, style, fileStyle: 'TableStyleMedium2' }
      const { part } = await throughXlsx({ sheets: [listWith('=1', { tables: { a: table } })] })
      return /<tableStyleInfo name="([^"]*)"/.exec(part('tables/table1'))?.[1]
    }
    // With blue the name from the file is kept, so blue is what stands for it here. Gold is a
    // different choice, and the file's name gives way to it.
    expect([await styled('blue'), await styled('gold')]).toEqual(['TableStyleMedium2', 'Gridmont gold'])
  })

  test('a data table goes on working, and what cannot is named with its place', async () => {
    // B3 is the formula of the data table and A4:A5 hold the values to try in A1. In B4 the 3
    // takes the place of A1, so the result is 3 * 10 = 30.
    const cells: BookSheetData['cells'] = {
      '0,0': { v: 2 },
      '2,1': { f: '=A1*10' },
      '3,0': { v: 3 },
      '4,0': { v: 4 },
      '3,1': { f: '=TABLE(,A1)' },
      '4,1': { f: '=TABLE(,A1)' },
    }
    const dataTables = [{ range: range('A3:B5'), colInput: 'A1' }]
    const { sheet, lost, part } = await throughXlsx({ sheets: [{ name: 'Loan', cells, dataTables }] })
    // The first cell describes the whole block B4:B5, not each cell its own part.
    expect(part('worksheets/sheet1')).toContain(
      '<f t="dataTable" ref="B4:B5" dt2D="0" dtr="0" r1="A1"/><v>30</v>',
    )
    // B5 had no formula element of its own, so its formula has to be made again from the block.
    expect([sheet.dataTables, sheet.cells!['4,1'].f, lost]).toEqual([dataTables, '=TABLE(,A1)', []])
    // The same formula without an entry in dataTables has no block to belong to: its value is
    // written and its place is named.
    const broken = await throughXlsx({ sheets: [{ name: 'Loan', cells: { '3,1': { f: '=TABLE(,A1)' } } }] })
    expect(broken.lost).toEqual(['الصيغ في Loan!B4 (حُفظت قيمها)'])
  })

  test('macros go into a macro workbook as they came, with the names that they know, and are named elsewhere', async () => {
    // Any bytes will do, as the macros are carried along and not understood. A fixed pattern
    // longer than a few bytes would show a cut or a changed encoding.
    const code = Uint8Array.from({ length: 5000 }, (_, i) => (i * i) % 251)
    const part = 'xl/vbaProject.bin'
    const carried: Carried = {
      parts: writeArchive([{ name: part, content: code }]),
      anchors: { macros: part, codeName: 'ThisWorkbook' },
    }
    const data = { sheets: [{ name: 'A', codeName: 'ورقة1' }, { name: 'B' }] }
    const { book } = opened(data)
    // Puts a copy of the first sheet before it. A code name ties a sheet to its own module, so the
    // copy must not take it along.
    book.addSheet('Copy', 0, book.sheets()[0])
    const codeNames = bookToData(book).sheets.map(sheet => sheet.codeName)
    // In order: the copy, the original with its code name, and B, which had none.
    expect(codeNames).toEqual([undefined, 'ورقة1', undefined])

    let file = writeXlsx(snapshot(data), 'xlsm', carried)
    // Each round writes what the round before has read, so a loss that builds up slowly would
    // show. The losses checked are those of the previous write.
    for (let round = 0; round < 3; round++) {
      const read = await readXlsx(file.bytes)
      expect([read.warnings, file.lost, read.book.sheets[0].codeName]).toEqual([[], [], 'ورقة1'])
      expect(read.carried!.anchors).toEqual({ macros: part, codeName: 'ThisWorkbook' })
      expect(openArchive(read.carried!.parts).bytes(part)).toEqual(code)
      file = writeXlsx(snapshot(read.book), 'xlsm', read.carried)
    }
    // The plain format has no place for macros, and they are named as lost.
    expect(writeXlsx(snapshot(data), 'xlsx', carried).lost).toEqual(['وحدات الماكرو'])
  })

  test('a validation rule that refuses nothing is left out, and not written with other limits', async () => {
    // The limit B1 lacks the equals sign that would make it a reference, and is no number either.
    const validations = [{ range: range('A1'), type: 'whole' as const, op: 'le' as const, a: 'B1' }]
    expect((await throughXlsx({ sheets: [{ validations }] })).lost).toEqual([LOSSES.validations])
  })

  test('rules with one range on several sheets are left out and named: other programs may call the file damaged', async () => {
    // Makes a rule whose RANK looks through the given cells, so that the three rules below differ
    // in that range alone.
    const rank = (cells: string) => `=RANK(A1,${cells})=1`
    // A single union with parts on two sheets, unlike the second validation below, which passes
    // such ranges as separate arguments.
    const parted = rank('(List:List!A$2:A$3,Other:Other!A$1:A$2)')
    const cond = [parted, rank('(A$1,A$3)'), rank('A$1:A$3')].map(
      (a, i): CondRule => ({ id: `r${i}`, range: range('A1:A3'), kind: 'formula', a, style: { b: true } }),
    )
    // The formula may also hide in the limit of a data bar, not just in the rule itself.
    const limits = [{ type: 'min' as const }, { type: 'formula' as const, value: parted }]
    cond.push({ id: 'bars', range: range('A1:A3'), kind: 'bars', limits })
    const validations = [parted, '=SUM(List:List!A2,Other:Other!A1)>0'].map(a => ({
      ...{ range: range('A1'), type: 'custom' as const, a },
    }))
    const data = { sheets: [listWith('=1', { cond, validations }), { name: 'Other' }] }
    const { sheet, lost } = await throughXlsx(data)
    // The two rules in the middle stay, whose ranges are on one sheet. The first rule and the bars
    // are gone.
    expect(sheet.cond?.map(({ a }) => a)).toEqual(cond.slice(1, 3).map(({ a }) => a))
    // Separate arguments on two sheets are fine; the single parted range is not.
    expect(sheet.validations?.map(({ a }) => a)).toEqual([validations[1].a])
    expect(lost).toEqual([LOSSES.validations, WARNINGS.someRules])
  })

  test('a list that is too long for a rule is named', async () => {
    // Joined with commas the items make 709 characters, and Excel takes 255 for a list written
    // into the rule.
    const a = Array.from({ length: 90 }, (_, i) => `item ${i}`).join()
    const validations = [{ range: range('A1'), type: 'list' as const, a }]
    expect((await throughXlsx({ sheets: [{ validations }] })).lost).toEqual([LOSSES.validations])
  })

  test.each<FilterRule>([
    { kind: 'custom', a: { op: 'notBegins', v: 'ق' }, b: { op: 'ge', v: '4' }, join: 'or' },
    { kind: 'top', n: 1, bottom: true },
    { kind: 'average', below: true },
    { kind: 'color', color: '#ff0000', font: true },
    { kind: 'color', color: null },
  ])('keeps the filter %j', async rule => {
    // There is no table here, so the filter is the sheet's own. The rule applies to column 0 of
    // its range.
    const filter = { range: range('A1:A3'), criteria: {}, rules: { 0: rule } }
    expect((await throughXlsx({ sheets: [listWith('=1', { filter })] })).sheet.filter).toEqual(filter)
  })

  test('newer icons stand in their own list, and keep their place among the rules', async () => {
    // One rule for each set, all on the same cells, with the name of the set as its id.
    const cond = ICON_SETS.map(({ id }) => ({ id, range: range('A2:A3'), kind: 'icons' as const, icons: id }))
    const { sheet, part } = await throughXlsx({ sheets: [listWith('=1', { cond })] })
    // The newer sets are written apart from the others, so the comparison covers the order as well
    // as the sets.
    expect(sheet.cond!.map(({ icons }) => icons)).toEqual(cond.map(({ icons }) => icons))
    expect(part('worksheets/sheet1')).toContain('<x14:iconSet iconSet="3Stars"')
  })

  test('cleaned sheet names are unique, and cells, names and rules follow them', async () => {
    // Uses the old name in a rule, as the cell and the defined name below do, so that all three
    // have to follow the new one.
    const cond = [{ id: 'a', range: range('A1'), kind: 'formula', a: "='a/b'!A1>0" } as const]
    const { book, sheet } = await throughXlsx({
      sheets: [{ name: 'a/b', cells: { '0,1': { f: "='a/b'!A1+'a b'!A1" } }, cond }, { name: 'a b' }],
      props: { names: { 'Rate@x': { ref: "='a/b'!$A$1", scope: '#1' } } },
    })
    // Without its slash the first name would be a b, which the second sheet has already. The sheet
    // whose name was good keeps it, though it comes later.
    expect(book.sheets.map(({ name }) => name)).toEqual(['a b (2)', 'a b'])
    expect([sheet.cells!['0,1'].f, sheet.cond![0].a]).toEqual(["='a b (2)'!A1+'a b'!A1", "='a b (2)'!A1>0"])
    // Compares the values alone: the spelling that Rate@x gets is left open here, its reference
    // and its scope are not.
    expect(Object.values(book.props!.names!)).toEqual([{ ref: "='a b (2)'!$A$1", scope: '#1' }])
  })

  test('keeps looks, odd texts, links, notes, page settings and properties', async () => {
    const s: CellStyle = {
      ...{
        fmt: '0.0 "د"',
        font: 'Amiri',
        size: 12,
        b: true,
        u: true,
        ul: 'double',
        script: 'sub',
        color: '#112233',
      },
      ...{
        pat: { type: 'darkUp', color: '#ff0000' },
        fill: '#00ff00',
        va: 'middle',
        rot: -30,
        dir: 'rtl',
        indent: 2,
      },
      ...{ bl: { style: 'thick', color: '#0000ff' }, bu: { style: 'thin' } },
    }
    // The text in A2 has edge blanks, a line end, a piece that looks like the file's own escape
    // for a character, a control character that XML does not allow, and a bracket. Each has to
    // come back unchanged.
    const cells = {
      '0,0': { v: 5, s, link: 'https://example.com/?a=1&b', note: 'n' },
      '1,0': { v: ' a\r\n_x0041_\u0001<' },
      '2,0': { v: 'other', link: '../other.xlsx#Two!A1' },
      '3,0': { v: true, s: { check: true } },
    }
    // Rows and columns are counted from 0 here, also in the titles and the breaks.
    const page: SheetPageSetup = {
      ...{ orientation: 'landscape', size: 'A3', fitW: 1, margins: 'wide', firstPage: 5, errors: 'na' },
      ...{ area: range('A1:C9'), titleRows: [0, 1], titleCols: [0, 0], rowBreaks: [4], colBreaks: [2] },
      hf: { footer: { c: 'R&D &[Page]' }, evenFooter: { l: 'even' }, diffOddEven: true },
    }
    // On the same cell as the note, to make the two meet.
    const comments = { '0,0': { id: 'a', resolved: false, items: [{ author: 'ليلى', text: 'why', at: 0 }] } }
    const props = {
      docProps: { author: 'ليلى', company: 'A&B', lastPrinted: 5000 },
      sensitivity: { label: 'secret' },
    }
    const fields = {
      name: 'A',
      rtl: true,
      freezeRows: 2,
      color: '#aa0000',
      page,
      cols: { 1: { w: 64 } },
      rows: { 7: { h: 20 } },
    }
    const { book, sheet } = await throughXlsx({ sheets: [{ ...fields, cells, comments }], props })
    // An exact comparison, so what reading adds is spelt out: the place in the file and the empty
    // merges. The comment comes back as a line of the note, after its author's name.
    expect(sheet).toEqual({
      ...fields,
      fromFile: { sheet: 0 },
      merges: {},
      cells: { ...cells, '0,0': { ...cells['0,0'], note: 'n\nليلى: why' } },
    })
    expect(book.props).toEqual(props)
  })
})

describe('OpenDocument', () => {
  // Each pair is tried both ways. Arguments are parted by semicolons and array rows by a bar, a
  // union is ~ and an intersection is !. FDIST means a different function in each format, hence
  // LEGACY for the old one. A name such as 'a:b' is a span of sheets, and is taken apart into its
  // two ends.
  test.each([
    ["=SUM('My Sheet'!A1:B2)", "of:=SUM([$'My Sheet'.A1:.B2])"],
    ['=IF(TRUE,"a;b,[.A1]",LOG10($A$1))', 'of:=IF(TRUE();"a;b,[.A1]";LOG10([.$A$1]))'],
    ['=SUM(A:A,2:3,{1,2;3,4})', 'of:=SUM([.A:.A];[.2:.3];{1;2|3;4})'],
    ['=SUM((A1,B2),A1:B2 B2:C3)+#DIV/0!', 'of:=SUM(([.A1]~[.B2]);[.A1:.B2]![.B2:.C3])+#DIV/0!'],
    ['=CONCAT(FDIST(1,2,3),F.DIST(1,2,3,0))', 'of:=COM.MICROSOFT.CONCAT(LEGACY.FDIST(1;2;3);FDIST(1;2;3;0))'],
    ["=SUM('a:b'!A1)", "of:=SUM([$'a'.A1:$'b'.A1])"],
    ["=SUM('a:a'!A2,'b:c'!A1)", "of:=SUM([$'a'.A2:$'a'.A2];[$'b'.A1:$'c'.A1])"],
  ])('%s', (own, other) => {
    expect([toOdsFormula(own), fromOdsFormula(other)]).toEqual([other, own])
  })

  test('a range that names its sheet at both ends is one of that sheet', () => {
    // The end repeats the sheet of the start, and this must not turn into a span of sheets like
    // a:a.
    expect(fromOdsFormula('of:=VLOOKUP([.A2];[$a.A1:$a.B9];2)')).toBe('=VLOOKUP(A2,a!A1:B9,2)')
  })

  test('functions that the writing program does not know bear their names alone', () => {
    // The prefix goes from the name of the function, which is also put in capitals, but not from
    // the quoted text.
    expect(fromOdsFormula('of:=_xlfn.xlookup([.A2];[.B:.B];[.C:.C];"_xlfn.")')).toBe(
      '=XLOOKUP(A2,B:B,C:C,"_xlfn.")',
    )
  })

  // The second value is the link in the file, and the third is what reading gives if that is not
  // the link itself. Relative links get one more step up, because they are counted from inside the
  // package.
  test.each([
    ['scans/Amal%202.pdf', '../scans/Amal%202.pdf'],
    ['..\\Our files\\b.xlsx', '../../Our%20files/b.xlsx', '../Our%20files/b.xlsx'],
    ['C:\\Lists\\b.xlsx', 'file:///C:/Lists/b.xlsx', 'file:///C:/Lists/b.xlsx'],
    ['\\\\office\\b.xlsx', 'file://office/b.xlsx', 'file://office/b.xlsx'],
    ['tel:+962', 'tel:+962'],
  ])('the link %s is %s there', (link, there, again = link) => {
    const { bytes } = writeOds(snapshot({ sheets: [{ cells: { '0,0': { v: 'a', link } } }] }))
    expect(openArchive(bytes).text('content.xml')).toContain(`xlink:href="${there}"`)
    expect(readOds(bytes).book.sheets[0].cells!['0,0'].link).toBe(again)
  })

  test('keeps times, blanks, merges and spills, and writes a formula with a name as its value', () => {
    // Blanks in a row, a line end and a tab need elements of their own in this format. 46245.4375
    // is a day with the time 10:30, and 0.75 is 18:00 without a day. The formula in F3 spills into
    // G3.
    const cells = {
      '0,0': { v: ' a  b\n\tc ', s: { b: true, wrap: true } },
      '2,0': { v: 46245.4375, s: { fmt: 'yyyy-mm-dd hh:mm' } },
      '2,1': { v: 0.75, s: { fmt: 'h:mm' } },
      '2,5': { f: '=A3:B3*2' },
    }
    const merges = { '0,0': { bottom: 1, right: 2 } }
    const { bytes, lost } = writeOds(
      snapshot({
        sheets: [{ name: 'A', cells: { ...cells, '9,0': { f: '=Rate' } }, merges }],
        props: { names: { Rate: { ref: '=7' } } },
      }),
    )
    expect(readOds(bytes).book.sheets).toMatchObject([{ merges }])
    // An exact comparison: G3 must not appear as a cell, and A10 has the value 7 in place of its
    // formula.
    expect(readOds(bytes).book.sheets[0].cells).toEqual({ ...cells, '9,0': { v: 7 } })
    expect(lost).toEqual(['الصيغ في A!A10 (حُفظت قيمها)'])
  })

  // The smallest file that the reader takes: one part, with a prefix on the table and none on its
  // rows, so the reader has to go by the bare names.
  const ods = (rows: string) =>
    writeArchive([{ name: 'content.xml', content: `<c><table:table>${rows}</table:table></c>` }])
  // A few bytes stand for rows times cols cells, which the tests below use for both honest and
  // absurd sizes.
  const repeated = (rows: number, cols: number, value: string) =>
    `<table-row number-rows-repeated="${rows}"><table-cell number-columns-repeated="${cols}" ${value}/></table-row>`
  const ONE = 'value-type="float" value="1"'

  test('repeats values as often as the file says, and empty cells not at all', () => {
    // 5000 rows of 2 cells make the 10,000 expected. The million empty rows after them must cost
    // nothing.
    const { cells } = readOds(ods(repeated(5000, 2, ONE) + repeated(1e6, 16_384, ''))).book.sheets[0]
    expect(Object.keys(cells!)).toHaveLength(10_000)
  })

  test('tells thousands of sheets of one name apart', () => {
    // The last name is one that the numbering of the others would reach by itself, apart from its
    // case.
    const content = `<c>${'<table name="A"/>'.repeat(5000)}<table name="a (2)"/></c>`
    const { sheets } = readOds(writeArchive([{ name: 'content.xml', content }])).book
    // Compared in small letters, as names that differ in case alone count as the same sheet name.
    expect(new Set(sheets.map(({ name }) => name!.toLowerCase())).size).toBe(5001)
  })

  // The first asks for a billion cells, the second for 100,000 times 30,000 blanks. Both come from
  // a tiny file, so the size has to be judged before the values are built.
  test.each([
    ['a billion cells', ods(repeated(1e6, 1000, ONE)), 'too_large'],
    [
      'billions of blanks',
      ods(
        '<table-row number-rows-repeated="100000"><table-cell value-type="string"><p><s c="30000"/></p></table-cell></table-row>',
      ),
      'too_large',
    ],
    ['no content', writeArchive([{ name: 'mimetype', content: '' }]), 'no content'],
    ['damaged XML', ods('<table-row>'), 'unexpected close tag'],
  ])('refuses %s', (_name, bytes, message) => {
    expect(() => readOds(bytes)).toThrow(message)
  })
})

test('XML 2003 keeps values and simple styles, and the places after spans in an older Arabic file', () => {
  const cells = {
    '0,0': { v: 'a\n<b>', s: { b: true, fill: '#ff0000' } },
    '3,2': { v: 0.1, s: { fmt: '0%' } },
    '3,3': { v: true },
  }
  expect(
    readXmlSpreadsheet(writeXmlSpreadsheet(snapshot({ sheets: [{ cells }] })).bytes).sheets[0].cells,
  ).toEqual(cells)
  // Row Span covers two more rows, so the next row is the fourth. MergeAcross covers one more
  // column, so the cell after it is the third: together this gives 3,2.
  const [before, after] = [
    '<?xml version="1.0" encoding="windows-1256"?><Workbook><Worksheet><Table><Row ss:Span="2"/>' +
      '<Row><Cell ss:MergeAcross="1"/><Cell><Data ss:Type="String">',
    '</Data><Comment><Data>note</Data></Comment></Cell></Row></Table></Worksheet></Workbook>',
  ].map(utf8)
  // utf8 cannot write this encoding, so the two Arabic letters are put in as bytes. The rest is
  // plain ASCII, which is the same in both.
  const bytes = Uint8Array.of(...before, 0xe1, 0xc7, ...after)
  expect(readXmlSpreadsheet(bytes).sheets[0].cells).toEqual({ '3,2': { v: 'لا', note: 'note' } })
})

/** What any of the larger formats should bring home: dates, money, shares, formulas, a merged title, sizes, views. */
const SHOP: BookSheetData[] = [
  {
    name: 'Sales 2026',
    cells: {
      '0,0': { v: 'Sales', s: { b: true, ha: 'center' } },
      '1,0': { v: 46023, s: { fmt: 'dd/mm/yyyy' } },
      '1,1': { v: 1234.5, s: { fmt: '#,##0.00 "د.أ"' }, note: 'In cash' },
      '1,2': { v: 0.16, s: { fmt: '0%' } },
      '1,3': { v: '007', s: { unlocked: true } },
      '2,0': { v: 46093.5, s: { fmt: 'd/m/yyyy h:mm' } },
      '2,1': { f: '=SUM(B2,$B$1:$C$2)*2', s: { fmt: '0.00' } },
      '2,2': { v: 'site', link: 'https://example.org/' },
      '3,1': { f: '=A1:A2&""' },
    },
    merges: { '0,0': { bottom: 0, right: 2 } },
    cols: { 0: { w: 120 }, 2: { w: 72, hidden: true } },
    rows: { 1: { h: 40 }, 2: { hidden: true } },
    freezeRows: 1,
    gridlines: false,
    zoom: 0.85,
  },
  { name: 'المصروفات', rtl: true, cells: { '0,0': { f: "='Sales 2026'!B2+1" } } },
  { name: 'Lists', hidden: true, cells: { '0,0': { v: true } } },
]

// readOds wraps its result, so it is unwrapped here to let both formats run the same test.
test.each([
  ['OpenDocument', writeOds, (bytes: Uint8Array) => readOds(bytes).book],
  ['XML 2003', writeXmlSpreadsheet, readXmlSpreadsheet],
])('%s brings a shop’s workbook home', (_name, write, read) => {
  const { bytes, lost } = write(snapshot({ sheets: SHOP }))
  expect(lost).toEqual([])
  const { sheets } = read(bytes)
  expect(sheets).toMatchObject(SHOP)
  // The loose comparison above lets extra cells pass. The keys do not: the formula in B4 spills
  // into B5, which must not come back as a cell.
  expect(sheets.map(({ cells }) => Object.keys(cells!))).toEqual(SHOP.map(({ cells }) => Object.keys(cells!)))
})

test('text formats reach to the end of a spill', () => {
  // The array constant fills A2:A3, though A3 itself holds nothing.
  const { book, calc } = opened({
    sheets: [{ cells: { '0,0': { v: 'abc' }, '0,1': { v: 'x' }, '1,0': { f: '={12345;6}' } } }],
  })
  const [{ id }] = book.sheets()
  // The longest text of the column, 12345, sets its width to five, with a blank before the next
  // column. Numbers stand at the right, so the 6 has four blanks before it.
  expect(text(finish(writePrn(book, calc, id)))).toBe('abc   x\r\n12345\r\n    6\r\n')
  // The empty cells of the second column still get their comma.
  expect(text(finish(writeCsv(book, calc, id)))).toBe('abc,x\r\n12345,\r\n6,\r\n')
})

test.each([
  ['en-US', 'm/d/yyyy'],
  ['en-GB', 'd/m/yyyy'],
] as const)('the dates of formulas are written as their workbook has them: %s', async (dateOrder, fmt) => {
  // The cell has no format of its own, so the one that is read back was chosen in writing, from
  // the date order of the workbook.
  const { sheet } = await throughXlsx({
    sheets: [{ cells: { '0,0': { f: '=DATE(2026,2,1)' } } }],
    props: { dateOrder },
  })
  expect(sheet.cells!['0,0'].s?.fmt).toBe(fmt)
})

test('formats of whole columns, rows and sheets come back from XLSX', async () => {
  const TEXT = { fmt: '@' }
  const sheet = { name: 'A', cells: { '0,0': { v: 1 } }, merges: {} }
  // The first column has a width that was fitted, which auto records; the second has a format but
  // no cells.
  const cols = { 0: { w: 100, auto: true as const }, 1: { w: 72, s: TEXT } }
  const lined = { ...sheet, rows: { 4: { s: { b: true } } }, cols }
  expect((await throughXlsx({ sheets: [lined] })).sheet).toMatchObject({ rows: lined.rows, cols })
  // The whole sheet is text, and one column has a style that differs from it. Both must stay apart
  // when read again.
  const styled = { ...sheet, rows: {}, cols: { 1: { w: 100, s: { i: true } } }, style: TEXT }
  expect((await throughXlsx({ sheets: [styled] })).sheet).toMatchObject({
    cols: { 1: { w: 100, s: { i: true } } },
    style: TEXT,
  })
})

test('a column of a table with one formula in all its rows is written as such', async () => {
  // B2 and B3 each refer to the cell on their left, so they are one formula in two rows. C2 and C3
  // both name A2, which is a different step from each.
  const cells = {
    ...{ '0,0': { v: 'Net' }, '0,1': { v: 'Tax' }, '0,2': { v: 'Odd' } },
    ...{ '1,0': { v: 10 }, '1,1': { f: '=A2*0.2' }, '1,2': { f: '=A2' } },
    ...{ '2,0': { v: 20 }, '2,1': { f: '=A3*0.2' }, '2,2': { f: '=A2' } },
  }
  const { part } = await throughXlsx({ sheets: [{ name: 'A', cells, tables: { t: TABLE } }] })
  // The shared formula is written as its first row has it. The column Odd gets none.
  expect(part('tables/table1')).toContain(
    '<tableColumn id="2" name="Tax"><calculatedColumnFormula>A2*0.2</calculatedColumnFormula></tableColumn><tableColumn id="3" name="Odd"/>',
  )
})
