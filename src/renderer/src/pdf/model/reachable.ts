// What nothing in a document leads to any more is taken out, so that no removed word or picture stays in the file.

import { PDFArray, type PDFContext, PDFDict, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib'

export function dropUnusedObjects(context: PDFContext): void {
  const { Root, Info, Encrypt, ID } = context.trailerInfo
  const reached = new Set<PDFRef>()
  const waiting = [Root, Info, Encrypt, ID]
  while (waiting.length) {
    let object: PDFObject | undefined = waiting.pop()
    if (object instanceof PDFRef) {
      if (reached.has(object)) continue
      reached.add(object)
      object = context.lookup(object)
    }
    if (object instanceof PDFStream) object = object.dict
    if (object instanceof PDFDict) for (const value of object.values()) waiting.push(value)
    else if (object instanceof PDFArray) for (const value of object.asArray()) waiting.push(value)
  }
  let last = 0
  for (const [ref] of context.enumerateIndirectObjects()) {
    if (reached.has(ref)) last = Math.max(last, ref.objectNumber)
    else context.delete(ref)
  }
  context.largestObjectNumber = last // or the file would count objects that it has not
}
