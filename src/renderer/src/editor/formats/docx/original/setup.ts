// The settings that were changed here, written into the file's own: the others stay as they were.
import { elementXml, parseXml, XML_HEAD, type XmlElement } from '../../../../office'
import { DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import { PAGE_KINDS, SETUP_FIELDS, settingsNow } from '../../../pageLayout/model/carried'
import type { DocumentJson } from '../../../schema/json'
import { type Section, sectionsOf } from '../../sections'
import type { FileWithSources } from '../read'
import { allNamed, child, isOn } from '../read/elements'
import { addProperties, coreXml } from '../write'
import { ownBands } from '../write/bands'
import { type DocxWriteContext, MAIN_PART } from '../write/context'
import { noteSettingsXml } from '../write/notes'
import { ownElements } from '../write/sections'
import { settingsXml } from '../write/settings'
import { Unpatchable } from './compare'
import { withElements } from './looks'

type Field = keyof DocLayout

const BAND_FIELDS: readonly Field[] = [
  ...(['header', 'headerLeft', 'headerRight', 'headerLine'] as const),
  ...(['footer', 'footerLeft', 'footerRight', 'footerLine', 'firstPageDifferent'] as const),
  ...(['pageNumbers', 'pageNumberPos', 'pageNumberAlign', 'pageNumberWords'] as const),
]
/** By the elements of the settings part that say it. */
const SETTINGS: Record<string, readonly Field[]> = {
  mirrorMargins: ['mirrorMargins'],
  gutterAtTop: ['gutter', 'gutterPos'],
  trackRevisions: ['trackChanges', 'protection'],
  documentProtection: ['protection'],
  autoHyphenation: ['hyphenation'],
  consecutiveHyphenLimit: ['hyphenation'],
  hyphenationZone: ['hyphenation'],
  doNotHyphenateCaps: ['hyphenation'],
}
const KNOWN = new Set<string>([
  ...BAND_FIELDS,
  ...Object.values(SETUP_FIELDS).flat(),
  ...Object.values(SETTINGS).flat(),
  ...['columns', 'notes', 'properties'],
])
/** They travel in parts of their own. */
const ELSEWHERE = ['sensitivity', 'importedSources', 'citationStyle']

const SECTION_ORDER =
  `headerReference footerReference footnotePr endnotePr type pgSz pgMar paperSrc pgBorders lnNumType pgNumType cols
  formProt vAlign noEndnote titlePg textDirection bidi rtlGutter docGrid printerSettings sectPrChange`.split(
    /\s+/,
  )
/** Of the settings part's elements those that come before the ones written here. */
const SETTINGS_ORDER =
  `writeProtection view zoom removePersonalInformation removeDateAndTime doNotDisplayPageBoundaries
  displayBackgroundShape printPostScriptOverText printFractionalCharacterWidth printFormsData embedTrueTypeFonts
  embedSystemFonts saveSubsetFonts saveFormsData mirrorMargins alignBordersAndEdges bordersDoNotSurroundHeader
  bordersDoNotSurroundFooter gutterAtTop hideSpellingErrors hideGrammaticalErrors activeWritingStyle proofState
  formsDesign attachedTemplate linkStyles stylePaneFormatFilter stylePaneSortMethod documentType mailMerge
  revisionView trackRevisions doNotTrackMoves doNotTrackFormatting documentProtection autoFormatOverride
  styleLockTheme styleLockQFSet defaultTabStop autoHyphenation consecutiveHyphenLimit hyphenationZone
  doNotHyphenateCaps`.split(/\s+/)

export class SetupPatch {
  private readonly was: DocLayout
  private readonly changed: ReadonlySet<string>

  constructor(
    private readonly file: FileWithSources,
    private readonly context: DocxWriteContext,
  ) {
    this.was = { ...DEFAULT_LAYOUT, ...file.layout }
    const [before, now] = [this.was, context.input.layout].map(
      layout => layout as unknown as Record<string, unknown>,
    )
    const names = [...new Set([...Object.keys(before), ...Object.keys(now)])]
    const isOther = (name: string) =>
      JSON.stringify(before[name] ?? null) !== JSON.stringify(now[name] ?? null)
    this.changed = new Set(names.filter(name => !ELSEWHERE.includes(name) && isOther(name)))
    const unknown = [...this.changed].find(name => !KNOWN.has(name))
    if (unknown) throw new Unpatchable(`another ${unknown}`)
  }

  /** The text with the properties of its sections. */
  text(document: XmlElement, doc: DocumentJson): XmlElement {
    const { layout } = this.context.input
    const [before, after] = [settingsNow(this.was), settingsNow(layout)]
    const names = Object.keys(SETUP_FIELDS).filter(name => before[name] !== after[name])
    const bands = (['header', 'footer'] as const).filter(
      kind => before[kind] !== after[kind] || this.changed.has('pageNumberWords'),
    )
    const [old, now] = [sectionsOf(this.file.content.content, this.was), sectionsOf(doc.content, layout)]
    const own = now.map((section, i) =>
      [...names, ...changedColumns(old, now, i)].map(name => [name, ownElements(section, layout)[name]]),
    )
    if (!bands.length && !this.changed.has('notes') && own.every(list => !list.length)) return document

    const sections = allNamed(document, 'sectPr')
    if (sections.length !== now.length) throw new Unpatchable('settings of other sections')
    const references = bands.map(kind => this.references(kind))
    const replaced = new Map(
      sections.map((section, i) => {
        const elements: Record<string, string> = Object.fromEntries(own[i])
        if (this.changed.has('firstPageDifferent'))
          elements.titlePg = i === 0 && layout.firstPageDifferent ? '<w:titlePg/>' : ''
        bands.forEach((kind, j) => {
          elements[`${kind}Reference`] = i === 0 ? references[j] : ''
        })
        if (this.changed.has('notes'))
          Object.assign(elements, { footnotePr: noteSettingsXml(layout.notes), endnotePr: '' })
        return [section, withElements(section, elements, SECTION_ORDER)]
      }),
    )
    return withReplaced(document, replaced)
  }

  private references(kind: 'header' | 'footer'): string {
    const bands = ownBands(this.context, kind)
    if (isOn(child(this.file.part('settings'), 'evenAndOddHeaders'))) bands.even = bands.default
    return PAGE_KINDS.flatMap(pages => {
      const target = bands[pages]
      if (!target) return []
      const id = this.context.pack.relate(MAIN_PART, kind, target)
      return [`<w:${kind}Reference w:type="${pages}" r:id="${id}"/>`]
    }).join('')
  }

  /** The parts with what holds for the whole file, where they are no longer as they were. */
  parts(): [part: string, xml: string][] {
    const { layout, title } = this.context.input
    const core = this.file.nameOf('core-properties')
    if (!this.changed.has('properties')) return this.settings()
    if (this.file.archive.has(core)) return [...this.settings(), [core, XML_HEAD + coreXml(layout, title)]]
    addProperties(this.context.pack, layout, title)
    return this.settings()
  }

  private settings(): [part: string, xml: string][] {
    const names = Object.keys(SETTINGS).filter(name => SETTINGS[name].some(field => this.changed.has(field)))
    const root = this.file.part('settings')
    if (!names.length) return []
    if (!root) throw new Unpatchable('no settings')
    const own = parseXml(
      settingsXml(this.context.input.layout, { notes: '', hasBackground: false, hasEven: false }),
    )
    const elements = names.map(name => [name, allNamed(own, name).map(elementXml).join('')])
    return [
      [
        this.file.nameOf('settings'),
        XML_HEAD + elementXml(withElements(root, Object.fromEntries(elements), SETTINGS_ORDER)),
      ],
    ]
  }
}

/** A break tells how the section after it begins. */
function changedColumns(old: readonly Section[], now: readonly Section[], i: number): string[] {
  if (old.length !== now.length) return []
  const isSame = JSON.stringify(old[i].columns) === JSON.stringify(now[i].columns)
  return [...(isSame ? [] : ['cols']), ...(old[i].kind === now[i].kind ? [] : ['type'])]
}

export function withReplaced(element: XmlElement, replaced: ReadonlyMap<XmlElement, XmlElement>): XmlElement {
  let isChanged = false
  const children = element.children.map(one => {
    if (typeof one === 'string') return one
    const now = replaced.get(one) ?? withReplaced(one, replaced)
    isChanged ||= now !== one
    return now
  })
  return isChanged ? { ...element, children } : element
}
