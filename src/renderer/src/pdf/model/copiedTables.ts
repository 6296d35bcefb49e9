// Copied text as HTML, from which other programs make tables.

import { leaning } from './arabic'
import { escapeHtml } from './overlay'

function tableOf(rows: readonly string[]): string {
  const dir = leaning(rows.join(' ').replaceAll('\t', ' ')) > 0 ? 'rtl' : 'ltr'
  const cells = rows.map(row => row.split('\t'))
  const width = Math.max(...cells.map(row => row.length))
  const filled = cells.map(row => [...row, ...Array<string>(width - row.length).fill('')])
  const html = filled.map(row => `<tr>${row.map(cell => `<td>${escapeHtml(cell)}</td>`).join('')}</tr>`)
  return `<table dir="${dir}"><tbody>${html.join('')}</tbody></table>`
}

const NUMBER = String.raw`(?:\p{N}{1,2}|[ivxl]{1,5}|\p{L})(?:[.\-–]\p{N}{1,2})*`
const ITEM = new RegExp(String.raw`^(?:[•▪◦*–-]|[([]?${NUMBER}(?<closing>[.)\]-]*))\t(?<words>[^\t]+)$`, 'iu')
const SENTENCE = 5 // words

/** A clause or an entry of a list, with its number before a tab. A table may have numbered rows, but not of sentences. */
function isItem(line: string): boolean {
  const { closing, words = '' } = ITEM.exec(line)?.groups ?? {}
  return /\p{L}/u.test(words) && (closing !== '' || words.split(' ').length >= SENTENCE)
}

const paragraphOf = (line: string) =>
  `<p dir="auto">${escapeHtml(line).replaceAll('\t', '<span style="white-space:pre">\t</span>')}</p>`

/** Neighbouring lines with tabs are rows of a table. Null where there are none: a single one is no table. */
export function htmlOfTables(text: string): string | null {
  const lines = text.split('\n')
  const isRow = (i: number) => !!lines[i]?.includes('\t') && !isItem(lines[i]!)
  const html: string[] = []
  let hasTable = false
  for (let i = 0; i < lines.length; i++) {
    const first = i
    while (isRow(i + 1) && isRow(first)) i++
    hasTable ||= i > first
    html.push(i > first ? tableOf(lines.slice(first, i + 1)) : paragraphOf(lines[i]!))
  }
  return hasTable ? html.join('') : null
}
