// Writing files inside a page: with its canvas, its fetch and its worker.

import { controlsAsText } from '../../src/renderer/src/editor/developer/model/controls'
import { EVERYTHING, node, p } from '../../src/renderer/src/editor/formats/testing/everything'
import { HTML_KEEPS, writeHtml } from '../../src/renderer/src/editor/formats/webPage'
import { fieldsAsText, RICH_KEEPS } from '../../src/renderer/src/editor/formats/withoutFields'
import * as writers from '../../src/renderer/src/editor/formats/writers'
import { acceptedDoc } from '../../src/renderer/src/editor/review/resolve'
import type { DocumentJson } from '../../src/renderer/src/editor/schema'
import { toBase64 } from '../../src/renderer/src/office'

const DRAWING = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="80" height="40"><rect width="80" height="40" fill="green"/></svg>')}`

/** In a box of another shape it is seen whole. */
const CHART = DRAWING.replace('svg%20', 'svg%20viewBox%3D%220%200%2080%2040%22%20')

const WRITERS = {
  dodo: writers.writeDodo,
  docx: writers.exportDocx,
  odt: writers.writeOdt,
  rtf: writers.writeRtf,
  html: async (input: typeof EVERYTHING) => writeHtml(input),
}

const KEEPS: Record<string, readonly string[]> = { odt: RICH_KEEPS, rtf: RICH_KEEPS, html: HTML_KEEPS }

/** The document with everything in it, a drawing, and as many more paragraphs: above some 2,000 a worker writes. */
export async function write(kind: keyof typeof WRITERS, more: number): Promise<string> {
  const paragraphs = Array.from({ length: more }, (_, i) => p(`فقرة ${i} `.repeat(20)))
  const doc = {
    type: 'doc',
    content: [
      p(node('image', { src: DRAWING, alt: 'رسم' })),
      p(node('image', { src: CHART, alt: 'مخطط', width: 200, height: 40 })),
      ...EVERYTHING.doc.content,
      ...paragraphs,
    ],
  } as DocumentJson
  const isPlain = kind !== 'docx' && kind !== 'dodo'
  const input = isPlain ? controlsAsText(fieldsAsText(acceptedDoc(doc), KEEPS[kind])) : doc
  return toBase64(await WRITERS[kind]({ ...EVERYTHING, doc: input }))
}
