// The look that a field has in the file: what it is painted on, and its value over that.

import type { PDFContext, PDFDict, PDFRef, PDFStream } from '@cantoo/pdf-lib'
import { inherited } from './document'
import { textOfButton } from './fieldButtons'
import { CODING, lookOf, OWN_TEXT, openStates, PAINTS, placeOf } from './fieldGrounds'
import { rectOf } from './fieldValues'
import { IDENTITY, invert, type Matrix, multiply, type PdfRect } from './geometry'
import { decodeStream, dictIn, key, nameOf, numberIn, numbersIn, toLatin1 } from './objects'
import { type ContentReport, compressed, rewrite } from './rewriter'
import { copyOf, emptyDict, fmt, matrixText, pdfNameText, Resources } from './writing'

/** A printed text as a form, and how it comes to its place in the page's user space. */
export interface PrintedText {
  ref: PDFRef
  place: Matrix
}

/**
 * What a field is painted on. `stream` matters for its dictionary, which gives the box and matrix
 * that `text` is drawn in.
 */
interface Ground {
  text: string
  stream: PDFStream
  resources: PDFDict | undefined
}

const EVERYWHERE: PdfRect = [-1e6, -1e6, 1e6, 1e6]

/** `isAsked` for a form that has its readers draw it: what they paint may not be in its look. */
export function drawValue(
  context: PDFContext,
  field: PDFDict,
  printed: PrintedText | undefined,
  { shared, isAsked }: { shared: PDFDict | undefined; isAsked: boolean },
): void {
  const rect = rectOf(context, field)
  const known = lookOf(context, field)
  const own = known && groundOf(context, known.stream, shared)
  // Where readers draw the form, a look that paints nothing gives way to the field's own colours.
  // `search` starts from the beginning each time, while `test` would go on from the last match, as
  // PAINTS is global.
  const isPainted = own && (!isAsked || own.text.search(PAINTS) >= 0)
  const { text, stream, resources: given } = isPainted ? own : colorsOf(context, field, rect)
  const matrix = (numbersIn(context, stream.dict, 'Matrix') ?? IDENTITY) as unknown as Matrix
  // `printed.place` is in the page's space, but the value is drawn inside the look, which is
  // itself moved to the field. This undoes that move: in a field at x 10 of the look's own size, a
  // text meant for x 12 is drawn at 2.
  const back = invert(multiply(matrix, placeOf(context, stream, rect)))
  const resources = new Resources(context, given)
  const parts = [text]
  if (printed && back) {
    const name = resources.add('XObject', 'QV', 'V', printed.ref)
    const place = matrixText(multiply(printed.place, back))
    // The mark lets `groundOf` and `lowerGrounds` part the value from its ground when they meet
    // this look later.
    parts.push(`${OWN_TEXT} q ${place} cm ${pdfNameText(name)} Do Q EMC`)
  }
  const shape = copyOf(stream.dict, [...CODING, key('Resources')])
  const used = resources.own ?? given
  if (used) shape.set(key('Resources'), used)
  const look = compressed(context, parts.join('\n'), shape)
  const isButton = nameOf(context, inherited(context, field, 'FT')) === 'Btn'
  const state = isButton && textOfButton(context, field)?.state
  // Only the look of the ticked state has the value; "Off" shows the bare ground.
  const looks = state ? { [state]: look, Off: compressed(context, text, shape) } : look
  field.set(key('AP'), context.obj({ N: looks }))
  if (state && !field.has(key('AS')))
    field.set(key('AS'), key(nameOf(context, inherited(context, field, 'V')) ?? 'Off'))
}

/** Without any text, and without what only that has used. */
function groundOf(context: PDFContext, stream: PDFStream, shared: PDFDict | undefined): Ground {
  const ground = toLatin1(decodeStream(stream)).split(OWN_TEXT)[0]!
  // States opened ahead of the text are restored after it, in the part cut off. So `q 1 g 0 0 80
  // 20 re f /Tx BMC ... EMC Q` needs its Q put back.
  const source = ground + '\nQ'.repeat(Math.max(0, openStates(ground)))
  const given = dictIn(context, stream.dict, 'Resources') ?? shared
  const report: ContentReport = { textRemoved: [0], invisible: [0], imagesHandled: [] }
  // A look without the mark still has its value in the ground, so text is erased there too.
  const rest = rewrite(
    {
      context,
      request: { eraseText: [{ rect: EVERYWHERE }], images: [] },
      report,
      fonts: new Map(),
      clearances: [],
      erased: [],
      lifted: [],
      drawnAt: new Map(),
      open: [],
    },
    { source, resources: given, startCtm: IDENTITY, depth: 0, tree: undefined },
  )
  const text = rest?.text ?? source
  const resources = emptyDict(context)
  for (const [kind, entries] of (rest?.resources ?? given)?.entries() ?? []) {
    const named = dictIn(context, rest?.resources ?? given, kind.decodeText())
    // Only names that the ground mentions stay, so fonts of the erased text go. This looks for the
    // letters alone: `/F1` is kept for `/F10` too.
    const unused = named?.keys().filter(name => !text.includes(String(name)))
    resources.set(kind, named ? copyOf(named, unused) : entries)
  }
  return { text, stream, resources }
}

const FILLS = ['', 'g', '', 'rg', 'k'] // by how many numbers name a colour

/** As readers paint a field that has no look. */
function colorsOf(context: PDFContext, field: PDFDict, [x0, y0, x1, y1]: PdfRect): Ground {
  const [w, h] = [x1 - x0, y1 - y0]
  const colors = dictIn(context, field, 'MK')
  const border = dictIn(context, field, 'BS')
  const width = numberIn(context, border?.get(key('W'))) ?? 1
  // Gives an empty or undefined result for a count of numbers that names no colour, and that part
  // is then not painted.
  const colored = (name: string) => {
    const numbers = (colors && numbersIn(context, colors, name)) ?? []
    const fill = FILLS[numbers.length]
    return fill && `${numbers.map(fmt).join(' ')} ${fill}`
  }
  const [back, line] = [colored('BG'), colored('BC')]
  // A line is painted to both sides of its path, so the path keeps half the width away from the
  // edge. A border of 2 in a field of 80 by 20 gives `1 1 78 18 re`.
  const frame =
    nameOf(context, border?.get(key('S'))) === 'U'
      ? `0 ${fmt(width / 2)} m ${fmt(w)} ${fmt(width / 2)} l`
      : `${[width / 2, width / 2, w - width, h - width].map(fmt).join(' ')} re`
  const text = [
    back && `q ${back} 0 0 ${fmt(w)} ${fmt(h)} re f Q`,
    line && width && `q ${line.toUpperCase()} ${fmt(width)} w ${frame} S Q`,
  ]
  // Empty, as only its dictionary is used: a box as large as the field, so that `placeOf` has
  // nothing to scale.
  const stream = context.stream('', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, w, h] })
  return { text: text.filter(Boolean).join('\n'), stream, resources: undefined }
}
