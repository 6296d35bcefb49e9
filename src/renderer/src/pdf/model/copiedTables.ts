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

/** What begins a clause or an entry of a list: 2.1, (b), 3- or a dot. A number alone may as well be a row's. */
const SIGN = String.raw`\p{N}{1,2}(?:\.\p{N}{1,2})+|[([]?(?:\p{N}{1,2}|[ivxl]{1,5}|\p{L})[.)\]–-]+|[•▪◦*–-]`
const ITEM = new RegExp(String.raw`^(?:${SIGN})\t[^\t]*\p{L}[^\t]*$`, 'iu')

const paragraphOf = (line: string) =>
  `<p dir="auto">${escapeHtml(line).replaceAll('\t', '<span style="white-space:pre">\t</span>')}</p>`

/** Neighbouring lines with tabs are rows of a table, unless each is an item. Null without any: a single one is no table. */
export function htmlOfTables(text: string): string | null {
  const lines = text.split('\n')
  const isRow = (i: number) => !!lines[i]?.includes('\t')
  const html: string[] = []
  let hasTable = false
  for (let i = 0; i < lines.length; i++) {
    const first = i
    while (isRow(i + 1) && isRow(first)) i++
    const together = lines.slice(first, i + 1)
    const isTable = i > first && !together.every(line => ITEM.test(line))
    hasTable ||= isTable
    html.push(...(isTable ? [tableOf(together)] : together.map(paragraphOf)))
  }
  return hasTable ? html.join('') : null
}
