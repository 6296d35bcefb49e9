// An opened file's own headers and footers: which page shows which, and with what number.
import { afterEach, expect, test } from 'vitest'
import { type CarriedPages, type CarriedSection, settingsNow } from './carried'
import { Letterhead, showLetterhead } from './letterhead'
import { effectiveLayout } from './paper'
import { DEFAULT_LAYOUT, type DocLayout } from './settings'

const element = (name: string, attributes: Record<string, string>) => ({
  name: `w:${name}`,
  local: name,
  attributes,
  children: [],
})
const section = (more: Partial<CarriedSection>): CarriedSection => ({
  header: { default: 'plain' },
  footer: {},
  hasFirst: false,
  setup: [element('pgMar', { 'w:header': '720' })],
  ...more,
})

/** Two pages of front matter with a letterhead on the first, then a chapter from page 1. */
const PAGES: CarriedPages = {
  sections: {
    front: section({
      header: { default: 'plain', first: 'logo' },
      hasFirst: true,
      setup: [element('pgMar', { 'w:header': '720' }), element('pgNumType', { 'w:fmt': 'lowerRoman' })],
    }),
    chapter: section({ setup: [element('pgNumType', { 'w:start': '1' })] }),
  },
  last: 'chapter',
  hasEven: false,
  styles: '',
  shown: {},
  was: settingsNow(DEFAULT_LAYOUT),
}

const pagesFrom = (pageAt: (pos: number) => number) => ({
  pageAt,
  numbered: (page: number) => ({ number: page, count: 4 }),
})

afterEach(() => void showLetterhead(null))

/** The header, the number and the number of pages on the first four pages. */
const shownBy = (letterhead: Letterhead, pages: number) =>
  [1, 2, 3, 4].map(page => [
    letterhead.partFor(DEFAULT_LAYOUT, 'header', page),
    letterhead.numberOn(DEFAULT_LAYOUT, page),
    letterhead.sectionPages(page, pages),
  ])

test('each page has the header and the number of its section', () => {
  const letterhead = new Letterhead(PAGES)
  letterhead.place(
    [{ setup: 'front', end: 50 }],
    pagesFrom(pos => (pos >= 50 ? 3 : 1)),
  )
  expect(shownBy(letterhead, 5)).toEqual([
    ['logo', 'i', 2],
    ['plain', 'ii', 2],
    ['plain', '1', 3],
    ['plain', '2', 3],
  ])
  // The words of "Page 1 of 5" stand in the footer itself.
  const later = { ...DEFAULT_LAYOUT, pageNumberStart: 5, pageNumberFormat: 'pageOfPages' } as const
  expect(letterhead.numberOn(later, 2)).toBe('6')
})

test('a section that is divided goes on with its header and its numbers', () => {
  const chapter = section({
    header: { default: 'plain', first: 'logo' },
    hasFirst: true,
    setup: [element('pgNumType', { 'w:start': '1' })],
  })
  const letterhead = new Letterhead({ ...PAGES, sections: { chapter } })
  const breaks = [30, 60].map(end => ({ setup: null, end }))
  letterhead.place(
    breaks,
    pagesFrom(pos => pos / 10),
  )
  const shown = [1, 3, 6].map(page => [
    letterhead.partFor(DEFAULT_LAYOUT, 'header', page),
    letterhead.numberOn(DEFAULT_LAYOUT, page),
  ])
  expect(shown).toEqual([
    ['logo', '1'],
    ['plain', '3'],
    ['plain', '6'],
  ])
})

test('text begins under a header that is higher than its margin, until the user sets another', () => {
  const letterhead = showLetterhead(PAGES)!
  letterhead.place(
    [{ setup: 'front', end: 50 }],
    pagesFrom(() => 3),
  )
  letterhead.heights.set('plain', 100).set('logo', 180)
  const { marginTop } = effectiveLayout(DEFAULT_LAYOUT)
  expect(marginTop).toBe(148)
  expect(letterhead.firstTop(DEFAULT_LAYOUT, marginTop)).toBe(80)
  const own = { ...DEFAULT_LAYOUT, header: 'Ours' }
  expect(effectiveLayout(own).marginTop).toBe(96)
  expect(letterhead.firstTop({ ...own, removedBands: ['header'] }, 96)).toBe(0)
})

test('text begins at the margin of a first page that has no header any more', () => {
  const letterhead = showLetterhead({ ...PAGES, sections: { one: section({}) }, last: 'one' })!
  const now = { ...DEFAULT_LAYOUT, firstPageDifferent: true }
  letterhead.measureFor(now)
  letterhead.heights.set('plain', 100)
  const { marginTop } = effectiveLayout(now)
  expect([marginTop, letterhead.partFor(now, 'header', 1)]).toEqual([148, null])
  expect(letterhead.firstTop(now, marginTop)).toBe(96 - 148)
  expect(letterhead.firstTop(DEFAULT_LAYOUT, marginTop)).toBe(0)
})

test('another header is one for the other pages, until the user decides otherwise for the first', () => {
  const letterhead = showLetterhead(PAGES)!
  letterhead.place(
    [{ setup: 'front', end: 50 }],
    pagesFrom(() => 3),
  )
  letterhead.heights.set('logo', 180)
  const own = { ...DEFAULT_LAYOUT, header: 'Ours' }
  const holding = (layout: DocLayout) => [1, 2, 3].filter(page => letterhead.holds(layout, 'header', page))
  expect(holding(DEFAULT_LAYOUT)).toEqual([1, 2, 3])
  expect(holding(own)).toEqual([1])
  expect(letterhead.firstTop(own, 96)).toBe(132)
  expect(holding({ ...own, firstPageDifferent: true })).toEqual([])
})

test('a first page has a header of its own only where the file shows words there', () => {
  const shown = { logo: [{ type: 'paragraph', content: [{ type: 'text', text: 'Harwell Ltd' }] }] }
  const ownOf = (pages: CarriedPages) => {
    const letterhead = new Letterhead(pages)
    letterhead.place(
      [{ setup: 'front', end: 50 }],
      pagesFrom(() => 3),
    )
    return [false, true].map(firstPageDifferent =>
      letterhead.hasOwnFirst({ ...DEFAULT_LAYOUT, firstPageDifferent }),
    )
  }
  const was = settingsNow({ ...DEFAULT_LAYOUT, firstPageDifferent: true })
  expect(ownOf({ ...PAGES, shown, was })).toEqual([false, true])
  expect(ownOf({ ...PAGES, shown: { logo: [{ type: 'paragraph' }] }, was })).toEqual([false, false])
})

test('joined letters have the letterhead on their first pages, and numbers of their own, as each would alone', () => {
  const letter = { ...PAGES.sections.front, setup: PAGES.sections.front.setup.slice(0, 1) }
  const letterhead = showLetterhead({ ...PAGES, sections: { one: letter, two: letter }, last: 'two' })!
  letterhead.heights.set('plain', 20).set('logo', 180)
  const numbered = (page: number) => ({ number: page > 2 ? page - 2 : page, count: 2 })
  letterhead.place([{ setup: 'one', end: 50, endsDocument: true }], { pageAt: () => 3, numbered })
  expect(shownBy(letterhead, 2)).toEqual([
    ['logo', '1', 2],
    ['plain', '2', 2],
    ['logo', '1', 2],
    ['plain', '2', 2],
  ])
  const { marginTop } = effectiveLayout(DEFAULT_LAYOUT)
  expect([marginTop, letterhead.firstTop(DEFAULT_LAYOUT, marginTop)]).toEqual([96, 132])
})

test('text begins under the letterhead of every letter', () => {
  const letter = PAGES.sections.front
  const letterhead = showLetterhead({ ...PAGES, sections: { one: letter, two: letter }, last: 'two' })!
  letterhead.heights.set('plain', 20).set('logo', 180)
  letterhead.place(
    [{ setup: 'one', end: 50 }],
    pagesFrom(() => 2),
  )
  const { marginTop } = effectiveLayout(DEFAULT_LAYOUT)
  expect(marginTop).toBe(228)
  expect(letterhead.firstTop(DEFAULT_LAYOUT, marginTop)).toBe(0)
})
