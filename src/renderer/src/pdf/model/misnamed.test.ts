/*
 * Builds clusters from the names and codes of glyphs, and checks when misnamedIn suspects their
 * line. Without a known producer, a name must first be found under two codes, one of them only
 * beside Arabic letters; with the converter's name, the line is judged at once.
 */
import { expect, test } from 'vitest'
import { clustersOf } from './clusters'
import { misnamedIn } from './misnamed'

/** From left to right: the glyphs of one font, each by its name and its code. */
function read(glyphs: readonly (readonly [text: string, code: number])[], producer?: string): boolean {
  // One object for all glyphs, since fonts are told apart by identity.
  const font = {}
  const clusters = clustersOf(
    glyphs.map(([text, code], i) => ({
      text,
      code,
      x: 5 * i,
      w: 5,
      baseline: 100,
      size: 10,
      font,
      object: 1,
    })),
    [],
  )
  return misnamedIn(clusters, producer)(clusters)
}

// In the first row code 63 stands beside an Arabic letter and code 6 does not, which gives the
// font away. In the third, code 63 is first met in a date, and a later word no longer makes it
// suspect.
test.each([
  [
    'a font with one name for two glyphs',
    [
      ['/', 63],
      ['د', 70],
      [' ', 1],
      ['/', 6],
    ],
    true,
  ],
  [
    'a slash after a word',
    [
      ['/', 6],
      ['د', 70],
      [' ', 1],
      ['/', 6],
    ],
    false,
  ],
  [
    'a slash of its own for Arabic text, in a date and after a word',
    [
      ['2', 20],
      ['/', 63],
      ['2', 20],
      [' ', 1],
      ['/', 63],
      ['د', 70],
      [' ', 1],
      ['/', 6],
    ],
    false,
  ],
  [
    'a stroke between Arabic letters that has the code of a slash',
    [
      ['2', 20],
      ['/', 15],
      ['2', 20],
      [' ', 1],
      ['د', 70],
      ['/', 47],
      ['م', 71],
      ['(', 60],
    ],
    false,
  ],
  [
    'two glyphs for one figure, apart from words',
    [
      ['1', 20],
      ['1', 90],
      [' ', 1],
      ['د', 70],
    ],
    false,
  ],
] as const)('%s', (_name, glyphs, expected) => {
  expect(read(glyphs)).toBe(expected)
})

test('a converter is known for it', () => {
  expect(
    read(
      [
        ['F', 84],
        ['ا', 55],
      ],
      'GPL Ghostscript 10.00.0',
    ),
  ).toBe(true)
})

test('half of the name of a ligature is told from a letter by its width', () => {
  const converter = 'GPL Ghostscript 10.00.0'
  expect(
    read(
      [...'août'].map((letter, i) => [letter, i]),
      converter,
    ),
  ).toBe(true) // no u beside it
  // The u of "du" is 5 points wide at size 10, just as û is, so û passes for a letter with its
  // accent.
  expect(
    read(
      [...'août du'].map((letter, i) => [letter, i]),
      converter,
    ),
  ).toBe(false)
})

// Each sign has a single code here, so no name is shared by two glyphs, and the neighbours are not
// even looked at.
test('signs and Latin letters beside Arabic ones are typed, where nothing tells of a converter', () => {
  const isMisnamed = (drawn: string) =>
    read([...drawn].map(letter => [letter, letter.charCodeAt(0)] as const))
  expect(['دمحأ \\د', 'ىثنأ\\ركذ', 'ضرعلاxلوطلا'].map(isMisnamed)).toEqual([false, false, false])
})
