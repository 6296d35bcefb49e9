/*
 * Checks that typed dates and times are shown as people expect, by passing a text through
 * entryToCell and the resulting value and format on to formattedText. Names of months depend on
 * the interface's language, which the modules read while loading, so they are loaded afresh for
 * each. Times also go back through cellToEntry, to prove that an edit loses nothing.
 */
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['٢٥/١٢', '25 ديسمبر', '25-Dec'],
  ['5/2026', 'مايو 2026', 'May-26'],
  ['3 Dec', '3-Dec', '3-Dec'],
  ['5:30 م', '5:30 م', '5:30 م'],
  ['5:30 PM', '5:30 PM', '5:30 PM'],
])('%s has names in the language of its letters, or else of the interface', async (typed, ar, en) => {
  const shown: string[] = []
  for (const language of ['ar', 'en']) {
    vi.resetModules()
    vi.stubGlobal('name', language)
    const { entryToCell } = await import('./entry')
    const { formattedText } = await import('./formats')
    const { v, s } = entryToCell(typed)
    shown.push(formattedText(v as number, s?.fmt))
  }
  expect(shown).toEqual([ar, en])
})

test.each([
  ['12:30:05,125', '12:30:05.125'],
  ['05.01.2026 12:30:05.5', '05.01.2026 12:30:05.5'],
  ['26:15:05.5', '26:15:05.5'],
  ['18:05,5', '18:05.5'],
  ['1:05.125', '01:05.125'],
])('the time %s shows its hours and its day beside the parts of a second', async (typed, shown) => {
  const { cellToEntry, entryToCell } = await import('./entry')
  const { formattedText } = await import('./formats')
  const { v, s } = entryToCell(typed)
  expect(formattedText(v as number, s?.fmt)).toBe(shown)
  // The edit box has all of it.
  expect(entryToCell(cellToEntry({ v, s }), { s }).v).toBeCloseTo(v as number, 9)
  // Three places, even where the cell shows one: 05.5 is edited as 05.500.
  expect(cellToEntry({ v, s })).toMatch(/:05\.(?:125|500)$/)
  // With more than three places the entry stays text, as no format could show them.
  expect(entryToCell(`${typed}1234`).v).toBe(`${typed}1234`)
})
