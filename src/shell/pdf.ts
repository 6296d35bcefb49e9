// Printing a page to PDF.
import type { Commands, Params } from './devtools'
import { withReadableLetters } from './pdfLetters'

// One long answer would hold the host's thread.
const PIECE_BYTES = 1024 * 1024

export async function readPdf(page: Commands, options: Params): Promise<Buffer> {
  const { stream } = await page.send('Page.printToPDF', { ...options, transferMode: 'ReturnAsStream' })
  const pieces: Buffer[] = []
  for (;;) {
    const { data, base64Encoded, eof } = await page.send('IO.read', { handle: stream, size: PIECE_BYTES })
    pieces.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'))
    if (eof) break
  }
  await page.send('IO.close', { handle: stream })
  const pdf = Buffer.concat(pieces)
  try {
    return await withReadableLetters(pdf)
  } catch (error) {
    console.error('[pdf] Arabic words stay as the browser printed them:', error)
    return pdf
  }
}

/** The browser prints only whole steps of paper exactly; a page of another size is cut out of the next larger one. */
const PAPER_STEP = 6

export const paperFor = (points: number) => Math.ceil(points / PAPER_STEP) * PAPER_STEP

/**
 * Cuts each page of a PDF to its upper left corner, in points. The text keeps its length, since the file counts bytes;
 * the tab order, which such a page does not need, gives the room.
 */
export function cropPages(pdf: Buffer, width: number, height: number): Buffer {
  const text = pdf.toString('latin1')
  const pages = [...text.matchAll(/\/MediaBox \[0 0 \S+ (\S+)\]([^>]*?)\/Tabs \/S/g)]
  if (!pages.length) throw new Error('the printed page has no size')
  const short = (points: number) => String(Number(points.toFixed(3)))
  for (const { 0: old, 1: paper, 2: between, index } of pages) {
    const box = `/MediaBox [0 ${short(Number(paper) - height)} ${short(width)} ${paper}]${between}`
    if (box.length > old.length) throw new Error('the page size does not fit')
    pdf.write(box.padEnd(old.length), index, 'latin1')
  }
  return pdf
}
