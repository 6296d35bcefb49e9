// The text of a Rich Text file, written in one walk through the document.
import { type Design, type HeadingFacts, headingLooks } from '../../design'
import type { NodeJson } from '../../schema/json'
import { borderLineOf } from '../../schema/paragraphs'
import {
  CODE_FONT,
  hasRtlLetters,
  hexColor,
  isRtl,
  mostlyRtl,
  type RunStyle,
  runStyle,
  textOf,
} from '../cssTerms'
import { largeLetter } from '../firstLines'
import { isWide, LIST_STEP, MARK_ROOM } from '../numbers'
import {
  type DecodedPictures,
  fittedSize,
  heightsInBox,
  type LoadedImage,
  loadImage,
  noteContent,
  type PageHeights,
  roomInBox,
} from '../pictures'
import { type ListPlace, listMarker, listPlace, numberPath, withoutSpace, withPicturesBefore } from '../plain'
import type { CommentThread } from '../records'
import { partsBySide, runSides } from '../runSides'
import type { TextColumns } from '../sections'
import { codeOfResult, TABLE_RESULT } from '../tableResults'
import { type ThreadEdges, threadEdges, threadsIn } from '../threads'
import { besidePicture, frameRtf, placedPicture } from './shapes'
import { tableRtf } from './tables'
import {
  escapeRtf,
  field,
  NOTE_STYLES,
  type NoteKind,
  PAGE_FIELDS,
  RtfTables,
  tabStop,
  tabStops,
  twips,
} from './text'

/**
 * Attributes are read as loose values here, so each reader converts or defaults what it takes, as
 * in `Number(attrs.dropLines) || 3`.
 */
type Attrs = Record<string, any>

/**
 * A px is 15 twips: 1440 twips to the inch against 96 px.
 */
const LIST_INDENT = LIST_STEP * 15 // twips
/**
 * 20 half points are 10 points. `runProperties` halves it again, since it reckons in points until
 * the end.
 */
const NOTE_SIZE = 20 // half points
const ALIGNMENTS: Record<string, string> = { center: '\\qc', justify: '\\qj', left: '\\ql', right: '\\qr' }
/**
 * The letters complete the control word `\brdr`, so `top` gives `\brdrt`. A border name that is
 * not in here draws no lines.
 */
const PARAGRAPH_LINES: Record<string, readonly string[]> = {
  box: ['t', 'l', 'b', 'r'],
  top: ['t'],
  bottom: ['b'],
}
/**
 * It resets the paragraph after a table without ending one. `blocks` also knows a table by this
 * ending, so nothing may be added after it in `table`.
 */
const AFTER_TABLE = '\\pard\\plain\n'
/** Of a page break directly after a table LibreOffice sees nothing. */
const LINE_ON_NEXT_PAGE = '\\pard\\plain\\pagebb\\fs2\\par\n'
const UNDERLINES: Record<string, string> = {
  double: '\\uldb',
  dotted: '\\uld',
  dashed: '\\uldash',
  wavy: '\\ulwave',
}
const EFFECTS: Record<string, string> = { shadow: '\\shad', outline: '\\outl' }
const CASES: Record<string, string> = { caps: '\\caps', small: '\\scaps' }

/**
 * What the surroundings of a paragraph add to its own attributes.
 */
interface Indent {
  /**
   * Added to the indent that the paragraph has itself.
   */
  extra?: number // twips
  /**
   * How far the first line reaches back, in twips. If it is not 0, it takes the place of the
   * paragraph's own `textIndent`.
   */
  hanging?: number
  /** An item of a list with another one below it. */
  isClose?: boolean
  /**
   * The bar of a quote is drawn in place of the paragraph's own lines.
   */
  isQuote?: boolean
}

/**
 * Each method returns its piece of text, while `width`, `heights`, `depth` and `noteKind` tell
 * where the walk is. They are changed before going into a table, box or note and put back
 * afterwards, so the pieces have to be made one after another in the order of the document. The
 * width starts at 0 and has to be set before `blocks` is called.
 */
export class RtfWriter {
  /**
   * Fonts and colors are entered while the text is written and the text refers to them by number,
   * so the tables are complete only after the whole walk.
   */
  readonly tables = new RtfTables()
  /** The room for the text, in px. */
  width = 0
  /**
   * Handed on for placed pictures outside tables. In a cell, the columns of the page say nothing
   * about the room.
   */
  columns?: TextColumns
  private readonly headings: readonly HeadingFacts[]
  private readonly threads: readonly CommentThread[]
  private readonly edges: ThreadEdges
  private readonly decoded: DecodedPictures = new Map()
  /** In a note: runs without a size of their own are smaller. */
  private noteKind: NoteKind | null = null
  /** How many tables lie around the text. Nothing stands beside it there. */
  private depth = 0
  private readonly isMostlyRtl: boolean

  constructor(
    private readonly design: Design,
    doc: NodeJson,
    threads: readonly CommentThread[],
    private heights: PageHeights,
  ) {
    // The body font is entered before any text is written. The edges are taken from the filtered
    // threads, not from those passed in, because `commented` uses their numbers as places in
    // `this.threads`.
    this.headings = headingLooks(design)
    this.tables.font(design.fonts.body)
    this.threads = threadsIn(doc, threads)
    this.edges = threadEdges(doc, this.threads)
    this.isMostlyRtl = mostlyRtl(doc.content ?? [])
  }

  blocks(nodes: readonly NodeJson[], level: number, list?: ListPlace, isQuote?: boolean): string {
    let text = ''
    for (const [i, node] of nodes.entries()) {
      // A table in the text ends with AFTER_TABLE, and so does a box written as one. The break
      // then becomes a paragraph one point high that begins a new page. A break at the very start
      // finds an empty text and stays an ordinary one.
      const isOverlooked = node.type === 'pageBreak' && text.endsWith(AFTER_TABLE)
      text += isOverlooked ? LINE_ON_NEXT_PAGE : this.block(node, level, list, isQuote, nodes[i + 1])
    }
    return text
  }

  private block(node: NodeJson, level: number, list?: ListPlace, isQuote?: boolean, next?: NodeJson): string {
    // `next` matters only to a text box, and `list` only to lists. A type that is not named here
    // leaves nothing in the file.
    const { type, content = [] } = node
    switch (type) {
      case 'paragraph':
        return withPicturesBefore(node)
          .map(part => this.paragraph(part, { extra: level * LIST_INDENT, isQuote }))
          .join('')
      case 'heading':
        return this.heading(node)
      case 'bulletList':
      case 'orderedList':
      case 'taskList':
        return this.list(node, level, list)
      case 'blockquote':
        // One level deeper moves the quote in by one list step. No list is passed on, so lists in
        // a quote don't continue the numbering around it.
        return this.blocks(content, level + 1, undefined, true)
      case 'codeBlock':
        return this.code(node)
      case 'horizontalRule':
        // An empty paragraph whose lower border is the rule; a width of 15 twips is 0.75 points.
        return `\\pard\\plain\\noline\\brdrb\\brdrs\\brdrw15\\brsp20\\brdrcf${this.tables.color('A0A0A0')}\\par\n`
      case 'pageBreak':
        return '\\pard\\plain\\page\n'
      case 'columnBreak':
        return '\\pard\\plain\\column\n'
      case 'table':
        return this.table(node)
      case 'textBox':
        return this.box(node, next)
      default:
        return ''
    }
  }

  private paragraph(node: NodeJson, indent: Indent): string {
    const { content = [] } = node
    // In a table the list is empty, so such pictures stay among the words and `inlineNode` writes
    // them there. Elsewhere they are taken out of the words and written once, ahead of them.
    const beside = this.depth ? [] : content.filter(standsBeside)
    const text = { ...node, content: content.filter(child => !beside.includes(child)) }
    const pictures = beside.map(picture => this.besideText(picture, isRtl(text))).join('')
    // The look of an empty line is that of its end.
    const words = this.inline(text) || this.runProperties({})
    return `${this.paragraphProperties(text, indent)} ${pictures}${words}\\par\n`
  }

  private besideText({ attrs = {} }: NodeJson, rtl: boolean): string {
    const picture = this.picture(attrs)
    return picture ? besidePicture(attrs.wrap, picture, { width: this.width, rtl }) : ''
  }

  private picture(attrs: Attrs): LoadedImage | undefined {
    // One map of decoded pictures serves the whole walk. The size is fitted to the current `width`
    // and `heights`, which is why cells and boxes change these before their content is written.
    const picture = loadImage(attrs, this.decoded, this.width)
    return picture && fittedSize(picture, attrs, this.width, this.heights)
  }

  private heading(node: NodeJson): string {
    // Kept within 1 to 6: a missing level gives 1, and 9 gives 6. Without this the index into the
    // looks could miss.
    const level = Math.min(6, Math.max(1, Number(node.attrs?.level) || 1))
    const heads = this.headings[level - 1]
    const lines = heads.lines.map(
      side => `\\brdr${side[0]}\\brdrs\\brdrw15\\brsp60\\brdrcf${this.tables.color(heads.lineColor)}`,
    )
    // What the heading sets itself wins, even a 0, because `??` passes over only null and
    // undefined. The looks count in points and the attributes in px: 12 points become 16 px, which
    // are 240 twips again later on.
    const attrs = {
      ...node.attrs,
      spaceBefore: node.attrs?.spaceBefore ?? heads.before / 0.75,
      spaceAfter: node.attrs?.spaceAfter ?? heads.after / 0.75,
      lineHeight: node.attrs?.lineHeight ?? heads.line,
      textAlign: node.attrs?.textAlign ?? heads.align,
      shading: node.attrs?.shading ?? (heads.shade && `#${heads.shade}`),
    }
    const properties = this.paragraphProperties({ ...node, attrs })
    // Outline levels count from 0, so heading 1 gets `\outlinelevel0`. `\keepn` holds the heading
    // on the page of the paragraph below it.
    return `${properties}\\keepn\\outlinelevel${level - 1}${lines.join('')} ${this.inline(node, heads)}\\par\n`
  }

  /**
   * `isFollowed` tells that something of the outer list comes below this one. Its last item then
   * stays close too, and the usual space comes only after the end of the whole list.
   */
  private list(node: NodeJson, level: number, around?: ListPlace, isFollowed = false): string {
    const { type, attrs, content = [] } = node
    const place = listPlace(node, around)
    // Markers are counted from 0: a list that starts at 5 has 4 before it, so its first item asks
    // for the marker at 4.
    const before = (Number(attrs?.start) || 1) - 1
    const items = content.map((item, i) => {
      const [first, ...rest] = item.content ?? []
      // An item without content writes nothing but still counts, so the numbers after it don't
      // move up.
      if (!first) return ''
      const isText = first.type === 'paragraph' || first.type === 'heading'
      const mark = listMarker(type, before + i, Boolean(item.attrs?.checked), place)
      // A wide number keeps its own trailing space and runs on into the words. Other marks lose
      // that space and get a tab, which leads to the text indent.
      const isInLine = type === 'orderedList' && isWide(place.style, place.path ? 1 : place.level)
      const marker = this.run(isInLine ? mark : `${mark.trimEnd()}\t`, {})
      // If the item begins with a table or another block, the mark gets an empty paragraph that
      // runs the same way, and the block follows below as part of `more`.
      const line = isText ? first : { type: 'paragraph', attrs: { dir: isRtl(first) ? 'rtl' : 'ltr' } }
      const more = isText ? rest : [first, ...rest]
      const hasNext = isFollowed || i < content.length - 1
      // The text of an item on level 0 stands one list step in, and its first line reaches back by
      // MARK_ROOM to make place for the mark.
      const properties = this.paragraphProperties(line, {
        extra: (level + 1) * LIST_INDENT,
        hanging: MARK_ROOM * 15,
        isClose: hasNext || more.length > 0,
      })
      // A block is close if another one of the item, a later item or the outer list follows. Inner
      // lists below a numbered item also get the path of its number, for marks that repeat the
      // numbers above them.
      const below = more.map((inner, j) => {
        const isClose = hasNext || j < more.length - 1
        const above = type === 'orderedList' ? { ...place, path: numberPath(place, before + i) } : place
        if (/List$/.test(inner.type)) return this.list(inner, level + 1, above, isClose)
        if (inner.type !== 'paragraph') return this.block(inner, level + 1, place)
        return this.paragraph(inner, { extra: (level + 1) * LIST_INDENT, isClose })
      })
      return `${properties} ${marker}${this.inline(line)}\\par\n${below.join('')}`
    })
    return items.join('')
  }

  private code(node: NodeJson): string {
    const font = this.tables.font(CODE_FONT)
    const shade = `\\cbpat${this.tables.color('F3F4F6')}`
    // Each line is a paragraph of its own, always running from the left. Only the last has space
    // below, so the shading isn't broken between lines: with 8 points after, the last gets
    // `\sa160` and the others `\sa0`.
    return textOf(node)
      .split('\n')
      .map((line, i, lines) => {
        const space = i < lines.length - 1 ? 0 : this.design.spacing.after * 20
        return `\\pard\\plain\\ltrpar\\sa${space}${shade} {\\f${font}\\fs20 ${escapeRtf(line)}}\\par\n`
      })
      .join('')
  }

  private box(node: NodeJson, next?: NodeJson): string {
    // Pictures inside may be only as high as the box allows. The heights of the page come back
    // before the next block.
    const { heights } = this
    this.heights = heightsInBox(heights)
    const text = this.boxText(node, next)
    this.heights = heights
    return text
  }

  /** One beside the text is a frame, which needs a paragraph after it; one in it a table of one cell. */
  private boxText({ attrs = {}, content = [] }: NodeJson, next?: NodeJson): string {
    const { width = 240, float, fill = '#ffffff', border = '#5e6b78' } = attrs
    if (float !== 'left' && float !== 'right') {
      // A box in the text borrows all the work of `table`: widths, depth and the reset behind it.
      // No line is drawn for a transparent border.
      const line = border === 'transparent' ? { s: 'none' } : { s: 'solid', w: 0.75, c: border }
      const borders = { top: line, bottom: line, left: line, right: line }
      const cell = {
        type: 'tableCell',
        attrs: { colwidth: [width], borders, ...(fill !== 'transparent' && { backgroundColor: fill }) },
        content,
      }
      return this.block({ type: 'table', content: [{ type: 'tableRow', content: [cell] }] }, 0)
    }
    const [ground, edge] = [hexColor(fill), hexColor(border)]
    const lines = edge
      ? PARAGRAPH_LINES.box.map(
          side => `\\brdr${side}\\brdrs\\brdrw15\\brsp80\\brdrcf${this.tables.color(edge)}`,
        )
      : []
    const frame = [
      frameRtf(float, width),
      ...lines,
      ground ? `\\cbpat${this.tables.color(ground)}` : '',
    ].join('')
    // The narrower room holds for pictures and leader tabs inside the box.
    const around = this.width
    this.width = roomInBox(attrs, around)
    const text = this.blocks(content.flatMap(withoutTables), 0)
    this.width = around
    // A table directly below can't serve as the paragraph that the frame needs, so an empty one
    // without space after it goes between.
    const after =
      next?.type === 'table' ? this.paragraph({ type: 'paragraph', attrs: { spaceAfter: 0 } }, {}) : ''
    // A frame is a property of each paragraph and `\pard` clears it, so it has to be repeated
    // behind every reset. This also is why tables were taken out of the content first.
    return text.replaceAll('\\pard\\plain', `\\pard\\plain${frame}`) + after
  }

  /** Shading, lines and breaks beside what the text's own place needs. */
  private paragraphProperties(node: NodeJson, indent: Indent = {}): string {
    const { attrs = {}, content = [] } = node
    const { shading, border, indentRight, pageBreakBefore, keepLines, keepNext } = attrs
    const fill = hexColor(shading)
    const [width, color] = borderLineOf(attrs.borderLine)
    // The width is in points, 20 twips each: 0.75 gives `\brdrw15`. The color loses its leading
    // `#` for the table.
    const line = `\\brdrs\\brdrw${Math.round(width * 20)}\\brsp80\\brdrcf${this.tables.color(color.slice(1).toUpperCase())}`
    const lines = (PARAGRAPH_LINES[border] ?? []).map(name => `\\brdr${name}${line}`)
    const quote = `\\brdr${isRtl(node) ? 'r' : 'l'}\\brdrs\\brdrw45\\brsp160\\brdrcf${this.tables.color('BFC5CC')}`
    // A leader tab needs a right stop at the end of the line: the room less the right indent. It
    // replaces the paragraph's own tab stops.
    const leader = content.find(({ type }) => type === 'leaderTab')?.attrs?.leader
    // The place comes first because it begins with `\pard\plain`, which would clear whatever stood
    // before it. `boxText` and `cell` also look for that beginning to add their own properties.
    return [
      this.placeProperties(node, indent),
      leader ? tabStop(this.width - (Number(indentRight) || 0), 'right', leader) : tabStops(attrs.tabStops),
      indentRight ? `\\ri${twips(indentRight)}` : '',
      pageBreakBefore ? '\\pagebb' : '',
      keepLines ? '\\keep' : '',
      keepNext ? '\\keepn' : '',
      attrs.noWidow ? '\\nowidctlpar' : '\\widctlpar',
      attrs.suppressLineNumbers || this.noteKind ? '\\noline' : '',
      indent.isQuote ? quote : lines.join(''),
      fill ? `\\cbpat${this.tables.color(fill)}` : '',
    ].join('')
  }

  private placeProperties(node: NodeJson, { extra = 0, hanging = 0, isClose }: Indent): string {
    const { textAlign, indent, textIndent, spaceBefore, spaceAfter, lineHeight } = node.attrs ?? {}
    const { before, after, line } = this.design.spacing
    const rtl = isRtl(node)
    const start = twips(indent) + extra
    const first = hanging ? -hanging : twips(textIndent)
    // A given px value wins, also 0. Otherwise the design's points count, 20 twips each, so 8
    // points give 160.
    const space = (px: unknown, points: number) =>
      px === null || px === undefined ? Math.round(points * 20) : twips(px)
    const above = space(spaceBefore, this.noteKind ? 0 : before)
    // Line spacing is counted in 240ths of a line: 1.15 gives `\sl276`, and `\slmult1` makes it a
    // multiple instead of a fixed height. Notes are set solid unless the paragraph has a line
    // height of its own.
    return [
      `\\pard\\plain${this.noteKind ? NOTE_STYLES[this.noteKind].text : ''}${rtl ? '\\rtlpar' : '\\ltrpar'}`,
      // Both name real sides, whichever way the paragraph runs.
      ALIGNMENTS[textAlign] ?? (rtl ? '\\qr' : ''),
      start ? `\\li${start}` : '',
      first ? `\\fi${first}` : '',
      above ? `\\sb${above}` : '',
      `\\sa${space(spaceAfter, isClose || this.noteKind ? 0 : after)}`,
      `\\sl${Math.round((lineHeight || (this.noteKind ? 1 : line)) * 240)}\\slmult1`,
    ].join('')
  }

  private table(node: NodeJson): string {
    const { width } = this
    // Raised before the cells are written, because `cell` puts the depth into their paragraphs. At
    // 2 the table is nested.
    this.depth++
    const options = { tables: this.tables, room: width, isNested: this.depth > 1 }
    // Each cell is written with its own room as the width; that of the surroundings is put back
    // after the last one.
    const text = tableRtf(node, options, (content, room) => {
      this.width = room
      return this.cell(content)
    })
    this.depth--
    this.width = width
    return text + AFTER_TABLE
  }

  /** Paragraphs of a table in the cell already tell how deep they are. */
  private cell(content: readonly NodeJson[]): string {
    // Every paragraph in a cell has to name its depth. An inner table is finished first, with
    // `\itap2`, and the lookahead keeps the outer pass from marking it `\itap1`. The last `\par`
    // goes because the end of the cell closes that paragraph; otherwise an empty line would
    // follow.
    const place = `\\pard\\plain\\intbl\\itap${this.depth}`
    const text = this.blocks(withoutSpace(content), 0)
      .replace(/\\pard\\plain(?!\\intbl)/g, place)
      .replace(/\\par\n$/, '')
    return text || `${place} `
  }

  private inline(node: NodeJson, base?: HeadingFacts): string {
    const { attrs, content = [] } = node
    // Only a paragraph that begins with text can have a large letter.
    const cap = attrs?.dropCap && content[0]?.type === 'text' ? this.dropCap(node) : ''
    return (
      cap +
      content
        .map((child, i) => {
          const text = child.text ?? ''
          // The first run loses exactly what `dropCap` has already written.
          const shown = cap && !i ? { ...child, text: text.slice(largeLetter(text).length) } : child
          // The original child is passed, not the shortened copy, since the edges of comments are
          // looked up by the node object itself.
          return this.commented(child, this.inlineNode(shown, base))
        })
        .join('')
    )
  }

  /** The letter in a frame of its own. It ends its paragraph, so that of the text begins anew. */
  private dropCap(node: NodeJson): string {
    const { attrs = {}, content = [] } = node
    // With the usual 3 lines the letter has 39 points and a line height of `\sl-828`; a negative
    // value is an exact height.
    const lines = Number(attrs.dropLines) || 3
    const [first] = content
    const rtl = isRtl(node)
    const letter = this.run(largeLetter(first.text ?? ''), {
      ...runStyle(first.marks),
      bold: true,
      size: lines * 13,
    })
    const frame = `\\pvpara\\phcol\\dropcapli${lines}\\dropcapt${attrs.dropCap === 'margin' ? 2 : 1}`
    // The caller has already written the paragraph's properties, so those of the frame come behind
    // them and override space and line height. After the letter's `\par` the properties are
    // written again for the words.
    return `${letter}\\par\n${this.paragraphProperties(node)} `.replace(
      /^/,
      `\\sa0\\sl${-lines * 276}\\slmult0${frame}${rtl ? '\\posxr' : ''} `,
    )
  }

  private inlineNode(node: NodeJson, base?: HeadingFacts): string {
    const { type, attrs = {} } = node
    if (type === 'text') return this.run(node.text ?? '', runStyle(node.marks), base)
    if (type === TABLE_RESULT) {
      return field(codeOfResult(attrs), this.run(attrs.cached, runStyle(node.marks), base))
    }
    if (type === 'docField') {
      // Kinds in PAGE_FIELDS are left to the reader to count. Any other field is written as the
      // text it last showed.
      const style = runStyle(node.marks)
      const number = PAGE_FIELDS[attrs.kind as keyof typeof PAGE_FIELDS]
      return number
        ? `{${this.directedLook(style, false)} ${number}}`
        : this.run(String(attrs.cached ?? ''), style)
    }
    if (type === 'hardBreak') return '\\line '
    if (type === 'leaderTab') return '\\tab '
    if (type === 'noteRef') return this.note(attrs, base)
    if (type === 'bookmark') {
      // Start and end stand together, so the bookmark marks a point and not a stretch of text.
      const name = escapeRtf(String(attrs.name ?? ''))
      return `{\\*\\bkmkstart ${name}}{\\*\\bkmkend ${name}}`
    }
    const picture = type === 'image' ? this.picture(attrs) : undefined
    if (!picture) return ''
    const drawn = linked(
      placedPicture(attrs, picture, this.depth ? undefined : this.columns),
      runStyle(node.marks),
    )
    // `\dn` lowers by half points and a px is 1.5 of them: a depth of 4 gives `\dn6`. A placed
    // picture doesn't stand on the line, so it is not lowered.
    return attrs.depth && typeof attrs.posX !== 'number'
      ? `{\\dn${Math.round(attrs.depth * 1.5)} ${drawn}}`
      : drawn // half points
  }

  private commented(node: NodeJson, text: string): string {
    const { first, last } = this.edges
    // Threads count from 0 and the file's numbers from 1. The same number has to stand at the
    // start, at the end and in the comment itself.
    const opening = (first.get(node) ?? []).map(thread => `{\\*\\atrfstart ${thread + 1}}`)
    const closing = (last.get(node) ?? []).map(thread => comment(thread + 1, this.threads[thread]))
    return opening.join('') + text + closing.join('')
  }

  private note({ kind, content }: Attrs, base?: HeadingFacts): string {
    const blocks = noteContent(content)?.content ?? [{ type: 'paragraph' }]
    // Set before anything of the note is written, since sizes, spacing and styles depend on it.
    // Every kind but `endnote` counts as a footnote.
    this.noteKind = kind === 'endnote' ? 'endnote' : 'footnote'
    const number = `{${this.directedLook({ sup: true }, isRtl(blocks[0]))}${NOTE_STYLES[this.noteKind].number}\\chftn}`
    // The first space ends the properties of the first paragraph, so the number lands directly
    // before its words. The last `\par` goes, or the note would end with an empty line.
    const text = this.blocks([...blocks.slice(0, -1), this.lastOfNote(blocks[blocks.length - 1])], 0)
      .replace(/ /, ` ${number}\\~`)
      .replace(/\\par\n$/, '')
    // Cleared before the look of the mark is made: the mark belongs to the text around it and
    // takes its size, not that of the note.
    this.noteKind = null
    // The note stands inside its mark, and the mark has a look, or LibreOffice puts it over the Arabic letter before.
    const look = this.directedLook({ sup: true }, true, base)
    return `{${look}\\chftn{\\footnote${kind === 'endnote' ? '\\ftnalt' : ''}${text}}}`
  }

  /** It runs as most of the text does (see the style of notes), so its words are held in their own order. */
  private lastOfNote(node: NodeJson): NodeJson {
    const rtl = isRtl(node)
    if (node.type !== 'paragraph' || !node.content || rtl === this.isMostlyRtl) return node
    // U+202B or U+202A opens a stretch running right or left, and U+202C closes it. A paragraph
    // that already runs like most of the document needs neither.
    const [start, end] = [rtl ? '\u202b' : '\u202a', '\u202c'].map(text => ({ type: 'text', text }))
    return {
      ...node,
      attrs: { ...node.attrs, dir: rtl ? 'rtl' : 'ltr' },
      content: [start, ...node.content, end],
    }
  }

  private run(text: string, style: RunStyle, base?: HeadingFacts): string {
    // Every part gets a group of its own, as a run has one direction. An empty text still gives
    // one part, and so one empty group with its look.
    const runs = partsBySide(text, runSides(text, hasRtlLetters(text))).map(
      part => `{${this.directedLook(style, part.rtl, base)} ${escapeRtf(part.text)}}`,
    )
    return linked(runs.join(''), style)
  }

  /** Readers keep a look for each direction, and the digits of Arabic lines have the other one. The last tells the run's. */
  private directedLook(style: RunStyle, rtl: boolean, base?: HeadingFacts): string {
    const properties = this.runProperties(style, base)
    const directions = rtl ? ['\\ltrch', '\\rtlch'] : ['\\rtlch', '\\ltrch']
    return directions.map(direction => direction + properties).join('')
  }

  private runProperties(style: RunStyle, base?: HeadingFacts): string {
    // The run's own style comes first, then the heading's, then the design's. The same order holds
    // for size.
    const font = this.tables.font(
      style.code ? CODE_FONT : (style.font ?? base?.font ?? this.design.fonts.body),
    )
    const usual = this.noteKind ? NOTE_SIZE / 2 : this.design.bodySize
    const size = Math.round((style.size ?? base?.pt ?? usual) * 2)
    // A link without a color of its own takes that of links, even in a heading that has one.
    const color = style.color ?? (style.href ? this.design.colors.hlink.slice(1) : base?.color)
    const isLined = style.underline || style.href || base?.underline
    // Off is written out for bold and italic, so a run with `bold: false` stays light in a bold
    // heading. Likewise, a `letterCase` that is not in CASES ends the heading's capitals.
    return [
      `\\f${font}\\af${font}\\fs${size}\\afs${size}`,
      (style.bold ?? base?.bold) ? '\\b\\ab' : '\\b0\\ab0',
      (style.italic ?? base?.italic) ? '\\i\\ai' : '\\i0\\ai0',
      isLined ? (UNDERLINES[style.line ?? ''] ?? '\\ul') : '',
      style.strike ? '\\strike' : '',
      style.sub ? '\\sub' : '',
      style.sup ? '\\super' : '',
      EFFECTS[style.effect ?? ''] ?? '',
      CASES[style.letterCase ?? (base?.caps ? 'caps' : '')] ?? '',
      color ? `\\cf${this.tables.color(color)}` : '',
      style.highlight ? `\\chcbpat${this.tables.color(style.highlight)}` : '',
    ].join('')
  }
}

/**
 * A picture with a numeric `posX` has its own place on the page and is left to `placedPicture`.
 */
const standsBeside = ({ type, attrs }: NodeJson) =>
  type === 'image' && (attrs?.wrap === 'left' || attrs?.wrap === 'right') && typeof attrs.posX !== 'number'

function linked(run: string, { href }: RunStyle): string {
  if (!href) return run
  // A quotation mark would end the field's argument early. An address such as `#top` leads into
  // the document and becomes `\\l "top"`, where the doubled backslash is how the file spells a
  // single one.
  const address = escapeRtf(href.replaceAll('"', ''))
  const target = address.startsWith('#') ? `\\\\l "${address.slice(1)}"` : `"${address}"`
  return field(`HYPERLINK ${target}`, run)
}

/** With its replies, which the format has no place for, below its words. */
function comment(number: number, { author, text, createdAt, replies }: CommentThread): string {
  const lines = [...text.split('\n'), ...replies.map(reply => `${reply.author}: ${reply.text}`)]
  // The spread takes a whole first character, also one made of two code units. An empty author
  // gives `Q`.
  const [name, initial] = [author, [...author][0] ?? 'Q'].map(escapeRtf)
  const date = createdAt ? `{\\*\\atndate ${packedDate(new Date(createdAt))}}` : ''
  const words = lines.map(line => `\\pard\\plain${hasRtlLetters(line) ? '\\rtlpar' : ''} ${escapeRtf(line)}`)
  return [
    `{\\*\\atrfend ${number}}{\\*\\atnid ${initial}}{\\*\\atnauthor ${name}}\\chatn`,
    `{\\*\\annotation{\\*\\atnref ${number}}${date}${words.join('\\par ')}}`,
  ].join('')
}

/** Minutes, hours, days, months and years since 1900, each in some bits of one number. */
const packedDate = (date: Date): number =>
  date.getMinutes() +
  date.getHours() * 2 ** 6 +
  date.getDate() * 2 ** 11 +
  (date.getMonth() + 1) * 2 ** 16 +
  (date.getFullYear() - 1900) * 2 ** 20

function withoutTables(node: NodeJson): NodeJson[] {
  // Any other node is kept, with tables taken out at every depth below it. One without `content`
  // doesn't gain the key.
  if (node.type !== 'table')
    return [{ ...node, ...(node.content && { content: node.content.flatMap(withoutTables) }) }]
  // Leaves the blocks of the cells in reading order, row by row; tables inside cells dissolve the
  // same way.
  return (node.content ?? []).flatMap(row =>
    (row.content ?? []).flatMap(cell => (cell.content ?? []).flatMap(withoutTables)),
  )
}
