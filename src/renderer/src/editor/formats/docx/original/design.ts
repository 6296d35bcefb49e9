// Another design of the document, written into the styles and the theme of its file. What stood apart from the design
// stays as it was: its colours are spelled out, and the text is compared with a new reading of the file.
import {
  type Archive,
  attribute,
  childrenNamed,
  elementsIn,
  elementXml,
  isSameRecord,
  parseXml,
  type XmlElement,
} from '../../../../office'
import { themeXml } from '../../../../themes/themePart'
import { type Design, designOf } from '../../../design'
import { cleanHyphenation, DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import type { NodeJson } from '../../../schema/json'
import { PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { type FileWithSources, hasWholeText, readDesign } from '../read'
import { child } from '../read/elements'
import { baseLook, isUnhyphenated } from '../read/styles'
import { designLooks, ownLooks, type StyleLook } from '../write/styles'
import { withParts } from './archives'
import { changedProperties, without } from './changedLooks'
import { Unpatchable } from './compare'
import { changedPart } from './parts'
import { withReplaced } from './replacedElements'

export const DESIGN_FIELDS = [
  ...(['themeId', 'colorScheme', 'fontScheme', 'styleSet', 'customStyleSet'] as const),
  ...(['paragraphSpacing', 'effect', 'bodySize', 'namedStyles'] as const),
] satisfies (keyof DocLayout)[]

const HEADINGS = [1, 2, 3, 4, 5, 6]
const STYLE_ORDER =
  `name aliases basedOn next link autoRedefine hidden uiPriority semiHidden unhideWhenUsed qFormat locked personal
  personalCompose personalReply rsid pPr rPr tblPr trPr tcPr tblStylePr`.split(/\s+/)

/** The file's parts under the design of the document; null where it is the file's own. */
export function withDesign(file: FileWithSources, layout: DocLayout): Archive | null {
  const [was, now] = [file.layout, layout].map(one => designOf({ ...DEFAULT_LAYOUT, ...one }))
  const [looksBefore, looks] = [was, now].map(one => designLooks(one, file.reading.mostlyRtl))
  const hasColors = !isSameRecord(was.colors, now.colors)
  const hasFonts = !isSameRecord(was.fonts, now.fonts)
  const isHyphenated =
    cleanHyphenation(layout.hyphenation).mode === 'auto' && isUnhyphenated(file.reading.styles)
  const freed = [
    ...(isHyphenated ? ['suppressAutoHyphens'] : []),
    ...(isTextWhole(file) ? ['keepLines'] : []),
  ]
  const isSame = !hasColors && !hasFonts && JSON.stringify(looksBefore) === JSON.stringify(looks)
  const restyled = ownStylesWith(file, layout)
  if (isSame && !freed.length && !restyled.size) return null
  let archive = file.archive
  const styles = file.part('styles')
  const replaced = new Map([...restyled, ...freedStyles(file, freed)])
  if (styles && replaced.size)
    archive = withParts(
      archive,
      new Map([changedPart(file, file.nameOf('styles'), withReplaced(styles, replaced))]),
    )
  if (isSame) return archive
  if (hasColors) archive = withParts(archive, literalColors(archive, was))
  if (hasColors || hasFonts) archive = withParts(archive, themeWith(file, now, hasColors, hasFonts))
  // The headings are based on the text's style, and take over what they do not say themselves.
  for (const levels of [[0], HEADINGS]) archive = withLooks(archive, levels, looksBefore, looks)
  return archive
}

/** The lines that headings have from the design are none of their own, as which they are read. */
export function leaveRulesToDesign(node: NodeJson, layout: DocLayout): void {
  const { headings } = designOf({ ...DEFAULT_LAYOUT, ...layout }).set
  const visit = ({ type, attrs = {}, content = [] }: NodeJson) => {
    if (type === 'heading' && headings[attrs.level - 1]?.line) {
      delete attrs.border
      delete attrs.borderLine
    }
    for (const child of content) visit(child)
  }
  visit(node)
}

/** What the file says of the paragraphs of all text. */
function usualProperties(file: FileWithSources): XmlElement[] {
  const root = file.part('styles')
  const usual = [
    child(child(root, 'docDefaults'), 'pPrDefault'),
    childrenNamed(root, 'style').find(one => attribute(one, 'styleId') === file.reading.styles.defaultPara),
  ]
  return usual.flatMap(one => child(one, 'pPr') ?? [])
}

/** As it was when it left here. Since then its pages end inside paragraphs. */
const isTextWhole = (file: FileWithSources): boolean =>
  hasWholeText(file.part, file.reading.dialect) && usualProperties(file).some(one => child(one, 'keepLines'))

/** The styles of all text no longer say these things. */
const freedStyles = (file: FileWithSources, names: readonly string[]): Map<XmlElement, XmlElement> =>
  new Map(names.length ? usualProperties(file).map(one => [one, without(one, ...names)]) : [])

/** The styles that users made and have changed since. */
function ownStylesWith(file: FileWithSources, layout: DocLayout): Map<XmlElement, XmlElement> {
  const { ownStyles, mostlyRtl } = file.reading
  const [before, after] = [file.layout, layout].map(one => ownLooks(one.namedStyles ?? [], mostlyRtl))
  const changed = childrenNamed(file.part('styles'), 'style').flatMap((style): [XmlElement, XmlElement][] => {
    const { id = '', role } = ownStyles.of(attribute(style, 'styleId')) ?? {}
    const [was, is] = [before.get(id), after.get(id)]
    if (role || !was || !is || JSON.stringify(was) === JSON.stringify(is)) return []
    return [[style, withLook(style, was, was, is)]]
  })
  return new Map(changed)
}

function withLooks(
  archive: Archive,
  levels: readonly number[],
  before: readonly StyleLook[],
  after: readonly StyleLook[],
): Archive {
  const file = readDesign(archive)
  const { layout, reading, part, nameOf } = file
  const { styles, headings, normalBase, mostlyRtl } = reading
  const root = part('styles')
  if (!root || !styles.defaultPara) throw new Unpatchable('no styles')
  const there = designLooks(designOf({ ...DEFAULT_LAYOUT, ...layout }), mostlyRtl)
  const lookOf = (id: string) => JSON.stringify(baseLook(styles, id, mostlyRtl))
  const replaced = new Map<XmlElement, XmlElement>()
  for (const style of childrenNamed(root, 'style')) {
    const id = attribute(style, 'styleId')
    if (attribute(style, 'type') !== 'paragraph' || !styles.styles.has(id)) continue
    const level = id === styles.defaultPara ? 0 : headings.levelOf(id, styles.resolve(id).para) || -1
    if (!levels.includes(level)) continue
    if (lookOf(id) !== JSON.stringify(level ? headings.bases[level - 1] : normalBase)) continue
    const changed = withLook(style, before[level], there[level], after[level])
    replaced.set(style, styles.resolve(id).para.bidi ? withOwnSide(changed) : changed)
  }
  return withParts(archive, new Map([changedPart(file, nameOf('styles'), withReplaced(root, replaced))]))
}

/** `there` is what the style comes to so far. */
function withLook(style: XmlElement, before: StyleLook, there: StyleLook, after: StyleLook): XmlElement {
  const changed = (kind: keyof StyleLook) => {
    const [was, is] = [{ ...there[kind] }, after[kind]]
    for (const name of Object.keys(before[kind]))
      if (before[kind][name] !== is[name]) was[name] = before[kind][name]
    return kind === 'run'
      ? changedProperties(child(style, 'rPr'), 'run', was, is)
      : changedProperties(child(style, 'pPr'), 'paragraph', was, is)
  }
  const [paragraph, run] = [changed('paragraph'), changed('run')]
  const elements = { pPr: paragraph ? elementXml(paragraph) : '', rPr: run ? elementXml(run) : '' }
  return withElements(style, elements, STYLE_ORDER)
}

/** Some programs turn an alignment round for text from the right only where the same style says that it runs so. */
function withOwnSide(style: XmlElement): XmlElement {
  const given = child(style, 'pPr')
  if (!given || !child(given, 'jc') || child(given, 'bidi')) return style
  const pPr = elementXml(withElements(given, { bidi: '<w:bidi/>' }, PARAGRAPH_ORDER))
  return withElements(style, { pPr }, STYLE_ORDER)
}

function themeWith(
  file: FileWithSources,
  { colors, fonts }: Design,
  hasColors: boolean,
  hasFonts: boolean,
): Map<string, string> {
  const root = file.part('theme')
  const [elements] = childrenNamed(root, 'themeElements')
  if (!root || !elements) return new Map()
  const [own] = childrenNamed(parseXml(themeXml(colors, fonts)), 'themeElements')
  const names = [hasColors && 'clrScheme', hasFonts && 'fontScheme']
  const children = elementsIn(elements).map(one => (names.includes(one.local) ? child(own, one.local)! : one))
  const now = withReplaced(root, new Map([[elements, { ...elements, children }]]))
  return new Map([changedPart(file, file.nameOf('theme'), now)])
}

/** Text and shapes that had a colour of the theme have it still. */
function literalColors({ names, text }: Archive, { colors }: Design): Map<string, string> {
  const { dk2, lt2, accents, hlink, folHlink } = colors
  const [dark, light] = ['#000000', '#FFFFFF']
  const known: Record<string, string> = {
    ...{ dk1: dark, tx1: dark, lt1: light, bg1: light, dk2, tx2: dk2, lt2, bg2: lt2, hlink, folHlink },
    ...Object.fromEntries(accents.map((color, i) => [`accent${i + 1}`, color])),
  }
  const literal = (xml: string) =>
    xml
      .replace(/ w:theme(Color|Tint|Shade|Fill|FillTint|FillShade)="[^"]*"/g, '')
      .replace(
        /<a:schemeClr val="(\w+)"/g,
        (_tag, name: string) => `<a:srgbClr val="${(known[name] ?? dark).slice(1)}"`,
      )
      .replaceAll('</a:schemeClr>', '</a:srgbClr>')
  const parts = names.filter(name => /^word\/(\w+|charts\/chart\d+)\.xml$/.test(name))
  return new Map(parts.map(name => [name, literal(text(name) ?? '')]))
}
