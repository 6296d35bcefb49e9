// What a file of each kind cannot keep of a document, named for the people who save it: a table beside each writer, and here
// what several of them have in common.

import { cleanDesign } from '../design'
import { isMergeNode } from '../mailings/model/mergeNodes'
import { cleanLineNumbers } from '../pageLayout/model'
import { type CarriedPages, cleanCarriedPages, isUntouched } from '../pageLayout/model/carried'
import { isProtected } from '../review/protection'
import type { NodeJson } from '../schema/json'
import { fileBand } from './fileBands'
import type { SaveInput } from './records'
import { sectionsOf } from './sections'

/** The names of the nodes, marks and text effects in a document. */
type Kinds = ReadonlySet<string>
export type IsLost = (input: SaveInput, kinds: Kinds) => unknown
/** By the Arabic name, which the interface translates. */
export type LossTable = Readonly<Record<string, IsLost>>

/** The names of what the document holds and such a file does not. */
export function lostIn(table: LossTable, input: SaveInput, isOriginal = false): string[] {
  const kinds = new Set<string>()
  const visit = ({ type, marks, content }: NodeJson) => {
    kinds.add(type)
    for (const { type, attrs } of marks ?? []) {
      kinds.add(type)
      if (attrs?.textEffect) kinds.add(attrs.textEffect)
    }
    content?.forEach(visit)
  }
  visit(input.doc)
  // An opened file has not lost what is new in the document.
  const names = Object.keys(table).filter(name => !isOriginal || name === 'مرفق')
  return names.filter(name => table[name](input, kinds))
}

export const some = (node: NodeJson, test: (node: NodeJson) => unknown): boolean =>
  Boolean(test(node)) || Boolean(node.content?.some(child => some(child, test)))

/** What the sections of an opened file say of their pages, each as a text, by the element that says it. */
const SETUPS: Record<string, (attributes: Record<string, string>, at: number) => string> = {
  pgSz: attributes => JSON.stringify(attributes),
  pgMar: attributes => JSON.stringify(attributes),
  // The document itself says where the first one begins.
  pgNumType: ({ 'w:fmt': format = 'decimal', 'w:start': start = '' }, at) => `${format} ${at ? start : ''}`,
}

/** Whether sections differ in their page setup, apart from what `isKept` says of an element. */
export function differInSetup(
  { carried }: SaveInput,
  isKept: (pages: CarriedPages, element: string) => boolean = () => false,
): boolean {
  const pages = cleanCarriedPages(carried)
  if (!pages) return false
  return Object.entries(SETUPS).some(([element, textOf]) => {
    const setups = Object.values(pages.sections).map(({ setup }, at) =>
      textOf(setup.find(({ local }) => local === element)?.attributes ?? {}, at),
    )
    return new Set(setups).size > 1 && !isKept(pages, element)
  })
}

const hasBands: IsLost = ({ layout }) =>
  [
    layout.header,
    layout.headerLeft,
    layout.headerRight,
    layout.footer,
    layout.footerLeft,
    layout.footerRight,
  ].some(Boolean) || layout.pageNumbers

/** An opened file may have other headers and footers on even pages, in each section and on the first pages of later ones. */
const hasOtherBands: IsLost = input => {
  const pages = cleanCarriedPages(input.carried)
  if (!pages) return false
  const { sections, hasEven, shown } = pages
  const contentOf = (part = '') => {
    const blocks = shown[part] ?? []
    return blocks.some(({ content }) => content?.length) ? JSON.stringify(blocks) : ''
  }
  const all = Object.values(sections)
  return BANDS.filter(kind => isUntouched(pages, input.layout, kind)).some(kind => {
    const usual = new Set(all.map(section => contentOf(section[kind].default)))
    const isEvenOther = hasEven && all.some(({ [kind]: { even } }) => !usual.has(contentOf(even)))
    const isFirstOther = all.slice(1).some(section => section.hasFirst && contentOf(section[kind].first))
    return usual.size > 1 || isEvenOther || isFirstOther
  })
}

const BANDS = ['header', 'footer'] as const

const blocksOfBands = (input: SaveInput): NodeJson[] =>
  BANDS.flatMap(kind => (['default', 'first'] as const).flatMap(pages => fileBand(input, kind, pages) ?? []))

const DRAWINGS = ['shape', 'wordart', 'smartart', 'chart', 'group']

/** What can be changed here, but is a picture for others. */
export const isDrawing = ({ type, attrs }: NodeJson, kinds: readonly string[] = DRAWINGS): boolean =>
  type === 'image' && kinds.includes(/"kind":"(\w+)"/.exec(String(attrs?.drawing ?? ''))?.[1] ?? '')

export const isEquation = (node: NodeJson): boolean => isDrawing(node, ['equation'])

const has =
  (...names: string[]): IsLost =>
  (_input, kinds) =>
    names.some(name => kinds.has(name))

/** What no other kind of file keeps than this program's own and Word's. */
export const OWN_ALONE = {
  مرفق: has('attachment'),
  'تعقب التغييرات': ({ doc }, kinds) =>
    ['insertion', 'deletion', 'formatChange'].some(kind => kinds.has(kind)) ||
    some(doc, ({ attrs }) => attrs?.trackBlock || attrs?.formerLook),
  'كائنات مخفية': ({ doc }) => some(doc, ({ attrs }) => attrs?.hidden),
  'إعداد الصفحة لكل مقطع': input => differInSetup(input),
  'عناصر التحكم': has('contentControl', 'controlBlock'),
  'حقول الدمج': (_input, kinds) => [...kinds].some(isMergeNode),
  'تقييد التحرير': ({ layout }) => isProtected(layout.protection),
} satisfies LossTable

/** And what the files of other word processors do not keep. */
export const NOT_IN_OFFICE = {
  ...OWN_ALONE,
  'تأثيرات التعبئة': ({ layout }) => Boolean(cleanDesign(layout).pageFill),
  'الرأس والتذييل': hasOtherBands,
  'صور الرأس والتذييل': input =>
    blocksOfBands(input).some(block => some(block, ({ type, attrs }) => type === 'image' && !attrs?.src)),
  توهج: has('glow'),
  'المحاذاة العمودية': ({ layout }) => layout.vAlign === 'center' || layout.vAlign === 'bottom',
  'الرسومات (تُحفظ صورًا)': ({ doc }) => some(doc, node => isDrawing(node) || isEquation(node)),
  'المحتويات والاستشهادات والإسنادات (تُحفظ نصًا)': has(
    ...['tableOfContents', 'citation', 'crossRef', 'seqField', 'indexEntry', 'authorityEntry'],
  ),
} satisfies LossTable

/** And what a text without pages does not keep. */
export const NOT_WITHOUT_PAGES = {
  ...OWN_ALONE,
  تعليقات: ({ comments }) => Boolean(comments?.length),
  أعمدة: ({ doc, layout }, kinds) =>
    kinds.has('columnBreak') || sectionsOf(doc.content, layout).some(({ columns }) => columns.count > 1),
  'علامة مائية': ({ layout }) => Boolean(cleanDesign(layout).watermark),
  'حدود الصفحة': ({ layout }) => Boolean(cleanDesign(layout).pageBorder),
  'أرقام الأسطر': ({ layout }) => cleanLineNumbers(layout.lineNumbers).mode !== 'none',
  'الرأس والتذييل': (input, kinds) =>
    hasBands(input, kinds) ||
    hasOtherBands(input, kinds) ||
    blocksOfBands(input).some(({ content }) => content),
} satisfies LossTable

/** Signs in place of a line are no border there, and borders of some pages would be on all. */
export const hasSpecialBorder: IsLost = ({ layout }) => {
  const { pageBorder: border } = cleanDesign(layout)
  return border && (border.art || border.applyTo !== 'all')
}
