// The worker that workbook files are written in.

import { type BookSnapshot, type WrittenFile, writeOds, writeXlsx, writeXmlSpreadsheet } from '../../files'

const WRITERS = {
  xlsx: book => writeXlsx(book),
  xlsm: book => writeXlsx(book, 'xlsm'),
  xltx: book => writeXlsx(book, 'xltx'),
  xltm: book => writeXlsx(book, 'xltm'),
  ods: writeOds,
  xml: writeXmlSpreadsheet,
} satisfies Record<string, (book: BookSnapshot) => WrittenFile>

export interface WriteMessage {
  kind: keyof typeof WRITERS
  /** The snapshot as JSON, which the page makes several times as fast as a clone of so many small records. */
  json: string
}

/** What a writer throws reaches the page as the worker's error. */
self.onmessage = ({ data: { kind, json } }: MessageEvent<WriteMessage>) => {
  const file = WRITERS[kind](JSON.parse(json))
  self.postMessage(file, { transfer: [file.bytes.buffer] })
}
