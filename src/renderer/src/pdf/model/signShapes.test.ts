/*
 * Builds lines of clusters in which the code of the point can be chosen, then asks whether the
 * point of a number is drawn as in Arabic text. The lines share one font object, because codes are
 * compared within a font.
 */
import { expect, test } from 'vitest'
import { clustersOf } from './clusters'
import { arabicSignsIn } from './signShapes'

const FONT = {}

/** Each letter has its own code, but for points: those of Arabic text have 7. */
const lineOf = (text: string, point: number) =>
  clustersOf(
    [...text].map((letter, i) => ({
      text: letter,
      code: letter === '.' ? point : letter.charCodeAt(0),
      x: 5 * i,
      w: 5,
      baseline: 100,
      size: 10,
      font: FONT,
      object: 1,
    })),
    [],
  )

const arabic = lineOf('.دع', 7)
const latin = lineOf('No.', 46)

test.each([
  ['as in the Arabic text beside it', [arabic], 7, true],
  ['otherwise than there', [arabic], 46, false],
  ['otherwise than in Latin text', [latin], 7, true],
  ['as in both', [latin, lineOf('.دع', 46)], 46, false],
  ['where nothing tells, in an Arabic page of a browser', [], 46, true],
])('a number whose point is drawn %s', (_name, others, point, isArabic) => {
  const number = lineOf('12.5', point)
  // The number is among the lines too, but without letters it is no evidence for either script.
  expect(arabicSignsIn([...others, number], 'Skia/PDF m140')(number, true)).toBe(isArabic)
})

// The fallback needs both a browser as producer and right-to-left text around; a line with letters
// gives false before either counts.
test('where nothing tells, other programs write numbers as Latin text', () => {
  const number = lineOf('12.5', 46)
  expect(arabicSignsIn([number], 'LibreOffice 24.8')(number, true)).toBe(false)
  expect(arabicSignsIn([number], 'Skia/PDF m140')(number, false)).toBe(false)
  expect(arabicSignsIn([arabic], undefined)(arabic, true)).toBe(false)
})
