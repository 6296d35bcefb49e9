/*
 * Checks in which order the lines of a page are read, and which lines go on into the next one, on
 * boxes made by small helpers instead of a real file. The helpers turn letters or texts into boxes
 * with round numbers. Drawing order is given apart from place, because the cases are about the two
 * disagreeing. The paragraph cases use a font size of 10, so a limit of half a font size is 5
 * points.
 */
import { expect, test } from 'vitest'
import { inReadingOrder, wrappedLines } from './readingOrder'

/** Names of lines as they stand on the page: a row for each text, a letter for each column of two. */
function page(rows: readonly string[], drawn: string): string {
  // The index in `drawn` becomes the drawing order, while the row and column of the letter in
  // `rows` give its place.
  const lines = [...drawn].map((name, i) => {
    const row = rows.findIndex(text => text.includes(name))
    // A letter alone in its row is a line across both columns, unless a blank before it puts it
    // into the second column: "b" gets x 0 and width 290, " a" gets x 100 and width 90.
    const isWide = rows[row]!.trim().length === 1 && !rows[row]!.startsWith(' ')
    const x = isWide ? 0 : rows[row]!.indexOf(name) * 100
    return { name, text: name, x, y: row * 20, w: isWide ? 290 : 90, h: 14, drawn: i, rtl: false }
  })
  return inReadingOrder(lines)
    .map(({ name }) => name)
    .join('')
}

// In "abcdfghie" the e stands above i, which was drawn before it, so it starts a run of its own
// and is put back between d and f. In "Tabcdef" over two columns, d, e and f form a run with
// nothing below them in the first passage, so they are added at its end as a column. The late c
// and i are no column, because f stands below c.
test.each([
  ['columns one after the other', ['T', 'ad', 'be', 'cf'], 'Tabcdef', 'Tabcdef'],
  ['the rows of a table', ['abc', 'def', 'ghi'], 'abcdefghi', 'abcdefghi'],
  ['a foot that was drawn first', ['T', ' a', 'b', ' F'], 'FTab', 'TabF'],
  ['a cell that was drawn last', ['abc', 'def', 'ghi'], 'abcdfghie', 'abcdefghi'],
  ['two cells that were drawn last', ['abc', 'def', 'ghi', 'jk'], 'abdefghjkci', 'abcdefghijk'],
  ['corrected lines down to the last', ['T', 'a', 'bc', 'd', 'e'], 'Tbdace', 'Tabcde'],
  ['all but one line corrected', ['T', 'a', 'b'], 'aTb', 'Tab'],
  ['a title and a last cell corrected', [' T', 'abc', 'def', 'ghi'], 'abcdeghiTf', 'Tabcdefghi'],
  ['corrected once more, at both ends', ['T', 'B', 'ab', 'cd'], 'abcBTd', 'TBabcd'],
  ['a corrected line of a column', ['T', 'ad', 'be', 'cf'], 'Tacdefb', 'Tabcdef'],
])('%s', (_name, rows, drawn, read) => {
  expect(page(rows, drawn)).toBe(read)
})

test('a corrected heading that reaches into the next column takes none of its lines', () => {
  const line = (x: number, y: number, drawn: number, w = 90) => ({
    ...{ text: 'a', x, y, w, h: 14, drawn, rtl: false },
  })
  // The heading spans 20 to 110 and widens the left passage by 10 into the right column, which
  // starts at 100. Sharing a column takes more than half of the narrower width, here 45, so the
  // late right lines still find their own passage.
  const [heading, ...left] = [line(20, 0, 6, 90), line(0, 20, 0), line(0, 40, 1), line(0, 60, 7)]
  const right = [line(100, 20, 2), line(100, 40, 8), line(100, 60, 3), line(100, 80, 9)]
  expect(inReadingOrder([...left, ...right, heading!])).toEqual([heading, ...left, ...right])
})

test('a row of Arabic that was drawn from the left is read from the right', () => {
  const line = (x: number, drawn: number, rtl = true) => ({
    ...{ text: rtl ? 'نص' : 'text', x, y: 0, w: 90, h: 14, drawn, rtl },
  })
  // The texts are alike, so only x tells the lines apart in the result.
  const read = (...lines: ReturnType<typeof line>[]) => inReadingOrder(lines).map(({ x }) => x)
  expect(read(line(0, 0), line(100, 1), line(200, 2))).toEqual([200, 100, 0])
  expect(read(line(0, 0, false), line(100, 1, false))).toEqual([0, 100])
})

test('the titles of a table come in the order of its values, whatever they are written in', () => {
  const read = (...rows: string[][]) => {
    // Cells are drawn row by row from the left; ten times the row plus the column keeps that order
    // for up to ten columns.
    const cells = rows.flatMap((row, y) =>
      row.map((text, x) => ({
        text,
        x: 100 * x,
        y: 20 * y,
        w: 90,
        h: 14,
        drawn: 10 * y + x,
        rtl: /[ا-ي]/.test(text),
      })),
    )
    return inReadingOrder(cells).map(({ text }) => text)
  }
  // The titles have three Arabic cells against one Latin, which alone would turn their row. Each
  // row of values leans the other way by one, so the table sums to 2 - 1 - 1 = 0 and no row is
  // turned.
  const [titles, blood, sugar] = [
    ['التحليل', 'Test', 'النتيجة', 'الوحدة'],
    ['دم', 'WBC', '4.7', 'g/dL'],
    ['سكر', 'Glucose', '137', 'mg/dL'],
  ]
  expect(read(titles!, blood!, sugar!)).toEqual([...titles!, ...blood!, ...sugar!])
  const [places, first] = [
    ['الملف', 'القضاء', 'الاسم'],
    ['749', 'بيروت', 'منى'],
  ]
  expect(read(places!, first!)).toEqual([...places!.toReversed(), ...first!.toReversed()])
  // A row with a single cell that leans counts as 0, so five Arabic names do not outvote the three
  // English titles.
  const names = ['أحمد', 'منى', 'سامي', 'ليلى', 'عمر'].map((name, i) => [`${i + 1}`, name, `${85 + i}`])
  expect(read(['No.', 'Name', 'Mark'], ...names)).toEqual(['No.', 'Name', 'Mark', ...names.flat()])
})

test('a watermark that stands behind a table parts none of its rows', () => {
  const cell = (x: number, y: number, drawn: number) => ({
    ...{ text: 'a', x, y, w: 90, h: 14, drawn, rtl: false },
  })
  const table = [cell(0, 0, 1), cell(100, 0, 2), cell(0, 20, 3), cell(100, 20, 4)]
  // It spans 20 to 170 and -30 to 70, so the middles of smaller cells lie within it. Drawn first,
  // it would also be read first if it were not set apart.
  const mark = { ...cell(20, -30, 0), w: 150, h: 100 }
  expect(inReadingOrder([mark, ...table])).toEqual([...table, mark])
})

/** Lines one under the other; a width in tenths of the column's. */
const passage = (rtl: boolean, ...rows: [text: string, width: number, leading?: number][]) => {
  let y = 0
  return wrappedLines(
    rows.map(([text, width, leading = 15]) => {
      y += leading
      const w = width * 30
      // The next line's first word needs 20 points and a blank of 3. A width of 9.9 leaves 3
      // points, so the paragraph goes on; a width of 9 leaves 30, so it ends. Right-to-left lines
      // share their right edge at 350, others their left edge at 50.
      return { text, rtl, size: 10, x: rtl ? 350 - w : 50, y, w, h: 12, words: [{ w: 20 }] }
    }),
  )
}

// A line that ends a sentence goes on only if the page parts its paragraphs: after "sent." comes a
// step of 25, more than the usual 15 plus 2 of play. Entries of width 3 are 90 points, under the
// 150 that a full line needs, and a step of 200 exceeds the most allowed, 40.
test.each([
  [
    'a clause',
    [
      ['يدفع المستأجر الأجرة', 10],
      ['في أول كل شهر من', 9.8],
      ['السنة.', 2],
    ],
    [true, true, false],
  ],
  [
    'paragraphs of a line',
    [
      ['Rent', 9],
      ['is due', 7],
      ['monthly', 10],
    ],
    [false, false, false],
  ],
  [
    'a full last line',
    [
      ['that is due.', 10],
      ['The rent', 9.9],
      ['is due', 3],
    ],
    [false, true, false],
  ],
  [
    'a numbered list',
    [
      ['as follows', 10],
      ['1. Rent', 10],
      ['2) Water', 3],
    ],
    [false, false, false],
  ],
  [
    'lettered clauses without a blank',
    [
      ['it binds both', 10],
      ['أ-يلتزم the tenant', 10],
      ['b)the landlord', 3],
    ],
    [false, false, false],
  ],
  [
    'numbers at the start of a line',
    [
      ['registered as no', 10],
      ['2026-114, under (law', 10],
      ['11) of the clause 3-', 10],
      ['5) here', 3],
    ],
    [true, true, true, false],
  ],
  [
    'parted paragraphs',
    [
      ['is due', 10],
      ['monthly', 10],
      ['Water', 9, 25],
    ],
    [true, false, false],
  ],
  [
    'sentences that end in a line, where paragraphs stand apart',
    [
      ['It is inspected by Mr.', 10],
      ['Haddad. He signs.', 9.9],
      ['The certificate is', 10],
      ['sent.', 2],
      ['Water', 10, 25],
    ],
    [true, true, true, false, false],
  ],
  [
    'lines that begin with an abbreviation',
    [
      ['the yearly rent of 1,450', 10],
      ['ر.ع. payable to the firm', 10],
      ['ش.م.م here, or by', 10],
      ['e-mail', 3],
    ],
    [true, true, true, false],
  ],
  [
    'what stands above and below a picture',
    [
      ['Quay Street 8, Sfax', 10],
      ['Pupils on a journey', 8, 200],
    ],
    [false, false],
  ],
  [
    'short entries',
    [
      ['Rent', 3],
      ['Water', 3],
      ['Power', 3],
    ],
    [false, false, false],
  ],
] as [string, [string, number, number?][], boolean[]][])('lines that go on: %s', (_name, rows, wrapped) => {
  for (const rtl of [true, false]) expect(passage(rtl, ...rows)).toEqual(wrapped)
})

test('two lines that stand further apart than those of a paragraph are two', () => {
  const line = (text: string, y: number, x = 50) => {
    // Each line reaches to 350, so none has room left and only the starts and the steps decide.
    return { text, rtl: false, size: 10, x, y, w: 350 - x, h: 12, words: [{ w: 20 }] }
  }
  const clause = [
    line('The rent is due', 0, 80),
    line('on the first day of', 15, 80),
    line('a month', 30, 80),
  ]
  // One step of 20 is too few to tell the leading of these two, so the steps of 15 in the clause
  // set the limit at 17.
  const signed = [
    line('The witness lives at 8 Quay Street', 60),
    line('For the landlord, and for the tenant', 80),
  ]
  expect(wrappedLines([...clause, ...signed])).toEqual([true, true, false, false, false])
})

test('a number that had no room in its line is of the same paragraph', () => {
  const line = { rtl: true, size: 10, x: 50, y: 0, w: 290, h: 12, text: 'هوية رقم', words: [{ w: 20 }] }
  // Without a letter it takes the direction of the line before it. Both then start at the right
  // edge, 340, and the 60 points of the number do not fit behind the full line.
  const number = { ...line, rtl: false, x: 280, y: 15, w: 60, text: '1045872213', words: [{ w: 60 }] }
  expect(wrappedLines([line, number])).toEqual([true, false])
})

test('the lines of Arabic text that stands flush left are one paragraph', () => {
  // The right edges lie at 350 and 344, further apart than the 5 points that count as flush, so
  // only the comparison by the left edges joins these lines.
  const lines = [300, 294, 60].map((w, i) => ({
    text: 'نص',
    rtl: true,
    size: 10,
    x: 50,
    y: 15 * i,
    w,
    h: 12,
    words: [{ w: 20 }],
  }))
  expect(wrappedLines(lines)).toEqual([true, true, false])
})
