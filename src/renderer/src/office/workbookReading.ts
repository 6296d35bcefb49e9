// The rows of a workbook file for a page: read in a worker, with a limit on its time.
import { lang } from '../i18n/words'
import type { SheetTable } from './workbookRows'

const LONGEST_MS = 60_000

/** The visible sheets as plain rows of text. Fails for what is no workbook. */
export async function readXlsxTables(data: Uint8Array): Promise<SheetTable[]> {
  if (typeof Worker === 'undefined') return (await import('./workbookRows')).xlsxTables(data)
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
      worker.postMessage(data)
    })
  } finally {
    clearTimeout(timer)
    worker.terminate()
  }
}
