/*
 * Lines are made letter by letter with known widths, then shifted the way different programs set
 * them. Most tests stack such lines into a paragraph and ask spreadIn which of them are filled
 * from end to end; the last one asks spacingOf for the space between a title's letters. At size
 * 10, an extra point is 0.1 font sizes.
 */
import { expect, test } from 'vitest'
import { clustersOf } from './clusters'
import type { Line } from './lines'
import type { Glyph } from './operations'
import { spacingOf, spreadIn } from './spread'

/** Letters of size 10, four wide, and blanks that take so much more room than they have. */
function line(text: string, more: number): Line {
  let x = 0
  const glyphs = [...text].map((letter): Glyph => {
    const glyph = { text: letter, x, w: 4, baseline: 100, size: 10, font: {}, object: 1 }
    // With 3 more, the letter after a blank begins 7 behind the blank's start instead of 4.
    x += 4 + (letter === ' ' ? more : 0)
    return glyph
  })
  return { clusters: clustersOf(glyphs, []), baseline: 100 }
}

/**
 * Twelve points lower are 1.2 font sizes, near enough for goesOn to take each line as followed by
 * the next, the last one excepted.
 */
const below = (lines: readonly Line[]) => lines.map((each, i) => ({ ...each, baseline: 100 + 12 * i }))

test('lines are set from end to end where each has blanks of its own width', () => {
  // The blanks are 0.3, 0.15 and 0.38 font sizes wider, no two alike, so each line stands for
  // itself. The last one has none widened.
  const filled = below([line('a b c dd', 3), line('a b cc dd', 1.5), line('aa bb cc', 3.8), line('a b c', 0)])
  expect(filled.map(spreadIn(filled))).toEqual([true, true, true, false])
  // Three lines of different widths share 0.04, so that is the document's own blank and fills
  // nothing. The fourth, with 0.3, is alone.
  const wide = below([
    ...[line('a b c', 0.4), line('aa bb cc dd', 0.4), line('aaa b cc', 0.4)],
    ...[line('a b c dd', 3), line('a b c', 0)],
  ])
  expect(wide.map(spreadIn(wide))).toEqual([false, false, false, true, false])
})

test('lines are set from end to end where the program tells how wide their blanks are', () => {
  const told = (text: string, more: number): Line => {
    const { clusters, baseline } = line(text, more)
    const widen = (glyph: Glyph) => ({ ...glyph, w: glyph.w + more, widened: more })
    // Cluster and glyph grow together, so the blank reaches the next word and only `widened` tells
    // of the 3 or 1.5 points.
    const put = clusters.map(letter =>
      letter.text === ' ' ? { ...letter, w: letter.w + more, glyphs: letter.glyphs.map(widen) } : letter,
    )
    return { clusters: put, baseline }
  }
  const filled = below([told('a b c dd', 3), told('a b cc dd', 1.5), told('aa bb cc', 0)])
  expect(filled.map(spreadIn(filled))).toEqual([true, true, false])
})

test('the only line in another language, whose blanks are wider, fills nothing: no line of its paragraph follows', () => {
  const arabic = line('a b c dd', 0.4)
  // Its ends are now near 300 and 333, while the next line's are 0 and 20: both further off than
  // an indent of 30, so goesOn finds no next line.
  const atRight = arabic.clusters.map(cluster => ({ ...cluster, x: cluster.x + 300 }))
  const letter = below([line('aaa bbb ccc', 0), { ...arabic, clusters: atRight }, line('a b c', 0)])
  expect(letter.map(spreadIn(letter))).toEqual([false, false, false])
})

test('where a browser has put letters on dots of a screen, only the way from a blank to the next word tells', () => {
  const aside = [0, 0.25, -0.2, 0.1, -0.3, 0.2]
  // Blanks and the letters behind them stay in place, so the way from a blank to the next word is
  // exactly `more`. The gap before a blank is off by up to 0.3.
  const onDots = (text: string, more: number) => {
    const { clusters, baseline } = line(text, more)
    const put = clusters.map((letter, i) =>
      letter.text === ' ' || clusters[i - 1]?.text === ' '
        ? letter
        : { ...letter, x: letter.x + aside[i % aside.length]! },
    )
    return { clusters: put, baseline }
  }
  /** By turns, the next word stands a dot further. */
  const byTurns = ({ clusters, baseline }: Line): Line => {
    // For each letter, how many blanks stand before it: the number of its word.
    const words = clusters.map((_letter, i) => clusters.slice(0, i).filter(({ text }) => text === ' ').length)
    return {
      clusters: clusters.map((letter, i) => ({ ...letter, x: letter.x + 0.7 * (words[i]! >> 1) })),
      baseline,
    }
  }
  // Words 0 and 1 stay, 2 and 3 move by 0.7, the fifth by 1.4. Its blanks are thus 0.9, 1.6, 0.9
  // and 1.6 wider, which still counts as alike within 1.1 points.
  const uneven = byTurns(onDots('abcd efg hijk lmno pqr', 0.9))
  // The third line's 0.3 points are less than half a dot, 0.4, and may come from rounding alone.
  const page = below([
    ...[onDots('abcd efg hijk lmno', 0.9), uneven, onDots('abcdef ghi jkl', 0.3)],
    line('a b', 0),
  ])
  expect(page.map(spreadIn(page))).toEqual([true, true, false, false])
})

test('the letters of a title stand apart, those of a line that a browser has put on dots do not', () => {
  // `more` moves the letters themselves apart, `told` is what the program says of their spacing.
  const spaced = (text: string, more: number, told = 0) => {
    const { clusters, baseline } = line(text, 0)
    const apart = clusters.map((letter, i) => ({ ...letter, x: letter.x + more * i, spacing: told }))
    return spacingOf({ clusters: apart, baseline })
  }
  expect(spaced('Statement of Fees', 1)).toBeCloseTo(0.1)
  // Spacing that is told needs only 0.03 font sizes. Without it, 0.04 could be rounding: the least
  // is then 0.6 points, 0.06 here, which the first of the next three fails.
  expect(spaced('Statement of Fees', 0, 0.4)).toBeCloseTo(0.04)
  expect([spaced('Fees of May', 0.4), spaced('1,300.00', 1), spaced('كشف الحساب', 1)]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  const { clusters, baseline } = line(`2.1 Budget${'.'.repeat(30)}5`, 0)
  // From the first dot on, each sign stands 5 further: 31 of 40 gaps would be alike at 0.5, enough
  // for a title if gaps beside dots were counted.
  const leaders = clusters.map((letter, i) => ({ ...letter, x: letter.x + 5 * Math.max(0, i - 9) }))
  expect(spacingOf({ clusters: leaders, baseline })).toBeUndefined()
})
