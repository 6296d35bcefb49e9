// The inline content of a paragraph as runs, with the links, comments, revisions and permissions around them.
import { escapeXml } from '../../../../office'
import { CONTROL_PLACEHOLDER } from '../../../developer/model/controls'
import { controlPropsXml } from '../../../developer/model/wordControls'
import { mergeInstruction } from '../../../mailings/model/fieldCodes'
import { isMergeNode } from '../../../mailings/model/mergeNodes'
import { KEPT_IN, marksOf } from '../../../schema/inlineFormat'
import type { MarkJson, NodeJson } from '../../../schema/json'
import { displayValue, mergeFieldLabel } from '../../../schema/plainText'
import { partsBySide, runSides } from '../../runSides'
import { codeOfResult, TABLE_RESULT } from '../../tableResults'
import { HIDDEN_MARK } from '../names'
import { NAMESPACES, type Scope } from './context'
import { complexField, isWordField, type RunForm, runXml, textRun, wordField } from './fields'
import { imageRun } from './pictures'
import { fonts, type Props, runOptions, runProps, value } from './props'
import { formerLook, isRevised, type RunRevision, revisedXml, revisionOf } from './revisions'

/** A node to write, or a part of its text: a code block's lines cut their text nodes. */
export interface Piece {
  node: NodeJson
  text?: string
  isFirst?: boolean // false for a later part of the same node
  isLast?: boolean
  /** Of its letters, as `runSides` tells them for the whole line. */
  sides?: readonly boolean[]
}

/** Pieces of one line that know how their letters run. */
export function withSides(pieces: readonly Piece[], rtl: boolean): Piece[] {
  const textOf = (piece: Piece) => lettersIn(piece) ?? OBJECT
  const sides = runSides(pieces.map(textOf).join(''), rtl)
  let at = 0
  return pieces.map(piece => {
    const start = at
    at += textOf(piece).length
    return { ...piece, sides: sides.slice(start, at) }
  })
}

/** Cut behind so many letters. */
export function partedPieces(pieces: readonly Piece[], at: number): [before: Piece[], behind: Piece[]] {
  const before: Piece[] = []
  const behind: Piece[] = []
  let left = at
  for (const piece of pieces) {
    const text = lettersIn(piece) ?? ''
    if (left <= 0) behind.push(piece)
    else if (text.length <= left) before.push(piece)
    else {
      const { sides } = piece
      before.push({ ...piece, text: text.slice(0, left), sides: sides?.slice(0, left), isLast: false })
      behind.push({ ...piece, text: text.slice(left), sides: sides?.slice(left), isFirst: false })
    }
    left -= text.length
  }
  return [before, behind]
}

/** Those that the file has as they are: of an object none. */
const lettersIn = ({ node: { type, attrs, text = '' }, text: part }: Piece): string | undefined =>
  type === TABLE_RESULT ? String(attrs?.cached) : type === 'text' ? (part ?? text) : undefined

const OBJECT = '\ufffc'
const FIRST_PERMISSION = 8001
const CONTROL_PICTURE_WIDTH = 160 // px
const GRAY = value('808080')
/** These stay inside a link; every other node ends it. */
const isLinked = (type: string) =>
  ['text', 'image', 'hardBreak'].includes(type) || isWordField(type) || isMergeNode(type)

/** With these in place of its own, wherever it has those. */
export function withMarks<Node extends NodeJson>(node: Node, marks: MarkJson[]): Node {
  const copy = Object.hasOwn(KEPT_IN, node.type) ? KEPT_IN[node.type] : undefined
  return { ...node, marks, ...(copy && node.attrs && { attrs: { ...node.attrs, [copy]: null } }) }
}

/** The bookmark of a reference is no change of the text: it encloses words that were there before. Around a note it stays with that. */
const isPlace = ({ type, attrs }: NodeJson, next?: NodeJson) =>
  type === 'bookmark' && String(attrs?.name).startsWith(HIDDEN_MARK) && next?.type !== 'noteRef'

export function inlineRuns(pieces: readonly Piece[], scope: Scope, look: Props = {}): string {
  const writer = new InlineWriter(scope, look)
  pieces.forEach((piece, i) => void writer.add(piece, pieces[i + 1]?.node))
  return writer.finish()
}

interface OpenRevision {
  revision: RunRevision
  runs: string[]
}

class InlineWriter {
  private readonly out: string[] = []
  private link: { href: string; runs: string[] } | null = null
  private revised: OpenRevision | null = null
  private permission = 0 // of the open range
  /** A bookmark that waits to enclose the note after it. */
  private bookmark = ''

  constructor(
    private readonly scope: Scope,
    private readonly look: Props,
  ) {}

  add(piece: Piece, next?: NodeJson): void {
    const { node, sides, isFirst = true, isLast = true } = piece
    const { comments, context } = this.scope
    const marks = marksOf(node)
    const isExcepted = marks.some(({ type }) => type === 'editException')
    if (isExcepted !== this.permission > 0) this.turnPermission(isExcepted)

    const opening = (isFirst && comments?.opening(node)) || ''
    if (opening) this.atParagraph(opening)

    const href = isLinked(node.type)
      ? String(marks.find(({ type }) => type === 'link')?.attrs?.href ?? '')
      : ''
    if (this.link && this.link.href !== href) this.closeLink()
    if (href && !this.link) {
      this.closeRevision()
      this.link = { href, runs: [] }
    }
    const revision = revisionOf(
      isPlace(node, next) ? marks.filter(({ type }) => type !== 'insertion') : marks,
    )
    if (this.revised && this.revised.revision.key !== revision.key) this.closeRevision()
    if (!this.revised && isRevised(revision)) {
      this.revised = { revision, runs: [] }
    }
    const form: RunForm = {
      props: { ...this.look, ...runOptions(marks) },
      more: formerLook(context, revision),
      deleted: revision.deleted !== undefined,
    }
    const written = lettersIn(piece)
    if (written) {
      const runs = sides
        ? partsBySide(written, sides).map(part => textRun(part.text, { ...form, rtl: part.rtl }))
        : [textRun(written, form)]
      if (node.type !== TABLE_RESULT) for (const run of runs) this.push(run)
      else this.push(resultXml(node, runs.join(''), form))
    } else this.push(this.nodeXml(node, form, next))

    const closing = (isLast && comments?.closing(node)) || ''
    if (closing) this.atParagraph(closing)
  }

  finish(): string {
    this.closeLink()
    this.closeRevision()
    if (this.permission) this.turnPermission(false)
    return this.out.join('')
  }

  private push(xml: string): void {
    const { runs } = this.revised ?? this.link ?? { runs: this.out }
    runs.push(xml)
  }

  private atParagraph(xml: string): void {
    this.closeLink()
    this.closeRevision()
    this.out.push(xml)
  }

  private closeRevision(): void {
    if (!this.revised) return
    const { revision, runs } = this.revised
    this.revised = null
    this.push(revisedXml(this.scope.context, revision, runs.join('')))
  }

  private closeLink(): void {
    if (!this.link) return
    this.closeRevision()
    const { href, runs } = this.link
    this.link = null
    const target = href.startsWith('#')
      ? `w:anchor="${escapeXml(href.slice(1))}"`
      : `r:id="${this.scope.part.link(href)}"`
    this.out.push(`<w:hyperlink ${target} w:history="1">${runs.join('')}</w:hyperlink>`)
  }

  private turnPermission(on: boolean): void {
    if (on) {
      this.permission = this.scope.context.ids.next('permission', FIRST_PERMISSION)
      this.atParagraph(`<w:permStart w:id="${this.permission}" w:edGrp="everyone"/>`)
    } else {
      this.atParagraph(`<w:permEnd w:id="${this.permission}"/>`)
      this.permission = 0
    }
  }

  private nodeXml(node: NodeJson, form: RunForm, next?: NodeJson): string {
    const { type, attrs = {} } = node
    if (type === 'hardBreak') return runXml('<w:br/>', form)
    // In received files they stand within paragraphs.
    if (type === 'pageBreak') return runXml('<w:br w:type="page"/>', form)
    if (type === 'columnBreak') return runXml('<w:br w:type="column"/>', form)
    if (type === 'image')
      return attrs.omml
        ? withLook(attrs.omml, form)
        : imageRun({ ...attrs, href: this.link?.href }, this.scope, form)
    if (type === 'bookmark') return this.bookmarkXml(String(attrs.name ?? ''), next)
    if (type === 'noteRef') return this.noteXml(attrs, form)
    if (type === 'leaderTab') return runXml('<w:tab/>', form)
    if (type === 'contentControl') return this.controlRuns(attrs, form)
    if (type === 'attachment') {
      return textRun(`[مرفق: ${attrs.name}]`, { ...form, props: { ...form.props, color: value('5E6B78') } })
    }
    if (isMergeNode(type)) {
      return complexField(mergeInstruction(node) ?? '', textRun(mergeFieldLabel({ type, attrs }), form), form)
    }
    return isWordField(type) ? wordField(node, form, this.revised !== null) : ''
  }

  private bookmarkXml(name: string, next?: NodeJson): string {
    if (!name) return ''
    if (next?.type === 'noteRef') {
      this.bookmark = name
      return ''
    }
    return bookmarked(this.scope, name, '')
  }

  private noteXml({ kind, content, cached }: Record<string, any>, form: RunForm): string {
    const { context, document } = this.scope
    const { notes } = context
    const isFootnote = kind !== 'endnote'
    const own = notes.reference(isFootnote ? 'footnote' : 'endnote', content, this.scope, form)
    const note = document && isFootnote && cached ? withShownNumber(own, String(cached)) : own
    const name = this.bookmark
    this.bookmark = ''
    return name ? bookmarked(this.scope, name, note) : note
  }

  /** Its text has no look of its own: the control gives it one. */
  private controlRuns(attrs: Record<string, any>, form: RunForm): string {
    return `<w:sdt>${controlPropsXml(attrs)}<w:sdtContent>${this.controlContent(attrs, form)}</w:sdtContent></w:sdt>`
  }

  private controlContent(attrs: Record<string, any>, form: RunForm): string {
    const shown = displayValue(attrs)
    if (attrs.kind === 'picture' && attrs.value) {
      return imageRun({ src: attrs.value, width: CONTROL_PICTURE_WIDTH }, this.scope, form)
    }
    if (attrs.kind === 'checkbox')
      return textRun(shown, { ...form, props: { ...form.props, ...fonts('MS Gothic') } })
    if (shown) return textRun(shown, form)
    const prompt = attrs.placeholder || CONTROL_PLACEHOLDER[attrs.kind] || CONTROL_PLACEHOLDER.text
    return textRun(prompt, { ...form, props: { ...form.props, color: GRAY } })
  }
}

/** Footnotes that count anew do so in Word and here alone. Other programs show the number as it stands. */
function withShownNumber(reference: string, number: string): string {
  const shown = reference.replace(
    /<w:footnoteReference( w:id="\d+")\/>/,
    `<w:footnoteReference w:customMarkFollows="1"$1/><w:t>${escapeXml(number)}</w:t>`,
  )
  return `<mc:AlternateContent><mc:Choice xmlns:w15="${NAMESPACES.w15}" Requires="w15">${reference}</mc:Choice><mc:Fallback>${shown}</mc:Fallback></mc:AlternateContent>`
}

/** Only Word and this program take the field where others would come to another result. */
function resultXml({ attrs = {} }: NodeJson, result: string, form: RunForm): string {
  const field = complexField(codeOfResult(attrs), result, form)
  return attrs.range
    ? field
    : `<mc:AlternateContent><mc:Choice xmlns:w15="${NAMESPACES.w15}" Requires="w15">${field}</mc:Choice><mc:Fallback>${result}</mc:Fallback></mc:AlternateContent>`
}

/** A formula as large as the text around it, and in its colour. */
function withLook(omml: string, { props = {} }: RunForm): string {
  const { color, sz, szCs } = props
  return omml.replaceAll('</w:rPr>', `${runProps({ color, sz, szCs })}</w:rPr>`)
}

/** The finished XML inside a bookmark. */
export function bookmarked({ context }: Scope, name: string, xml: string): string {
  const id = context.ids.next('bookmark', 1)
  return `<w:bookmarkStart w:id="${id}" w:name="${escapeXml(name)}"/>${xml}<w:bookmarkEnd w:id="${id}"/>`
}
