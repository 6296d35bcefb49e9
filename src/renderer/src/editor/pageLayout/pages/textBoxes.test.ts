import { describe, expect, test } from 'vitest'
import { type Block, flow, pagesOf } from '../compare/blocks'
import type { FlowOptions } from '../model/flow'

describe('a text box and the pictures of its block', () => {
  const box = (h: number) => ({ type: 'textBox', floating: true, h })
  /** Nothing has room beside the picture, which stands from 300 to 600 of its page. */
  const pictures = (holder: number): FlowOptions['pictures'] => ({
    boxes: new Map([[holder * 100, [{ left: 0, right: 600, top: 300, bottom: 600 }]]]),
    lay:
      ({ room, boxes = [], y }) =>
      item => {
        // Lines go on under it.
        const isParted = room.stretches.length && y < 300 && y + item.height > 300
        if (!item.floating) return isParted ? { ...item, height: item.height + 300 } : item
        const before = boxes.slice(0, boxes.findIndex(({ pos }) => pos === item.pos) + 1)
        const end = before.reduce((sum, { height }) => sum + height, y)
        return { ...item, end: room.stretches.length && end > 300 ? 600 + item.height : end }
      },
    rest: item => item,
    inColumn: item => item,
  })

  test.each<[string, Block[], number, number[]]>([
    ['share a page that holds both', [{ h: 500 }, box(250), { h: 100 }], 2, [1, 1, 1]],
    ['go on to the next page together', [{ h: 650 }, box(100), { h: 100 }], 2, [1, 2, 2]],
    ['part where none does', [{ h: 500 }, box(700), { h: 100 }, { h: 100 }], 2, [1, 2, 3, 3]],
    ['part on the first page too', [box(700), { h: 100 }, { h: 100 }], 1, [1, 2, 2]],
    ['have a page each where there are several', [box(700), box(600), { h: 100 }], 2, [1, 2, 3]],
  ])('%s', (_name, blocks, holder, pages) => {
    expect(pagesOf(flow(blocks, { pictures: pictures(holder) }))).toEqual(pages)
  })
})

test('a text box under columns stays on their page where that holds it', () => {
  const columns = JSON.stringify({ count: 2 })
  const section = { type: 'sectionBreak', attrs: { kind: 'continuous', columns } }
  const pictures: FlowOptions['pictures'] = {
    boxes: new Map(),
    lay:
      ({ y }) =>
      item =>
        item.floating ? { ...item, end: y + item.height } : item,
    rest: item => item,
    inColumn: item => item,
  }
  const pageOfBox = (h: number) => {
    const blocks = [{ h: 300 }, { h: 300 }, section, { h: 100 }, { type: 'textBox', floating: true, h }]
    return pagesOf(flow([...blocks, { h: 100 }], { pictures }))[4]
  }
  expect([pageOfBox(350), pageOfBox(590), pageOfBox(610)]).toEqual([1, 1, 2])
})
