// Page borders of Word files.
import { attributeNamed, childNamed, type XmlElement } from '../../../../office'
import { BORDER_ARTS, type PageBorder } from '../../../design'

/**
 * Keyed by the editor's style, with Word's name as the value. The writer looks names up here and
 * the reader uses the table inverted, so the values must stay distinct.
 */
const WORD_STYLES: Record<string, string> = {
  single: 'single',
  dotted: 'dotted',
  dashed: 'dashed',
  dotDash: 'dotDash',
  double: 'double',
  triple: 'triple',
  thickThin: 'thickThinSmallGap',
  thinThick: 'thinThickSmallGap',
  wave: 'wave',
}

/** Further names of Word that come to one of the styles above. */
const ALSO_READ: Record<string, string> = {
  dashSmallGap: 'dashed',
  thickThinMediumGap: 'thickThin',
  thinThickMediumGap: 'thinThick',
}

/**
 * The extra names are read only: a `dashSmallGap` border becomes `dashed` and is written back as
 * `dashed`.
 */
const WORD_TO_STYLE: Record<string, string> = {
  ...Object.fromEntries(Object.entries(WORD_STYLES).map(([style, word]) => [word, style])),
  ...ALSO_READ,
}

/**
 * The order in which the sides are written, as the schema of `w:pgBorders` wants it.
 * `readPageBorders` also unpacks its results in this order, so the two must change together.
 */
const SIDES = ['top', 'left', 'bottom', 'right'] as const
const DISPLAY = { all: 'allPages', first: 'firstPage', exceptFirst: 'notFirstPage' }

/** The `w:pgBorders` element of a section. */
export function pageBordersXml(border: PageBorder): string {
  const { art, setting, style, width, color, offset, sides, applyTo, offsetFrom } = border
  // Art wins over everything, then the 3D setting, which replaces the chosen line style.
  const line = art || (setting === '3d' ? 'threeDEmboss' : (WORD_STYLES[style] ?? 'single'))
  // Lines are measured in eighths of a point, so 1.5pt is written as 12, with 2 (a quarter point)
  // as the least. Art is measured in whole points.
  const size = art ? Math.round(width) : Math.max(2, Math.round(width * 8))
  const shadow = setting === 'shadow' ? ' w:shadow="1"' : ''
  const side = (name: string) =>
    `<w:${name} w:val="${line}" w:sz="${size}" w:space="${Math.round(offset)}" w:color="${color.slice(1).toUpperCase()}"${shadow}/>`
  return [
    `<w:pgBorders w:display="${DISPLAY[applyTo]}" w:offsetFrom="${offsetFrom}">`,
    ...SIDES.filter(name => sides[name]).map(side),
    '</w:pgBorders>',
  ].join('')
}

/** The page borders in a `w:sectPr`; null when no side has one. */
export function readPageBorders(section: XmlElement | undefined): PageBorder | null {
  const borders = section && childNamed(section, 'pgBorders')
  if (!borders) return null
  // Sides without a border stay in the array as undefined, so that each position still stands for
  // its side.
  const lines = SIDES.map(name => {
    const line = childNamed(borders, name)
    return line && !['', 'none', 'nil'].includes(attributeNamed(line, 'val')) ? line : undefined
  })
  // One border describes them all: the first side found gives style, colour, width and offset, and
  // the others count only as present or not. With no top border, the left one is used.
  const line = lines.find(found => found)
  if (!line) return null
  const [top, left, bottom, right] = lines.map(Boolean)

  const value = attributeNamed(line, 'val')
  const art = BORDER_ARTS.some(({ id }) => id === value) ? value : ''
  const color = attributeNamed(line, 'color')
  // A missing, zero or unreadable size becomes 8, which is 1pt for a line but 8pt for art.
  const size = Number(attributeNamed(line, 'sz')) || 8
  const display = attributeNamed(borders, 'display')
  return {
    setting: value.startsWith('threeD')
      ? '3d'
      : ['', '0', 'false'].includes(attributeNamed(line, 'shadow'))
        ? 'box'
        : 'shadow',
    style: WORD_TO_STYLE[value] ?? 'single',
    art,
    color: /^[0-9a-f]{6}$/i.test(color) ? `#${color}` : '#000000',
    width: art ? size : size / 8,
    sides: { top, right, bottom, left },
    applyTo: display === 'firstPage' ? 'first' : display === 'notFirstPage' ? 'exceptFirst' : 'all',
    offsetFrom: attributeNamed(borders, 'offsetFrom') === 'text' ? 'text' : 'page',
    offset: Number(attributeNamed(line, 'space')) || 24,
  }
}
