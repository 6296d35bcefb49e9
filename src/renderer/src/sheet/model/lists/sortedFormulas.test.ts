// What formulas of a list say once its rows have changed places: some belong to the records, others to their order.

import { expect, test } from 'vitest'
import { Calc } from '../../calc'
import { bookOf, type Typed, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'

/**
 * `day` and `dayOf` add this base and the date format, and `shown` takes the base off again, so
 * the expected texts can use small day numbers.
 */
const FIRST_DAY = 46_000
const DATE = { s: { fmt: 'dd.mm.yyyy' } }
const day = (n: number) => ({ v: FIRST_DAY + n, ...DATE })
const dayOf = (f: string) => ({ f, ...DATE })

/** Sorted by one title after another, or by several at once, `-` before those that come down; all but the first column may be filtered. */
function listOf(rows: readonly Typed[][]) {
  const { book, sheet } = bookOf(rows)
  const calc = new Calc(book)
  const [titles] = rows
  // A null title ends the list. What stands to the right of it, such as the pause in F3 or the
  // rate in F1, lies outside the sorted range and has to stay where it is.
  const width = titles.indexOf(null) < 0 ? titles.length : titles.indexOf(null)
  const range = { top: 0, left: 0, bottom: rows.length - 1, right: width - 1 }
  const shown = (title: string) =>
    rows.slice(1).map((_, i) => {
      const value = calc.value(sheet, i + 1, titles.indexOf(title))
      if (typeof value !== 'number') return value
      // The comparison is strict, so days count from 1: `day(3)` reads as 3, but `day(0)` would
      // keep the base. Amounts have to stay below the base for the same reason. Rounding to two
      // decimals makes 11/3 read as 3.67.
      return Math.round((value > FIRST_DAY ? value - FIRST_DAY : value) * 100) / 100
    })
  const sort = (by: string, part = range) => {
    // Without this, sorts in quick succession could merge into one undo step.
    book.undo.stopCapturing()
    // Titles are split at spaces, so a title that is sorted by can't contain one. `-customer -day`
    // becomes two keys, both descending, with the customer deciding first.
    const keys = by
      .split(' ')
      .map(key => ({ col: titles.indexOf(key.replace('-', '')), desc: key.startsWith('-') }))
    // The comparison is by identity: only the very object `range` counts as the list with its
    // titles. A copy with another `top` is sorted as plain records.
    sortRange(book, sheet, calc, part, keys, part === range)
  }
  return { book, sheet, range, shown, sort }
}

/**
 * These formulas mean a certain record or the whole list, not whichever row is above. In the first
 * list a is one day after d. Sorted by name, d stands in row 5 and a in row 2, so a has to read B5
 * to remain day 2. Paint starts after roof although drains stands between them, and the ranks go
 * on comparing all four records.
 */
const LISTS: Record<string, Typed[][]> = {
  'days that count on': [
    ['name', 'day', 'sales'],
    ['d', day(1), 40],
    ['a', dayOf('=B2+1'), 10],
    ['c', dayOf('=B3+1'), 60],
    ['b', dayOf('=B4+1'), 20],
  ],
  'years that count on': [
    ['name', 'year', 'sales'],
    ['d', 2015, 40],
    ['a', '=B2+1', 10],
    ['c', '=B3+1', 60],
    ['b', '=B4+1', 20],
  ],
  'starts after other trades, with days to wait': [
    ['trade', 'start', 'days', 'end', 'wait'],
    ['walls', day(1), 10, dayOf('=B2+C2'), null],
    ['roof', dayOf('=D2+E3'), 5, dayOf('=B3+C3'), 2],
    ['drains', day(3), 4, dayOf('=B4+C4'), null],
    ['paint', dayOf('=D3+E5'), 6, dayOf('=B5+C5'), 1],
    ['floor', dayOf('=D5+E6'), 3, dayOf('=B6+C6'), 4],
  ],
  'starts after other trades, with a fixed pause': [
    ['trade', 'start', 'days', 'end', null, 'pause'],
    ['walls', day(1), 10, dayOf('=B2+C2')],
    ['roof', dayOf('=D2+$F$3'), 5, dayOf('=B3+C3'), null, 2],
    ['drains', day(3), 4, dayOf('=B4+C4')],
    ['paint', dayOf('=D3+$F$3'), 6, dayOf('=B5+C5')],
    ['floor', dayOf('=D5+$F$3'), 3, dayOf('=B6+C6')],
  ],
  'prices that follow from others': [
    ['name', 'price', 'pieces'],
    ['single', 5, 1],
    ['six', '=B2*C3', 6],
    ['bag', 9, 1],
    ['two bags', '=B4*C5', 2],
    ['box', 7, 1],
    ['dozen', '=B2*C7', 12],
    ['can', 3, 1],
  ],
  'ranks and shares': [
    ['name', 'points', 'rank', 'share'],
    ['d', 40, '=RANK(B2,B$2:B$5)', '=B2/SUM(B$2:B$5)'],
    ['a', 10, '=RANK(B3,B$2:B$5)', '=B3/SUM(B$2:B$5)'],
    ['c', 60, '=RANK(B4,B$2:B$5)', '=B4/SUM(B$2:B$5)'],
    ['b', 20, '=RANK(B5,B$2:B$5)', '=B5/SUM(B$2:B$5)'],
  ],
}

test.each(Object.entries(LISTS))('%s stay with their records', (_, rows) => {
  const { book, sheet, range, shown, sort } = listOf(rows)
  const titles = rows[0].slice(0, range.right + 1) as string[]
  const typed = typedIn(sheet)
  // Results are keyed by name, so the comparison ignores the order of the rows and sees only
  // whether a record's values have changed. Names within a list have to be unique, or one record
  // would hide another.
  const byName = () => {
    const columns = titles.map(shown)
    return Object.fromEntries(columns[0].map((name, i) => [name, columns.map(column => column[i])]))
  }
  const before = byName()
  // Each title is sorted by twice in a row, first all ascending and then all descending. The
  // second pass meets a list already in order and must leave the values alone. The list isn't
  // reset in between, so an error in a rewritten formula would carry into later sorts.
  for (const by of [...titles, ...titles.map(title => `-${title}`)].flatMap(title => [title, title])) {
    sort(by)
    expect([by, byName()]).toEqual([by, before])
  }
  while (book.undo.canUndo()) book.undo.undo()
  expect(typedIn(sheet)).toEqual(typed)
  // Of a part that has no year of its own, nothing tells that it has years.
  if (titles[1] === 'year') return
  // The part begins below the first record, which stays in its row while the others move around
  // it. Formulas inside the part must still find that record.
  sort(titles[0], { ...range, top: 2 })
  expect(byName()).toEqual(before)
})

/**
 * Growth compares a record with the one before it, so the first record has none and holds `first`
 * instead: a dash, 0 or nothing.
 */
const growth = (first: Typed) => [
  ['name', 'year', 'sales', 'growth'],
  ['d', 2021, 100, first],
  ['a', 2022, 200, '=C3/C2-1'],
  ['c', 2023, 400, '=C4/C3-1'],
  ['b', 2024, 800, '=C5/C4-1'],
]
/**
 * `first` belongs to the place, not to the record. By name, a comes first and takes it over, b
 * gives 800/200-1 = 3, c gives 400/800-1 = -0.5 and d gives 100/400-1 = -0.75. By `-year` the
 * oldest record is at the bottom, so growth is read upwards and d keeps `first`.
 */
const growthSorts = (first: string): Record<string, string> => ({
  year: `d ${first}, a 1, c 1, b 1`,
  '-year': `b 1, c 1, a 1, d ${first}`,
  name: `a ${first}, b 3, c -0.5, d -0.75`,
  '-name': `d ${first}, c 3, b 1, a -0.75`,
})

// Each case gives the columns to read, the rows as typed, and for each sort the expected records
// from top to bottom. The direction of counting depends on the first key. By `customer day`, B's
// receipts run v 10, w 10+5 = 15, u 15+50 = 65. By `-customer -day` they still count from the top:
// u 50, w 55, v 65. By `-day` alone the oldest is at the bottom, so the balance counts upwards
// from there.
test.each<[string, string[], Typed[][], Record<string, string>]>([
  [
    'numbers',
    ['no'],
    [
      ['name', 'no'],
      ['b', 1],
      ['c', '=B2+1'],
      ['a', '=B3+1'],
      ['d', '=B4+1'],
    ],
    { name: 'a 1, b 2, c 3, d 4', '-name': 'd 1, c 2, b 3, a 4', '-no': 'd 4, a 3, c 2, b 1' },
  ],
  [
    'numbers of groups',
    ['no'],
    [
      ['name', 'group', 'no'],
      ['d', 'y', 1],
      ['a', 'y', '=C2+1'],
      ['c', 'x', 1],
      ['b', 'x', '=C4+1'],
      ['e', 'x', '=C5+1'],
    ],
    { group: 'c 1, b 2, e 3, d 1, a 2' },
  ],
  [
    'a balance for each customer, with late receipts',
    ['balance'],
    [
      ['name', 'customer', 'day', 'in', 'balance'],
      ['s', 'A', day(1), 100, '=D2'],
      ['t', 'A', day(2), 20, '=E2+D3'],
      ['u', 'B', day(5), 50, '=D4'],
      ['v', 'B', day(3), 10, '=E4+D5'],
      ['w', 'B', day(4), 5, '=E5+D6'],
      ['x', 'A', day(6), 1, '=E6+D7'],
    ],
    {
      customer: 's 100, t 120, x 121, u 50, v 60, w 65',
      '-customer': 'u 50, v 60, w 65, s 100, t 120, x 121',
      'customer day': 's 100, t 120, x 121, v 10, w 15, u 65',
      '-customer -day': 'u 50, w 55, v 65, x 1, t 21, s 121',
    },
  ],
  [
    'a balance for each day',
    ['balance'],
    [
      ['name', 'day', 'in', 'balance'],
      ['s', day(1), 100, '=C2'],
      ['t', day(1), 20, '=D2+C3'],
      ['u', day(2), 50, '=C4'],
      ['v', day(2), 5, '=D4+C5'],
      ['w', day(1), 1, '=D5+C6'],
    ],
    { day: 's 100, t 120, w 121, u 50, v 55', '-day': 'u 55, v 5, s 121, t 21, w 1' },
  ],
  [
    'a balance for each customer, in the order of the days and back',
    ['balance'],
    [
      ['name', 'customer', 'day', 'in', 'balance'],
      ['s', 'A', day(5), 100, '=D2'],
      ['t', 'A', day(6), 20, '=E2+D3'],
      ['u', 'B', day(1), 50, '=D4'],
      ['v', 'B', day(2), 5, '=E4+D5'],
    ],
    { 'customer day': 's 100, t 120, u 50, v 55', day: 'u 50, v 55, s 100, t 120' },
  ],
  [
    'a balance for each customer that was typed in at first',
    ['balance'],
    [
      ['name', 'customer', 'in', 'balance'],
      ['s', 'S', 100, 1000],
      ['t', 'S', 20, '=D2+C3'],
      ['u', 'S', 5, '=D3+C4'],
      ['v', 'A', 50, 50],
      ['w', 'A', 10, '=D5+C6'],
    ],
    { customer: 'v 50, w 60, s 1000, t 1020, u 1025', '-customer': 's 1000, t 1020, u 1025, v 50, w 60' },
  ],
  [
    'an opening balance for each customer',
    ['balance'],
    [
      ['name', 'customer', 'in', 'balance'],
      ['s', 'S', null, 1000],
      ['t', 'S', 20, '=D2+C3'],
      ['u', 'S', 5, '=D3+C4'],
      ['v', 'A', null, 500],
      ['w', 'A', 10, '=D5+C6'],
    ],
    { customer: 'v 500, w 510, s 1000, t 1020, u 1025' },
  ],
  [
    'a balance that was counted once, with a late receipt',
    ['balance'],
    [
      ['name', 'day', 'in', 'balance'],
      ['s', day(1), 100, '=C2'],
      ['t', day(3), 20, '=D2+C3'],
      ['u', day(5), 5, 500],
      ['v', day(7), 10, '=D4+C5'],
      ['w', day(4), 30, '=D5+C6'],
    ],
    {
      day: 's 100, t 120, w 150, u 500, v 510',
      '-day': 'v 510, u 500, w 150, t 120, s 100',
      '-name': 'w 30, v 40, u 500, t 520, s 620',
    },
  ],
  [
    'a balance that was counted twice, of which few records change places',
    ['balance'],
    [
      ['name', 'day', 'in', 'balance'],
      ['s', day(1), 100, '=C2'],
      ['t', day(2), 20, '=D2+C3'],
      ['u', day(5), 5, 500],
      ['v', day(4), 10, '=D4+C5'],
      ['w', day(6), 30, '=D5+C6'],
      ['x', day(8), 1, 600],
      ['y', day(7), 2, 700],
      ['z', day(9), 3, '=D8+C9'],
    ],
    { day: 's 100, t 120, v 130, u 500, w 530, y 700, x 600, z 603' },
  ],
  [
    'a balance that was typed in with its signs, and a rate beside the list',
    ['balance'],
    [
      ['name', 'day', 'amount', 'balance', null, 5],
      ['s', day(1), 100, '=C2'],
      ['t', day(3), 20, '=D2-C3'],
      ['u', day(5), 30, '=D3+C4'],
      ['v', day(2), 10, '=D4+C5*F1'],
    ],
    { day: 's 100, v 150, t 130, u 160', '-day': 'u 160, t 130, v 150, s 100' },
  ],
  [
    'a cash book with a late payment',
    ['opening', 'closing'],
    [
      ['name', 'day', 'opening', 'in', 'out', 'closing'],
      ['s', day(1), 100, 50, null, '=C2+D2-E2'],
      ['t', day(3), '=F2', 20, null, '=C3+D3-E3'],
      ['u', day(5), '=F3', null, 30, '=C4+D4-E4'],
      ['w', day(2), '=F4', null, 10, '=C5+D5-E5'],
    ],
    {
      day: 's 100 150, w 150 140, t 140 160, u 160 130',
      '-day': 'u 160 130, t 140 160, w 150 140, s 100 150',
      '-name': 'w 100 90, u 90 60, t 60 80, s 80 130',
    },
  ],
  [
    'a meter with a late reading',
    ['previous', 'used'],
    [
      ['name', 'day', 'previous', 'now', 'used'],
      ['s', day(1), 1000, 1050, '=D2-C2'],
      ['t', day(3), '=D2', 1100, '=D3-C3'],
      ['u', day(5), '=D3', 1180, '=D4-C4'],
      ['w', day(4), '=D4', 1130, '=D5-C5'],
    ],
    {
      day: 's 1000 50, t 1050 50, w 1100 30, u 1130 50',
      '-day': 'u 1130 50, w 1100 30, t 1050 50, s 1000 50',
    },
  ],
  [
    'sums so far',
    ['sum'],
    [
      ['name', 'day', 'in', 'sum'],
      ['b', day(1), 10, '=SUM(C$2:C2)'],
      ['c', day(2), 20, '=SUM(C$2:C3)'],
      ['a', day(3), 30, '=SUM(C$2:C4)'],
    ],
    { day: 'b 10, c 30, a 60', '-day': 'a 60, c 30, b 10', name: 'a 30, b 40, c 60' },
  ],
  [
    'means of three days',
    ['mean'],
    [
      ['name', 'day', 'v', 'mean'],
      ['a', day(1), 1, null],
      ['b', day(2), 2, null],
      ['c', day(3), 6, '=AVERAGE(C2:C4)'],
      ['e', day(5), 4, '=AVERAGE(C3:C5)'],
      ['d', day(4), 1, '=AVERAGE(C4:C6)'],
    ],
    { day: 'a , b , c 3, d 3, e 3.67' },
  ],
  ['growth after "–"', ['growth'], growth('–'), growthSorts('–')],
  ['growth after 0', ['growth'], growth(0), growthSorts('0')],
  ['growth after nothing', ['growth'], growth(null), growthSorts('')],
])('%s: read in the new order', (_, read, rows, sorts) => {
  // Each sort starts from a newly built list, so its first result comes from the formulas as
  // typed.
  for (const by of Object.keys(sorts)) {
    const { book, sheet, shown, sort } = listOf(rows)
    const typed = typedIn(sheet)
    const columns = () => ['name', ...read].map(shown)
    const seen = () => {
      const [names, ...values] = columns()
      // Values follow the name in the order of `read`, as in `s 100 150` for opening and closing.
      // An empty cell joins as nothing and leaves the space after the name, which is why `a `
      // appears in the expected texts.
      return names.map((name, i) => [name, ...values.map(column => column[i])].join(' ')).join(', ')
    }
    const time = ['day', 'year'].find(title => title in sorts)
    // After sorting twice by the same key, the list goes into order of time and then back, so a
    // result must not depend on the order before it. For `-name` the sorts are `-name`, `-name`,
    // `day`, `-day`; for `name` they are `name`, `name`, `day`, `name`. A case that has `day` and
    // a descending key therefore needs an entry for `-day` too, and likewise with `year`.
    for (const each of [by, by, ...(time ? [time, by.startsWith('-') ? `-${time}` : by] : [])]) {
      sort(each)
      expect([by, each, seen()]).toEqual([by, each, sorts[each]])
    }
    while (book.undo.canUndo()) book.undo.undo()
    // Undoing all sorts has to bring back what was typed, not merely cells that show the same
    // values.
    expect(typedIn(sheet)).toEqual(typed)
  }
})
