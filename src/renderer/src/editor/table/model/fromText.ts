// Text as the cells of a table: a line for each row, parted where the text itself has signs for it.
import { highest } from '../../../../../common/longLists'

/** Also between words, but not in an amount: 1,100. */
const COMMA = /،|,(?!(?<=(?<![\p{Nd},])\p{Nd}{1,3}(?:,\p{Nd}{3})*,)\p{Nd}{3}(?:,\p{Nd}{3})*(?!,?\p{Nd}))/u

/** Rows of one length; null for a text without words. */
export function tableFromText(text: string): string[][] | null {
  const lines = text.split('\n').filter(line => line.trim())
  if (!lines.length) return null
  const separator = text.includes('\t') ? '\t' : COMMA.test(text) ? COMMA : null
  const rows = lines.map(line =>
    (separator ? line.trimEnd().split(separator) : [line]).map(cell => cell.trim()),
  )
  // Tabs that all lines begin with only set them in; those before some, as before a total, leave cells empty.
  if (separator === '\t') while (rows.every(([first]) => !first)) for (const row of rows) row.shift()
  const width = highest(rows.map(row => row.length))
  return rows.map(row => [...row, ...new Array<string>(width - row.length).fill('')])
}
