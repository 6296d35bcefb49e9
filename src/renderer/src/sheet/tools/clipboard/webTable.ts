// A table copied from a web page, as lines of fields between tabs.

/** Of the first table; null when there is none. A cell over several rows or columns leaves the others empty. */
export function htmlTableToText(html: string): string | null {
  const table = new DOMParser().parseFromString(html, 'text/html').querySelector('table')
  if (!table) return null
  /** For each column, the first row that no cell from above reaches. */
  const freeFrom: number[] = []
  const lines = [...table.querySelectorAll('tr')].map((row, r) => {
    const fields: string[] = []
    for (const cell of row.cells) {
      while (freeFrom[fields.length] > r) fields.push('')
      for (let i = 0; i < cell.colSpan; i++) {
        freeFrom[fields.length] = r + cell.rowSpan
        fields.push(i ? '' : fieldOf(cell))
      }
    }
    return fields.join('\t')
  })
  return lines.join('\n')
}

function fieldOf(cell: HTMLElement): string {
  const exact = cell.dataset.gridmont
  if (exact !== undefined) return quotedField(exact || `'${cell.textContent}`)
  for (const lineBreak of cell.querySelectorAll('br')) lineBreak.replaceWith(' ')
  return quotedField(cell.textContent.replace(/\s+/g, ' ').trim())
}

const quotedField = (text: string) => (/^"|[\t\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
