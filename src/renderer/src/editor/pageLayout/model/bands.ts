// Headers and footers as text: page numbers, the three slots of a band, and one line for simple file formats.
import { english } from '../../../i18n'
import { numberText } from '../../schema/numberText'
import { hasRtlLetters, ownSide, type Side } from '../../schema/sides'
import type { DocLayout } from './settings'

export interface BandSlots {
  left: string
  center: string
  right: string
}

/** What `{title}` and `{date}` stand for. */
export interface BandValues {
  title: string
  date: string
}

export type BandKind = 'header' | 'footer'

export const BETWEEN = ' — '

type NumberSettings = Pick<DocLayout, 'pageNumberFormat' | 'pageNumberStart'> & Partial<DocLayout>

/** The words before a page's number and before their count: the document's own, whatever the interface speaks. */
export const PAGE_OF_PAGES = { ar: ['صفحة', 'من'], en: ['Page', 'of'] } as const

export function pageNumberText(layout: NumberSettings, page: number, pages: number): string {
  const shift = layout.pageNumberStart - 1
  const n = page + shift
  switch (layout.pageNumberFormat) {
    case 'arabic':
      return String(n).replace(/\d/g, digit => String.fromCharCode(0x0660 + Number(digit)))
    case 'roman':
      return numberText('lowerRoman', n)
    case 'pageOfPages': {
      const [page, of] = PAGE_OF_PAGES[layout.pageNumberWords ?? 'ar']
      return `${page} ${n} ${of} ${pages + shift}`
    }
    default:
      return String(n)
  }
}

/** The number alone, as contents and references name the page. */
export function bareNumberText(layout: NumberSettings, page: number): string {
  const { pageNumberFormat: format } = layout
  return pageNumberText(
    { ...layout, pageNumberFormat: format === 'pageOfPages' ? 'decimal' : format },
    page,
    page,
  )
}

/** The texts of an opened file's header may have several lines: one of the document's own settings has one. */
const inOneLine = (text: unknown) =>
  String(text ?? '')
    .split('\n')
    .filter(Boolean)
    .join(' ')

/** Of a layout, as they were typed. */
export const bandTexts = (layout: DocLayout, kind: BandKind): BandSlots => ({
  left: inOneLine(layout[`${kind}Left`]),
  center: inOneLine(layout[kind]),
  right: inOneLine(layout[`${kind}Right`]),
})

/** Among words it runs as they do, and keeps its place beside those of the other side. */
const dateAmong = (words: string, date: string): string => dateFrom(ownSide(null, words), date)

export function dateFrom(side: Side | null, date: string): string {
  if (!side) return date
  return side === 'rtl' ? `\u200f${date}` : `\u200e${date.replaceAll('\u200f', '')}`
}

export function bandParts(
  layout: DocLayout,
  kind: BandKind,
  page: number,
  pages: number,
  values: BandValues,
): BandSlots {
  if (layout.firstPageDifferent && page === 1) return { left: '', center: '', right: '' }
  const all = [bandTexts(layout, 'header'), bandTexts(layout, 'footer')].flatMap(texts =>
    Object.values(texts),
  )
  const written = [...all, values.title].join('')
  // An Arabic date has marks that would exchange its parts among English words.
  const date = english && !hasRtlLetters(written) ? values.date.replaceAll('\u200f', '') : values.date
  const fill = (text: unknown) => {
    const titled = String(text ?? '').replaceAll('{title}', () => values.title)
    return titled.replaceAll('{date}', () => dateAmong(titled.replaceAll('{date}', ''), date))
  }
  const texts = bandTexts(layout, kind)
  const slots: BandSlots = { left: fill(texts.left), center: fill(texts.center), right: fill(texts.right) }
  const slot = numberSlot(layout, kind)
  if (slot) slots[slot] = [slots[slot], pageNumberText(layout, page, pages)].filter(Boolean).join(BETWEEN)
  return slots
}

/** The slot of a band whose text ends with the page number. */
export function numberSlot(layout: DocLayout, kind: BandKind): keyof BandSlots | null {
  if (!layout.pageNumbers || layout.pageNumberPos !== (kind === 'header' ? 'top' : 'bottom')) return null
  return layout.pageNumberAlign === 'left' || layout.pageNumberAlign === 'right'
    ? layout.pageNumberAlign
    : 'center'
}

/** One line of a band's text, and the space that its rule adds. In px. */
const BAND_LINE = 18
const RULE_SPACE = 6

/** How much of its margin a band needs; 0 without text. */
export function bandRoom(layout: Partial<DocLayout>, kind: BandKind): number {
  const isHeader = kind === 'header'
  const texts = isHeader
    ? [layout.header, layout.headerLeft, layout.headerRight]
    : [layout.footer, layout.footerLeft, layout.footerRight]
  const hasNumber = layout.pageNumbers && layout.pageNumberPos === (isHeader ? 'top' : 'bottom')
  if (!hasNumber && !texts.some(Boolean)) return 0
  const distance = Number(isHeader ? layout.headerDistance : layout.footerDistance) || 0
  const hasRule = isHeader ? layout.headerLine : layout.footerLine
  return distance + BAND_LINE + (hasRule ? RULE_SPACE : 0)
}

export const todayInBands = (): string => new Date().toLocaleDateString('ar')
