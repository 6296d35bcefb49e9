// Headings of a Word file: paragraphs whose style is a heading's, has an outline level, or is named by its contents.

import { textIn, type XmlElement } from '../../../../office'
import { allNamed, child, valueIn } from './elements'
import { layOver, type ParaProps, readParaProps } from './properties'
import { type BaseLook, baseLook, type StyleTable } from './styles'

const LAST_LEVEL = 6
const BODY_TEXT = 9 // an outline level that is none

export class Headings {
  /** The look of each level: that of the style which most of its headings have. */
  readonly bases: readonly BaseLook[]
  readonly areThere: boolean
  /** Of each level; '' where the file has none. */
  readonly styleIds: readonly string[]
  private readonly listed: ReadonlyMap<string, number>
  /** The contents list those styles alone, whatever outline levels other text has. */
  private readonly isListWhole: boolean

  constructor(
    body: XmlElement,
    private readonly styles: StyleTable,
    /** Only the names of styles tell them. */
    private readonly byName: boolean,
    mostlyRtl: boolean,
  ) {
    const codes = byName ? '' : allNamed(body, 'instrText').map(textIn).join('')
    this.listed = listedStyles(codes)
    const [, switches] = /\bTOC\b((?:"[^"]*"|(?!PAGEREF|HYPERLINK|TOC)[^"])*)/.exec(codes) ?? []
    this.isListWhole = this.listed.size > 0 && !/\\[ou]/.test(switches ?? '')
    const counts = Array.from({ length: LAST_LEVEL }, () => new Map<string, number>())
    for (const p of allNamed(body, 'p')) {
      const properties = child(p, 'pPr')
      const id = valueIn(properties, 'pStyle') || styles.defaultPara
      const { para } = styles.resolve(id)
      const hasOwn = child(properties, 'outlineLvl') !== undefined
      const level = this.levelOf(id, hasOwn ? layOver({ ...para }, readParaProps(properties)) : para)
      if (level) counts[level - 1].set(id, (counts[level - 1].get(id) ?? 0) + 1)
    }
    this.areThere = byName || counts.some(({ size }) => size > 0)
    this.styleIds = counts.map((byStyle, i) => {
      const [most] = [...byStyle].filter(([id]) => id !== styles.defaultPara).sort((a, b) => b[1] - a[1])
      return most?.[0] ?? styles.findByName(`heading ${i + 1}`)
    })
    this.bases = counts.map((byStyle, i) => {
      if (byStyle.size || this.styleIds[i]) return baseLook(styles, this.styleIds[i], mostlyRtl)
      return usualLook(i, baseLook(styles, styles.defaultPara, mostlyRtl))
    })
  }

  /** By the name that its style has in the program which wrote the file, such as "Überschrift 1", or by the level alone. */
  levelNamed(name: string): number {
    const id = this.styles.findByName(name.toLowerCase())
    if (id) return this.levelOf(id, this.styles.resolve(id).para)
    return Math.min(LAST_LEVEL, Number(/^\D*([1-9])$/.exec(name)?.[1] ?? 0))
  }

  /** 0 for text. */
  levelOf(styleId: string, { outline }: ParaProps): number {
    const { chain } = this.styles.resolve(styleId)
    if (!this.byName && outline === BODY_TEXT) return 0
    const own = this.listed.get(chain[0] ?? '')
    if (own && this.isListWhole) return Math.min(LAST_LEVEL, own)
    for (const name of this.isListWhole ? chain.slice(0, 1) : chain) {
      const level = /^heading\s*([1-9])$/.exec(name)?.[1]
      if (level) return Math.min(LAST_LEVEL, Number(level))
    }
    if (this.byName || this.isListWhole) return 0
    const level = outline === undefined ? own : outline + 1
    return Math.min(LAST_LEVEL, level ?? 0)
  }
}

/** Many files have no style for a level that they do not use: what becomes such a heading here is to look like one. */
const usualLook = (i: number, text: BaseLook): BaseLook => ({
  ...text,
  size: Math.round(text.size * (LARGER[i] ?? 1)),
  bold: true,
  themeColor: 'accent1~',
  before: i ? 13 : 24,
  after: 5,
  jc: undefined,
})
const LARGER = [1.4, 1.2, 1.1]

/** The styles that a table of contents names with their levels, as in `TOC \\t "Chapter,1,Section,2"`. */
function listedStyles(codes: string): Map<string, number> {
  const levels = new Map<string, number>()
  for (const [, list] of codes.matchAll(/\bTOC\b[^"]*(?:"[^"]*"[^"]*?)*?\\t\s+"([^"]+)"/g)) {
    const parts = list.split(/[,;،]/).map(part => part.trim())
    for (let i = 0; i + 1 < parts.length; i += 2) {
      const level = Number(parts[i + 1])
      if (level >= 1) levels.set(parts[i].toLowerCase(), level)
    }
  }
  return levels
}
