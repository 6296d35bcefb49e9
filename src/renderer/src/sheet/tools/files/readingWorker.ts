// The worker that workbook files are read in.

import '../../../lib/yjs'
import type { Carried } from '../../../office'
import {
  type FileError,
  type FileFault,
  growRows,
  type OpenedBook,
  readCsv,
  readDelimitedText,
  readDodoGrid,
  readOds,
  readXlsx,
  readXmlSpreadsheet,
} from '../../files'
import type { CellPieces } from '../../model/bookData'
import type { BookData, CellRecord } from '../../model/records'
import { holdsDates } from '../../model/text/storedOrder'

const whole = (read: (bytes: Uint8Array) => BookData) => (bytes: Uint8Array) => ({
  book: read(bytes),
  warnings: [],
})

const tell = (done: number) => self.postMessage(done)

const READERS = {
  // What follows, such as keeping the file, takes as long again.
  xlsx: bytes => readXlsx(bytes, { tell: done => tell(done / 2), complete: growRows }),
  xlsxValues: bytes => readXlsx(bytes, { valuesOnly: true, complete: growRows }),
  native: readDodoGrid,
  ods: readOds,
  xml: whole(readXmlSpreadsheet),
  csv: whole(readCsv),
  text: whole(readDelimitedText),
} satisfies Record<string, (bytes: Uint8Array) => OpenedBook | Promise<OpenedBook>>

export interface ReadMessage {
  kind: keyof typeof READERS
  bytes: Uint8Array
}

/** As JSON, which the page reads several times as fast as a clone of so many small records. */
export type ReadAnswer =
  | { json: string; cells: CellPieces; carried?: Carried; hasDates: boolean }
  | { fault: FileFault; rows?: number }

/** Cells to a piece: the page reads one between two frames. */
const PIECE = 2000
/** Fewer are read at once. */
const MANY = 20 * PIECE

/** Takes the cells of large sheets out of their records. */
function piecesOf({ sheets }: BookData): CellPieces {
  const pieces: [number, string][] = []
  sheets.forEach((sheet, place) => {
    const { cells = {} } = sheet
    if (Object.keys(cells).length < MANY) return
    sheet.cells = {}
    let piece: Record<string, CellRecord> = {}
    let count = 0
    const put = () => pieces.push([place, JSON.stringify(piece)])
    for (const k in cells) {
      piece[k] = cells[k]
      if (++count % PIECE) continue
      put()
      piece = {}
    }
    if (count % PIECE) put()
  })
  return pieces
}

self.onmessage = async ({ data: { kind, bytes } }: MessageEvent<ReadMessage>) => {
  try {
    const { carried, ...opened }: OpenedBook = await READERS[kind](bytes)
    // What is kept of an XLSX file has its heights already.
    if (!kind.startsWith('xlsx')) growRows(opened.book)
    const cells = piecesOf(opened.book)
    const json = JSON.stringify(opened)
    const hasDates = [json, ...cells.map(([, piece]) => piece)].some(holdsDates)
    self.postMessage({ json, cells, carried, hasDates } satisfies ReadAnswer)
  } catch (error) {
    console.warn('[open workbook]', error)
    const { reason = 'invalid', rows } = (error ?? {}) as Partial<FileError>
    self.postMessage({ fault: reason, rows } satisfies ReadAnswer)
  }
}
