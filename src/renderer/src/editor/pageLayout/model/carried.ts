// What a Word file says of its pages beyond the document's one header, footer and page setup: it goes back into such a
// file as it came, section by section, and its headers and footers are seen on the pages.

import { isRecord } from '../../../../../common/cleaning'
import type { Carried, XmlElement } from '../../../office'
import type { NodeJson } from '../../schema/json'
import { type BandChanges, bandChanges, bandSettingsOf, hasChanges } from './bandChanges'
import { PAGE_SIGNS } from './bandFields'
import type { BandKind } from './bands'
import { OBJECT, sameBands } from './bandWords'
import type { BandDistances } from './ownPage'
import type { PaperSettings } from './paper'
import { fieldsOfLines, withPartWords } from './partWords'
import type { DocLayout } from './settings'

export const PAGE_KINDS = ['default', 'first', 'even'] as const
export type PageKind = (typeof PAGE_KINDS)[number]

/** The parts of its headers or footers, by the pages that they are for. */
export type SectionBands = Partial<Record<PageKind, string>>

export interface CarriedSection {
  header: SectionBands
  footer: SectionBands
  /** Its first page has bands of its own. */
  hasFirst: boolean
  /** The elements of its properties, but for those that the document keeps itself. */
  setup: XmlElement[]
}

export interface CarriedPages {
  /** By the name that the section's break carries in `setup`. */
  sections: Record<string, CarriedSection>
  /** The name of the section that no break ends. */
  last: string
  hasEven: boolean
  /** The part with the styles that the other parts use. */
  styles: string
  /** The content of each part of `sections`, as the document shows it; pictures by the names of their parts. */
  shown: Record<string, NodeJson[]>
  /** The document's own settings when it was opened. */
  was: Record<string, string>
}

type Fields = readonly (keyof DocLayout)[]

/** The settings that stand in each element of a section's properties. */
export const SETUP_FIELDS: Record<string, Fields> = {
  pgSz: ['size', 'customW', 'customH', 'orientation'],
  pgMar: [
    ...(['marginTop', 'marginBottom', 'marginLeft', 'marginRight'] as const),
    ...(['gutter', 'gutterPos', 'headerDistance', 'footerDistance'] as const),
  ],
  pgBorders: ['pageBorder'],
  lnNumType: ['lineNumbers'],
  pgNumType: ['pageNumberStart', 'pageNumberFormat'],
  vAlign: ['vAlign'],
}

const BAND_FIELDS: Record<BandKind, Fields> = {
  header: ['header', 'headerLeft', 'headerRight', 'headerLine', 'firstPageDifferent'],
  footer: ['footer', 'footerLeft', 'footerRight', 'footerLine', 'firstPageDifferent'],
}
const NUMBER_FIELDS: Fields = ['pageNumberAlign', 'pageNumberFormat']

/** What the document says there, to compare by. `words` stood around the numbers before, where that was noted. */
function settingsFor(layout: DocLayout, name: string, words?: string): string {
  const isBand = name === 'header' || name === 'footer'
  const hasNumber = layout.pageNumbers && layout.pageNumberPos === (name === 'header' ? 'top' : 'bottom')
  const fields = isBand ? [...BAND_FIELDS[name], ...(hasNumber ? NUMBER_FIELDS : [])] : SETUP_FIELDS[name]
  const isRemoved = layout.removedBands?.some(kind => kind === name)
  const isNew = layout.newBands?.some(kind => kind === name)
  const hasWords = isBand && hasNumber && layout.pageNumberFormat === 'pageOfPages'
  const isReworded = hasWords && words !== undefined && layout.pageNumberWords !== words
  return JSON.stringify([
    ...fields.map(field => layout[field] ?? null),
    ...(isRemoved ? ['removed'] : []),
    ...(isNew ? ['new'] : []),
    ...(isReworded ? [layout.pageNumberWords] : []),
  ])
}

/** What the document's own settings said of its headers and footers when it was opened. */
export function bandsWhenOpened({ was }: CarriedPages): Partial<DocLayout> {
  const settings = (['header', 'footer'] as const).flatMap(kind => {
    const values: unknown[] = was[kind] ? JSON.parse(was[kind]) : []
    return [...BAND_FIELDS[kind], ...NUMBER_FIELDS]
      .slice(0, values.length)
      .map((field, i) => [field, values[i]])
  })
  return Object.fromEntries(settings)
}

/** The document's paper and margins when it was opened. */
export function pageWhenOpened({ was }: CarriedPages): PaperSettings & BandDistances {
  const settings = (['pgSz', 'pgMar'] as const).flatMap(name => {
    const values: unknown[] = JSON.parse(was[name] ?? '[]')
    return SETUP_FIELDS[name].map((field, i) => [field, values[i]])
  })
  return Object.fromEntries(settings) as unknown as PaperSettings & BandDistances
}

/** `words` are those around the numbers in the settings that these are compared with. */
export const settingsNow = (
  layout: DocLayout,
  words: string = layout.pageNumberWords,
): Record<string, string> => ({
  ...Object.fromEntries(
    [...Object.keys(SETUP_FIELDS), 'header', 'footer'].map(name => [name, settingsFor(layout, name, words)]),
  ),
  numberWords: layout.pageNumberWords,
})

/** Nobody has set anything else there: what the file had holds. `name` is a band, or an element of the properties. */
export const isUntouched = ({ was }: CarriedPages, layout: DocLayout, name: string): boolean =>
  was[name] === settingsFor(layout, name, was.numberWords)

/** Of a line as the document shows it. */
export const piecesOf = ({ content = [] }: NodeJson): string[] =>
  content.map(({ type, text, attrs }) => {
    if (type === 'docField') return PAGE_SIGNS[attrs?.kind as keyof typeof PAGE_SIGNS] ?? OBJECT
    return text ?? (type === 'hardBreak' ? '\n' : OBJECT)
  })

export const linesIn = (node: NodeJson): NodeJson[] =>
  node.type === 'paragraph' || node.type === 'heading' ? [node] : (node.content ?? []).flatMap(linesIn)

/** What is left of the file's own headers or footers. */
export interface HeldBands {
  /** The pages that have them still. */
  pages: readonly PageKind[]
  /** What was set anew in one of them; null where all of it is as it came. */
  changesOf: (part: string) => BandChanges | null
}

const AS_IT_CAME = () => null

/** The document's settings of a header or footer when it was opened. */
function layoutWhenOpened({ was }: CarriedPages, layout: DocLayout, kind: BandKind): DocLayout {
  const values: unknown[] = JSON.parse(was[kind])
  const fields = [...BAND_FIELDS[kind], ...NUMBER_FIELDS].slice(0, values.length)
  return {
    ...layout,
    ...Object.fromEntries(fields.map((field, i) => [field, values[i]])),
    pageNumbers: values.length > BAND_FIELDS[kind].length,
    pageNumberPos: kind === 'header' ? 'top' : 'bottom',
    pageNumberWords: (was.numberWords as DocLayout['pageNumberWords']) ?? layout.pageNumberWords,
  }
}

export const linesOfPart = ({ shown }: CarriedPages, part: string): string[] =>
  (shown[part] ?? []).flatMap(linesIn).map(line => piecesOf(line).join(''))

/** The part with the words of the document's settings: that of the last usual pages. */
const editedPart = ({ sections, last }: CarriedPages, kind: BandKind): string | undefined =>
  sections[last]?.[kind].default

/** What can be changed in a header or footer by itself; null where the document's settings say it. */
export function ownTexts(pages: CarriedPages, kind: BandKind, part: string): string[] | null {
  const linesOf = (one: string) => linesOfPart(pages, one)
  if (sameBands(editedPart(pages, kind), [part], linesOf).length) return null
  const texts = fieldsOfLines(linesOf(part))
  return texts.length ? texts : null
}

/** Null where the document has others on all pages. */
export function heldBands(pages: CarriedPages, layout: DocLayout, kind: BandKind): HeldBands | null {
  const held = heldBySettings(pages, layout, kind)
  const changesOf = (part: string) =>
    withPartWords(held!.changesOf(part), layout, part, () => linesOfPart(pages, part))
  return held && layout.partWords?.length ? { ...held, changesOf } : held
}

function heldBySettings(pages: CarriedPages, layout: DocLayout, kind: BandKind): HeldBands | null {
  const { sections, was } = pages
  if (isUntouched(pages, layout, kind)) return { pages: PAGE_KINDS, changesOf: AS_IT_CAME }
  if (was[kind] === undefined) return null
  const linesOf = (part: string) => linesOfPart(pages, part)
  const edited = editedPart(pages, kind)
  const changes = isReplaced(layout, kind)
    ? null
    : bandChanges(
        bandSettingsOf(layoutWhenOpened(pages, layout, kind), kind),
        bandSettingsOf(layout, kind),
        () => (edited ? linesOf(edited) : []),
      )
  if (changes && !hasChanges(changes)) return { pages: PAGE_KINDS, changesOf: AS_IT_CAME }
  if (changes) {
    const all = Object.values(sections).map(section => section[kind])
    const changesOf = changesByBand(changes, edited, all, linesOf)
    return { pages: PAGE_KINDS, changesOf: part => changesOf.get(part) ?? null }
  }
  return keepsFirstPages(was[kind], layout, kind) ? { pages: ['first'], changesOf: AS_IT_CAME } : null
}

/** Whether the document's first page has a header and footer of its own, or none; null where that is as it was in the file. */
export function changedFirst({ was }: CarriedPages, layout: DocLayout): boolean | null {
  const kind = (['header', 'footer'] as const).find(name => was[name] !== undefined)
  if (!kind) return null
  const before: unknown[] = JSON.parse(was[kind])
  const isFirst = before[BAND_FIELDS[kind].indexOf('firstPageDifferent')] === true
  return isFirst === layout.firstPageDifferent ? null : layout.firstPageDifferent
}

/** Another one was chosen, or none. */
export const isReplaced = ({ removedBands = [], newBands = [] }: DocLayout, kind: BandKind): boolean =>
  [...removedBands, ...newBands].includes(kind)

/**
 * Other words are for the header or footer that is edited and those that say the same; the number of the page and the line
 * beside the text for those of all usual pages.
 */
export function changesByBand(
  changes: BandChanges,
  edited: string | undefined,
  sections: readonly SectionBands[],
  linesOf: (part: string) => readonly string[],
): Map<string, BandChanges> {
  const parts = [...new Set(sections.flatMap(section => Object.values(section)))]
  const same = sameBands(edited, parts, linesOf)
  const usual = new Set(sections.flatMap(section => [section.default, section.even]))
  const others = { ...changes, texts: [] }
  return new Map(
    parts.flatMap((part): [string, BandChanges][] => {
      if (same.includes(part)) return [[part, changes]]
      return usual.has(part) && hasChanges(others) ? [[part, others]] : []
    }),
  )
}

/**
 * Another header or footer, or a page number, is one for the other pages: first pages keep what they have of their own, such
 * as the address of a letterhead, until somebody decides otherwise for them. `was` are the settings before.
 */
export function keepsFirstPages(was: string | undefined, layout: DocLayout, kind: BandKind): boolean {
  const at = BAND_FIELDS[kind].indexOf('firstPageDifferent')
  return (
    was !== undefined &&
    JSON.parse(was)[at] === layout.firstPageDifferent &&
    !layout.removedBands?.includes(kind)
  )
}

const PLAIN_NAME = /^[\w:.-]+$/

/** Names go into markup as they are. */
function cleanElement(value: unknown): XmlElement[] {
  if (!isRecord(value) || typeof value.name !== 'string' || !PLAIN_NAME.test(value.name)) return []
  const { name, attributes, children } = value
  const own = isRecord(attributes) ? Object.entries(attributes) : []
  return [
    {
      name,
      local: name.slice(name.indexOf(':') + 1),
      attributes: Object.fromEntries(
        own.flatMap(([key, text]) => (PLAIN_NAME.test(key) && typeof text === 'string' ? [[key, text]] : [])),
      ),
      children: Array.isArray(children) ? children.flatMap(cleanElement) : [],
    },
  ]
}

function cleanBands(value: unknown): SectionBands {
  if (!isRecord(value)) return {}
  const parts = PAGE_KINDS.map(kind => [kind, value[kind]]).filter(([, part]) => typeof part === 'string')
  return Object.fromEntries(parts)
}

/** For a document that is made of the text of another: its headers, footers and page setups, but not its file. */
export const carriedPages = (carried: Carried | undefined): Carried | undefined =>
  carried?.anchors ? { parts: carried.parts, anchors: carried.anchors } : undefined

/** From the document's map or a file; null when there is nothing of the kind. */
export function cleanCarriedPages(carried: Pick<Carried, 'anchors'> | undefined): CarriedPages | null {
  const { anchors } = carried ?? {}
  if (!isRecord(anchors) || !isRecord(anchors.sections) || !isRecord(anchors.was)) return null
  const sections = Object.entries(anchors.sections).filter(([, section]) => isRecord(section))
  return {
    sections: Object.fromEntries(
      (sections as [string, Record<string, unknown>][]).map(([name, section]) => [
        name,
        {
          header: cleanBands(section.header),
          footer: cleanBands(section.footer),
          hasFirst: section.hasFirst === true,
          setup: Array.isArray(section.setup) ? section.setup.flatMap(cleanElement) : [],
        },
      ]),
    ),
    last: String(anchors.last ?? ''),
    hasEven: anchors.hasEven === true,
    styles: String(anchors.styles ?? ''),
    shown: isRecord(anchors.shown) ? (anchors.shown as CarriedPages['shown']) : {},
    was: anchors.was as Record<string, string>,
  }
}

/**
 * The section that stands before each break, and the last one. A break that was made here divides a section of the
 * file: both halves have its properties.
 */
export function sectionNames({ last, sections }: CarriedPages, breaks: readonly unknown[]): string[] {
  const names = [...breaks.map(name => String(name ?? '')), last]
  for (let i = names.length - 2; i >= 0; i--) {
    if (!Object.hasOwn(sections, names[i])) names[i] = names[i + 1]
  }
  return names
}

/** The second half of a section that was divided: its pages go on from those of the first. */
export const goesOn = (names: readonly string[], i: number): boolean => i > 0 && names[i - 1] === names[i]
