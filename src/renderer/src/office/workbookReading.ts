// The rows of a workbook file for a page: read in a worker, with a limit on its time.
import { lang } from '../i18n/words'
import type { Results, SheetTable } from './workbookRows'

const LONGEST_MS = 60_000

/** Null where the file stores all that its formulas give. */
type ReadResults = (file: Uint8Array) => Promise<Results | null>

let readResults: ReadResults = async () => null

/** The engine of formulas stands above this room: whoever opens a page brings it along. */
export function bringResults(read: ReadResults): void {
  readResults = read
}

/** What formulas give whose results the file lacks. Without an engine, or for what is no workbook, they are shown themselves. */
export const missingResults = (file: Uint8Array): Promise<Results | undefined> =>
  readResults(file).then(
    results => results ?? undefined,
    error => void console.warn('[xlsx]', error),
  )

export interface RowsMessage {
  file: Uint8Array
  results?: Results
}

/** The visible sheets as plain rows of text. Fails for what is no workbook. */
export async function readXlsxTables(file: Uint8Array): Promise<SheetTable[]> {
  const results = await missingResults(file)
  if (typeof Worker === 'undefined') return (await import('./workbookRows')).xlsxTables(file, results)
  const worker = new Worker(new URL('./workbookWorker.ts', import.meta.url), {
    type: 'module',
    name: lang,
  })
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise<SheetTable[]>((resolve, reject) => {
      worker.onmessage = event => resolve(event.data)
      worker.onerror = event => {
        event.preventDefault()
        reject(new Error(event.message || 'the workbook worker stopped'))
      }
      timer = setTimeout(() => reject(new Error('too_slow')), LONGEST_MS)
      worker.postMessage({ file, results } satisfies RowsMessage)
    })
  } finally {
    clearTimeout(timer)
    worker.terminate()
  }
}
