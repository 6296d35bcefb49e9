// The worker in which the formulas of a workbook file are worked out.

import { loadSheets } from '../office/workbookRows'

/** Most files store their results, and need no engine. */
async function missingResults(file: Uint8Array) {
  const isLacking = loadSheets(file).sheets.some(({ grid }) => grid.lacksResults)
  return isLacking ? (await import('./formulaResults')).formulaResults(file) : null
}

// A file that cannot be read is refused by whoever shows its rows.
self.onmessage = async ({ data }: MessageEvent<Uint8Array>) =>
  self.postMessage(await missingResults(data).catch(error => void console.warn('[xlsx]', error)))
