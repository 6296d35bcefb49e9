// What a file of each kind cannot keep of a document, named for the people who save it.

import { cleanDesign } from '../design'
import { isMergeNode } from '../mailings/model/mergeNodes'
import { cleanLineNumbers } from '../pageLayout/model'
import { cleanCarriedPages, isUntouched } from '../pageLayout/model/carried'
import { isProtected } from '../review/protection'
import type { NodeJson } from '../schema/json'
import { noteContent } from './pictures'
import type { Losses, SaveInput } from './records'
import { sectionsOf } from './sections'

/** The names of the nodes, marks and text effects in a document. */
type Kinds = ReadonlySet<string>
type Feature = (input: SaveInput, kinds: Kinds, extension: string) => boolean

const bandsOf = ({ layout }: SaveInput) =>
  [
    layout.header,
    layout.headerLeft,
    layout.headerRight,
    layout.footer,
    layout.footerLeft,
    layout.footerRight,
  ].some(Boolean) || layout.pageNumbers

const WORD_FILES = ['docx', 'dotx']
const RICH_FILES = ['odt', 'rtf']

/** Sections of an opened file that differ in their page setup keep it in a Word file, where nobody has set another. */
const losesSetups: Feature = (input, _kinds, extension) => {
  const pages = cleanCarriedPages(input.carried)
  if (!pages) return false
  return ['pgSz', 'pgMar', 'pgNumType'].some(element => {
    const setups = Object.values(pages.sections).map(({ setup }, i) => {
      const own = setup.find(({ local }) => local === element)
      if (element !== 'pgNumType') return JSON.stringify(own)
      const { 'w:fmt': format = 'decimal', 'w:start': start = '' } = own?.attributes ?? {}
      return `${format} ${i ? start : ''}` // the document itself says where the first one begins
    })
    const isKept = WORD_FILES.includes(extension) && isUntouched(pages, input.layout, element)
    return new Set(setups).size > 1 && !isKept
  })
}

/** An opened file may have other headers and footers on first and even pages and in each section: only Word files keep them. */
const losesBands: Feature = (input, _kinds, extension) => {
  const own = bandsOf(input)
  const pages = cleanCarriedPages(input.carried)
  if (!pages) return !RICH_FILES.includes(extension) && own
  const { sections, hasEven, shown } = pages
  const contentOf = (part = '') => {
    const blocks = shown[part] ?? []
    return blocks.some(({ content }) => content?.length) ? JSON.stringify(blocks) : ''
  }
  const kinds = (['header', 'footer'] as const).filter(kind => isUntouched(pages, input.layout, kind))
  const all = Object.values(sections)
  const hasOthers = kinds.some(kind => {
    const usual = new Set(all.map(section => contentOf(section[kind].default)))
    const isEvenOther = hasEven && all.some(({ [kind]: { even } }) => !usual.has(contentOf(even)))
    const isFirstOther = all.some(section => section.hasFirst && contentOf(section[kind].first))
    return usual.size > 1 || isEvenOther || isFirstOther || (!own && !usual.has(''))
  })
  return hasOthers || (!RICH_FILES.includes(extension) && own)
}

const some = (node: NodeJson, test: (node: NodeJson) => unknown): boolean =>
  Boolean(test(node)) || Boolean(node.content?.some(child => some(child, test)))

const DRAWINGS = ['shape', 'wordart', 'smartart', 'chart', 'group']

const isPlaced = ({ type, attrs }: NodeJson) => type === 'image' && typeof attrs?.posX === 'number'

const drawingKind = ({ type, attrs }: NodeJson) =>
  (type === 'image' && /"kind":"(\w+)"/.exec(String(attrs?.drawing ?? ''))?.[1]) || ''

/** What can be changed here, but is a picture for others. Word files have equations of their own, but in notes. */
const hasDrawings: Feature = ({ doc }, _kinds, extension) =>
  some(doc, node => {
    const note = node.type === 'noteRef' && noteContent(node.attrs?.content)
    if (note) return some(note, drawingKind)
    const kind = drawingKind(node)
    return DRAWINGS.includes(kind) || (kind === 'equation' && !WORD_FILES.includes(extension))
  })

const isBox = ({ type }: NodeJson) => type === 'textBox'
const isFrame = ({ type }: NodeJson) => ['tableCell', 'tableHeader', 'textBox'].includes(type)

/** A Word file has only the words of one in a cell. */
const hasTextBox: Feature = ({ doc }, _kinds, extension) =>
  WORD_FILES.includes(extension)
    ? some(doc, node => isFrame(node) && node.content?.some(inner => some(inner, isBox)))
    : some(doc, isBox)

const ODT_BORDERS = ['single', 'dotted', 'dashed', 'double']

/** Signs in place of a line are kept by Word files only, and so are borders of some pages. */
const hasOwnBorder: Feature = ({ layout }, _kinds, extension) => {
  const { pageBorder: border } = cleanDesign(layout)
  if (!border || !RICH_FILES.includes(extension)) return Boolean(border)
  if (extension === 'odt' && (border.setting === 'shadow' || !ODT_BORDERS.includes(border.style))) return true
  return Boolean(border.art) || border.applyTo !== 'all'
}

const hasColumns: Feature = ({ doc, layout }, kinds) =>
  kinds.has('columnBreak') || sectionsOf(doc.content, layout).some(({ columns }) => columns.count > 1)

const hasRevisions: Feature = ({ doc }, kinds) =>
  ['insertion', 'deletion', 'formatChange'].some(kind => kinds.has(kind)) ||
  some(doc, ({ attrs }) => attrs?.trackBlock)

const hasBandPictures: Feature = ({ carried }) =>
  JSON.stringify(cleanCarriedPages(carried)?.shown ?? '').includes('"type":"image"')

/** By the Arabic name, which the interface translates. */
const FEATURES = {
  مرفق: (_input, kinds) => kinds.has('attachment'),
  تعليقات: ({ comments }) => Boolean(comments?.length),
  'تعقب التغييرات': hasRevisions,
  'كائنات مخفية': ({ doc }) => some(doc, ({ attrs }) => attrs?.hidden),
  أعمدة: hasColumns,
  'مربع نص': hasTextBox,
  'علامة مائية': ({ layout }) => Boolean(cleanDesign(layout).watermark),
  'لون الصفحة': ({ layout }) => Boolean(layout.pageColor || cleanDesign(layout).pageFill),
  'حدود الصفحة': hasOwnBorder,
  'تأثيرات التعبئة': ({ layout }) => Boolean(cleanDesign(layout).pageFill),
  'أرقام الأسطر': ({ layout }) => cleanLineNumbers(layout.lineNumbers).mode !== 'none',
  'عناصر التحكم': (_input, kinds) => kinds.has('contentControl') || kinds.has('controlBlock'),
  توهج: (_input, kinds) => kinds.has('glow'),
  'الرأس والتذييل': losesBands,
  'إعداد الصفحة لكل مقطع': losesSetups,
  'صور الرأس والتذييل': hasBandPictures,
  'الرسومات (تُحفظ صورًا)': hasDrawings,
  الصور: (_input, kinds) => kinds.has('image'),
  // A page of its own length has no places for pictures.
  'التفاف النص': ({ doc }) => some(doc, isPlaced),
  'مواضع الجدولة': ({ doc }) => some(doc, ({ attrs }) => attrs?.tabStops),
  'هوامش الخلية': ({ doc }) => some(doc, ({ attrs }) => attrs?.cellPad),
  'المحاذاة العمودية': ({ layout }) => layout.vAlign === 'center' || layout.vAlign === 'bottom',
  'حقول الدمج': (_input, kinds) => [...kinds].some(isMergeNode),
  'تقييد التحرير': ({ layout }) => isProtected(layout.protection),
} satisfies Record<string, Feature>

type FeatureName = keyof typeof FEATURES

const PLAIN: FeatureName[] = [
  'مرفق',
  'تعليقات',
  'تعقب التغييرات',
  'كائنات مخفية',
  'أعمدة',
  'مربع نص',
  'علامة مائية',
  'لون الصفحة',
  'حدود الصفحة',
  'إعداد الصفحة لكل مقطع',
  'أرقام الأسطر',
  'عناصر التحكم',
  'حقول الدمج',
  'تقييد التحرير',
]

const RICH: FeatureName[] = [
  'مرفق',
  'تعقب التغييرات',
  'كائنات مخفية',
  'تأثيرات التعبئة',
  'حدود الصفحة',
  'إعداد الصفحة لكل مقطع',
  'الرأس والتذييل',
  'صور الرأس والتذييل',
  'عناصر التحكم',
  'حقول الدمج',
  'تقييد التحرير',
  'توهج',
  'المحاذاة العمودية',
  'الرسومات (تُحفظ صورًا)',
]

const OF_WORD: FeatureName[] = ['مرفق', 'مربع نص', 'إعداد الصفحة لكل مقطع', 'الرسومات (تُحفظ صورًا)']

const LOST: Record<string, readonly FeatureName[]> = {
  docx: OF_WORD,
  dotx: OF_WORD,
  odt: RICH,
  rtf: RICH,
  html: [
    ...PLAIN.filter(name => name !== 'مربع نص' && name !== 'لون الصفحة'),
    'تأثيرات التعبئة',
    'التفاف النص',
    'مواضع الجدولة',
    'هوامش الخلية',
    'الرأس والتذييل',
    'المحاذاة العمودية',
  ],
  txt: [...PLAIN, 'الرأس والتذييل', 'الصور'],
}

/** The Arabic names of what the document holds and a file with that extension does not. */
export function lossesIn(extension: string, input: SaveInput, isOriginal = false): Losses {
  const all = LOST[extension] ?? []
  // An opened file has not lost what is new in the document.
  const lost = isOriginal ? all.filter(name => name === 'مرفق') : all
  const isShownOtherwise = ['odt', 'rtf', 'html'].includes(extension)
  if (!lost.length) return { lost: [], isShownOtherwise, isOriginal }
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
  const isThere = (name: FeatureName) => FEATURES[name](input, kinds, extension)
  return { lost: lost.filter(isThere), isShownOtherwise, isOriginal }
}
