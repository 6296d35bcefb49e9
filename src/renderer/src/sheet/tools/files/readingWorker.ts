// The worker that workbook files are read in.

import '../../../lib/yjs'
import type { Carried } from '../../../office'
import {
  type FileError,
  type FileFault,
  type OpenedBook,
  readCsv,
  readDelimitedText,
  readDodoGrid,
  readOds,
  readXlsx,
  readXmlSpreadsheet,
} from '../../files'
import type { BookData } from '../../model/records'

const whole = (read: (bytes: Uint8Array) => BookData) => (bytes: Uint8Array) => ({
  book: read(bytes),
  warnings: [],
})

const READERS = {
  xlsx: bytes => readXlsx(bytes),
  xlsxValues: bytes => readXlsx(bytes, { valuesOnly: true }),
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
export type ReadAnswer = { json: string; carried?: Carried } | { fault: FileFault; rows?: number }

self.onmessage = async ({ data: { kind, bytes } }: MessageEvent<ReadMessage>) => {
  try {
    const { carried, ...opened }: OpenedBook = await READERS[kind](bytes)
    self.postMessage({ json: JSON.stringify(opened), carried } satisfies ReadAnswer)
  } catch (error) {
    console.warn('[open workbook]', error)
    const { reason = 'invalid', rows } = (error ?? {}) as Partial<FileError>
    self.postMessage({ fault: reason, rows } satisfies ReadAnswer)
  }
}
