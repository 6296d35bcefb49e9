// The styles of a Word file that its headers and footers use, under names of their own: the document's styles take the
// place of the file's, and a letterhead is to look as before.

import { attribute, elementsIn, elementXml, type XmlElement } from '../../../../office'
import { child, type Element, isTrue } from './elements'
import type { ThemeFonts } from './properties'

const PREFIX = 'carried-'
const BASE = `${PREFIX}base`

export const isCarriedStyle = (name: string): boolean => name.startsWith(PREFIX)

const STYLE_OF: Record<string, string> = { pStyle: 'paragraph', rStyle: 'character', tblStyle: 'table' }

const RUN_ORDER =
  `rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid vanish
  webHidden color spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs em lang
  eastAsianLayout specVanish oMath`.split(/\s+/)

const made = (name: string, attributes: Record<string, string>, children: XmlElement[] = []): XmlElement => ({
  name: `w:${name}`,
  local: name,
  attributes: Object.fromEntries(Object.entries(attributes).map(([key, text]) => [`w:${key}`, text])),
  children,
})

/** Collects what the parts need while they are made independent of the file's styles and theme. */
export class CarriedStyles {
  private readonly styles = new Map<string, XmlElement>()
  private readonly standard = new Map<string, string>() // ids by type
  private readonly used = new Set<string>()

  constructor(
    private readonly root: Element,
    private readonly theme: ThemeFonts,
  ) {
    for (const style of root ? elementsIn(root) : []) {
      const id = attribute(style, 'styleId')
      if (style.local !== 'style' || !id) continue
      this.styles.set(id, style)
      if (isTrue(attribute(style, 'default'))) this.standard.set(attribute(style, 'type'), id)
    }
  }

  /** The same content with styles of their own and literal fonts and colours. */
  independent(element: XmlElement): XmlElement {
    const { name, local } = element
    if (Object.hasOwn(STYLE_OF, local)) {
      const id = attribute(element, 'val')
      return { ...element, attributes: { 'w:val': this.use(id) ?? id } }
    }
    const children = element.children.flatMap((inner): (XmlElement | string)[] => {
      if (typeof inner === 'string') return [inner]
      // The numbering that such a paragraph counts by does not come along.
      return inner.local === 'numPr' || isWatermark(inner) ? [] : [this.independent(inner)]
    })
    const own = { ...element, attributes: this.literal(element), children }
    if (name === 'w:p') return this.withStyle(own, 'pPr', 'pStyle')
    return name === 'w:tbl' ? this.withStyle(own, 'tblPr', 'tblStyle') : own
  }

  /** What has no style has the file's standard one, which here is another. */
  private withStyle(element: XmlElement, holder: string, name: string): XmlElement {
    const properties = child(element, holder) ?? made(holder, {})
    if (child(properties, name)) return element
    const type = STYLE_OF[name]
    const id = this.use(this.standard.get(type) ?? '') ?? (type === 'paragraph' ? BASE : undefined)
    if (!id) return element
    const styled = { ...properties, children: [made(name, { val: id }), ...properties.children] }
    return { ...element, children: [styled, ...element.children.filter(inner => inner !== properties)] }
  }

  private use(id: string): string | undefined {
    if (!this.styles.has(id)) return undefined
    this.used.add(id)
    return carriedId(id)
  }

  private literal({ local, attributes }: XmlElement): Record<string, string> {
    const kept = Object.entries(attributes).filter(([name]) => !/^w:(theme|\w+Theme$|cstheme$)/.test(name))
    if (kept.length === Object.keys(attributes).length) return attributes
    const own = Object.fromEntries(kept)
    if (local !== 'rFonts') return own
    for (const [place, name] of FONT_PLACES) {
      const theme = attributes[name]
      const font = theme && this.theme[groupOf(theme)]
      if (font) own[place] = font
    }
    return own
  }

  /** A styles part with those that were used, and all that they are based on. */
  toXml(): string {
    const copies: string[] = []
    // The loop comes to the styles that it adds as well; one that leads back to itself is there already.
    for (const id of this.used) {
      const style = this.styles.get(id)!
      if (id.startsWith(PREFIX)) {
        const above = attribute(child(style, 'basedOn'), 'val')
        if (this.styles.has(above)) this.used.add(above)
        copies.push(elementXml(style))
      } else copies.push(elementXml(this.copy(id, style)))
    }
    if (!this.styles.has(BASE)) copies.unshift(elementXml(this.base()))
    return `<w:styles ${WORD_NAMESPACE}>${copies.join('')}</w:styles>`
  }

  private copy(id: string, style: XmlElement): XmlElement {
    const type = attribute(style, 'type')
    const above = attribute(child(style, 'basedOn'), 'val')
    const based = this.isCircle(id) ? undefined : this.use(above)
    const basedOn = based ?? (type === 'paragraph' ? BASE : undefined)
    const looks = elementsIn(style).filter(
      ({ name, local }) => name.startsWith('w:') && /^(pPr|rPr|tblPr|trPr|tcPr|tblStylePr)$/.test(local),
    )
    return made('style', { type, customStyle: '1', styleId: carriedId(id) }, [
      made('name', { val: carriedId(id) }),
      ...(basedOn ? [made('basedOn', { val: basedOn })] : []),
      made('semiHidden', {}),
      ...looks.map(look => plain(this.independent(look))),
    ])
  }

  /** Some programs never come to an end with such a chain. */
  private isCircle(id: string): boolean {
    const seen = new Set<string>()
    for (let at = id; this.styles.has(at); at = attribute(child(this.styles.get(at), 'basedOn'), 'val')) {
      if (seen.has(at)) return true
      seen.add(at)
    }
    return false
  }

  /** Spells out what the file sets for all text, and what holds where it sets nothing. */
  private base(): XmlElement {
    const defaults = child(this.root, 'docDefaults')
    const run = child(child(defaults, 'rPrDefault'), 'rPr')
    const paragraph = child(child(defaults, 'pPrDefault'), 'pPr')
    const face = 'Times New Roman'
    const runLook = [
      withUsual(run, 'rFonts', { ascii: face, hAnsi: face, cs: face }),
      withUsual(run, 'sz', { val: '20' }),
      withUsual(run, 'szCs', { val: '20' }),
      ...(run ? elementsIn(run) : []).filter(({ local }) => !['rFonts', 'sz', 'szCs'].includes(local)),
    ]
    const line = { before: '0', after: '0', line: '240', lineRule: 'auto' }
    return made('style', { type: 'paragraph', customStyle: '1', styleId: BASE }, [
      made('name', { val: BASE }),
      made('semiHidden', {}),
      made('pPr', {}, [withUsual(paragraph, 'spacing', line)]),
      made(
        'rPr',
        {},
        runLook
          .map(look => plain(this.independent(look)))
          .sort((a, b) => RUN_ORDER.indexOf(a.local) - RUN_ORDER.indexOf(b.local)),
      ),
    ])
  }
}

const WORD_NAMESPACE = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const FONT_PLACES = [
  ['w:ascii', 'w:asciiTheme'],
  ['w:hAnsi', 'w:hAnsiTheme'],
  ['w:cs', 'w:cstheme'],
]

const groupOf = (theme: string): keyof ThemeFonts =>
  `${theme.startsWith('major') ? 'major' : 'minor'}${theme.endsWith('Bidi') ? 'Cs' : ''}`

const carriedId = (id: string) => (id.startsWith(PREFIX) ? id : PREFIX + id)

const withUsual = (holder: Element, name: string, usual: Record<string, string>): XmlElement => {
  const element = made(name, usual)
  return { ...element, attributes: { ...element.attributes, ...child(holder, name)?.attributes } }
}

/** The styles part declares no other names. */
function plain(element: XmlElement): XmlElement {
  const isPlain = (name: string) => name.startsWith('w:')
  return {
    ...element,
    attributes: Object.fromEntries(Object.entries(element.attributes).filter(([name]) => isPlain(name))),
    children: elementsIn(element)
      .filter(({ name }) => isPlain(name))
      .map(plain),
  }
}

/** The document keeps its watermark itself. */
function isWatermark({ local, children }: XmlElement): boolean {
  if (local !== 'pict') return false
  return children.some(
    inner =>
      typeof inner !== 'string' && inner.local === 'shape' && /watermark/i.test(attribute(inner, 'id')),
  )
}
