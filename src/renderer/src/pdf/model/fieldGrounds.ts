// Form fields under what is new on a page. Readers draw a field over the page, and its background would hide a text
// or signature put there: it becomes a part of the page, and the field can still be filled.

import { type PDFContext, PDFDict, type PDFRef, PDFStream } from '@cantoo/pdf-lib'
import { drawOver } from './content'
import { inherited, type Leaf } from './document'
import { boundsUnder, IDENTITY, type Matrix, multiply, type PdfRect } from './geometry'
import {
  arrayIn,
  asDict,
  decodeStream,
  dictIn,
  key,
  nameOf,
  numberIn,
  numbersIn,
  resolved,
  toLatin1,
} from './objects'
import { compressed } from './rewriter'
import { copyOf, matrixText, pdfNameText } from './writing'

export const CODING = ['Length', 'Filter', 'DecodeParms'].map(key)
const GROUND_COLORS = ['BG', 'BC'].map(key)
const FILLS = /(^|\s)([fFbB]\*?|sh|Do)(?=\s|$)/
/** A field's own text stands behind it. */
export const OWN_TEXT = '/Tx BMC'

export const PAINTS = /(^|\s)(?:[fFbB]\*?|[sS])(?=\s|$)/g
const CALLS = /(^|\s)\/\S+\s+(?:sh|Do)(?=\s|$)/g

/** How many states are saved in the content and not restored in it. */
export const openStates = (content: string) =>
  (content.match(/(?<!\S)q(?!\S)/g)?.length ?? 0) - (content.match(/(?<!\S)Q(?!\S)/g)?.length ?? 0)

/** With its states and clips, which what follows stands in. */
const unpainted = (content: string) => content.replace(PAINTS, '$1n').replace(CALLS, '$1')

interface Look {
  stream: PDFStream
  state?: string // of a button: the name under which the look stands
}

export function lookOf(context: PDFContext, field: PDFDict): Look | undefined {
  const looks = resolved(context, dictIn(context, field, 'AP')?.get(key('N')))
  if (looks instanceof PDFStream) return { stream: looks }
  const state = nameOf(context, field.get(key('AS'))) ?? 'Off'
  const stream = looks instanceof PDFDict ? resolved(context, looks.get(key(state))) : undefined
  return stream instanceof PDFStream ? { stream, state } : undefined
}

function hasValue(context: PDFContext, field: PDFDict): boolean {
  const value = resolved(context, field.get(key('V')) ?? dictIn(context, field, 'Parent')?.get(key('V')))
  return !!value && !/^(\(\)|<>|<feff>)$/i.test(String(value))
}

const PLAY = 2 // a label's box may reach into the field beside it

const liesOver = (a: PdfRect, b: PdfRect) =>
  a[0] + PLAY < b[2] && b[0] + PLAY < a[2] && a[1] + PLAY < b[3] && b[1] + PLAY < a[3]

/** From the look's own box to where the field stands. */
export function placeOf(context: PDFContext, { dict }: PDFStream, [x0, y0, x1, y1]: PdfRect): Matrix {
  const box = (numbersIn(context, dict, 'BBox') ?? [0, 0, x1 - x0, y1 - y0]) as unknown as PdfRect
  const own = (numbersIn(context, dict, 'Matrix') ?? IDENTITY) as unknown as Matrix
  const [left, bottom, right, top] = boundsUnder(own, box)
  const [w, h] = [right - left || 1, top - bottom || 1]
  return multiply([1, 0, 0, 1, -left, -bottom], [(x1 - x0) / w, 0, 0, (y1 - y0) / h, x0, y0])
}

function dropColors(context: PDFContext, field: PDFDict, names = GROUND_COLORS): void {
  const colors = dictIn(context, field, 'MK')
  if (colors) field.set(key('MK'), copyOf(colors, names))
}

const HIDDEN = 2
const ON_PAPER_ONLY = 32
const ONE_OF_SEVERAL = 1 << 15 // a button for it is round

const FILL_OF = ['', 'g', '', 'rg', 'k'] // by how many numbers name a colour

/** A background, and how it comes to its place on the page. */
type Ground = readonly [form: PDFRef, place: Matrix]

/**
 * The background of a field whose look is made by its readers. They go on drawing its border, which hides nothing. Where
 * a field has a look for another state alone, such as ticked, they draw nothing unless the form asks for it.
 */
function colorGround(
  context: PDFContext,
  field: PDFDict,
  [x0, y0, x1, y1]: PdfRect,
  isAsked: boolean,
): Ground[] {
  const colors = dictIn(context, field, 'MK')
  const isDrawn = isAsked || !dictIn(context, field, 'AP')?.has(key('N'))
  const color = (isDrawn && colors && numbersIn(context, colors, 'BG')) || []
  dropColors(context, field, [key('BG')])
  const fill = FILL_OF[color.length]
  const [w, h] = [x1 - x0, y1 - y0]
  const shape = context.obj({ Subtype: 'Form', BBox: [0, 0, w, h] })
  const isRound = (numberIn(context, inherited(context, field, 'Ff')) ?? 0) & ONE_OF_SEVERAL
  const middle = `${w / 2} ${h / 2}`
  const dot = `${fill.toUpperCase()} 1 J ${Math.min(w, h)} w ${middle} m ${middle} l S`
  const painted = isRound ? dot : `${fill} 0 0 ${w} ${h} re f`
  return fill ? [[compressed(context, `${color.join(' ')} ${painted}`, shape), [1, 0, 0, 1, x0, y0]]] : []
}

/** Takes the background out of the field's look. */
function lowered(context: PDFContext, field: PDFDict, rect: PdfRect, isAsked: boolean): Ground[] {
  const look = lookOf(context, field)
  const colored = isAsked || !look ? colorGround(context, field, rect, isAsked) : []
  if (!look) return colored
  const text = toLatin1(decodeStream(look.stream))
  const own = text.includes(OWN_TEXT) ? text.indexOf(OWN_TEXT) : text.length
  const ground = text.slice(0, own)
  const isFilled = look.state ? look.state !== 'Off' : hasValue(context, field)
  if (!FILLS.test(ground) || (own === text.length && isFilled)) return colored
  const shape = copyOf(look.stream.dict, CODING)
  shape.set(key('Subtype'), key('Form'))
  const open = own < text.length ? Math.max(0, openStates(ground)) : 0
  const rest = open ? unpainted(ground) + text.slice(own) : text.slice(own)
  setLook(context, field, look, compressed(context, rest, shape))
  dropColors(context, field)
  const closed = ground + '\nQ'.repeat(open)
  return [...colored, [compressed(context, closed, shape), placeOf(context, look.stream, rect)]]
}

/**
 * Everything looks as before; `places` are those of the new things. `isAsked` for a form that has its readers draw it, and
 * what they paint may not be in the looks.
 */
export function lowerGrounds(
  context: PDFContext,
  { dict: page }: Leaf,
  places: readonly PdfRect[],
  isAsked = false,
): void {
  const grounds: Ground[] = []
  for (const entry of arrayIn(context, page, 'Annots')?.asArray() ?? []) {
    const field = asDict(context, entry)
    const corners = numbersIn(context, field, 'Rect')
    if (!field || corners?.length !== 4 || nameOf(context, field.get(key('Subtype'))) !== 'Widget') continue
    const flags = numberIn(context, field.get(key('F'))) ?? 0
    if (flags & HIDDEN) continue
    const rect = boundsUnder(IDENTITY, corners as unknown as PdfRect)
    if (!places.some(place => liesOver(place, rect))) continue
    try {
      const found = lowered(context, field, rect, isAsked)
      // As a part of the page it would be seen on the screen.
      if (!(flags & ON_PAPER_ONLY)) grounds.push(...found)
    } catch (error) {
      console.warn('[pdf] a field keeps its background:', error)
    }
  }
  if (!grounds.length) return
  drawOver(context, page, resources =>
    grounds
      .map(([form, place]) => {
        const name = resources.add('XObject', 'QV', 'F', form)
        return `q ${matrixText(place)} cm ${pdfNameText(name)} Do Q`
      })
      .join('\n'),
  )
}

/** Looks may be shared with other fields, which keep theirs. */
function setLook(context: PDFContext, field: PDFDict, { state }: Look, next: PDFRef): void {
  const looks = copyOf(dictIn(context, field, 'AP')!)
  if (state) {
    const states = copyOf(dictIn(context, looks, 'N')!)
    states.set(key(state), next)
    looks.set(key('N'), states)
  } else looks.set(key('N'), next)
  field.set(key('AP'), looks)
}
