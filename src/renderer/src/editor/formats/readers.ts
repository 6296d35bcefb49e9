// From the bytes of a file to a document. Packed files are read in a worker, with a limit on its time.

import { replacePictures } from './pictures'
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

/** The bytes go ahead in pieces, so that the window never stands still for long. */
export type ReadMessage = { piece: Uint8Array; size: number } | { name: ReaderName }
/** So do the pictures on their way back; the document then names each by its number. */
export type ReadAnswer =
  { picture: number; letters: string } | { read: Awaited<ReturnType<Reader>> } | { fault: string }
type Reader = (typeof READERS)[ReaderName]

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
  const pictures: string[] = []
  const answer = new Promise<Read<Name>>((resolve, reject) => {
    worker.onmessage = ({ data: message }: MessageEvent<ReadAnswer>) => {
      if ('picture' in message) {
        pictures[message.picture] = (pictures[message.picture] ?? '') + message.letters
      } else if ('read' in message) resolve(withPictures(message.read, pictures) as Read<Name>)
      else reject(new FileFault(message.fault))
    }
    worker.onerror = event => reject(new FileFault(event.message || 'the reading worker stopped'))
    worker.onmessageerror = () => reject(new FileFault('too_large'))
    timer = setTimeout(() => reject(new FileFault('too_slow')), LONGEST_MS)
    void send(worker, name, data)
  })
  return answer.finally(() => {
    clearTimeout(timer)
    worker.terminate()
  })
}

const PIECE = 4 * 2 ** 20 // bytes

async function send(worker: Worker, name: ReaderName, data: Uint8Array): Promise<void> {
  const post = (message: ReadMessage, transfer: Transferable[] = []) => worker.postMessage(message, transfer)
  for (let at = 0; at < data.length; at += PIECE) {
    if (at) await new Promise(resolve => setTimeout(resolve))
    const piece = data.slice(at, at + PIECE)
    post({ piece, size: data.length }, [piece.buffer])
  }
  post({ name })
}

function withPictures(read: Awaited<ReturnType<Reader>>, pictures: readonly string[]) {
  if (!('content' in read) || !pictures.length) return read
  return { ...read, content: replacePictures(read.content, place => pictures[Number(place)] ?? null) }
}
