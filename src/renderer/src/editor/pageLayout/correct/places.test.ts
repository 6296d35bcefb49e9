import { expect, test } from 'vitest'
import { documentSchema } from '../../schema'
import { flow } from '../compare/blocks'
import type { CellCut, Cut } from '../model/cut'
import { pageFinder } from '../model/pageFlow'

const cell = (...texts: string[]) => ({
  type: 'tableCell',
  content: texts.map(text => ({ type: 'paragraph', content: [{ type: 'text', text }] })),
})
const table = documentSchema().nodeFromJSON({
  type: 'table',
  content: [
    { type: 'tableRow', content: [cell('a1', 'a2', 'a3'), cell('b1'), cell('c1', 'c2', 'c3')] },
    { type: 'tableRow', content: [cell('d3'), cell('e3')] },
  ],
})
const places = new Map<string, number>()
table.descendants((node, pos) => void (node.isText && places.set(node.text!, pos + 1)))

/** Between the lines of the first and the last cell of the first row; the one between them has ended above. */
function cutBefore(line: number): Cut {
  const height = (line - 1) * 900
  const going = ['a', 'c'].map((name): CellCut => {
    const first = table.resolve(places.get(`${name}1`)! - 1)
    const pos = places.get(`${name}${line}`)! - 1
    return { cell: first.before(2) + 1, pos, at: height, next: height, lead: 0 }
  })
  const split = { kind: 'cells' as const, offset: 0, cells: going }
  return { index: line, before: height, after: height, repeat: 0, pos: () => going[0].pos, split }
}

test('the cells of a row that goes on over pages begin on its first one, and what follows it stands on its last', () => {
  const cuts = [cutBefore(2), cutBefore(3)]
  const info = { height: 2000, cuts, pieces: 3, minFirst: 1, minNext: 1, minLast: 1, split: cuts[0].split! }
  const pageAt = pageFinder(flow([{ node: table, h: 2000, cuts: info }, { h: 20 }]).pageByPos)
  const pages = [...places].map(([text, pos]) => [text, pageAt(pos)])
  expect(pages).toEqual([...places.keys()].map(text => [text, Number(text[1])]))
})
