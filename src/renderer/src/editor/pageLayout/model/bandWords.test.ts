import { expect, test } from 'vitest'
import { changedBandWords, withChangedWords } from './bandWords'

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
  ['another header', 'Budget 2027', null],
  ['words across lines', WAS.replace('Oliveton Office', 'Wadi'), null],
  ['nothing', '', null],
])('%s written into a header of the file', (_name, now, wanted) => {
  const changes = changedBandWords(settings(WAS), settings(now), () => LINES)
  expect(changes && LINES.slice(0, 2).map(line => withChangedWords([line], changes).join(''))).toEqual(wanted)
})

test.each<[string, [string, string], boolean]>([
  ['one is another altogether', ['Harwell', 'Reisen'], true],
  ['both are translated', ['Firma', 'Reisen'], true],
  ['one is taken out', ['Harwell', ''], false],
  ['they change places', ['Travel Policy', 'Harwell'], false],
])('of two texts in a line of the file %s', (_name, [left, right], isReworded) => {
  const line = 'Harwell\t\tTravel Policy'
  const settings = (...texts: string[]) => JSON.stringify([...texts, ''])
  const changes = changedBandWords(settings('Harwell', 'Travel Policy'), settings(left, right), () => [line])
  expect(changes && withChangedWords([line], changes).join('')).toBe(
    isReworded ? `${left}\t\t${right}` : null,
  )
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
  ['another is written in the middle', [OF_TWO_LINES[0], 'Draft', OF_TWO_LINES[2]], null],
])('of the texts of two lines %s', (_name, texts, wanted) => {
  const lines = ['Town of Oliveton\tWaterworks', 'Market Square, Oliveton\tPhone 555 014']
  const changes = changedBandWords(JSON.stringify(OF_TWO_LINES), JSON.stringify(texts), () => lines)
  expect(changes && lines.map(line => withChangedWords([line], changes).join(''))).toEqual(wanted)
})

test('a header with another line under it is another one', () => {
  expect(changedBandWords(settings(WAS), settings(WAS, true), () => LINES)).toBeNull()
})

test('new words look like the first letter that they take the place of', () => {
  const pieces = ['the Mayor, ', 'You', 'sef Kha', 'tib', ' ']
  const changes = [{ from: 'Yousef Khatib', to: 'Salma' }]
  expect(withChangedWords(pieces, changes)).toEqual(['the Mayor, ', 'Salma', '', '', ' '])
})
