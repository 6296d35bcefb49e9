// What a file of each kind cannot keep of a document, and what others show otherwise, named for the people who save it.

import { lookOf } from '../../pictures'
import { cleanDesign } from '../design'
import { isMergeNode } from '../mailings/model/mergeNodes'
import { cleanHyphenation, cleanLineNumbers, pageDimensions } from '../pageLayout/model'
import { cleanCarriedPages, isUntouched } from '../pageLayout/model/carried'
import { cleanNotes } from '../references/model/notes'
import { type TableKind, tableSpecOf } from '../references/model/tables'
import { isProtected } from '../review/protection'
import type { NodeJson } from '../schema/json'
import { flattenNamedStyles } from '../styles/model'
import { hasPlainCells } from './docx/write/tables'
import { hasMixedItem } from './listSides'
import { hasRtlLetters, isDark, isRtl, mostlyRtl, runsRtl, textOf } from './looks'
import { formOfLevel, fullStyle } from './numbers'
import { noteContent } from './pictures'
import type { Losses, SaveInput } from './records'
import { marginOf, sectionsOf, textWidth } from './sections'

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

const isRtlTable = (node: NodeJson, home: SaveInput['home']) =>
  node.type === 'table' && (/\p{L}/u.test(textOf(node)) || node.attrs?.dir ? runsRtl(node) : home !== 'ltr')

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

/** Whether a list ends in a box that the text after it stands beside. */
function endsInBox({ type, attrs, content }: NodeJson): boolean {
  const last = /List$|^listItem$/.test(type) && content?.at(-1)
  return last ? endsInBox(last) : type === 'textBox' && /^(left|right)$/.test(attrs?.float)
}

/**
 * A Word file has only the words of one in a cell. LibreOffice puts no Arabic text of a web page beside one, and text
 * after a list a line lower.
 */
const hasTextBox: Feature = ({ doc }, _kinds, extension) => {
  if (extension === 'html' && some(doc, node => isList(node) && endsInBox(node))) return true
  if (WORD_FILES.includes(extension))
    return some(doc, node => isFrame(node) && node.content?.some(inner => some(inner, isBox)))
  return some(
    doc,
    ({ type, attrs }) =>
      type === 'textBox' &&
      (/^(left|right)$/.test(attrs?.float) || !['rtf', 'html'].includes(extension)) &&
      (extension !== 'html' || mostlyRtl(doc.content)),
  )
}

const LETTER = 6 // px, of usual text
const LINE = 18
const LEAST_GAP = 10

/**
 * LibreOffice fills what an Arabic table leaves open of its line with a cell, whose empty line has the document's own
 * distance wherever a cell holds more than a paragraph.
 */
const hasTallRows = ({ doc, layout, home }: SaveInput): boolean =>
  !hasPlainCells(doc) &&
  doc.content.some(table => {
    const { fit, tableAlign } = table.attrs ?? {}
    const widths = (table.content?.[0]?.content ?? []).flatMap(({ attrs }) => attrs?.colwidth ?? [0])
    const width = widths.reduce((sum: number, one) => sum + Number(one), 0)
    const isNarrow = widths.every(Boolean) && width + LEAST_GAP < textWidth(layout)
    const isMoved = tableAlign === 'center' || tableAlign === 'left'
    return isNarrow && fit !== 'contents' && !isMoved && isRtlTable(table, home)
  })

/** Whether a row of exact height is too low for its words. */
const hasHiddenWords = ({ doc, layout }: SaveInput): boolean =>
  some(doc, ({ type, content: cells = [] }) => {
    if (type !== 'tableRow') return false
    return cells.some(({ attrs, content = [] }) => {
      const width = attrs?.colwidth?.[0] || textWidth(layout) / cells.length
      const lines = content.map(block => Math.max(1, Math.ceil((textOf(block).length * LETTER) / width)))
      return (
        attrs?.heightRule === 'exact' &&
        lines.reduce((sum, count) => sum + count, 0) * LINE > attrs.cellHeight
      )
    })
  })

/** Others hold them as part of the picture, which takes more room in the text. */
const hasEffects = ({ type, attrs }: NodeJson) => {
  const { shadow, glow, reflect } = type === 'image' ? lookOf(attrs ?? {}) : {}
  return shadow || glow || reflect
}

/** Words that are turned in their cell. */
const isTurned = ({ attrs }: NodeJson) => attrs?.textDir

const hasRepeatedRows: Feature = ({ doc }) => some(doc, ({ attrs }) => attrs?.repeatHeader)

const isAbove = ({ type, attrs }: NodeJson) => type === 'image' && attrs?.wrapType === 'topBottom'
const isTurnedInLine = (node: NodeJson) =>
  node.type === 'image' && Number(node.attrs?.rotate ?? 0) % 180 !== 0 && !isPlaced(node)
const isBeside = ({ type, attrs }: NodeJson) => type === 'image' && /^(left|right)$/.test(String(attrs?.wrap))

/** Whether a picture stands beside a text whose first line ends before it. */
function besideLaterLine({ content = [] }: NodeJson, width: number): boolean {
  const before = content.slice(0, Math.max(0, content.findLastIndex(isBeside)))
  return before.reduce((sum, node) => sum + textOf(node).length, 0) * LETTER > 0.8 * width
}

const movesText = (node: NodeJson) => isPlaced(node) && !/^(behind|front)$/.test(String(node.attrs?.wrapType))

/** About as high as the page has it, px. */
function heightOf({ type, attrs, content = [] }: NodeJson, width: number): number {
  if (type === 'image') return isPlaced({ type, attrs }) ? 0 : Number(attrs?.height) || 0
  const inside = content.reduce((sum, node) => sum + heightOf(node, width), 0)
  const isText = type === 'paragraph' || type === 'heading'
  return isText ? inside + Math.ceil((textOf({ type, content }).length * LETTER) / width) * LINE : inside
}

/** Whether a picture that text runs around stands on a later page than the first. */
function hasLaterPlaces({ doc, layout }: Pick<SaveInput, 'doc' | 'layout'>): boolean {
  const room = pageDimensions(layout).h - layout.marginTop - layout.marginBottom
  const last = doc.content.findLastIndex(({ content }) => content?.some(movesText))
  const before = doc.content.slice(0, Math.max(0, last))
  return before.reduce((sum, node) => sum + heightOf(node, textWidth(layout)), 0) > room
}

/** Whether a picture of a Word file stands elsewhere when its place is counted from the other side. */
function countsFromRight(node: NodeJson, layout: SaveInput['layout']): boolean {
  const { posX, width, aside } = node.attrs ?? {}
  if (!isPlaced(node)) return node.type === 'image' && Boolean(aside)
  const isCentred = Math.abs(2 * posX + Number(width) - pageDimensions(layout).w) < 2
  return !isCentred && !marginOf(posX, Number(width), layout)
}

/** LibreOffice moves a table clear of a placed picture only where that has no text beside it, and in no OpenDocument text. */
const coversTable = ({ attrs }: NodeJson, extension: string) =>
  attrs?.isOverTable && (attrs.wrapType !== 'topBottom' || extension === 'odt')

/**
 * LibreOffice counts the place of a picture from the side where its paragraph begins. From a web page it puts no Arabic
 * text beside one, and text in the line of one that stands alone. In Word files one that was turned has its old width,
 * and formulas of an RTF file stand on their line. A picture beside the text begins there with its paragraph, and a placed
 * one may stand on the page before.
 */
const hasMirrored: Feature = ({ doc, layout, home }, _kinds, extension) =>
  (extension === 'rtf' && hasLaterPlaces({ doc, layout })) ||
  (extension !== 'html' && some(doc, node => coversTable(node, extension))) ||
  some(doc, node => {
    if (extension === 'rtf' && besideLaterLine(node, textWidth(layout))) return true
    if (WORD_FILES.includes(extension) && node.content?.some(isTurnedInLine)) return true
    if (extension === 'rtf' && drawingKind(node) === 'equation') return true
    const isArabic = () => (textOf(node).trim() ? isRtl(node) : home !== 'ltr')
    if (WORD_FILES.includes(extension))
      return node.content?.some(inner => countsFromRight(inner, layout)) && isArabic()
    if (extension !== 'html') return extension === 'rtf' && node.content?.some(isPlaced) && isArabic()
    return node.content?.some(isAbove) || (node.content?.some(isBeside) && isArabic())
  })

const ODT_BORDERS = ['single', 'dotted', 'dashed', 'double']

/** Signs in place of a line are kept by Word files only, and so are borders of some pages. */
const hasWordBorder: Feature = (input, _kinds, extension) => {
  const { pageBorder: border, watermark } = cleanDesign(input.layout)
  if (!border || border.art) return Boolean(border)
  // Around the text alone they stand around header and footer as well, and a watermark is part of a header.
  if (border.offsetFrom === 'text' && (bandsOf(input) || watermark)) return true
  // Without those at the sides, the others are as long as the text.
  const { top, right, bottom, left } = border.sides
  if (extension !== 'odt' && border.offsetFrom === 'page' && !(top && right && bottom && left)) return true
  if (extension === 'odt' && (border.setting === 'shadow' || !ODT_BORDERS.includes(border.style))) return true
  return RICH_FILES.includes(extension) && border.applyTo !== 'all'
}

/**
 * LibreOffice gives the first column of an Arabic text the width of the last, and in RTF files its place as well. From
 * both kinds of files others fill the first column of a document's last page before the next, and from an OpenDocument
 * text where it has footnotes.
 */
const hasColumns: Feature = ({ doc, layout }, kinds, extension) => {
  const sections = sectionsOf(doc.content, layout)
  const inColumns = sections.filter(({ columns }) => columns.count > 1)
  if ([...WORD_FILES, 'rtf'].includes(extension) && inColumns.includes(sections[sections.length - 1]))
    return true
  if (WORD_FILES.includes(extension))
    return mostlyRtl(doc.content) && inColumns.some(({ columns }) => !columns.equal)
  if (extension === 'rtf') return inColumns.some(({ nodes }) => mostlyRtl(nodes))
  if (extension === 'odt') return inColumns.some(({ nodes }) => nodes.some(node => some(node, isFootnote)))
  return inColumns.length > 0 || kinds.has('columnBreak')
}

const isOnDark = ({ attrs }: NodeJson) => isDark(attrs?.shading ?? '')

/** LibreOffice has them at the left of every text from a Word file, and none to be seen beside a dark paragraph. */
const hasLineNumbers: Feature = ({ doc, layout }, _kinds, extension) =>
  cleanLineNumbers(layout.lineNumbers).mode !== 'none' &&
  (!WORD_FILES.includes(extension) ||
    mostlyRtl(doc.content) ||
    some(flattenNamedStyles(doc, layout.namedStyles ?? []), isOnDark))

/** LibreOffice gives digits among the Arabic words of a web page the size of their paragraph. */
const hasSizedDigits: Feature = ({ doc, layout }) =>
  some(
    flattenNamedStyles(doc, layout.namedStyles ?? []),
    node =>
      node.content?.some(
        ({ text, marks }) => /\d/.test(text ?? '') && marks?.some(({ attrs }) => attrs?.fontSize),
      ) && isRtl(node),
  )

/** Word processors divide no words of a web page. */
const hasHyphens: Feature = ({ doc, layout }) =>
  cleanHyphenation(layout.hyphenation).mode === 'auto' && /[a-z]{5}/i.test(textOf(doc))

/** LibreOffice makes a washed-out picture paler. */
const hasWatermark: Feature = ({ layout }, _kinds, extension) => {
  const { watermark } = cleanDesign(layout)
  if (![...WORD_FILES, ...RICH_FILES].includes(extension)) return Boolean(watermark)
  return watermark?.kind === 'picture' && watermark.washout
}

const isEndnote = ({ type, attrs }: NodeJson) => type === 'noteRef' && attrs?.kind === 'endnote'
const isFootnote = (node: NodeJson) => node.type === 'noteRef' && !isEndnote(node)

/** A page of their own in LibreOffice; an OpenDocument text keeps them below the text where it has no columns. */
const hasMovedEndnotes: Feature = ({ doc, layout }, _kinds, extension) =>
  some(doc, isEndnote) &&
  (extension !== 'odt' || sectionsOf(doc.content, layout).some(({ columns }) => columns.count > 1))

/** LibreOffice turns no facing margins with a border that counts from the paper's edge. */
const hasUnturnedMargins: Feature = ({ layout }) => {
  const { mirrorMargins, marginLeft, marginRight, gutter, gutterPos } = layout
  const inner = marginLeft + (gutterPos === 'top' ? 0 : gutter)
  return mirrorMargins && inner !== marginRight && cleanDesign(layout).pageBorder?.offsetFrom === 'page'
}

/** Whether a note runs the other way than most of the text. */
function hasOtherNotes(doc: NodeJson): boolean {
  const rtl = mostlyRtl(doc.content ?? [])
  return some(doc, note => {
    const last = isFootnote(note) && noteContent(note.attrs?.content)?.content?.at(-1)
    return last && textOf(last).trim() && isRtl(last) !== rtl
  })
}

/** LibreOffice joins a large Arabic letter to the next one, and knows none in the margin. */
const hasDropCap: Feature = ({ doc }, _kinds, extension) =>
  some(doc, node => {
    const cap = node.attrs?.dropCap
    return cap && (['rtf', 'html'].includes(extension) || cap === 'margin' || isRtl(node))
  })

const hasArabicDigits = ({ type, attrs }: NodeJson) =>
  type === 'orderedList' && formOfLevel(attrs?.listStyle, 0).format === 'hindiNumbers'

const countsInArabic = ({ type, attrs }: NodeJson) => type === 'seqField' && attrs?.format === 'arabic'

const isList = ({ type }: NodeJson) => type === 'orderedList' || type === 'bulletList'

const isStyled = ({ marks }: NodeJson) => marks?.some(({ attrs }) => attrs?.fontSize || attrs?.color)

/** LibreOffice gives the number or mark of a web page's item the look that all of its words have. */
const hasStyledItems = (list: NodeJson): boolean =>
  isList(list) &&
  Boolean(
    list.content?.some(
      ({ content: [first] = [] }) => first?.content?.length && first.content.every(isStyled),
    ),
  )

const PLAIN_NUMBERS = ['decimal', 'lowerLetter', 'upperLetter', 'lowerRoman', 'upperRoman']

/** Word processors take no others from a web page, each with a stop after it. */
function hasRichNumbers(list: NodeJson): boolean {
  const { type, attrs } = list
  if (type !== 'orderedList') return false
  if (hasStyledItems(list)) return true
  const { format, before, after } = formOfLevel(fullStyle(list), 0)
  return attrs?.listStyle === 'multilevel' || before + after !== '.' || !PLAIN_NUMBERS.includes(format)
}

/** Word processors know few marks in a web page, and draw a hollow square. */
const hasOwnBullets = (list: NodeJson) =>
  list.type === 'bulletList' &&
  (!['disc', 'circle'].includes(list.attrs?.listStyle ?? 'disc') || hasStyledItems(list))

/** LibreOffice writes 1, 2, 3 there. */
const hasOtherNumbers: Feature = ({ doc, layout }, kinds, extension) => {
  if (extension === 'html') return some(doc, hasRichNumbers)
  return (
    (kinds.has('noteRef') && cleanNotes(layout.notes).footFormat === 'arabic') ||
    (extension !== 'rtf' && some(doc, hasArabicDigits)) ||
    (WORD_FILES.includes(extension) && some(doc, countsInArabic))
  )
}

/** Whether the pages of such a table stand at the end of its lines. */
const hasLeadersOf =
  (kind: TableKind): Feature =>
  ({ doc }) =>
    some(
      doc,
      ({ attrs, content }) =>
        content?.some(({ type }) => type === 'leaderTab') && tableSpecOf(attrs ?? {})?.kind === kind,
    )

const isTurnedDate = ({ type, attrs }: NodeJson) =>
  type === 'docField' && attrs?.kind === 'date' && /^(en-long|date-time)$/.test(attrs.format)

const isMixedCitation = ({ type, attrs }: NodeJson) =>
  type === 'citation' && hasRtlLetters(attrs?.cached ?? '') && /\d/.test(attrs?.cached)

const isDeletedRow = ({ type, attrs }: NodeJson) =>
  type === 'tableRow' && /"kind":"del"/.test(attrs?.trackBlock ?? '')

/** Word files keep them all, but LibreOffice shows a deleted row like any other. */
const hasRevisions: Feature = ({ doc }, kinds, extension) =>
  WORD_FILES.includes(extension)
    ? some(doc, isDeletedRow)
    : ['insertion', 'deletion', 'formatChange'].some(kind => kinds.has(kind)) ||
      some(doc, ({ attrs }) => attrs?.trackBlock)

const hasBandPictures: Feature = ({ carried }) =>
  JSON.stringify(cleanCarriedPages(carried)?.shown ?? '').includes('"type":"image"')

/**
 * Only Word files have them, with their names in place of a recipient. Where a condition or a recipient's number stands,
 * LibreOffice shows nothing before the merge.
 */
const hasMergeFields: Feature = ({ showsRecipient }, kinds, extension) =>
  WORD_FILES.includes(extension) && !showsRecipient
    ? kinds.has('mergeIf') || kinds.has('mergeRule')
    : [...kinds].some(isMergeNode)

/** By the Arabic name, which the interface translates. */
const FEATURES = {
  مرفق: (_input, kinds) => kinds.has('attachment'),
  تعليقات: ({ comments }) => Boolean(comments?.length),
  'تعقب التغييرات': hasRevisions,
  'كائنات مخفية': ({ doc }) => some(doc, ({ attrs }) => attrs?.hidden),
  أعمدة: hasColumns,
  'مربع نص': hasTextBox,
  'علامة مائية': hasWatermark,
  'لون الصفحة': ({ layout }) => Boolean(layout.pageColor || cleanDesign(layout).pageFill),
  'حدود الصفحة': (input, kinds, extension) =>
    [...WORD_FILES, ...RICH_FILES].includes(extension)
      ? hasWordBorder(input, kinds, extension)
      : Boolean(cleanDesign(input.layout).pageBorder),
  'تأثيرات التعبئة': ({ layout }) => Boolean(cleanDesign(layout).pageFill),
  'أرقام الأسطر': hasLineNumbers,
  'عناصر التحكم': (_input, kinds) => kinds.has('contentControl') || kinds.has('controlBlock'),
  توهج: (_input, kinds) => kinds.has('glow'),
  'الرأس والتذييل': losesBands,
  'إعداد الصفحة لكل مقطع': losesSetups,
  'صور الرأس والتذييل': hasBandPictures,
  'الرسومات (تُحفظ صورًا)': hasDrawings,
  // LibreOffice has no dots in those of a web page.
  'جدول المحتويات': (input, kinds, extension) =>
    kinds.has('tableOfContents') || hasLeadersOf('manualToc')(input, kinds, extension),
  'جدول الأشكال': hasLeadersOf('figures'),
  فهرس: hasLeadersOf('index'),
  'جدول المرجعيات': hasLeadersOf('authorities'),
  'تأثيرات النص': (_input, kinds) => ['shadow', 'outline', 'glow'].some(effect => kinds.has(effect)),
  // LibreOffice has one line of one kind under all text of a web page.
  'الخط السفلي': ({ doc }) =>
    some(doc, ({ marks }) => marks?.some(({ type, attrs }) => type === 'underline' && attrs?.variant)),
  'حجم الخط': hasSizedDigits,
  الواصلة: hasHyphens,
  'قائمة مهام': (_input, kinds) => kinds.has('taskList'), // LibreOffice shows no boxes of a web page
  'التعداد النقطي': ({ doc }) => some(doc, hasOwnBullets),
  الصور: (_input, kinds) => kinds.has('image'),
  // From an RTF file, LibreOffice has none on a picture.
  ارتباطات: ({ doc }) =>
    some(doc, ({ type, marks }) => type === 'image' && marks?.some(({ type }) => type === 'link')),
  // A page of its own length has no places for pictures.
  'التفاف النص': ({ doc }) => some(doc, isPlaced),
  'مواضع الجدولة': ({ doc }) => some(doc, ({ attrs }) => attrs?.tabStops),
  'مواضع الصور': hasMirrored,
  'تأثيرات الصورة': ({ doc }) => some(doc, hasEffects),
  'اتجاه النص': ({ doc, home }, _kinds, extension) =>
    hasMixedItem(doc) ||
    some(doc, table => (extension === 'html' || isRtlTable(table, home)) && some(table, isTurned)),
  'هوامش الخلية': ({ doc }) => some(doc, ({ attrs }) => attrs?.cellPad),
  // A web page shows all words of a row.
  'ارتفاع الصف': (input, _kinds, extension) =>
    extension === 'html' ? hasHiddenWords(input) : hasTallRows(input),
  // LibreOffice has them on the first page only.
  'تكرار صفوف العنوان': hasRepeatedRows,
  // From an RTF file it has an English table further left than the text.
  'محاذاة الجدول': ({ doc, home }, _kinds, extension) =>
    some(doc, table =>
      extension === 'rtf'
        ? table.type === 'table' &&
          !isRtlTable(table, home) &&
          !/^(center|right)$/.test(table.attrs?.tableAlign)
        : table.attrs?.tableAlign === 'left' && isRtlTable(table, home),
    ),
  'حرف استهلالي': hasDropCap,
  'الحواشي الختامية': hasMovedEndnotes,
  الهوامش: hasUnturnedMargins,
  // LibreOffice has all at the foot of the page, and those of an RTF file at one side.
  'موضع الحواشي السفلية': ({ doc, layout }, _kinds, extension) =>
    (cleanNotes(layout.notes).footPosition === 'text' && some(doc, isFootnote)) ||
    (extension === 'rtf' && hasOtherNotes(doc)),
  الترقيم: hasOtherNumbers,
  'رقم الصفحة': ({ layout }, _kinds, extension) =>
    layout.pageNumbers &&
    (layout.pageNumberFormat === 'arabic' || (extension === 'rtf' && layout.pageNumberStart !== 1)),
  'المحاذاة العمودية': ({ layout }) => layout.vAlign === 'center' || layout.vAlign === 'bottom',
  'حقول الدمج': hasMergeFields,
  'تقييد التحرير': ({ layout }) => isProtected(layout.protection),
  // LibreOffice counts none in a file that it has only just opened.
  'عدد الكلمات': ({ doc }) => some(doc, ({ type, attrs }) => type === 'docField' && attrs?.kind === 'words'),
  // It turns the parts of an English date in an Arabic line.
  التاريخ: ({ doc }) => some(doc, node => node.content?.some(isTurnedDate) && isRtl(node)),
  // In an English line it sets the year over an Arabic name.
  الاستشهادات: ({ doc }) => some(doc, node => node.content?.some(isMixedCitation) && !isRtl(node)),
  // It has words of its own for those above and below in an Arabic text.
  'إسناد ترافقي': ({ doc }) =>
    some(
      doc,
      node =>
        node.content?.some(({ type, attrs }) => type === 'crossRef' && attrs?.show === 'position') &&
        isRtl(node),
    ),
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

const IN_WORD: FeatureName[] = [
  'ارتفاع الصف',
  'علامة مائية',
  'اتجاه النص',
  'تأثيرات الصورة',
  'مواضع الصور',
  'محاذاة الجدول',
  'حرف استهلالي',
  'الترقيم',
  'أعمدة',
  'حدود الصفحة',
  'تأثيرات التعبئة',
  'حقول الدمج',
  'تعقب التغييرات',
  'عدد الكلمات',
  'التاريخ',
  'الاستشهادات',
  'إسناد ترافقي',
  'رقم الصفحة',
  'المحاذاة العمودية',
  'أرقام الأسطر',
  'الحواشي الختامية',
  'موضع الحواشي السفلية',
  'توهج',
  'الهوامش',
]

/** Right in the file, but drawn otherwise by LibreOffice or the like. */
const DIFFERING: Record<string, readonly FeatureName[]> = {
  docx: IN_WORD,
  dotx: IN_WORD,
  odt: [
    'أعمدة',
    'اتجاه النص',
    'تأثيرات الصورة',
    'حرف استهلالي',
    'الحواشي الختامية',
    'موضع الحواشي السفلية',
    'الهوامش',
    'مواضع الصور',
  ],
  rtf: [
    'علامة مائية',
    'اتجاه النص',
    'تأثيرات الصورة',
    'تكرار صفوف العنوان',
    'محاذاة الجدول',
    'حرف استهلالي',
    'أعمدة',
    'أرقام الأسطر',
    'مربع نص',
    'مواضع الصور',
    'رقم الصفحة',
    'الترقيم',
    'الحواشي الختامية',
    'موضع الحواشي السفلية',
    'ارتباطات',
    'الهوامش',
  ],
  html: [
    'اتجاه النص',
    'حرف استهلالي',
    'الترقيم',
    'التعداد النقطي',
    'قائمة مهام',
    'مواضع الصور',
    'الخط السفلي',
    'حجم الخط',
    'الواصلة',
    'تأثيرات النص',
    'ارتفاع الصف',
    'تأثيرات الصورة',
    'مربع نص',
    'جدول المحتويات',
    'جدول الأشكال',
    'فهرس',
    'جدول المرجعيات',
  ],
}

/** The Arabic names of what the document holds and a file with that extension does not, or not as other programs show it. */
export function lossesIn(extension: string, input: SaveInput, isOriginal = false): Losses {
  const all = LOST[extension] ?? []
  // An opened file has not lost what is new in the document.
  const lost = isOriginal ? all.filter(name => name === 'مرفق') : all
  // What was in the opened file looks there as it did.
  const differing = isOriginal ? [] : (DIFFERING[extension] ?? [])
  if (!lost.length && !differing.length) return { lost: [], differing: [], isOriginal }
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
  return { lost: lost.filter(isThere), differing: differing.filter(isThere), isOriginal }
}
