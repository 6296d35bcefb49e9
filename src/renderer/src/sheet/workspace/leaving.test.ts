// Leaving a workbook without saving, while others work in the same list and their changes cross on the way: what they have
// written stays, in its row. DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { WorkbookChanges } from '../model/undo/ownChanges'
import { Workbook } from '../model/workbook'
import { bookOf, typedIn } from '../testing/books'
import { type Random, randomFrom } from '../testing/random'
import { screenOf } from '../testing/screen'
import { followCutBlocks, followMoves, followRecords, joinMetRecords } from '../tools/entry'

/**
 * Seeds tried for each leaver: the default 10 makes forty plays over the four leavers. To replay
 * one failure, give the seed from its message as DEVICE_SEED and set DEVICE_RUNS to 1.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 10)
const SEED = Number(process.env.DEVICE_SEED ?? 1)

const KINDS = ['Tools', 'Paper', 'Glue']
/**
 * The item numbers run 0, 5, 2, 7, 4, 1, 6, 3: each occurs once, and they start unsorted, so a
 * sort has rows to move. The formula adds 2 because i counts from 0 and the titles take row 1: i =
 * 0 gives =C2*D2.
 */
const LIST = [
  ['Item', 'Kind', 'Price', 'Stock', 'Value'],
  ...Array.from({ length: 8 }, (_, i) => [
    `item ${(i * 5) % 8}`,
    KINDS[i % 3],
    i + 2,
    i + 1,
    `=C${i + 2}*D${i + 2}`,
  ]),
]

type Person = ReturnType<typeof screenOf> & { ydoc: Y.Doc }

/**
 * Finds a column by its title in the person's own copy, because an inserted or removed column
 * shifts the ones to its right. It gives -1 when there is none; null finds a column with an empty
 * title cell, such as a newly inserted one.
 */
const columnOf = ({ ctl }: Person, title: string | null) => typedIn(ctl.sheet)[0].indexOf(title)

/**
 * Types a whole article below the list, cell by cell through the editor. The formula follows the
 * layout this person sees: in row 10 it is =C10*D10, but =D10*E10 while an extra column stands
 * before Price.
 */
function begin(person: Person, name: string, price: number): void {
  const { ctl } = person
  // Taken once, before typing: the first committed cell moves the used end down, so asking again
  // would spread the article over several rows.
  const row = ctl.sheet.usedEnd().row + 1
  const letter = (title: string) => 'ABCDEFG'[columnOf(person, title)] + (row + 1)
  const entries = { Item: name, Kind: 'Tools', Price: String(price), Stock: '4' }
  for (const [title, text] of Object.entries({
    ...entries,
    Value: `=${letter('Price')}*${letter('Stock')}`,
  })) {
    ctl.selectCell(row, columnOf(person, title))
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
  }
}

/** What each does, in an order of its own; they come in turn by chance. */
function acts(people: readonly Person[], { int, pick }: Random) {
  const [a, b, c, d] = people
  // Either b, who also writes articles, or d, who sorts, changes the columns. The choice is made
  // once, so the same person inserts the column and removes it.
  const column = pick([b, d])
  // Each list is a queue that play takes from the front, so the insertion comes before the removal
  // however the lists interleave. The numbers drawn inside an act are drawn when it runs, not
  // here. The names and prices of a and b must agree with what play expects at its end.
  return {
    a: ['a1', 'a2', 'a3'].map((name, i) => () => begin(a, name, i + 5)),
    b: [
      () => begin(b, 'b1', 11),
      () => begin(b, 'b2', 12),
      () => {
        // The entries are copied into an array first, so that writing cells cannot disturb the
        // walk over them. Spreading the cell keeps its other properties and changes only the
        // value.
        for (const [k, cell] of [...b.ctl.sheet.cells.entries()])
          if (cell.v === 'Glue') b.ctl.book.setCell(b.ctl.sheet, ...rowAndColumn(k), { ...cell, v: 'Paste' })
      },
      () => {
        // The end comes from b's own copy, so rows that have not yet reached b are left out of the
        // styling.
        const bottom = b.ctl.sheet.usedEnd().row
        b.ctl.book.styleCells(b.ctl.sheet, { top: 0, left: int(0, 3), bottom, right: 4 }, { b: true })
      },
    ],
    column: [
      () => [column.select('C2'), column.cmd.insert('cols')],
      () => [column.ctl.selectCell(1, typedIn(column.ctl.sheet)[0].indexOf(null)), column.cmd.remove('cols')],
    ],
    d: [
      () => {
        const title = pick(['Item', 'Kind', 'Price', 'Stock'])
        const isDescending = int(0, 1) === 1
        // An empty column parts the list, and each part is sorted alone.
        if (columnOf(d, null) >= 0) return
        // Row 1 is the first row below the titles, as rows count from 0 here.
        d.ctl.selectCell(1, columnOf(d, title))
        d.cmd.sort(isDescending)
      },
    ],
    c: [
      () => [c.select('B2'), c.cmd.setFilterValues(1, ['Tools'])],
      () => {
        const hidden = c.ctl.filteredOf()
        const last = c.ctl.sheet.usedEnd().row
        // Rows 1 to last, without the title row: with last = 8 these are 1 to 8, less the hidden
        // ones.
        const rows = Array.from({ length: last }, (_, i) => i + 1).filter(r => !hidden.has(r))
        if (!rows.length) return
        // The range goes from the first visible row to the last, so hidden rows can lie inside it:
        // with 1, 4 and 7 visible it is 1 to 7. Column 3 is Stock in the layout of LIST.
        c.ctl.selectRange({ top: rows[0], left: 3, bottom: rows.at(-1)!, right: 3 })
        c.ctl.editing.start('7', 'enter')
        c.ctl.editing.commit('none', true)
      },
    ],
  }
}

/**
 * Turns a cell key such as '3,1' into [3, 1]. The cast gives it a fixed length, which spreading it
 * into the arguments of setCell needs.
 */
const rowAndColumn = (k: string) => k.split(',').map(Number) as [number, number]

/**
 * Plays one session and returns nothing when the expected articles are whole, otherwise the order
 * of the acts and the articles found. The acts, their order and the ticks all draw from one
 * generator, so a new draw anywhere changes what an existing seed plays.
 */
async function play(seed: number, leaver: number): Promise<string[]> {
  const random = randomFrom(seed)
  // All four documents start from this one encoded state and so share its history. Filling each
  // separately would make four unrelated sets of insertions for Yjs to merge.
  const state = Y.encodeStateAsUpdate(bookOf(LIST).book.ydoc)
  const people: Person[] = [1, 2, 3, 4].map(i => {
    // Yjs settles concurrent writes to the same place by client ID, so the IDs are fixed to make a
    // seed repeatable, and they rotate with it to let different people prevail. Seed 1 gives 12,
    // 13, 10, 11; four consecutive numbers modulo 4 never collide.
    const ydoc = Object.assign(new Y.Doc(), { clientID: ((i + seed) % 4) + 10 })
    Y.applyUpdate(ydoc, state)
    const onOpen = [followMoves, followCutBlocks, followRecords, joinMetRecords]
    return { ydoc, ...screenOf(new Workbook(ydoc), { onOpen }) }
  })
  const [a] = people
  const line = new Line(people, () => random.int(0, 3))
  // Made before the first act, so that everything the leaver does comes after it and can be taken
  // back at the end.
  const changes = new WorkbookChanges(people[leaver].ctl.book)
  const log: string[] = []
  const all = acts(people, random)
  const run = async (names: (keyof typeof all)[]) => {
    // One name for each act still to come: the first run has ten, three of a, four of b, two of
    // column and one of d. Drawing a name decides only whose turn it is; the act itself is the
    // next in that queue.
    const left = names.flatMap(name => all[name].map(() => name))
    while (left.length) {
      const [name] = left.splice(random.int(0, left.length - 1), 1)
      log.push(name)
      all[name].shift()!()
      // Sorting takes several turns on a busy computer.
      for (const { ctl } of people) await ctl.pendingSteps.ended()
      // With 0 ticks the next act starts before the line has moved at all, which lets changes
      // cross. The number is drawn once for each act.
      for (let ticks = random.int(0, 6); ticks > 0; ticks--) line.tick()
    }
  }
  // While a is cut off, its articles are typed against a list that the others restyle, sort and
  // give another column.
  line.disconnect(a)
  await run(['a', 'b', 'column', 'd'])
  line.reconnect(a)
  // Begins without settling first, so c may filter and fill while changes from before the
  // reconnection are still on their way.
  await run(['c'])
  // Everything has arrived before the leaver's changes are taken back, so this happens on the
  // merged workbook. The second settling carries the result to a, whose sheet is the one examined.
  line.settle()
  changes.takeBack()
  line.settle()
  // Used only for the failure message. A row's own number becomes #, so =C10*D10 in row 10 reads
  // =C#*D#, and a formula pointing at another row stands out.
  const found = typedIn(a.ctl.sheet).flatMap(([name, ...rest], r) =>
    /^[ab]\d/.test(String(name)) ? [[name, ...rest].join(' ').replaceAll(String(r + 1), '#')] : [],
  )
  for (const { ctl } of people) ctl.close()
  // Only the first two people write articles, and the leaver's own are not expected: leaver 0
  // leaves the two of b, leaver 1 the three of a, and leavers 2 and 3 all five.
  const expected = [
    ['a1 Tools 5', 'a2 Tools 6', 'a3 Tools 7'],
    ['b1 Tools 11', 'b2 Tools 12'],
  ].flatMap((articles, i) => (i === leaver ? [] : articles))
  // An article is whole when name, kind and price stand together in one row and its formula points
  // at that same row. C and D are right for everyone, since the extra column is gone by now,
  // whether removed or taken back. Stock need only be filled, because c may have overwritten it.
  const wrong = expected.filter(each => {
    // Every string starts with an empty one, so the last condition keeps a blank name from
    // matching. A missing article gives -1, hence an empty row below, and counts as wrong.
    const row = typedIn(a.ctl.sheet).findIndex(([name]) => each.startsWith(String(name)) && name)
    const [name, kind, price, stock, value] = typedIn(a.ctl.sheet)[row] ?? []
    return `${name} ${kind} ${price}` !== each || !stock || value !== `=C${row + 1}*D${row + 1}`
  })
  return wrong.length ? [`seed ${seed}: ${log.join()}`, ...found] : []
}

// The number is the leaver's place among the people: 0 is the one who was cut off, 1 the other
// writer, 2 the one who filters and fills, 3 the one who sorts.
test.each([0, 1, 2, 3])(
  'articles that somebody has written stay whole when person %i leaves without saving',
  async leaver => {
    // Failures are gathered over all seeds and compared once, so one run reports every seed that
    // went wrong instead of stopping at the first.
    const wrong: string[][] = []
    for (let seed = SEED; seed < SEED + RUNS; seed++) {
      const found = await play(seed, leaver)
      if (found.length) wrong.push(found)
    }
    expect(wrong).toEqual([])
  },
  3_600_000,
)
