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

/** Some entries of one of a sheet's lists, as JSON. */
export interface CellPiece {
  /** Its place in the workbook. */
  sheet: number
  list: 'keys' | 'records' | 'results'
  bytes: Uint8Array<ArrayBuffer>
}

export interface WriteMessage {
  kind: keyof typeof WRITERS
  /** The snapshot as JSON, without its cells. */
  json: string
  /** These in their order. */
  cells: readonly CellPiece[]
  carried?: Carried
}

function snapshotFrom(json: string, cells: readonly CellPiece[]): BookSnapshot {
  const snapshot: BookSnapshot = JSON.parse(json)
  const decoder = new TextDecoder()
  for (const { sheet, list, bytes } of cells) {
    const entries: unknown[] = snapshot.sheets[sheet][list]
    for (const entry of JSON.parse(decoder.decode(bytes))) entries.push(entry)
  }
  return snapshot
}

/** Null for a workbook that could not be written. */
self.onmessage = async ({ data: { kind, json, cells, carried } }: MessageEvent<WriteMessage>) => {
  try {
    const file = await WRITERS[kind](snapshotFrom(json, cells), carried)
    self.postMessage(file, { transfer: [file.bytes.buffer] })
  } catch (error) {
    console.error('[save workbook]', error)
    self.postMessage(null)
  }
}
