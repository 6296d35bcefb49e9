/*
 * Checks what happens to cells when they are copied, cut, pasted, filled from outside text,
 * searched and replaced. Nearly every test builds a small book from rows of typed values, takes a
 * clip with `copyRange`, writes it with `pasteClip` or `pasteSpecial`, and compares what the sheet
 * then holds as typed. Places are given as names such as "B3" for ranges but as zero-based row and
 * column for `sheet.cell`, so B3 is `cell(2, 1)`. The maker handed to `provideCondLooks` in one
 * test is shared by the module and stays for those after it.
 */
import { describe, expect, test } from 'vitest'
import { parseDelimited } from '../../../../common/delimited'
import { bookOf, CALC as calc, type Typed, typedIn } from '../testing/books'
import { parseRange, rangeName } from './address'
import { provideCondLooks } from './cellLook'
import { copyRange, type PasteMode, pasteClip } from './clipboard'
import { findAll, replaceIn } from './find'
import { goSpecial } from './goSpecial'
import { createTable } from './lists/tableEdits'
import { removeTable } from './lists/tableRemoval'
import { type PasteOptions, pasteSpecial } from './specialPaste'
import { formattedText } from './text/formats'
import { pasteText, textToColumns } from './textToCells'
import { calledFunction, entriesAround, formulaWord } from './typing'
import type { Sheet } from './workbook'

const range = (text: string) => parseRange(text)!

/** Copies or cuts one place and pastes at another. */
function moved(rows: Typed[][], from: string, to: string, cut = false, mode?: PasteMode) {
  const { book, sheet } = bookOf(rows)
  const clip = copyRange(sheet, calc, range(from), cut)
  // A refused paste gives null, which is passed on as it is rather than named as a range.
  const written = pasteClip(book, calc, clip, sheet, range(to), mode)
  return { book, sheet, written: written && rangeName(written), typed: typedIn(sheet) }
}

describe('pasting', () => {
  // One cell fits four times into B1:C2, so all of it is filled. Two rows do not fit evenly into
  // three, so the paste falls back to the clip's own size from the first cell and leaves B3 alone.
  test('fills a selection that holds the clip a whole number of times', () => {
    expect(moved([[7]], 'A1', 'B1:C2').written).toBe('B1:C2')
    expect(moved([[1], [2]], 'A1:A2', 'B1:B3').written).toBe('B1:B2')
  })

  // From A1 to C2 is one row down and two columns right, so a copied B1 becomes D2. The cut keeps
  // B1, which did not move itself; a size of 1 shows that the record at A1 is gone and not just
  // emptied.
  test('formulas of a copy move, those of a cut stay', () => {
    expect(moved([['=B1']], 'A1', 'C2').sheet.cell(1, 2)).toEqual({ f: '=D2' })
    const { sheet } = moved([['=B1']], 'A1', 'C2', true)
    expect([sheet.cell(1, 2), sheet.cells.size]).toEqual([{ f: '=B1' }, 1])
  })

  // Turned to E1, the cell at column c and row r of the block lands c rows down and r columns
  // right. So B1 goes to E2 and "=B1*2" follows it. In "=B$1*$A2" the fixed row becomes a fixed
  // column, giving "$E2*F$1". A9 lies outside the block and $A$1 is fixed both ways, so these
  // stay. With A1 as the target the block is pasted over its own source.
  test.each([
    ['E1', false, ['=E2*2', '=SUM(E1:E2)', '=E4+F2', '=$A$1+A9', '=$E2*F$1']],
    ['A1', false, ['=A2*2', '=SUM(A1:A2)', '=A4+B2', '=$A$1+A9', '=$A2*B$1']],
    ['E1', true, ['=E2*2', '=SUM(E1:E2)', '=E4+F2', '=$A$1+A9', '=$E2*F$1']],
  ])('a block that is turned to %s goes on calculating with its own cells (cut: %s)', (to, cut, formulas) => {
    const block = [
      [1, 2, '=B1*2', '=SUM(A1:B1)', '=D1+B2', '=$A$1+A9', '=B$1*$A2'],
      [3, 4],
    ]
    const { book, sheet } = bookOf(block)
    pasteClip(book, calc, copyRange(sheet, calc, range('A1:G2'), cut), sheet, range(to), 'transpose')
    const { left } = range(to)
    // The formulas stood in C1:G1. Turned, they stand below each other in the first target column,
    // where their old column numbers 2 to 6 are now row offsets.
    expect([2, 3, 4, 5, 6].map(r => sheet.cell(r, left)?.f)).toEqual(formulas)
    // Paste special has to turn formulas in the same way as the plain mode. It is always given an
    // uncut copy here, also in the case that cuts, and the expected formulas are still the same.
    const special = bookOf(block)
    const clip = copyRange(special.sheet, calc, range('A1:G2'), false)
    const options = { what: 'formulas', op: 'none', skipBlanks: false, transpose: true, link: false } as const
    pasteSpecial(special.book, calc, clip, special.sheet, range(to), options)
    expect([2, 3, 4, 5, 6].map(r => special.sheet.cell(r, left)?.f)).toEqual(formulas)
  })

  test('formulas follow cells that were cut and pasted', () => {
    const { book, sheet } = bookOf([
      [2, 3, '=A1*B1', '=$C$1+C2', '=SUM(A1:B1)', '=SUM(A1:A2)'],
      [1, 1, '=A2*B2'],
    ])
    book.addSheet('My Sheet', 1)
    const other = book.sheets()[1]
    const cut = (from: Sheet, block: string, to: Sheet, at: string) =>
      pasteClip(book, calc, copyRange(from, calc, range(block), true), to, range(at))
    // Fixed references follow a cut as well: $C$1 becomes $C$5. A1:B1 moved as a whole and is
    // followed, but of A1:A2 only one cell went, so that sum keeps its range.
    cut(sheet, 'A1:C1', sheet, 'A5')
    expect([typedIn(sheet)[0].slice(3), typedIn(sheet)[4].slice(0, 3)]).toEqual([
      ['=$C$5+C2', '=SUM(A5:B5)', '=SUM(A1:A2)'],
      [2, 3, '=A5*B5'],
    ])
    // Now B5 and C5 leave for another sheet while A5 stays. The moved formula has to name Sheet1
    // for A5, but not for B5, which came along. The formula left in D1 names the new sheet, in
    // quotes because of the space.
    cut(sheet, 'B5:C5', other, 'B1')
    expect([typedIn(sheet)[0][3], typedIn(other)[0]]).toEqual([
      "='My Sheet'!$C$1+C2",
      [null, 3, '=Sheet1!A5*B1'],
    ])
  })

  // Source and target share A2 and A3. Writing 1 into A2 before its 2 was taken up, or emptying
  // the source after the writing, would lose values.
  test('a cut onto an overlapping place loses nothing', () => {
    expect(moved([[1], [2], [3]], 'A1:A3', 'A2', true).typed).toEqual([[null], [1], [2], [3]])
  })

  // XFD is the last column, so a clip of two columns has no room there. The guard then refuses
  // only B5 while A5 is allowed, and still nothing may be written or taken from the source.
  test('a cut is pasted whole or not at all', () => {
    const { book, sheet } = bookOf([[1, 2]])
    const clip = copyRange(sheet, calc, range('A1:B1'), true)
    expect(pasteClip(book, calc, clip, sheet, range('XFD5'))).toBeNull()
    book.guard = (_sheet, r, c) => r !== 4 || c !== 1
    expect(pasteClip(book, calc, clip, sheet, range('A5'))).toBeNull()
    expect(typedIn(sheet)).toEqual([[1, 2]])
  })

  // The target starts as an italic 9 with a link. "values" brings the value and its number format
  // and keeps the rest of the target. "formulas" leaves the look alone but takes the note over and
  // drops the link. "formats" replaces the whole style, so the italics go, and touches nothing
  // else.
  test.each<[PasteMode, object | undefined]>([
    ['all', { v: 1, s: { fmt: '0', b: true }, note: 'n' }],
    ['values', { v: 1, s: { i: true, fmt: '0' }, link: 'l' }],
    ['formulas', { v: 1, s: { i: true }, note: 'n' }],
    ['formats', { v: 9, s: { fmt: '0', b: true }, link: 'l' }],
  ])('%s', (mode, expected) => {
    const from = { v: 1, s: { fmt: '0', b: true }, note: 'n' }
    const { sheet } = moved([[from, { v: 9, s: { i: true }, link: 'l' }]], 'A1', 'B1', false, mode)
    expect(sheet.cell(0, 1)).toEqual(expected)
  })

  // The sheet uses two rows. The paste into the whole column ends one row below them instead of
  // running to the last row a sheet can have.
  test('a whole column takes the used rows only', () => {
    expect(moved([[1], [2]], 'A1', 'B:B').written).toBe('B1:B3')
  })

  test('other programs get the widths of the columns, and numbers at their side', () => {
    // The html is made anew at each call, so that it can be compared before and after the sheet is
    // turned to run from right to left.
    const { book, sheet } = bookOf([['Litani', 0.554]])
    const html = () => copyRange(sheet, calc, range('A1:B1'), false).html
    const width = sheet.colWidth(0) + 10 // their cells have wider margins
    expect(html()).toContain(`<col width="${width}"><col width="${width}">`)
    expect(html()).toMatch(/<td>Litani<\/td><td style="text-align:right"[^>]*>0\.554</)
    book.setSheet(sheet.id, { rtl: true })
    expect(html()).toMatch(/<td style="text-align:left"[^>]*>0\.554</)
    // A direction of its own would hold for words that are written behind it, too.
    const free = ['0-20', '50%', '$5', '(1,200)', '(٥٠)', '١٢٫٥', '١/٢/٢٠٢٦']
    // The first list needs no direction of its own to be shown rightly in such a sheet, while
    // these texts get `dir="ltr"`. Together with the words at the end they fill the fourteen cells
    // of A1:N1.
    const own = ['10 – 20', '-5', '٥٠%', '٥٠٪', '$٥', '1)']
    const texts = bookOf([[...free, ...own, 'n.d.']])
    texts.book.setSheet(texts.sheet.id, { rtl: true })
    // Cutting each tag at its first data attribute leaves only direction and style to compare.
    expect(copyRange(texts.sheet, calc, range('A1:N1'), false).html.replace(/ data-[^>]*/g, '')).toContain(
      [
        ...free.map(text => `<td style="text-align:left">${text}</td>`),
        ...own.map(text => `<td dir="ltr" style="text-align:left">${text}</td>`),
        '<td>n.d.</td>',
      ].join(''),
    )
  })

  // Only the quarter turn has a counterpart in the writing mode. The lookahead makes sure that the
  // slanted cell gets no style at all, rather than a wrong one.
  test('other programs get words that are turned', () => {
    const { sheet } = bookOf([
      [
        { v: 'Monday', s: { rot: 90 } },
        { v: 'slanted', s: { rot: 45 } },
      ],
    ])
    expect(copyRange(sheet, calc, range('A1:B1'), false).html).toMatch(
      /<td style="writing-mode:sideways-lr"[^>]*>Monday<\/td><td(?! style)[^>]*>slanted<\/td>/,
    )
  })

  test('other programs get the colours that conditional formats give', () => {
    const { book, sheet } = bookOf([['night', 'day']])
    const late = { range: range('A1:B1'), kind: 'text', text: 'night', style: { fill: '#ffcc00' } }
    // A stand-alone maker of looks that colours column 0 only and never reads the rule, so the
    // test depends on the copy asking for looks and not on how rules are worked out.
    provideCondLooks(() => ({ at: (_r, c) => (c ? null : late) }))
    // The sheet must hold a rule, because `cellLooks` does not ask for conditional looks where the
    // list is empty.
    book.setSheet(sheet.id, { cond: [late as never] })
    const { html } = copyRange(sheet, calc, range('A1:B1'), false)
    expect(html).toContain('<td style="background:#ffcc00">night</td><td>day</td>')
  })

  // The cell has no style itself, so bold, colour and fill can only come from its table. The
  // colours are left open in the pattern, as the theme decides them.
  test('other programs get the colours of a table', () => {
    const { book, sheet } = bookOf([['District'], ['Irbid']])
    createTable(book, sheet, range('A1:A2'), true)
    const { html } = copyRange(sheet, calc, range('A1:A2'), false)
    expect(html).toMatch(/<td style="font-weight:bold;color:#\w+;background:#\w+">District</)
  })

  // White on white is below the least contrast, while the table's fill makes it readable. So the
  // colour is dropped from the copy that lands in A3 and, once the table is removed, from the
  // title itself. Inside the table it stays, and bold is kept in each case.
  test('white titles of a table can be read outside it, and without it', () => {
    const white = (v: string) => ({ v, s: { b: true, color: '#ffffff' } })
    const { book, sheet } = bookOf([[white('District')], ['Irbid'], [{ v: 'x', s: { fill: '#ffc0cb' } }]])
    const id = createTable(book, sheet, range('A1:A2'), true)!
    pasteClip(book, calc, copyRange(sheet, calc, range('A1'), false), sheet, range('A3'))
    const plain = { v: 'District', s: { b: true } }
    expect([0, 2].map(r => sheet.cell(r, 0))).toEqual([white('District'), plain])
    removeTable(book, sheet, id)
    expect(sheet.cell(0, 0)).toEqual(plain)
  })

  // Row 2 is hidden, so rows 1, 3 and 4 land in C5, C6 and C7 without a gap. A4 pointed at A3, and
  // these two moved by the same three rows, hence "=C6".
  test('a copy leaves out rows that a filter hides', () => {
    const { book, sheet } = bookOf([['t'], [1], [2], ['=A3']])
    book.setSheet(sheet.id, { filter: { range: range('A1:A4'), criteria: { 0: ['2'] } } })
    const clip = copyRange(sheet, calc, range('A1:A4'), false)
    pasteClip(book, calc, clip, sheet, range('C5'))
    expect([clip.text, sheet.cell(6, 2)]).toEqual(['t\n2\n2', { f: '=C6' }])
  })
})

test('what goes on from hidden rows is copied from a filtered list as its result, but into the list as a formula', () => {
  const record = (k: string, n: number, r: number) => [k, n, `=B${r}*2`, r > 2 ? `=D${r - 1}+B${r}` : '=B2']
  const { book, sheet } = bookOf([
    ['k', 'n', 'twice', 'so far'],
    record('a', 1, 2),
    record('b', 2, 3),
    record('a', 4, 4),
    ['', '=SUM(B2:B4)', '=B4', '=B$2'],
  ])
  // Row 3 is hidden from here on. Its running sum is 1 + 2 = 3, and the one below it is 3 + 4 = 7.
  book.setSheet(sheet.id, { filter: { range: range('A1:D4'), criteria: { 0: ['a'] } } })
  const other = book.sheet(book.addSheet('Statement', 1))!
  const clip = copyRange(sheet, calc, range('A2:D5'), false)
  pasteClip(book, calc, clip, other, range('A11'))
  // On the other sheet D12 would have gone on from the hidden D3, so it holds the result 7. The
  // sum over B2:B4 spans the hidden row and becomes 7 as well. "=B4" is in view and follows to
  // B12, while the fixed row of "=B$2" stays as typed.
  expect(typedIn(other).slice(10)).toEqual([
    ['a', 1, '=B11*2', '=B11'],
    ['a', 4, '=B12*2', 7],
    [null, 7, '=B12', '=B$2'],
  ])
  // Back on the list's own sheet the running sum stays a formula: row 4 lands in row 9, so D3+B4
  // becomes D8+B9. The total below the list is still pasted as its result. Paste special gives the
  // same running sum, nine rows down.
  pasteClip(book, calc, clip, sheet, range('A8'))
  const special = { what: 'formulas', op: 'none', skipBlanks: false, transpose: false, link: false } as const
  pasteSpecial(book, calc, clip, sheet, range('A12'), special)
  expect(typedIn(sheet)[12]).toEqual(['a', 4, '=B13*2', '=D12+B13'])
  expect(typedIn(sheet).slice(7, 10)).toEqual([
    ['a', 1, '=B8*2', '=B8'],
    ['a', 4, '=B9*2', '=D8+B9'],
    [null, 7, '=B9', '=B$2'],
  ])
})

describe('a filtered list', () => {
  /** Rows 3 and 6 of six are in view; B holds a formula in each row. */
  const filtered = () => {
    // Each formula holds its own row number: B3 is "=3*10" and B6 is "=6*10". A value that ends up
    // in the wrong row can therefore be told by its number.
    const made = bookOf([['k', 'n'], ...['-', 'x', '-', '-', 'x'].map((k, i) => [k, `=${i + 2}*10`])])
    made.book.setSheet(made.sheet.id, { filter: { range: range('A1:A6'), criteria: { 0: ['x'] } } })
    return made
  }
  const special = (options: Partial<PasteOptions>): PasteOptions => ({
    what: 'values',
    op: 'none',
    skipBlanks: false,
    transpose: false,
    link: false,
    ...options,
  })
  type Paste = PasteMode | Partial<PasteOptions>

  // The last entry of each case is what B3 and B6, the two rows in view, should hold. A clip that
  // is pasted from the hidden B2 on skips it and starts in B3.
  test.each<[string, Typed[][], string, string, Paste, Typed[]]>([
    ['one value for many', [[7]], 'A1', 'B3:B6', {}, [7, 7]],
    ['one value for many', [[7]], 'A1', 'B3:B6', 'values', [7, 7]],
    ['one value for many', [[7]], 'A1', 'B3:B6', 'all', [7, 7]],
    ['several from a cell on', [[7], [8]], 'A1:A2', 'B3', {}, [7, 8]],
    ['several from a cell on', [[7], [8]], 'A1:A2', 'B3', 'all', [7, 8]],
    ['several from a hidden row on', [[7], [8]], 'A1:A2', 'B2:B6', 'formulas', [7, 8]],
    ['a row turned', [[7, 8]], 'A1:B1', 'B3', 'transpose', [7, 8]],
    ['a row turned', [[7, 8]], 'A1:B1', 'B3', { transpose: true }, [7, 8]],
    ['formulas', [['=1+6'], ['=1+7']], 'A1:A2', 'B3', { what: 'formulas' }, ['=1+6', '=1+7']],
  ])('takes %s into the rows in view: %j %s to %s, %j', (_, rows, from, to, how, shown) => {
    const { book, sheet } = filtered()
    book.addSheet('Source', 1)
    const other = book.sheets()[1]
    // The source is typed in as tabbed text on a sheet without a filter, so "=1+6" becomes a
    // formula there and no row of the clip itself is hidden.
    pasteText(book, other, rows.map(row => row.join('\t')).join('\n'), { r: 0, c: 0 })
    const clip = copyRange(other, calc, range(from), false)
    if (typeof how === 'string') pasteClip(book, calc, clip, sheet, range(to), how)
    else pasteSpecial(book, calc, clip, sheet, range(to), special(how))
    // B2, B4 and B5 are hidden and have to keep their formulas, whichever way of pasting was used.
    expect(typedIn(sheet).map(row => row[1])).toEqual(['n', '=2*10', shown[0], '=4*10', '=5*10', shown[1]])
  })

  test.each(['dialog', 'command'])('its values pasted on itself stay in their rows: %s', way => {
    const { book, sheet } = filtered()
    const all = range('B2:B6')
    const clip = copyRange(sheet, calc, all, false)
    const before = typedIn(sheet)
    const [first, last] = [calc.value(sheet, 2, 1), calc.value(sheet, 5, 1)]
    expect([first, last]).toEqual([30, 60])
    // Closes the undo step of the building, as changes made shortly after each other are otherwise
    // joined into one. The undo below then takes back the paste alone.
    book.undo.stopCapturing()
    if (way === 'dialog') pasteSpecial(book, calc, clip, sheet, all, special({}))
    else pasteClip(book, calc, clip, sheet, all, 'values')
    // The clip holds 30 and 60 from rows 3 and 6, and they go back to just these rows. The hidden
    // formulas between them are neither turned into values nor overwritten.
    expect(typedIn(sheet).map(row => row[1])).toEqual(['n', '=2*10', first, '=4*10', '=5*10', last])
    book.undo.undo()
    expect(typedIn(sheet)).toEqual(before)
  })

  test('a cut moves the rows in view, with what names their cells', () => {
    const { book, sheet } = filtered()
    // Three formulas outside the cut block watch it: one names a cell in view, one the whole
    // column part, one a hidden cell.
    pasteText(book, sheet, '=B3\t=SUM(B2:B6)\t=B4', { r: 0, c: 4 })
    const other = book.sheet(book.addSheet('x only', 1))!
    for (const [r, text] of [
      [2, '=A3&B2'],
      [5, '=A6&B3'],
    ] as const)
      book.setCell(sheet, r, 2, { f: text })
    book.undo.stopCapturing()
    const before = [typedIn(sheet), typedIn(other)]
    // Only rows 3 and 6 go, and they arrive as rows 1 and 2. In the first, A3 came along and
    // becomes A1, while the hidden B2 stayed and has to be named with Sheet1.
    pasteClip(book, calc, copyRange(sheet, calc, range('A3:C6'), true), other, range('A1'))
    expect(typedIn(other)).toEqual([
      ['x', '=3*10', '=A1&Sheet1!B2'],
      ['x', '=6*10', "=A2&'x only'!B1"],
    ])
    // Row 3 is empty now and rows 2, 4 and 5 are untouched. Row 6 was the last used one, so it is
    // no longer listed.
    expect(typedIn(sheet).map(row => row[0])).toEqual(['k', '-', null, '-', '-'])
    // B3 is followed to its new sheet. The sum keeps its range because only some of its cells
    // left, and B4 never moved.
    expect([4, 5, 6].map(c => sheet.cell(0, c)?.f)).toEqual(["='x only'!B1", '=SUM(B2:B6)', '=B4'])
    book.undo.undo()
    expect([typedIn(sheet), typedIn(other)]).toEqual(before)
  })

  // B3 and B6 are cut and go to the rows in view from B6 on, which are 6 and 7. B6 is thus both
  // source and target: its old "=6*10" has to reach B7 while "=3*10" takes its place. The two
  // watching formulas follow to B6 and B7.
  test('a cut goes into the rows in view, also on its own sheet', () => {
    const { book, sheet } = filtered()
    pasteText(book, sheet, '=B3\t=B6', { r: 0, c: 4 })
    pasteClip(book, calc, copyRange(sheet, calc, range('B3:B6'), true), sheet, range('B6'))
    expect(typedIn(sheet).map(row => row[1])).toEqual([
      'n',
      '=2*10',
      null,
      '=4*10',
      '=5*10',
      '=3*10',
      '=6*10',
    ])
    expect([4, 5].map(c => sheet.cell(0, c)?.f)).toEqual(['=B6', '=B7'])
  })

  // With the heading and all rows in the cut, the hidden rows go too, in contrast to a cut of a
  // part, and the filter is set on the same range of the new sheet.
  test('a list that is cut whole takes its filter along, and what that hides', () => {
    const { book, sheet } = filtered()
    const all = typedIn(sheet)
    const other = book.sheet(book.addSheet('List', 1))!
    pasteClip(book, calc, copyRange(sheet, calc, range('A1:B6'), true), other, range('A1'))
    expect([typedIn(other), other.field('filter')?.range]).toEqual([all, range('A1:A6')])
  })

  // Unlike a cut of a few cells, this one takes hidden rows along as well. "=B4" in the moved
  // column becomes "=D4" although row 4 is hidden, and the sum over all of column B now reads
  // column D.
  test('whole columns that are cut leave nothing behind in hidden rows', () => {
    const { book, sheet } = filtered()
    pasteText(book, sheet, '=SUM(B:B)\t=B4', { r: 6, c: 0 })
    const before = typedIn(sheet)
    const column = before.slice(0, 6).map(row => row[1])
    book.undo.stopCapturing()
    const block = range('B1:B7')
    pasteClip(book, calc, copyRange(sheet, calc, block, true, [block], true), sheet, range('D1'))
    expect(typedIn(sheet).map(row => [row[1], row[3]])).toEqual([
      ...column.map(cell => [null, cell]),
      [null, '=D4'],
    ])
    expect(sheet.cell(6, 0)?.f).toBe('=SUM(D:D)')
    book.undo.undo()
    expect(typedIn(sheet)).toEqual(before)
  })

  test('text from outside goes into the rows in view', () => {
    const { book, sheet } = filtered()
    // The set holds the zero-based rows to pass over, which are rows 2, 4 and 5. The range that
    // comes back spans from the first written cell to the last, with the skipped rows inside it.
    const written = pasteText(book, sheet, '7\n8', { r: 2, c: 1 }, new Set([1, 3, 4]))
    expect(rangeName(written)).toBe('B3:B6')
    expect(typedIn(sheet).map(row => row[1])).toEqual(['n', '=2*10', 7, '=4*10', '=5*10', 8])
  })
})

describe('merged areas', () => {
  const merged = (rows: Typed[][], area: string) => {
    const { book, sheet } = bookOf(rows)
    book.merge(sheet, range(area))
    const paste = (from: string, to: string, cut = false) =>
      pasteClip(book, calc, copyRange(sheet, calc, range(from), cut), sheet, range(to))
    // Sorted as text, so that the tests do not depend on the order in which the areas are kept.
    return { book, sheet, paste, areas: () => sheet.mergeList().map(rangeName).sort() }
  }

  // The area counts as one cell here: one 7 goes into B1, the three covered cells stay empty and
  // the merge is kept.
  test('a value pasted on one fills its first cell', () => {
    const { sheet, paste, areas } = merged([[7]], 'B1:C2')
    paste('A1', 'B1:C2')
    expect([typedIn(sheet), areas()]).toEqual([[[7, 7]], ['B1:C2']])
  })

  // The covered C2 gets the style without the value, because the lower and right edges of the
  // area's frame are held by the cells that lie there.
  test('a look pasted on one reaches all its cells, which hold its frame', () => {
    const s = { bb: { style: 'thin' }, br: { style: 'thin' } }
    const { sheet, paste, areas } = merged([[{ v: 7, s }]], 'B1:C2')
    paste('A1', 'B1:C2')
    expect([sheet.cell(0, 1), sheet.cell(1, 2), areas()]).toEqual([{ v: 7, s }, { s }, ['B1:C2']])
  })

  // Two separate values need B1 and B2. Keeping the merge would hide the 2, so the merge goes and
  // not the value.
  test('one is taken apart where a value would be under it', () => {
    const { sheet, paste, areas } = merged([[1], [2]], 'B1:B2')
    paste('A1:A2', 'B1')
    expect([typedIn(sheet), areas()]).toEqual([
      [
        [1, 1],
        [2, 2],
      ],
      [],
    ])
  })

  // A1:C1 is three columns wide, and turned it is the three rows E1:E3. The last cut moves the
  // area by one column onto a part of itself, so the old area has to be gone before the new one is
  // set.
  test('they go with a copy, turned where it is, and move with a cut', () => {
    const { book, sheet, paste, areas } = merged([['title']], 'A1:C1')
    paste('A1:C1', 'A5')
    expect(areas()).toEqual(['A1:C1', 'A5:C5'])
    pasteClip(book, calc, copyRange(sheet, calc, range('A5:C5'), false), sheet, range('E1'), 'transpose')
    expect(areas()).toEqual(['A1:C1', 'A5:C5', 'E1:E3'])
    paste('A1:C1', 'B1', true)
    expect(areas()).toEqual(['A5:C5', 'B1:D1', 'E1:E3'])
    expect(typedIn(sheet)[0]).toEqual([null, 'title', null, null, 'title'])
  })

  test('thousands of them are copied, and taken apart, without a wait', () => {
    const count = 10_000
    const { book, sheet } = bookOf(Array.from({ length: count }, (_, r) => [r, 'x', null, 'a', 'b', 'c']))
    // The areas are written straight into the sheet's map, keyed by row and column of their first
    // cell, and in one transaction, so that the setup itself stays quick.
    book.transact(() => {
      for (let r = 0; r < count; r++) sheet.merges.set(`${r},1`, { bottom: r, right: 2 })
    })
    pasteClip(book, calc, copyRange(sheet, calc, range(`A1:C${count}`), false), sheet, range('H1'))
    // The first paste doubles the number of areas. The second brings three separate values to each
    // row of A:C, which takes the original ones apart and leaves those of the copy. No time is
    // measured: only the runner's own limit would stop a slow way of doing this.
    expect(sheet.merges.size).toBe(2 * count)
    pasteClip(book, calc, copyRange(sheet, calc, range(`D1:F${count}`), false), sheet, range('A1'))
    expect(sheet.merges.size).toBe(count)
  })
})

describe('paste special', () => {
  // Puts the source in A1 and the target in B1, pastes with the given options over plain defaults,
  // and gives back what B1 holds then.
  const special = (from: Typed, to: Typed, options: Partial<PasteOptions>) => {
    const { book, sheet } = bookOf([[from, to]])
    const clip = copyRange(sheet, calc, range('A1'), false)
    const all: PasteOptions = { what: 'all', op: 'none', skipBlanks: false, transpose: false, link: false }
    pasteSpecial(book, calc, clip, sheet, range('B1'), { ...all, ...options })
    return sheet.cell(0, 1)
  }
  const BOLD = { b: true }

  // An operation counts an empty cell as 0 and leaves the target as it is when either side is a
  // text. A division by zero is kept as the formula "=1/0", so the cell shows the error. A source
  // with only a style counts as blank. Without borders the edges go, but the diagonal line stays.
  // A link or a formula keeps the look of its target.
  test.each<[Typed, Typed, Partial<PasteOptions>, object | undefined]>([
    [3, { v: 5, s: BOLD }, { op: 'add' }, { v: 8, s: BOLD }],
    [3, 'text', { op: 'add' }, { v: 'text' }],
    ['text', 5, { op: 'mul', what: 'values' }, { v: 5 }],
    [null, 5, { op: 'sub' }, { v: 5 }],
    [3, null, { op: 'add' }, { v: 3 }],
    [0, 5, { op: 'div', what: 'values' }, { f: '=1/0' }],
    [{ s: BOLD }, 5, { skipBlanks: true }, { v: 5 }],
    [3, { v: 5, s: BOLD }, { link: true }, { f: '=$A$1', s: BOLD }],
    [
      { v: 3, s: { bt: { style: 'thin' }, bd: { style: 'thin' } } },
      5,
      { what: 'noBorders' },
      { v: 3, s: { bd: { style: 'thin' } } },
    ],
    ['=A2', { v: 5, s: BOLD }, { what: 'formulas' }, { f: '=B2', s: BOLD }],
  ])('%j onto %j with %j', (from, to, options, expected) => {
    expect(special(from, to, options)).toEqual(expected)
  })

  // Doubling gives 10, 12 and 14. C1 lies under the merged B1 and has to stay empty, or the area
  // would have to be taken apart.
  test('an operation leaves merged areas whole', () => {
    const { book, sheet } = bookOf([
      [2, 5, null],
      [null, 6, 7],
    ])
    book.merge(sheet, range('B1:C1'))
    const clip = copyRange(sheet, calc, range('A1'), false)
    const double: PasteOptions = { what: 'all', op: 'mul', skipBlanks: false, transpose: false, link: false }
    pasteSpecial(book, calc, clip, sheet, range('B1:C2'), double)
    expect([typedIn(sheet), sheet.merges.size]).toEqual([
      [
        [2, 10, null],
        [null, 12, 14],
      ],
      1,
    ])
  })

  // The brackets keep the old formula as one operand: with A1 = 1, (A1+1)*2 is 4, where A1+1*2
  // would be 3. A negative operand gets brackets too, so that no two minus signs meet.
  test.each([
    ['mul', 2, '=(A1+1)*2'],
    ['sub', -2, '=(A1+1)-(-2)'],
    ['div', 0, '=(A1+1)/0'],
  ] as const)('a formula goes on calculating after an operation: %s %f', (op, by, formula) => {
    const { book, sheet } = bookOf([[1, '=A1+1', by]])
    const clip = copyRange(sheet, calc, range('C1'), false)
    const options = { what: 'all', op, skipBlanks: false, transpose: false, link: false } as const
    pasteSpecial(book, calc, clip, sheet, range('B1'), options)
    expect(sheet.cell(0, 1)).toEqual({ f: formula })
  })

  // The name holds a space and an apostrophe, so it stands in quotes with its apostrophe doubled.
  // The reference is fixed, so copying the link further goes on pointing at the same cell.
  test('a link names its sheet', () => {
    const { book, sheet } = bookOf([[1]])
    book.setSheet(sheet.id, { name: "Q1 '24" })
    const other = book.sheet(book.addSheet('Other'))!
    const clip = copyRange(sheet, calc, range('A1'), false)
    const link: PasteOptions = { what: 'all', op: 'none', skipBlanks: false, transpose: false, link: true }
    pasteSpecial(book, calc, clip, other, range('A1'), link)
    expect(other.cell(0, 0)?.f).toBe("='Q1 ''24'!$A$1")
  })
})

// A quote opens a quoted field only at its start, so a"b is plain text. All three kinds of line
// end count, and a last one leaves a row with one empty field. An unclosed quote runs to the end
// of the text. In the fifth case the field with two quoted parts keeps its quotes, and the comma
// inside them does not split it.
test.each([
  ['a,"b,c",d', [['a', 'b,c', 'd']]],
  ['"say ""hi"""', [['say "hi"']]],
  ['a"b\r\nc\rd\n', [['a"b'], ['c'], ['d'], ['']]],
  ['"open\nend', [['open\nend']]],
  ['"a" ,"b,c";"d",e', [['a ', '"b,c";"d"', 'e']]],
  ['', [['']]],
])('delimited text %j', (text, rows) => {
  expect(parseDelimited(text, ',')).toEqual(rows)
})

test('outside text is typed in, and a copy reads back as it was', () => {
  const { book, sheet } = bookOf()
  // The line end after the 3 adds no third row, although the parser gives one for it: the written
  // range ends at row 2.
  expect(rangeName(pasteText(book, sheet, '1\t2\r\n3\r\n', { r: 0, c: 0 }))).toBe('A1:B2')
  expect(typedIn(sheet)).toEqual([
    [1, 2],
    [3, null],
  ])
  // A line break, quotes and a tab are just the characters that the copied text has to quote. Read
  // back, each must stay within its one cell.
  const source = bookOf([['two\nlines', '"quoted"', 'tab\there']])
  const { text } = copyRange(source.sheet, calc, range('A1:C1'), false)
  pasteText(book, sheet, text, { r: 4, c: 0 })
  expect(typedIn(sheet)[4]).toEqual(['two\nlines', '"quoted"', 'tab\there'])
})

test('text to columns', () => {
  // The pieces are trimmed and read as if typed, so " 5 " becomes a number. The quoted comma does
  // not split, and the apostrophe before 90s is kept. The formula in A2 is left whole.
  const { book, sheet } = bookOf([[`x, 5 ,"a,b",'90s`], ['=1']])
  textToColumns(book, sheet, range('A1:A2'), ',')
  expect(typedIn(sheet)).toEqual([
    ['x', 5, 'a,b', "'90s"],
    ['=1', null, null, null],
  ])
})

// The paste has to keep the quotes for the second step, or the semicolon in "Lee; Sons" would
// split it. The amounts are read with a decimal comma: "1.250,00" is 1250.
test('pasted lines with quotes around their fields come apart where they should', () => {
  const { book, sheet } = bookOf()
  const pasted = pasteText(book, sheet, '"Lee; Sons";"1.250,00"\n"May";"3,5"', { r: 0, c: 0 })
  textToColumns(book, sheet, pasted, ';')
  expect(typedIn(sheet)).toEqual([
    ['Lee; Sons', 1250],
    ['May', 3.5],
  ])
})

describe('find and go to', () => {
  test('finds shown texts or formulas, and replaces as if typed', () => {
    const { book, sheet } = bookOf([[{ v: 5, s: { fmt: '0.00' } }, 'x5'], ['=A1*2']])
    const opts = { matchCase: false, whole: false, inFormulas: true, allSheets: true, sheet }
    // The 5 is found in A1 and in "x5". As a whole nothing matches, because A1 shows 5.00. The
    // formula is found by "a1" without regard to case.
    expect(findAll(book, calc, '5', opts)).toHaveLength(2)
    expect(findAll(book, calc, '5', { ...opts, whole: true })).toHaveLength(0)
    expect(findAll(book, calc, 'a1', opts)).toEqual([{ sheetId: sheet.id, r: 1, c: 0 }])
    const replace = (r: number, c: number, find: string, by: string) =>
      replaceIn(book, calc, [{ sheetId: sheet.id, r, c }], find, by, opts).changed
    // Taking the x out of "x5" leaves "5", which is read as typed and becomes a number.
    expect([replace(1, 0, 'a1', 'B1'), replace(0, 1, 'X', '')]).toEqual([1, 1])
    expect([sheet.cell(1, 0)?.f, sheet.cell(0, 1)?.v]).toEqual(['=B1*2', 5])
    // Find text is plain text: signs that mean something in patterns or replacements match only
    // themselves.
    expect(replace(0, 1, '$&', 'x')).toBe(0)
  })

  // Either way of writing the amount finds both the number shown as 1,250.5 and the text in Arabic
  // digits, but not the digits behind a letter. Replaced by an Arabic 7, the amount becomes the
  // number 7 while the text keeps the digit as it was given.
  test.each(['1,250.5', '١٬٢٥٠٫٥'])('finds and replaces %s in the digits of both keyboards', find => {
    const { book, sheet } = bookOf([[{ v: 1250.5, s: { fmt: '#,##0.0' } }, 'رقم ١٬٢٥٠٫٥', 'A1250.5']])
    const opts = { matchCase: false, whole: false, inFormulas: false, allSheets: false, sheet }
    const hits = findAll(book, calc, find, opts)
    expect(hits.map(({ c }) => c)).toEqual([0, 1])
    expect(replaceIn(book, calc, hits, find, '٧', opts).changed).toBe(2)
    expect(typedIn(sheet)).toEqual([[7, 'رقم ٧', 'A1250.5']])
  })

  // The first three cells all show 12, but 11.6 does not contain it and must not become 15. In
  // 12.4 the typed digits hold it, so a partial replace gives 15.4. For the same reason 0.00
  // clears the 0 and spares 0.001. The month name shows only a part of its date, so replacing May
  // leaves the date alone.
  test.each([
    ['12', false, '15', [15.4, 11.6, 15, 0, 0.001, 1000.5, 0.05, 46_143]],
    ['12', true, '15', [12.4, 11.6, 15, 0, 0.001, 1000.5, 0.05, 46_143]],
    ['0.00', true, '', [12.4, 11.6, 12, null, 0.001, 1000.5, 0.05, 46_143]],
    ['1,000.50', false, '2', [12.4, 11.6, 12, 0, 0.001, 2, 0.05, 46_143]],
    [',', false, '.', [12.4, 11.6, 12, 0, 0.001, 1000.5, 0.05, 46_143]],
    ['5.0%', true, '6%', [12.4, 11.6, 12, 0, 0.001, 1000.5, 0.06, 46_143]],
    ['May', true, 'June', [12.4, 11.6, 12, 0, 0.001, 1000.5, 0.05, 46_143]],
  ])(
    'replaces %s (as a whole: %s) in what is typed, or in an amount that shows so in full',
    (find, whole, by, expected) => {
      const shown = (fmt: string, ...values: number[]) => values.map(v => ({ v, s: { fmt } }))
      const { book, sheet } = bookOf([
        [
          ...shown('#,##0', 12.4, 11.6, 12),
          ...shown('#,##0.00', 0, 0.001, 1000.5),
          ...shown('0.0%', 0.05),
          ...shown('mmmm', 46_143),
        ],
      ])
      const opts = { matchCase: false, whole, inFormulas: true, allSheets: false, sheet }
      replaceIn(book, calc, findAll(book, calc, find, opts), find, by, opts)
      expect(typedIn(sheet)).toEqual([expected])
    },
  )

  // The formula gives 11250.375, which contains the amount but is not equal to it, so it drops out
  // when the whole cell is compared. A comma that does not part thousands, as in 12,50, finds
  // nothing. "1,2" matches only the cell that shows its comma, and not 1.25.
  test.each([
    ['1250.375', false, [0, 1, 2]],
    ['1,250.375', false, [0, 1, 2]],
    ['١٢٥٠٫٣٧٥', true, [0, 1]],
    ['1250', true, []],
    ['12,50', false, []],
    ['1,2', false, [0]],
  ])('finds the amount %s with and without the commas of its thousands', (find, whole, expected) => {
    const { book, sheet } = bookOf([
      [{ v: 1250.375, s: { fmt: '#,##0.000' } }, 1250.375, '=A1+10000', 'A1250', 1.25],
    ])
    const opts = { matchCase: false, whole, inFormulas: false, allSheets: false, sheet }
    expect(findAll(book, calc, find, opts).map(({ c }) => c)).toEqual(expected)
  })

  // A straight apostrophe and a plain space also match the curly and the unbreakable form. The
  // other way round it is strict: looking for the unbreakable space takes out that one and leaves
  // the plain space in the same text.
  test.each([
    ["'s 5", 'Ali’s\u00a05', 'x', 'Alix'],
    ['\u00a0', 'Ali s\u00a05', '', 'Ali s5'],
  ])('finds %j in the forms of other programs, and such a form alone', (find, text, by, expected) => {
    const { book, sheet } = bookOf([[text]])
    const opts = { matchCase: false, whole: false, inFormulas: false, allSheets: false, sheet }
    const hits = findAll(book, calc, find, opts)
    expect(replaceIn(book, calc, hits, find, by, opts).changed).toBe(1)
    expect(typedIn(sheet)).toEqual([[expected]])
  })

  // 46150 is 8 May 2026. A year later it is 46515, which is 365 days on. The day is then changed
  // from 08 to 09 at whichever place the format shows it, so the new text has to be read in the
  // order of that format.
  test.each(['dd/mm/yyyy', 'mm/dd/yyyy'])('replaces in dates as they are shown: %s', fmt => {
    const { book, sheet } = bookOf([[{ v: 46_150, s: { fmt } }]])
    const opts = { matchCase: false, whole: false }
    const shown = () => formattedText(sheet.cell(0, 0)!.v!, fmt)
    const before = shown()
    expect(replaceIn(book, calc, [{ sheetId: sheet.id, r: 0, c: 0 }], '2026', '2027', opts).changed).toBe(1)
    expect([shown(), sheet.cell(0, 0)?.v]).toEqual([before.replace('2026', '2027'), 46_515])
    expect(replaceIn(book, calc, [{ sheetId: sheet.id, r: 0, c: 0 }], '08', '09', opts).changed).toBe(1)
    expect(shown()).toBe(before.replace('2026', '2027').replace('08', '09'))
  })

  // 05-02-2026 could be read either way, but 15-01-2026 below it can only begin with the day. Read
  // as one column, the first is therefore 5 February, or 46058. The leading zero keeps 0123 a
  // text, while its neighbours become numbers.
  test('a column of texts that become numbers or dates is read as one', () => {
    const { book, sheet } = bookOf([
      ['36489.91 EGP', '05-02-2026 x'],
      ['5 EGP', '15-01-2026 x'],
      ['0123 EGP', '1 x'],
    ])
    const hits = [0, 1, 2].flatMap(r => [0, 1].map(c => ({ sheetId: sheet.id, r, c })))
    const opts = { matchCase: false, whole: false }
    const without = (text: string) => replaceIn(book, calc, hits, text, '', opts).changed
    expect([without(' EGP'), without(' x')]).toEqual([3, 3])
    expect(typedIn(sheet)).toEqual([
      [36489.91, 46_058],
      [5, 46_037],
      ['0123', 1],
    ])
  })

  test('picks cells by kind, within the used area', () => {
    const { sheet } = bookOf([
      [1, null, 'x'],
      [{ v: 1, note: 'n' }, 2, 2],
    ])
    sheet.comments.set('0,1', { id: 'i', items: [], resolved: false })
    // Only numbers are asked for, so the x in C1 is no constant here. The last argument of the
    // call below counts the first row as hidden.
    const types = { numbers: true, text: false, logical: false, errors: false }
    const pick = (kind: Parameters<typeof goSpecial>[4]) =>
      goSpecial(sheet, calc, range('A1:Z99'), { r: 0, c: 0 }, kind, types, r => r === 0)
        .map(rangeName)
        .join(' ')
    // The range reaches to Z99, but the one blank found is B1, within the used cells. Notes and
    // comments are picked alike. The differences are taken from the active cell A1: along each row
    // against column A, and down each column against row 1, so A2, which equals A1, is not among
    // the latter.
    expect(pick('blanks')).toBe('B1')
    expect(pick('constants')).toBe('A1 A2:C2')
    expect(pick('notes')).toBe('B1 A2')
    expect(pick('visible')).toBe('A2:C2')
    expect(pick('rowDiff')).toBe('B1:C2')
    expect(pick('colDiff')).toBe('B2:C2')
  })
})

test('typing aids know the words above and the call at the caret', () => {
  const { sheet } = bookOf([['far'], [], ['b'], ['A'], [], ['a'], ['c']])
  // The words come from above and below the cell, up to the nearest gap beyond its own: "far" is
  // cut off by the empty second row. "A" and "a" count as one.
  expect(entriesAround(sheet, calc, 4, 0)).toEqual(['a', 'b', 'c'])
  // The line with the subtotal is no entry of the list and is not offered.
  const grouped = bookOf([['a', 1], ['a Total', '=SUBTOTAL(9,B1:B1)'], ['b', 2], []]).sheet
  expect(entriesAround(grouped, calc, 3, 0)).toEqual(['a', 'b'])
  for (const sums of [
    [5, 7],
    [null, null],
  ]) {
    // The heading is left out whether the column beside it holds numbers or is still empty, and a
    // title above the headings changes nothing in this.
    const titled = bookOf([['المجموعة', 'Sum'], ['بقالة', sums[0]], ['ألبان', sums[1]], []]).sheet
    expect(entriesAround(titled, calc, 3, 0)).toEqual(['ألبان', 'بقالة'])
  }
  const underTitle = bookOf([['Stock'], ['No.', 'المجموعة'], [1, 'بقالة'], [2, 'ألبان'], [3]]).sheet
  expect(entriesAround(underTitle, calc, 4, 1)).toEqual(['ألبان', 'بقالة'])
  const later = bookOf([
    [1, 2],
    [2, 4, 'Café Nil'],
    ['new', 'note'],
  ]).sheet
  // Here the first row is no heading, and the word above C3 is offered though the cell above it is
  // empty.
  expect(entriesAround(later, calc, 2, 2)).toEqual(['Café Nil'])
  const table = bookOf([['Kind'], ['a'], [], ['Sum']]).sheet
  table.tables.set('t', {
    name: 'Kinds',
    range: parseRange('A1:A3')!,
    header: true,
    totals: false,
    banded: false,
    style: 'medium',
  })
  // In a table the entries end at its edges: neither its heading nor the "Sum" below it is
  // offered.
  expect(entriesAround(table, calc, 2, 0)).toEqual(['a'])
  // Arguments are counted from 0, so the caret after the comma is in argument 1 of the inner call.
  // Commas and brackets inside a quoted text do not count, and a bare bracket opens no call.
  expect(calledFunction('=SUM(A1, MAX(B1,', 16)).toEqual({ name: 'MAX', arg: 1 })
  expect(calledFunction('=SUM("a,(b",(A1', 15)).toEqual({ name: 'SUM', arg: 1 })
  expect(formulaWord('=SU', 3)).toEqual({ start: 1, word: 'SU' })
  // No word is offered behind a sheet name or in a range of whole columns, where the letters are a
  // column. After "A1:" the letters IN are still given as a word.
  expect([formulaWord('=A1+Sheet1!B', 12), formulaWord('=SUM($C:$J)', 7)]).toEqual([null, null])
  expect([formulaWord('=SUM(B:B', 8), formulaWord('=SUM(A1:IN', 10)?.word]).toEqual([null, 'IN'])
})

test('the copy of a formula that a protected sheet hides holds its result', () => {
  const s = { hiddenF: true }
  const { book, sheet } = bookOf([[{ f: '=41+1', s }, { f: '=1+1' }]])
  // Every value is 42 in this evaluator, so a result in the clip can only have come from asking
  // for it. The copy is made anew at each call, before and after the protection.
  const copied = () => copyRange(sheet, { ...calc, value: () => 42 }, parseRange('A1:B1')!, false).cells[0]
  expect(copied()[0]).toEqual({ f: '=41+1', s })
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
  // Only the formula with the hidden mark turns into its result; the other one is copied as a
  // formula even from the protected sheet.
  expect(copied()).toEqual([{ v: 42, s }, { f: '=1+1' }])
})

test('cells arrive with their conditional colours, in one rule where the same one is there or right beside', () => {
  const { book, sheet } = bookOf([
    ['N', 1],
    ['M', 2],
    ['N', 3],
  ])
  const other = book.sheet(book.addSheet('Other'))!
  const late = { id: 'n', kind: 'formula', a: '=$A1="N"', range: parseRange('A1:B3')! } as const
  const bars = { id: 'b', kind: 'bars', range: parseRange('B1:B3')! } as const
  book.setSheet(sheet.id, { cond: [late, bars] })
  const paste = (from: string, on: typeof sheet, to: string, mode?: 'values') =>
    pasteClip(book, calc, copyRange(sheet, calc, parseRange(from)!, false), on, parseRange(to)!, mode)
  const rules = (on: typeof sheet) =>
    on.field('cond')?.map(({ kind, a, range }) => [kind, a, rangeName(range)])
  // Values alone bring no rules along. With two of the three rows the formula rule arrives,
  // shifted to row 5, but the bars do not, as only a part of their range was copied.
  paste('A1:B3', other, 'A5', 'values')
  expect(rules(other)).toBeUndefined()
  paste('A1:B2', other, 'A5')
  expect(rules(other)).toEqual([['formula', '=$A5="N"', 'A5:B6']])
  // This block lies right below the last one, so the formula rule grows to A5:B9 instead of being
  // doubled. The bars were copied with their whole range this time and come along.
  paste('A1:B3', other, 'A7')
  expect(rules(other)).toEqual([
    ['formula', '=$A5="N"', 'A5:B9'],
    ['bars', undefined, 'B7:B9'],
  ])
  // On the sheet itself the rules are the same ones, so both simply grow by row 4. The paste onto
  // row 2 lies within their ranges already and changes nothing.
  paste('A1:B1', sheet, 'A4')
  paste('A1:B1', sheet, 'A2')
  expect(rules(sheet)).toEqual([
    ['formula', '=$A1="N"', 'A1:B4'],
    ['bars', undefined, 'B1:B4'],
  ])
})

test('a list that is filled down cell by cell keeps one rule of each kind, in its order', () => {
  const { book, sheet } = bookOf([['N', 1, 2]])
  const whole = parseRange('A1:C1')!
  const cond = [
    { id: 'n', kind: 'formula', a: '=$A1="N"', range: whole },
    { id: 'c', kind: 'cell', op: 'gt', a: '=$B1', range: whole },
  ] as const
  book.setSheet(sheet.id, { cond: [...cond], validations: [{ type: 'custom', a: '=A1<>""', range: whole }] })
  // Nine pastes of one cell each, row by row. After the first cell of a row the rules cover an
  // uneven area, which has to close to one rectangle again once the row is full.
  for (const r of [1, 2, 3])
    for (const c of ['A', 'B', 'C'])
      pasteClip(book, calc, copyRange(sheet, calc, range(c + r), false), sheet, range(c + (r + 1)))
  const grown = parseRange('A1:C4')
  // Ids and order have to be those of the start, with only the ranges grown to A1:C4.
  expect(sheet.field('cond')).toEqual(cond.map(rule => ({ ...rule, range: grown })))
  expect(sheet.field('validations')).toMatchObject([{ a: '=A1<>""', range: grown }])
})

test('cells that are swapped by way of a third one leave no rules of their own', () => {
  const { book, sheet } = bookOf([
    ['N', 'M', 'N'],
    ['M', 'M', 'N'],
  ])
  const shifts = parseRange('A1:C2')!
  const cond = [
    { id: 'n', kind: 'cell', op: 'eq', a: 'N', range: shifts },
    { id: 't', kind: 'formula', a: '=AND(A1="N",B1="M")', range: parseRange('B1:C2')! },
  ] as const
  const validations = [
    { type: 'list', a: 'N,M', range: parseRange('A1:A2')! },
    { type: 'custom', a: '=A1<>B1', range: parseRange('B1:C2')! },
  ] as const
  book.setSheet(sheet.id, { cond: [...cond], validations: [...validations] })
  // Three cuts by way of a free place. Each takes a piece out of the rules' ranges and carries it
  // elsewhere, and the last ones have to fill the holes again.
  const swap = (one: string, other: string, free: string) => {
    for (const [from, to] of [
      [one, free],
      [other, one],
      [free, other],
    ])
      pasteClip(book, calc, copyRange(sheet, calc, range(from), true), sheet, range(to))
  }
  // The first swap exchanges the two rows in A and B, the second the single cells B1 and C2, which
  // lie in different rows and columns.
  swap('A1:B1', 'A2:B2', 'F9:G9')
  swap('B1', 'C2', 'F9')
  expect(typedIn(sheet)).toEqual([
    ['M', 'N', 'N'],
    ['N', 'M', 'M'],
  ])
  // Compared in full: no range may stay split, no rule may be left at F9, and no formula may have
  // shifted.
  expect([sheet.field('cond'), sheet.field('validations')]).toEqual([cond, validations])
})

// Plain whole numbers typed over percentages are read as percent, so 15 is 0.15. Amounts with two
// decimals are kept as amounts and get a format with thousands and decimals. Numbers with three
// decimals are kept too, and the percent format is taken off without another in its place.
test.each([
  ['15\n120', [0.15, 1.2], ['0%', '0%']],
  ['-151.48\n4,013.66', [-151.48, 4013.66], ['#,##0.00', '#,##0.00']],
  ['902.771\n1690.152', [902.771, 1690.152], [undefined, undefined]],
])('over percentages, %j is pasted as %j', (text, values, formats) => {
  const share = { v: 0.16, s: { fmt: '0%' } }
  const { book, sheet } = bookOf([[share], [share]])
  pasteText(book, sheet, text, { r: 0, c: 0 })
  const cells = [0, 1].map(r => sheet.cell(r, 0))
  expect([cells.map(cell => cell?.v), cells.map(cell => cell?.s?.fmt)]).toEqual([values, formats])
})
