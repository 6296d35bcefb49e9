// Fonts that come with a PDF: where this computer lacks them, changed lines stand in them all the same.

import type { PDFPageProxy } from 'pdfjs-dist'
import { isAvailable, isOnlyDownloaded } from '../../fonts'
import { toBase64 } from '../../office/base64'
import { describeFont, type LetterSample } from '../model/analysis'
import type { PageFont } from '../model/operations'
import { misdrawnIn } from './misdrawn'
import { hasSerifs } from './serifs'

interface EmbeddedFont {
  family: string
  weight: number
  style: 'normal' | 'italic'
  data: Uint8Array<ArrayBuffer>
  hasSerifs: boolean
  face: FontFace
  misdrawn: Set<string>
}

type LoadedFont = PageFont & { data?: Uint8Array<ArrayBuffer>; missingFile?: boolean }

type Range = readonly [from: number, to: number]

/** A file has single shapes of letters that join: no words can be written with them. */
const UNJOINED: readonly Range[] = [
  [0x20, 0x5ff],
  [0x10a0, 0x13ff],
  [0x1e00, 0xa7ff],
  [0xac00, 0xd7af],
  [0xf900, 0xfb4f],
  [0xff00, 0xffef],
]

const rangeWithout = (letters: Iterable<string>): string => {
  let ranges = UNJOINED
  for (const letter of letters) {
    const code = letter.codePointAt(0)!
    ranges = ranges.flatMap(([from, to]): Range[] => {
      if (code < from || code > to) return [[from, to]]
      const around: Range[] = [
        [from, code - 1],
        [code + 1, to],
      ]
      return around.filter(([first, last]) => first <= last)
    })
  }
  return ranges.map(range => `U+${range.map(code => code.toString(16)).join('-')}`).join(', ')
}

/** For what the file lacks: on Windows, and of the program's own fonts. */
const ALIKE = { serif: ['Georgia', 'Gelasio'], sans: ['Segoe UI', 'Vazirmatn'] }

const WEIGHTS: readonly [RegExp, number][] = [
  [/(extra|ultra)-?light/i, 200],
  [/thin/i, 100],
  [/light/i, 300],
  [/medium/i, 500],
  [/(extra|ultra)-?bold/i, 800],
  [/semi|demi/i, 600],
  [/black|heavy/i, 900],
]

/** By name and length: what was merged may have a font twice, each with the letters that its file used. */
const fonts = new Map<string, EmbeddedFont>()

/** Of those that the others' look does not tell apart, by the name that the renderer gave them: a family of their own. */
const ownFamilies = new Map<string, string>()

const named = (family: string) => `embedded ${family}`

/** The names that the family goes by here, with those of others for missing letters. `loadedName` is of one of its fonts. */
export function embeddedFamily(name: string, loadedName = ''): string | undefined {
  const font = [...fonts.values()].find(({ family }) => family === named(name))
  if (!font) return undefined
  const own = ownFamilies.get(loadedName)
  return [...(own ? [own] : []), font.family, ...ALIKE[font.hasSerifs ? 'serif' : 'sans']].join(', ')
}

/** Takes over what the page was drawn with. `signs` are those of the page. */
export function takeFonts({ commonObjs }: PDFPageProxy, signs: readonly LetterSample[]): void {
  for (const [, font] of commonObjs as unknown as Iterable<[string, LoadedFont | null]>) {
    if (!font?.loadedName || !font.data || font.missingFile || font.isType3Font) continue
    const { data, name = '', loadedName } = font
    const { family, bold, italic } = describeFont(font)
    if (isAvailable(family) && !isOnlyDownloaded(family)) continue
    const usual = bold ? 700 : 400
    const weight = WEIGHTS.find(([pattern]) => pattern.test(name.split('-')[1] ?? ''))?.[1]
    const style = italic ? 'italic' : 'normal'
    const own = signs.filter(sign => sign.font === loadedName)
    const take = (family: string, weight: number) => {
      const key = `${name} ${data.length} ${family}`
      const look = `${style} ${weight}`
      const known = fonts.get(key)
      const face = known?.face ?? new FontFace(family, data, { weight: `${weight}`, style })
      const misdrawn = known?.misdrawn ?? new Set()
      document.fonts.add(face)
      for (const letter of misdrawnIn(own, `${look} 100px '${family}'`)) misdrawn.add(letter)
      face.unicodeRange = rangeWithout(misdrawn)
      if (!known)
        fonts.set(key, { family, weight, style, data, face, misdrawn, hasSerifs: hasSerifs(family, look) })
      return misdrawn
    }
    const misdrawn = take(named(family), weight ?? usual)
    // Some programs give the regular and the bold font of a family one name.
    if (!weight && ![...misdrawn].some(letter => /[\p{L}\p{N}]/u.test(letter))) continue
    const exact = named(`${family} ${data.length}`)
    ownFamilies.set(loadedName, exact)
    take(exact, usual)
  }
}

/** When the file is closed. */
export function forgetFonts(): void {
  for (const { face } of fonts.values()) document.fonts.delete(face)
  fonts.clear()
  ownFamilies.clear()
}

const NAMED = /'(embedded [\w ]+)'/g

/** Whether a page to be printed names fonts that are not known: unsaved work comes back before its pages are drawn. */
export const lacksFonts = (html: string): boolean =>
  [...html.matchAll(NAMED)].some(([, name]) => ![...fonts.values()].some(({ family }) => family === name))

/** The page that is printed for saving has only the fonts that it brings. */
export function withFonts(html: string): string {
  const rules = [...fonts.values()]
    .filter(({ family }) => html.includes(`'${family}'`))
    .map(
      ({ family, weight, style, data, misdrawn }) =>
        `@font-face { font-family: '${family}'; font-weight: ${weight}; font-style: ${style};` +
        ` unicode-range: ${rangeWithout(misdrawn)}; src: url(data:font/opentype;base64,${toBase64(data)}) }\n`,
    )
  return rules.length ? html.replace('<style>', `<style>\n${rules.join('')}`) : html
}
