// Measurements of a document of 300 pages with tables, notes and pictures, in a real browser.
import { openBook } from '../pages/book'

export interface Measurement {
  name: string
  value: number
  unit: string
  wanted: string
}

const LONG = { sample: { blocks: 3750, tables: 100, notes: 40, pictures: 60 }, layout: { pageNumbers: true } }
const KEYS = 60

export async function run(): Promise<Measurement[]> {
  const book = await openBook()
  try {
    const { page } = book.source
    // The program has its own code and type at hand when a document opens.
    await book.call('open', { sample: { blocks: 3 } })
    await page.reload()
    await book.call('open', { sample: { blocks: 3 } })
    await book.call('close')
    const { seen, paged } = await book.call<{ seen: number; paged: number }>('open', LONG)
    const { pages } = await book.call<{ pages: number }>('facts')

    await book.call('toMiddle')
    // Must come before the typing, whose times keysSoFar then reports.
    await book.call('watchKeys')
    const type = async (count: number) => {
      for (let i = 0; i < count; i++) {
        // The text has four letters and a space, so each fifth key ends a word: 60 keys type
        // twelve words.
        await page.keyboard.type('كلمة '[i % 5])
        // Gives each key time to be painted before the next, so that keys do not queue up behind
        // one another.
        await page.waitForTimeout(120)
      }
      return book.call<{ median: number; slow: number }>('keysSoFar')
    }
    // Some typing to begin with; what it returns is not used.
    await type(5)
    const keys = await type(KEYS)

    const enters: number[] = []
    for (let i = 0; i < 5; i++) enters.push(await book.call<number>('timeEnter'))
    // A plain sort would compare the numbers as text and put 100 before 20. With five sorted
    // values, enters[2] below is the median, which one slow Enter cannot shift much.
    enters.sort((a, b) => a - b)

    return [
      { name: `${pages} pages, first ones shown`, value: seen, unit: 'ms', wanted: 'under 1000' },
      { name: `${pages} pages, all measured`, value: paged, unit: 'ms', wanted: 'under 2000' },
      { name: 'key to paint, median', value: keys.median, unit: 'ms', wanted: 'under 50' },
      { name: 'key to paint, 95 %', value: keys.slow, unit: 'ms', wanted: 'under 100' },
      { name: 'Enter on page 1, all pages settled', value: enters[2], unit: 'ms', wanted: 'under 100' },
    ]
  } finally {
    // Runs after a failure too, so that no browser is left behind.
    await book.close()
  }
}
