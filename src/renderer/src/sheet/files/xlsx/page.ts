// Page settings: how a worksheet prints, from its setup, margins, breaks, headers and footers.

import { attribute, childrenNamed, textIn, type XmlElement } from '../../../office'
import { MARGINS } from '../../model/paper'
import type { HeaderFooterParts, HeaderFooterSet, SheetPageSetup } from '../../model/records'
import { first, flag, numberOf } from './parts'

/** Paper numbers of the file. */
export const PAPERS: Readonly<Record<number, string>> = {
  1: 'Letter',
  3: 'Tabloid',
  5: 'Legal',
  7: 'Executive',
  8: 'A3',
  9: 'A4',
  11: 'A5',
  13: 'B5',
}
export const ERRORS: Readonly<Record<string, SheetPageSetup['errors']>> = {
  blank: 'blank',
  dash: 'dash',
  NA: 'na',
}

const CM = 2.54 // in an inch
const HEADER_MARGIN = 0.3 // inches
const toCm = (inches: number) => Number((inches * CM).toFixed(2))

/** `part` gives a top-level element of the worksheet. Undefined when nothing differs from the usual. */
export function readPage(part: (local: string) => XmlElement | undefined): SheetPageSetup | undefined {
  const setup = part('pageSetup')
  const options = part('printOptions')
  const page: SheetPageSetup = { ...sizeOf(setup, part('sheetPr')), ...marginsOf(part('pageMargins')) }
  if (flag(setup, 'useFirstPageNumber')) page.firstPage = numberOf(setup, 'firstPageNumber') ?? 1
  if (flag(setup, 'blackAndWhite')) page.blackWhite = true
  if (flag(setup, 'draft')) page.draft = true
  const errors = ERRORS[attribute(setup, 'errors')]
  if (errors) page.errors = errors
  if (flag(options, 'gridLines')) page.gridlines = true
  if (flag(options, 'headings')) page.headings = true
  if (flag(options, 'horizontalCentered')) page.centerH = true
  if (flag(options, 'verticalCentered')) page.centerV = true
  const hf = headersOf(part('headerFooter'))
  if (hf) page.hf = hf
  const rowBreaks = breaksOf(part('rowBreaks'))
  const colBreaks = breaksOf(part('colBreaks'))
  if (rowBreaks.length) page.rowBreaks = rowBreaks
  if (colBreaks.length) page.colBreaks = colBreaks
  return Object.keys(page).length ? page : undefined
}

function sizeOf(setup: XmlElement | undefined, properties: XmlElement | undefined): SheetPageSetup {
  const page: SheetPageSetup = {}
  if (attribute(setup, 'orientation') === 'landscape') page.orientation = 'landscape'
  const size = PAPERS[numberOf(setup, 'paperSize') ?? 0]
  if (size && size !== 'A4') page.size = size
  if (flag(first(properties, 'pageSetUpPr'), 'fitToPage')) {
    // 0 leaves that direction free.
    const [fitW, fitH] = ['fitToWidth', 'fitToHeight'].map(name => numberOf(setup, name) ?? 1)
    if (fitW) page.fitW = fitW
    if (fitH) page.fitH = fitH
  } else {
    const scale = numberOf(setup, 'scale')
    if (scale && scale !== 100) page.scale = Math.min(400, Math.max(10, scale))
  }
  return page
}

function marginsOf(element: XmlElement | undefined): SheetPageSetup {
  if (!element) return {}
  const [top, bottom, left, right, header, footer] = [
    'top',
    'bottom',
    'left',
    'right',
    'header',
    'footer',
  ].map(side => numberOf(element, side) ?? 0)
  const own = [top, bottom, left, right]
  const known = (['normal', 'narrow', 'wide'] as const).find(name =>
    MARGINS[name].every((margin, i) => Math.abs(margin - own[i]) < 0.005),
  )
  const page: SheetPageSetup = {}
  if (known && known !== 'normal') page.margins = known
  if (!known) {
    page.margins = 'custom'
    page.custom = { top: toCm(top), bottom: toCm(bottom), left: toCm(left), right: toCm(right) }
  }
  if (Math.abs(header - HEADER_MARGIN) > 0.005 || Math.abs(footer - HEADER_MARGIN) > 0.005) {
    page.hfMargin = { header: toCm(header), footer: toCm(footer) }
  }
  return page
}

/** Breaks that were set by hand: the number of the row or column that starts the new page. */
function breaksOf(element: XmlElement | undefined): number[] {
  const places = childrenNamed(element, 'brk')
    .filter(each => flag(each, 'man'))
    .map(each => numberOf(each, 'id') ?? 0)
  return [...new Set(places)].filter(at => at > 0).sort((a, b) => a - b)
}

// Headers and footers

export const TEXTS = {
  oddHeader: 'header',
  oddFooter: 'footer',
  firstHeader: 'firstHeader',
  firstFooter: 'firstFooter',
  evenHeader: 'evenHeader',
  evenFooter: 'evenFooter',
} as const

function headersOf(element: XmlElement | undefined): HeaderFooterSet | undefined {
  if (!element) return undefined
  const set: HeaderFooterSet = {}
  for (const [local, name] of Object.entries(TEXTS)) {
    const text = first(element, local)
    const parts = text && headerParts(textIn(text))
    if (parts) set[name] = parts
  }
  if (flag(element, 'differentFirst')) set.diffFirst = true
  if (flag(element, 'differentOddEven')) set.diffOddEven = true
  if (!Object.keys(set).length) return undefined
  if (!flag(element, 'scaleWithDoc', true)) set.scaleWithDoc = false
  if (!flag(element, 'alignWithMargins', true)) set.alignMargins = false
  return set
}

const CODES: Readonly<Record<string, string>> = {
  P: '&[Page]',
  N: '&[Pages]',
  D: '&[Date]',
  T: '&[Time]',
  F: '&[File]',
  A: '&[Tab]',
  '&': '&',
}
const PLACES: Readonly<Record<string, 'l' | 'c' | 'r'>> = { L: 'l', C: 'c', R: 'r' }

/** A text such as "&LLeft&CPage &P", whose codes for fonts, sizes and colours are left out. */
export function headerParts(text: string): HeaderFooterParts | undefined {
  const parts: HeaderFooterParts = {}
  let place: 'l' | 'c' | 'r' = 'c'
  const codes = /&(?:"[^"]*"|K(?:[\da-f]{6}|\d\d[+-]\d{3})|\d{1,3}|([\s\S]))|[^&]+/gi
  for (const [piece, code] of text.matchAll(codes)) {
    const letter = code?.toUpperCase()
    if (letter && PLACES[letter]) place = PLACES[letter]
    else if (!piece.startsWith('&')) parts[place] = (parts[place] ?? '') + piece
    else if (letter && CODES[letter]) parts[place] = (parts[place] ?? '') + CODES[letter]
  }
  return Object.keys(parts).length ? parts : undefined
}
