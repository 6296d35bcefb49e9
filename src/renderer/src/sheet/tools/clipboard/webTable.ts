// A table copied from a web page, as lines of fields between tabs.

import { type ClipCell, onlyTable, parseHtml, readTable } from '../../../lib/clipboard'

/** Null where other content stands beside the table, or there is none. */
export function htmlTableToText(html: string): string | null {
  const table = onlyTable(parseHtml(html).body)
  if (!table) return null
  return readTable(table)
    .map(row => row.map(fieldOf).join('\t'))
    .join('\n')
}

const fieldOf = ({ text, exact }: ClipCell) => quotedField(exact === undefined ? text : exact || `'${text}`)

const quotedField = (text: string) => (/^"|[\t\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
