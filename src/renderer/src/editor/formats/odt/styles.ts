// Automatic styles of an OpenDocument text: one for each distinct look, made as the looks are met.
import { arabicFace } from '../../../fonts/families'
import { escapeXml } from '../../../office'
import { OdtLists } from './lists'

export type OdtFamily =
  'paragraph' | 'text' | 'table' | 'table-column' | 'table-row' | 'table-cell' | 'graphic' | 'section'

const LETTERS: Record<OdtFamily, string> = {
  paragraph: 'P',
  text: 'T',
  table: 'B',
  'table-column': 'L',
  'table-row': 'R',
  'table-cell': 'C',
  graphic: 'G',
  section: 'S',
}

export class OdtStyles {
  readonly lists: OdtLists
  private readonly names = new Map<string, string>()

  /** Styles of both parts of a file share their names: each part has a prefix of its own. */
  constructor(private readonly prefix = '') {
    this.lists = new OdtLists(prefix)
  }

  /** The name of the style with these properties, given as attribute text; `inner` are finished elements, `own` the style's attributes. */
  name(family: OdtFamily, properties: string, inner = '', own = ''): string {
    const end = inner ? `>${inner}</style:${family}-properties>` : '/>'
    const style = `style:family="${family}"${own}><style:${family}-properties ${properties}${end}</style:style>`
    let name = this.names.get(style)
    if (!name) {
      name = `${this.prefix}${LETTERS[family]}${this.names.size + 1}`
      this.names.set(style, name)
    }
    return name
  }

  toXml(): string {
    const own = [...this.names].map(([style, name]) => `<style:style style:name="${name}" ${style}`)
    return own.join('') + this.lists.toXml()
  }
}

export const pt = (px: number) => `${(px * 0.75).toFixed(2)}pt`

/** Attributes as text, without those that say nothing. */
export const joined = (attributes: readonly unknown[]) => attributes.filter(Boolean).join(' ')

/** The same for every script. */
export const both = (name: string, value: string) => `fo:${name}="${value}" style:${name}-complex="${value}"`

export function fontFamily(font: string): string {
  const [own, arabic] = [font, arabicFace(font)].map(name => `'${escapeXml(name.replaceAll("'", ''))}'`)
  return `fo:font-family="${own}" style:font-family-complex="${arabic}"`
}

export const fontSize = (points: number) => both('font-size', `${points}pt`)

const LEADERS: Record<string, string> = {
  dot: 'style:leader-style="dotted" style:leader-text="."',
  dash: 'style:leader-style="dash" style:leader-text="-"',
  line: 'style:leader-style="solid" style:leader-text="_"',
}
const STOP_TYPES: Record<string, string> = { decimal: 'char', center: 'center', right: 'right' }

/** `at` is in px. */
export function tabStopXml(at: number, align: string, leader?: string): string {
  const type = STOP_TYPES[align] ? ` style:type="${STOP_TYPES[align]}"` : ''
  const sign = align === 'decimal' ? ' style:char="."' : ''
  return `<style:tab-stop style:position="${pt(at)}"${type}${sign} ${LEADERS[leader ?? ''] ?? ''}/>`
}
