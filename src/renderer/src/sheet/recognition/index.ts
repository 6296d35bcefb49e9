// Recognition: a picture of a table read as rows of text, with an engine that is started once for the page.

import { createWorker, type LoggerMessage, OEM, PSM, type Worker } from 'tesseract.js'
import { layOut, type Word } from './layout'
import { isNumber, withNumbersOf } from './numbers'
import { preparedPicture } from './preparation'

/** The fraction runs from 0 to 1 over starting and reading together. */
export type Progress = (fraction: number, status: string) => void

const LANGUAGES = 'ara+eng'
/** Of the progress: starting, then each of the two readings. */
const STARTING_SHARE = 0.2
const READING_SHARE = 0.4

let engine: Promise<Worker> | null = null
/** What the engine is set to. */
let languages = LANGUAGES
let logger: ((message: LoggerMessage) => void) | undefined
let queue: Promise<unknown> = Promise.resolve()

function startEngine(): Promise<Worker> {
  const folder = new URL('/tesseract', location.href).href
  return new Promise<Worker>((resolve, reject) => {
    createWorker(LANGUAGES, OEM.LSTM_ONLY, {
      workerPath: `${folder}/worker.min.js`,
      corePath: `${folder}/tesseract-core-simd-lstm.wasm.js`,
      langPath: folder,
      workerBlobURL: false,
      cacheMethod: 'none',
      logger: message => logger?.(message),
      // When a language fails to load, only this hears of it: `createWorker` never answers.
      errorHandler: reject,
    }).then(resolve, reject)
  })
}

async function linesOf(worker: Worker, picture: Blob, wanted: string): Promise<Word[][]> {
  if (languages !== wanted) await worker.reinitialize(wanted)
  languages = wanted
  await worker.setParameters({ tessedit_pageseg_mode: PSM.SINGLE_BLOCK })
  const { data } = await worker.recognize(picture, {}, { text: false, blocks: true })
  const paragraphs = (data.blocks ?? []).flatMap(block => block.paragraphs)
  return paragraphs.flatMap(({ lines }) => lines.map(line => line.words))
}

async function read(image: string, onProgress: Progress): Promise<string[][]> {
  let [done, most] = [STARTING_SHARE, 0]
  logger = ({ status, progress }) => {
    most = Math.max(
      most,
      status === 'recognizing text' ? done + progress * READING_SHARE : progress * STARTING_SHARE,
    )
    onProgress(most, status)
  }
  const picture = await preparedPicture(image)
  engine ??= startEngine().catch(error => {
    engine = null
    // The other language goes on loading, and its progress would take the place of the failure.
    logger = undefined
    throw error ?? new Error('worker')
  })
  const worker = await engine
  const lines = await linesOf(worker, picture, LANGUAGES)
  if (!lines.flat().some(isNumber)) return layOut(lines)
  done += READING_SHARE
  return layOut(withNumbersOf((await linesOf(worker, picture, 'eng')).flat(), lines))
}

/** `image` is a data URL. No rows when it holds no text. Pictures are read in turn. */
export function pictureToRows(image: string, onProgress: Progress): Promise<string[][]> {
  const rows = queue.then(() => read(image, onProgress))
  queue = rows.catch(() => null) // its caller hears of the failure
  return rows
}
