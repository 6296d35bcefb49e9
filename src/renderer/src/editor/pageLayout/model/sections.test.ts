import type { Node as PmNode } from '@tiptap/pm/model'
import { describe, expect, test } from 'vitest'
import { layOutPages } from '../pages'
import { type ColumnBox, ONE_COLUMN } from './columns'
import type { CutInfo, FlowItem, FlowOptions } from './flow'
import { splitAcross } from './split'

const PAGE = 1000

interface Block {
  type?: string
  h?: number
  hang?: number
  pictures?: FlowItem['pictures']
  attrs?: Record<string, unknown>
  mt?: number
  mb?: number
  floating?: boolean
  vote?: number
  notes?: number[]
  lines?: number
}

function linesOf(count: number, height: number, least = 2): CutInfo {
  const line = height / count
  return {
    height,
    cuts: Array.from({ length: count - 1 }, (_, i) => {
      const at = (i + 1) * line
      return { index: i + 1, before: at, after: at, repeat: 0, pos: () => i + 1 }
    }),
    pieces: count,
    minFirst: least,
    minNext: least,
    minLast: least,
    split: { kind: 'text', offset: 0 },
  }
}

/** Blocks of 100 positions each. */
function flow(blocks: Block[], options: Partial<FlowOptions> = {}) {
  const items = blocks.map(
    (
      {
        type = 'paragraph',
        h = 0,
        hang = 0,
        pictures,
        attrs = {},
        mt = 0,
        mb = 0,
        floating = false,
        vote = 0,
        notes = [],
        lines,
      },
      i,
    ): FlowItem => {
      const ids = notes.map((height, n) => ({ id: `${i}.${n}`, height }))
      const places = ids.map((note, n) => ({ ...note, at: ((n + 0.5) * h) / ids.length }))
      const cuts = () => (lines ? { ...linesOf(lines, h), notes: places } : null)
      return {
        pos: i * 100,
        node: { type: { name: type }, attrs, nodeSize: 100, content: { size: 98 } } as unknown as PmNode,
        height: h,
        hang,
        pictures,
        mt,
        mb,
        floating,
        vote,
        baseLeft: 0,
        baseRight: 0,
        notes: ids,
        cuts,
        columnCuts: cuts,
        cutsOfTall: cuts,
      }
    },
  )
  return layOutPages(items, {
    contentH: PAGE,
    textW: 600,
    rtl: false,
    lastColumns: ONE_COLUMN,
    marginTop: 96,
    marginLeft: 0,
    shift: () => 0,
    endnotes: [],
    ...options,
  })
}

const pagesOf = (result: ReturnType<typeof flow>) =>
  [...result.pageByPos].filter(([pos]) => pos % 100 === 0).map(([, page]) => page)

describe('pages', () => {
  test('keep a heading with a text whose picture stands under the one before', () => {
    const picture = { side: 'left' as const, top: 0, height: 400, indent: 0, width: 350 }
    const text = { h: 20, hang: 380, pictures: [picture] }
    expect(pagesOf(flow([{ h: 300 }, text, { type: 'heading', h: 40 }, text]))).toEqual([1, 1, 2, 2])
  })

  test.each([
    ['under each other where the page is narrow', 350, [1, 1, 1, 2, 2, 2, 3, 3]],
    ['beside each other where it is wide enough', 250, [1, 1, 1, 1, 1, 1, 2, 2]],
  ])('hold pictures that text runs around %s', (_name, width, pages) => {
    const picture = { side: 'left' as const, top: 0, height: 300, indent: 0, width }
    const blocks = Array.from({ length: 8 }, () => ({ h: 20, hang: 280, pictures: [picture] }))
    expect(pagesOf(flow(blocks))).toEqual(pages)
  })

  test.each<[string, Block[], number[]]>([
    ['fill one after the other', [{ h: 600 }, { h: 300 }, { h: 200 }], [1, 1, 2]],
    [
      'count the larger margin between blocks',
      [
        { h: 600, mb: 50 },
        { h: 360, mt: 20 },
      ],
      [1, 2],
    ],
    ['drop the margin of a style at the start', [{ h: 600, mt: 200 }, { h: 300 }], [1, 1]],
    [
      "keep a cover's own space there",
      [{ h: 600, mt: 200, attrs: { spaceBefore: 200 } }, { h: 300 }],
      [1, 2],
    ],
    ['end after a manual break', [{ h: 10 }, { type: 'pageBreak' }, { h: 10 }], [1, 1, 2]],
    [
      'also when something floats after it',
      [{ h: 10 }, { type: 'pageBreak' }, { h: 90, floating: true }, { h: 10 }],
      [1, 1, 2, 2],
    ],
    [
      'take what floats to the next one together with the text beside it',
      [{ h: 900 }, { h: 150, floating: true }, { h: 50 }, { h: 10 }],
      [1, 2, 2, 2],
    ],
    [
      'keep footnotes under what floats',
      [{ h: 800 }, { h: 150, floating: true }, { h: 50 }, { h: 20, notes: [40] }],
      [1, 1, 1, 2],
    ],
    [
      'keep a paragraph with its next',
      [{ h: 800 }, { h: 100, attrs: { keepNext: true } }, { h: 300 }],
      [1, 2, 2],
    ],
    [
      'keep headings with their text',
      [{ h: 900 }, { type: 'heading', h: 40 }, { type: 'heading', h: 40 }, { h: 200, lines: 10 }],
      [1, 2, 2, 2],
    ],
    [
      'keep headings beside what floats',
      [{ h: 850, floating: true }, { h: 100 }, { type: 'heading', h: 40 }, { h: 200 }],
      [1, 1, 1, 1],
    ],
    [
      'end below the first lines after a heading',
      [{ h: 900 }, { type: 'heading', h: 40 }, { h: 200, lines: 10 }, { h: 10 }],
      [1, 1, 1, 2],
    ],
    [
      'are filled by headings alone',
      Array.from({ length: 5 }, () => ({ type: 'heading', h: 300 })),
      [1, 1, 1, 2, 2],
    ],
    [
      'let a heading go that is told to',
      [{ h: 800 }, { type: 'heading', h: 100, attrs: { keepNext: false } }, { h: 300 }],
      [1, 1, 2],
    ],
    [
      'begin before a block that asks for it',
      [{ h: 10 }, { h: 10, attrs: { pageBreakBefore: true } }],
      [1, 2],
    ],
    ['leave room for footnotes', [{ h: 500, notes: [300] }, { h: 200 }], [1, 2]],
    ['run over with what cannot be cut', [{ h: 1500 }, { h: 10 }], [1, 2]],
    ['end at a column break', [{ h: 10 }, { type: 'columnBreak' }, { h: 10 }], [1, 1, 2]],
    [
      'begin a section on an odd page',
      [{ h: 10 }, { type: 'sectionBreak', attrs: { kind: 'oddPage' } }, { h: 10 }],
      [1, 1, 3],
    ],
    ['gain none from a section break at the end', [{ h: 10 }, { type: 'sectionBreak' }], [1, 1]],
    [
      'gain none from a section break at the foot of a full one',
      [{ h: 995, mb: 10 }, { type: 'sectionBreak', attrs: { kind: 'nextPage' } }, { h: 10 }],
      [1, 1, 2],
    ],
    [
      'count the larger margin around a section break',
      [
        { h: 500, mb: 10 },
        { type: 'sectionBreak', attrs: { kind: 'continuous' } },
        { h: 480, mt: 20 },
      ],
      [1, 1, 1],
    ],
  ])('%s', (_name, blocks, pages) => {
    const result = flow(blocks)
    expect(pagesOf(result)).toEqual(pages)
    expect(result.pages).toBe(Math.max(...pages))
  })

  test('text, empty height and footnotes make up every page', () => {
    const { breaks, noteHeights, pageNotes } = flow([
      { h: 300, notes: [40, 50] },
      { h: 900, lines: 45 },
    ])
    expect(pageNotes.get(1)).toEqual(['0.0', '0.1'])
    expect(noteHeights.get(1)).toBe(104)
    const [{ fill, pos }] = breaks
    expect(pos).toBe(100 + 29)
    expect(300 + 29 * 20 + fill + 104).toBe(PAGE)
  })
})

test.each<[string, number, number, number[] | null]>([
  ['three lines move whole', 3, 60, null],
  ['four are cut in the middle', 4, 60, [2]],
  ['four with room for one move whole', 4, 25, null],
  ['five with room for four leave two', 5, 80, [3]],
])('of a paragraph, %s', (_name, lines, room, cuts) => {
  const plan = splitAcross(linesOf(lines, lines * 20), room, PAGE)
  expect(plan?.parts.map(({ cut }) => cut.index) ?? null).toEqual(cuts)
})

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
    ['leaves the next one no room', [noted(900, 300), noted(900, 400)], [1, 2], [2, 1]],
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

  test('a paragraph goes on over the page in a column of another width', () => {
    // Of a hundred letters, a line holds one for each 100 px.
    const inColumn = (item: FlowItem, { w }: ColumnBox, from = 0): FlowItem => {
      const letters = w / 100
      const count = (100 - from) / letters
      const info = linesOf(count, count * 22)
      const cuts = info.cuts.map((cut, i) => ({ ...cut, pos: () => from + (i + 1) * letters }))
      return { ...item, height: info.height, columnCuts: () => ({ ...info, cuts }) }
    }
    const pictures = {
      boxes: new Map(),
      lay: () => () => undefined,
      rest: (item: FlowItem) => item,
      inColumn,
    }
    const lastColumns = { ...ONE_COLUMN, count: 2, equal: false, widths: [400, 200], spacings: [24] }
    const { pages, breaks, leans } = flow([{}, {}, {}], { textW: 624, lastColumns, pictures })
    expect([pages, breaks.map(({ pos }) => pos)]).toEqual([2, [200 + 70]])
    // As wide as the first column, the block ends where the second one does.
    expect(leans.at(-1)).toEqual({ from: 270, to: 300, left: -224 })
  })
})

test('endnotes follow the text and go on over pages', () => {
  const endnotes = [400, 400, 400].map((height, i) => ({ id: `e${i}`, height }))
  const { endPages, pages } = flow([{ h: 500 }], { endnotes })
  expect(endPages.map(({ ids }) => ids)).toEqual([['e0'], ['e1', 'e2']])
  expect(pages).toBe(2)
})

describe('a note higher than a page', () => {
  const LINE = 20
  const lines = Array.from({ length: 126 }, (_, i) => ({ top: i * LINE, offset: i }))
  const longNotes = new Map([['0.0', lines]])
  const two = { ...ONE_COLUMN, count: 2 }
  const cited = { h: 100, notes: [LINE] }
  const text = Array.from({ length: 12 }, () => ({ h: 300, lines: 10 }))

  test.each<[string, Block[], Partial<FlowOptions>]>([
    ['at the end of the text', [cited], {}],
    ['among later paragraphs and their notes', [cited, { h: 50, notes: [40] }, ...text], {}],
    ['before a block of several pages', [cited, { h: 2500, lines: 100 }], {}],
    ['under columns', [cited, ...text], { lastColumns: two }],
    ['before endnotes', [cited], { endnotes: [{ id: 'end', height: 500 }] }],
    ['as an endnote', [{ h: 100 }], { endnotes: [{ id: '0.0', height: 125 * LINE }] }],
  ])('stands whole %s, each line once', (_name, blocks, options) => {
    const { noteParts, noteHeights, pages } = flow(blocks, { ...options, longNotes })
    const parts = [...noteParts.values()].map(onPage => onPage.get('0.0')!)
    expect(parts.map(({ from }) => from.offset)).toEqual([
      0,
      ...parts.slice(0, -1).map(({ to }) => to.offset),
    ])
    expect(parts.at(-1)?.to.offset).toBe(125)
    expect(Math.max(...noteParts.keys())).toBeLessThanOrEqual(pages)
    expect(
      Math.max(...noteHeights.values(), ...parts.map(({ from, to }) => to.top - from.top)),
    ).toBeLessThanOrEqual(PAGE)
  })

  test('fills the page of its reference, and leaves each later page a block of text', () => {
    const { noteHeights, pageByPos, breaks } = flow([cited, { h: 300 }, { h: 300 }, { h: 300 }], {
      longNotes,
    })
    expect([...pageByPos.values()]).toEqual([1, 2, 3, 4])
    expect([...noteHeights.values()]).toEqual([894, 694, 694, 274])
    expect(breaks.map(({ fill }) => fill)).toEqual([6, 6, 6])
  })
})

describe('a text box and the pictures of its block', () => {
  const box = (h: number) => ({ type: 'textBox', floating: true, h })
  /** Nothing has room beside the picture, which stands from 300 to 600 of its page. */
  const pictures = (holder: number): FlowOptions['pictures'] => ({
    boxes: new Map([[holder * 100, [{ left: 0, right: 600, top: 300, bottom: 600 }]]]),
    lay:
      ({ room, boxes = [], y }) =>
      item => {
        if (!item.floating) return item
        const before = boxes.slice(0, boxes.findIndex(({ pos }) => pos === item.pos) + 1)
        const end = before.reduce((sum, { height }) => sum + height, y)
        return { ...item, end: room.stretches.length && end > 300 ? 600 + item.height : end }
      },
    rest: item => item,
    inColumn: item => item,
  })

  test.each<[string, Block[], number, number[]]>([
    ['share a page that holds both', [{ h: 500 }, box(250), { h: 100 }], 2, [1, 1, 1]],
    ['part where none does', [{ h: 500 }, box(700), { h: 100 }, { h: 100 }], 2, [1, 2, 3, 3]],
    ['part on the first page too', [box(700), { h: 100 }, { h: 100 }], 1, [1, 2, 2]],
    ['have a page each where there are several', [box(700), box(600), { h: 100 }], 2, [1, 2, 3]],
  ])('%s', (_name, blocks, holder, pages) => {
    expect(pagesOf(flow(blocks, { pictures: pictures(holder) }))).toEqual(pages)
  })
})

describe('notes under a placed picture', () => {
  const LINE = 20
  const linesOf = (height: number) =>
    Array.from({ length: height / LINE + 1 }, (_, i) => ({ top: i * LINE, offset: i }))
  /** The picture belongs to the block at `holder`, and stands from `top` to `bottom` of its page. */
  const withPicture = (blocks: Block[], holder: number, [top, bottom]: number[], longNotes = new Map()) =>
    flow(blocks, {
      longNotes,
      noteLines: id => {
        const [block, note] = id.split('.').map(Number)
        return linesOf(blocks[block].notes![note])
      },
      pictures: {
        boxes: new Map([[holder * 100, [{ left: 300, right: 600, top, bottom }]]]),
        lay: () => () => undefined,
        rest: item => item,
        inColumn: item => item,
      },
    })

  test('go on on the next page where it is too high to stand above them', () => {
    const blocks = [{ h: 100, notes: [100, 200] }, { h: 300 }, { h: 100, notes: [40] }]
    const { noteHeights, liftedOver, pageNotes, noteParts } = withPicture(blocks, 1, [150, 850])
    expect([...noteHeights]).toEqual([
      [1, 294],
      [2, 74],
    ])
    expect(liftedOver.get(1)).toBeGreaterThanOrEqual(294)
    expect([...pageNotes.values()]).toEqual([
      ['0.0', '0.1'],
      ['0.1', '2.0'],
    ])
    const ends = [1, 2].map(page => noteParts.get(page)!.get('0.1')!)
    expect(ends.map(({ from, to }) => [from.top, to.top])).toEqual([
      [0, 180],
      [180, 200],
    ])
  })

  test('have room for the rest of a long one where it would stand at the foot', () => {
    const longNotes = new Map([['0.0', linesOf(1500)]])
    const blocks = [{ h: 100, notes: [LINE] }, { h: 300 }, { h: 300 }]
    const { noteHeights, liftedOver } = withPicture(blocks, 1, [600, 1000], longNotes)
    expect(noteHeights.get(2)).toBeGreaterThan(500)
    expect(liftedOver.get(2)).toBeGreaterThan(500)
  })
})
