// Text, lengths and tables of fonts and colours in a Rich Text file.
import { tabStopsOf } from '../../schema/tabStops'

export const TWIPS = 15 // per px
export const twips = (px: unknown) => Math.round((Number(px) || 0) * TWIPS)

const SIGNS: Record<string, string> = { '\\': '\\\\', '{': '\\{', '}': '\\}', '\t': '\\tab ' }

/** One escape for each UTF-16 unit beyond ASCII; other control characters mean nothing in text and go. */
export function escapeRtf(text: string): string {
  return text.replace(/[^ -[\]-z|~]/g, unit => {
    const code = unit.charCodeAt(0)
    if (code > 127) return `\\u${code > 32767 ? code - 65536 : code}?`
    return SIGNS[unit] ?? ''
  })
}

export const field = (code: string, result: string, isLocked = false) =>
  `{\\field${isLocked ? '\\fldlock' : ''}{\\*\\fldinst ${code}}{\\fldrslt ${result}}}`

/** The number of the page, and how many there are. */
export const PAGE_FIELDS = { page: field('PAGE', '1'), pages: field('NUMPAGES', '1') }

export type NoteKind = 'footnote' | 'endnote'
/** Only with the second is the number that begins a note a raised one in LibreOffice. */
export const NOTE_STYLES: Record<NoteKind, { text: string; number: string }> = {
  footnote: { text: '\\s1', number: '\\cs2' },
  endnote: { text: '\\s3', number: '\\cs4' },
}

/** LibreOffice takes the look of a note's last paragraph from its style alone: its side is that of most of the text. */
const stylesRtf = (rtl: boolean) =>
  [
    '{\\stylesheet{\\s0 Normal;}',
    ...Object.entries(NOTE_STYLES).flatMap(([kind, { text, number }]) => [
      `{${text}${rtl ? '\\rtlpar\\qr' : '\\ltrpar\\ql'}\\f0\\af0\\fs20\\afs20 ${kind} text;}`,
      `{\\*${number}\\super ${kind} reference;}`,
    ]),
    '}',
  ].join('')

/** The fonts and colours met so far, by their numbers. */
export class RtfTables {
  private readonly fonts = new Map<string, number>()
  private readonly colors = new Map<string, number>()

  font(name: string): number {
    return numberOf(this.fonts, name, 0)
  }

  /** Takes six digits. */
  color(digits: string): number {
    return numberOf(this.colors, digits, 1) // 0 is the automatic colour
  }

  toRtf(rtl: boolean): string {
    const fonts = [...this.fonts].map(([name, n]) => `{\\f${n}\\fnil\\fcharset0 ${escapeRtf(name)};}`)
    const colors = [...this.colors.keys()].map(digits => {
      const [red, green, blue] = channels(digits)
      return `\\red${red}\\green${green}\\blue${blue};`
    })
    return `{\\fonttbl${fonts.join('')}}{\\colortbl;${colors.join('')}}${stylesRtf(rtl)}`
  }
}

const channels = (digits: string) => [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16))

/** A colour as shapes have it: one number, the red in its lowest byte. */
export function shapeColor(digits: string): number {
  const [red, green, blue] = channels(digits)
  return red + green * 256 + blue * 65536
}

function numberOf(table: Map<string, number>, key: string, first: number): number {
  let number = table.get(key)
  if (number === undefined) {
    number = table.size + first
    table.set(key, number)
  }
  return number
}

const STOP_SIDES: Record<string, string> = { left: '', center: '\\tqc', right: '\\tqr', decimal: '\\tqdec' }
const STOP_LEADERS: Record<string, string> = { dot: '\\tldot', dash: '\\tlhyph', line: '\\tlul' }

export const tabStop = (at: number, align: string, leader?: string) =>
  `${STOP_SIDES[align]}${STOP_LEADERS[leader ?? ''] ?? ''}\\tx${twips(at)}`

export const tabStops = (value: unknown) =>
  tabStopsOf(value)
    .map(({ at, align, leader }) => tabStop(at, align, leader))
    .join('')
