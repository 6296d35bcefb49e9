// What nothing in a document leads to any more is taken out, so that no removed word or picture stays in the file.

import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFNull,
  type PDFObject,
  PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib'

/** What leads to nothing goes as well: it would lead to the next object that gets its number. */
export function dropUnusedObjects(context: PDFContext): void {
  const { Root, Info, Encrypt, ID } = context.trailerInfo
  const reached = new Set<PDFRef>()
  const waiting = [Root, Info, Encrypt, ID]
  const isMissing = (value: PDFObject) => value instanceof PDFRef && !context.lookup(value)
  while (waiting.length) {
    let object: PDFObject | undefined = waiting.pop()
    if (object instanceof PDFRef) {
      if (reached.has(object)) continue
      reached.add(object)
      object = context.lookup(object)
    }
    if (object instanceof PDFStream) object = object.dict
    if (object instanceof PDFDict) {
      for (const [name, value] of object.entries()) {
        if (isMissing(value)) object.delete(name)
        else waiting.push(value)
      }
    } else if (object instanceof PDFArray) {
      for (const [i, value] of object.asArray().entries()) {
        if (isMissing(value)) object.set(i, PDFNull)
        else waiting.push(value)
      }
    }
  }
  let last = 0
  for (const [ref] of context.enumerateIndirectObjects()) {
    if (reached.has(ref)) last = Math.max(last, ref.objectNumber)
    else context.delete(ref)
  }
  context.largestObjectNumber = last // or the file would count objects that it has not
}
