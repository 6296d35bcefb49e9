// A table copied from a web page, as lines of fields between tabs.

import { type ClipCell, parseHtml, readTable } from '../../../lib/clipboard'

/** Of the first table; null when there is none. */
export function htmlTableToText(html: string): string | null {
  const table = parseHtml(html).querySelector('table')
  if (!table) return null
  return readTable(table)
    .map(row => row.map(fieldOf).join('\t'))
    .join('\n')
}

const fieldOf = ({ text, exact }: ClipCell) => quotedField(exact === undefined ? text : exact || `'${text}`)

const quotedField = (text: string) => (/^"|[\t\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
