// The worker that workbook files are written in.

import type { Carried } from '../../../office'
import { type BookSnapshot, type WrittenFile, writeOds, writeXlsx, writeXmlSpreadsheet } from '../../files'

const WRITERS = {
  xlsx: (book, carried) => writeXlsx(book, 'xlsx', carried),
  xlsm: (book, carried) => writeXlsx(book, 'xlsm', carried),
  xltx: (book, carried) => writeXlsx(book, 'xltx', carried),
  xltm: (book, carried) => writeXlsx(book, 'xltm', carried),
  ods: writeOds,
  xml: writeXmlSpreadsheet,
} satisfies Record<string, (book: BookSnapshot, carried?: Carried) => WrittenFile>

export interface WriteMessage {
  kind: keyof typeof WRITERS
  /** The snapshot as JSON, which the page makes several times as fast as a clone of so many small records. */
  json: string
  carried?: Carried
}

/** What a writer throws reaches the page as the worker's error. */
self.onmessage = ({ data: { kind, json, carried } }: MessageEvent<WriteMessage>) => {
  const file = WRITERS[kind](JSON.parse(json), carried)
  self.postMessage(file, { transfer: [file.bytes.buffer] })
}
