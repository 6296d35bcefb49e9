// Blocks that the file has none like: in this program's form, with the styles, lists and notes that they need of the
// file. A style goes by its name: where the file has one, its look holds.
import {
  attribute,
  childrenNamed,
  elementsIn,
  elementXml,
  parseXml,
  textIn,
  type XmlElement,
} from '../../../../office'
import { designOf } from '../../../design'
import type { NodeJson } from '../../../schema/json'
import { isContainer, withDirections } from '../../../schema/sides'
import { withFittedTables, withNarrowTables } from '../../tableLooks'
import { elementsFrom, PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { PARAGRAPH_STYLES } from '../names'
import type { FileWithSources } from '../read'
import { allNamed, child, valueIn } from '../read/elements'
import { layOver, readRunProps } from '../read/properties'
import { OWN_PADDING } from '../read/tables'
import { blocksXml, needsSpacer } from '../write/blocks'
import {
  type DocxWriteContext,
  MAIN_PART,
  ROOT_ATTRIBUTES,
  type Scope,
  WORD,
  wordType,
} from '../write/context'
import { type NoteKind, NUMBER_BLANK } from '../write/notes'
import { UNALIGNED } from '../write/props'
import { wordStyles } from '../write/styles'
import type { GivenLook } from './changedLooks'
import { changedNote, unseenIn } from './changedNote'
import type { Comparison } from './compare'
import { NOTE_KINDS, type NoteIds, withId } from './noteIds'
import { changedPart } from './parts'

const STYLES = ['pStyle', 'rStyle', 'tblStyle', 'basedOn', 'next']

/** Alignments of lines that begin at their side; that of none is empty. */
const AT_START = ['', 'start', 'left']

const USUAL_SIZE = 10 // points, in files that name none

export class OwnBlocks {
  private readonly styles: ReadonlyMap<string, XmlElement>
  /** Ids in the file by those here. */
  private readonly ids = new Map<string, string>()
  private readonly added: XmlElement[] = []
  /** Arabic names of what changed notes had beside their words and have no more. */
  readonly gone = new Set<string>()

  constructor(
    private readonly file: FileWithSources,
    private readonly context: DocxWriteContext,
    private readonly comparison: Comparison,
  ) {
    const { layout } = context.input
    const rtl = file.reading.mostlyRtl
    const root = parseXml(wordStyles(designOf(layout), layout.namedStyles ?? [], { rtl }))
    this.styles = new Map(childrenNamed(root, 'style').map(style => [attribute(style, 'styleId'), style]))
  }

  /** `next` is what stands after them. */
  write(nodes: readonly NodeJson[], scope: Scope, next?: NodeJson): XmlElement[] {
    const { home } = this.context.input
    // As wide as they are seen, and with each of their lines on the side where it is seen.
    const seen = withNarrowTables(withFittedTables({ type: 'doc', content: nodes.map(asAdded) })).content
    const sided = seen.map(node => (isContainer(node.type) ? withDirections(node, home) : node))
    const elements = elementsFrom(blocksXml(sided, scope)).map(one => this.withSide(this.styled(one)))
    const last = nodes.at(-1)!
    return needsSpacer(last, undefined) && !needsSpacer(last, next) ? elements.slice(0, -1) : elements
  }

  /** The same with the ids that the styles have in the file. */
  styled(element: XmlElement): XmlElement {
    if (STYLES.includes(element.local))
      return { ...element, attributes: { 'w:val': this.idOf(attribute(element, 'val')) } }
    if (!element.children.length) return element
    const children = element.children.map(one => (typeof one === 'string' ? one : this.styled(one)))
    return this.withoutOthers({ ...element, children })
  }

  /**
   * A line that is not aligned says so where its style in the file has it otherwise, and one that runs from the left always:
   * in a file without defaults for its paragraphs LibreOffice turns those in tables that say nothing.
   */
  private withSide(element: XmlElement): XmlElement {
    const children = element.children.map(one => (typeof one === 'string' ? one : this.withSide(one)))
    if (element.local !== 'p') return { ...element, children }
    const { styles } = this.file.reading
    const settings = child(element, 'pPr')
    const id = valueIn(settings, 'pStyle') || styles.defaultPara
    const { jc = '' } = { ...styles.docPara, ...styles.resolve(id).para }
    // Headings have the alignment of their style here too.
    const isAligned = !AT_START.includes(jc) && !this.nameOf(id)?.startsWith('heading')
    const refusals = {
      bidi: '<w:bidi w:val="0"/>',
      ...(isAligned && { jc: `<w:jc ${UNALIGNED}/>` }),
    }
    const missing = Object.entries(refusals).filter(([name]) => !child(settings, name))
    if (!missing.length) return { ...element, children }
    const given = settings ?? { name: 'w:pPr', local: 'pPr', attributes: {}, children: [] }
    const sided = withElements(given, Object.fromEntries(missing), PARAGRAPH_ORDER)
    return {
      ...element,
      children: [sided, ...children.filter(one => typeof one === 'string' || one.local !== 'pPr')],
    }
  }

  /** A heading that has no number here, or begins no page, doesn't in the file either, whatever its style says. */
  private withoutOthers(settings: XmlElement): XmlElement {
    if (settings.local !== 'pPr') return settings
    const { numId, pageBreakBefore } = this.file.reading.styles.resolve(valueIn(settings, 'pStyle')).para
    const none = {
      ...(numId && { numPr: '<w:numPr><w:numId w:val="0"/></w:numPr>' }),
      ...(pageBreakBefore && { pageBreakBefore: '<w:pageBreakBefore w:val="0"/>' }),
    }
    const missing = Object.entries(none).filter(([name]) => !child(settings, name))
    return missing.length ? withElements(settings, Object.fromEntries(missing), PARAGRAPH_ORDER) : settings
  }

  /** Of a style of the file, in lower case. */
  nameOf(id: string): string | undefined {
    return this.file.reading.styles.styles.get(id)?.name
  }

  /** How letters of that side look in its paragraphs where no more is said of them than the properties. */
  lookOf(id: string, rtl: boolean, properties?: XmlElement): GivenLook {
    const { styles, theme } = this.file.reading
    const ofStyle = layOver({ ...styles.docRun }, styles.resolve(id || styles.defaultPara).run)
    const run = layOver(ofStyle, readRunProps(properties, theme))
    const { b, i, font, size, bCs, iCs, fontCs, sizeCs } = run
    const look = rtl
      ? { bold: bCs, italic: iCs, font: fontCs, size: sizeCs }
      : { bold: b, italic: i, font, size }
    return { ...look, size: look.size ?? USUAL_SIZE, color: run.color }
  }

  /** Whether its paragraphs run from the right where they say nothing. */
  isRtl(id: string): boolean {
    return this.file.reading.styles.resolve(id).para.bidi === true
  }

  private idOf(id: string): string {
    const known = this.ids.get(id)
    if (known) return known
    const style = this.styles.get(id)
    if (!style) return id
    const { styles } = this.file.reading
    const [type, name] = [attribute(style, 'type'), valueIn(style, 'name').toLowerCase()]
    const same = styles.findByName(name, type)
    const own =
      same ||
      (id === 'Normal' && styles.defaultPara
        ? styles.defaultPara
        : styles.styles.has(id)
          ? `added-${id}`
          : id)
    this.ids.set(id, own)
    if (own === same || own === styles.defaultPara) return own
    const copy = this.styled(style)
    const { 'w:default': _default, ...attributes } = copy.attributes
    this.added.push({ ...copy, attributes: { ...attributes, 'w:styleId': own } })
    return own
  }

  /** The parts that got more; `xml` is the text as it is now. */
  parts(xml: string, noteIds: NoteIds): [part: string, xml: string][] {
    const notes = NOTE_KINDS.flatMap(kind => this.notesPart(kind, noteIds[kind])) // which have styles too
    return [...notes, ...this.listsPart(xml), ...this.stylesPart()]
  }

  private stylesPart(): [string, string][] {
    const root = this.file.part('styles')
    if (!this.added.length) return []
    if (!root) return this.newPart('styles', this.added)
    return [this.partWith('styles', [...elementsIn(root), ...this.added])]
  }

  private listsPart(xml: string): [string, string][] {
    const own = elementsFrom(this.context.numbering.toXml())
    const lists = own.filter(
      one => one.local === 'num' && xml.includes(`<w:numId w:val="${attribute(one, 'numId')}"/>`),
    )
    if (!lists.length) return []
    const root = this.file.part('numbering')
    const used = new Set(lists.map(list => valueIn(list, 'abstractNumId')))
    const definitions = own.filter(one => used.has(attribute(one, 'abstractNumId')))
    if (!root) return this.newPart('numbering', [...definitions, ...lists])
    const there = elementsIn(root)
    const isList = ({ local }: XmlElement) => local === 'num' || local === 'numIdMacAtCleanup'
    const all = [
      ...there.filter(one => !isList(one)),
      ...definitions,
      ...there.filter(({ local }) => local === 'num'),
      ...lists,
    ]
    const last = there.filter(({ local }) => local === 'numIdMacAtCleanup')
    return [this.partWith('numbering', [...all, ...last])]
  }

  /** The note of the file that was changed into this one, where it has more than the document shows. */
  private formerNote(kind: NoteKind, note: XmlElement, gone: Set<XmlElement>): XmlElement | undefined {
    const id = attribute(note, 'id')
    const after = this.context.notes.contents[kind].get(id)
    const part = this.file.reading.notes[kind]
    for (const former of gone) {
      const before = part.texts.get(attribute(former, 'id'))
      const changed = changedNote(former, part, before, after, this.comparison)
      if (!changed) continue
      gone.delete(former)
      return withId(changed, id)
    }
    return undefined
  }

  private partWith(kind: string, children: XmlElement[]): [part: string, xml: string] {
    return changedPart(this.file, this.file.nameOf(kind), { ...this.file.part(kind)!, children })
  }

  private newPart(kind: string, children: readonly XmlElement[]): [] {
    const xml = children.map(elementXml).join('')
    this.context.pack.addXml(
      `${WORD}${kind}.xml`,
      `<w:${kind} ${ROOT_ATTRIBUTES}>${xml}</w:${kind}>`,
      wordType(kind),
    )
    this.context.pack.relate(MAIN_PART, kind, `${kind}.xml`)
    return []
  }

  /** Without those that nothing refers to any more. */
  private notesPart(kind: NoteKind, ids: ReadonlyMap<string, string>): [string, string][] {
    const root = this.file.part(`${kind}s`)
    const { notes } = this.context
    const placed = (all: readonly XmlElement[]) =>
      all
        .map(note => withId(note, ids.get(attribute(note, 'id'))))
        .sort((a, b) => Number(attribute(a, 'id')) - Number(attribute(b, 'id')))
    if (!root) {
      if (!notes.textsOf(kind)) return []
      const part = this.styled(parseXml(notes.partXml(kind)))
      notes.add(kind, elementXml({ ...part, children: placed(elementsIn(part)) }))
      return []
    }
    const there = elementsIn(root)
    const isUsed = (note: XmlElement) =>
      !['', 'normal'].includes(attribute(note, 'type')) || ids.has(attribute(note, 'id'))
    const kept = there.filter(isUsed)
    // Where most of the file's own notes begin right behind their numbers, so do the others.
    const areClose = there.reduce((sum, note) => sum + closeness(note), 0) > 0
    const texts = notes
      .textsOf(kind)
      .replaceAll(`<w:${kind}Ref/>${areClose ? NUMBER_BLANK : ''}`, `<w:${kind}Ref/>`)
    const style = usualStyle(there)
    if (style) this.ids.set(PARAGRAPH_STYLES[kind].id, style)
    const gone = new Set(there.filter(note => !isUsed(note)))
    let isAnew = false
    const added = elementsFrom(texts).map(note => {
      const former = this.formerNote(kind, note, gone)
      isAnew ||= !former
      return former ?? this.withSide(this.styled(note))
    })
    const { relationships } = this.file.reading.notes[kind]
    for (const note of isAnew ? gone : [])
      for (const name of unseenIn(note, relationships)) this.gone.add(name)
    const isSame = kept.length === there.length && !added.length && [...ids].every(([was, is]) => was === is)
    if (isSame) return []
    return [this.partWith(`${kind}s`, placed([...kept, ...added]))]
  }
}

/** That most of these notes have, if any: new ones look like them. */
function usualStyle(notes: readonly XmlElement[]): string | undefined {
  const styles = notes
    .filter(note => ['', 'normal'].includes(attribute(note, 'type')))
    .map(note => valueIn(allNamed(note, 'pPr')[0], 'pStyle'))
  return styles.find(style => styles.filter(one => one === style).length > styles.length / 2)
}

/** 1 for a note whose text begins right behind its number, -1 for one with a blank between them. */
function closeness(note: XmlElement): number {
  const parts = allNamed(note, 'footnoteRef', 'endnoteRef', 't', 'tab')
  const at = parts.findIndex(({ local }) => local.endsWith('Ref'))
  const next = parts[at + 1]
  if (at < 0 || !next) return 0
  return next.local === 't' && /^\S/.test(textIn(next)) ? 1 : -1
}

/** The field around the rows of a generated table is written with all of them (`generated.ts`). */
function asAdded(node: NodeJson): NodeJson {
  if (node.type === 'table')
    return { ...node, attrs: { ...node.attrs, cellPad: node.attrs?.cellPad ?? OWN_PADDING } }
  return node.attrs?.gen ? { ...node, attrs: { ...node.attrs, gen: null } } : node
}
