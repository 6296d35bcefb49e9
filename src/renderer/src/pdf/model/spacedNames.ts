// Fonts whose names stand in the file with their blanks, such as /Arial Unicode MS. The library takes their objects for
// damaged and sees nothing that they lead to: written anew, the file would lack their letters.

import { type PDFContext, PDFInvalidObject, PDFObjectParser } from '@cantoo/pdf-lib'
import { fromLatin1, toLatin1 } from './objects'

const FONT_NAME = /(?<=\/(?:BaseFont|FontName)\s*\/)[^/<>[\]()\r\n]*[^\s/<>[\]()]/g

export function repairSpacedNames(context: PDFContext): void {
  for (const [ref, object] of context.enumerateIndirectObjects()) {
    if (!(object instanceof PDFInvalidObject)) continue
    const written = toLatin1((object as unknown as { data: Uint8Array }).data)
    const named = written.replace(FONT_NAME, name => name.replace(/ /g, '#20'))
    if (named === written) continue
    try {
      context.assign(ref, PDFObjectParser.forBytes(fromLatin1(named), context).parseObject())
    } catch (error) {
      console.info('[pdf] a damaged font:', error)
    }
  }
}
