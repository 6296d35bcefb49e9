// From the bytes of a file to a document. Packed files are read in a worker, with a limit on its time.

import { faultOf, READERS, type Read, type ReaderName } from './reading'
import type { ParsedDocument } from './records'
import type { SheetTable } from './workbookTables'

export type { SheetTable } from './workbookTables'

/** What a file was refused for, such as "not_zip", "newer" or "too_large". */
export class FileFault extends Error {
  constructor(readonly reason: string) {
    super(reason)
  }
}

export const importDocx = (data: Uint8Array): Promise<ParsedDocument> => readBy('docx', data)
export const readXlsx = (data: Uint8Array): Promise<ParsedDocument> => readBy('xlsx', data)
/** The visible sheets of a workbook as plain rows of text. */
export const readXlsxTables = (data: Uint8Array): Promise<SheetTable[]> => readBy('sheets', data)

export interface ReadMessage {
  name: ReaderName
  data: Uint8Array
}
export type ReadAnswer = { read: unknown } | { fault: string }

/** What takes longer is no document that anyone could work in. */
const LONGEST_MS = 60_000

export async function readBy<Name extends ReaderName>(name: Name, data: Uint8Array): Promise<Read<Name>> {
  if (typeof Worker !== 'undefined') return inWorker(name, data)
  try {
    return (await READERS[name](data)) as Read<Name>
  } catch (error) {
    throw new FileFault(faultOf(error))
  }
}

function inWorker<Name extends ReaderName>(name: Name, data: Uint8Array): Promise<Read<Name>> {
  const worker = new Worker(new URL('./readingWorker.ts', import.meta.url), { type: 'module' })
  let timer: ReturnType<typeof setTimeout> | undefined
  const answer = new Promise<Read<Name>>((resolve, reject) => {
    worker.onmessage = ({ data: message }: MessageEvent<ReadAnswer>) =>
      'read' in message ? resolve(message.read as Read<Name>) : reject(new FileFault(message.fault))
    worker.onerror = event => reject(new FileFault(event.message || 'the reading worker stopped'))
    worker.onmessageerror = () => reject(new FileFault('too_large'))
    timer = setTimeout(() => reject(new FileFault('too_slow')), LONGEST_MS)
    worker.postMessage({ name, data } satisfies ReadMessage)
  })
  return answer.finally(() => {
    clearTimeout(timer)
    worker.terminate()
  })
}
