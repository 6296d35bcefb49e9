// From the bytes of a file to a document. Packed files are read in a worker, with a limit on its time.
import { lang } from '../../i18n/words'
import { dataUrl } from '../../office'
import { missingResults } from '../../office/workbookReading'
import type { Results } from '../../office/workbookRows'
import { mapImages, numberOfSent } from './pictures'
import { faultOf, READERS, type Read, type ReaderName } from './reading'
import type { ParsedDocument } from './records'

/** What a file was refused for, such as "not_zip", "newer" or "too_large". */
class FileFault extends Error {
  constructor(readonly reason: string) {
    super(reason)
  }
}

export const importDocx = (data: Uint8Array): Promise<ParsedDocument> => readBy('docx', data)
export const readXlsx = async (data: Uint8Array): Promise<ParsedDocument> =>
  readBy('xlsx', data, await missingResults(data))

export interface ReadMessage {
  name: ReaderName
  data: Uint8Array<ArrayBuffer>
  /** Of the formulas in a workbook. */
  results?: Results
}

/** A picture as its bytes, or as its place in the file. */
export type SentPicture = { type: string } & ({ bytes: Uint8Array } | { start: number; end: number })

/** A document names its pictures by their number (`sentAddress`), when there are any. */
export type ReadAnswer =
  | { read: Awaited<ReturnType<Reader>>; file: ArrayBuffer; pictures: readonly SentPicture[] }
  | { fault: string }
type Reader = (typeof READERS)[ReaderName]

/** What takes longer is no document that anyone could work in. */
const LONGEST_MS = 60_000

export async function readBy<Name extends ReaderName>(
  name: Name,
  data: Uint8Array,
  results?: Results,
): Promise<Read<Name>> {
  if (typeof Worker !== 'undefined') return inWorker(name, data, results)
  try {
    return (await READERS[name](data, results)) as Read<Name>
  } catch (error) {
    throw new FileFault(faultOf(error))
  }
}

/** The last worker waits a while for another file: it reads the second one twice as fast. */
let waiting: { worker: Worker; timer: ReturnType<typeof setTimeout> } | null = null
const WAITING_MS = 30_000

function takeWorker(): Worker {
  if (!waiting)
    return new Worker(new URL('./readingWorker.ts', import.meta.url), { type: 'module', name: lang })
  const { worker, timer } = waiting
  clearTimeout(timer)
  waiting = null
  return worker
}

/** Two files at once have two workers; one of them is enough for later. */
function keepWorker(worker: Worker): void {
  if (waiting) takeWorker().terminate()
  waiting = { worker, timer: setTimeout(() => takeWorker().terminate(), WAITING_MS) }
}

/** Starts a worker while a file is still being chosen. */
export const prepareReading = (): void => keepWorker(takeWorker())

async function inWorker<Name extends ReaderName>(
  name: Name,
  data: Uint8Array,
  results?: Results,
): Promise<Read<Name>> {
  const worker = takeWorker()
  let isSound = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const own = await copyOf(data) // the caller keeps its bytes
  try {
    const answer = await new Promise<ReadAnswer>((resolve, reject) => {
      worker.onmessage = event => resolve(event.data)
      worker.onerror = event => reject(new FileFault(event.message || 'the reading worker stopped'))
      worker.onmessageerror = () => reject(new FileFault('too_large'))
      timer = setTimeout(() => reject(new FileFault('too_slow')), LONGEST_MS)
      worker.postMessage({ name, data: own, results } satisfies ReadMessage, [own.buffer])
    })
    if ('fault' in answer) throw new FileFault(answer.fault)
    isSound = true
    const { read, file, pictures } = answer
    if (!pictures.length) return read as Read<Name>
    const addresses = await addressesOf(pictures, file)
    return {
      ...read,
      content: mapImages(read.content, place => addresses[numberOfSent(place) ?? -1] ?? place),
    } as Read<Name>
  } finally {
    clearTimeout(timer)
    if (isSound) keepWorker(worker)
    else worker.terminate()
  }
}

/** Between pieces of work that take longer together than a window may stand still. */
const pause = () => new Promise(resolve => setTimeout(resolve))
const PIECE = 4 * 2 ** 20 // bytes

async function copyOf(data: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  const copy = new Uint8Array(data.length)
  for (let at = 0; at < data.length; at += PIECE) {
    copy.set(data.subarray(at, at + PIECE), at)
    if (at) await pause()
  }
  return copy
}

async function addressesOf(pictures: readonly SentPicture[], file: ArrayBuffer): Promise<string[]> {
  const addresses: string[] = []
  for (const picture of pictures) {
    const bytes =
      'bytes' in picture ? picture.bytes : new Uint8Array(file, picture.start, picture.end - picture.start)
    addresses.push(dataUrl(picture.type, bytes))
    if (bytes.length > 2 ** 18) await pause()
  }
  return addresses
}
