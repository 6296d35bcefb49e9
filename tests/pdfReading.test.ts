// The PDF editor reads lines as they were typed, whichever program printed them, or does not offer them.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { type PdfBench, startBench } from './pdf/bench'
import { PRINTERS, printedAnew, readKnownLines } from './pdf/knownLines'

let bench: PdfBench
beforeAll(async () => {
  bench = await startBench()
})
afterAll(() => bench?.close())

/**
 * A document viewer that prints a file anew drops an Arabic letter here and there that stands alone, as in "د. أحمد". And
 * LibreOffice names letters as they were first used: a hamza that a face draws apart is lost then.
 */
const LOST = /(?<!\p{L})\p{L}(?!\p{L})|،/u
const HAMZAS_APART = 'Scheherazade New'

test.each(['this program', 'LibreOffice'] as const)(
  'lines printed by %s, and those that another program has printed anew',
  async printer => {
    const path = await PRINTERS[printer](bench)
    expect(await readKnownLines(bench, path)).toEqual({ refused: [], misread: [] })
    const anew = await readKnownLines(bench, await printedAnew(path))
    const isWhole = ({ face, text }: { face: string; text: string }) =>
      !LOST.test(text) && !(printer === 'LibreOffice' && face === HAMZAS_APART)
    expect({ refused: anew.refused.filter(isWhole), misread: anew.misread.filter(isWhole) }).toEqual({
      refused: [],
      misread: [],
    })
  },
)
