// Thousands of random texts, laid out without a browser. PAGES_DOCUMENTS says how many of each kind, from PAGES_SEED on.
import { expect, test } from 'vitest'
import { KeptPages, layPages } from '../pages'
import { Story } from '../pages/story'
import type { Page } from '../pages/values'
import { faultsOf } from './laws'
import { type Kind, randomText, type Text } from './text'

const COUNT = Number(process.env.PAGES_DOCUMENTS ?? 200)
const FIRST = Number(process.env.PAGES_SEED ?? 1)

test.each<[string, Kind]>([
  ['text', { notes: 0, pictures: 0, columns: 1 }],
  ['notes', { notes: 0.15, pictures: 0, columns: 1 }],
  ['placed pictures', { notes: 0, pictures: 5, columns: 1 }],
  ['placed pictures and notes', { notes: 0.15, pictures: 5, columns: 1 }],
  ['columns', { notes: 0, pictures: 0, columns: 2 }],
  ['columns and notes', { notes: 0.15, pictures: 0, columns: 2 }],
  ['columns and placed pictures', { notes: 0, pictures: 5, columns: 2 }],
  ['columns, placed pictures and notes', { notes: 0.15, pictures: 5, columns: 2 }],
  ['several documents and notes', { notes: 0.15, pictures: 0, columns: 1, documents: 0.1 }],
])('pages of random text with %s hold its laws', (_name, kind) => {
  const failed: Record<number, string[]> = {}
  for (let seed = FIRST; seed < FIRST + COUNT; seed++) {
    const { items, options } = randomText(seed, kind)
    const story = new Story(items, options)
    const faults = faultsOf(story, layPages(story))
    if (faults.length) failed[seed] = faults
  }
  expect(failed).toEqual({})
})

test.each<[string, (text: Text, seed: number) => Text]>([
  ['an edit', (text, seed) => text.edited(seed % text.items.length, 40 + (seed % 500))],
  ['a picture has moved', (text, seed) => text.shifted((seed % 7) * 30 - 90)],
])(
  'after %s, only pages from there on are laid out, and all are those of the text by itself',
  (_name, change) => {
    let kept = 0
    for (let seed = FIRST; seed < FIRST + COUNT; seed++) {
      const columns = seed % 3 ? 1 : 2
      const documents = seed % 4 ? undefined : 0.05
      const text = randomText(seed, { notes: 0.1, pictures: seed % 2 ? 4 : 0, columns, documents })
      const pagesBefore = new KeptPages()
      const first = layPages(new Story(text.items, text.options), pagesBefore)
      const { items, options } = change(text, seed)
      const again = layPages(new Story(items, options), pagesBefore)
      const anew = layPages(new Story(items, options))
      const facts = (pages: readonly Page[]) =>
        pages.map(({ start: { place, number }, fill, foot }) => [
          ...[place.at, place.cut?.pos(), number],
          ...[fill, foot.ids],
        ])
      expect(facts(again)).toEqual(facts(anew))
      kept += again.filter(page => first.includes(page)).length / again.length
    }
    expect(kept / COUNT).toBeGreaterThan(0.4)
  },
)
