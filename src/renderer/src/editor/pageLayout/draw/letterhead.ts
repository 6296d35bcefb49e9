// The headers and footers of the file that a document was opened from, drawn on its pages. They can only be read here.

import { DOMSerializer, Mark, Node as PmNode, type Schema } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { type Archive, type Carried, dataUrl, openParts, pictureType } from '../../../office'
import { showLook } from '../../../pictures'
import { ownSide, showsLetters } from '../../paragraph'
import type { PageNumber } from '../../positions'
import { placesOf } from '../../positions/objectPositions'
import { beginsDocument } from '../../schema'
import type { NodeJson } from '../../schema/json'
import { stopIn, type TabStop } from '../../schema/tabStops'
import { headingsOf } from '../../view/model/outline'
import type { PageContributor, Pass } from '../contributor'
import type { BandKind, DocLayout, PageBox } from '../model'
import type { BandChanges } from '../model/bandChanges'
import { dateFrom } from '../model/bands'
import { type CarriedPages, cleanCarriedPages } from '../model/carried'
import { type Letterhead, letterhead, showLetterhead } from '../model/letterhead'
import { headIn, type RunningHead } from '../model/runningHeads'
import { type BandText, bandValues, keepDistance, sideMargins } from './bands'
import { marksFor, reworded } from './rewordedBand'

/** What a header may show; all else in such a record comes from no file. */
const SHOWN = new Set(
  `text paragraph heading hardBreak image table tableRow tableCell tableHeader textBox bulletList orderedList listItem
  docField horizontalRule`.split(/\s+/),
)

let pages: CarriedPages | null = null
let parts: Archive | null = null
let addresses = new Map<string, string>()

/** Before the editor opens. */
export function setCarriedBands(carried: Carried | undefined): void {
  pages = cleanCarriedPages(carried)
  parts = pages && openParts(carried)
  addresses = new Map()
  showLetterhead(parts ? pages : null)
}

function addressOf(part: unknown): string | null {
  const name = String(part ?? '')
  if (!addresses.has(name)) {
    const bytes = parts?.bytes(name)
    const type = bytes && (pictureType(bytes) ?? (/\.svg$/i.test(name) ? 'image/svg+xml' : null))
    addresses.set(name, bytes && type ? dataUrl(type, bytes) : '')
  }
  return addresses.get(name) || null
}

/** The lines of a paragraph by its tab stops; the first stands where the line starts. */
interface Stretches {
  stops: readonly TabStop[]
  pieces: NodeJson[][]
}

/** A paragraph, whole, and how its tabs part it. */
interface Line {
  node: NodeJson
  stretches?: Stretches
}

/** The nodes as the schema takes them, with what they show on the page; gathers the lines, of which only the start stands in them. */
function prepared(node: NodeJson, numbers: OnPage, lines: Line[]): NodeJson[] {
  if (!SHOWN.has(node.type)) return []
  if (node.type === 'docField') {
    const head = headIn(node)
    const text = head ? numbers.headOn(head) || node.attrs?.cached : shownBy(node, numbers)
    return text ? [{ type: 'text', text, ...(node.marks && { marks: node.marks }) }] : []
  }
  if (node.type === 'image') {
    const src = addressOf(node.attrs?.src)
    const { posX, fromMargin } = node.attrs ?? {}
    const place = fromMargin ? { posX: Number(posX) + numbers.aside } : {}
    return src ? [{ ...node, attrs: { ...node.attrs, src, original: null, ...place } }] : []
  }
  const isParagraph = node.type === 'paragraph' || node.type === 'heading'
  const line: Line = { node }
  if (isParagraph) lines.push(line)
  const content = node.content?.flatMap(child => prepared(child, numbers, lines))
  line.node = { ...node, ...(content && { content }) }
  const stops = isParagraph ? ((node.attrs?.stops ?? []) as TabStop[]).filter(({ at }) => at > 0) : []
  if (!stops.length || !content?.some(({ text }) => text?.includes('\t'))) return [line.node]
  const pieces: NodeJson[][] = [[]]
  for (const child of content) {
    const texts = child.text?.split('\t') ?? [null]
    texts.forEach((text, i) => {
      if (i) pieces.push([])
      if (text !== '') pieces.at(-1)!.push(text === null ? child : { ...child, text })
    })
  }
  line.stretches = { stops, pieces }
  return [{ ...node, content: pieces[0] }]
}

function shownBy({ attrs = {} }: NodeJson, numbers: OnPage): string {
  const { title, date } = bandValues()
  if (attrs.kind === 'title') return title
  if (attrs.kind === 'date') return dateFrom(attrs.dir, date)
  return attrs.ofSection ? numbers.sectionPages : (numbers[attrs.kind as 'page' | 'pages'] ?? '')
}

/** What the fields show on a page, and how much further right its text begins than on right-hand ones (px). */
interface OnPage {
  page: string
  pages: string
  sectionPages: string
  headOn: (head: RunningHead) => string
  aside: number
}

/** Words in the middle and at the end of a line stay there between other margins; those in tables stand in their cells. */
function inLine(node: NodeJson, was: number, is: number): NodeJson {
  const { type, attrs, content } = node
  if (type === 'table') return node
  const stops = attrs?.stops?.map((stop: TabStop) => stopIn(stop, attrs.stops, was, is))
  return {
    ...node,
    ...(stops && { attrs: { ...attrs, stops } }),
    ...(content && { content: content.map(inner => inLine(inner, was, is)) }),
  }
}

function drawn(
  schema: Schema,
  { kind, part }: { kind: BandKind; part: string },
  numbers: OnPage,
  { left, textW }: PageBox,
  changes: BandChanges | null,
  layout: DocLayout,
): HTMLElement {
  const root = document.createElement('div')
  root.className = 'pw-letterhead'
  const lines: Line[] = []
  const was = letterhead()?.lineOf(part, layout) ?? textW
  const shown = (pages?.shown[part] ?? []).map(node => inLine(node, was, textW))
  const own = reworded(shown, changes, { kind, width: textW, looks: layout.fileLooks })
  const content = own.flatMap(node => prepared(node, numbers, lines))
  const serializer = DOMSerializer.fromSchema(schema)
  const append = (to: HTMLElement, nodes: readonly NodeJson[]) => {
    for (const node of nodes) to.append(serializer.serializeNode(PmNode.fromJSON(schema, node)))
  }
  try {
    append(root, content)
    root.querySelectorAll<HTMLElement>('p, h1, h2, h3, h4, h5, h6').forEach((element, i) => {
      const { node, stretches } = lines[i]
      showsLetters(element)(PmNode.fromJSON(schema, node))
      if (stretches) addStretches(element, stretches, append)
    })
    for (const box of root.querySelectorAll('.text-box[data-float="none"]')) {
      const side = ownSide(box.firstElementChild?.getAttribute('dir'), box.textContent)
      if (side) box.classList.add(`box-${side}`)
    }
    for (const picture of root.querySelectorAll<HTMLElement>('img[data-crop]'))
      showLook(picture, { crop: picture.dataset.crop })
    for (const picture of root.querySelectorAll<HTMLElement>('img[data-pos-x]')) {
      picture.style.position = 'absolute'
      picture.style.left = `${Number(picture.dataset.posX) - left}px`
      if (picture.dataset.wrapType !== 'behind') continue
      picture.style.zIndex = '-1'
      root.style.isolation = 'isolate'
    }
  } catch (error) {
    console.warn('[letterhead]', part, error)
  }
  return root
}

/** What makes its line as high as it is itself. */
function withoutWidth(node: NodeJson): NodeJson[] {
  const { type, text, attrs = {} } = node
  if (text) return [{ ...node, text: '\u200b' }]
  const isInLine = type === 'image' && (attrs.wrap ?? 'inline') === 'inline'
  return isInLine ? [{ ...node, attrs: { ...attrs, width: 0 } }] : []
}

const SHIFTS: Record<string, number> = { center: 0.5, right: 1, end: 1 }

function addStretches(
  line: HTMLElement,
  { stops, pieces }: Stretches,
  append: (to: HTMLElement, nodes: readonly NodeJson[]) => void,
): void {
  line.classList.add('pw-stops')
  const isRtl = line.dir === 'rtl'
  const height = document.createElement('span')
  height.className = 'pw-line-height'
  height.textContent = '\u200b' // a line of tabs alone has a height, too
  append(height, pieces.flat().flatMap(withoutWidth))
  line.prepend(height)
  pieces.slice(1).forEach((piece, i) => {
    const stop = stops[i] ?? { at: 48 * (i + 1), align: 'left' }
    const shift = (SHIFTS[stop.align] ?? 0) * 100
    const place = document.createElement('span')
    place.className = 'pw-stop'
    place.style[isRtl ? 'right' : 'left'] = `${stop.at}px`
    place.style.transform = `translateX(${isRtl ? shift : -shift}%)`
    place.append(height.cloneNode(true))
    append(place, piece)
    line.append(place)
  })
}

/** Before the room of the pages is worked out; `before` are the pages so far. */
export function measureLetterhead(
  { dom, state }: EditorView,
  layout: DocLayout,
  box: PageBox,
  before: PagesSoFar,
): void {
  const shown = letterhead()
  if (shown) placeSections(shown, state.doc, before)
  shown?.measureFor(layout)
  const unknown = shown?.parts.filter(({ part }) => !shown.heights.has(part)) ?? []
  if (!shown || !unknown.length || !dom.parentElement) return
  const place = dom.cloneNode(false) as HTMLElement
  place.removeAttribute('id')
  place.contentEditable = 'false'
  place.inert = true
  place.classList.add('pw-note-measure')
  const bands = unknown.map(({ kind, part }) =>
    drawn(
      state.schema,
      { kind, part },
      { page: '1', pages: '1', sectionPages: '1', headOn: head => shown.longestHead(head), aside: 0 },
      box,
      shown.changesOf(layout, kind, part),
      layout,
    ),
  )
  for (const band of bands) {
    band.style.width = `${box.textW}px`
    place.append(band)
  }
  dom.parentElement.append(place)
  const zoom = place.getBoundingClientRect().width / place.offsetWidth || 1
  bands.forEach((band, i) => {
    shown.heights.set(unknown[i].part, band.getBoundingClientRect().height / zoom)
  })
  place.remove()
}

/** The file's own header or footer of a page; null where the document has one of its own settings. */
export function letterheadBand(
  schema: Schema,
  layout: DocLayout,
  box: PageBox,
  kind: BandKind,
  page: number,
  { number, count }: PageNumber,
): BandText | null {
  const shown = letterhead()
  if (!shown?.holds(layout, kind, page)) return null
  const part = shown.partFor(layout, kind, page)
  const changes = shown.changesOf(layout, kind, part)
  const [left, right] = sideMargins(layout, box, number)
  const numbers = {
    page: shown.numberOn(layout, page),
    pages: String(count),
    sectionPages: String(shown.sectionPages(page, count)),
    headOn: (head: RunningHead) => shown.headOn(page, head),
    aside: left - box.left,
  }
  const distance = shown.distance(kind, page)
  const lower = number === 1 ? Math.min(0, shown.firstTop(layout, box.top)) : 0
  const height = kind === 'header' ? box.top + lower : box.bottom
  return {
    key: [
      'file',
      kind,
      part,
      height,
      left,
      right,
      box.textW,
      distance,
      numbers.page,
      count,
      numbers.sectionPages,
      JSON.stringify([changes, changes && bandValues(), shown.headsOn(page, part)]),
    ].join('\t'),
    draw: (classes, layers = []) => {
      const element = document.createElement('div')
      element.className = `${classes} from-file`
      element.style.height = `${height}px`
      element.style.paddingInline = `${left}px ${right}px`
      element.style[kind === 'header' ? 'paddingTop' : 'paddingBottom'] = `${distance}px`
      if (part) {
        element.dataset.part = part
        element.append(drawn(schema, { kind, part }, numbers, { ...box, left }, changes, layout))
      }
      element.append(...layers)
      return element
    },
  }
}

const firstWords = ({ type, text, content = [], ...node }: NodeJson): NodeJson | undefined =>
  text?.trim() || type === 'docField'
    ? { type, text, ...node }
    : content.map(firstWords).find(found => found !== undefined)

/** The first words of the file's own header or footer of usual pages; null without one. */
function wordsOfBand(kind: BandKind): NodeJson | null {
  if (!pages) return null
  const { sections, shown } = pages
  const parts = Object.values(sections).map(section => section[kind].default)
  const words = parts.flatMap(part => (part && shown[part]) || []).map(firstWords)
  return words.find(found => found !== undefined) ?? null
}

/** Words that took the place of the file's own look like those, as they do in the file when it is saved. */
export function inLookOfFile(
  schema: Schema,
  band: BandText,
  layout: DocLayout,
  kind: BandKind,
  page: number,
): BandText {
  const model = wordsOfBand(kind)
  if (!model) return band
  const looking = (text: string) =>
    schema.text(
      text,
      marksFor(model, text, layout.fileLooks).map(mark => Mark.fromJSON(schema, mark)),
    )
  const distance = layout[`${kind}Distance`] || letterhead()?.distance(kind, page) || 0
  const serializer = DOMSerializer.fromSchema(schema)
  return {
    key: `${band.key}\tfile\t${distance}`,
    draw: (classes, layers) => {
      const element = band.draw(classes, layers)
      if (distance) keepDistance(element, kind, distance)
      for (const slot of element.querySelectorAll('.pw-slot')) slot.classList.add('in-file-look')
      for (const words of element.querySelectorAll('.pw-slot > span'))
        if (words.textContent) words.replaceChildren(serializer.serializeNode(looking(words.textContent)))
      return element
    },
  }
}

type PagesSoFar = Pick<Pass, 'pageAt' | 'numbered'>

function placeSections(shown: Letterhead, doc: PmNode, pages: PagesSoFar): void {
  const breaks = placesOf(doc, 'sectionBreak').filter(({ node, parent }) => node === parent)
  const ends = breaks.map(({ node, pos }) => ({
    setup: node.attrs.setup,
    end: pos + node.nodeSize,
    endsDocument: beginsDocument(node),
  }))
  shown.place(ends, pages)
  if (shown.namesHeadings)
    shown.placeHeadings(
      headingsOf(doc).map(({ level, text, pos }) => ({
        level,
        text: text.trim(),
        page: pages.pageAt(pos + 1),
      })),
    )
}

/** Tells the letterhead which section each page belongs to, before the pages are drawn. */
export const letterheadSections: PageContributor = {
  name: 'letterhead',
  onPage: pass => {
    const shown = letterhead()
    if (shown) placeSections(shown, pass.view.state.doc, pass)
    return null
  },
}
