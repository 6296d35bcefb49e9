/*
 * Checks what a window still has of its own changes in a workbook, and that taking them back
 * leaves what others wrote. Two joined windows start from the same rows, and steps are played in
 * either of them. `exist` then has to tell whether anything is left, and `takeBack` has to bring
 * both windows to the same content. Only what happens after `WorkbookChanges` is made counts as a
 * change, so where a test makes it marks what was saved. The last test compares the quick answer
 * of `exist` with the full reckoning over seeded random steps.
 */
import { expect, test, vi } from 'vitest'
import { put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange, usedRows } from '../../testing/lists'
import { randomFrom } from '../../testing/random'
import { twoWindows } from '../../testing/twoWindows'
import { bookToData } from '../bookData'
import { shiftCells } from '../positions'
import { replaceContent, WorkbookChanges } from './ownChanges'
import { Timeline } from './timeline'

type Side = ReturnType<typeof twoWindows>['here']

/**
 * The formula shows whether references have followed a move: one row inserted above all turns it
 * into =B2+B3.
 */
const ROWS = [
  ['c', 3],
  ['a', 1],
  ['b', '=B1+B2'],
]
/**
 * Capturing is stopped first, or steps played in quick succession could merge into one and a
 * single undo would take back several.
 */
const step = (change: (side: Side) => unknown) => (side: Side) => {
  side.book.undo.stopCapturing()
  change(side)
}
const type = (r: number, c: number, text: string | number) =>
  step(({ book, sheet }) => put(book, sheet, [[text]], r, c))
const rows = (at: number, count: number) =>
  step(({ book, sheet }) => shiftCells(book, sheet, 'rows', at, count))
/**
 * Orders the first two rows only, so "c", "a" become "a", "c" while "b" stays third.
 */
const sort = step(({ book, sheet }) =>
  sortRange(book, sheet, TYPED_VALUES, { top: 0, left: 0, bottom: 1, right: 1 }, [{ col: 0 }], false),
)
const undo = ({ book }: Side) => book.undo.undo()

/**
 * `mostWrites` has to be set and the changes watched before the first step runs, so that every
 * step on the side `here` is noted.
 */
function play(steps: readonly ['here' | 'there', (side: Side) => unknown][], mostWrites?: number) {
  const windows = twoWindows(ROWS)
  if (mostWrites) windows.here.book.undo.mostWrites = mostWrites
  const changes = new WorkbookChanges(windows.here.book)
  for (const [side, act] of steps) act(windows[side])
  return { ...windows, changes }
}

// What counts is the difference that remains, not that something was done: "c" overwritten by "x"
// and typed back leaves nothing, while an entry that another window merely moved is still there.
test.each<[string, Parameters<typeof play>[0], boolean]>([
  [
    'edits of others',
    [
      ['there', type(0, 0, 'x')],
      ['there', rows(0, 1)],
    ],
    false,
  ],
  ['an entry', [['here', type(0, 0, 'x')]], true],
  [
    'an entry typed back',
    [
      ['here', type(0, 0, 'x')],
      ['here', type(0, 0, 'c')],
    ],
    false,
  ],
  [
    'an undone insert',
    [
      ['here', rows(0, 2)],
      ['here', undo],
    ],
    false,
  ],
  ['a width', [['here', ({ book, sheet }) => book.setColWidth(sheet, [0], 99)]], true],
  ['a property', [['here', ({ book }) => book.setProp('calc', 'manual')]], true],
  [
    'an entry that another window moved',
    [
      ['here', type(0, 0, 'x')],
      ['there', rows(0, 1)],
    ],
    true,
  ],
])('is something left of %s', (_name, steps, left) => {
  expect(play(steps).changes.exist()).toBe(left)
})

// The expected rows hold for both windows, and the optional number limits the history. In the
// second case two rows inserted on top bring "a" to row 3, where the other types "his"; once they
// are taken back, "his" stands beside "a" in row 1.
test.each<[string, Parameters<typeof play>[0], unknown[][], number?]>([
  [
    'everything, when alone',
    [
      ['here', type(0, 2, 'x')],
      ['here', sort],
      ['here', rows(0, -1)],
      ['here', rows(1, 3)],
    ],
    ROWS,
  ],
  [
    'rows under which another typed',
    [
      ['here', rows(0, 2)],
      ['there', type(3, 2, 'his')],
    ],
    [
      ['c', 3, null],
      ['a', 1, 'his'],
      ['b', '=B1+B2', null],
    ],
  ],
  [
    'a sort after which another typed',
    [
      ['here', sort],
      ['there', type(0, 2, 'his')],
      ['there', type(0, 1, 7)],
    ],
    [
      ['c', 3, null],
      ['a', 7, 'his'],
      ['b', '=B1+B2', null],
    ],
  ],
  [
    'entries that another has moved since',
    [
      ['here', type(1, 0, 'mine')],
      ['here', type(2, 1, '=B1')],
      ['there', rows(0, 1)],
    ],
    [
      [null, null],
      ['c', 3],
      ['a', 1],
      ['b', '=B2+B3'],
    ],
  ],
  [
    'rows above which another inserted his',
    [
      ['here', rows(2, 2)],
      ['here', type(2, 0, 'mine')],
      ['there', rows(0, 1)],
    ],
    [
      [null, null],
      ['c', 3],
      ['a', 1],
      ['b', '=B2+B3'],
    ],
  ],
  [
    'all but the row that another filled',
    [
      ['here', type(0, 0, 'mine')],
      ['here', rows(0, 1)],
      ['there', type(0, 0, 'his')],
    ],
    [
      ['his', null],
      ['c', 3],
      ['a', 1],
      ['b', '=B2+B3'],
    ],
  ],
  [
    'a write too large for the journal, of which one cell was emptied again',
    [
      ['here', step(({ book, sheet }) => put(book, sheet, Array(100_001).fill([1]), 0, 2))],
      ['here', type(0, 2, '')],
    ],
    ROWS,
  ],
  [
    'what was undone and done again',
    [
      ['here', type(0, 0, 'x')],
      ['here', undo],
      ['here', ({ book }) => book.undo.redo()],
      ['there', rows(3, 1)],
      ['there', rows(2, 1)],
      ['there', rows(2, -1)],
    ],
    ROWS,
  ],
  [
    'a deletion that was undone, and in whose row another typed since',
    [
      ['here', rows(1, -1)],
      ['here', undo],
      ['there', type(1, 2, 'his')],
    ],
    [
      ['c', 3, null],
      ['a', 1, 'his'],
      ['b', '=B1+B2', null],
    ],
  ],
  [
    'nothing that another typed over',
    [
      ['here', type(0, 0, 'mine')],
      ['there', type(0, 0, 'his')],
    ],
    [['his', 3], ...ROWS.slice(1)],
  ],
  [
    'steps that the history dropped',
    [
      ['here', type(0, 1, 9)],
      ['here', sort],
      ['here', rows(0, 1)],
      ['here', type(1, 0, 'x')],
    ],
    ROWS,
    1,
  ],
])('takes back %s', (name, steps, expected, mostWrites) => {
  const { here, there, changes } = play(steps, mostWrites)
  // Only the "all but" case gives false: the inserted row has to stay because another has typed in
  // it.
  expect(changes.takeBack()).toBe(!name.startsWith('all but'))
  expect(typedIn(here.sheet)).toEqual(expected)
  expect(typedIn(there.sheet)).toEqual(expected)
})

test('many deletions beside the sorts of another are taken back in as few steps as he came between', () => {
  // 61 is prime, so the sixty numbers all differ and the sorts meet no ties.
  const { here, there } = twoWindows(Array.from({ length: 60 }, (_, i) => [`record ${i}`, (i * 37) % 61]))
  const changes = new WorkbookChanges(here.book)
  for (let i = 0; i < 30; i++) {
    // The index stays below 29, and 31 rows are still there before the last deletion, so each one
    // hits a filled row.
    rows((i * 7) % 29, -1)(here)
    const range = usedRows(there.sheet, 1)
    // Sorts come after the 10th, 20th and 30th deletion, which splits the deletions into three
    // runs of ten.
    if (i % 10 === 9)
      sortRange(there.book, there.sheet, TYPED_VALUES, range, [{ col: 1, desc: i > 10 }], false)
  }
  let written = 0
  here.book.ydoc.on('afterTransaction', ({ changed }) => {
    // Transactions that changed nothing are not counted.
    if (changed.size) written++
  })
  // The order in the array matters: `written` is read last, after `takeBack` has done its writing.
  // Three writes are expected, one for each run of deletions.
  expect([changes.exist(), changes.takeBack(), written]).toEqual([true, true, 3])
  expect(new Set(typedIn(there.sheet).map(([name]) => name)).size).toBe(60)
})

// An undo that reaches behind the saved state is a change too: it removes "second", and taking it
// back has to restore that.
test.each<[string, (side: Side) => void, boolean]>([
  ['an entry', type(0, 0, 'later'), false],
  ['an entry, with another at work', type(0, 0, 'later'), true],
  ['a sort', sort, false],
  ['an undo of what was saved', undo, false],
])('takes back %s down to what was saved', (_name, act, isJoined) => {
  const { here, there } = play([
    ['here', type(0, 0, 'z')],
    ['here', type(1, 0, 'second')],
  ])
  const saved = typedIn(here.sheet)
  const changes = new WorkbookChanges(here.book)
  // The history already holds two steps here, but they came before the watching and must not
  // count.
  expect([changes.happened(), changes.exist()]).toEqual([false, false])
  act(here)
  if (isJoined) type(5, 5, 'his')(there)
  expect([changes.happened(), changes.exist()]).toEqual([true, true])
  expect(changes.takeBack()).toBe(true)
  // The entry of the other window at row 5, column 5 makes the sheet larger, so only the three
  // rows and two columns that were saved are compared.
  expect(
    typedIn(here.sheet)
      .slice(0, 3)
      .map(row => row.slice(0, 2)),
  ).toEqual(saved)
})

test.each<[string, (side: Side) => void, unknown[]]>([
  ['inserts a row', rows(0, 1), [null, null, 'z', 'a', 'b']],
  ['sorts', sort, [null, 'a', 'z', 'b']],
])('what was saved stays so where another %s', (_name, move, expected) => {
  const { here, there } = play([['here', type(0, 0, 'z')]])
  const changes = new WorkbookChanges(here.book)
  move(there)
  expect(changes.exist()).toBe(false)
  // After either move the saved "z" is in row 1, so the 9 becomes its price. The next insert
  // brings it to row 2, where "later" overwrites the name. Both entries have to go, though rows
  // moved between them.
  type(1, 1, 9)(here)
  rows(0, 1)(there)
  type(2, 0, 'later')(here)
  expect(changes.takeBack()).toBe(true)
  expect(typedIn(here.sheet).map(([name]) => name)).toEqual(expected)
  expect(typedIn(here.sheet).flat()).not.toContain(9)
})

test('takes back sheets and properties', () => {
  const { here, there, changes } = play([
    ['here', ({ book }) => book.addSheet('mine')],
    ['here', ({ book }) => book.setProp('calc', 'manual')],
    ['there', ({ book }) => book.setProp('docProps', { title: 'his' })],
    ['here', ({ book, sheet }) => book.removeSheet(sheet.id)],
  ])
  changes.takeBack()
  // The removed sheet is back with its content, and the added one is gone.
  expect(there.book.sheets().map(typedIn)).toEqual([ROWS])
  expect(here.book.props.toJSON()).toEqual({ docProps: { title: 'his' } })
})

test('a new title is a change also after a print, which is none', () => {
  const { book } = twoWindows(ROWS).here
  const changes = new WorkbookChanges(book)
  const print = () =>
    book.ydoc.transact(() => book.setProp('docProps', { ...book.prop('docProps'), lastPrinted: 1 }), 'seed')
  print()
  expect(changes.exist()).toBe(false)
  book.setProp('docProps', { ...book.prop('docProps'), title: 'mine' })
  print()
  expect(changes.exist()).toBe(true)
  changes.takeBack()
  // The former value is noted at the first change that counts, which is the title. By then the
  // first print was done, so its time stays.
  expect(book.prop('docProps')).toEqual({ lastPrinted: 1 })
})

test.each([false, true])(
  'takes back that all was replaced by a version; others have written since: %s',
  isShared => {
    const { here, there } = twoWindows(ROWS)
    const version = bookToData(here.book)
    // Typed before the watching begins, so it belongs to what was saved, yet the version taken
    // above lacks it.
    type(1, 1, 'before')(here)
    const changes = new WorkbookChanges(here.book)
    type(0, 0, 'x')(here)
    replaceContent(here.book, version)
    expect(changes.exist()).toBe(true)
    // The sheet is looked up anew each time, because the replacement has put other sheets in the
    // place of the former ones.
    const put5 = ({ book }: Side, text: string) => put(book, book.sheets()[0], [[text]], 5, 0)
    put5(here, 'later')
    if (isShared) put5(there, 'his')
    expect(changes.takeBack()).toBe(!isShared)
    const [c, , b] = ROWS
    // When nobody else has written, the whole content from before the replacement is loaded,
    // "before" included and "x" left out. Otherwise the version stays, as loading would wipe out
    // "his", and `takeBack` tells by false that not all could go.
    const expected = isShared ? [...ROWS, [null, null], [null, null], ['his', null]] : [c, ['a', 'before'], b]
    expect(typedIn(there.book.sheets()[0])).toEqual(expected)
  },
)

test('whether something is left is known at once where an entry stands, and then as the whole reckoning has it', () => {
  // The spy sits on the prototype because the timeline is a private field of `WorkbookChanges`.
  const quick = vi.spyOn(Timeline.prototype, 'hasStandingEntry')
  let known = 0
  for (let seed = 1; seed <= 150; seed++) {
    const { int, pick } = randomFrom(seed)
    // Entries are listed twice to come up more often. Some of the values already stand in the
    // rows, so an entry may also bring back what was there.
    const acts = [
      () => type(int(0, 3), int(0, 2), pick(['c', 'a', 1, 3, '=B1', ''])),
      () => type(int(0, 3), int(0, 2), pick(['c', 'a', 1, 3, '=B1', ''])),
      () => rows(int(0, 2), pick([1, -1])),
      () => sort,
      () => undo,
      () => step(({ book }) => book.undo.redo()),
    ]
    const steps = Array.from({ length: int(2, 8) }, (): Parameters<typeof play>[0][number] => [
      pick(['here', 'here', 'there']),
      pick(acts)(),
    ])
    const { changes } = play(steps)
    // With the quick answer forced to false, `exist` has to go on to its later checks.
    quick.mockReturnValueOnce(false)
    const left = changes.exist()
    // The seed is on both sides so that a failure names the run to repeat.
    expect([seed, changes.exist()]).toEqual([seed, left])
    if (quick.mock.results.at(-1)?.value) known++
  }
  quick.mockRestore()
  // Without this floor the comparison could hold while the quick way hardly ever answered.
  expect(known).toBeGreaterThan(40)
})
