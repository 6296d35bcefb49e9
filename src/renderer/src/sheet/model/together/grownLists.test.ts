// Three people add records to one list at once, on slow and broken lines, and one of them takes his back and repeats them: the
// list, its formulas and a total elsewhere have all records that stand there in the end.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { Calc } from '../../calc'
import { bookOf, put, type Typed, typedIn } from '../../testing/books'
import { randomFrom } from '../../testing/random'
import { parseRange, rangeName } from '../address'
import { joinLists } from '../lists/newRecords'
import { createTable, setTotals } from '../lists/tableEdits'
import { shiftCells } from '../positions'
import { type Sheet, Workbook } from '../workbook'
import { watchMetRecords } from './metRecords'

const GOODS = [
  ['article', 'price', 'stock', 'value'],
  ['tea', 2, 3, '=B2*C2'],
  ['soap', 4, 3, '=B3*C3'],
  ['salt', 4, 5, '=B4*C4'],
]
const LIST = parseRange('A1:D4')!

function open(seed: number, list: 'table' | 'filter' | null, rows: Typed[][] = GOODS) {
  const { book, sheet } = bookOf(rows)
  if (list === 'table') createTable(book, sheet, LIST, true)
  else if (list) book.setSheet(sheet.id, { filter: { range: LIST, criteria: {} } })
  put(book, book.sheet(book.addSheet('Sums'))!, [['=SUM(Sheet1!B2:B4)']])
  const state = Y.encodeStateAsUpdate(book.ydoc)
  return ['ann', 'bob', 'eve'].map((name, i) => {
    const ydoc = Object.assign(new Y.Doc(), { clientID: 1000 + ((i + seed) % 3) })
    Y.applyUpdate(ydoc, state)
    const own = new Workbook(ydoc)
    const calc = new Calc(own)
    watchMetRecords(own, calc)
    return { name, ydoc, book: own, calc, sheet: own.sheets()[0] }
  })
}

type Person = ReturnType<typeof open>[number]

/** Of the first two columns alone. */
const setFilter = (book: Workbook, sheet: Sheet, criteria: Record<number, string[]> = {}): void =>
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:B4')!, criteria } })

function addRecord({ name, book, calc, sheet }: Person, r = sheet.usedEnd().row + 1): void {
  for (const [c, word] of [`${name} ${r}`, r, 2].entries()) {
    book.transact(() => {
      put(book, sheet, [[word]], r, c)
      joinLists(book, sheet, calc, { top: r, bottom: r, left: c, right: c })
    })
    book.undo.stopCapturing()
  }
}

const clear = (book: Workbook, sheet: Sheet, r: number, last: number): void =>
  book.transact(() => {
    for (let c = 0; c <= last; c++) if (r || c === last) book.setCell(sheet, r, c, null)
  })

const listOf = (sheet: Sheet) => [...sheet.tables.values()][0] ?? sheet.field('filter')

test.each(['table', 'filter'] as const)('a %s that several people make longer at once', list => {
  for (let seed = 0; seed < 32; seed++) {
    const people = open(seed, list)
    const [ann, bob, eve] = people
    const { int, pick } = randomFrom(seed)
    const line = new Line(people, () => int(1, 8))
    for (let i = 0; i < 3; i++) addRecord(bob)
    line.settle()
    const isAway = int(0, 2) > 0
    if (isAway) line.disconnect(ann)
    const steps = int(0, 12)
    const { undo } = bob.book
    const acts = [...Array(steps).fill(() => undo.undo()), ...Array(steps).fill(() => undo.redo())]
    for (let i = 0; i < 24; i++) {
      if (int(0, 3) < 2) addRecord(pick([ann, eve]))
      else acts.shift()?.()
      if (int(0, 1)) line.tick()
    }
    for (const act of acts) act()
    if (isAway) line.reconnect(ann)
    line.settle()
    const last = ann.sheet.usedEnd().row
    const values = Array.from({ length: last }, (_, r) => ann.sheet.cell(r + 1, 3)?.f)
    expect([
      seed,
      rangeName(listOf(ann.sheet)!.range),
      ann.book.sheets()[1].cell(0, 0)?.f,
      ...values,
    ]).toEqual([
      seed,
      `A1:D${last + 1}`,
      `=SUM(Sheet1!B2:B${last + 1})`,
      ...values.map((_, i) => `=B${i + 2}*C${i + 2}`),
    ])
  }
})

test.each([
  { what: 'a record at the end', list: 'table', top: 1 },
  { what: 'one under the headings', list: 'filter', top: 1, isFirst: true },
  { what: 'a title above the list', list: 'filter', top: 2 },
] as const)(
  'nobody is told that his sum gave way, and it has all records, when one adds a column and a record, and another $what',
  ({ list, top, ...its }) => {
    for (let seed = 0; seed < 3; seed++) {
      const people = open(seed, list)
      const [ann, bob] = people
      const told: string[] = []
      for (const { name, book } of people)
        book.onOverruled = cells => void told.push(...cells.map(({ record }) => `${name}: ${record.f}`))
      const line = new Line(people, () => 1)
      line.disconnect(ann)
      if ('isFirst' in its) {
        shiftCells(ann.book, ann.sheet, 'rows', 1, 1)
        addRecord(ann, 1)
      } else addRecord(ann)
      for (const person of [ann, bob]) addRecord(person)
      ann.book.undo.undo()
      ann.book.undo.redo()
      if (top > 1) shiftCells(ann.book, ann.sheet, 'rows', 0, 1)
      shiftCells(bob.book, bob.sheet, 'cols', 1, 1)
      line.reconnect(ann)
      line.settle()
      const sums = people.map(({ book }) => book.sheets()[1].cell(0, 0)?.f)
      expect([seed, told, sums]).toEqual([seed, [], Array(3).fill(`=SUM(Sheet1!C${top + 1}:C${top + 6})`)])
    }
  },
)

test.each([
  { away: 0, more: 0 },
  { away: 1, more: 0 },
  { away: 0, more: 1 },
  { away: 1, more: 1 },
])(
  'a record that one adds while another gives the table $more more and a total stands above that, and every sum counts it once (away: $away)',
  ({ away, more }) => {
    const people = open(0, 'table').slice(0, 2)
    const [ann, bob] = people
    const line = new Line(people, () => 1)
    line.disconnect(people[away])
    addRecord(ann)
    put(ann.book, ann.sheet, [['=B5']], 0, 6)
    for (let i = 0; i < more; i++) addRecord(bob)
    const [[id]] = bob.sheet.tables.entries()
    setTotals(bob.book, bob.sheet, bob.calc, id, true)
    line.reconnect(people[away])
    line.settle()
    const last = 5 + more
    for (const { book, sheet } of people) {
      const record = [4, 5].find(r => String(sheet.cell(r, 0)?.v).startsWith('ann'))!
      const sums = [sheet.cell(last, 1), sheet.cell(0, 6), book.sheets()[1].cell(0, 0)].map(cell => cell?.f)
      const ranges = [listOf(sheet)!, sheet.field('filter')!].map(({ range }) => rangeName(range))
      expect([...ranges, ...sums]).toEqual([
        `A1:D${last + 1}`,
        `A1:D${last}`,
        `=SUBTOTAL(109,B2:B${last})`,
        `=B${record + 1}`,
        `=SUM(Sheet1!B2:B${last})`,
      ])
    }
    for (const [way, end] of [
      ['undo', last],
      ['redo', last + 1],
    ] as const) {
      bob.book.undo[way]()
      line.settle()
      for (const { sheet } of people) {
        const { totals, range } = [...sheet.tables.values()][0]
        expect([totals, rangeName(range), sheet.usedEnd().row]).toEqual([
          way === 'redo',
          `A1:D${end}`,
          end - 1,
        ])
      }
    }
  },
)

test.each([0, 1])('a total that two give a table at once stands there once (away: %i)', away => {
  const people = open(0, 'table').slice(0, 2)
  const line = new Line(people, () => 1)
  line.disconnect(people[away])
  for (const { book, sheet, calc } of people) setTotals(book, sheet, calc, [...sheet.tables.keys()][0], true)
  line.reconnect(people[away])
  line.settle()
  for (const { sheet } of people) {
    const sums = [4, 5].map(r => sheet.cell(r, 1)?.f)
    expect([rangeName(listOf(sheet)!.range), ...sums]).toEqual(['A1:D5', '=SUBTOTAL(109,B2:B4)', undefined])
  }
})

test.each([
  { what: 'are repeated', on: true, more: 1, away: true },
  { what: 'are repeated', on: true, more: 2, away: false },
  { what: 'had been taken from it', on: false, more: 1, away: false },
  { what: 'had been taken from it', on: false, more: 2, away: true },
])('totals that $what stand below $more that another has added since (away: $away), and count them', its => {
  const people = open(0, 'table').slice(0, 2)
  const [ann, bob] = people
  const { undo } = bob.book
  const [[id]] = bob.sheet.tables.entries()
  const line = new Line(people, () => 1)
  const turn = (on: boolean) => {
    setTotals(bob.book, bob.sheet, bob.calc, id, on)
    undo.stopCapturing()
    line.settle()
  }
  put(bob.book, bob.sheet, [['sea salt']], 3, 0)
  undo.stopCapturing()
  turn(true)
  if (its.on) undo.undo()
  else turn(false)
  line.settle()
  if (its.away) line.disconnect(ann)
  for (let i = 0; i < its.more; i++) addRecord(ann)
  if (its.away) line.reconnect(ann)
  line.settle()
  const last = 4 + its.more
  const ends = () => people.map(({ sheet }) => [rangeName(listOf(sheet)!.range), sheet.usedEnd().row + 1])
  for (const way of its.on ? (['redo', 'undo', 'redo'] as const) : (['undo', 'redo', 'undo'] as const)) {
    undo[way]()
    line.settle()
    const hasTotals = way === (its.on ? 'redo' : 'undo')
    const end = hasTotals ? last + 1 : last
    expect(ends()).toEqual(Array(2).fill([`A1:D${end}`, end]))
    if (hasTotals) expect(ann.sheet.cell(last, 1)?.f).toBe(`=SUBTOTAL(109,B2:B${last})`)
  }
  for (let i = 0; i < 2; i++) undo.undo()
  expect(bob.sheet.cell(3, 0)?.v).toBe('salt')
})

const NEWS: [string, (person: Person) => void][] = [
  ['nothing', () => undefined],
  ['a note elsewhere', ({ book, sheet }) => put(book, sheet, [['call Bob']], 0, 8)],
  ['a condition to its filter', ({ book, sheet }) => setFilter(book, sheet, { 0: ['tea'] })],
]
const WAYS = ['at once', 'while away', 'while away, with a filter of his own'] as const

test.each(WAYS.flatMap(way => NEWS.map(([what, act]) => ({ way, what, act }))))(
  'what one writes right below a filtered list stays below it when another adds $what $way',
  ({ way, act }) => {
    const people = open(0, 'filter').slice(0, 2)
    const [ann, bob] = people
    const line = new Line(people, () => 1)
    if (way !== WAYS[2]) setFilter(ann.book, ann.sheet)
    line.settle()
    if (way !== WAYS[0]) line.disconnect(ann)
    if (way === WAYS[2]) setFilter(ann.book, ann.sheet)
    put(ann.book, ann.sheet, [['dear'], ['cheap']], 4, 0)
    put(ann.book, ann.sheet, [['=COUNTIF(B2:B4,">3")'], ['=COUNTIF(B2:B4,"<3")']], 4, 4)
    put(ann.book, ann.sheet, [['=COUNTA(A2:A4)']], 8, 0)
    act(bob)
    if (way !== WAYS[0]) line.reconnect(ann)
    line.settle()
    for (const { sheet } of people) {
      const { range } = sheet.field('filter')!
      expect([rangeName(range), sheet.cell(8, 0)?.f]).toEqual(['A1:B4', '=COUNTA(A2:A4)'])
    }
  },
)

test.each(['table', 'filter'] as const)('a %s that came with a file leaves out what it did there', list => {
  const people = open(0, list).slice(0, 2)
  const [ann] = people
  const line = new Line(people, () => 1)
  line.disconnect(ann)
  ann.book.removeSheet(ann.sheet.id)
  const sheet = ann.book.sheet(ann.book.addSheet('Stock'))!
  put(ann.book, sheet, [...GOODS, ['rice', 7, 1, '=B5*C5'], ['=COUNTA(A2:A4)']])
  if (list === 'table') createTable(ann.book, sheet, LIST, true)
  else ann.book.setSheet(sheet.id, { filter: { range: LIST, criteria: {} } })
  line.reconnect(ann)
  line.settle()
  for (const { book } of people) {
    const stock = book.sheetByName('Stock')!
    expect([rangeName(listOf(stock)!.range), stock.cell(5, 0)?.f]).toEqual(['A1:D4', '=COUNTA(A2:A4)'])
  }
})

test.each([0, 1])(
  'nobody is told of the rank of a pupil whom another deletes while he adds one (away: %i)',
  away => {
    const ranked = (marks: readonly number[]) =>
      marks.map((mark, i) => [`pupil ${mark}`, mark, `=RANK(B${i + 2},$B$2:$B$${marks.length + 1})`])
    const people = open(0, null, [['name', 'mark', 'rank'], ...ranked([7, 9, 5, 8, 6])])
    const [ann, bob] = people
    const told: unknown[] = []
    for (const { book } of people) book.onOverruled = cells => told.push(...cells.map(({ record }) => record))
    const line = new Line(people, () => 1)
    line.disconnect(people[away])
    put(ann.book, ann.sheet, [['pupil 10', 10]], 6)
    joinLists(ann.book, ann.sheet, ann.calc, { top: 6, bottom: 6, left: 0, right: 1 })
    shiftCells(bob.book, bob.sheet, 'rows', 3, -1)
    line.reconnect(people[away])
    line.settle()
    const ranks = () => people.map(({ sheet }) => typedIn(sheet).map(row => row[2]))
    const all = (count: number) =>
      Array.from({ length: count }, (_, i) => `=RANK(B${i + 2},$B$2:$B$${count + 1})`)
    expect([told, ranks()]).toEqual([[], Array(3).fill(['rank', ...all(5)])])
  },
)

test.each([true, false])(
  'pupils that three add at once have their ranks among all of them (away: %s)',
  away => {
    const rankOf = (r: number, last: number) => `=RANK(B${r},$B$2:$B$${last})`
    const marks = [50, 60, 70].map((mark, i) => [`pupil ${i}`, mark, 2, rankOf(i + 2, 4)])
    for (const seed of [0, 1]) {
      const people = open(seed, null, [['name', 'mark', 'class', 'rank'], ...marks])
      const line = new Line(people, () => 1)
      if (away) line.disconnect(people[0])
      for (const [i, person] of people.entries()) for (let added = 0; added <= i; added++) addRecord(person)
      if (away) line.reconnect(people[0])
      line.settle()
      const ranks = Array.from({ length: 9 }, (_, i) => rankOf(i + 2, 10))
      for (const { sheet } of people) expect(typedIn(sheet).map(row => row[3])).toEqual(['rank', ...ranks])
    }
  },
)

test('pupils whom two add at the end and insert above at once have the rank of their own row, among all', () => {
  const rankOf = (r: number, last: number) => `=RANK(B${r},$B$2:$B$${last})`
  const marks = [50, 60, 70].map((mark, i) => [`pupil ${i}`, mark, 2, rankOf(i + 2, 4)])
  const insert = (person: Person, r: number) => {
    shiftCells(person.book, person.sheet, 'rows', r, 1)
    addRecord(person, r)
  }
  for (let ticks = 0; ticks < 16; ticks++) {
    const people = open(0, null, [['name', 'mark', 'class', 'rank'], ...marks])
    const [ann, bob] = people
    const line = new Line(people, () => 2)
    addRecord(ann)
    addRecord(bob)
    insert(bob, 2)
    for (let i = 0; i < ticks; i++) line.tick()
    insert(ann, 3)
    line.settle()
    const ranks = Array.from({ length: 7 }, (_, i) => rankOf(i + 2, 8))
    for (const { sheet } of people)
      expect([ticks, ...typedIn(sheet).map(row => row[3])]).toEqual([ticks, 'rank', ...ranks])
  }
})

test.each([
  { what: 'a pupil', act: ({ book, sheet }) => shiftCells(book, sheet, 'rows', 3, -1) },
  { what: 'the first pupil', act: ({ book, sheet }) => shiftCells(book, sheet, 'rows', 1, -1) },
  { what: 'the cells of a pupil', act: ({ book, sheet }) => clear(book, sheet, 3, 3) },
  { what: 'the mean beside them', act: ({ book, sheet }) => clear(book, sheet, 0, 7) },
  { what: 'the table', act: ({ sheet }) => sheet.tables.clear() },
] as { what: string; act: (person: Person) => void }[])(
  '$what that one deletes and brings back knows the pupils whom others have added since',
  ({ act }) => {
    const rankOf = (r: number, last: number) => `=RANK(B${r},$B$2:$B$${last})`
    for (const away of [null, 0, 1]) {
      const marks = [7, 9, 5, 8].map((mark, i) => [`pupil ${mark}`, mark, 2, rankOf(i + 2, 6)])
      const people = open(0, null, [
        ['name', 'mark', 'class', 'rank', null, null, null, '=AVERAGE(B2:B6)'],
        ...marks,
      ])
      const [ann, bob] = people
      const line = new Line(people, () => 1)
      createTable(bob.book, bob.sheet, parseRange('A1:D6')!, true)
      line.settle()
      bob.book.undo.stopCapturing()
      addRecord(ann) // in one go with those that come later
      line.settle()
      if (away !== null) line.disconnect(people[away])
      act(bob)
      if (away === null) line.settle()
      addRecord(ann)
      addRecord(ann)
      if (away !== null) line.reconnect(people[away])
      line.settle()
      for (const way of ['undo', 'redo', 'undo'] as const) {
        bob.book.undo[way]()
        line.settle()
      }
      for (const { sheet } of people) {
        const [[, , , , , , , mean], ...rows] = typedIn(sheet)
        const ranks = Array.from({ length: 7 }, (_, i) => rankOf(i + 2, 8))
        const range = rangeName(listOf(sheet)!.range)
        expect([away, mean, rows.map(row => row[3]), range]).toEqual([
          away,
          '=AVERAGE(B2:B8)',
          ranks,
          'A1:D8',
        ])
      }
    }
  },
)

test.each([null, 0, 1])(
  'a mean of the first pupils that one brings back is theirs alone, whatever others have corrected since (away: %s)',
  away => {
    const marks = [7, 9, 5, 8, 6].map(mark => [`pupil ${mark}`, mark])
    const people = open(0, null, [['name', 'mark', '=AVERAGE(B2:B5)'], ...marks])
    const [ann, bob] = people
    const line = new Line(people, () => 1)
    if (away !== null) line.disconnect(people[away])
    bob.book.setCell(bob.sheet, 0, 2, null)
    if (away === null) line.settle()
    for (const word of ['Ali', 'Ali H.']) {
      put(ann.book, ann.sheet, [[word, 10]], 5)
      ann.book.undo.stopCapturing()
      if (away === null) line.settle()
    }
    if (away !== null) line.reconnect(people[away])
    line.settle()
    bob.book.undo.undo()
    line.settle()
    for (const { sheet } of people) expect([away, sheet.cell(0, 2)?.f]).toEqual([away, '=AVERAGE(B2:B5)'])
  },
)

test('whoever has put in a pupil takes him back though another has added one since, whose rank both know', () => {
  const ranked = [7, 9, 5].map((mark, i) => [`pupil ${mark}`, mark, 2, `=RANK(B${i + 2},$B$2:$B$4)`])
  const people = open(0, null, [['name', 'mark', 'class', 'rank'], ...ranked])
  const [ann, bob] = people
  const line = new Line(people, () => 1)
  bob.book.transact(() => {
    shiftCells(bob.book, bob.sheet, 'rows', 2, 1)
    put(bob.book, bob.sheet, [['pupil 8', 8, 2, '=RANK(B3,$B$2:$B$5)']], 2)
  })
  line.settle()
  addRecord(ann)
  line.settle()
  bob.book.undo.undo()
  line.settle()
  expect(typedIn(ann.sheet).map(([name]) => name)).toEqual(['name', 'pupil 7', 'pupil 9', 'pupil 5', 'ann 5'])
})

test.each([null, 0, 1])(
  'a pupil whom one deletes is gone though others have added some, as he has (away: %s)',
  away => {
    const ranked = [7, 9, 5].map((mark, i) => [`pupil ${mark}`, mark, 2, `=RANK(B${i + 2},$B$2:$B$4)`])
    const people = open(0, null, [['name', 'mark', 'class', 'rank'], ...ranked])
    const [ann, bob] = people
    const line = new Line(people, () => 1)
    if (away !== null) line.disconnect(people[away])
    addRecord(bob)
    shiftCells(bob.book, bob.sheet, 'rows', 2, -1)
    addRecord(ann)
    if (away !== null) line.reconnect(people[away])
    line.settle()
    const names = typedIn(ann.sheet).map(([name]) => name)
    expect(names.sort()).toEqual(['ann 4', 'bob 4', 'name', 'pupil 5', 'pupil 7'])
  },
)

test.each([0, 1])(
  'a pupil whom one puts in under the first one is in all ranks though another deletes that one at once (away: %i)',
  away => {
    const rankOf = (r: number, last: number) => `=RANK(B${r},$B$2:$B$${last})`
    const ranked = [7, 9, 5].map((mark, i) => [`pupil ${mark}`, mark, 2, rankOf(i + 2, 4)])
    const people = open(0, null, [['name', 'mark', 'class', 'rank'], ...ranked])
    const [ann, bob] = people
    const line = new Line(people, () => 1)
    line.disconnect(people[away])
    shiftCells(ann.book, ann.sheet, 'rows', 2, 1)
    addRecord(ann, 2)
    shiftCells(bob.book, bob.sheet, 'rows', 1, -1)
    line.reconnect(people[away])
    line.settle()
    const rows = typedIn(ann.sheet).map(([name, , , f]) => [name, f])
    expect(rows.slice(1)).toEqual(['ann 2', 'pupil 9', 'pupil 5'].map((name, i) => [name, rankOf(i + 2, 4)]))
  },
)

test.each([
  ['a title', ['cost']],
  ['all titles', ['goods', 'cost', 'left', 'worth']],
])('%s that one changes is no record to the totals of another who moves rows meanwhile', (_what, titles) => {
  const people = open(0, 'filter').slice(0, 2)
  // As in a long list, what moves cells puts all into a new map.
  for (const { book } of people) book.mostReplaced = () => 0
  const [ann, bob] = people
  const line = new Line(people, () => 0)
  line.disconnect(bob)
  put(ann.book, ann.sheet, [titles], 0, titles.length > 1 ? 0 : 1)
  shiftCells(bob.book, bob.sheet, 'rows', 2, -1)
  line.reconnect(bob)
  line.settle()
  for (const { book } of people) expect(book.sheets()[1].cell(0, 0)?.f).toBe('=SUM(Sheet1!B2:B3)')
})

const COLUMNS: [string, (r: number) => string][] = [
  ['a difference', r => `=C${r}-B${r}`],
  ['a balance', r => (r === 2 ? '=B2' : `=E${r - 1}+B${r}`)],
]

test.each(
  COLUMNS.flatMap(([what, formula]) =>
    ['ann', 'bob', 'nobody'].flatMap(away =>
      ['inserts', 'brings back'].map(act => ({ what, formula, away, act })),
    ),
  ),
)('$what that one adds as a column is also that of a record that another $act at once (away: $away)', its => {
  const rows = [...'abcdef'].map((name, i) => [name, i + 2, 3, `=B${i + 2}*C${i + 2}`])
  const people = open(0, null, [GOODS[0], ...rows]).slice(0, 2)
  const [ann, bob] = people
  const left = people.find(({ name }) => name === its.away)
  const line = new Line(people, () => (left ? 1 : 3))
  if (left) line.disconnect(left)
  const isNew = its.act === 'inserts'
  shiftCells(ann.book, ann.sheet, 'rows', 3, isNew ? 1 : -1)
  if (isNew) addRecord(ann, 3)
  put(bob.book, bob.sheet, [['new'], ...rows.map((_, i) => [its.formula(i + 2)])], 0, 4)
  if (left) line.reconnect(left)
  line.settle()
  if (!isNew) ann.book.undo.undo()
  line.settle()
  const formulas = () => people.map(({ sheet }) => typedIn(sheet).map(row => row[4]))
  const all = (count: number) => ['new', ...Array.from({ length: count }, (_, i) => its.formula(i + 2))]
  expect(formulas()).toEqual(Array(2).fill(all(isNew ? 7 : 6)))
  if (!isNew) return
  // The column's formula keeps no record that its writer takes back.
  while (ann.sheet.usedEnd().row > 6 && ann.book.undo.undo());
  line.settle()
  expect(formulas()).toEqual(Array(2).fill(all(6)))
})

test('a title that one puts above a new group gets no formula of the column that another adds at once', () => {
  const rows = [...'abcdef'].map((name, i) => [name, i + 2, 3, `=B${i + 2}*C${i + 2}`])
  const people = open(0, null, [GOODS[0], ...rows]).slice(0, 2)
  const [ann, bob] = people
  const line = new Line(people, () => 1)
  line.disconnect(ann)
  shiftCells(ann.book, ann.sheet, 'rows', 4, 1)
  put(ann.book, ann.sheet, [['dear ones']], 4)
  put(bob.book, bob.sheet, [['new'], ...rows.map((_, i) => [`=C${i + 2}-B${i + 2}`])], 0, 4)
  line.reconnect(ann)
  line.settle()
  for (const { sheet } of people)
    expect([sheet.cell(3, 4)?.f, sheet.cell(4, 4)]).toEqual(['=C4-B4', undefined])
})
