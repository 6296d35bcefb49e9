// Fonts that the look of a form's field names and does not bring, as browsers write them that a form was filled in with:
// the renderer takes another one, many readers leave the value out.

import type { PDFContext, PDFDict, PDFDocument } from '@cantoo/pdf-lib'
import { pagesOf } from './document'
import { lookOf } from './fieldGrounds'
import { arrayIn, asDict, decodeStream, dictIn, key, toLatin1 } from './objects'
import { copyOf, emptyDict } from './writing'

const CHOICE = /\/([^\s/<>()[\]{}%]+)\s+[-+.\d]+\s+Tf(?=\s|$)/g
const SIGNS = /^(ZaDb|ZapfDingbats)$/

/** One that every reader has. */
const usualFont = (context: PDFContext, name: string) =>
  context.obj(
    SIGNS.test(name)
      ? { Type: 'Font', Subtype: 'Type1', BaseFont: 'ZapfDingbats' }
      : { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding' },
  )

function bringTo(context: PDFContext, field: PDFDict, shared: PDFDict | undefined): void {
  const stream = lookOf(context, field)?.stream
  if (!stream) return
  const given = dictIn(context, stream.dict, 'Resources') ?? shared
  const fonts = dictIn(context, given, 'Font')
  const names = [...toLatin1(decodeStream(stream)).matchAll(CHOICE)].map(([, name]) => name)
  const missing = new Set(names.filter(name => !fonts?.has(key(name))))
  if (!missing.size) return
  const resources = given ? copyOf(given) : emptyDict(context)
  const list = fonts ? copyOf(fonts) : emptyDict(context)
  for (const name of missing)
    list.set(key(name), dictIn(context, shared, 'Font')?.get(key(name)) ?? usualFont(context, name))
  resources.set(key('Font'), list)
  stream.dict.set(key('Resources'), resources)
}

/** Every reader shows the values afterwards. A look that can't be read stays as it is. */
export function bringFonts(doc: PDFDocument): void {
  const { context, catalog } = doc
  const shared = dictIn(context, dictIn(context, catalog, 'AcroForm'), 'DR')
  const isField = (dict: PDFDict | undefined) => dict?.get(key('Subtype')) === key('Widget')
  const fields = pagesOf(doc)
    .flatMap(({ dict }) => arrayIn(context, dict, 'Annots')?.asArray() ?? [])
    .flatMap(entry => asDict(context, entry) ?? [])
  for (const field of fields.filter(isField)) {
    try {
      bringTo(context, field, shared)
    } catch (error) {
      console.warn('[pdf] a field keeps its fonts:', error)
    }
  }
}
