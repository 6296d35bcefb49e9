// What saving needs of the page: the renderer's eyes and the host's printer.

import type { PDFPageProxy } from 'pdfjs-dist'
import { analyzePage, plainText, textBoxes } from '../model/analysis'
import type { ImageEdit } from '../model/edits'
import type { SaveHelp } from '../model/save'
import { lacksFonts, takeFonts } from '../work/embeddedFonts'
import { print } from '../work/print'
import { type LoadedPdf, loadPdf, noPassword } from './document'
import { drawnPart, partOfPage } from './draw'
import { countHiding } from './underneath'

const PRINT_SCALE = 300 / 72

/**
 * Opens the bytes as a document of their own and reads its pages one after another, so the results
 * stand in page order. The document is destroyed even where a read fails, and the failure goes on
 * to the caller.
 */
async function withPages<Result>(
  bytes: Uint8Array,
  read: (page: PDFPageProxy) => Promise<Result>,
): Promise<Result[]> {
  const { pdf, destroy } = await loadPdf(bytes, noPassword)
  try {
    const results = []
    for (let n = 1; n <= pdf.numPages; n++) results.push(await read(await pdf.getPage(n)))
    return results
  } finally {
    destroy()
  }
}

async function findFonts(html: string, { pdf }: LoadedPdf): Promise<void> {
  for (let n = 1; n <= pdf.numPages && lacksFonts(html); n++) {
    const page = await pdf.getPage(n)
    // A corner of one unit, its result unused: a page's fonts are known once it is drawn, and
    // takeFonts needs them next.
    await drawnPart(page, { x: 0, y: 0, w: 1, h: 1 }, 1)
    takeFonts(page, (await analyzePage(pdf, n - 1, async () => [])).signs)
  }
}

/** `shown` is the open document; its pictures are drawn from it. */
export function saveHelp(shown: LoadedPdf): Omit<SaveHelp, 'setInFrames'> {
  return {
    print: async (html, width, height) => {
      await findFonts(html, shown)
      return print(html, width, height)
    },
    readText: bytes => withPages(bytes, textBoxes),
    readWords: bytes => withPages(bytes, plainText),
    countHiding: async (bytes, laid) => {
      // One result comes back for each page, but just the first is used; a document without pages
      // gives 0.
      const [count = 0] = await withPages(bytes, page => countHiding(page, laid))
      return count
    },
    drawPicture: async ({ page, origin, preview }: ImageEdit) => {
      // Edits count pages from 0, pdf.js from 1. Where no part is drawn, the edit's preview takes
      // its place.
      const drawn = await partOfPage(await shown.pdf.getPage(page + 1), origin, PRINT_SCALE)
      return drawn ?? preview
    },
  }
}
