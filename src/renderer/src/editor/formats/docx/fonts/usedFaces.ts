// The faces that draw the text of a Word file, told by its runs and their styles.
import type { UsedFace } from '../../../../fonts/faceFiles'
import { arabicFace } from '../../../../fonts/families'
import { parseXml } from '../../../../office'
import { layOver, type RunProps, readRunProps, type ThemeFonts } from '../read/properties'
import type { StyleTable } from '../read/styles'

/** What a run's look follows from, in the order of the text. Paragraphs stand in each other where there are boxes. */
const PIECES =
  /<w:p[ >]|<\/w:p>|<w:pStyle w:val="([^"]*)"|<w:r[ >]|<w:rPr>(.*?)<\/w:rPr>|<w:t(?: [^>]*)?>([^<]*)/gs
const ARABIC = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
const OTHERS = /[^\s\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Runs of one look. */
interface Look {
  style: string
  run: string // its properties as XML
  hasArabic: boolean
  hasOthers: boolean
}

function looksIn(texts: readonly string[]): Look[] {
  const looks = new Map<string, Look>()
  for (const text of texts) {
    const styles: string[] = []
    let run = ''
    for (const [piece, style, properties, letters] of text.matchAll(PIECES)) {
      if (letters !== undefined) {
        const key = `${styles.at(-1)} ${run}`
        const look = looks.get(key) ?? { style: styles.at(-1) ?? '', run, hasArabic: false, hasOthers: false }
        look.hasArabic ||= ARABIC.test(letters)
        look.hasOthers ||= OTHERS.test(letters)
        looks.set(key, look)
      } else if (style !== undefined) styles[styles.length - 1] = style
      else if (properties !== undefined) run = properties
      else if (piece === '</w:p>') styles.pop()
      else if (piece.startsWith('<w:p')) styles.push('')
      else run = ''
    }
  }
  return [...looks.values()]
}

function propsOf(xml: string, theme: ThemeFonts): RunProps & { style?: string } {
  const [now] = xml.split('<w:rPrChange') // what it was before a tracked change
  const style = /<w:rStyle w:val="([^"]*)"/.exec(now)?.[1]
  return { ...readRunProps(parseXml(`<w:rPr>${now}</w:rPr>`), theme), style }
}

/** `texts` are the parts that hold text. */
export function usedFaces(texts: readonly string[], styles: StyleTable, theme: ThemeFonts): UsedFace[] {
  const faces = new Map<string, UsedFace>()
  const add = (family = '', bold = false, italic = false) =>
    faces.set(`${family} ${bold} ${italic}`, { family, bold, italic })
  for (const { style, run, hasArabic, hasOthers } of looksIn(texts)) {
    const { style: ofRun = '', ...own } = propsOf(run, theme)
    const props = { ...styles.docRun }
    for (const upper of [styles.resolve(style || styles.defaultPara).run, styles.resolve(ofRun).run, own])
      layOver(props, upper)
    const { font, fontCs = font, b, i, bCs, iCs } = props
    if (hasArabic || (hasOthers && props.rtl)) add(fontCs && arabicFace(fontCs), bCs, iCs)
    if (hasOthers) add(font, b, i)
  }
  return [...faces.values()].filter(({ family }) => family)
}
