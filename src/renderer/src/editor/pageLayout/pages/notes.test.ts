import { describe, expect, test } from 'vitest'
import { type Block, flow, PAGE } from '../compare/blocks'
import { ONE_COLUMN } from '../model/columns'
import type { FlowOptions } from '../model/flow'

test('endnotes follow the text and go on over pages', () => {
  const endnotes = [400, 400, 400].map((height, i) => ({ id: `e${i}`, pos: 0, height }))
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
    ['before endnotes', [cited], { endnotes: [{ id: 'end', pos: 0, height: 500 }] }],
    ['as an endnote', [{ h: 100 }], { endnotes: [{ id: '0.0', pos: 0, height: 125 * LINE }] }],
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
