/*
 * Checks that cropping keeps the upper left part of the enlarged paper without changing the length
 * of the file.
 */
import { expect, test } from 'vitest'
import { cropPages, paperFor } from './pdf'

const page = (width: number, height: number) =>
  Buffer.from(`<</Type /Page\n/MediaBox [0 0 ${width} ${height}]\n/Contents 5 0 R\n/Tabs /S\n/Parent 6 0 R>>`)

// The third size takes all the room there is: its box [0 2.221 1190.551 1686] is eight characters
// longer than [0 0 1194 1686], just what dropping /Tabs /S gives.
test.each([
  [612, 792],
  [612.5, 700.25],
  [1190.551, 1683.779],
  [6.001, 6.001],
])('a page of %d by %d points is cut out of the larger paper, at its top', (width, height) => {
  const paper = page(paperFor(width), paperFor(height))
  const before = paper.length
  const text = cropPages(paper, width, height).toString()
  expect(text.length).toBe(before)
  const [left, bottom, right, top] = /\[([^\]]+)\]/.exec(text)![1]!.split(' ').map(Number)
  expect([left, right, top]).toEqual([0, width, paperFor(height)])
  expect(top! - bottom!).toBeCloseTo(height)
})
