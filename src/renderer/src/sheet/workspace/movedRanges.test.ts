/*
 * Moves cells by cut and paste, insertion and removal, and checks that what is recorded about
 * their ranges moves with them: conditional rules, validations, edit ranges and the print area.
 * `ruled` builds a fresh book and screen for each test, `cut` drives the clipboard through the
 * commands, and `said` turns the sheet's records into short texts that can be compared. In the
 * table of cases, one undo after the move has to restore the texts taken before it.
 */
import { expect, test } from 'vitest'
import { parseRange, rangeName } from '../model/address'
import { copyRange } from '../model/clipboard'
import type { CondRule } from '../model/records'
import type { Sheet } from '../model/workbook'
import { bookOf } from '../testing/books'
import { screenOf } from '../testing/screen'

const at = (text: string) => parseRange(text)!

/** A list of ten records in A1:D11, with all that can be said of its ranges. */
function ruled() {
  // Row i holds its own number in B and ten times that in C, so a value found later tells which
  // row it came from: B5 is 4.
  const { book, sheet } = bookOf(Array.from({ length: 11 }, (_, i) => [`i${i}`, i, 10 * i, 'open']))
  const rule = (id: string, range: string, more: Partial<CondRule>): CondRule => ({
    id,
    kind: 'formula',
    range: at(range),
    ...more,
  })
  book.setSheet(sheet.id, {
    cond: [
      rule('state', 'A2:D11', { a: '=$D2="open"' }),
      rule('less', 'B2:B11', { kind: 'cell', op: 'lt', a: '=C2' }),
      rule('scale', 'A2:C11', { kind: 'scale' }),
    ],
    validations: [
      { range: at('B2:B11'), type: 'whole', op: 'lt', a: '=C2' },
      { range: at('D2:D11'), type: 'list', a: 'open,done' },
    ],
    editRanges: [{ title: 'amounts', range: at('B2:B11') }],
    page: { area: at('A1:D11'), orientation: 'landscape' },
  })
  // The rules and ranges set above leave the history here, so an undo in a test cannot take them
  // away.
  book.undo.clear()
  return { book, sheet, other: book.sheet(book.addSheet('Other'))!, screen: screenOf(book) }
}

/**
 * Rules split off by a move get ids that a test cannot foretell, so any id but the three known
 * ones reads "new". A rule without `a` ends after its range, as in "scale A2:C11", and a missing
 * field counts as an empty list.
 */
const said = (sheet: Sheet) => ({
  cond: (sheet.field('cond') ?? []).map(({ id, range, a = '' }) =>
    `${['state', 'less', 'scale'].includes(id) ? id : 'new'} ${rangeName(range)} ${a}`.trim(),
  ),
  typed: (sheet.field('validations') ?? []).map(({ range, a }) => `${rangeName(range)} ${a}`),
  open: (sheet.field('editRanges') ?? []).map(({ range }) => rangeName(range)),
  printed: sheet.field('page')?.area && rangeName(sheet.field('page')!.area!),
})

const cut = (
  { screen: { ctl, cmd, select } }: ReturnType<typeof ruled>,
  from: string,
  to: string,
  on?: Sheet,
) => {
  // The clip has to be taken before another sheet is shown, because it is read from the sheet on
  // screen.
  ctl.set({ clip: copyRange(ctl.sheet, ctl.calc, at(from), true) })
  if (on) ctl.showSheet(on.id)
  select(to)
  cmd.pasteData(ctl.state.clip!.text, '')
}

// Rule formulas are written for the top left cell of their range. Cutting A1:D11 to A21 adds 20
// rows to both, so A2:D11 with =$D2 becomes A22:D31 with =$D22. Cutting only column B moves the
// rule to H2:H11 but keeps =C2, since column C stayed.
test.each<[string, (desk: ReturnType<typeof ruled>) => void, ReturnType<typeof said>]>([
  [
    'a list that is cut takes all of it along',
    desk => cut(desk, 'A1:D11', 'A21'),
    {
      cond: ['state A22:D31 =$D22="open"', 'less B22:B31 =C22', 'scale A22:C31'],
      typed: ['B22:B31 =C22', 'D22:D31 open,done'],
      open: ['B22:B31'],
      printed: 'A21:D31',
    },
  ],
  [
    'a column goes with its own, and rules of others find it',
    desk => cut(desk, 'D1:D11', 'H1'),
    {
      cond: ['state A2:D11 =$H2="open"', 'new H2:H11 =$H2="open"', 'less B2:B11 =C2', 'scale A2:C11'],
      typed: ['B2:B11 =C2', 'H2:H11 open,done'],
      open: ['B2:B11'],
      printed: 'A1:D11',
    },
  ],
  [
    'what a moved rule reads beside its cells stays there',
    desk => cut(desk, 'B1:B11', 'H1'),
    {
      cond: ['state A2:D11 =$D2="open"', 'new H2:H11 =$D2="open"', 'less H2:H11 =C2', 'scale A2:C11'],
      typed: ['D2:D11 open,done', 'H2:H11 =C2'],
      open: ['H2:H11'],
      printed: 'A1:D11',
    },
  ],
  [
    'cells that are pushed down keep theirs',
    ({ screen: { cmd, select } }) => {
      // Two cells pushed down in column B make B2:B11 into B2:B13. A2:D11 is then no rectangle any
      // more, so its rule splits into A2:A11, B2:B13 and C2:D11.
      select('B4:B5')
      cmd.insert('cellsDown')
    },
    {
      cond: [
        'state A2:A11 =$D2="open"',
        'new B2:B13 =$D2="open"',
        'new C2:D11 =$D2="open"',
        'less B2:B13 =C2',
        'scale A2:A11',
        'new B2:B13',
        'new C2:C11',
      ],
      typed: ['B2:B13 =C2', 'D2:D11 open,done'],
      open: ['B2:B13'],
      printed: 'A1:D11',
    },
  ],
  [
    'and so do those that close up',
    ({ screen: { cmd, select } }) => {
      // The heading row goes, so ranges starting in row 2 now start in row 1, and the print area
      // loses a row.
      select('A1:D1')
      cmd.remove('cellsUp')
    },
    {
      cond: ['state A1:D10 =$D1="open"', 'less B1:B10 =C1', 'scale A1:C10'],
      typed: ['B1:B10 =C1', 'D1:D10 open,done'],
      open: ['B1:B10'],
      printed: 'A1:D10',
    },
  ],
])('ranges follow cells that move on their own: %s', (_name, move, after) => {
  const desk = ruled()
  const before = said(desk.sheet)
  move(desk)
  expect(said(desk.sheet)).toEqual(after)
  // A single undo must bring back cells and ranges together, so both belong to one step.
  desk.screen.cmd.undo()
  expect(said(desk.sheet)).toEqual(before)
})

test('whoever fills in a protected sheet leaves its ranges where they are', () => {
  const desk = ruled()
  const { book, sheet } = desk
  // The target is unlocked before the protection is set; the source B2:B11 is open through its
  // edit range.
  book.styleCells(sheet, at('H1:H11'), { unlocked: true })
  book.setSheet(sheet.id, { protect: { hash: 'h', salt: 's', allow: ['formatCells'] } })
  cut(desk, 'B2:B11', 'H2')
  // B5 is empty and its 4 is in H5, so the cut itself worked although the ranges stayed.
  expect([sheet.cell(4, 1)?.v, sheet.cell(4, 7)?.v]).toEqual([undefined, 4])
  expect([said(sheet).open, said(sheet).typed.includes('B2:B11 =C2')]).toEqual([['B2:B11'], true])
})

test('a list that is cut to another sheet leaves nothing behind', () => {
  const desk = ruled()
  cut(desk, 'A1:D11', 'A1', desk.other)
  expect(said(desk.sheet)).toEqual({ cond: [], typed: [], open: [], printed: undefined })
  expect(said(desk.other)).toMatchObject({
    cond: ['state A2:D11 =$D2="open"', 'less B2:B11 =C2', 'scale A2:C11'],
    printed: 'A1:D11',
  })
  // Only the area leaves the page settings; the orientation belongs to the sheet and stays.
  expect(desk.sheet.field('page')).toEqual({ orientation: 'landscape' })
})

test('a record that is cut and pasted as the last one comes under the rules of the others', () => {
  const desk = ruled()
  // Row 12 lies just below the list, so the ranges grow by one row, and the emptied row 5 does not
  // split them.
  cut(desk, 'A5:D5', 'A12')
  expect(said(desk.sheet).typed).toEqual(['B2:B12 =C2', 'D2:D12 open,done'])
})
