import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { arabicLineBase, latinLineBase } from './lineHeights'

const FOLDER = 'resources/fonts'
const settings = readFileSync(`${FOLDER}/fonts.conf`, 'utf8')

/** Ascent, descent and gap between lines, times the size, as every program takes them from the file. */
function lineOf(file: string): number {
  const font = readFileSync(`${FOLDER}/${file}`)
  const tables = Array.from({ length: font.readUInt16BE(4) }, (_, i) => 12 + 16 * i)
  const table = (name: string) =>
    font.readUInt32BE(tables.find(at => font.toString('latin1', at, at + 4) === name)! + 8)
  const [ascent, descent, gap] = [4, 6, 8].map(at => font.readInt16BE(table('hhea') + at))
  return (ascent - descent + gap) / font.readUInt16BE(table('head') + 18)
}

/** The names that fonts.conf gives a family besides its own. */
const namesOf = (family: string) =>
  [...settings.matchAll(/<match target="scan">(.*?)<\/match>/gs)]
    .filter(([, rule]) => rule.includes(`<test name="family"><string>${family}</string>`))
    .flatMap(([, rule]) => [...rule.split('<edit')[1].matchAll(/<string>(.*?)<\/string>/g)])
    .map(([, name]) => name)

test.each(
  [
    'Amiri',
    'Aref Ruqaa',
    'DejaVu Sans',
    'Markazi Text',
    'Noto Naskh Arabic',
    'Scheherazade New',
    'Vazirmatn',
  ].map(family => ({
    family,
  })),
)('Arabic lines in $family are as high as its file says, by whatever name it is asked for', ({ family }) => {
  const file = readdirSync(FOLDER).find(name => name === `${family.replaceAll(' ', '')}-Regular.ttf`)!
  const line = lineOf(file)
  expect(latinLineBase(family)).toBeCloseTo(line, 2)
  for (const name of [family, ...namesOf(family)])
    expect([name, arabicLineBase(name)]).toEqual([name, expect.closeTo(line, 2)])
})

test.each(['Calibri', 'Aptos Narrow', 'Georgia', "'Open Sans', sans-serif"])(
  '%s has no Arabic letters: lines are as high as those that stand in',
  font => {
    expect(arabicLineBase(font)).toBe(arabicLineBase('Vazirmatn'))
  },
)

test.each([
  ['Cairo', 1.87, 1.87],
  ["Tajawal, 'Open Sans'", 1.2, 1.2],
  ['Open Sans', 1.36, 1.56], // its Arabic letters are those of another face
])('lines in the downloaded font %s are as high as in other programs', (font, latin, arabic) => {
  expect([latinLineBase(font), arabicLineBase(font)]).toEqual([latin, arabic])
  expect(arabicLineBase(font, true)).toBe(1.45)
})
