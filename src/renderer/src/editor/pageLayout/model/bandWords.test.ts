import { expect, test } from 'vitest'
import { type BandWords, changedBandWords, withChangedWords } from './bandWords'

/** Whole lines with other words in them. */
const reworded = (lines: readonly string[], changes: readonly BandWords[] | null) =>
  changes &&
  withChangedWords(
    lines.map(line => [line]),
    changes,
  ).flat()

const LINES = ['Town of Oliveton', 'Office of the Mayor, Yousef Khatib', 'Page\t of \t']
const settings = (text: string, line = false) => JSON.stringify([text, '', '', line])
const WAS = 'Town of Oliveton Office of the Mayor, Yousef Khatib'

test.each<[string, string, string[] | null]>([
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
  const changes = changedBandWords(settings(WAS), settings(now), () => LINES)
  expect(reworded(LINES, changes)?.slice(0, 2) ?? null).toEqual(wanted)
})

test.each<[string, [string, string]]>([
  ['one is another altogether', ['Harwell', 'Reisen']],
  ['both are translated', ['Firma', 'Reisen']],
  ['one is taken out', ['Harwell', '']],
  ['they change places', ['Travel Policy', 'Harwell']],
])('of two texts in a line of the file %s', (_name, [left, right]) => {
  const line = 'Harwell\t\tTravel Policy'
  const settings = (...texts: string[]) => JSON.stringify(['', ...texts])
  const changes = changedBandWords(settings('Harwell', 'Travel Policy'), settings(left, right), () => [line])
  expect(reworded([line], changes)).toEqual([`${left}\t\t${right}`])
})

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
  const changes = changedBandWords(JSON.stringify(OF_TWO_LINES), JSON.stringify(texts), () => lines)
  expect(reworded(lines, changes)).toEqual(wanted)
})

test('a header with another line under it is another one', () => {
  expect(changedBandWords(settings(WAS), settings(WAS, true), () => LINES)).toBeNull()
})

test('new words look like the first letter that they take the place of', () => {
  const pieces = ['the Mayor, ', 'You', 'sef Kha', 'tib', ' ']
  const changes = [{ place: 'left', was: 'Mayor, Yousef Khatib', now: 'Mayor, Salma' }] as const
  expect(withChangedWords([pieces], changes)).toEqual([['the Mayor, ', 'Salma', '', '', ' ']])
})
