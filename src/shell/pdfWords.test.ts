/*
 * Feeds small text objects, written as the browser prints them, through `withWords` and looks at
 * the rewritten content and at the letters collected in the font's `blanks`. Other cases check
 * that input which isn't understood, or has no Arabic, comes back unchanged.
 */
import { expect, test } from 'vitest'
import { withReadableLetters } from './pdfLetters'
import { type PrintedFont, withWords } from './pdfWords'

const printed = (...lines: string[]) =>
  ['BT', '/ReversedChars BMC', '/F4 10 Tf', '1 0 0 -1 50 20 Tm', ...lines, 'EMC', 'ET', ''].join('\n')

/**
 * Has no `empty` glyph, so no unseen text is written at the ends of a line, and the output holds
 * just ink and blanks.
 */
const fontOf = (letters: Record<number, string>): PrintedFont => ({
  name: 'F4',
  codeBytes: 2,
  textOf: new Map(Object.entries(letters).map(([code, letter]) => [Number(code), letter])),
  widthOf: () => 500,
  ink: new Set(),
  blanks: new Map(),
})

test.each([
  ['a ligature', ['/Span<</ActualText <feff06440627> >> BDC', '<0007> Tj', 'EMC'], ['ا', 'ل']],
  [
    'dots and marks that are drawn apart',
    ['<0001> Tj', '/Span<</ActualText <feff0628064b> >> BDC', '5 -2 Td <0008> Tj', '0 2 Td <0009> Tj', 'EMC'],
    ['ا', 'ًب'],
  ],
  ['a mark named by a form of its own', ['<0002> Tj', '4 0 Td <0001> Tj'], ['َ', 'ا']],
])('blanks bear the letters of %s from the left', (_what, lines, letters) => {
  const font = fontOf({ 1: 'ا', 2: '\ufe77' })
  const content = withWords(printed(...lines), new Map([['F4', font]]))
  expect([...font.blanks.keys()]).toEqual(letters)
  // One switch to the blanks means that the clusters were joined into a single word.
  expect(content.match(/\/F4Blank 10 Tf/g)).toHaveLength(1)
  expect(content).not.toContain('/F4 10 Tf')
})

test.each([
  ['Latin words', printed('<0003> Tj')],
  ['what the browser writes in an unknown way', printed('<0001> Tj', '3 Tr')],
  ['a font that is not known', printed('<0001> Tj').replace('F4', 'F5')],
])('%s stay', (_what, content) => {
  expect(withWords(content, new Map([['F4', fontOf({ 1: 'ا', 3: 'a' })]]))).toBe(content)
})

test('a file of another program stays', async () => {
  // `toBe` asks for the same buffer, not for an equal copy.
  const other = Buffer.from('%PDF-1.7 by another program')
  expect(await withReadableLetters(other)).toBe(other)
})
