// Three people in one workbook: two of them write in the same free cell while the third moves rows, and so puts together what
// neither of the two has written.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf, ownLost } from '../../testing/books'
import { randomFrom } from '../../testing/random'
import { key, unkey } from '../address'
import { createTable } from '../lists/tableEdits'
import { shiftCells } from '../positions'
import { addMessage, threadAt, toggleResolved } from '../threads'
import { type Sheet, Workbook } from '../workbook'

/**
 * Three workbooks start from the same list and exchange their changes over a simulated line, whose
 * delays come from a seed or from the test itself. Each test lets the people act with some ticks
 * in between, so that a later one may or may not have heard of an earlier one, then settles the
 * line and checks what stands and who was told of a loss. The list fills rows 0 to 2 and columns 0
 * and 1, so row 3 and column 2 are free.
 */
const GOODS = [
  ['tea', 5],
  ['soap', 3],
  ['salt', 1],
]

/**
 * Everything random comes from the seed, so a failing run can be repeated by its number. That is
 * why the expectations carry the seed along.
 */
function open(seed: number, delay?: () => number) {
  const state = Y.encodeStateAsUpdate(bookOf(GOODS).book.ydoc)
  const told: string[] = []
  const people = ['ann', 'bob', 'eve'].map((name, i) => {
    // Yjs settles writes to one key by client id, so the ids go round with the seed: ann has 1000
    // for seed 0, 1001 for seed 1 and 1002 for seed 2.
    const ydoc = Object.assign(new Y.Doc(), { clientID: 1000 + ((i + seed) % 3) })
    Y.applyUpdate(ydoc, state)
    const book = new Workbook(ydoc)
    // An entry names the device that was told first and the lost value second, so "ann: ann" is a
    // writer hearing of her own word.
    book.onOverruled = cells => told.push(...ownLost(cells).map(({ record }) => `${name}: ${record.v}`))
    return { name, ydoc, book, sheet: book.sheets()[0] }
  })
  const { int } = randomFrom(seed)
  const line = new Line(people, delay ?? (() => int(0, 4)))
  const wait = () => {
    for (let ticks = int(0, 6); ticks > 0; ticks--) line.tick()
  }
  // Values are compared as sorted text without their cells, so a doubled or lost word shows, but a
  // different place does not. Numbers come before lower-case words.
  const words = ({ cells }: Sheet) => [...cells.values()].map(({ v }) => String(v)).sort()
  const settle = () => {
    line.settle()
    // All devices must hold the same words, so those of the first can stand for the rest.
    const [left, ...others] = people.map(({ sheet }) => words(sheet))
    for (const other of others) expect(other).toEqual(left)
    return left
  }
  return { people, told, line, wait, settle }
}

test.each([
  ['of a record', 0],
  ['below the list', 3],
])('a word that two write in one free cell %s stands, or its writer is told', (_where, row) => {
  for (let seed = 0; seed < 150; seed++) {
    const { people, told, line, wait, settle } = open(seed)
    const [ann, bob, eve] = people
    ann.book.setCell(ann.sheet, row, 2, { v: ann.name })
    wait()
    // Whoever has heard of the other writes over him.
    if (bob.sheet.cell(row, 2)) continue
    bob.book.setCell(bob.sheet, row, 2, { v: bob.name })
    // Eve must hold one of the two words before she moves the row, since her move is what carries
    // it along.
    while (!eve.sheet.cell(row, 2)) line.tick()
    // Below the list eve adds to the row herself, which makes a record around the word. In the
    // first record it is ann who inserts a row, at the same time as eve.
    if (row) eve.book.setCell(eve.sheet, row, 0, { v: eve.name })
    else shiftCells(ann.book, ann.sheet, 'rows', 2, 1)
    shiftCells(eve.book, eve.sheet, 'rows', 1, 1)
    const left = settle()
    const lost = [ann, bob].map(({ name }) => name).filter(name => !left.includes(name))
    // Each loser is told once and on the own device, and nobody hears anything when both words
    // stand.
    expect([seed, ...told]).toEqual([seed, ...lost.map(name => `${name}: ${name}`)])

    // It stays deleted as any other does.
    const at = [...eve.sheet.cells].find(([, { v }]) => v === ann.name)?.[0]
    if (!at) continue
    // Nothing ticks between these two, so the deletion of the word's row meets an insertion whose
    // maker has not heard of it.
    shiftCells(eve.book, eve.sheet, 'rows', unkey(at)[0], -1)
    shiftCells(ann.book, ann.sheet, 'rows', 0, 1)
    expect([seed, ...settle()]).not.toContain(ann.name)
  }
})

test('a word stays beside what its writer adds, though another has coloured its cell and begun a record there', () => {
  for (let seed = 0; seed < 150; seed++) {
    const { people, told, wait, settle } = open(seed)
    const [ann, bob, eve] = people
    // This gives a list, so a word that is gone yields none and a doubled one yields two rows;
    // comparing lists checks the count as well.
    const rowOf = ({ sheet }: typeof ann, word: string) =>
      [...sheet.cells].flatMap(([k, { v }]) => (v === word ? unkey(k)[0] : []))
    shiftCells(bob.book, bob.sheet, 'rows', 1, 1)
    eve.book.setCell(eve.sheet, 3, 1, { v: 'rice' })
    wait()
    // Whoever has seen the word writes in its record.
    if (rowOf(ann, 'rice').length) continue
    ann.book.setCell(ann.sheet, 3, 0, { v: 'milk' })
    ann.book.styleCells(ann.sheet, { top: 3, bottom: 3, left: 1, right: 1 }, { b: true })
    shiftCells(eve.book, eve.sheet, 'rows', 0, -1)
    // The row is looked up because it depends on what eve has heard: deleting row 0 takes "rice"
    // from 3 to 2, or from 4 to 3 if bob's row has already come in.
    eve.book.setCell(eve.sheet, rowOf(eve, 'rice')[0], 0, { v: 'food' })
    settle()
    // Where somebody was told of a loss, one of the words may have given way, so the rows are
    // compared only when nobody was.
    if (!told.length) expect([seed, ...rowOf(eve, 'rice')]).toEqual([seed, ...rowOf(eve, 'food')])
  }
})

test('a new record has its words in one row, though one of them stood there before, and another has written beside that', () => {
  for (let seed = 0; seed < 20; seed++) {
    const { people, settle } = open(seed)
    const [ann, , eve] = people
    shiftCells(ann.book, ann.sheet, 'rows', 0, 1)
    // The new row at the top has pushed "soap" from row 1 to 2, so this is the same cell as eve's
    // row 1, column 2, where she types "fresh".
    ann.book.setCell(ann.sheet, 2, 2, { v: 'remark' })
    for (const c of [0, 1]) eve.book.setCell(eve.sheet, 1, c, null)
    // The 3 is the value that "soap" had in this place. It is typed anew and has to go with the
    // new words, not stay with the old record.
    for (const [c, v] of ['milk', 3, 'fresh'].entries()) eve.book.setCell(eve.sheet, 1, c, { v })
    settle()
    const rows = [...eve.sheet.cells].flatMap(([k, { v }]) =>
      v === 'milk' || v === 3 || v === 'fresh' ? [unkey(k)[0]] : [],
    )
    // Three values in one distinct row: none is lost, none is doubled and the record is not torn
    // apart.
    expect([seed, rows.length, new Set(rows).size]).toEqual([seed, 3, 1])
  }
})

test('of two words that two write in one free cell, both can be taken back, whenever that is', () => {
  for (const ticks of [1, 2, 4])
    for (const later of [0, 2, 4, 5, 8, 12]) {
      // The delay is the same for every message, so `later` decides whether the second undo comes
      // before or after news of the first.
      const { people, line, settle } = open(ticks, () => ticks)
      const [ann, bob] = people
      for (const { book, sheet, name } of [ann, bob]) book.setCell(sheet, 3, 0, { v: name })
      line.tick()
      bob.book.undo.undo()
      for (let tick = 0; tick < later; tick++) line.tick()
      if (later) ann.book.undo.undo()
      const left = settle().filter(word => word === ann.name || word === bob.name)
      // A `later` of 0 also means that ann takes nothing back, so her word must be left; in all
      // other runs neither word may be.
      expect([ticks, later, ...left]).toEqual([ticks, later, ...(later ? [] : [ann.name])])
    }
})

test('a word that is taken back and repeated stands once, though another has coloured its free cell and taken that back', () => {
  for (let seed = 0; seed < 150; seed++) {
    const { people, wait, settle } = open(seed)
    const [ann, , eve] = people
    ann.book.setCell(ann.sheet, 3, 0, { v: ann.name })
    wait()
    eve.book.styleCells(eve.sheet, { top: 3, bottom: 3, left: 0, right: 0 }, { b: true })
    wait()
    eve.book.undo.undo()
    wait()
    ann.book.undo.undo()
    wait()
    ann.book.undo.redo()
    const left = settle().filter(word => word === ann.name)
    expect([seed, ...left]).toEqual([seed, ann.name])
  }
})

test('a word can be repeated when another has taken back the look that stayed in its cell', () => {
  const { people, settle } = open(0)
  const [ann, , eve] = people
  const acts = [
    () => ann.book.setCell(ann.sheet, 3, 0, { v: ann.name }),
    () => eve.book.styleCells(eve.sheet, { top: 3, bottom: 3, left: 0, right: 0 }, { b: true }),
    () => ann.book.undo.undo(),
    () => eve.book.undo.undo(),
    () => ann.book.undo.redo(),
  ]
  // Everyone hears of each act before the next one, so this checks the order of the steps and not
  // a race.
  for (const act of acts) {
    act()
    settle()
  }
  // The word comes back without a look, since the one that eve gave has been taken back in the
  // meantime.
  expect(eve.sheet.cell(3, 0)).toEqual({ v: ann.name })
})

test('a record stands once though two give a word of it the same look, when one writes in it and the other moves it', () => {
  for (let ticks = 0; ticks < 9; ticks++) {
    const { people, line, settle } = open(ticks, () => 2)
    const [ann, , eve] = people
    for (const { book, sheet } of [ann, eve])
      book.styleCells(sheet, { top: 1, bottom: 1, left: 0, right: 0 }, { b: true })
    ann.book.setCell(ann.sheet, 1, 1, { v: 4 })
    // With a fixed delay of 2, the low counts let eve move the row before she can know of the 4,
    // and the high ones after.
    for (let tick = 0; tick < ticks; tick++) line.tick()
    shiftCells(eve.book, eve.sheet, 'rows', 1, 1)
    // The 4 has replaced the 3, which leaves six values. A record that was both moved and written
    // anew would show "soap" twice.
    expect([ticks, ...settle()]).toEqual([ticks, '1', '4', '5', 'salt', 'soap', 'tea'])
  }
})

test('of words that meet in a cell which others colour, the writer of each that gives way is told, and nobody else', () => {
  for (const acts of [
    ['write', 'colour', 'colour'],
    ['write', 'write', 'colour'],
    ['write', 'write', 'write'],
  ])
    for (let seed = 0; seed < 100; seed++) {
      const { people, told, wait, settle } = open(seed)
      const writers: string[] = []
      for (const [i, { book, sheet, name }] of people.entries()) {
        // Whoever has heard of a word there writes over it.
        if (typeof sheet.cell(1, 0)?.v === 'string' && sheet.cell(1, 0)!.v !== 'soap') break
        if (acts[i] === 'write') {
          writers.push(name)
          // The record is spread so that a colour which has already arrived stays with the new
          // word.
          book.setCell(sheet, 1, 0, { ...sheet.cell(1, 0), v: name })
        } else
          book.styleCells(
            sheet,
            { top: 1, left: 0, bottom: 1, right: 0 },
            i % 2 ? { b: true } : { fill: 'red' },
          )
        wait()
      }
      const left = settle()
      const lost = writers.filter(name => !left.includes(name))
      // One word survives, so one fewer is lost than was written. With a single writer nothing may
      // be lost, and those who coloured hear nothing.
      expect([seed, lost.length, ...told.sort()]).toEqual([
        seed,
        writers.length - 1,
        ...lost.map(name => `${name}: ${name}`).sort(),
      ])
    }
})

test('whoever wrote in a cell is told when a word takes its place that was long on its way, and whoever coloured it is not', () => {
  for (const seed of [0, 1, 2])
    for (const isWord of [true, false]) {
      // Delays are handed out in turn: 0, then 60, and 0 for each one after these, so a later
      // message can overtake the slow one.
      const delays = [0, 60]
      const { people, told, settle } = open(seed, () => delays.shift() ?? 0)
      const [ann, bob] = people
      if (isWord) ann.book.setCell(ann.sheet, 1, 0, { v: ann.name })
      else ann.book.styleCells(ann.sheet, { top: 1, left: 0, bottom: 1, right: 0 }, { b: true })
      bob.book.setCell(bob.sheet, 1, 0, { v: bob.name })
      const left = settle()
      const lost = [ann, bob].map(({ name }) => name).filter(name => !left.includes(name))
      // When ann has only coloured the cell her name is missing from the words too, so `lost`
      // would name her; nobody may be told in that case.
      expect([seed, ...told]).toEqual([seed, ...(isWord ? lost : []).map(name => `${name}: ${name}`)])
      if (!isWord) expect(ann.sheet.cell(1, 0)).toEqual({ v: bob.name, s: { b: true } })
    }
})

/**
 * Duplicates are kept on purpose, so a word that stands twice fails the comparison.
 */
const wordsOf = (left: readonly string[]) => left.filter(word => word === 'ann' || word === 'bob')

test('two who begin a record in the same free row have one each, though one gives his word several looks, and a third colours the row', () => {
  for (let seed = 0; seed < 100; seed++) {
    const { people, told, wait, settle } = open(seed)
    const [ann, bob, eve] = people
    ann.book.setCell(ann.sheet, 3, 0, { v: ann.name })
    ann.book.styleCells(ann.sheet, { top: 3, left: 0, bottom: 4, right: 0 }, { b: true })
    wait()
    ann.book.styleCells(ann.sheet, { top: 3, left: 0, bottom: 3, right: 0 }, { fill: 'red' })
    eve.book.styleCells(eve.sheet, { top: 2, left: 0, bottom: 3, right: 0 }, { b: true })
    // Whoever has heard of the other writes over him.
    if (bob.sheet.cell(3, 0)?.v) continue
    bob.book.setCell(bob.sheet, 3, 0, { ...bob.sheet.cell(3, 0), v: bob.name })
    // Both words have to stand, and any entry in `told` would lengthen the list and fail: a record
    // begun in a free row gets a row of its own instead of giving way.
    expect([seed, ...wordsOf(settle()), ...told]).toEqual([seed, 'ann', 'bob'])
  }
})

test('a word stands once when somebody has corrected it and taken that back, while others coloured it', () => {
  for (let seed = 0; seed < 300; seed++) {
    const { people, wait, settle } = open(seed)
    const [ann, bob, eve] = people
    ann.book.setCell(ann.sheet, 3, 0, { v: ann.name })
    wait()
    for (const { book, sheet } of [ann, eve])
      book.styleCells(sheet, { top: 3, left: 0, bottom: 3, right: 0 }, { b: true })
    wait()
    // Here the run counts only if bob has heard of the word, since he is to correct it and not to
    // begin one of his own.
    if (!bob.sheet.cell(3, 0)?.v) continue
    bob.book.setCell(bob.sheet, 3, 0, { ...bob.sheet.cell(3, 0), v: bob.name })
    wait()
    bob.book.undo.undo()
    // Taking back the correction must bring "ann" back once, although both colourings may have
    // rewritten the cell in the meantime.
    expect([seed, ...wordsOf(settle())]).toEqual([seed, 'ann'])
  }
})

test('a word stays away that its writer has taken back while one had no connection, though another types there and moves it', () => {
  for (const seed of [0, 1, 2])
    for (const at of [0, 3, 4]) {
      const { people, line, settle } = open(seed)
      const [ann, bob, eve] = people
      const write = ({ book, sheet, name }: typeof ann, r: number) => book.setCell(sheet, r, 0, { v: name })
      line.disconnect(eve)
      write(ann, 3)
      line.disconnect(bob)
      write(bob, 4)
      write(eve, 3)
      ann.book.undo.undo()
      line.reconnect(eve)
      shiftCells(eve.book, eve.sheet, 'rows', at, 1)
      line.reconnect(bob)
      const left = settle().filter(word => people.some(({ name }) => name === word))
      // Ann's word and eve's were typed in the same cell. Undoing the first must neither take
      // eve's along nor let ann's return once the others are back.
      expect([seed, at, ...left]).toEqual([seed, at, 'bob', 'eve'])
    }
})

test('a filter, a table and a rule stay while all insert and delete rows at once, and take that back', () => {
  for (let seed = 0; seed < 100; seed++) {
    const { people, wait, settle } = open(seed)
    const [ann, bob, eve] = people
    // Row 1, where all of them insert and delete, lies inside this range, so each step stretches
    // or shrinks the filter, the rule and the table.
    const range = { top: 0, left: 0, bottom: 2, right: 1 }
    ann.ydoc.transact(() => {
      ann.book.setCell(ann.sheet, 0, 4, { v: 'more' })
      createTable(ann.book, ann.sheet, { ...range, left: 4, right: 4 }, true)
      ann.book.setSheet(ann.sheet.id, {
        filter: { range, criteria: {} },
        cond: [{ id: 'rule', kind: 'blank', range }],
      })
    }, 'seed')
    settle()
    for (const [{ book, sheet }, count] of [
      [eve, -1],
      [bob, 1],
      [ann, 1],
      [ann, -1],
    ] as const) {
      // Each person takes back the own step, while news of it and of the steps before may still be
      // under way.
      shiftCells(book, sheet, 'rows', 1, count)
      wait()
      book.undo.undo()
      wait()
    }
    settle()
    const left = people.map(({ sheet }) => [
      !!sheet.field('filter'),
      sheet.field('cond')?.length,
      sheet.peek('tables')?.size,
    ])
    // This checks that one of each is left on every device; their ranges are not compared.
    expect([seed, ...left]).toEqual([seed, ...people.map(() => [true, 1, 1])])
  }
})

test.each(['moves its row', 'moves its row, and takes that back'])(
  'an answer and a height stay when another %s, and so does what a third has changed and moved without a connection',
  way => {
    // A row put in at 0 moves all three records, at 1 the last two and at 3 none; each is tried
    // with eve's change before and after it.
    for (const [at, isFirst] of [0, 1, 3].flatMap(at => [true, false].map(is => [at, is] as const))) {
      const { people, line, settle } = open(0, () => 1)
      const [ann, bob, eve] = people
      // Rows are looked up by word on each device, as the same record has different numbers while
      // insertions are still unknown to some.
      const row = ({ sheet }: typeof ann, word: string) =>
        unkey([...sheet.cells].find(([, { v }]) => v === word)![0])[0]
      const cell = (person: typeof ann, word: string) => key(row(person, word), 0)
      const setHeight = (person: typeof ann, word: string, height: number) =>
        person.book.setRowHeight(person.sheet, [row(person, word)], height)
      const say = (text: string, word: string, height: number) => {
        // One number serves as the time of the message and the height of the row, so a later
        // message also brings a greater height.
        const message = { author: 'ann', text, at: height }
        ann.book.transact(() => addMessage(ann.sheet, cell(ann, word), message, 'last'))
        setHeight(ann, word, height)
      }
      for (const [i, word] of ['tea', 'soap', 'salt'].entries()) say('how many?', word, 10 + i)
      line.disconnect(eve)
      const change = () => {
        eve.book.transact(() => toggleResolved(eve.sheet, cell(eve, 'tea')))
        setHeight(eve, 'tea', 50)
      }
      if (isFirst) change()
      shiftCells(eve.book, eve.sheet, 'rows', at, 1)
      if (!isFirst) change()
      setHeight(eve, 'salt', 60)
      ann.book.transact(() => toggleResolved(ann.sheet, cell(ann, 'salt')))
      if (way === 'moves its row') say('three', 'soap', 20)
      line.settle()
      shiftCells(bob.book, bob.sheet, 'rows', 0, 1)
      line.settle()
      if (way !== 'moves its row') {
        // Ann writes while bob's row is in place, so his undo has to carry the new message and
        // height back up with the record.
        say('three', 'soap', 20)
        line.settle()
        bob.book.undo.undo()
      }
      line.reconnect(eve)
      settle()
      for (const person of people) {
        const left = ['tea', 'soap', 'salt'].map(word => {
          const { items, resolved } = threadAt(person.sheet, cell(person, word))!
          return [items.length, resolved, person.sheet.rows.get(String(row(person, word)))?.h]
        })
        // "tea" has both changes from eve and "soap" both from ann, while "salt" joins the two:
        // ann resolved its thread, and eve's height of 60 replaces the 12.
        expect([at, isFirst, ...left]).toEqual([at, isFirst, [1, true, 50], [2, false, 20], [1, true, 60]])
      }
    }
  },
)
