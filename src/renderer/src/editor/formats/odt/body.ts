// The body of an OpenDocument text, written in one walk through the document.
import { escapeXml } from '../../../office'
import type { HeadingFacts } from '../../design'
import type { MarkJson, NodeJson } from '../../schema/json'
import { borderLineOf } from '../../schema/paragraphs'
import { tabStopsOf } from '../../schema/tabStops'
import { readFormula } from '../../table/model/formula'
import { CODE_FONT, hexColor, isRtl, type RunStyle, runStyle, startsRtl, textOf } from '../cssTerms'
import { largeLetter } from '../firstLines'
import {
  type DecodedPictures,
  fittedSize,
  heightsInBox,
  loadImage,
  noteContent,
  type PageHeights,
  roomInBox,
  seenBoxWidth,
} from '../pictures'
import { type ListPlace, listMarker, listPlace, withoutSpace, withPicturesBefore } from '../plain'
import type { CommentThread } from '../records'
import { roomBeside, type TextColumns } from '../sections'
import { TABLE_RESULT } from '../tableResults'
import { type ThreadEdges, threadEdges, threadsIn } from '../threads'
import { boxFrame, pictureFrame } from './frames'
import { BETWEEN, hasNumbers, partedList } from './lists'
import type { PageSide } from './pages'
import { both, fontFamily, fontSize, joined, OdtStyles, pt, tabStopXml } from './styles'
import { tableXml } from './tables'

export interface OdtPicture {
  name: string
  mime: string
  bytes: Uint8Array
}

const QUOTE_INDENT = 24 // px
/**
 * Endings for the names fo:border and fo:padding: a line at the top is written as fo:border-top
 * with fo:padding-top.
 */
const PARAGRAPH_LINES: Record<string, readonly string[]> = { box: [''], top: ['-top'], bottom: ['-bottom'] }
const ALIGNMENTS = ['center', 'justify', 'left', 'right']
const UNDERLINES: Record<string, string> = {
  double: 'style:text-underline-style="solid" style:text-underline-type="double"',
  dotted: 'style:text-underline-style="dotted"',
  dashed: 'style:text-underline-style="dash"',
  wavy: 'style:text-underline-style="wave"',
}
const EFFECTS: Record<string, string> = {
  shadow: 'fo:text-shadow="1pt 1pt"',
  outline: 'style:text-outline="true"',
}

const CASES: Record<string, string> = {
  caps: 'fo:text-transform="uppercase"',
  small: 'fo:font-variant="small-caps"',
}

type Attrs = Record<string, any>

/** What a paragraph gets from where it stands. */
interface Place {
  indent?: number // px, beside its own
  isQuote?: boolean
  /**
   * Put into the paragraph as it is, without escaping, so it must already be valid in XML.
   */
  prefix?: string
  /** An item of a list with another one below it. */
  isClose?: boolean
  isNote?: boolean
}

/** The style of notes, which the part of styles holds. */
export const NOTE_STYLE = 'Note'
export const CAP_STYLE = 'LargeLetter'
/** Of whole numbers, which tables count. */
export const RESULT_STYLE = 'Result'

/** Whether two placed pictures take the text of the same line, if they stand on one page. */
const isLevel = (a: Attrs, b: Attrs) =>
  a.posY < b.posY + (Number(b.height) || 0) && b.posY < a.posY + (Number(a.height) || 0)

/**
 * Blocks become XML strictly in document order, and fields carry what one leaves to the next:
 * start is a break still to be made, frames are boxes waiting for a paragraph to hold them. The
 * next paragraph or table uses up the break. Tab stops and pictures are measured against width,
 * columns and rtlPage, which begin at 0, so these must be set before section is called. Styles and
 * pictures gather along the way and are complete only after the last section.
 */
export class OdtBody {
  readonly pictures: OdtPicture[] = []
  /** The room for the text, in px. */
  width = 0
  /** The page's width where pages run from right to left: places on them count from the right. */
  rtlPage = 0
  /** Counted from the same side. */
  columns: TextColumns = { start: 0, text: 0, width: 0, gap: 0 }
  /** What the next block begins on. */
  private start: '' | 'page' | 'column' | PageSide = ''
  /**
   * The attributes of all nodes with a vertical place, gathered before writing, so that a picture
   * can be compared with those further down too.
   */
  private readonly placed: Attrs[] = []
  private readonly decoded: DecodedPictures = new Map()
  private readonly threads: readonly CommentThread[]
  private readonly edges: ThreadEdges
  /** Of spaces side by side a reader keeps one, also across runs, and none at a paragraph's start. */
  private afterSpace = true
  /** The look of the heading being written. */
  private heads: HeadingFacts | null = null
  /** Boxes that the text of the next paragraph runs beside. */
  private frames = ''
  /** The side of the paragraph being written. */
  private isRtlText = false
  private notes = 0
  private master = 'Standard'
  /** The text is of a document that was joined with those above: its footnotes say their numbers themselves. */
  private isJoined = false
  /**
   * This and hasResults are raised while blocks are written and not lowered again, so they tell
   * the truth only once the whole text is done.
   */
  hasEndnotes = false
  hasResults = false

  constructor(
    private readonly headings: readonly HeadingFacts[],
    doc: NodeJson,
    threads: readonly CommentThread[],
    private heights: PageHeights,
    /** The number of the first page, where it is not 1. */
    private firstPage = 0,
    readonly styles = new OdtStyles(),
  ) {
    // The edges give threads by their position in this filtered list. Both must come from the same
    // list, or annotations would show the words of other threads.
    this.threads = threadsIn(doc, threads)
    this.edges = threadEdges(doc, this.threads)
    const visit = ({ attrs, content }: NodeJson) => {
      if (typeof attrs?.posY === 'number') this.placed.push(attrs)
      content?.forEach(visit)
    }
    visit(doc)
  }

  /** The next section is the first of one of several documents: its pages have a name and numbers of their own. */
  beginDocument(master: string, firstPage: number, isJoined: boolean): void {
    // Copied by key, so the names of the parameters must stay equal to those of the fields.
    Object.assign(this, { master, firstPage, isJoined })
  }

  /** `start` tells where the first of them begins. */
  section(nodes: readonly NodeJson[], start: typeof this.start): string {
    this.start = start
    const text = this.blocks(nodes)
    // A break at the very end, a section without blocks or a box still waiting has no paragraph to
    // go to. An empty one takes it, or it would slip into the next section or be lost.
    return text + (this.start || this.frames ? this.paragraph({ type: 'paragraph' }) : '')
  }

  private blocks(nodes: readonly NodeJson[], place: Place = {}): string {
    // A block is told what follows it because a floating box has to know whether a paragraph comes
    // next that can hold it.
    return nodes.map((node, i) => this.block(node, place, nodes[i + 1])).join('')
  }

  private block(node: NodeJson, place: Place, next?: NodeJson): string {
    const { type, content = [] } = node
    switch (type) {
      case 'paragraph':
        return withPicturesBefore(node)
          .map(part => this.paragraph(part, place))
          .join('')
      case 'heading':
        return this.heading(node)
      case 'bulletList':
      case 'orderedList':
      case 'taskList':
        return this.list(node, next)
      case 'blockquote':
        // Indents add up: a quote has 24 px, and one inside it 48 px.
        return this.blocks(content, { indent: (place.indent ?? 0) + QUOTE_INDENT, isQuote: true })
      case 'codeBlock':
        return this.code(node)
      case 'horizontalRule':
        return this.paragraph({ type: 'paragraph', attrs: { isRule: true } })
      case 'pageBreak':
      case 'columnBreak': {
        // Two breaks in a row would leave just the second, as start holds one value. The empty
        // paragraph uses up the first, which gives the blank page between them.
        const before = this.start ? this.paragraph({ type: 'paragraph' }) : ''
        this.start = type === 'pageBreak' ? 'page' : 'column'
        return before
      }
      case 'table':
        return this.table(node)
      case 'textBox':
        return this.box(node, next)
      default:
        return ''
    }
  }

  private box({ attrs = {}, content = [] }: NodeJson, next?: NodeJson): string {
    const { start, width, heights } = this
    // The box stands inside the paragraph that holds it, so a waiting break must not go to the
    // first paragraph in the box. It is set aside here and put back for the one outside. The room
    // and the heights are those of the box until its blocks are written.
    this.start = ''
    this.width = roomInBox(attrs, width)
    this.heights = heightsInBox(heights)
    // The frame is sized against the room outside, saved above, while blocks measures against the
    // narrowed width.
    const frame = boxFrame({ ...attrs, width: seenBoxWidth(attrs, width) }, this.blocks(content), this.styles)
    this.start = start
    this.width = width
    this.heights = heights
    this.frames += frame
    const isBeside = attrs.float === 'left' || attrs.float === 'right'
    // The paragraph that holds the box is empty and has no text to tell its side, so it goes by
    // the text in the box.
    const dir = startsRtl(content.map(textOf).join('')) ? 'rtl' : 'ltr'
    // Returning nothing leaves the frame in frames, and the paragraph or heading that follows
    // picks it up. In front of a table or list, at the end, or without a float, the box gets an
    // empty paragraph of its own.
    return isBeside && next && /^(paragraph|heading)$/.test(next.type)
      ? ''
      : this.paragraph({ type: 'paragraph', attrs: { dir } })
  }

  /** The first paragraph or table of a page tells its number, or on which side it lies. */
  private takePage(): { properties: string; own: string } {
    // Both are cleared as they are read, so just one paragraph or table gets them. A second call
    // for the same block would find nothing.
    const { firstPage, start } = this
    this.firstPage = 0
    this.start = ''
    const isSided = start === 'Left' || start === 'Right'
    // A page number goes before a side. Without one, a start of Left with the master Standard
    // gives StandardLeft. Naming a master page makes a new page by itself in this format, so a
    // side needs no fo:break-before.
    const master = firstPage ? this.master : isSided && this.master + start
    return {
      properties: joined([
        firstPage && `style:page-number="${firstPage}"`,
        firstPage && this.isJoined && 'text:line-number="1"',
        start && !isSided && `fo:break-before="${start}"`,
      ]),
      own: master ? ` style:master-page-name="${master}"` : '',
    }
  }

  private paragraphStyle(node: NodeJson, place: Place = {}): string {
    // Set before the content is written, since startOf reads it for pictures in this paragraph.
    this.isRtlText = isRtl(node)
    // Uses up the waiting break, so this method must run once for each paragraph written, and in
    // their order.
    const page = this.takePage()
    const properties = joined([paragraphProperties(node, place, this.heads), page.properties])
    const own = (place.isNote ? ` style:parent-style-name="${NOTE_STYLE}"` : '') + page.own
    return this.styles.name('paragraph', properties, this.paragraphParts(node, place), own)
  }

  /** Tab stops, counted from where the lines start, and the large first letter. */
  private paragraphParts({ attrs = {}, content = [] }: NodeJson, { indent = 0 }: Place): string {
    // A stop at 200 px in a paragraph indented by 30 px inside a quote of 24 px is written at 146
    // px.
    const start = (Number(attrs.indent) || 0) + indent
    const leader = content.find(({ type }) => type === 'leaderTab')?.attrs?.leader
    // A leader tab replaces the paragraph's own stops with a single one at the end of the line:
    // with a width of 600 px, a start of 40 and a right indent of 20 it stands at 540 px.
    const stops = leader
      ? [tabStopXml(this.width - start - (Number(attrs.indentRight) || 0), 'right', leader)]
      : tabStopsOf(attrs.tabStops).map(stop => tabStopXml(stop.at - start, stop.align, stop.leader))
    // Bookmarks have no text, so they are passed over. If the next node gives no letter, the
    // length written falls back to 1.
    const letter = largeLetter(content.find(({ type }) => type !== 'bookmark')?.text ?? '')
    return (
      (stops.length ? `<style:tab-stops>${stops.join('')}</style:tab-stops>` : '') +
      (attrs.dropCap
        ? `<style:drop-cap style:lines="${Number(attrs.dropLines) || 3}" style:length="${letter.length || 1}" style:distance="2pt" style:style-name="${CAP_STYLE}"/>`
        : '')
    )
  }

  private paragraph(node: NodeJson, place: Place = {}): string {
    const { prefix = '' } = place
    const style = this.paragraphStyle(node, place)
    return `<text:p text:style-name="${style}">${this.takeFrames()}${prefix}${this.inline(node.content, prefix !== '')}</text:p>`
  }

  /**
   * Emptied on reading, so that a box is anchored in one paragraph and not repeated in the next.
   */
  private takeFrames(): string {
    const { frames } = this
    this.frames = ''
    return frames
  }

  private heading(node: NodeJson): string {
    // Kept within 1 to 6: a missing level or 0 becomes 1, and 9 becomes 6. This also keeps the
    // index into headings in that range.
    const level = Math.min(6, Math.max(1, Number(node.attrs?.level) || 1))
    // One look for each run: of a span directly in another, readers keep the inner one's alone.
    this.heads = this.headings[level - 1]
    const style = this.paragraphStyle(node)
    const text = this.takeFrames() + this.inline(node.content)
    // paragraphProperties and runProperties fall back on heads wherever a value is missing, so
    // leaving it set would give the following paragraphs the look of this heading.
    this.heads = null
    return `<text:h text:style-name="${style}" text:outline-level="${level}">${text}</text:h>`
  }

  /** Tables in items. */
  private readonly parting: string[] = []

  /** `outer` lists lie around it, the nearest of `outerKind`. */
  private list(
    node: NodeJson,
    next?: NodeJson,
    around?: ListPlace,
    outer = 0,
    outerKind = '',
    isFollowed = false,
  ): string {
    const { type, attrs, content = [] } = node
    const place = listPlace(node, around)
    // Counted from zero: a list that starts at 5 passes 4 for its first item, 5 for the second.
    const before = (Number(attrs?.start) || 1) - 1
    // Marks that the list style can't make are written as text in front of the item: those of
    // tasks, and of ordered lists whose style hasNumbers turns down.
    const isWritten = type === 'taskList' || (type === 'orderedList' && !hasNumbers(place.style, place.level))
    const items = content.map((item, i) => {
      const parts = item.content ?? []
      const marker = isWritten ? listMarker(type, before + i, Boolean(item.attrs?.checked), place) : ''
      const from = i === 0 && Number(attrs?.start) > 1 ? ` text:start-value="${attrs?.start}"` : ''
      const text = parts.map((inner, j) => {
        // True while anything follows in the outermost list. An inner list gets it as isFollowed,
        // so its last paragraph stays close to the next outer item, and just the end of the whole
        // list keeps the usual space.
        const isClose = isFollowed || i < content.length - 1 || j < parts.length - 1
        // What comes next on the page: the next part of the item, else the beginning of the next
        // item, else what follows the list. A floating box in an item needs it.
        const below = parts[j + 1] ?? content[i + 1]?.content?.[0] ?? next
        if (/List$/.test(inner.type)) return this.list(inner, below, place, outer + 1, type, isClose)
        // A list item can't hold a table in this format. The table is kept aside, and its index
        // stands between two marks in its place: push returns the new length, so the first table
        // has index 0.
        if (inner.type === 'table') return BETWEEN + (this.parting.push(this.table(inner)) - 1) + BETWEEN
        if (inner.type !== 'paragraph') return this.block(inner, {}, below)
        // The mark goes to the paragraph that opens the item; further ones in the same item have
        // none.
        return this.paragraph(inner, { prefix: j ? '' : marker, isClose })
      })
      return `<text:list-item${from}>${text.join('')}</text:list-item>`
    })
    // Without a style of its own it goes on with the levels of the list around it.
    const goesOn = outerKind === type && !attrs?.listStyle
    const depth = outer - place.level
    const isPlain = !content.some(item => item.attrs?.numberLook)
    const style = goesOn
      ? ''
      : ` text:style-name="${this.styles.lists.name(type as 'bulletList', place.style, depth, isPlain, outerKind === 'orderedList')}"`
    const xml = `<text:list${style}>${items.join('')}</text:list>`
    // Inner lists return their text with the marks still in it, because the outermost one has to
    // be cut open through all its levels. The name is unique, as parting only grows here and a
    // list comes to this point with at least one table of its own.
    return outer || !xml.includes(BETWEEN) ? xml : partedList(xml, this.parting, `list${this.parting.length}`)
  }

  private code(node: NodeJson): string {
    const style = this.styles.name('text', `${fontFamily(CODE_FONT)} ${fontSize(10)}`)
    return textOf(node)
      .split('\n')
      .map((line, i, lines) => {
        // Every line is a paragraph, at whose start readers drop spaces. With this set, an indent
        // of four spaces is written as a counted space element for all four.
        this.afterSpace = true
        // No space below any line but the last keeps the block together.
        const attrs = { dir: 'ltr', shading: '#f3f4f6', ...(i < lines.length - 1 && { spaceAfter: 0 }) }
        const paragraph = this.paragraphStyle({ type: 'paragraph', attrs })
        return `<text:p text:style-name="${paragraph}"><text:span text:style-name="${style}">${this.odfText(line)}</text:span></text:p>`
      })
      .join('')
  }

  private table(node: NodeJson): string {
    // A table can't hold a waiting box, so an empty paragraph before it does. It also takes the
    // waiting break, and must therefore be written before takePage is called for the table.
    const before = this.frames ? this.paragraph({ type: 'paragraph' }) : ''
    const { styles, width } = this
    const text = tableXml(node, { styles, width, page: this.takePage() }, ({ content = [] }, room) => {
      // Each cell narrows the room for what is in it; the width from before is put back after the
      // table.
      this.width = room
      // restOfCell must come second: it looks for boxes that the blocks of this cell left waiting,
      // which would otherwise end up in a later cell or below the table.
      return this.blocks(withoutSpace(content)) + this.restOfCell()
    })
    this.width = width
    return before + text
  }

  private restOfCell(): string {
    return this.frames ? this.paragraph({ type: 'paragraph' }) : ''
  }

  private inline(nodes: readonly NodeJson[] = [], afterSpace = true): string {
    this.afterSpace = afterSpace
    // Nodes have to be written from first to last, as afterSpace goes from each to the next.
    return nodes.map(node => this.commented(node, this.inlineNode(node))).join('')
  }

  private inlineNode(node: NodeJson): string {
    const { type, attrs = {} } = node
    if (type === 'text') return this.run(node.text ?? '', node.marks)
    if (type === 'bookmark') return `<text:bookmark text:name="${escapeXml(String(attrs.name ?? ''))}"/>`
    // After a line break spaces are dropped as at a paragraph's start; the other kinds count as a
    // word here. Bookmarks have returned above, as they show nothing and leave the spaces around
    // them side by side.
    this.afterSpace = type === 'hardBreak'
    if (type === TABLE_RESULT) return this.result(node)
    if (type === 'docField') return this.spanned(this.field(attrs), runStyle(node.marks))
    if (type === 'hardBreak') return '<text:line-break/>'
    if (type === 'leaderTab') return '<text:tab/>'
    if (type === 'noteRef') return this.spanned(this.note(attrs), {})
    return type === 'image' ? linked(node, this.picture(attrs)) : ''
  }

  /** In headers and footers; those of the text are words by now. */
  protected field({ cached }: Attrs): string {
    // An override has to return finished XML, since spanned escapes nothing.
    return escapeXml(String(cached ?? ''))
  }

  private result({ attrs = {}, marks }: NodeJson): string {
    this.hasResults = true
    // The formula must be one that readFormula knows, or this throws. The angle brackets around
    // the range need escaping to stand in an attribute.
    const code = escapeXml(`ooow:${readFormula(attrs.formula)!.name}(<${attrs.range}>)`)
    const value = `text:formula="${code}" style:data-style-name="${RESULT_STYLE}"`
    return this.spanned(
      `<text:table-formula ${value}>${escapeXml(attrs.cached)}</text:table-formula>`,
      runStyle(marks),
    )
  }

  private commented(node: NodeJson, xml: string): string {
    // Looked up by the node itself, so a step that hands on copies of inline nodes would lose
    // their comments. A thread on a single node both opens and closes around it, and the shared
    // name, such as c0, joins the two ends.
    const { first, last } = this.edges
    const opening = (first.get(node) ?? []).map(thread => annotation(thread, this.threads[thread]))
    const closing = (last.get(node) ?? []).map(thread => `<office:annotation-end office:name="c${thread}"/>`)
    return opening.join('') + xml + closing.join('')
  }

  private note({ kind, content, cached }: Attrs): string {
    const isEnd = kind === 'endnote'
    const number = escapeXml(String(cached ?? ''))
    const label = this.isJoined && !isEnd && number ? ` text:label="${number}"` : ''
    this.hasEndnotes ||= isEnd
    const blocks = noteContent(content)?.content ?? []
    // The body of a note is written in the midst of another paragraph. Without this its paragraphs
    // would take the boxes and heading look of that one, and pictures after the note would go by
    // the side of the note's text.
    const { frames, heads, isRtlText } = this
    this.frames = ''
    this.heads = null
    const text = this.blocks(blocks, { isNote: true })
    this.frames = frames
    this.heads = heads
    this.isRtlText = isRtlText
    return [
      `<text:note text:id="n${++this.notes}" text:note-class="${isEnd ? 'endnote' : 'footnote'}">`,
      `<text:note-citation${label}>${number}</text:note-citation>`,
      `<text:note-body>${text || '<text:p/>'}</text:note-body></text:note>`,
    ].join('')
  }

  private run(text: string, marks?: readonly MarkJson[]): string {
    const style = runStyle(marks)
    const xml = this.spanned(this.odfText(text), style)
    return style.href
      ? `<text:a xlink:type="simple" xlink:href="${escapeXml(style.href)}">${xml}</text:a>`
      : xml
  }

  private spanned(xml: string, style: RunStyle): string {
    // Within a heading its look is merged into each run, so a run without marks may still get a
    // span there.
    const properties = runProperties(style, this.heads)
    return properties
      ? `<text:span text:style-name="${this.styles.name('text', properties)}">${xml}</text:span>`
      : xml
  }

  private odfText(text: string): string {
    // Escaping comes first, so the elements put in here stay elements. Three spaces within a text
    // become one plain space and a counted element for two. At the start of a text that follows a
    // space the plain one would be lost too, so the element counts all three.
    const xml = escapeXml(text).replace(/\t| +/g, (found, at: number) => {
      if (found === '\t') return '<text:tab/>'
      const isLost = at === 0 && this.afterSpace
      const more = isLost ? found.length : found.length - 1
      return `${isLost ? '' : ' '}${more ? `<text:s text:c="${more}"/>` : ''}`
    })
    // An empty text changes nothing, so the spaces before and after it still count as side by
    // side.
    if (text) this.afterSpace = text.endsWith(' ')
    return xml
  }

  private picture(attrs: Attrs): string {
    const loaded = loadImage(attrs, this.decoded, this.width)
    if (!loaded) return ''
    const picture = fittedSize(loaded, attrs, this.width, this.heights)
    // Turns a place counted from the left into one from the right: on a page of 800 px, a picture
    // 200 px wide at 100 becomes 500.
    const posX =
      this.rtlPage && typeof attrs.posX === 'number' ? this.rtlPage - attrs.posX - picture.width : attrs.posX
    // The list of placed pictures contains this one as well, so a count above 1 means that another
    // shares its lines.
    const around = {
      ...this.roomAround(posX, picture.width),
      // In Arabic text, LibreOffice writes over one of two in a line unless it may write at both sides.
      isPaired: this.rtlPage > 0 && this.placed.filter(other => isLevel(other, attrs)).length > 1,
    }
    return pictureFrame(
      { ...attrs, posX, around, from: this.startOf(attrs, picture) },
      picture,
      this.address(picture),
      this.styles,
    )
  }

  /** Of a picture that others keep from its side: how far from where the lines of its paragraph begin. */
  private startOf({ aside, wrap }: Attrs, { width }: { width: number }): number | undefined {
    if (!aside) return undefined
    // Where the picture's side is the one that lines start from, the distance is aside itself.
    // Otherwise it is counted across: in left-to-right text 600 px wide, a picture of 180 px kept
    // 20 px from the right begins at 400.
    return (wrap === 'right') === this.isRtlText ? aside : this.width - aside - width
  }

  /** In its column. */
  private roomAround(posX: number, width: number) {
    const room = roomBeside(posX, width, this.columns)
    // In a cell or box the room is another than the column's, and a picture there is not free.
    return { ...room, isFree: this.width === this.columns.width && !room.reachesOver }
  }

  /** Adds a picture to the file. */
  address({ mime, ext, bytes }: { mime: string; ext: string; bytes: Uint8Array }): string {
    const name = `Pictures/${this.pictures.length + 1}.${ext}`
    this.pictures.push({ name, mime, bytes })
    return name
  }
}

/** With its replies, which the format has no place for, below its words. */
function annotation(number: number, { author, text, createdAt, replies }: CommentThread): string {
  const line = (words: string) => `<text:p>${escapeXml(words)}</text:p>`
  // Cut to 19 characters, which drops the milliseconds and the zone letter; the time itself is in
  // UTC.
  const date = createdAt ? `<dc:date>${new Date(createdAt).toISOString().slice(0, 19)}</dc:date>` : ''
  // Split at line breaks, because a line break inside a paragraph would be read as a space.
  const answers = replies.flatMap(reply => `${reply.author}: ${reply.text}`.split('\n'))
  return [
    `<office:annotation office:name="c${number}"><dc:creator>${escapeXml(author)}</dc:creator>${date}`,
    `${[...text.split('\n'), ...answers].map(line).join('')}</office:annotation>`,
  ].join('')
}

function paragraphProperties(node: NodeJson, place: Place, heads: HeadingFacts | null): string {
  const { textAlign, lineHeight, spaceBefore, spaceAfter, indent, textIndent } = node.attrs ?? {}
  const { indentRight, shading, border, borderLine, pageBreakBefore, keepNext, keepLines } = node.attrs ?? {}
  const { suppressLineNumbers, noWidow, isRule } = node.attrs ?? {}
  const fill = hexColor(shading) ?? heads?.shade
  const line = lineHeight ?? heads?.line
  const [width, color] = borderLineOf(borderLine)
  const rtl = isRtl(node)
  const start = (Number(indent) || 0) + (place.indent ?? 0)
  // A value that is not among the known ones is passed over like a missing one: first the
  // paragraph's own, then the heading's, then the right side for right-to-left text. Otherwise
  // nothing is written.
  const align = [textAlign, heads?.align].find(side => ALIGNMENTS.includes(side)) ?? (rtl ? 'right' : '')
  // The paragraph's own space is in px, that of headings in points. With neither, nothing is
  // written, yet 0 points gives 0pt, a text that counts as present. Items that stand close
  // together depend on this.
  const space = (px: unknown, points?: number) =>
    px === null || px === undefined ? points !== undefined && `${points}pt` : pt(Number(px))
  const [above, below] = [
    space(spaceBefore, heads?.before),
    space(spaceAfter, place.isClose ? 0 : heads?.after),
  ]
  return joined([
    `style:writing-mode="${rtl ? 'rl-tb' : 'lr-tb'}"`,
    align && `fo:text-align="${align}"`,
    line && `fo:line-height="${Math.round(line * 100)}%"`,
    above && `fo:margin-top="${above}"`,
    below && `fo:margin-bottom="${below}"`,
    start && `fo:margin-left="${pt(start)}"`, // counted from the line's start, whichever side that is
    indentRight && `fo:margin-right="${pt(indentRight)}"`,
    textIndent && `fo:text-indent="${pt(textIndent)}"`,
    fill && `fo:background-color="#${fill}"`,
    ...(PARAGRAPH_LINES[border] ?? []).map(
      side => `fo:border${side}="${width}pt solid ${color}" fo:padding${side}="4pt"`,
    ),
    ...(heads?.lines ?? []).map(
      side => `fo:border-${side}="0.75pt solid #${heads?.lineColor}" fo:padding-${side}="3pt"`,
    ),
    place.isQuote &&
      `fo:border-${rtl ? 'right' : 'left'}="2.25pt solid #bfc5cc" fo:padding-${rtl ? 'right' : 'left'}="8pt"`,
    isRule && 'fo:border-bottom="0.75pt solid #7f7f7f"',
    pageBreakBefore && 'fo:break-before="page"',
    (keepNext ?? heads) && 'fo:keep-with-next="always"',
    keepLines && 'fo:keep-together="always"',
    noWidow && 'fo:widows="0" fo:orphans="0"',
    (suppressLineNumbers || isRule) && 'text:number-lines="false"',
  ])
}

/** Words have their links in `run`. */
function linked({ marks }: NodeJson, frame: string): string {
  // A picture that could not be loaded has no frame, and then gets no link either.
  const { href } = runStyle(marks)
  return href && frame
    ? `<draw:a xlink:type="simple" xlink:href="${escapeXml(href)}">${frame}</draw:a>`
    : frame
}

function runProperties(style: ReturnType<typeof runStyle>, heading: HeadingFacts | null): string {
  const font = style.code ? CODE_FONT : (style.font ?? heading?.font)
  const color = style.color ?? heading?.color
  const size = style.size ?? heading?.pt
  // A run with bold set to false stays unbold in a bold heading, as only null and undefined fall
  // back. The underline below is joined with "or", so a heading's own can't be switched off by a
  // run.
  const isBold = style.bold ?? heading?.bold
  // Within a heading the weight is written even when it is normal, so that no weight from
  // elsewhere shows through.
  return joined([
    (isBold || heading) && both('font-weight', isBold ? 'bold' : 'normal'),
    (style.italic ?? heading?.italic) && both('font-style', 'italic'),
    (style.underline || heading?.underline) &&
      `${UNDERLINES[style.line ?? ''] ?? 'style:text-underline-style="solid"'} style:text-underline-width="auto" style:text-underline-color="font-color"`,
    style.strike && 'style:text-line-through-style="solid"',
    style.sub && 'style:text-position="sub 58%"',
    style.sup && 'style:text-position="super 58%"',
    EFFECTS[style.effect ?? ''],
    CASES[style.letterCase ?? (heading?.caps ? 'caps' : '')],
    color && `fo:color="#${color}"`,
    style.highlight && `fo:background-color="#${style.highlight}"`,
    font && fontFamily(font),
    size && fontSize(size),
  ])
}
