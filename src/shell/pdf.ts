// Printing a page to PDF.
import type { Commands, Params } from './devtools'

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
  return Buffer.concat(pieces)
}
