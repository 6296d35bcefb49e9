// Values that the fields of a form already have, corrected on the page: the field and its look say the same afterwards.

import { type PDFContext, type PDFDict, type PDFDocument, PDFHexString, type PDFRef } from '@cantoo/pdf-lib'
import { inherited, type Leaf } from './document'
import type { TextEdit } from './edits'
import { CODING, lookOf, OWN_TEXT, openStates, placeOf } from './fieldGrounds'
import { boundsUnder, grown, holds, IDENTITY, invert, type Matrix, multiply, type PdfRect } from './geometry'
import { arrayIn, asDict, decodeStream, dictIn, key, nameOf, numbersIn, textOf, toLatin1 } from './objects'
import { type ContentReport, compressed, rewrite } from './rewriter'
import { copyOf, matrixText, pdfNameText, Resources } from './writing'

/** A printed text as a form, and how it comes to its place in the page's user space. */
export interface PrintedText {
  ref: PDFRef
  place: Matrix
}

const PADDING = 0.5

/** `printed` is missing where the value goes. Answers the fields that show it; fails where there is none. */
export function correctField(
  { context, catalog }: PDFDocument,
  { dict: page }: Leaf,
  edit: TextEdit & { pdfRect: PdfRect },
  printed?: PrintedText,
): PDFDict[] {
  const form = dictIn(context, catalog, 'AcroForm')
  const [x0, y0, x1, y1] = edit.pdfRect
  const rectOf = (field: PDFDict | undefined) =>
    boundsUnder(IDENTITY, (numbersIn(context, field, 'Rect') ?? [0, 0, 0, 0]) as unknown as PdfRect)
  const field = (arrayIn(context, page, 'Annots')?.asArray() ?? [])
    .map(entry => asDict(context, entry))
    .find(
      widget =>
        nameOf(context, widget?.get(key('Subtype'))) === 'Widget' &&
        holds(rectOf(widget), (x0 + x1) / 2, (y0 + y1) / 2),
    )
  if (!field) throw new Error('the field of a value is gone')
  const stream = lookOf(context, field)?.stream ?? emptyLook(context, rectOf(field))

  const own = (numbersIn(context, stream.dict, 'Matrix') ?? IDENTITY) as unknown as Matrix
  const toPage = multiply(own, placeOf(context, stream, rectOf(field)))
  const source = toLatin1(decodeStream(stream))
  const given = dictIn(context, stream.dict, 'Resources') ?? dictIn(context, form, 'DR')
  const report: ContentReport = { textRemoved: [0], invisible: [0], imagesHandled: [] }
  const request = { eraseText: [{ rect: grown(edit.pdfRect, PADDING) }], images: [] }
  const rest = rewrite(
    {
      context,
      request,
      report,
      fonts: new Map(),
      clearances: [],
      erased: [],
      lifted: [],
      drawnAt: new Map(),
      open: [],
    },
    { source, resources: given, startCtm: toPage, depth: 0, tree: undefined },
  )
  const resources = new Resources(context, rest?.resources ?? given)
  const parts = [rest?.text ?? groundOf(source)]
  const back = invert(toPage)
  if (printed && back) {
    const name = resources.add('XObject', 'QV', 'V', printed.ref)
    const place = matrixText(multiply(printed.place, back))
    parts.push(`${OWN_TEXT} q ${place} cm ${pdfNameText(name)} Do Q EMC`)
  }
  const shape = copyOf(stream.dict, CODING)
  const used = resources.own ?? rest?.resources ?? given
  if (used) shape.set(key('Resources'), used)
  const look = compressed(context, parts.join('\n'), shape)

  const owner = ownerOf(context, field)
  const value = textOf(context, owner.get(key('V'))) ?? ''
  const { field: old = '', text } = edit
  const next = old && value.includes(old) ? value.replace(old, () => text) : text
  owner.set(key('V'), PDFHexString.fromText(next))
  const initial = textOf(context, owner.get(key('DV')))
  const isChosen = nameOf(context, inherited(context, owner, 'FT')) === 'Ch' // from a list that names the old one anyway
  if (value && initial === value && !isChosen) owner.set(key('DV'), PDFHexString.fromText(next))
  for (const name of ['RV', 'I']) owner.delete(key(name)) // the same value in other forms
  form?.delete(key('XFA')) // so is this one, which some readers prefer
  const kids = (arrayIn(context, owner, 'Kids')?.asArray() ?? []).flatMap(kid => asDict(context, kid) ?? [])
  const fields = [field, ...kids]
  for (const widget of fields) widget.set(key('AP'), context.obj({ N: look }))
  return fields
}

/** Of a field whose value is drawn by whoever reads the file. */
const emptyLook = (context: PDFContext, [x0, y0, x1, y1]: PdfRect) =>
  context.stream('', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, x1 - x0, y1 - y0] })

/** What is drawn before a field's own text. */
function groundOf(look: string): string {
  const ground = look.split(OWN_TEXT)[0]!
  return ground + '\nQ'.repeat(Math.max(0, openStates(ground)))
}

/** The dictionary that holds the value, which several places of a form may share. */
function ownerOf(context: PDFContext, field: PDFDict): PDFDict {
  const above = new Set<PDFDict>()
  for (let at: PDFDict | undefined = field; at && !above.has(at); at = dictIn(context, at, 'Parent'))
    above.add(at)
  const having = (name: string) => [...above].find(dict => dict.has(key(name)))
  return having('V') ?? having('T') ?? field
}
