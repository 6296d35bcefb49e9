// The pages of a form that have something to fill in.

import type { PDFDocumentProxy } from 'pdfjs-dist'

const TO_FILL = ['text', 'checkbox', 'radiobutton', 'combobox']

export async function fieldPages(pdf: PDFDocumentProxy): Promise<number[]> {
  const fields = [...((await pdf.getFieldObjects())?.values() ?? [])].flat() as Record<string, unknown>[]
  const open = fields.filter(({ type, editable }) => TO_FILL.includes(String(type)) && editable !== false)
  return [...new Set(open.map(({ page }) => Number(page)))].sort((a, b) => a - b)
}
