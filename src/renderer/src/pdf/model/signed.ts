// Signatures by certificate: any change of the file's bytes breaks them.

import type { PDFDict, PDFDocument, PDFObject } from '@cantoo/pdf-lib'
import { arrayIn, asDict, dictIn, key } from './objects'

/**
 * Goes from the form's Fields down through Kids and stops at the first field whose V has a
 * ByteRange. Without a form the list is empty and the answer false.
 */
export function isSigned({ context, catalog }: PDFDocument): boolean {
  const seen = new Set<PDFDict>()
  const holdsOne = (entry: PDFObject): boolean => {
    const field = asDict(context, entry)
    // Kids that lead back to a field already seen would otherwise recurse without end.
    if (!field || seen.has(field)) return false
    seen.add(field)
    const isOne = dictIn(context, field, 'V')?.has(key('ByteRange'))
    return isOne || (arrayIn(context, field, 'Kids')?.asArray() ?? []).some(holdsOne)
  }
  return (arrayIn(context, dictIn(context, catalog, 'AcroForm'), 'Fields')?.asArray() ?? []).some(holdsOne)
}
