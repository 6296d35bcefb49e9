// Headers and footers: the texts in the margins of printed pages, and the codes that they may hold.

import { PARSE_LOCALE, SYSTEM_ORDER } from '../../i18n/dateOrder'
import { COMMA, english } from '../../i18n/words'
import type { HeaderFooterParts, HeaderFooterSet, SheetPageSetup } from './records'

export type HeaderSide = 'header' | 'footer'
export type PartsKey = HeaderSide | `${'first' | 'even'}${Capitalize<HeaderSide>}`

export interface HeaderFooterContext {
  /** The number that the page shows. */
  page: number
  pages: number
  file: string
  tab: string
}

interface Code {
  code: string
  label: string
  /** What stands for it in a workbook file. */
  inFile: string
  fill: (context: HeaderFooterContext) => string | number
}

/** As the system writes it, but in no other order than the dates of the cells. */
const today = () => new Date().toLocaleDateString(PARSE_LOCALE === SYSTEM_ORDER ? [] : PARSE_LOCALE)
const timeNow = () => new Date().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })

export const HF_CODES: readonly Code[] = [
  { code: '&[Page]', label: 'رقم الصفحة', inFile: '&P', fill: ({ page }) => page },
  { code: '&[Pages]', label: 'عدد الصفحات', inFile: '&N', fill: ({ pages }) => pages },
  { code: '&[Date]', label: 'التاريخ', inFile: '&D', fill: today },
  { code: '&[Time]', label: 'الوقت', inFile: '&T', fill: timeNow },
  { code: '&[File]', label: 'اسم الملف', inFile: '&F', fill: ({ file }) => file },
  { code: '&[Tab]', label: 'اسم الورقة', inFile: '&A', fill: ({ tab }) => tab },
]

const say = (arabic: string, inEnglish: string) => (english ? inEnglish : arabic)
const PAGE = say('صفحة &[Page]', 'Page &[Page]')

/** The parts become the document's text, in the interface's language. */
export const HF_PRESETS: readonly { id: string; label: string; parts: HeaderFooterParts }[] = [
  { id: 'none', label: '(بلا)', parts: {} },
  { id: 'page', label: 'صفحة 1', parts: { c: PAGE } },
  { id: 'pageOf', label: 'صفحة 1 من ?', parts: { c: `${PAGE} ${say('من', 'of')} &[Pages]` } },
  { id: 'tab', label: 'اسم الورقة', parts: { c: '&[Tab]' } },
  { id: 'file', label: 'اسم الملف', parts: { c: '&[File]' } },
  { id: 'tabPage', label: 'اسم الورقة، صفحة 1', parts: { c: `&[Tab]${COMMA}${PAGE}` } },
  { id: 'filePage', label: 'اسم الملف، صفحة 1', parts: { c: `&[File]${COMMA}${PAGE}` } },
  {
    id: 'confidential',
    label: 'سري، التاريخ، صفحة 1',
    parts: { l: say('سري', 'Confidential'), c: '&[Date]', r: PAGE },
  },
  { id: 'dateTime', label: 'التاريخ والوقت', parts: { l: '&[Date]', r: '&[Time]' } },
]

/** From the paper's left to its right, whatever the direction of sheet and interface. */
export const SECTIONS = ['l', 'c', 'r'] as const
export type Section = (typeof SECTIONS)[number]

/** Centimetres from the paper's edge. */
export const HF_MARGIN = 0.76

const VARIANTS = {
  header: { first: 'firstHeader', even: 'evenHeader' },
  footer: { first: 'firstFooter', even: 'evenFooter' },
} as const

/** The set in use, with an older plain header or footer as a centre part. */
export function hfOf({ hf, header, footer }: SheetPageSetup): HeaderFooterSet {
  const set = { ...hf }
  if (!set.header && header) set.header = { c: header }
  if (!set.footer && footer) set.footer = { c: footer }
  return set
}

/** `n` is the page's place in the print, from 1, whatever number it shows. */
export function partsKey(set: HeaderFooterSet, side: HeaderSide, n: number): PartsKey {
  if (set.diffFirst && n === 1) return VARIANTS[side].first
  return set.diffOddEven && n % 2 === 0 ? VARIANTS[side].even : side
}

export const partsFor = (set: HeaderFooterSet, side: HeaderSide, n: number): HeaderFooterParts | undefined =>
  set[partsKey(set, side, n)]

/** The usual parts of that side, then the variants that are switched on. */
export function keysInUse(set: HeaderFooterSet, side: HeaderSide): PartsKey[] {
  const { first, even } = VARIANTS[side]
  return [side, ...(set.diffFirst ? [first] : []), ...(set.diffOddEven ? [even] : [])]
}

export const hasText = (parts: HeaderFooterParts | undefined): boolean => SECTIONS.some(at => parts?.[at])

export const hasHF = (set: HeaderFooterSet): boolean =>
  [...keysInUse(set, 'header'), ...keysInUse(set, 'footer')].some(key => hasText(set[key]))

/** An empty text leaves the section out. */
export function withText(set: HeaderFooterSet, key: PartsKey, at: Section, text: string): HeaderFooterSet {
  const { [at]: _, ...others } = set[key] ?? {}
  return { ...set, [key]: text ? { ...others, [at]: text } : others }
}

const AMPERSAND = /&(?:\[[a-z]+\])?/gi
const codeOf = (text: string) => HF_CODES.find(({ code }) => code.toLowerCase() === text.toLowerCase())

export const fillCodes = (text: string, context: HeaderFooterContext): string =>
  text.replace(AMPERSAND, found => String(codeOf(found)?.fill(context) ?? found))

const toExcelCodes = (text: string) => text.replace(AMPERSAND, found => codeOf(found)?.inFile ?? `&${found}`)

export function toExcelHF(parts: HeaderFooterParts | undefined): string | undefined {
  const section = (at: Section) => (parts?.[at] ? `&${at.toUpperCase()}${toExcelCodes(parts[at])}` : '')
  return SECTIONS.map(section).join('') || undefined
}
