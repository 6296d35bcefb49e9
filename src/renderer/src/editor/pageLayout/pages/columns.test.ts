import { describe, expect, test } from 'vitest'
import { type Block, flow, linesOf, PAGE, pagesOf } from '../compare/blocks'
import { type ColumnBox, ONE_COLUMN } from '../model/columns'
import type { FlowItem } from '../model/flow'

describe('columns', () => {
  const columns = JSON.stringify({ count: 2 })
  const section = { type: 'sectionBreak', attrs: { kind: 'continuous', columns } }

  test.each<[number[], number]>([
    [[100, 100, 100], 200],
    [[100, 50, 50], 100],
  ])('of %j come out even', (heights, tallest) => {
    const { jumps, pages } = flow([...heights.map(h => ({ h })), section, { h: 10 }])
    expect(pages).toBe(1)
    expect(jumps).toHaveLength(1)
    expect(Math.round(jumps[0].back)).toBe(tallest)
  })

  test.each([
    ['from left to right in English text', -1, 324],
    ['from right to left in Arabic text', 1, 0],
    ['as in the rest of the document without text', 0, 0],
  ])('follow each other %s', (_name, vote, left) => {
    const { placed } = flow([{ h: 10, vote }, { type: 'columnBreak' }, { h: 10, vote }, section, { h: 10 }], {
      rtl: true,
    })
    expect(placed.at(-1)!.left).toBe(left)
  })

  test('that hold only a break have no height', () => {
    const { endFill, uneven } = flow([{ h: 300 }, { type: 'columnBreak' }, { type: 'columnBreak' }], {
      lastColumns: { ...ONE_COLUMN, count: 2 },
    })
    expect([endFill, uneven.get(1)]).toEqual([700, 300])
  })

  test('stay empty where their footnotes would find no room', () => {
    const lastColumns = { ...ONE_COLUMN, count: 2 }
    expect(pagesOf(flow([{ h: 950 }, { h: 50, notes: [60] }], { lastColumns }))).toEqual([1, 2])
  })

  test('that fill a page keep the end of their section there', () => {
    const end = { type: 'sectionBreak', attrs: { kind: 'nextPage', columns } }
    const result = flow([{ h: 1000, mb: 10 }, { h: 100, mb: 10 }, end, { h: 10 }])
    expect(pagesOf(result)).toEqual([1, 1, 1, 2])
    expect(result.gaps).toMatchObject([{ pos: 200, height: 900 }])
  })

  test('begin under a box beside the text above them', () => {
    const above = [{ floating: true, h: 200 }, { h: 100 }, { ...section, attrs: { kind: 'continuous' } }]
    const { gaps, pages } = flow([...above, { h: 100 }], { lastColumns: { ...ONE_COLUMN, count: 2 } })
    expect([pages, gaps]).toMatchObject([1, [{ pos: 300, height: 101 }]])
  })

  test('begin on the next page where the notes of their first block have no room', () => {
    const end = { ...section, attrs: { kind: 'continuous' } }
    const lastColumns = { ...ONE_COLUMN, count: 2 }
    expect(pagesOf(flow([{ h: 600 }, end, { h: 300, notes: [200] }], { lastColumns }))).toEqual([1, 1, 2])
    // Lines go on over the page's end, and leave their note room.
    const low = [{ h: 900 }, end, { h: 220, lines: 11, notes: [20] }]
    expect(pagesOf(flow(low, { lastColumns }))).toEqual([1, 1, 1])
  })

  test('end before a block that asks for a new page', () => {
    const asking = { h: 100, attrs: { pageBreakBefore: true } }
    expect(pagesOf(flow([{ h: 100 }, asking, { h: 100 }, section, { h: 10 }]))).toEqual([1, 2, 2, 2, 2])
  })

  const heading = { type: 'heading', h: 40 }
  const noted = (h: number, note: number) => ({ h, lines: h / 20, notes: [note] })
  test.each<[string, Block[], number[], number[]]>([
    ['goes on with it in the next', [{ h: 800 }, heading, { h: 300 }], [0, 324, 324], [1, 1, 1]],
    [
      'goes on with it on the next page',
      [{ h: 990 }, { h: 900 }, heading, { h: 90 }],
      [0, 324, 0, 0],
      [1, 1, 2, 2],
    ],
    ['stays where no column holds both', [{ h: 800 }, heading, { h: 980 }], [0, 0, 324], [1, 1, 1]],
    ['stays over a text whose picture reaches too far', [heading, { h: 900, hang: 90 }], [0, 324], [1, 1]],
    [
      'begins a section with it on the next page',
      [{ h: 900 }, { ...section, attrs: { kind: 'continuous' } }, heading, { h: 90 }],
      [0, 0],
      [1, 1, 2, 2],
    ],
  ])('a heading over its text %s', (_name, blocks, lefts, pages) => {
    const result = flow(blocks, { lastColumns: { ...ONE_COLUMN, count: 2 } })
    expect([result.placed.map(({ left }) => left), pagesOf(result)]).toEqual([lefts, pages])
  })

  const one = { type: 'sectionBreak', attrs: { kind: 'continuous' } }
  test.each<[string, Block[], number[]]>([
    ['under a section without text', [{ h: 900 }, heading, one, one, { h: 90 }], [1, 2, 2, 2, 2]],
    ['under a heading in columns', [{ h: 850 }, heading, one, heading, { h: 90 }], [1, 2, 2, 2, 2]],
    [
      'under a heading of its own section',
      [{ h: 850 }, heading, one, heading, one, { h: 90 }],
      [1, 2, 2, 2, 2, 2],
    ],
  ])('a heading above them stays with their text %s', (_name, blocks, pages) => {
    expect(pagesOf(flow(blocks, { lastColumns: { ...ONE_COLUMN, count: 2 } }))).toEqual(pages)
  })

  test('a paragraph goes on in the next column, and columns end at one height', () => {
    const two = { ...ONE_COLUMN, count: 2 }
    const { pages, turns, leans } = flow([{ h: 1000, lines: 50 }], { lastColumns: two })
    expect([pages, turns.map(({ back }) => back), leans.map(({ left }) => left)]).toEqual([1, [500], [324]])
  })

  test('are as wide as the browser can draw, so that lines break as measured', () => {
    const lastColumns = { ...ONE_COLUMN, count: 3, equal: false, widths: [180, 300, 150], spacings: [40, 40] }
    const { placed } = flow([{ h: 10 }, { type: 'columnBreak' }, { h: 10 }], { lastColumns })
    const lengths = placed.flatMap(({ left, maxWidth }) => [left, maxWidth!])
    expect(lengths.map(length => (length * 64) % 1)).toEqual(lengths.map(() => 0))
  })

  test.each([
    ['goes on in the next column', 200, true],
    ['stays in the first one where an item would hardly fit a column', 800, false],
  ])('a list %s', (_name, item, goesOn) => {
    const list = { type: 'bulletList', h: 4 * item, lines: 4 }
    const flown = flow([list], { lastColumns: { ...ONE_COLUMN, count: 2 } })
    expect(flown.turns.length > 0).toBe(goesOn)
  })

  test('the rest of a list waits for the next page where footnotes leave the next column no room for it', () => {
    const list = { type: 'bulletList', h: 1200, lines: 5 }
    const lastColumns = { ...ONE_COLUMN, count: 2 }
    const { turns, breaks } = flow([{ h: 100, notes: [400] }, list], { lastColumns })
    expect([turns, breaks.map(({ pos }) => pos)]).toEqual([[], [100 + 2]])
  })

  test.each<[string, Block[], number[], number[]]>([
    ['goes on in the next column', [{ h: 600 }, noted(900, 100)], [1, 1], [1, 0]],
    ['waits for the next page as a whole', [{ h: 900 }, noted(1000, 100)], [1, 2], [1, 1]],
    ['takes its heading along', [{ h: 900 }, heading, noted(1000, 100)], [1, 2, 2], [1, 1]],
    [
      'leaves the next one the lines that stand above its note',
      [noted(900, 300), noted(900, 400)],
      [1, 1],
      [2, 1],
    ],
    ['fills the columns of several pages where it fits none', [noted(1500, 600)], [1], [2, 1]],
    ['also where it begins under other text', [{ h: 1500, lines: 75 }, noted(2400, 100)], [1, 1], [3, 2]],
  ])('a paragraph with footnotes %s', (_name, blocks, pages, [turns, breaks]) => {
    const result = flow(blocks, { lastColumns: { ...ONE_COLUMN, count: 2 } })
    expect([pagesOf(result), result.turns.length, result.breaks.length]).toEqual([pages, turns, breaks])
  })

  test('a paragraph goes on in the first column of the next page', () => {
    const two = { ...ONE_COLUMN, count: 2 }
    const { pages, breaks, placed } = flow([{ h: 2400, lines: 120 }, { h: 300 }], { lastColumns: two })
    expect([pages, breaks.map(({ split }) => split?.kind)]).toEqual([2, ['text']])
    expect(placed.map(({ left }) => left)).toEqual([0, 324])
  })

  test('what no other column takes of a table stays whole on a later page, under the picture there', () => {
    const pictures = {
      boxes: new Map([[100, [{ left: 0, right: 300, top: 200, bottom: 300 }]]]),
      lay: () => (item: FlowItem) => item,
      rest: (item: FlowItem) => item,
      inColumn: (item: FlowItem) => item,
    }
    const table = { type: 'table', h: 1400, lines: 28, isAlone: true }
    const lastColumns = { ...ONE_COLUMN, count: 2 }
    const { turns, breaks, rooms } = flow([table, { h: 100 }], { lastColumns, pictures })
    expect([turns, breaks.map(({ pos }) => pos)]).toEqual([[], [20]])
    expect(Math.round(rooms.get(2)!.begun!.lead)).toBe(301)
  })

  test('end a page under the picture beside their last text, also below the rest of a table', () => {
    const same = (item: FlowItem) => item
    const boxes = new Map([[100, [{ left: 324, right: 600, top: 600, bottom: 960 }]]])
    const pictures = { boxes, lay: () => same, rest: same, inColumn: same }
    const above = [
      { type: 'table', h: 1150, lines: 23 },
      { h: 100 },
      { ...section, attrs: { kind: 'continuous' } },
    ]
    const lastColumns = { ...ONE_COLUMN, count: 2 }
    const { breaks, uneven } = flow([...above, { h: 740 }, { h: 800, lines: 40 }], { lastColumns, pictures })
    expect(PAGE - breaks[1].fill - uneven.get(2)!).toBe(960)
  })

  test.each<[string, Block]>([
    ['a text that no page holds with its own placed picture', { h: 1400, lines: 70, isAlone: true }],
    ['one that would reach under it in the next column', { h: 1500, lines: 75, notes: [20] }],
  ])('%s ends above that one, and a later note stands with its words', (_name, block) => {
    const { lines = 0, notes } = block
    // The browser puts it under the picture as a whole.
    const lay = () => (item: FlowItem) => ({ ...item, gap: 800 })
    const inColumn = (item: FlowItem, _column: ColumnBox, from = 0): FlowItem => {
      const info = linesOf(lines - from, (lines - from) * 20)
      const cuts = info.cuts.map((cut, i) => ({ ...cut, pos: () => from + i + 1 }))
      return { ...item, height: info.height, cutsOfTall: () => ({ ...info, cuts }) }
    }
    const boxes = new Map([[0, [{ left: 0, right: 300, top: 700, bottom: 800 }]]])
    const pictures = { boxes, lay, rest: (item: FlowItem) => item, inColumn }
    const lastColumns = { ...ONE_COLUMN, count: 2 }
    const { breaks, pages, pageNotes } = flow([block], { lastColumns, pictures })
    expect([pages, breaks.map(({ pos, fill }) => [pos, fill])]).toEqual([2, [[35, 300]]])
    expect(pageNotes.get(2) ?? []).toEqual(notes ? ['0.0'] : [])
  })

  test.each<[string, number[], number, Block[], number[], number]>([
    ['goes on over the page in a column of another width', [400, 200], 100, [{}, {}, {}], [200 + 70], -224],
    ['that no page holds fills the first column of each', [400, 200, 100], 400, [{}], [180, 360], 0],
  ])('a paragraph %s', (_name, widths, size, blocks, ends, aside) => {
    // A line holds a letter for each 100 px.
    const inColumn = (item: FlowItem, { w }: ColumnBox, from = 0): FlowItem => {
      const letters = w / 100
      const count = (size - from) / letters
      const info = linesOf(count, count * 22)
      const cuts = info.cuts.map((cut, i) => ({ ...cut, pos: () => from + (i + 1) * letters }))
      const found = () => ({ ...info, cuts })
      return { ...item, height: info.height, columnCuts: found, cutsOfTall: found }
    }
    const pictures = {
      boxes: new Map(),
      lay: () => () => undefined,
      rest: (item: FlowItem) => item,
      inColumn,
    }
    const count = widths.length
    const lastColumns = { ...ONE_COLUMN, count, equal: false, widths, spacings: [24, 24] }
    const { breaks, leans } = flow(blocks, { textW: 748, lastColumns, pictures })
    expect(breaks.map(({ pos }) => pos)).toEqual(ends)
    // As wide as the first column, the block ends where the second one does.
    expect(leans.at(-1)?.left ?? 0).toBe(aside)
  })
})
