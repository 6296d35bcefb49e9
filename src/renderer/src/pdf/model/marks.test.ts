/*
 * Lays single strokes and filled boxes over a line of letters, and checks which words marksOf
 * gives them to. A mark that belongs to no words must neither change the look of a letter nor be
 * listed to leave with the line.
 */
import { expect, test } from 'vitest'
import type { Cluster } from './clusters'
import { type Mark, marksOf } from './marks'

/**
 * At size 10, a mark may miss the edge of a word by less than 1.5 points.
 */
const STANDING = { baseline: 100, size: 10 }

/** Letters of five points each, from 20 on. */
const lineOf = (text: string) =>
  [...text].map(
    (letter, i) => ({ text: letter, x: 20 + 5 * i, w: 5, glyphs: [], ...STANDING }) as unknown as Cluster,
  )

const stroke = (x: number, w: number, y = 101): Mark => ({ x, y, w, h: 0, glyphs: 0, pictures: 0 })
/**
 * From 90 to 103 it spans the baseline, and it is too thick for a stroke, so it counts as a
 * ground.
 */
const fill = (mark: Partial<Mark>): Mark => ({ ...stroke(45, 20, 90), h: 13, color: '#ffff00', ...mark })
const old = { x: 50, w: 5, ...STANDING }

test.each<[string, Mark, string]>([
  ['a line under a word', stroke(45, 20), 'word'],
  ['a line through two words', stroke(45, 35, 97), 'word to'],
  ['a line as far as a comma', stroke(65, 15), ' to'],
  ['the colour behind a word', fill({}), 'word'],
  ['a border that reaches further than its words', stroke(10, 120), ''],
  ['a rule that ends anywhere', stroke(45, 13), ''],
  ['a border below the line', stroke(45, 20, 106), ''],
  ['a white box, which hides something', fill({ color: '#ffffff' }), ''],
  ['a coloured box that hides older letters', fill({ glyphs: 1 }), ''],
])('%s', (_name, mark, words) => {
  const line = lineOf('Some word to, see')
  const drawing = { glyphs: [old], pictures: [], marks: [mark] } as unknown as Parameters<typeof marksOf>[2]
  const { marks, lookOf } = marksOf(line, STANDING, drawing, [])
  const marked = line.filter(letter => Object.keys(lookOf(letter)).length).map(({ text }) => text)
  expect([marked.join(''), marks.length]).toEqual([words, words ? 1 : 0])
})

test('a line under words may end between two signs, but not within a row of dots', () => {
  const marksIn = (text: string, w: number) =>
    marksOf(lineOf(text), STANDING, { glyphs: [], pictures: [], marks: [stroke(20, w)] }, []).marks.length
  // The first stroke ends at 55, between the bracket and the comma. The second ends at 65, after
  // the third of six dots, which count as one piece.
  expect([marksIn('Row (2), see', 35), marksIn('Name: ......', 45)]).toEqual([1, 0])
})
