// Footnotes and endnotes of a Word file: parts of their own, written with the same blocks as the text.
import type { PackageWriter } from '../../../../office'
import { cleanNotes, NUMBER_FORMATS } from '../../../references/model/notes'
import { beginsDocument } from '../../../schema'
import type { DocumentJson } from '../../../schema/json'
import { mostlyRtl } from '../../cssTerms'
import { noteContent } from '../../pictures'
import { blocksXml } from './blocks'
import { MAIN_PART, ROOT_ATTRIBUTES, type Scope, TextPart, WORD, wordType } from './context'
import { type RunForm, runXml } from './fields'
import { value } from './props'

export type NoteKind = 'footnote' | 'endnote'

const NOTE_STYLES = { footnote: 'FootnoteReference', endnote: 'EndnoteReference' }
/** What stands between a note's number and its text. */
export const NUMBER_BLANK = '<w:t xml:space="preserve"> </w:t>'
const SEPARATORS = ['separator', 'continuationSeparator']

export class Notes {
  private readonly notes: Record<NoteKind, string[]> = { footnote: [], endnote: [] }
  private readonly parts: Record<NoteKind, TextPart>
  /** What the document has of each, by its number. */
  readonly contents: Record<NoteKind, Map<string, unknown>> = { footnote: new Map(), endnote: new Map() }

  /** `before` is the highest number of another file's notes that these stand beside. */
  constructor(
    private readonly pack: PackageWriter,
    private readonly doc: DocumentJson,
    private readonly before = 0,
  ) {
    this.parts = {
      footnote: new TextPart(pack, `${WORD}footnotes.xml`),
      endnote: new TextPart(pack, `${WORD}endnotes.xml`),
    }
  }

  /** Writes the note's text into its part and gives the run that refers to it. */
  reference(kind: NoteKind, content: unknown, { context, page }: Scope, form: RunForm): string {
    const list = this.notes[kind]
    const place = list.push('') // taken before the text is written
    const id = this.before + place
    this.contents[kind].set(String(id), content)
    const nodes = noteContent(content)?.content ?? []
    const [first] = nodes
    // The blank belongs to the number: it stands in the same run, apart from the note's own text. That of a note from
    // another program begins with one.
    const blank = /^\s/.test(first?.content?.[0]?.text ?? '') ? '' : NUMBER_BLANK
    const label = runXml(`<w:${kind}Ref/>${blank}`, { props: { rStyle: value(NOTE_STYLES[kind]) } })
    const blocks = first?.type === 'paragraph' ? nodes : [{ type: 'paragraph' }, ...nodes]
    const text = blocksXml(
      blocks,
      { context, page, part: this.parts[kind], isInner: true, noteOf: kind },
      label,
    )
    list[place - 1] = `<w:${kind} w:id="${id}">${text}</w:${kind}>`
    const props = { ...form.props, rStyle: value(NOTE_STYLES[kind]) }
    return runXml(`<w:${kind}Reference w:id="${id}"/>`, { ...form, props })
  }

  /** What the settings say about the parts that exist. */
  settingsXml(): string {
    const atEnds = this.doc.content.some(beginsDocument) ? '<w:pos w:val="sectEnd"/>' : ''
    return this.kinds()
      .map(kind => {
        const place = kind === 'endnote' ? atEnds : ''
        return `<w:${kind}Pr>${place}<w:${kind} w:id="-1"/><w:${kind} w:id="0"/></w:${kind}Pr>`
      })
      .join('')
  }

  finish(): void {
    for (const kind of this.kinds()) this.add(kind, this.partXml(kind))
  }

  add(kind: NoteKind, xml: string): void {
    this.pack.addXml(this.parts[kind].name, xml, wordType(`${kind}s`))
    this.pack.relate(MAIN_PART, `${kind}s`, `${kind}s.xml`)
  }

  textsOf(kind: NoteKind): string {
    return this.notes[kind].join('')
  }

  partXml(kind: NoteKind): string {
    const side = mostlyRtl(this.doc.content) ? '<w:bidi/>' : ''
    const lines = SEPARATORS.map(
      (name, i) =>
        `<w:${kind} w:type="${name}" w:id="${i - 1}"><w:p><w:pPr>${side}<w:spacing w:after="0" w:line="240" w:lineRule="auto"/>` +
        `</w:pPr><w:r><w:${name}/></w:r></w:p></w:${kind}>`,
    )
    const root = `w:${kind}s`
    return `<${root} ${ROOT_ATTRIBUTES}>${lines.join('')}${this.textsOf(kind)}</${root}>`
  }

  private kinds(): NoteKind[] {
    return (['footnote', 'endnote'] as const).filter(kind => this.notes[kind].length)
  }
}

/** How notes are numbered, as every section says it. With some they begin anew. */
export function noteSettingsXml(notes: unknown, isAnew = false): string {
  const { footFormat, footStart, footRestart, footPosition, endFormat, endStart } = cleanNotes(notes)
  const format = (id: string) =>
    `<w:numFmt ${value(NUMBER_FORMATS.find(known => known.id === id)?.word ?? 'decimal')}/>`
  const anew = isAnew ? '<w:numRestart w:val="eachSect"/>' : ''
  return [
    '<w:footnotePr>',
    footPosition === 'text' ? '<w:pos w:val="beneathText"/>' : '',
    `${format(footFormat)}<w:numStart ${value(footStart)}/>`,
    footRestart === 'page' ? '<w:numRestart w:val="eachPage"/>' : anew,
    `</w:footnotePr><w:endnotePr>${format(endFormat)}<w:numStart ${value(endStart)}/>${anew}</w:endnotePr>`,
  ].join('')
}
