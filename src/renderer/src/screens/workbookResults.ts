// What the formulas of a workbook file give whose program stored no results, for the apps that show its rows: recipients,
// tables, charts, or the file as a text.

import { lang } from '../i18n/words'
import { WarmWorker } from '../lib/warmWorker'
import { bringResults } from '../office/workbookReading'
import type { Results } from '../office/workbookRows'

const LONGEST_MS = 60_000

const worker = new WarmWorker<Uint8Array, Results | null>(
  () => new Worker(new URL('./workbookResultsWorker.ts', import.meta.url), { type: 'module', name: lang }),
)

export const startWorkbookResults = (): void => bringResults(file => worker.ask(file, LONGEST_MS))
