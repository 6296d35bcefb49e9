/*
 * Checks the records that are laid out for a stage: tables whose rows and columns change, zooms,
 * photo albums and slides reused from elsewhere. The table cases pass a table element, a change
 * and a cell to changeTable and read the patch it returns, where undefined means that nothing may
 * change. The layout cases compare exact positions on a 1280 px stage, mirrored ones included, and
 * then look for anything that leaves a 960 px stage. No state passes between the tests, as the
 * shared fixtures are only spread into new objects or read.
 */
import { expect, test } from 'vitest'
import { type CellLook, firstMarks, type NewElement, textOf } from '../model'
import { el, slideOf } from '../testing/decks'
import {
  albumSlides,
  type Cell,
  cellText,
  changeTable,
  reusedSlides,
  summarySlide,
  type TableChange,
  tableEl,
  zoomEls,
} from '.'

const MEASURES = { widths: [1, 2], heights: [10, 30] }
/**
 * The second row lacks a cell on purpose; the expected 'c,' shows it being filled up to the width
 * of the table.
 */
const TABLE = el('t', { kind: 'table', h: 80, table: { rows: [['a', 'b'], ['c']], ...MEASURES } })
const FIRST = { row: 0, col: 0 }

// Rows are written with commas between cells and bars between rows. Heights are shares of the
// element's 80 px: 10 and 30 make 40, so another 10 gives 80 * 50 / 40 = 100. Without a cell a row
// is added at the end, and a cell beyond the table counts as the last one.
test.each<[TableChange, Cell | undefined, string, number, object?]>([
  ['rowAbove', FIRST, ',|a,b|c,', 100, { heights: [10, 10, 30] }],
  ['rowBelow', undefined, 'a,b|c,|,', 140, { heights: [10, 30, 30] }],
  ['colAfter', FIRST, 'a,,b|c,,', 80, { widths: [1, 1, 2] }],
  ['delRow', { row: 9, col: 9 }, 'a,b', 20, { heights: [10] }],
  ['delCol', FIRST, 'b|', 80, { widths: [2] }],
])('%s at %o leaves the others as wide and high as they were', (change, cell, rows, h, measures) => {
  const { table, ...patch } = changeTable(TABLE, change, cell)!
  expect([table!.rows.join('|'), patch.h]).toEqual([rows, h])
  expect(table).toMatchObject({ ...MEASURES, ...measures })
})

// The first row joins two columns. A column put inside the join widens it to 3, and deleting
// either of its columns narrows it to 1.
test.each<[TableChange, Cell, object[]]>([
  ['rowBelow', { row: 1, col: 0 }, [{ cols: 2 }, {}, {}, {}]],
  ['colBefore', { row: 1, col: 1 }, [{ cols: 3 }, {}, {}]],
  ['delCol', { row: 1, col: 1 }, [{ cols: 1 }, {}, {}]],
  ['delCol', { row: 1, col: 0 }, [{ cols: 1 }, {}, {}]],
])('joined cells stay together: %s', (change, cell, first) => {
  const joined = {
    rows: [
      ['a', ''],
      ['b', 'c'],
      ['d', 'e'],
    ],
    looks: [[{ cols: 2 }]],
  }
  const { rows, looks } = changeTable({ ...TABLE, table: joined }, change, cell)!.table!
  expect(looks!.map(line => line[0])).toEqual(first)
  // Holds even when the column deleted is the one in which the joined cell begins: its text stays.
  expect(rows[0][0]).toBe('a')
})

test.each<[TableChange, Cell, object]>([
  ['rowBelow', { row: 1, col: 0 }, { align: 'right' }],
  ['rowBelow', { row: 0, col: 0 }, { align: 'right' }], // under the header
  ['rowAbove', { row: 0, col: 0 }, { align: 'center' }],
])('a new row looks like its neighbours: %s at %o', (change, cell, look) => {
  // The second row's look also carries text, which the new row must not inherit.
  const looks: CellLook[][] = [[{ align: 'center' }], [{ align: 'right', text: textOf(['b']) }]]
  const { rows, looks: now } = changeTable(
    { ...TABLE, table: { rows: [['a'], ['b']], looks } },
    change,
    cell,
  )!.table!
  // The new row is found by its empty cell.
  expect(now![rows.findIndex(([text]) => !text)]).toEqual([look])
})

test('words in a new row look like those beside them', () => {
  const run = { type: 'text', text: 'b', marks: [{ type: 'italic' }] }
  const text = { type: 'doc', content: [{ type: 'paragraph', content: [run] }] }
  const table = { rows: [['a'], ['b']], looks: [[{}], [{ text }]] }
  const { looks } = changeTable({ ...TABLE, table }, 'rowBelow')!.table!
  // Words put into the still empty cell must come out italic, like the run above them.
  expect(firstMarks(cellText(looks![2][0], 'Pump P-400'))).toEqual(run.marks)
})

test('the last row and the last column stay', () => {
  const single = { ...TABLE, table: { rows: [['a']] } }
  expect([changeTable(single, 'delRow'), changeTable(single, 'delCol')]).toEqual([undefined, undefined])
})

/**
 * Four times as wide as high, which the proportion check further down relies on.
 */
const picture = { name: 'a.b.png', src: 'data:,', w: 4000, h: 1000 }
const album = (perSlide: 1 | 2 | 4, stageW: number) =>
  albumSlides(Array(5).fill(picture), { perSlide, captions: true, titleSlide: true, title: '' }, stageW)

test('zooms and albums are laid out in rows', () => {
  const places = (els: readonly NewElement[]) => els.map(({ x, y }) => `${x} ${y}`)
  // Three zooms with their gaps take 3 * 350 - 30 = 1020 px, so the row starts at (1280 - 1020) /
  // 2 = 130. The slice leaves out the title.
  expect(places(summarySlide([...'abcd'], 1280).els.slice(1))).toEqual([
    '130 190',
    '480 190',
    '830 190',
    '130 400',
  ])
  expect(places(zoomEls([...'ab'], 1280))).toEqual(['305 480', '655 480'])
  expect(places(zoomEls([...'ab'], 1280, 'rtl'))).toEqual(['655 480', '305 480'])
  // Two texts on the title slide, then a picture and a caption each for 2, 2 and 1 pictures.
  expect(album(2, 1280).map(({ els }) => els.length)).toEqual([2, 4, 4, 2])
})

test('the pictures of an album leave the logo and the bands of the design in sight', () => {
  // A logo, a ground that covers the slide and must be ignored, and a band along the bottom.
  const shown = [
    { x: 1000, y: 30, w: 240, h: 60 },
    { x: 0, y: 0, w: 1280, h: 720 },
    { x: 0, y: 660, w: 1280, h: 60 },
  ]
  for (const perSlide of [1, 2, 4] as const) {
    const options = { perSlide, captions: true, titleSlide: false, title: '' }
    const els = albumSlides(Array(4).fill(picture), options, 1280, 'rtl', shown).flatMap(({ els }) => els)
    expect(els.filter(({ y, h }) => y < 90 || y + h > 660)).toEqual([])
  }
})

test('nothing passes the edge of a 4:3 slide, and pictures keep their proportions', () => {
  const els = [
    tableEl(2, 20, 960),
    ...zoomEls([...'abc'], 960),
    ...([1, 2, 4] as const).flatMap(n => album(n, 960).flatMap(({ els }) => els)),
  ]
  expect(els.filter(({ x, w }) => x < 0 || x + w > 960)).toEqual([])
  // Whole pixels shift the ratio slightly, hence the tolerance.
  for (const { kind, w, h } of els) if (kind === 'image') expect(w / h).toBeCloseTo(4, 1)
})

test('a zoom among reused slides leads to the copy of its slide', () => {
  // The zoom points forward, to a slide that comes after its own.
  const [first, second] = reusedSlides([
    slideOf('a', [el('z', { kind: 'zoom', target: 'b' })], { section: 'S' }),
    slideOf('b'),
  ])
  expect([first.els[0].target, first.section]).toEqual([second.id, undefined])
  expect(second.id).not.toBe('b')
})
