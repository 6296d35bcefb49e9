import { describe, expect, test } from 'vitest'
import { documentSchema } from '../../schema'
import { type Block, flow, PAGE, pagesOf } from '../compare/blocks'
import { ONE_COLUMN } from '../model/columns'
import type { FlowItem, FlowOptions } from '../model/flow'

const QUESTION = documentSchema().nodeFromJSON({
  type: 'orderedList',
  content: [
    {
      type: 'listItem',
      content: [
        { type: 'paragraph', attrs: { keepNext: true }, content: [{ type: 'text', text: 'Who are you?' }] },
      ],
    },
  ],
})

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
    [
      "keep a chapter's own space where a break begins its page, not where text does",
      [
        { h: 10 },
        { h: 600, mt: 200, attrs: { spaceBefore: 200, pageBreakBefore: true } },
        { h: 300 },
        { h: 600, mt: 200, attrs: { spaceBefore: 200 } },
        { h: 300 },
      ],
      [1, 2, 3, 4, 4],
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
      'keep a numbered question with its next',
      [{ h: 800 }, { h: 100, node: QUESTION }, { h: 300 }],
      [1, 2, 2],
    ],
    [
      'keep headings with their text',
      [{ h: 900 }, { type: 'heading', h: 40 }, { type: 'heading', h: 40 }, { h: 200, lines: 10 }],
      [1, 2, 2, 2],
    ],
    [
      'keep headings with a list that fits no page under them',
      [{ h: 500 }, { type: 'heading', h: 40 }, { h: 980, lines: 49, isWhole: true }, { h: 10 }],
      [1, 2, 2, 3],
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
    [
      'gain none from the empty line after a bibliography',
      [
        { h: 990, attrs: { gen: '{}' } },
        { h: 20, isEmpty: true },
      ],
      [1, 1],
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

  const title = { h: 100, mt: 60, attrs: { spaceBefore: 60 } }
  const pushed = (item: FlowItem) =>
    item.node.type.name === 'table' ? { ...item, gap: -item.mt, height: 700 } : item
  const pictures = {
    boxes: new Map([[100, [{ left: 0, right: 600, top: 30, bottom: 600 }]]]),
    lay: () => pushed,
    rest: pushed,
    inColumn: pushed,
  }
  test.each<[string, Block, Partial<FlowOptions>, number]>([
    ['that of a style', { h: 100, mt: 60 }, {}, 60],
    ["but not a cover's own space", title, {}, 0],
    ['nor that above columns', title, { lastColumns: { ...ONE_COLUMN, count: 2 } }, 0],
    ['that of a table which a picture pushes down', { type: 'table', h: 100, mt: 6 }, { pictures }, 6],
  ])('take back the margin above their first block, %s', (_name, block, options, margin) => {
    expect(flow([block, { h: 100 }], options).firstMargin).toBe(margin)
  })

  test('in the file of another program, the space above a heading counts where a break begins its page, not where text does', () => {
    const heading = { h: 100, mt: 60 }
    const blocks = [heading, { type: 'pageBreak' }, heading, { h: 780 }, heading]
    const result = flow(blocks, { spaceAtTops: true })
    expect(result.firstMargin).toBe(0)
    expect(result.breaks.map(({ nextMargin }) => nextMargin)).toEqual([0, 60])
    expect(flow(blocks).breaks.map(({ nextMargin }) => nextMargin)).toEqual([60, 60])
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

test.each<[string, number, number, number | undefined]>([
  ['three lines move whole', 3, 60, undefined],
  ['four are cut in the middle', 4, 60, 2],
  ['four with room for one move whole', 4, 25, undefined],
  ['five with room for four leave two', 5, 80, 3],
])('of a paragraph, %s', (_name, lines, room, cut) => {
  const { breaks } = flow([{ h: PAGE - room }, { h: lines * 20, lines }])
  expect(breaks.map(({ pos }) => pos)).toEqual(lines * 20 > room || cut ? [100 + (cut ?? 0)] : [])
})
