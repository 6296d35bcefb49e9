import { expect, test } from 'vitest'
import { type BandSettings, bandChanges, wordsFor } from './bandChanges'
import { withChangedWords } from './bandWords'

const settingsOf = ([left, center, right]: readonly string[]): BandSettings => ({
  texts: { left, center, right },
  hasLine: false,
  number: null,
})

/** Whole lines with other words in them; null where the file's header gives way to another. */
function reworded(
  lines: readonly string[],
  was: readonly string[],
  now: readonly string[],
  numbers: readonly BandSettings['number'][] = [null, null],
): string[] | null {
  const [before, after] = [was, now].map((texts, i) => ({ ...settingsOf(texts), number: numbers[i] }))
  const changes = bandChanges(before, after, () => lines)
  const words = changes && wordsFor(lines, changes)
  // Each line is a single piece here, so `flat()` gives back one string per line, in the same
  // order.
  const pieces = lines.map(line => [line])
  return words && withChangedWords(pieces, words).flat()
}

const LINES = ['Town of Oliveton', 'Office of the Mayor, Yousef Khatib', 'Page \ufffa of \ufffb']
/**
 * The first two lines as one text: words are compared without regard to the white space between
 * them, so a line's end counts like a space.
 */
const WAS = 'Town of Oliveton Office of the Mayor, Yousef Khatib'

// Changes go word by word, and what is left over goes with the last word replaced. For "words
// across lines", "Oliveton" becomes "Wadi" in the first line, while "Office" gets nothing and
// leaves the second together with the space behind it.
test.each<[string, string, string[]]>([
  [
    'a name',
    WAS.replace('Yousef Khatib', 'Salma Nabulsi'),
    ['Town of Oliveton', 'Office of the Mayor, Salma Nabulsi'],
  ],
  [
    'words in two lines',
    'City of Oliveton Office of the Mayoress, Yousef Khatib',
    ['City of Oliveton', 'Office of the Mayoress, Yousef Khatib'],
  ],
  [
    'a word that stands there twice',
    WAS.replace('Office of', 'Office for'),
    ['Town of Oliveton', 'Office for the Mayor, Yousef Khatib'],
  ],
  ['added words', `${WAS} (acting)`, ['Town of Oliveton', 'Office of the Mayor, Yousef Khatib (acting)']],
  ['a word taken out', WAS.replace(' Yousef', ''), ['Town of Oliveton', 'Office of the Mayor, Khatib']],
  ['another text', 'Budget 2027', ['Budget 2027', '']],
  [
    'words across lines',
    WAS.replace('Oliveton Office', 'Wadi'),
    ['Town of Wadi', 'of the Mayor, Yousef Khatib'],
  ],
  ['nothing', '', ['', '']],
])('%s written into a header of the file', (_name, now, wanted) => {
  // The line with the page number must come back as it was in every case, as its words are in none
  // of the settings' texts.
  expect(reworded(LINES, ['', WAS, ''], ['', now, ''])).toEqual([...wanted, LINES[2]])
})

test.each<[string, [string, string]]>([
  ['one is another altogether', ['Harwell', 'Reisen']],
  ['both are translated', ['Firma', 'Reisen']],
  ['one is taken out', ['Harwell', '']],
  ['they change places', ['Travel Policy', 'Harwell']],
])('of two texts in a line of the file %s', (_name, [left, right]) => {
  // Only spaces go with a word taken out, not tabs: both tabs must stay even where the right text
  // ends up empty, or the left one would lose its place.
  const line = 'Harwell\t\tTravel Policy'
  expect(reworded([line], ['Harwell', '', 'Travel Policy'], [left, '', right])).toEqual([
    `${left}\t\t${right}`,
  ])
})

/**
 * A line break parts the lines of one text, a tab the texts that share a line. "Waterworks\n"
 * still counts as two lines, so only the phone number goes; "Draft" has no former words to replace
 * and so doesn't show up in the lines.
 */
const OF_TWO_LINES = ['Town of Oliveton\nMarket Square, Oliveton', '', 'Waterworks\nPhone 555 014']
test.each<[string, string[], string[] | null]>([
  [
    'all are translated',
    ['Commune de Zitouna\nPlace du Souk', '', 'Service des eaux\nTél. 555 014'],
    ['Commune de Zitouna\tService des eaux', 'Place du Souk\tTél. 555 014'],
  ],
  [
    'a word that another has as well is changed in one',
    [OF_TWO_LINES[0].replace('Oliveton', 'Wadi'), '', OF_TWO_LINES[2]],
    ['Town of Wadi\tWaterworks', 'Market Square, Oliveton\tPhone 555 014'],
  ],
  [
    'one is taken out',
    [OF_TWO_LINES[0], '', 'Waterworks\n'],
    ['Town of Oliveton\tWaterworks', 'Market Square, Oliveton\t'],
  ],
  ['all are taken out', ['', '', ''], null],
  [
    'all stay where another is written in the middle',
    [OF_TWO_LINES[0], 'Draft', OF_TWO_LINES[2]],
    ['Town of Oliveton\tWaterworks', 'Market Square, Oliveton\tPhone 555 014'],
  ],
])('of the texts of two lines %s', (_name, texts, wanted) => {
  const lines = ['Town of Oliveton\tWaterworks', 'Market Square, Oliveton\tPhone 555 014']
  expect(reworded(lines, OF_TWO_LINES, texts)).toEqual(wanted)
})

const ENGLISH = { place: 'right', words: 'en' } as const
const ALONE = { place: 'right', words: null } as const
test.each<[string, string, BandSettings['number'], BandSettings['number'], string]>([
  ['taken out', 'Harwell\tPage \ufffa of \ufffb', ENGLISH, null, 'Harwell\t'],
  ['taken out with its dash', 'Harwell — \ufffa', ALONE, null, 'Harwell'],
  ['without their count', 'Harwell\tPage \ufffa of \ufffb', ENGLISH, ALONE, 'Harwell\t\ufffa'],
  ['with their count', 'Harwell\tPage \ufffa', ALONE, ENGLISH, 'Harwell\tPage \ufffa of \ufffb'],
  ['translated', 'Page \ufffa of \ufffb', ENGLISH, { ...ENGLISH, words: 'ar' }, 'صفحة \ufffa من \ufffb'],
  [
    'in a language of its own',
    'Seite \ufffa von \ufffb',
    ENGLISH,
    { ...ENGLISH, words: 'ar' },
    'Seite \ufffa von \ufffb',
  ],
])('numbers of pages %s', (_name, line, was, now, wanted) => {
  // The same texts before and after, so that only the numbers differ.
  const texts = ['Harwell', '', '']
  // White space at the end is left out of the comparison, so a tab that stays behind a removed
  // number makes no difference.
  expect(reworded([line], texts, texts, [was, now])?.[0].trimEnd()).toBe(wanted.trimEnd())
})

test('new words look like the first letter that they take the place of', () => {
  // The name is spread over three pieces. "Salma" goes before the "Y" and so into the second
  // piece; the other two are emptied but stay in the list, which keeps the number of pieces.
  const pieces = ['the Mayor, ', 'You', 'sef Kha', 'tib', ' ']
  const changes = [{ place: 'left', was: 'Mayor, Yousef Khatib', now: 'Mayor, Salma' }] as const
  expect(withChangedWords([pieces], changes)).toEqual([['the Mayor, ', 'Salma', '', '', ' ']])
})
