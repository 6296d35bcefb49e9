/*
 * Checks how text, web pages, workbooks and damaged Word files become documents of the editor, and
 * what the user is told when a file is refused. Inputs are built in memory: `bytes` mixes text
 * with raw byte values, and `writeArchive` packs the parts of zipped formats. Workbook tests go
 * through `cell`, `sheet` and `workbook`, then read the result as plain rows with `xlsxTables` or
 * as a document with `xlsxDocument`. Several tests compare Arabic messages, so a change of wording
 * in the program shows up here.
 */
import { strFromU8 } from 'fflate'
import { Window } from 'happy-dom'
import { describe, expect, test } from 'vitest'
import { readDespiteDamage } from '../../lib/openedFile'
import { writeArchive } from '../../office'
import { isLocked, openArchive } from '../../office/archive'
import { formatNumber, xlsxTables } from '../../office/workbookRows'
import { DEFAULT_LAYOUT } from '../pageLayout/model'
import type { DocumentJson, NodeJson } from '../schema'
import { tableFromText } from '../table/model/fromText'
import { assertValid, dropRemoteImages, openErrorMessage, parse } from './open'
import { EVERYTHING, node, p } from './testing/everything'
import { p as paragraph, wordFile, words } from './testing/wordFile'
import { readTxt } from './textReading'
import { writeHtml } from './webPage'
import { readHtml } from './webPage/reading'
import { tableNode, xlsxDocument } from './workbookTables'

/**
 * Strings are written as UTF-8 and number arrays go in as they are, so one call can mix a byte
 * order mark or an old code page with plain text.
 */
const bytes = (...parts: (string | number[])[]) =>
  new Uint8Array(
    parts.flatMap(part => (typeof part === 'string' ? [...new TextEncoder().encode(part)] : part)),
  )
/**
 * Takes just the first inline node of each block. A block that is empty, or starts with something
 * other than text, counts as an empty line.
 */
const lines = ({ content = [] }: NodeJson) => content.map(({ content: [text] = [] }) => text?.text ?? '')

describe('text files', () => {
  // The word مرحبا in windows-1256, one byte a letter and without any mark, so the reader has to
  // work out the encoding from the bytes.
  const arabic1256 = [0xe3, 0xd1, 0xcd, 0xc8, 0xc7]
  // The break at the end of the first sample opens a fourth, empty line. In the UTF-16 samples
  // 0x45 0x06 is م with the low byte first, and 0x06 0x45 is the same letter with the high byte
  // first.
  test.each([
    ['lines of every kind', bytes('a\r\nb\rc\n'), ['a', 'b', 'c', '']],
    ['UTF-8 with its mark', bytes([0xef, 0xbb, 0xbf], 'مرحبا'), ['مرحبا']],
    ['UTF-16 with its mark', bytes([0xff, 0xfe, 0x45, 0x06, 0x0a, 0x00, 0x41, 0x00]), ['م', 'A']],
    ['UTF-16 without one', bytes([0x45, 0x06, 0x31, 0x06, 0x20, 0x00, 0x45, 0x06]), ['مر م']],
    ['the same from its other end', bytes([0x06, 0x45, 0x06, 0x31, 0x00, 0x20, 0x06, 0x45]), ['مر م']],
    ['the older Arabic code page', bytes(arabic1256), ['مرحبا']],
    ['that of western Europe', bytes('Stra', [0xdf], 'e, M', [0xfc, 0x6c, 0x6c]), ['Straße, Müll']],
  ])('%s', (_name, data, expected) => {
    expect(lines(readTxt(data))).toEqual(expected)
  })

  // The inner `new` makes a window and the outer one its parser, so no two calls share a window.
  // The double cast is there because happy-dom has its own type for a document.
  const inert = (html: string) =>
    new new Window().DOMParser().parseFromString(html, 'text/html') as unknown as Document

  test('a web page of this program gives back tabs, blanks and boxes, and nothing between its blocks', () => {
    const table = node('table', {}, node('tableRow', {}, node('tableCell', {}, p('deep'))))
    // A table between two paragraphs inside a box is the hard case: the order and the nesting must
    // both survive the way to HTML and back.
    const box = node('textBox', { float: 'left' }, p('in'), table, p('out'))
    const content = [p('a\tb  c '), box, node('paragraph', {})]
    const doc = { type: 'doc', content } as DocumentJson
    const page = writeHtml({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
    const read = readHtml(page, inert)
    expect(read.content.map(({ type }) => type)).toEqual(['paragraph', 'textBox', 'paragraph'])
    expect(read.content[1].attrs!.float).toBe('left')
    expect(read.content[1].content!.map(({ type }) => type)).toEqual(['paragraph', 'table', 'paragraph'])
    const [row] = read.content[1].content![1].content!
    expect(row.content![0].attrs!.colwidth).toBeNull() // columns of one width are still that
    // HTML folds runs of blanks and drops them at the end of a line, so the tab, the double blank
    // and the last blank survive only if the writer protects them.
    expect(lines(read)[0]).toBe('a\tb  c ')
    expect(new TextDecoder().decode(page)).toMatch(/<p[^>]*><br><\/p>/) // an empty line has its height
    // The `<br>` that holds the empty line open must not come back as content.
    expect(read.content[2].content).toBeUndefined()
  })

  test('a web page takes the encoding that it declares, and loads no picture from elsewhere', () => {
    const png = 'data:image/png;base64,AAAA'
    // The three raw bytes spell При in windows-1251 and are not valid UTF-8, so the text comes out
    // right only if the declared charset is obeyed.
    const page = bytes(
      `<meta charset="windows-1251"><p>`,
      [0xcf, 0xf0, 0xe8],
      `</p><p><img src="https://a.example/x.png"><img src="${png}"></p><script>no()</script>`,
    )
    const { content } = dropRemoteImages(readHtml(page, inert))
    expect(content[0].content![0].text).toBe('При')
    // Of the two pictures only the one that carries its data within the page stays; the one with a
    // web address is dropped.
    expect(content[1].content!.map(node => node.attrs!.src)).toEqual([png])
    expect(JSON.stringify(content)).not.toContain('no()')
  })
})

// Tabs go before commas, so "a, b" stays one cell beside a tab. Short rows are filled up, cells
// are trimmed, and a column that is empty in every row is dropped at either edge. Commas that only
// group digits split nothing, as in "tents 1,100", and in "tents, 1,100, paid" only those followed
// by a blank do. Text that is all blank gives null.
test.each([
  [
    'a\tb\nc',
    [
      ['a', 'b'],
      ['c', ''],
    ],
  ],
  [
    'No.\tUnits\n1\t5 \n\t5\t',
    [
      ['No.', 'Units'],
      ['1', '5'],
      ['', '5'],
    ],
  ],
  [
    '\ta\tb\n\t\tc',
    [
      ['a', 'b'],
      ['', 'c'],
    ],
  ],
  ['x,y،z', [['x', 'y', 'z']]],
  ['a, b\tc', [['a, b', 'c']]],
  ['word', [['word']]],
  ['tents 1,100\nfood 1,234,500', [['tents 1,100'], ['food 1,234,500']]],
  ['tents, 1,100, paid', [['tents', '1,100', 'paid']]],
  ['a,1,200', [['a', '1', '200']]],
  [' \n ', null],
])('tableFromText %j', (text, rows) => {
  expect(tableFromText(text)).toEqual(rows)
})

test('what is refused is told by its reason, then by its kind', async () => {
  // The signature of an OLE compound file, then a name in UTF-16 with the low byte first, which is
  // how such files spell the names of their streams.
  const locked = bytes(
    [0xd0, 0xcf, 0x11, 0xe0],
    [...'xEncryptedPackage'].flatMap(letter => [letter.charCodeAt(0), 0]),
  )
  // The first 20 bytes hold the signature and only eight letters of the name, so the signature
  // alone must not count as locked.
  expect([isLocked(locked), isLocked(locked.subarray(0, 20))]).toEqual([true, false])
  expect(openErrorMessage('C:\\a\\b.docx', new Error('x'), locked)).toContain('محمي بكلمة مرور')
  expect(openErrorMessage('b.docx', new Error('x'), bytes('a'))).toContain('ليس ملف docx')
  await expect(parse('README', bytes('a'))).rejects.toThrow('unsupported')
  await expect(parse('word.txt', writeArchive([{ name: 'a', content: 'b' }]))).rejects.toThrow('not_text')
  const odt = writeArchive([
    { name: 'mimetype', content: 'application/vnd.oasis.opendocument.text', stored: true },
  ])
  expect(openErrorMessage('a.odt', new Error('x'), odt)).toContain('بصيغة ODT')
  // The bytes outweigh the file's extension: what starts as RTF is named so although it is called
  // docx.
  expect(openErrorMessage('a.docx', new Error('x'), bytes('{\\rtf1'))).toContain('بصيغة RTF')
  // A zipped OpenDocument file shows that it is locked by the encryption data in its manifest,
  // while an ordinary one, like `odt` above, does not.
  const manifest = '<manifest:manifest><manifest:encryption-data/></manifest:manifest>'
  const lockedOds = writeArchive([{ name: 'META-INF/manifest.xml', content: manifest }])
  expect([isLocked(lockedOds), isLocked(odt)]).toEqual([true, false])
  // Without its first byte the data no longer starts as a zip archive, so the message speaks of
  // possible damage. The whole archive in the next case is named by its `mimetype` part instead.
  expect(openErrorMessage('a.odp', new Error('unsupported'), odt.subarray(1))).toContain('قد يكون تالفًا')
  const odp = writeArchive([
    { name: 'mimetype', content: 'application/vnd.oasis.opendocument.presentation', stored: true },
  ])
  expect(openErrorMessage('a.odp', new Error('unsupported'), odp)).toContain('بصيغة ODP')
  const later = writeArchive([{ name: 'manifest.json', content: '{"format":"quorvel-dodo","version":2}' }])
  // The rejection is caught and kept, because the message is made from the thrown error together
  // with the bytes.
  const error = await parse('a.dodo', later).catch(reason => reason)
  expect(openErrorMessage('a.dodo', error, later)).toContain('بإصدار أحدث')
})

describe('workbooks', () => {
  const style = (format: 'date' | 'percent' | 'number' | 'general', decimals = 0, thousands = false) => ({
    ...{ bold: false, italic: false, format, decimals, thousands },
  })
  // Day 45000 is 15 March 2023, and a fraction is the time of day: 0.7 × 24 = 16.8 hours, or
  // 16:48. A value that rounds to zero loses its minus sign, a long whole number is not turned
  // into an exponent, and a date already written as text passes unchanged.
  test.each([
    ['45000', { ...style('date'), code: 'dd/mm/yyyy' }, '15/03/2023'],
    ['45000.7', { ...style('date'), code: 'yyyy-mm-dd h:mm' }, '2023-03-15 16:48'],
    ['45000', { ...style('date'), code: '[$-C01]d mmmm yyyy' }, '15 مارس 2023'],
    ['0.75', { ...style('date'), code: 'h:mm' }, '18:00'],
    ['0.5', style('percent', 2), '50.00%'],
    ['0.6325', style('percent', 1), '63.3%'],
    ['-0.001', style('number', 2), '0.00'],
    ['1234567.891', style('number', 2, true), '1,234,567.89'],
    ['0.3333333333333333', undefined, '0.33333333333'],
    ['6190100079199', undefined, '6190100079199'],
    ['123456789012.55', style('general'), '123456789013'],
    ['2023-01-01', style('date'), '2023-01-01'],
  ])('%s shows as %s', (value, look, text) => {
    expect(formatNumber(value, look)).toBe(text)
  })

  // `workbook` puts these after three fixed cell formats, so `s="3"` picks the first and `s="6"`
  // the last. `s="1"` is a built-in date and `s="2"` a built-in time.
  const CODES = ['00000', '0##########', '000\\-0000', '#,##0.00']
  // Texts are written inline, so the workbook needs no part for shared strings. `more` takes
  // further attributes, such as the index of a style.
  const cell = (at: string, value: string | number, more = '') =>
    typeof value === 'number'
      ? `<c r="${at}"${more}><v>${value}</v></c>`
      : `<c r="${at}" t="inlineStr"${more}><is><t>${value}</t></is></c>`
  // All cells go into one `row` element whatever their address, so a reader must place them by the
  // `r` of each cell.
  const sheet = (cells: string, merges = '') =>
    `<worksheet><sheetData><row>${cells}</row></sheetData><mergeCells>${merges}</mergeCells></worksheet>`
  // Relationship ids and part names follow the order of the keys: the first sheet is `r0` in
  // `s0.xml`. A sheet named `x` is the hidden one.
  const workbook = (properties: string, sheets: Record<string, string>) =>
    writeArchive([
      {
        name: 'xl/workbook.xml',
        content: `<workbook><workbookPr${properties}/><sheets>${Object.keys(sheets)
          .map((name, i) => `<sheet name="${name}" r:id="r${i}"${name === 'x' ? ' state="hidden"' : ''}/>`)
          .join('')}</sheets></workbook>`,
      },
      {
        name: 'xl/_rels/workbook.xml.rels',
        content: `<R>${Object.keys(sheets)
          .map((_, i) => `<r Id="r${i}" Type="a/worksheet" Target="s${i}.xml"/>`)
          .join('')}</R>`,
      },
      {
        name: 'xl/styles.xml',
        content: `<s><numFmts>${CODES.map((code, i) => `<numFmt numFmtId="${164 + i}" formatCode="${code}"/>`)}</numFmts>
          <cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="20"/>${CODES.map((_, i) => `<xf numFmtId="${164 + i}"/>`)}</cellXfs></s>`,
      },
      ...Object.values(sheets).map((content, i) => ({ name: `xl/s${i}.xml`, content })),
    ])

  test('days may count from 1904; hidden sheets and what lies beyond the limits are named', () => {
    // AO is column 41, one past the limit of 40, so its cell is missing from the rows and sets
    // `truncated`.
    const file = workbook(' date1904="1"', {
      a: sheet(cell('A1', 0, ' s="1"') + cell('AO1', 'far')),
      x: sheet(cell('A1', 'secret')),
    })
    expect(xlsxTables(file)).toEqual([{ name: 'a', rows: [['1/1/1904']], truncated: true }])
    expect(xlsxDocument(file).warnings).toEqual(['البيانات بعد 5000 صف أو 40 عمود', 'أوراق مخفية (1)'])
  })

  test.each([
    ['an empty drawing', 'drawings/drawing1.xml', '<xdr:wsDr/>', []],
    ['the frames of comments', 'drawings/vmlDrawing1.vml', '<x:Anchor>1</x:Anchor>', []],
    ['comments', 'comments1.xml', '<comments/>', ['التعليقات']],
    [
      'a picture',
      'drawings/drawing1.xml',
      '<xdr:wsDr><xdr:oneCellAnchor/></xdr:wsDr>',
      ['الرسوم البيانية والصور'],
    ],
  ])('what a text leaves out of a workbook with %s', (_what, name, content, expected) => {
    // The workbook is unpacked and packed again with one more part. No relationship points to that
    // part, so the warning has to come from its name and content.
    const parts = openArchive(workbook('', { a: sheet(cell('A1', 'x')) }))
    const file = writeArchive([
      ...parts.names.map(part => ({ name: part, content: parts.text(part)! })),
      { name: `xl/${name}`, content },
    ])
    expect(xlsxDocument(file).warnings).toEqual(expected)
  })

  test('columns that have no room side by side share the page as they share the sheet', () => {
    const widthsOf = (width: number) => {
      const cols = `<cols><col min="1" max="1" width="${width}"/><col min="2" max="3" width="10"/></cols>`
      // `$&` stands for the matched text, so the widths are put in before `<sheetData>` and
      // nothing is lost.
      const content = sheet(cell('A1', 'x') + cell('C1', 'y')).replace('<sheetData>', `${cols}$&`)
      const [table] = xlsxDocument(workbook('', { a: content })).content.content
      return table.content![0].content!.map(({ attrs }) => attrs?.colwidth?.[0])
    }
    expect(widthsOf(20)).toEqual([undefined, undefined, undefined])
    // The widths keep the sheet's proportions of 180 : 10 : 10, here 541 : 30 : 30. The narrower
    // sheet above fits, so its columns get no width at all.
    expect(widthsOf(180)).toEqual([541, 30, 30])
  })

  test("a sheet's filter tells which rows stand above the names of its columns", () => {
    const cells = { A1: 'Marks', A3: 'Pupil', A4: 'Name', B4: 'Class', C5: 'x' }
    const content = sheet(
      Object.entries(cells)
        .map(([at, text]) => cell(at, text))
        .join(''),
    )
    const above = (ref: string) => {
      const filter = `<autoFilter ref="${ref}"/>`
      return xlsxTables(workbook('', { a: content.replace('</worksheet>', `${filter}$&`) }))[0].above
    }
    // A filter from A4 leaves two filled rows above it, 1 and 3, as the empty row 2 is not
    // counted. The range up to C fails because C4 has no name, and a single cell or an empty
    // reference tells nothing.
    expect(['A4:B5', 'A4:C5', 'B4', ''].map(above)).toEqual([2, undefined, undefined, undefined])
    // Of a month's days, only the first columns are read.
    const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
    // 52 names, A to AZ, more than the 40 columns that are read. The filter must still be accepted
    // on those that are, leaving row 3 as the one row above.
    const names = [...letters, ...letters.map(letter => `A${letter}`)].map(column => cell(`${column}4`, 'x'))
    const days = `${cell('B3', 'Mon')}${cell('C3', 'Tue')}${names.join('')}`
    const wide = sheet(days).replace('</worksheet>', '<autoFilter ref="A4:AZ5"/>$&')
    expect(xlsxTables(workbook('', { a: wide }))[0].above).toBe(1)
  })

  test('titles above a list are told from it, and a column of names from the table below it', () => {
    // The smallest list used here: two full rows of two columns, then a third row filled only in
    // its first.
    const list = (top: number) => [`A${top}`, `B${top}`, `A${top + 1}`, `B${top + 1}`, `A${top + 2}`]
    const above = (places: string[], merged = '') => {
      const cells = sheet(places.map(at => cell(at, at)).join(''))
      const areas = merged && `<mergeCells><mergeCell ref="${merged}"/></mergeCells>`
      return xlsxTables(workbook('', { a: cells.replace('</worksheet>', `${areas}$&`) }))[0].above
    }
    expect(above(['A1', ...list(3)])).toBe(1)
    // The merge across both columns marks A1 as a title, and A2 below it is counted too, which
    // gives two.
    expect(above(['A1', 'A2', ...list(3)], 'A1:B1')).toBe(2)
    expect(above(['A1', ...list(2)])).toBeUndefined() // as where only one column has a name
    // Four single cells in a row read as a column of names rather than titles, so nothing is
    // reported.
    expect(above(['A1', 'A2', 'A3', 'A4', ...list(6)])).toBeUndefined()
  })

  test('postal codes and phone numbers keep their leading zeros', () => {
    // Each value takes the format at its own place in `CODES`: 71 under `00000` gives 00071, and
    // 551234 under `000\-0000` gives 055-1234.
    const cells = [71, 1012345678, 551234, 1234.5].map((value, i) =>
      cell(`${'ABCD'[i]}1`, value, ` s="${3 + i}"`),
    )
    const [{ rows }] = xlsxTables(workbook('', { a: sheet(cells.join('')) }))
    expect(rows).toEqual([['00071', '01012345678', '055-1234', '1,234.50']])
  })

  test('rows behind empty ones are told, as another table may begin there', () => {
    const cells = ['A2', 'A3', 'A6', 'A8'].map(place => cell(place, 'x')).join('')
    // The numbers are places among the rows that are kept: A6 is row 2 and A8 row 3, counted from
    // 0. The empty row before A2 is no gap, as nothing stands above it.
    expect(xlsxTables(workbook('', { a: sheet(cells) }))[0].gaps).toEqual([2, 3])
  })

  test('rows that sum up those above them are told: nobody writes a letter to a total', () => {
    // The formula comes with its stored result, as in a saved workbook; the test varies only the
    // formula.
    const sum = (at: string, code: string) => `<c r="${at}"><f>${code}</f><v>3</v></c>`
    const totalsOf = (code: string) => {
      const cells = [cell('A2', 'x'), cell('B2', 3), cell('A4', 'y'), sum('B4', code)].join('')
      return xlsxTables(workbook('', { a: sheet(cells) }))[0].totals
    }
    const totals = ['SUBTOTAL(109,B2:B3)', 'SUM(B$2:B$3)', 'SUBTOTAL(109,Gifts[Sum])']
    // Row 3 is empty and left out, so the total in row 4 has index 1.
    expect(totals.map(totalsOf)).toEqual([[1], [1], [1]])
    // None of these is a plain sum of the cells above: another column, cells further down, a
    // product, a sum with something added, and a count.
    const records = ['SUM(C2:C3)', 'SUM(B5:B6)', 'B2*2', 'SUM(B2:B3)+1', 'COUNTA(B$1:B3)']
    // It may stand for a mark that somebody lacks.
    const others = [...records, 'ROUND(AVERAGE(B2:B3),0)']
    expect(others.map(totalsOf)).toEqual(others.map(() => undefined))
  })

  test('a time is written as one', () => {
    // 0.40625 × 24 = 9.75 hours, which is 9:45 without a leading zero.
    const file = workbook('', { a: sheet(cell('A1', 0.40625, ' s="2"')) })
    expect(xlsxTables(file)[0].rows).toEqual([['9:45']])
  })

  test('words can be read on a dark cell, whose colour of text is not read', () => {
    const cellWith = (fill?: string) => ({
      text: 'a',
      bold: false,
      italic: false,
      fill,
      colspan: 1,
      rowspan: 1,
    })
    const grid = {
      rows: [[cellWith('#1F4E79'), cellWith('#FFF2CC'), cellWith()]],
      columns: 3,
      widths: [],
      truncated: false,
    }
    const [row] = tableNode(grid, 0, 1).content!
    // The path leads through the cell's first paragraph and its first text to the colour mark.
    // Only the dark fill earns white; a light fill or none leaves the text unmarked.
    const marks = row.content!.map(({ content }) => content![0].content![0].marks?.[0].attrs?.color)
    expect(marks).toEqual(['#ffffff', undefined, undefined])
  })

  test('a merged area is cut where its table ends, and rows that it covers whole are not counted', () => {
    const cells = [cell('A33', 'head'), cell('C33', 'c'), cell('C36', 'd')].join('')
    const { content } = xlsxDocument(workbook('', { a: sheet(cells, '<mergeCell ref="A33:B36"/>') })).content
    const [first, , second] = content
    // The area covers four rows, but its table ends one row after the merged cell begins, so the
    // span is cut to two. The rows of the next table have three cells each, so nothing of the
    // merge carries over.
    expect(first.content!.at(-2)!.content![0].attrs).toEqual({ colspan: 2, rowspan: 2 })
    expect(second.content!.map(row => row.content!.length)).toEqual([3, 3])
    const whole = workbook('', {
      a: sheet(cell('A1', 'title') + cell('A3', 'x') + cell('B3', 'y'), '<mergeCell ref="A1:B2"/>'),
    })
    const [table] = xlsxDocument(whole).content.content
    // A1:B2 covers row 2 across both columns, so that row disappears and the title spans columns
    // only. A `rowspan` of 1 would fail here, as `toEqual` overlooks only undefined values.
    expect(table.content!.map(row => row.content!.map(({ attrs }) => attrs))).toEqual([
      [{ colspan: 2 }],
      [undefined, undefined],
    ])
  })
})

test.each([
  ['an address', 'link', { href: ['https://example.com'] }],
  ['a font', 'textStyle', { fontFamily: { name: 'Arial' } }],
])(
  'a document with a list or a record for %s is refused: its page could not be drawn',
  (_name, type, attrs) => {
    const marked = (own: object): DocumentJson => ({
      type: 'doc',
      content: [p({ type: 'text', text: 'x', marks: [{ type, attrs: own }] })],
    })
    expect(() => assertValid(marked(attrs))).toThrow()
    // The same mark without attributes passes, which shows that the refusal comes from the value
    // and not from the kind of mark.
    expect(() => assertValid(marked({}))).not.toThrow()
    expect(() => assertValid(EVERYTHING.doc)).not.toThrow()
  },
)

// After the part's name come whether it is packed uncompressed, how many parts are left out, and
// whether `carried` is still there. A bad picture costs neither, while bad styles cost both.
test.each([
  ['a picture is damaged', 'word/plan.png', true, 0, true],
  ['its styles are no XML', 'word/styles.xml', true, 1, false],
  ['its styles no longer unpack', 'word/styles.xml', false, 1, false],
])(
  'a file opens although %s, and is saved into while others can read it',
  async (_name, part, stored, leftOut, isKept) => {
    const [{ content, carried }, damage] = await openDamaged(part, stored)
    expect(lines(content)).toEqual(['Paid 42'])
    expect([damage.notes.length, damage.leftOut.length, !!carried]).toEqual([1, leftOut, isKept])
  },
)

// Styles can be left out, but without its main text nothing of the document remains to show.
test('a file whose text is damaged is refused', async () => {
  await expect(openDamaged('word/document.xml', false)).rejects.toThrow('damaged')
})

/**
 * Breaks one part of a sound file and reads the result. `part` must be a name in the archive: if
 * it is not found, `indexOf` gives -1 and the wrong bytes are overwritten.
 */
function openDamaged(part: string, stored: boolean) {
  const sound = openArchive(wordFile(paragraph(words('Paid 42'))))
  const entries = sound.names.map(name => ({
    name,
    content: sound.bytes(name)!,
    stored: stored && name === part,
  }))
  const data = writeArchive(entries)
  // Read as Latin-1, each byte is one character, so a place in the string is also an offset in the
  // data. The first match is the part's local header, and its content is taken to follow the name
  // directly.
  const start = strFromU8(data, true).indexOf(part) + part.length
  // A stored part turns into `<` signs, which can be read out but are no XML. In a compressed part
  // 0xff announces a block type that deflate reserves, so unpacking fails at once.
  data.fill(stored ? '<'.charCodeAt(0) : 0xff, start, start + 20)
  const file = { name: 'a.docx', path: '/a.docx', modified: 0, data }
  // The callback parses the bytes it is handed, not `data`, so the reader can try again with other
  // bytes.
  return readDespiteDamage(file, bytes => parse('a.docx', bytes))
}
