// The worker that workbook files are written in.

import '../../../lib/yjs'
import type { Carried } from '../../../office'
import { type BookSnapshot, savedXlsx, type WrittenFile, writeOds, writeXmlSpreadsheet } from '../../files'

const tell = (done: number) => self.postMessage(done)

const WRITERS = {
  xlsx: (book, carried) => savedXlsx(book, 'xlsx', carried, tell),
  xlsm: (book, carried) => savedXlsx(book, 'xlsm', carried, tell),
  xltx: (book, carried) => savedXlsx(book, 'xltx', carried, tell),
  xltm: (book, carried) => savedXlsx(book, 'xltm', carried, tell),
  ods: writeOds,
  xml: writeXmlSpreadsheet,
} satisfies Record<string, (book: BookSnapshot, carried?: Carried) => WrittenFile | Promise<WrittenFile>>

export interface WriteMessage {
  kind: keyof typeof WRITERS
  /** The snapshot as JSON, which the page makes several times as fast as a clone of so many small records. */
  json: string
  carried?: Carried
}

/** Null for a workbook that could not be written. */
self.onmessage = async ({ data: { kind, json, carried } }: MessageEvent<WriteMessage>) => {
  try {
    const file = await WRITERS[kind](JSON.parse(json), carried)
    self.postMessage(file, { transfer: [file.bytes.buffer] })
  } catch (error) {
    console.error('[save workbook]', error)
    self.postMessage(null)
  }
}
