// Pages hold still: after any change they are those of the same document opened anew, and nothing is lost on paper.
// PAGES_DOCUMENTS says how many random documents are tried, PAGES_SEED which one is the first.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Book, openBook } from './pages/book'
import { FIRST_KINDS, KINDS, type Kind, randomDocument, WORDS } from './pages/random'

const COUNT = Number(process.env.PAGES_DOCUMENTS ?? 6)
const FIRST = Number(process.env.PAGES_SEED ?? 1)
const CHOSEN = (process.env.PAGES_KINDS?.split(',') as Kind[] | undefined) ?? KINDS

/** Documents that once went wrong, for those who set nothing. */
const KNOWN = process.env.PAGES_DOCUMENTS
  ? []
  : [
      135, 188, 220, 4020, 5001, 6053, 7046, 7164, 9107, 9321, 9331, 9359, 10067, 20025, 20113, 30010, 30016,
      30020, 53038, 33092, 34081, 34172, 35051, 35052, 35573, 37269, 38098, 39103, 39090, 41100, 42257, 42319,
      43191, 60025, 60196, 60215, 65022, 60306, 85010, 85025, 68023, 68160, 68524, 74094, 71041, 76007, 90158,
      104085, 105011, 330042, 520024, 600018, 600605, 910001, 910011, 910149, 910289, 910380, 920071, 930072,
      940293, 950116, 950142, 950361, 951004, 951132, 960806, 961161, 2009097, 2011150, 3100497, 4001080,
      4003128, 4004049, 5000155, 5000304, 5000690, 5001378, 5001448, 5001690, 5001888, 5002437, 5002743,
    ]

/** Thousands of documents are tried several at a time. */
const AT_ONCE = COUNT > 12 ? 4 : 1

const books: Book[] = []
beforeAll(async () => {
  for (let i = 0; i < AT_ONCE; i++) books.push(await openBook())
})
afterAll(() => Promise.all(books.map(book => book.close())))

/** The first known documents had no other kinds of content, and later ones not yet all of them. */
function kindsOf(seed: number): readonly Kind[] {
  if (seed < 10_000) return FIRST_KINDS
  const next =
    seed < 60_000
      ? 'fullPages'
      : seed < 68_000
        ? 'facing'
        : seed < 92_000
          ? 'widths'
          : seed < 600_000
            ? 'cellNotes'
            : 'contents'
  return KINDS.slice(0, KINDS.indexOf(next))
}

interface Judgement {
  places: string
  faults: string[]
}

async function faultsOf(book: Book, seed: number): Promise<string[]> {
  const { content, layout, steps } = randomDocument(seed, KNOWN.includes(seed) ? kindsOf(seed) : CHOSEN)
  await book.call('close')
  await book.call('open', { content: { type: 'doc', content }, layout })
  const first = await book.call<Judgement>('judge')
  const found = first.faults.map(fault => `at first: ${fault}`)
  for (const step of steps) {
    // What was read at one zoom is read on at another.
    await book.call('zoom', 0.8)
    await book.call('apply', step)
    await book.call('settled')
    await book.call('zoom', 1)
    const { faults } = await book.call<Judgement>('judge')
    if (faults.length) found.push(...faults.map(fault => `after ${step.do}: ${fault}`))
  }
  const edited = await book.call<Judgement>('judge')
  const now = await book.call<object>('layoutOf')
  const { pages } = await book.open({ content: await book.call('json'), layout: now })
  const anew = await book.call<Judgement>('judge')
  if (edited.places !== anew.places) found.push('the pages differ from those of the document opened anew')
  const sheets = await book.print()
  if (sheets.length !== pages) found.push(`${sheets.length} sheets for ${pages} pages`)
  const wanted = JSON.stringify(await book.call('json')).match(WORDS)!
  const printed = new Map<string, number>()
  for (const word of sheets.join('').match(WORDS) ?? []) printed.set(word, (printed.get(word) ?? 0) + 1)
  const broken = new Set((await book.call<string[]>('brokenWords', 'td p')).join(' ').match(WORDS))
  // The beginning of one of those and the end of another read as a third word.
  const isJoined = (word: string) =>
    Array.from(word).some(
      (_, i) =>
        i > 0 &&
        [...broken].some(other => other.startsWith(word.slice(0, i))) &&
        [...broken].some(other => other.endsWith(word.slice(i))),
    )
  const lost = wanted.filter(word => {
    const times = printed.get(word) ?? 0
    return times !== 1 && !broken.has(word) && !(times > 1 && isJoined(word))
  })
  if (lost.length) found.push(`not once on paper: ${lost.slice(0, 5)} (${lost.length})`)
  return found
}

test(`${COUNT} random documents`, { timeout: (COUNT + KNOWN.length) * 60_000 }, async () => {
  const failed: Record<number, string[]> = {}
  const seeds = [...KNOWN, ...Array.from({ length: COUNT }, (_, i) => FIRST + i)]
  const tryOut = async (book: Book) => {
    for (let seed = seeds.shift(); seed !== undefined; seed = seeds.shift()) {
      const found = await faultsOf(book, seed)
      if (found.length) failed[seed] = found
      if (found.length && process.env.PAGES_DOCUMENTS) console.log(seed, found.slice(0, 6))
    }
  }
  await Promise.all(books.map(tryOut))
  expect(failed).toEqual({})
})
