// Copied text as the clipboard takes it: also as HTML, from which other programs make tables.

import { drawnOrder, RTL_LETTER } from './arabic'
import { TAB_TO_LEFT } from './cells'
import { escapeHtml } from './overlay'

/** Among Arabic, "4.0 – 5.6" and "< 200" would be laid out the other way round. */
const isTurnedRound = (text: string) =>
  !RTL_LETTER.test(text) && drawnOrder([...text], true).some((at, place) => at !== place)

const cellOf = (text: string) => `<td>${escapeHtml(text)}</td>`
const cellAmongArabic = (text: string) =>
  isTurnedRound(text) ? `<td><p dir="ltr">${escapeHtml(text)}</p></td>` : cellOf(text)

function tableOf(rows: readonly string[]): string {
  const dir = rows.some(row => row.includes(TAB_TO_LEFT)) ? 'rtl' : 'ltr'
  const cells = rows.map(row => plain(row).split('\t'))
  const width = Math.max(...cells.map(row => row.length))
  const filled = cells.map(row => [...row, ...Array<string>(width - row.length).fill('')])
  const html = filled.map(row => `<tr>${row.map(dir === 'rtl' ? cellAmongArabic : cellOf).join('')}</tr>`)
  return `<table dir="${dir}"><tbody>${html.join('')}</tbody></table>`
}

/** What begins a clause or an entry of a list: 2.1, (b), 3- or a dot. A number alone may as well be a row's. */
const SIGN = String.raw`\p{N}{1,2}(?:\.\p{N}{1,2})+|[([]?(?:\p{N}{1,2}|[ivxl]{1,5}|\p{L})[.)\]–-]+|[•▪◦*–-]`
const ITEM = new RegExp(String.raw`^(?:${SIGN})\t[^\t]*\p{L}[^\t]*$`, 'iu')

const plain = (text: string) => text.replaceAll(TAB_TO_LEFT, '\t')

const paragraphOf = (line: string) =>
  `<p dir="auto">${escapeHtml(line).replaceAll('\t', '<span style="white-space:pre">\t</span>')}</p>`

/** `text` is that of selected lines, with its marks. The HTML is null where there is no table. */
export const clipOfText = (text: string) => ({ text: plain(text), html: htmlOfTables(text) })

/** Neighbouring lines with tabs are rows of a table, unless each is an item: a single one is no table. */
function htmlOfTables(text: string): string | null {
  const lines = text.split('\n')
  const isRow = (i: number) => !!lines[i]?.includes('\t')
  const html: string[] = []
  let hasTable = false
  for (let i = 0; i < lines.length; i++) {
    const first = i
    while (isRow(i + 1) && isRow(first)) i++
    const together = lines.slice(first, i + 1)
    const isTable = i > first && !together.every(line => ITEM.test(plain(line)))
    hasTable ||= isTable
    html.push(...(isTable ? [tableOf(together)] : together.map(plain).map(paragraphOf)))
  }
  return hasTable ? html.join('') : null
}
