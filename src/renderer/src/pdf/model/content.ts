// The content of one page: taking things out of it, and drawing over it.

import { PDFArray, type PDFContext, type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib'
import { inherited, type Leaf } from './document'
import { IDENTITY } from './geometry'
import { type LiftedPicture, liftedText } from './lifted'
import { asDict, decodeStream, key, numberIn, resolved, toLatin1 } from './objects'
import { type Clearance, type ContentReport, type ContentRequest, compressed, rewrite } from './rewriter'
import { Scanner } from './scanner'
import { clearStructure } from './structure'
import { Resources } from './writing'

/**
 * Contents may be one stream or an array of them, each direct or by reference. Entries that
 * resolve to no stream are dropped, so a page without content gives an empty list.
 */
function contentStreams(context: PDFContext, page: PDFDict): PDFStream[] {
  const contents = resolved(context, page.get(key('Contents')))
  const list = contents instanceof PDFArray ? contents.asArray() : [contents]
  return list.map(entry => resolved(context, entry)).filter(entry => entry instanceof PDFStream)
}

/**
 * The line break keeps the last token of one stream from running into the first of the next.
 */
export const contentText = (context: PDFContext, page: PDFDict): string =>
  contentStreams(context, page)
    .map(stream => toLatin1(decodeStream(stream)))
    .join('\n')

/**
 * One entry for each request, at the same index.
 */
const nothingFound = ({ eraseText, images }: ContentRequest): ContentReport => ({
  textRemoved: eraseText.map(() => 0),
  invisible: eraseText.map(() => 0),
  imagesHandled: images.map(() => false),
})

/** A page with a stream that cannot be decoded stays as it is, and nothing counts as found. */
export function editPageContent(
  doc: PDFDocument,
  { dict: page }: Leaf,
  request: ContentRequest,
): ContentReport {
  const { context } = doc
  const report = nothingFound(request)
  const clearances: Clearance[] = []
  const lifted: LiftedPicture[] = []
  const resources = asDict(context, inherited(context, page, 'Resources'))
  let result: ReturnType<typeof rewrite>
  try {
    result = rewrite(
      {
        context,
        request,
        report,
        fonts: new Map(),
        clearances,
        erased: [],
        lifted,
        drawnAt: new Map(),
        open: [],
      },
      {
        source: contentText(context, page),
        resources,
        startCtm: IDENTITY,
        depth: 0,
        tree: numberIn(context, page.get(key('StructParents'))),
      },
    )
  } catch (error) {
    console.warn('[pdf] a page keeps its content:', error)
    // A new report, because the first was handed to rewrite and may hold counts from before the
    // failure.
    return nothingFound(request)
  }
  // Without a result the page is not touched, and the report stands as rewrite left it.
  if (!result) return report
  page.set(key('Contents'), compressed(context, result.text))
  if (result.resources) page.set(key('Resources'), result.resources)
  for (const name of ['Thumb', 'PieceInfo']) page.delete(key(name)) // both may still show what went
  clearStructure(context, doc.catalog, clearances)
  // Last, because it wraps the Contents and adds to the Resources set above; drawn earlier, the
  // text would be replaced with the old content.
  if (lifted.length) drawLifted(context, page, lifted)
  return report
}

/**
 * All pictures go through a single call, so they share one Resources and the page's content is
 * wrapped only once.
 */
function drawLifted(context: PDFContext, page: PDFDict, pictures: readonly LiftedPicture[]): void {
  drawOver(context, page, resources =>
    pictures.map(picture => liftedText(context, resources, picture)).join('\n'),
  )
}

/** Draws in the page's plain user space, whatever its own content leaves behind. */
export function drawOver(
  context: PDFContext,
  page: PDFDict,
  commands: (resources: Resources) => string,
): void {
  const resources = new Resources(context, asDict(context, inherited(context, page, 'Resources')))
  const text = commands(resources)
  // Read after the commands have run, since they are given these resources to draw with.
  if (resources.own) page.set(key('Resources'), resources.own)
  const { before, after } = balance(context, page)
  const contents = page.get(key('Contents'))
  const found = resolved(context, contents)
  // A single stream is kept as the entry found in the page, not as the resolved object, so a
  // reference stays a reference.
  const old = found instanceof PDFArray ? found.asArray() : contents && found ? [contents] : []
  // A new array, since other pages may share the old one and would get the drawing too.
  const whole = context.obj([]) as PDFArray
  whole.push(compressed(context, `${'q\n'.repeat(before)}`))
  for (const entry of old) whole.push(entry)
  whole.push(compressed(context, `\n${after}\n${text}\n`))
  page.set(key('Contents'), whole)
}

const OPENS: Record<string, string> = { BT: 'ET', BMC: 'EMC', BDC: 'EMC' }
const CLOSES = new Set(['ET', 'EMC'])

/** How often the state must be saved before a page's content, and what closes all that the content leaves open. */
function balance(context: PDFContext, page: PDFDict): { before: number; after: string } {
  let [depth, lowest] = [0, 0]
  const open: string[] = []
  try {
    const scanner = new Scanner(contentText(context, page))
    for (scanner.skip(); scanner.at < scanner.s.length; scanner.skip()) {
      // Cleared so that the operator of the last round cannot count again.
      scanner.word = ''
      if (scanner.value() !== undefined) continue
      const { word } = scanner
      // The bytes of an inline image may look like q or Q and must not be counted.
      if (word === 'BI') scanner.skipInlineImage()
      else if (word === 'q') depth++
      else if (word === 'Q') lowest = Math.min(lowest, --depth)
      else if (Object.hasOwn(OPENS, word)) open.push(OPENS[word]!)
      else if (CLOSES.has(word) && open.includes(word)) open.splice(open.lastIndexOf(word), 1)
    }
  } catch {
    // What cannot be decoded is taken to be in order, as nearly every page is.
    return { before: 1, after: 'Q' }
  }
  // At least 1, so that the closing Q also undoes matrix and clip changes made outside any q.
  const before = 1 - lowest
  // Innermost first, and before any Q, because the state may not be restored inside a text object.
  return { before, after: [...open.reverse(), ...Array(before + depth).fill('Q')].join('\n') }
}
