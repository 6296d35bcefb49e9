// The text of a paragraph: its runs and what stands between them, as inline nodes with their marks.
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import { controlFromFormField, controlFromWord, controlOf } from '../../../developer/model/wordControls'
import { ruleAgain } from '../../../mailings/model/fieldCodes'
import { switchesIn } from '../../../mailings/model/fieldSwitches'
import { type CitedWork, worksOf } from '../../../references/model/citedTogether'
import type { MarkJson, NodeJson } from '../../../schema/json'
import { letteredSide, type Side } from '../../../schema/sides'
import { CODE_FONT, hasRtlLetters } from '../../cssTerms'
import { TABLE_RESULT } from '../../tableResults'
import { readEquation } from '../equations'
import { CODE_STYLE } from '../names'
import { type Box, drawnObject, isLinkedPicture, isPicture } from './drawings'
import { allNamed, child, type Element, firstBelow, isTrue, valueIn } from './elements'
import {
  documentField,
  fieldNode,
  headField,
  isWorkedOut,
  mergeFieldName,
  pageField,
  tableResult,
  textOfCode,
  withResult,
} from './fields'
import { isKeptBookmark, WEB } from './links'
import { marksFor, rangeMarks, revisionMarks, sameMarks, withAutomaticColor } from './marks'
import { noteContent } from './notes'
import { OpenFields } from './openFields'
import { layOver, type ParaProps, type RunProps, readRunProps } from './properties'
import { inside, lineAt, type Reading } from './reading'
import { withoutRepeats } from './repeatedFields'
import { revisionFrom } from './revisions'
import { signText } from './symbols'

/** The text up to the next block that stands inside the paragraph, and the one before it: a break, a table of contents. */
export interface Part {
  /**
   * Missing on the first part, and on one begun by a page or column break while the place has a
   * depth: there the text is divided but the break itself is not kept.
   */
  before?: NodeJson
  content: NodeJson[]
  /** Its words that wait to be written over. */
  prompt?: string
}

/**
 * `parts` has at least one entry, also for an empty paragraph, because the reader starts with one.
 */
export interface InlineText {
  parts: Part[]
  /** Text boxes anchored here: they follow the paragraph. */
  boxes: Box[]
}

/**
 * Bookmarks and the links to them are cut to the same length. If only one side were cut, a link to
 * a longer name would no longer meet its bookmark.
 */
const LONGEST_NAME = 40
const bookmark = (name: string): NodeJson | null =>
  isKeptBookmark(name) ? { type: 'bookmark', attrs: { name: name.slice(0, LONGEST_NAME) } } : null

/**
 * The word has to open the code, in either case and after any blanks. The `\b` keeps longer words
 * out: `SET x` matches, `SETTING` does not.
 */
const ASKING = /^\s*(FILLIN|ASK|SET)\b/i
/**
 * About 1.4 cm, at 360,000 EMU to the centimetre.
 */
const FIRST_LINES = 500_000 // EMU
/**
 * Written in lower case because they are compared with the first name in a style's chain, which is
 * also compared with a lower-cased name for code.
 */
const LINK_STYLES = ['hyperlink', 'followedhyperlink', 'internet link', 'visited internet link']
export function readInline(p: XmlElement, reading: Reading, baseRun: RunProps, para: ParaProps): InlineText {
  const reader = new InlineReader(reading, baseRun, para, p)
  // Taking them out of the list gives these bookmarks to this paragraph alone; left in, they would
  // be added again by the next one. They go in before the walk so that they stand ahead of its
  // text.
  for (const element of reading.bookmarks.splice(0)) reader.addBookmarkBefore(element)
  reader.walk(p)
  return { parts: reader.parts, boxes: reader.boxes }
}

type Walk = (reader: InlineReader, element: XmlElement) => void

const whatIsInside: Walk = (reader, element) => reader.walk(element)

/** What stands in a paragraph beside its runs. Anything else is passed over with its content. */
const WALKS: Record<string, Walk> = {
  r: (reader, element) => reader.readRun(element),
  hyperlink: (reader, element) => reader.readLink(element),
  fldSimple: (reader, element) => reader.readSimpleField(element),
  ins: (reader, element) => reader.readRevision(element, 'inserted'),
  // A move is read as two separate revisions, a deletion where the text was and an insertion where
  // it went; nothing ties the two together.
  moveTo: (reader, element) => reader.readRevision(element, 'inserted'),
  del: (reader, element) => reader.readRevision(element, 'deleted'),
  moveFrom: (reader, element) => reader.readRevision(element, 'deleted'),
  smartTag: whatIsInside,
  customXml: whatIsInside,
  dir: whatIsInside,
  bdo: whatIsInside,
  sdtContent: whatIsInside,
  AlternateContent: (reader, element) => reader.readChoice(element),
  sdt: (reader, element) => {
    // The side is passed as a function, so the letters of the whole paragraph are gathered only if
    // the control asks for them.
    const control = reader.isInBand
      ? null
      : (controlFromWord(element, () => reader.side) ?? reader.pictureControl(element))
    // A control stands for all that it holds, so its content is not walked. While muted the
    // content is walked instead: nothing is added, but the field character that ends the table may
    // be in there and has to be met.
    if (control && !reader.isMuted) reader.addControl(control, element)
    else {
      reader.walk(child(element, 'sdtContent') ?? element)
      reader.notePrompt(element)
    }
  },
  oMath: (reader, element) => reader.addEquation(element),
  oMathPara: whatIsInside,
}

type RunWalk = (reader: InlineReader, element: XmlElement, run: Run) => void
const sign: RunWalk = (reader, element, run) => reader.addText(signText(element), run)
const written: RunWalk = (reader, element, run) => {
  const text = textIn(element)
  // The blank after a note's own number belongs to the number, also in a run of its own.
  if (reader.isAtNumber && !text.trim()) return
  reader.addText(text, run)
}
const fieldCode: RunWalk = (reader, element) => reader.addCode(textIn(element))
const object: RunWalk = (reader, element) => reader.readObject(element)
const lineBreak: RunWalk = (reader, element) => reader.addBreak(attribute(element, 'type'))
const note: RunWalk = (reader, element, run) => reader.addNote(element, run)

/** What stands in a run. Anything else shows nothing. */
const RUN_WALKS: Record<string, RunWalk> = {
  t: written,
  delText: written,
  tab: (reader, _element, run) => reader.addTab(run),
  ptab: (reader, _element, run) => reader.addTab(run),
  br: lineBreak,
  cr: lineBreak,
  softHyphen: sign,
  noBreakHyphen: sign,
  sym: sign,
  ruby: (reader, element) => reader.readRuby(element),
  fldChar: (reader, element, run) => reader.readFieldChar(element, run),
  instrText: fieldCode,
  delInstrText: fieldCode,
  drawing: object,
  pict: object,
  object,
  AlternateContent: object,
  footnoteReference: note,
  endnoteReference: note,
  commentReference: (reader, element) => reader.noteComment(attribute(element, 'id')),
}

/**
 * Still read in a hidden run. Skipping a begin or an end would leave the open fields out of step
 * with the paragraph.
 */
const FIELD_PARTS = ['fldChar', 'instrText', 'delInstrText']

/**
 * What the readers of a run's pieces need from it. The marks are worked out once per run and
 * shared by its pieces, so they are copied before they go into a node.
 */
interface Run {
  marks: readonly MarkJson[]
}

/**
 * Reads one paragraph, adding to the end of the last part. What outlasts a paragraph, such as open
 * comment ranges and the muted table, is kept on `reading`, since each paragraph gets a reader of
 * its own.
 */
class InlineReader {
  readonly parts: Part[] = [{ content: [] }]
  readonly boxes: Box[] = []
  /**
   * The callback gets a field's code and answers with the node put into the text for it, or null
   * if the code gives none.
   */
  private readonly fields = new OpenFields((code, marks) => this.placeField(code, marks))
  /**
   * The address of the link element being read, or empty outside one. It goes before an address
   * that comes from an open field.
   */
  private href = ''
  /** Right behind the number that a note begins with. */
  isAtNumber = false
  /** The innermost element being read. */
  private source: XmlElement | undefined
  /**
   * The outermost set of alternatives being read, if there is one; what is noted for the sources
   * then counts for it and not for the element inside.
   */
  private choice: XmlElement | undefined

  constructor(
    private readonly reading: Reading,
    private readonly baseRun: RunProps,
    private readonly para: ParaProps,
    private readonly paragraph: XmlElement,
  ) {}

  /** Inside a table of contents, whose lines are made anew. */
  get isMuted(): boolean {
    return this.reading.place.table?.isMuted === true
  }

  get isInBand(): boolean {
    return this.reading.inBand
  }

  /** Which way the line runs, by its letters. */
  get side(): Side {
    const text = allNamed(this.paragraph, 't').map(textIn).join('')
    // The letters decide first, then the paragraph's own setting, then the document. A setting of
    // false also decides: a paragraph without letters and with `bidi` false runs left to right
    // even in a mostly right-to-left document.
    return letteredSide(null, text) ?? ((this.para.bidi ?? this.reading.mostlyRtl) ? 'rtl' : 'ltr')
  }

  /**
   * Covers both reasons to add nothing. `addText` has to tell them apart, because a hiding field
   * still collects its text while a muted table drops it.
   */
  private get isSilent(): boolean {
    return this.isMuted || this.fields.isHiding
  }

  walk({ children }: XmlElement): void {
    for (const inner of this.reading.dialect.repeatsFields ? withoutRepeats(children) : children) {
      if (typeof inner === 'string') continue
      this.source = inner
      // Has to happen besides `readRange` below: the range is opened there, but where a node
      // stands for the text, the comment must also be tied to that node.
      if (inner.local === 'commentRangeStart') this.noteUnseen(attribute(inner, 'id'))
      // `hasOwn` keeps an element whose name is also a member of every object, such as
      // `constructor`, from being looked up as a reader.
      if (Object.hasOwn(WALKS, inner.local)) WALKS[inner.local](this, inner)
      else if (!readRange(inner, this.reading) && inner.local === 'bookmarkStart' && !this.isMuted)
        this.addBookmark(attribute(inner, 'name'))
    }
  }

  /** Its forms are written, or taken out, together. */
  readChoice(element: XmlElement): void {
    // With one set inside another, `??=` keeps the outer one, and putting `around` back restores
    // it after the inner one and clears it after the outer.
    const around = this.choice
    this.choice ??= element
    // `Fallback` is read only if there is no `Choice`, so that the same content does not come
    // twice.
    this.walk(child(element, 'Choice') ?? child(element, 'Fallback') ?? element)
    this.choice = around
  }

  private get noted(): XmlElement | undefined {
    return this.choice ?? this.source
  }

  private addBookmark(name: string): void {
    const node = bookmark(name)
    if (!node) return
    // It does not go through `add`: a bookmark is kept even while a field hides its text, does not
    // count as a field's result, and leaves `isAtNumber` as it is. It carries marks for revisions,
    // not for comment ranges.
    const marks = revisionMarks(this.reading.place)
    const added = marks.length ? { ...node, marks } : node
    this.parts.at(-1)!.content.push(added)
    this.noteObject(added)
  }

  /** One that the file has in front of the paragraph. */
  addBookmarkBefore(element: XmlElement): void {
    const node = bookmark(attribute(element, 'name'))
    if (!node) return
    // Several keep their order, as each is pushed behind the last before anything of the paragraph
    // is read.
    this.parts[0].content.push(node)
    this.reading.place.sources?.addFirst(element, node)
  }

  private noteObject(node: NodeJson): void {
    if (this.noted) this.reading.place.sources?.addObject(this.noted, node)
  }

  /** An object in the text. It carries the ranges it lies in; of the look, only a field has one. */
  add(node: NodeJson, marks: readonly MarkJson[] = rangeMarks(this.reading)): void {
    if (this.isSilent) return
    this.isAtNumber = false
    this.fields.noteResult()
    // With marks, what goes in is a copy. A caller that has to hold on to the node must take it
    // from the end of `content`, as `addEquation` and `placeField` do.
    const added = marks.length ? { ...node, marks: [...marks] } : node
    this.parts.at(-1)!.content.push(added)
    this.noteObject(added)
  }

  addText(text: string, { marks }: Run): void {
    // Asks for `isMuted` and not `isSilent`, so that text under a hiding field gets as far as
    // `addHidden`.
    if (!text || this.isMuted) return
    this.isAtNumber = false
    if (this.fields.isHiding) {
      // A number looks as its last showing did.
      const isNumber = this.reading.inBand || this.fields.shownNode?.type === TABLE_RESULT
      this.fields.addHidden(text, isNumber ? marks : [])
      return
    }
    this.fields.noteResult()
    const { content } = this.parts.at(-1)!
    const last = content.at(-1)
    // Neighbours that look the same become one node: "Hel" and "lo" from two runs give "Hello".
    // The sources are still told 3 and 2 letters, each for its own element.
    if (last?.type === 'text' && sameMarks(last.marks, marks)) last.text += text
    else content.push({ type: 'text', text, ...(marks.length && { marks: [...marks] }) })
    if (this.noted) this.reading.place.sources?.addLetters(this.noted, text.length)
    if (!this.reading.place.inNote) this.reading.pointComments.follow(content.at(-1)!)
  }

  noteComment(number: string): void {
    const { comments, pointComments, place } = this.reading
    const thread = comments.get(number)
    // The last piece of text in this part, which may lie before an object. In a note there is
    // none.
    const before = place.inNote ? undefined : this.parts.at(-1)!.content.findLast(({ text }) => text)
    // `noteUnseen` comes first because it may settle the matter: where a node stands for the text,
    // the comment goes on that node and not on a point in the text.
    if (thread && !this.noteUnseen(number)) pointComments.note(thread.id, before)
  }

  /** A comment on text for which a node stands here is one on that. */
  private noteUnseen(number: string): boolean {
    const { comments, pointComments, place } = this.reading
    const thread = comments.get(number)
    const node = place.table?.isMuted ? place.table.contents : this.fields.shownNode
    if (thread && node) pointComments.noteOn(thread.id, node)
    return node !== undefined
  }

  addTab(run: Run): void {
    if (this.fields.isInCode) {
      this.fields.addCode('\t')
      return
    }
    const { stops = [], tabLeader } = this.para
    const { place, dialect } = this.reading
    // The stretch between words and their page, which ends where the text does.
    const [stop] = stops
    // The right stop has to be the only one and less than 1 away from the end of the line, which
    // allows for rounding: 451.3 against 451 passes, 440 does not.
    const isLineEnd =
      stops.length === 1 && stop.align === 'right' && Math.abs(stop.at - lineAt(this.reading)) < 1
    // In a table of contents any tab becomes a leader tab. In silence the tab goes on to `addText`
    // instead, so that a hiding field gets it as part of its text.
    if ((place.table || (dialect.leadsToLineEnd && tabLeader && isLineEnd)) && !this.isSilent)
      this.add({ type: 'leaderTab', attrs: { leader: tabLeader ?? 'dot' } })
    else this.addText('\t', run)
  }

  addBreak(type: string): void {
    if (this.fields.isInCode) {
      this.fields.addCode('\n')
      return
    }
    if (this.isSilent) return
    // A break without a type, as from `cr`, ends the line and stays within the part. Page and
    // column breaks are blocks and begin a new part.
    if (type !== 'page' && type !== 'column') {
      this.add({ type: 'hardBreak' }, this.objectMarks())
      return
    }
    const before = this.revised({ type: type === 'page' ? 'pageBreak' : 'columnBreak' })
    this.parts.push({ content: [], ...(!this.reading.place.depth && { before }) })
    // At a depth the break is not in the result, so there is no node to note for the sources.
    if (!this.reading.place.depth) this.noteObject(before)
  }

  /** A block that stands in the text of its paragraph, with the revision of the text there. */
  private revised(block: NodeJson): NodeJson {
    const { inserted, deleted } = this.reading.place
    // Text that was inserted and then deleted counts as deleted. A block takes the revision as
    // JSON in an attribute, where text has it as a mark.
    const revision = deleted ? { kind: 'del', ...deleted } : inserted && { kind: 'ins', ...inserted }
    return revision ? { ...block, attrs: { ...block.attrs, trackBlock: JSON.stringify(revision) } } : block
  }

  addCode(text: string): void {
    this.fields.addCode(text)
  }

  addNote(reference: XmlElement, { marks }: Run): void {
    if (this.isSilent || this.reading.place.inNote) return
    const kind = reference.local === 'endnoteReference' ? 'endnote' : 'footnote'
    // A mark of the file's own choosing is not read; the note is added with a number all the same,
    // and the limit is reported.
    if (isTrue(attribute(reference, 'customMarkFollows'))) this.reading.limits.add('noteMarks')
    const content = noteContent(kind, attribute(reference, 'id'), this.reading)
    // Its number is black by itself, which nobody sees on a dark ground.
    const color = this.reading.place.isOnDark && marks.find(({ attrs }) => attrs?.color)?.attrs?.color
    // The id is made anew. The one in the file serves only to find the content of the note.
    this.add({ type: 'noteRef', attrs: { id: crypto.randomUUID(), kind, content } }, [
      ...(color ? [{ type: 'textStyle', attrs: { color } }] : []),
      ...rangeMarks(this.reading),
    ])
  }

  addEquation(element: XmlElement): void {
    if (this.isSilent) return
    const equation = readEquation(element)
    const { place, equations } = this.reading
    // Notes are texts of their own by the time that formulas get their pictures.
    if (place.inNote) {
      this.addText(equation.letters, { marks: rangeMarks(this.reading) })
      return
    }
    // The first properties with a `sz` decide. It counts half points, so 24 gives 12. If there is
    // none, the result is 0 or NaN, and the size of the paragraph's runs steps in.
    const size =
      Number(
        valueIn(
          allNamed(element, 'rPr').find(props => child(props, 'sz')),
          'sz',
        ),
      ) / 2 || this.baseRun.size
    const marks = rangeMarks(this.reading)
    // The usual size needs no mark, so one is added only where the formula differs from it.
    if (size && size !== this.reading.place.base.size)
      marks.push({ type: 'textStyle', attrs: { fontSize: `${size}pt` } })
    this.add(equation.node, marks)
    const { content } = this.parts.at(-1)!
    // Keeps the node that is in the content, not `equation.node`, which `add` may have copied to
    // give it marks; a later change to the original would not show.
    equations.push({ ...equation, node: content.at(-1)! })
  }

  readObject(element: XmlElement): void {
    if (this.isSilent) return
    const { boxes, picture, others } = drawnObject(element, this.reading)
    this.boxes.push(...boxes)
    this.reading.skipped.shapes += others
    if (boxes.length && this.reading.dialect.warns) this.reading.limits.add('boxPlaces')
    // The first fitting case wins: beside the top lines, in the text, a picture that cannot be
    // read, and last a shape that is counted as skipped. An object that gave boxes is in neither
    // of the last two.
    if (picture && this.isAtTop(element)) this.addFirst(picture)
    else if (picture) this.add(picture, this.objectMarks())
    else if (!boxes.length && isPicture(element))
      this.reading.limits.add(isLinkedPicture(element) ? 'linkedPictures' : 'pictureKinds')
    else if (!boxes.length) this.reading.skipped.shapes++
  }

  /** It stands beside the first lines of its paragraph, wherever in its text it is anchored. */
  private isAtTop(element: XmlElement): boolean {
    const anchor = firstBelow(element, 'anchor')
    const place = child(anchor, 'positionV')
    // Without an offset, as when the position is given by alignment, it counts as 0 and so as near
    // the top.
    const [text = '0'] = firstBelow(place, 'posOffset')?.children ?? []
    return (
      this.reading.dialect.anchorsAnywhere &&
      !this.para.numId &&
      ['Square', 'Tight', 'Through'].some(kind => child(anchor, `wrap${kind}`)) &&
      ['paragraph', 'line'].includes(attribute(place, 'relativeFrom')) &&
      Number(text) < FIRST_LINES
    )
  }

  private addFirst(picture: NodeJson): void {
    const marks = this.objectMarks()
    const node = marks.length ? { ...picture, marks } : picture
    const { content } = this.parts[0]
    // Goes behind the images already at the front, so that several keep their order: with two
    // images and then text it is put at index 2. If there are only images, or nothing, it goes to
    // the end.
    const others = content.findIndex(one => one.type !== 'image')
    content.splice(others < 0 ? content.length : others, 0, node)
    if (this.source) this.reading.place.sources?.addFirst(this.source, node)
  }

  notePrompt(sdt: XmlElement): void {
    // Called after the walk, so the words are also in the content, and the prompt is set on the
    // part that is last by then.
    if (child(child(sdt, 'sdtPr'), 'showingPlcHdr'))
      this.parts.at(-1)!.prompt = allNamed(sdt, 't').map(textIn).join('')
  }

  /** LibreOffice puts the edges of ranges into the control, around its words. */
  addControl(control: NodeJson, sdt: XmlElement): void {
    // The content of a control is not walked, so its range edges are read here. Starts have to
    // come before `add` and ends after it, or the control would not get the marks of those ranges.
    for (const start of allNamed(sdt, 'commentRangeStart', 'permStart')) readRange(start, this.reading)
    const isPrompt = child(child(sdt, 'sdtPr'), 'showingPlcHdr') !== undefined
    const [run] = isPrompt ? [] : allNamed(child(sdt, 'sdtContent') ?? sdt, 'r')
    // Without a run, or with a prompt, this is undefined, and `add` falls back on the open ranges
    // alone.
    this.add(control, run && this.runLook(run).marks)
    for (const end of allNamed(sdt, 'commentRangeEnd', 'permEnd')) readRange(end, this.reading)
  }

  /** Only this program's own: it has no size of its own, which a picture from Word would lose. */
  pictureControl(sdt: XmlElement): NodeJson | null {
    const properties = child(sdt, 'sdtPr')
    if (!this.reading.dialect.keepsControls || !properties || !child(properties, 'picture') || this.isMuted)
      return null
    const [drawing] = allNamed(sdt, 'drawing')
    // Without a drawing the value is empty and the control is made without a picture. A drawing
    // that yields no address gives undefined, and the element is then read as plain content.
    const value = drawing ? drawnObject(drawing, this.reading).picture?.attrs?.src : ''
    return value === undefined ? null : controlOf(properties, { kind: 'picture', value })
  }

  private objectMarks(): MarkJson[] {
    const href = this.href || this.fields.href
    const marks = rangeMarks(this.reading)
    return href ? [{ type: 'link', attrs: { href } }, ...marks] : marks
  }

  /** Words with others above them, which tell how they are read. */
  readRuby(element: XmlElement): void {
    // Only the base is walked. The words above it are left out, which is why the limit is
    // reported.
    if (!this.isSilent && child(element, 'rt')) this.reading.limits.add('rubyText')
    this.walk(child(element, 'rubyBase') ?? element)
  }

  readRevision(element: XmlElement, kind: 'inserted' | 'deleted'): void {
    inside(this.reading, { [kind]: revisionFrom(element) }, () => this.walk(element))
  }

  readLink(element: XmlElement): void {
    const before = this.href
    // An empty address does not stop the words: they are read as text, and take the address of an
    // open field if there is one.
    this.href = this.addressOf(element)
    this.walk(element)
    this.href = before
  }

  private addressOf(element: XmlElement): string {
    const anchor = attribute(element, 'anchor')
    const target = this.reading.place.relationships.get(attribute(element, 'id'))?.target ?? ''
    // Without a target the link leads into the document, by the name of a bookmark that is kept.
    if (!target) return isKeptBookmark(anchor) ? `#${anchor.slice(0, LONGEST_NAME)}` : ''
    if (!WEB.test(target)) return ''
    // The anchor is added only to a target that has no `#` yet; otherwise the target stays as it
    // is and the anchor is dropped.
    return anchor && !target.includes('#') ? `${target}#${anchor}` : target
  }

  readSimpleField(element: XmlElement): void {
    // The whole field is one element here, so it does not pass through `OpenFields`. With a node,
    // its words become that node's result; without one, they are read as ordinary text.
    const node = this.fieldNode(attribute(element, 'instr'))
    const [run] = allNamed(element, 'r')
    const marks = run && this.runLook(run).marks
    if (node) this.add(withResult(node, allNamed(element, 't').map(textIn).join('')), marks)
    else this.walk(element)
  }

  private fieldNode(code: string): NodeJson | null {
    const name = mergeFieldName(code)
    const switches = name ? switchesIn(code) : ''
    // Comes before the tests below, so a merge field is kept in tables of contents and in bands as
    // well.
    if (name) return { type: 'mergeField', attrs: { name, ...(switches && { switches }) } }
    const { table, formula, inNote } = this.reading.place
    if (table || !code.trim()) return null
    if (formula?.code === code && !inNote) return tableResult(formula)
    // In a band only these two kinds give a node; any other field leaves its shown words.
    if (this.reading.inBand)
      return pageField(code) ?? headField(code, style => this.reading.headings.levelNamed(style))
    // Elsewhere than in a merge, what somebody answered is part of the text.
    if (ASKING.test(code) && !this.reading.asksInMerge()) return null
    const node = fieldNode(code, this.reading.mergeValueNames)
    const { sourceTags } = this.reading
    // If the tags of the sources are not given, nothing counts as unknown. Otherwise one unknown
    // work is enough to leave the whole citation as text.
    const isUnknown = ({ tag }: CitedWork) => sourceTags?.has(tag) === false
    if (node?.type === 'citation' && worksOf(node.attrs ?? {}).some(isUnknown)) return null
    return node ?? (this.reading.dialect.keepsFields ? documentField(code) : null)
  }

  readFieldChar(element: XmlElement, { marks }: Run): void {
    const { table } = this.reading.place
    // The table's first and last field characters are told by identity, so those of fields between
    // them do not switch the muting.
    if (table?.spec.kind === 'toc' && (element === table.begin || element === table.end)) {
      table.isMuted = element === table.begin
      const { levels, showPages, atEnd } = table.spec
      const { tabLeader: leader } = this.para
      const attrs = {
        title: '',
        levels,
        showPages,
        ...(!atEnd && { rightAlign: false }),
        ...(leader && { leader }),
        ...(marks.some(({ type }) => type === 'bold') && { boldFirst: true }),
      }
      if (table.isMuted) {
        const before = this.revised({ type: 'tableOfContents', attrs })
        // The node is kept so that comments on the muted lines can be put on it.
        table.contents = before
        this.parts.push({ before, content: [] })
        this.noteObject(before)
      }
      return
    }
    if (this.isMuted) return
    const type = attribute(element, 'fldCharType')
    if (type === 'begin') {
      const { isForm, inBand, place } = this.reading
      const isFilledIn = isForm && !inBand && !place.inNote
      const control = controlFromFormField(element, isFilledIn ? plainResult(this.paragraph, element) : null)
      // Goes in before `begin`, so that only the fields around this one can silence the control.
      if (control && !this.fields.isInCode)
        this.add(control, control.attrs?.kind === 'text' ? marks : rangeMarks(this.reading))
      this.fields.begin(control !== null)
    } else if (type === 'separate') this.fields.separate(marks)
    else if (type === 'end') {
      const code = this.fields.end(marks)
      // Asked after the field is closed, so `isSilent` speaks of the fields around it and not of
      // this one.
      if (code === undefined || this.isSilent) return
      this.addText(textOfCode(code), { marks })
      if (isWorkedOut(code)) this.reading.limits.add('workedOut')
    }
  }

  private placeField(code: string, marks: readonly MarkJson[]): NodeJson | null {
    // `source` is the field character being read, so the words are those right behind it. They are
    // gathered only if `ruleAgain` asks for them.
    const node = this.fieldNode(ruleAgain(code, () => wordsUpToMark(this.paragraph, this.source)))
    if (!node) return null
    this.add(node, marks)
    return this.parts.at(-1)!.content.at(-1)!
  }

  readRun(element: XmlElement): void {
    const { marks, look } = this.runLook(element)
    const run: Run = { marks }
    const isHidden = look.vanish && this.reading.dialect.hidesText
    if (look.vanish) this.noteHidden(element)
    if (look.hasFrame && !this.isSilent) this.reading.limits.add('borderLines')
    for (const inner of element.children) {
      if (typeof inner === 'string') continue
      // Entries of an index and the like are fields, which Word hides by themselves.
      if (isHidden && !FIELD_PARTS.includes(inner.local)) continue
      this.source = inner
      // Set here and cleared by the next text or object added, so that `written` can drop the
      // blank between them, even in a later run.
      if (inner.local === 'footnoteRef' || inner.local === 'endnoteRef') this.isAtNumber = true
      if (Object.hasOwn(RUN_WALKS, inner.local)) RUN_WALKS[inner.local](this, inner, run)
    }
  }

  private noteHidden(run: XmlElement): void {
    const text = this.isSilent ? '' : allNamed(run, 't').map(textIn).join('')
    // A file that is written anew would lose it.
    if (text.trim()) this.reading.limits.add(this.reading.dialect.hidesText ? 'hiddenText' : 'nowShown')
  }

  private runLook(run: XmlElement): { marks: MarkJson[]; look: RunProps } {
    const { reading } = this
    const rPr = child(run, 'rPr')
    const rtl = this.para.bidi === true && !isLatin(run)
    const href = this.href || this.fields.href
    const style = reading.styles.resolve(valueIn(rPr, 'rStyle'))
    const isCode = style.chain[0] === CODE_STYLE.name.toLowerCase()
    // In a link the editor gives the look that the style gives in Word.
    const isLink = href && LINK_STYLES.includes(style.chain[0])
    const lookOf = (props: Element) => {
      const own = readRunProps(props, reading.theme)
      // Each layer covers the one before: the paragraph's runs, the character style, the run's own
      // properties. With sizes 11, 14 and 12 the result is 12.
      const look = layOver(layOver({ ...this.baseRun }, isLink ? {} : style.run), own)
      return isLink ? look : withAutomaticColor(look, this.para, reading)
    }
    const marksOf = (look: RunProps) => {
      const marks = marksFor(
        look,
        rtl,
        isCode ? { ...reading.place.base, font: CODE_FONT } : reading.place.base,
      )
      return isCode ? [...marks, { type: 'code' }] : marks
    }
    const look = lookOf(rPr)
    const marks = marksOf(look)
    if (href) marks.push({ type: 'link', attrs: { href } })
    marks.push(...rangeMarks(reading))
    const change = child(rPr, 'rPrChange')
    if (change) {
      // The earlier look takes the same path as the present one, so both are told as marks against
      // the same base. Links and ranges are not part of it.
      const before = JSON.stringify(marksOf(lookOf(child(change, 'rPr'))))
      marks.push({ type: 'formatChange', attrs: { ...revisionFrom(change), before } })
    }
    const language = this.languageOf(rPr)
    if (language) marks.push({ type: 'proofLanguage', attrs: language })
    return { marks, look }
  }

  private languageOf(rPr: Element): { lang: string; noProof: boolean } | null {
    const noProof = child(rPr, 'noProof') !== undefined
    const own = this.reading.dialect.tellsLanguages ? child(rPr, 'lang') : undefined
    const [latin, arabic] = [attribute(own, 'val'), attribute(own, 'bidi')]
    const lang = latin && arabic ? '' : latin || arabic // both stand only on fields
    return noProof || lang ? { lang, noProof } : null
  }
}

/** What stands in the runs of the paragraph behind an element of one. */
function partsAfter(paragraph: XmlElement, element: Element): XmlElement[] {
  // The pieces of all runs form one list, since a field's characters, code and words often stand
  // in different runs.
  const parts = allNamed(paragraph, 'r').flatMap(run =>
    elementsIn(run).filter(({ local }) => local !== 'rPr'),
  )
  // Elements are compared by identity. One that is not found gives -1 + 1 = 0, and so the whole
  // list.
  return parts.slice(parts.findIndex(part => part === element) + 1)
}

/** From where a field begins to show them to its end, or to a field in them. */
function wordsUpToMark(paragraph: XmlElement, separate: Element): string {
  const rest = partsAfter(paragraph, separate)
  const end = rest.findIndex(({ local }) => local === 'fldChar')
  // If no field character follows, `end` is -1 and the answer is empty, as `Math.max` makes it
  // `slice(0, 0)`; -1 itself would take all but the last piece.
  return rest.slice(0, Math.max(0, end)).map(textIn).join('')
}

/** The words that a field shows; null for one that holds more, or that ends in another paragraph. */
function plainResult(paragraph: XmlElement, begin: XmlElement): string | null {
  const rest = partsAfter(paragraph, begin)
  const end = rest.findIndex(({ local }) => local === 'fldChar')
  // The next field character is already the end, so the field has no result.
  if (attribute(rest[end], 'fldCharType') === 'end') return ''
  const result = rest.slice(end + 1)
  // For code, separator, two `t` and end, `end` is 1 and `last` is 2, so both texts are joined. A
  // tab, a break or another field among the words stops the search at something other than an end,
  // which gives null.
  const last = result.findIndex(({ local }) => local !== 't')
  const isWhole =
    attribute(rest[end], 'fldCharType') === 'separate' && attribute(result[last], 'fldCharType') === 'end'
  return isWhole ? result.slice(0, last).map(textIn).join('') : null
}

/** Latin words among Arabic ones have the font and size that the file gives Latin text. */
function isLatin(run: XmlElement): boolean {
  const text = run.children
    .map(one => (typeof one !== 'string' && one.local === 't' ? textIn(one) : ''))
    .join('')
  // One Latin letter is enough, but a single right-to-left letter rules it out. A run of digits
  // alone is not Latin and follows the paragraph.
  return /[a-z]/i.test(text) && !hasRtlLetters(text)
}

/** Ranges begin and end in the text or between paragraphs. Tells whether the element was an edge of one. */
export function readRange(element: XmlElement, reading: Reading): boolean {
  const id = attribute(element, 'id')
  const thread = reading.comments.get(id)?.id
  switch (element.local) {
    case 'commentRangeStart':
      if (thread) reading.activeComments.add(thread)
      // True also for a comment that is not known, so that the caller does not take the edge for
      // something else.
      return true
    case 'commentRangeEnd':
      if (thread) reading.activeComments.delete(thread)
      return true
    case 'permStart':
      // Kept by the file's own id, where comments are kept by the id of their thread.
      reading.exceptions.add(id)
      return true
    case 'permEnd':
      reading.exceptions.delete(id)
      return true
    default:
      return false
  }
}
