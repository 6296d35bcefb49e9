// Whatever is done between a cut and its paste, by chance: each word stands once, and each formula goes on naming its cells.
// CUT_RUNS tries more of them, from CUT_SEED on.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import type { SheetController } from '../../commands'
import { parseRange, unkey } from '../../model/address'
import { copyRange, pasteClip } from '../../model/clipboard'
import { renameSheet, shiftCells } from '../../model/positions'
import { pasteSpecial } from '../../model/specialPaste'
import { type Sheet, Workbook } from '../../model/workbook'
import { bookOf, put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange, usedRows } from '../../testing/lists'
import { randomFrom } from '../../testing/random'
import { screenOf } from '../../testing/screen'
import { bring, twoWindows } from '../../testing/twoWindows'
import { onCopyEvent } from './commands'

/** Also on a busy computer, what is copied here is short enough to be in the clipboard at once. */
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
afterEach(() => void vi.restoreAllMocks())

function press(ctl: SheetController, type: 'copy' | 'cut'): Record<string, string> {
  const data: Record<string, string> = {}
  const clipboardData = { setData: (kind: string, text: string) => void (data[kind] = text) }
  onCopyEvent(ctl, { type, preventDefault: () => undefined, clipboardData } as unknown as ClipboardEvent)
  return data
}

/**
 * Goes through the editor as typing does and not straight to book.setCell, so what is typed is a
 * step that undo can take back.
 */
function type(ctl: SheetController, text: string): void {
  ctl.editing.start(text, 'enter')
  ctl.editing.commit('none')
}

const ROWS = 6
/**
 * Seeds run from SEED to SEED + RUNS - 1, so without settings these are 1 to 150.
 */
const RUNS = Number(process.env.CUT_RUNS ?? 150)
const SEED = Number(process.env.CUT_SEED ?? 1)

/** Answers what went wrong, if anything did. */
function play(seed: number): string[] {
  // Each choice below is drawn from this one seed, in the order of the calls. Adding, removing or
  // moving an int or a pick changes what a given seed plays, so a seed noted earlier then no
  // longer repeats its failure.
  const { int, pick } = randomFrom(seed)
  // The numbers are 101, 138, 115, 152, 129 and 106: all different, so that a count finds each one
  // by itself, and not in order, so that sorting does move rows. Column C is ten times column B in
  // its own row, which is what torn checks.
  const here = bookOf(
    Array.from({ length: ROWS }, (_, i) => [
      `name ${i}`,
      101 + ((i * 37) % 60),
      `=B${i + 1}*10`,
      `note ${i}`,
    ]),
  )
  // Added before the state is encoded for the second book, so that book has the sheet as well and
  // finds it as sheets()[1].
  const other = here.book.sheet(here.book.addSheet('Other'))!
  const there = new Workbook(new Y.Doc())
  Y.applyUpdate(there.ydoc, Y.encodeStateAsUpdate(here.book.ydoc))
  const [theirs] = there.sheets()
  const { book, sheet } = here
  const { ctl, cmd, select } = screenOf(book)
  // Building the book must not be among the steps that are undone at the end: undoing everything
  // has to stop at the state in before.
  book.undo.clear()
  const state = () => JSON.stringify(book.sheets().map(each => [each.name, typedIn(each)]))
  // Words are listed as often as they stand, over all sheets, since countOf needs the duplicates.
  // A cell without a value adds nothing.
  const words = () => book.sheets().flatMap(each => [...each.cells.values()].flatMap(({ v }) => v ?? []))
  const before = state()
  // The top row is at most 4 and the cut at most three rows high, so it ends in row 6 at the
  // latest, inside the list.
  const [top, height] = [int(1, ROWS - 2), int(0, 2)]
  // The two letters are the first and the last column of the cut. CC cuts formulas alone, so that
  // no plain word is expected from it.
  const [left, right] = pick(['AD', 'AC', 'BC', 'AB', 'CC'])
  const cell = () => `${pick([left, right])}${top + int(0, height)}`
  const list = () => usedRows(sheet, 3)
  const row = () => int(1, ROWS)
  // Makes typed words and new sheet names unique, and gives each cell that the others move a row
  // of its own. It may skip numbers, because the text is built even when the formula is picked.
  let typed = 0
  // Turns false as soon as the other book takes part. Undo here does not take back what others
  // did, so from then on the way back to before is not compared.
  let isAlone = true
  // Which side hears first is left to chance; both have been told once it ends.
  const meet = () => {
    const [one, other] = int(0, 1) ? [book, there] : [there, book]
    bring(one, other)
    bring(other, one)
  }
  /** Of one whose line is slow, one may hear later. */
  const others = (act: () => unknown) => {
    isAlone = false
    act()
    if (int(0, 1)) meet()
  }
  // The acts are picked by their keys, so another entry also changes what the seeds play. Rows and
  // cells are drawn when an act runs, not when it is picked, and the same act may come twice.
  const acts: Record<string, () => unknown> = {
    insert: () => [select(`${row()}:${row()}`), cmd.insert('rows')],
    delete: () => [select(`${row()}:${row()}`), cmd.remove('rows')],
    'make room': () => [select(`A${row()}:D${row()}`), cmd.insert('cellsDown')],
    sort: () => cmd.sortRows(list(), [{ col: int(0, 1), desc: true }], false),
    'type over': () => [select(cell()), type(ctl, pick([`typed ${typed++}`, '=1+1']))],
    empty: () => [select(cell()), cmd.clear('contents')],
    colour: () => [select(cell()), cmd.setStyle({ fill: '#ff0000' })],
    rename: () => ctl.apply('cells', () => renameSheet(book, sheet, `Renamed ${typed++}`)),
    undo: () => cmd.undo(),
    redo: () => cmd.redo(),
    'others insert': () => others(() => shiftCells(there, theirs, 'rows', row(), 1)),
    'others delete': () => others(() => shiftCells(there, theirs, 'rows', row(), -1)),
    'others cut a cell to another sheet': () => {
      isAlone = false
      // The other book first learns what was done here, so that it moves a cell of the sheet as it
      // is now. The second meeting brings the move back before the next act.
      meet()
      const { top: r, left: c } = parseRange(cell())!
      const from = { top: r, left: c, bottom: r, right: c }
      // The counter rises only after bottom has read it, so top and bottom are the same row. Rows
      // from 40 on in the tenth column lie clear of B3, where the paste may come on that sheet.
      const to = { top: 40 + typed, left: 9, bottom: 40 + typed++, right: 9 }
      pasteClip(there, TYPED_VALUES, copyRange(theirs, TYPED_VALUES, from, true), there.sheets()[1], to)
      meet()
    },
    'others sort': () =>
      others(() => sortRange(there, theirs, TYPED_VALUES, list(), [{ col: 1, desc: true }], false)),
  }
  select(`${left}${top}:${right}${top + height}`)
  // What the paste has to bring, noted before the cut and without formulas, whose text may rightly
  // change. The top counts from 1 and slice from 0: with top 2 and height 1, slice(1, 3) takes
  // rows 2 and 3, and BC takes slice(1, 3) of the columns.
  const cut = typedIn(sheet)
    .slice(top - 1, top + height)
    .flatMap(each => each.slice('ABCD'.indexOf(left), 'ABCD'.indexOf(right) + 1))
    .filter(v => !String(v).startsWith('='))
  /** The records of which the formula reads another one. */
  const torn = () =>
    book.sheets().flatMap(each =>
      [...each.cells.entries()].flatMap(([k, { v }]) => {
        const [r, c] = unkey(k)
        const [number, formula] = [each.cell(r, c + 1)?.v, each.cell(r, c + 2)?.f]
        // A name counts as a record only while a number and a formula with a star stand right
        // beside it. So a record that was emptied in part, or whose formula became =1+1, is passed
        // over. For name 1 the number is 138, and the formula must give 1380.
        const isRecord = String(v).startsWith('name') && typeof number === 'number' && formula?.includes('*')
        return isRecord && ctl.calc.value(each, r, c + 2) !== number * 10 ? [`${v} is torn`] : []
      }),
    )
  const data = press(ctl, 'cut')
  const done = Array.from({ length: int(1, 4) }, () => pick(Object.keys(acts)))
  for (const name of done) acts[name]()
  // What the others did and this window has not heard yet must arrive before the words are
  // counted, or it would be blamed on the paste.
  if (!isAlone) meet()
  // Sorting, deleting or the others may have torn a record already; only those that the paste
  // tears are counted below.
  const tornBefore = torn()
  const stood = words()
  const [to, at] = pick([
    [sheet, 'A30'],
    [other, 'B3'],
  ] as [Sheet, string][])
  ctl.showSheet(to.id)
  select(at)
  cmd.pasteData(data['text/plain'], '')
  const after = words()
  const countOf = (all: readonly unknown[], word: unknown) => all.filter(each => each === word).length
  // A word that was deleted after the cut stood 0 times and must stand once after the paste; one
  // that still stood once must have moved, and so again stands once. One that stood twice before
  // may go on standing twice. The words of the cut are added because stood lacks those that were
  // deleted.
  const wrong = [...new Set([...stood, ...cut])].flatMap(word => {
    const count = countOf(after, word)
    return count === Math.max(1, countOf(stood, word)) ? [] : [`${word} stands ${count} times`]
  })
  wrong.push(...torn().filter(name => !tornBefore.includes(name)))
  const end = state()
  let steps = 0
  // Counts the steps while undoing all of them, so that exactly as many are repeated below.
  // Repeating must lead to the same end also when others took part.
  for (; book.undo.canUndo(); steps++) cmd.undo()
  if (isAlone && state() !== before) wrong.push(`undone: ${state()}`)
  for (; steps; steps--) cmd.redo()
  if (state() !== end) wrong.push(`repeated: ${state()}`)
  // The seed comes first: with it as CUT_SEED and CUT_RUNS at 1, the same run is played alone.
  return wrong.map(what => `${seed}, ${done.join(', ')}: ${what}`)
}

test('cut cells are pasted once and whole, whatever was done since, and so they are undone and repeated', () => {
  for (let seed = SEED; seed < SEED + RUNS; seed++) expect(play(seed)).toEqual([])
})

test.each([
  ['cut and then deleted are pasted as they were', 0],
  ['deleted after they were cut, and are there again, leave their place', 1],
])('cells that were %s', (_name, undone) => {
  const { book, sheet } = bookOf([[1, '=A1*2'], [2, '=A2*2'], [3]])
  const { ctl, cmd, select } = screenOf(book)
  select('A1:B2')
  const data = press(ctl, 'cut')
  select('A2:B2')
  // The 3 rises to A2, where the second cut row stood. The paste must not take it for a cut cell
  // and empty it. When the deletion is undone, the 3 is back in row 3 and the cut cells move away
  // from above it, so both cases end with the same rows.
  cmd.remove('cellsUp')
  if (undone) cmd.undo()
  select('A9')
  cmd.pasteData(data['text/plain'], '')
  expect(typedIn(sheet).filter(row => row.some(Boolean))).toEqual([
    [3, null],
    [1, '=A9*2'],
    [2, '=A10*2'],
  ])
})

test.each([
  ['its row', '3:3', 'rows'],
  ['its first column', 'A:A', 'cols'],
] as const)(
  'a record that is cut out of its table names its cells also when %s was deleted',
  (_name, at, what) => {
    const { book, sheet } = bookOf([
      ['Name', 'Price', 'Ten'],
      ...['a', 'b'].map((name, i) => [name, i + 1, '=[@Price]*10']),
    ])
    const table = { name: 'T', style: 'green', header: true, totals: false, banded: true } as const
    sheet.tables.set('t', { ...table, range: { top: 0, left: 0, bottom: 2, right: 2 } })
    const { ctl, cmd, select } = screenOf(book)
    select('A3:C3')
    const data = press(ctl, 'cut')
    select(at)
    cmd.remove(what)
    select('H8')
    cmd.pasteData(data['text/plain'], '')
    expect(typedIn(sheet)[7].slice(7)).toEqual(['b', 2, '=$I8*10'])
  },
)

test.each(['copy', 'cut'] as const)(
  'after a %s, a record calculates with its own cells also once its sheet is deleted',
  how => {
    const { book, sheet } = bookOf([[9], [5, '=A2*2', '=A1']])
    const other = book.sheet(book.addSheet('Other'))!
    const { ctl, cmd, select } = screenOf(book)
    select('A2:C2')
    const data = press(ctl, how)
    cmd.deleteSheet(sheet.id)
    // The sheet has to be gone before the paste, also if the command leaves it standing.
    if (book.sheet(sheet.id)) book.removeSheet(sheet.id)
    ctl.showSheet(other.id)
    select('A4')
    cmd.pasteData(data['text/plain'], '')
    // A2 was in the clip and becomes A4. A1 was not, and its sheet is gone, so nothing is left
    // that the third formula could name.
    expect(typedIn(other)[3]).toEqual([5, '=A4*2', '=#REF!'])
  },
)

test.each(['copy', 'cut'] as const)(
  'a word that is put right after a %s, and a text that becomes a number, are the cells that they were',
  how => {
    const { book, sheet } = bookOf([['12', 'colour']])
    const { ctl, cmd, select } = screenOf(book)
    select('A1:B1')
    const data = press(ctl, how)
    select('A1')
    // The format makes the text 12 a number, and the next line corrects the word beside it. Both
    // are still the cells that were copied or cut.
    cmd.setStyle({ fmt: '0.0' })
    ctl.apply('cells', () => book.setCell(sheet, 0, 1, { v: 'color' }, true))
    select('A3')
    cmd.pasteData(data['text/plain'], '')
    // Row 1 is where the cells were and row 3 where they were pasted. A cut moves them as they are
    // now, 12 and color, and empties row 1. A copy brings what they were when copied and leaves
    // the changes in row 1.
    const [first, , third] = typedIn(sheet)
    expect([first, third]).toEqual(
      how === 'cut'
        ? [
            [null, null],
            [12, 'color'],
          ]
        : [
            [12, 'color'],
            ['12', 'colour'],
          ],
    )
  },
)

test.each([
  ['goes on with its list', 0, '=COUNTIF(Grades!B2:B4,">2")'],
  ['counts what it did once that is taken back', 2, '=COUNTIF(Marks!B2:B3,">2")'],
])('a total that was cut, and over which something else was typed, %s', (_name, undone, formula) => {
  const { book, sheet } = bookOf([['=COUNTIF(Marks!B2:B3,">2")', '=COUNTIF(Marks!B2:B3,">1")']])
  const marks = book.sheet(book.addSheet('Marks'))!
  put(book, marks, [
    ['Name', 'Mark'],
    ['Ann', 1],
    ['Bob', 3],
  ])
  const { ctl, cmd, select } = screenOf(book)
  select('A1')
  const data = press(ctl, 'cut')
  type(ctl, 'see below')
  ctl.showSheet(marks.id)
  // Row 4 is right below the list, so a total over B2:B3 grows to B2:B4. The cut total must grow
  // too, though its cell says something else by now.
  select('A4')
  cmd.pasteData('Cid\t4', '')
  ctl.apply('cells', () => renameSheet(book, marks, 'Grades'))
  // Two steps take back the new sheet name and the pasted row, but not the typing, so A1 holds its
  // words in both cases.
  for (let i = 0; i < undone; i++) cmd.undo()
  ctl.showSheet(sheet.id)
  select('A9')
  cmd.pasteData(data['text/plain'], '')
  expect([sheet.cell(0, 0)?.v, sheet.cell(8, 0)?.f]).toEqual(['see below', formula])
})

test('a copied formula calls a sheet as it is called when it is pasted', () => {
  const { book, sheet } = bookOf([['=Rates!A1*2']])
  const rates = book.sheet(book.addSheet('Rates'))!
  put(book, rates, [[21]])
  const { ctl, cmd, select } = screenOf(book)
  select('A1')
  const data = press(ctl, 'copy')
  ctl.apply('cells', () => renameSheet(book, rates, '2027'))
  select('C1')
  cmd.pasteData(data['text/plain'], '')
  // The copy goes two columns to the right, so A1 becomes C1, which is empty on that sheet: hence
  // 0 and not 42. The new name starts with a digit and needs quotes.
  expect([sheet.cell(0, 2)?.f, ctl.calc.value(sheet, 0, 2)]).toEqual(["='2027'!C1*2", 0])
})

test('a cell that goes to another sheet by itself leaves the clip, and the others are pasted once', () => {
  const { book, sheet } = bookOf([['old'], ['two'], ['three']])
  const [other, third] = ['Other', 'Third'].map(name => book.sheet(book.addSheet(name))!)
  put(book, other, [['one']])
  const { ctl, cmd, select } = screenOf(book)
  ctl.showSheet(other.id)
  select('A1')
  const first = press(ctl, 'cut')
  ctl.showSheet(sheet.id)
  select('A1')
  cmd.pasteData(first['text/plain'], '')
  select('A1:A3')
  const data = press(ctl, 'cut')
  // Takes back the first paste: one returns to the other sheet and old to A1. The second cut still
  // lists three cells, but its first has left. So the paste brings two and three, leaves the first
  // place empty, and touches neither one nor old.
  cmd.undo()
  ctl.showSheet(third.id)
  select('A1')
  cmd.pasteData(data['text/plain'], '')
  expect([sheet, other, third].map(each => typedIn(each).flat())).toEqual([
    ['old'],
    ['one'],
    [null, 'two', 'three'],
  ])
})

test.each(['transpose', 'special'])(
  'a record that was deleted calculates with its own cells also with rows in place of columns: %s',
  how => {
    const { book, sheet } = bookOf([1, 2, 3].map((n, i) => [n, `=A${i + 1}*10`]))
    const { ctl, select, cmd } = screenOf(book)
    select('A1:B3')
    press(ctl, 'copy')
    select('2:2')
    cmd.remove('rows')
    select('D1')
    // The clip is taken from the controller, since these two functions are called directly and not
    // through the clipboard. It must still hold the 2 and its formula, whose row is deleted.
    const { clip, calc, sel } = ctl
    if (how === 'transpose') pasteClip(book, calc, clip!, sheet, sel.range, 'transpose')
    else {
      const options = { what: 'all', op: 'none', skipBlanks: false, transpose: true, link: false } as const
      pasteSpecial(book, calc, clip!, sheet, sel.range, options)
    }
    expect(typedIn(sheet).map(row => row.slice(3))).toEqual([
      [1, 2, 3],
      ['=D1*10', '=E1*10', '=F1*10'],
    ])
  },
)

test.each([
  ['its record', 'C3', null, [40]],
  ['its sheet', 'A3:C3', 'sheet', ['b', 4, 40]],
])(
  'a formula of a table gives its result once %s was deleted and its columns mean nothing',
  (_name, at, gone, all) => {
    // The record of b stands in row 3 with the price 4, so its formula gives 40.
    const { book, sheet } = bookOf([
      ['Name', 'Price', 'Ten'],
      ...['a', 'b', 'c'].map((name, i) => [name, 3 + i, '=[@Price]*10']),
    ])
    const table = { name: 'T', style: 'green', header: true, totals: false, banded: true } as const
    sheet.tables.set('t', { ...table, range: { top: 0, left: 0, bottom: 3, right: 2 } })
    const other = book.sheet(book.addSheet('Other'))!
    const { ctl, cmd, select } = screenOf(book)
    select(at)
    const data = press(ctl, 'copy')
    if (gone) book.removeSheet(sheet.id)
    else {
      select('3:3')
      cmd.remove('rows')
    }
    ctl.showSheet(other.id)
    select('A8')
    cmd.pasteData(data['text/plain'], '')
    // In the first case only the formula was copied, without its price; in the second the price
    // comes along, but the table is gone with its sheet. In both the column name leads nowhere,
    // and the result 40 is pasted.
    expect(typedIn(other)[7]).toEqual(all)
  },
)

test.each<[string, (book: Workbook, there: Workbook) => void]>([
  ['put right in this window', book => book.setCell(book.sheets()[0], 0, 2, { f: '=B1*3' }, true)],
  ['written anew by somebody else', (_book, there) => there.setCell(there.sheets()[0], 0, 2, { f: '=A1*2' })],
])('a copied formula stays what it was when its cell is %s, and follows its cells', (_name, change) => {
  const { here, there } = twoWindows([[1, 2, '=B1*2']])
  const { ctl, cmd, select } = screenOf(here.book)
  select('C1')
  const data = press(ctl, 'copy')
  ctl.apply('cells', () => change(here.book, there.book))
  select('B:B')
  cmd.insert('cols')
  select('D4')
  cmd.pasteData(data['text/plain'], '')
  // The new column moves C1 to D1 and B1 to C1. Pasted in D4, three rows below, =B1*2 therefore
  // reads C4. The factor is still 2, whatever was written in the cell since.
  expect(here.sheet.cell(3, 3)?.f).toBe('=C4*2')
})

test('what a script writes in a cut cell is something else: the cut is pasted as it was', () => {
  const { book, sheet } = bookOf([['cut']])
  const { ctl, cmd, select } = screenOf(book)
  select('A1')
  const data = press(ctl, 'cut')
  const range = { top: 0, left: 0, bottom: 0, right: 0 }
  // Unlike a word that its user puts right, this is not taken for the cut cell: new stays in A1,
  // and the paste brings cut.
  ctl.apply('cells', () => book.updateCells(sheet, range, cell => ({ ...cell, v: 'new' }), false))
  select('A3')
  cmd.pasteData(data['text/plain'], '')
  expect(typedIn(sheet).flat()).toEqual(['new', null, 'cut'])
})
