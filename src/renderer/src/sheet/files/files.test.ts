/*
 * Exercises the readers and writers of workbook files in memory: a workbook or a text is made,
 * turned into bytes and read back, and the cells, properties or written text are compared. Native
 * archives come first, then delimited texts, and last how dates and commas are understood. The
 * writers are generators that work in slices, so those for texts are run through `finish`, and
 * they take a `Calc` because they write what the cells show rather than what they hold. Cells are
 * looked up by "row,column" keys counted from zero.
 */
import { zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { writeArchive } from '../../office'
import { Calc } from '../calc/calc'
import { bookToData, loadBookData } from '../model/bookData'
import type { BookData, CellRecord } from '../model/records'
import { finish } from '../model/slices'
import { Workbook } from '../model/workbook'
import { bookOf, put } from '../testing/books'
import {
  readCsv,
  readDelimitedText,
  readDodoGrid,
  utf8,
  writeCsv,
  writeDodoGrid,
  writeTsv,
  writeUnicodeText,
} from '.'

/**
 * Packs any two values as an archive, bypassing the writer, so that tests can hold manifests and
 * workbooks which `writeDodoGrid` would not produce.
 */
const native = (manifest: unknown, workbook: unknown) =>
  writeArchive([
    { name: 'manifest.json', content: JSON.stringify(manifest) },
    { name: 'workbook.json', content: JSON.stringify(workbook) },
  ])
/**
 * The smallest manifest that is accepted. The same one with version 2 is refused as "newer" rather
 * than "invalid".
 */
const GRIDMONT = { format: 'gridmont', version: 1 }

describe('native files', () => {
  test('give back the whole workbook, records of other rooms included', () => {
    const { book, sheet } = bookOf([
      [1, '=A1*2', { v: 'نص', s: { b: true, bt: { style: 'thin' } }, note: 'ملاحظة' }],
    ])
    const range = { top: 0, left: 0, bottom: 4, right: 1 }
    book.transact(() => {
      sheet.tables.set('t', {
        name: 'Table1',
        range,
        style: 'green',
        header: true,
        totals: false,
        banded: true,
      })
      sheet.objects.set('o', {
        kind: 'drawing',
        anchor: { r: 0, c: 0, dx: 0, dy: 0 },
        w: 9,
        h: 9,
        spec: { own: ['kept'] },
      })
      // The key names the top left cell and the value the last row and column, so this merges
      // A3:B4.
      sheet.merges.set('2,0', { bottom: 3, right: 1 })
      book.setSheet(sheet.id, { rtl: true, freezeRows: 1, filter: { range, criteria: { 0: ['1'] } } })
    })
    book.setProp('names', { rate: { ref: '=0.15', scope: sheet.id } })
    const read = readDodoGrid(writeDodoGrid(book, 'ميزانية')).book
    // Compared as JSON text, which is stricter than `toEqual`: the order of keys counts too, and a
    // member that is undefined is the same as one that is absent.
    expect(JSON.stringify(read)).toBe(JSON.stringify(bookToData(book)))
  })

  // The third item is looked for within the error's message. An archive cut at 150 bytes has lost
  // the directory at its end, so it counts as no archive at all. The 30 million zeros pack into
  // very little, and the words expected for them are those of the JSON parser, which meets a
  // character that can begin no value.
  test.each([
    ['another format', native({ format: 'other' }, { sheets: [] }), 'invalid'],
    ['no sheets', native(GRIDMONT, {}), 'invalid'],
    ['a later version', native({ ...GRIDMONT, version: 2 }, { sheets: [] }), 'newer'],
    ['no archive', utf8('{"format":"gridmont"}'), 'not_zip'],
    ['an archive cut in two', native(GRIDMONT, { sheets: [] }).subarray(0, 150), 'not_zip'],
    [
      'an archive of zeros without end',
      zipSync({ 'manifest.json': new Uint8Array(3e7) }),
      'Unexpected token',
    ],
  ])('are refused: %s', (_name, bytes, message) => {
    expect(() => readDodoGrid(bytes)).toThrow(message)
  })

  test('name what is damaged, and nothing that is sound', () => {
    // Puts one sheet and the given properties into an otherwise sound archive and returns only the
    // list of what was damaged.
    const damageOf = (props: object, sheet: object) =>
      readDodoGrid(native(GRIDMONT, { sheets: [sheet], props })).damaged
    const view = { name: 'v', hiddenRows: [1], filter: null }
    // Has the same kinds of records as `broken` below, but well formed. An empty list for it shows
    // that a check does not report too much.
    const sound = {
      macros: { m: { name: 'm', relative: false, key: '', steps: [{ kind: 'enter', text: '1' }] } },
      scripts: { s: { name: 's', code: '', at: 1 } },
      customViews: [{ ...view, sheetId: 'a', active: { r: 0, c: 1 }, zoom: 1, freezeRows: 0 }],
    }
    expect(damageOf(sound, { sheetViews: [view], comments: {} })).toEqual([])
    const broken = { macros: { m: 3 }, scripts: { s: { code: 7 } }, customViews: 'x' }
    const sheet = { sheetViews: [{ ...view, hiddenRows: [1, -2] }], comments: { '0,0': { items: [5] } } }
    // Five places are broken, and each counts once: the macro, the script, the custom views, the
    // sheet view with row -2 and the comment whose item is a number.
    expect(damageOf(broken, sheet)).toHaveLength(5)
  })

  test('open without what no workbook can hold', () => {
    // Only the first cell has anything to keep. The others have a formula without "=", an object
    // as value, a row past the last one (1048576 counted from zero), a key that is no address, and
    // null.
    const cells = {
      '0,0': { v: 1, s: { b: 'yes', fill: '#ff0000', size: -1 }, link: 'javascript:alert(1)' },
      '0,1': { f: 'no formula' },
      '0,2': { v: { deep: 1 } },
      '1048576,0': { v: 1 },
      'x,y': { v: 1 },
      '1,0': null,
    }
    const damaged = {
      sheets: [
        {
          name: 7,
          cells,
          merges: { '5,5': { bottom: 1, right: 1 } },
          cond: [{ kind: 'cell' }],
          freezeRows: -1,
        },
        null,
      ],
      props: { names: { a: 1 }, calc: 'never', docProps: { title: 'ع' } },
    }
    const read = readDodoGrid(native(GRIDMONT, damaged)).book
    const empty = { name: '', cells: {}, rows: {}, cols: {}, merges: {} }
    // Damage costs the smallest part that holds it: the first cell loses its bold, size and link
    // but keeps its value and fill. The merge that ends above its own start is dropped. The null
    // sheet becomes an empty one, so the number of sheets stays the same.
    expect(read).toEqual({
      sheets: [{ ...empty, cells: { '0,0': { v: 1, s: { fill: '#ff0000' } } } }, empty],
      props: { names: {}, docProps: { title: 'ع' } },
    })
    const book = new Workbook(new Y.Doc())
    loadBookData(book, read, 'seed')
    // Reading leaves unusable names empty, and loading fills them in by the place of the sheet.
    expect(book.sheets().map(sheet => sheet.name)).toEqual(['Sheet1', 'Sheet2'])
  })
})

const cellsIn = ({ sheets }: BookData) => sheets[0].cells
const windows1256 = Uint8Array.from([0xc7, 0xe1, 0xc7, 0xd3, 0xe3, 44, 0xe3, 0xcf, 0xed, 0xe4, 0xc9])
/**
 * The mark for low bytes first, then each character as its low and its high byte.
 */
const utf16 = Uint8Array.from([
  0xff,
  0xfe,
  ...[...'ا\tب'].flatMap(c => [c.charCodeAt(0) & 255, c.charCodeAt(0) >> 8]),
])

describe('delimited texts', () => {
  // Ties show the two orders of preference: "a,b;c" makes two fields with either separator, so
  // `readCsv` parts it at the comma and `readDelimitedText` at the semicolon. Where the semicolon
  // wins by count, as in "a;b;c", the "1,2" below it stays one field and becomes 1.2.
  test.each<[string, (bytes: Uint8Array) => BookData, string | Uint8Array, Record<string, CellRecord>]>([
    [
      'most fields win',
      readCsv,
      'a;b;c\r\n1,2\r\n',
      { '0,0': { v: 'a' }, '0,1': { v: 'b' }, '0,2': { v: 'c' }, '1,0': { v: 1.2 } },
    ],
    ['a separator that is named', readCsv, 'sep=;\r\na,b;c', { '0,0': { v: 'a,b' }, '0,1': { v: 'c' } }],
    [
      'upright lines',
      readCsv,
      'a|b\n1,5|x',
      { '0,0': { v: 'a' }, '0,1': { v: 'b' }, '1,0': { v: 1.5 }, '1,1': { v: 'x' } },
    ],
    ['a tie in a CSV', readCsv, 'a,b;c', { '0,0': { v: 'a' }, '0,1': { v: 'b;c' } }],
    ['a tie in a text', readDelimitedText, 'a,b;c', { '0,0': { v: 'a,b' }, '0,1': { v: 'c' } }],
    [
      'quotes',
      readCsv,
      '"a, ""b""\nc",\'007',
      { '0,0': { v: 'a, "b"\nc', s: { wrap: true } }, '0,1': { v: '007' } },
    ],
    [
      'apostrophes that are letters',
      readCsv,
      "'Abbas,'=A1,'90s,''",
      { '0,0': { v: "'Abbas" }, '0,1': { v: "'=A1" }, '0,2': { v: "'90s" }, '0,3': { v: "''" } },
    ],
    [
      'kinds',
      readCsv,
      '12%,=A1,TRUE,,-5',
      { '0,0': { v: 0.12, s: { fmt: '0%' } }, '0,1': { f: '=A1' }, '0,2': { v: true }, '0,4': { v: -5 } },
    ],
    [
      'codes and telephone numbers',
      readCsv,
      '00123,٠٥٠١,+966501234567,0,0.5,+5,12E34,6221031490123',
      {
        '0,0': { v: '00123' },
        '0,1': { v: '٠٥٠١' },
        '0,2': { v: '+966501234567' },
        '0,3': { v: 0 },
        '0,4': { v: 0.5 },
        '0,5': { v: 5 },
        '0,6': { v: '12E34' },
        '0,7': { v: 6221031490123, s: { fmt: '0' } },
      },
    ],
    [
      'columns of codes, and of small numbers',
      readCsv,
      '02134,08,000\n90210,12,150',
      {
        '0,0': { v: '02134' },
        '0,1': { v: 8, s: { fmt: '00' } },
        '0,2': { v: 0, s: { fmt: '000' } },
        '1,0': { v: '90210' },
        '1,1': { v: 12 },
        '1,2': { v: 150 },
      },
    ],
    [
      'barcodes beside one that begins with a zero, and amounts under the number of an account',
      readCsv,
      '027235175497,0012345678901\n6257291396863,12500000\n00952992,8.5\n54491472,15000000',
      {
        '0,0': { v: '027235175497' },
        '0,1': { v: '0012345678901' },
        '1,0': { v: '6257291396863' },
        '1,1': { v: 12_500_000 },
        '2,0': { v: '00952992' },
        '2,1': { v: 8.5 },
        '3,0': { v: '54491472' },
        '3,1': { v: 15_000_000 },
      },
    ],
    ['an older Arabic code page', readCsv, windows1256, { '0,0': { v: 'الاسم' }, '0,1': { v: 'مدينة' } }],
    ['UTF-16', readDelimitedText, utf16, { '0,0': { v: 'ا' }, '0,1': { v: 'ب' } }],
    [
      'one damaged letter',
      readCsv,
      Uint8Array.from([...utf8('مدينة,'), 0xff]),
      { '0,0': { v: 'مدينة' }, '0,1': { v: '\ufffd' } },
    ],
    ['a sign of damage that was written as such', readCsv, '\ufffd', { '0,0': { v: '\ufffd' } }],
    ['nothing', readCsv, '', {}],
  ])('are read: %s', (_name, read, text, cells) => {
    // An empty field must make no record: "12%,=A1,TRUE,,-5" has no key "0,3".
    expect(cellsIn(read(typeof text === 'string' ? utf8(text) : text))).toEqual(cells)
  })

  // Digits and separators before the first letter are passed over, so "2025," does not decide.
  // Where that letter is not Arabic, or there is none, `rtl` is left out rather than set to false.
  test.each([
    ['2025,التاريخ,VAT', true],
    ['Name;المدينة', undefined],
    ['1;2', undefined],
  ])('%s runs as its first letter does', (text, rtl) => {
    expect(readCsv(utf8(text)).sheets[0].rtl).toBe(rtl)
  })

  test('get columns in which dates and telephone numbers are whole', () => {
    const [{ cols }] = readCsv(utf8('name,date,tel\nsomebody and others,10/10/2026,0501234567')).sheets
    // Both fields have 10 characters: 10 * 8 + 8 = 88. The longer name in the first column widens
    // nothing, since ordinary text may be cut off without misleading anyone.
    expect(cols).toEqual({ 1: { w: 88, auto: true }, 2: { w: 88, auto: true } })
  })

  test('are the same fields again once they are written', () => {
    const line = '0501234567,00123,05,12E34,6221031490123,3.14159265358979,5123456789012346,50%'
    const { book } = bookOf([])
    loadBookData(book, readCsv(utf8(line)))
    const written = finish(writeCsv(book, new Calc(book), book.sheets()[0].id))
    // `TextDecoder` drops the byte order mark by default, so it is missing here although the
    // writer puts it in front. The line break is the writer's own, as the text read had none.
    expect(new TextDecoder().decode(written)).toBe(`${line}\r\n`)
  })

  test('go back parted as they came, with their decimals and dates', () => {
    const lines = [
      'sep=;',
      'Day;Name;Sum;Share',
      '01.11.2026;A;1.613,19;12,50%',
      '02.11.2026;"B; C";-0,5;3,25%',
      '',
    ]
    const { book, sheet } = bookOf([])
    loadBookData(book, readCsv(utf8(lines.join('\r\n'))))
    const [first] = book.sheets()
    first.cells.set('2,1', { v: 'D, E' })
    // Loading replaces the sheet that `bookOf` made, so the one from before must not be used for
    // writing.
    expect(sheet.id).not.toBe(first.id)
    const written = () => new TextDecoder().decode(finish(writeCsv(book, new Calc(book), first.id)))
    // "D, E" needs no quotes, because only the semicolon parts fields here.
    expect(written()).toBe(lines.join('\r\n').replace('"B; C"', 'D, E'))
    first.cells.set('2,1', { v: 'é' })
    // One letter outside ASCII is enough to leave out the "sep=;" line, behind which other
    // programs would pass over the mark. The fields are still parted by semicolons.
    expect(written()).toMatch(/^Day;/)
  })

  test.each([
    ['01/02/2026,09:05,1/2/26', '15/02/2026,10:30,3/12/26'],
    ['2026-02-01 09:05,2/1/2026,9:05:01', '2026-02-15 10:30:09,12/31/2026,11:00:00'],
    ['1/2/2026,5', '2026-03-04,6'],
    ['2026-02-01 09:05:01.125,09:05:01.5', '2026-02-15 10:30:09.250,11:00:00.0'],
    ['01.02.2026 09:05:01,125;13,6;a', '15.02.2026 10:30:09,250;0,05;b'],
    ['2026-02-01 09:05:01,125;13.6;a', '2026-02-15 10:30:09,250;0.05;b'],
    ['01.02.2026 09:05:01.125;13,6;a', '15.02.2026 10:30:09.250;0,05;b'],
    ['1.12.26,01.12.2026', '10.12.26,31.12.2026'],
  ])('keep the form of their dates: %s', (...lines) => {
    const { book } = bookOf([])
    loadBookData(book, readCsv(utf8(lines.join('\n'))))
    const [sheet] = book.sheets()
    // Without this the test would also pass if the dates were kept as plain text, which is written
    // back unchanged anyway.
    expect([sheet.cell(0, 0)?.v, sheet.cell(1, 0)?.v]).toEqual([expect.any(Number), expect.any(Number)])
    const written = finish(writeCsv(book, new Calc(book), sheet.id))
    expect(new TextDecoder().decode(written)).toBe(`${lines.join('\r\n')}\r\n`)
  })

  test('are written as the cells show', () => {
    const { book, sheet } = bookOf([
      ['a,b', 'c\td', 'say "x"'],
      [0.5, '=1/0', '=TODAY()-TODAY()+46245'],
    ])
    // Replaces the 0.5 of the second row with one shown as a percentage, so "50%" is expected.
    put(book, sheet, [[{ v: 0.5, s: { fmt: '0%' } }]], 1)
    const calc = new Calc(book)
    // Despite its name, `ignoreBOM: true` keeps the mark in the decoded text, so that it can be
    // checked.
    const text = (bytes: Uint8Array, encoding = 'utf-8') =>
      new TextDecoder(encoding, { ignoreBOM: true }).decode(bytes)
    expect(text(finish(writeCsv(book, calc, sheet.id)))).toBe(
      '\ufeff"a,b",c\td,"say ""x"""\r\n50%,#DIV/0!,46245\r\n',
    )
    // Quotes depend on the separator: with tabs "a,b" goes without them and "c\td" needs them, the
    // reverse of the CSV above.
    const tabs = '\ufeffa,b\t"c\td"\t"say ""x"""\r\n50%\t#DIV/0!\t46245\r\n'
    expect(text(finish(writeTsv(book, calc, sheet.id)))).toBe(tabs)
    expect(text(finish(writeUnicodeText(book, calc, sheet.id)), 'utf-16le')).toBe(tabs)
  })

  test('end with the last record, also where the empty cells behind it have a look', () => {
    const { book, sheet } = bookOf([['a', 1]])
    // The look covers B1:E4, but only B1 has a value. It is written as 1.00, with no separators or
    // lines for the empty cells.
    book.styleCells(sheet, { top: 0, left: 1, bottom: 3, right: 4 }, { fmt: '0.00' })
    const written = finish(writeCsv(book, new Calc(book), sheet.id))
    expect(new TextDecoder().decode(written)).toBe('a,1.00\r\n')
  })

  // With one column no separator stands between fields, so a reader that counts them could take
  // the marks inside the notes for separators.
  test('of a single column keep its texts whole', () => {
    const notes = ['Note', 'bought; paid', 'late; open', 'Nile St, Cairo', 'a\tb', 'c|d']
    const { book, sheet } = bookOf(notes.map(note => [note]))
    const written = [writeCsv, writeTsv].map(write => finish(write(book, new Calc(book), sheet.id)))
    for (const bytes of written)
      expect(Object.values(cellsIn(readCsv(bytes))!).map(({ v }) => v)).toEqual(notes)
  })

  test('long ones are read or refused, never waited for', () => {
    const before = process.cpuUsage()
    const rows = Array.from({ length: 300_000 }, (_, r) => `${r},مدينة ${r},${r / 4}`)
    expect(Object.keys(cellsIn(readCsv(utf8(rows.join('\n'))))!)).toHaveLength(900_000)
    expect(cellsIn(readCsv(utf8('x'.repeat(50_000_000))))!['0,0'].v).toHaveLength(50_000_000)
    // A single line with 17 million commas is refused by counting separators, before any fields
    // are made.
    expect(() => readCsv(utf8('ab,'.repeat(17_000_000)))).toThrow('too_large')
    const many = '1,2,3,4,5,6,7,8,9,10,11,12\n'.repeat(250_001)
    // 208,333 rows of 12 make 2,499,996 cells, and one row more passes the limit. The error
    // carries the number of whole rows that fit.
    expect(() => readCsv(utf8(many))).toThrow(expect.objectContaining({ reason: 'too_large', rows: 208_333 }))
    // Its own work, whatever else the computer does meanwhile.
    expect(process.cpuUsage(before).user / 1e6).toBeLessThan(60)
  }, 300_000)
})

test('a date that this computer would read as another day is written year first, and comes back', () => {
  // 8 January and 11 March 2026, each once per format. Both days are below 13, so either could
  // pass for a month.
  const dates = ['dd/mm/yyyy', 'mm/dd/yyyy'].map(fmt => [46030, 46092].map(v => ({ v, s: { fmt } })))
  // Turns the two columns, one for each format, into the rows that `bookOf` takes.
  const { book, sheet } = bookOf([0, 1].map(r => dates.map(column => column[r])))
  const bytes = finish(writeCsv(book, new Calc(book), sheet.id))
  expect(new TextDecoder().decode(bytes)).toContain('2026-01-08')
  const { cells } = readCsv(bytes).sheets[0]
  expect(['0,0', '1,0', '0,1', '1,1'].map(k => cells![k].v)).toEqual([46030, 46092, 46030, 46092])

  const times = ['dd/mm/yyyy', 'mm/dd/yyyy'].map(day => ({
    v: 46030.5 + 0.125 / 86_400,
    s: { fmt: `${day} hh:mm:ss.000` },
  }))
  const timed = bookOf([times])
  const text = new TextDecoder().decode(finish(writeCsv(timed.book, new Calc(timed.book), timed.sheet.id)))
  expect(text).toContain('2026-01-08 12:00:00.125')
})

test.each([
  ['Price;Share\n12,5;3,25%\n1.250,75 €;1.000', [12.5, 0.0325, 1250.75, 1000]],
  ['Price;Share\n12.5;3\n"1,250";4', [12.5, 3, 1250, 4]],
  ['Sizes;Share\n1,2;0,5\n1,2,3;Room 1,2', ['1,2', 0.5, '1,2,3', 'Room 1,2']],
  ['Sizes,Share\n"1,2",3\n"4,5","1,250"', ['1,2', 3, '4,5', 1250]],
  ['Lead;Tin\n13,601;12,180\n<0,05;1,2E-03', [13.601, 12.18, '<0,05', 0.0012]],
  ['Day;Salary\n05.01.2026;1,500\n06.01.2026;12,000', [46_027, 1500, 46_028, 12_000]],
  ['Day;Sold\n05.01.2026;13,601\n06.01.2026;850', [46_027, 13_601, 46_028, 850]],
  ['Lead,Tin\n"13,601","0,950"\n"1,250","1,5"', [13.601, 0.95, 1.25, 1.5]],
  [
    'Phones,Salary\n"0501234567,0507654321","12,500"\n"1001,1002","1,250"',
    ['0501234567,0507654321', 12_500, '1001,1002', 1250],
  ],
  ['Sizes,Share\n"1,2","0,950"\n"4,5",12.5', ['1,2', 0.95, '4,5', 12.5]],
  ['Price,Sizes\n"5,61","1,2"\n"2,5","4,5"', [5.61, '1,2', 2.5, '4,5']],
  ['Dinars;Sum\n3,500;"1,250"\n0,35;2,5\n8.58;3,50\n9;"2,250.5"', [3.5, 1250, 0.35, 2.5]],
  ['Dinars,Sum\n"3,500","1,250"\n"2,5","5,61"\n"0,350","2,250.50"\n8.58,9', [3.5, 1250, 2.5, 5.61]],
  ['Dinars;Sum\n3,500;1,250\n3.500;1,250,000\n١٢٫٥;7,5\n2,5;12.5', [3.5, 1250, 3.5, 1_250_000]],
  ['Sum;Share\n2,500;3,5\n1,250,000;7,25\n3,5;1', [2500, 3.5, 1_250_000, 7.25]],
  ['Sum;Share\n1.250,50;3\n2.500;4\n99.9;1', [1250.5, 3, 2500, 4]],
  ['Sum,Name\n"3,50",A\n"7,5",B\n"1250,00",C', [3.5, 'A', 7.5, 'B']],
  ['Sum,Rooms\n"1,250","3,10"\n"7,50","1,2"\n12.50,"10,12"', [1250, '3,10', 7.5, '1,2']],
])('decimal commas are told from those of thousands and lists: %j', (text, values) => {
  const { cells } = readCsv(utf8(text)).sheets[0]
  // Only the first two rows under the heading are compared. Further lines are there as evidence
  // for the reader: "13,601" is 13.601 in a file that also has "0,950" and "1,5", but 13601 above
  // a plain 850.
  expect(['1,0', '1,1', '2,0', '2,1'].map(k => cells![k].v)).toEqual(values)
})
