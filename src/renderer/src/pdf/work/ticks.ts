// Ticked boxes that the renderer would show empty.

import type { PDFDocumentProxy } from 'pdfjs-dist'
import { work } from './work'

/** Only files with a box that seems empty are looked into. */
export async function showTicks(pdf: PDFDocumentProxy, data: Blob): Promise<void> {
  try {
    const fields = [...((await pdf.getFieldObjects())?.values() ?? [])].flat() as Record<string, unknown>[]
    if (!fields.some(({ type, value }) => type === 'checkbox' && value === 'Off')) return
    for (const name of await work('unseenTicks', [data]))
      pdf.annotationStorage.setValue(name, { value: true })
  } catch (error) {
    console.info('[pdf] ticks stay as they are drawn:', error)
  }
}
