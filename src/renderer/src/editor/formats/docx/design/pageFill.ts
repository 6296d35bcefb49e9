// Page fills of Word files: the page's background as a colour, a gradient or a picture.
import { attributeNamed, elementsIn, type Relationship, type XmlElement } from '../../../../office'
import { isHex } from '../../../../themes'
import type { PageFill } from '../../../design'

/** A plain colour, "#" and six digits, or a fill. `pictureId` is the relationship to the fill's picture. */
export interface PageBackground {
  color: string | null
  fill: PageFill | null
  pictureId?: string
}

/** The `w:background` element; '' for a white page. */
export function pageFillXml({ color, fill, pictureId }: PageBackground): string {
  if (!fill) return color ? `<w:background w:color="${color.slice(1).toUpperCase()}"/>` : ''
  const base = fill.kind === 'gradient' ? fill.from : '#FFFFFF'
  return [
    `<w:background w:color="${base.slice(1).toUpperCase()}">`,
    `<v:background id="_x0000_s1025" o:bwmode="white" fillcolor="${base}" o:targetscreensize="1024,768">`,
    fill.kind === 'gradient'
      ? `<v:fill color2="${fill.to}" angle="${turned(fill.angle)}" focus="100%" type="gradient"/>`
      : pictureId
        ? `<v:fill r:id="${pictureId}" o:title="" recolor="t" type="frame"/>`
        : '',
    '</v:background></w:background>',
  ].join('')
}

/**
 * Between the angle of a page, clockwise with 0 towards the top, and that of VML, which turns the other way with 0
 * towards the bottom. The same both ways; from -179 to 180.
 */
function turned(angle: number): number {
  const rest = (((180 - angle) % 360) + 360) % 360
  return rest > 180 ? rest - 360 : rest
}

/** The gradient or picture behind the pages; a plain page colour is no fill. */
export function readPageFill(
  document: XmlElement,
  relationships: ReadonlyMap<string, Relationship>,
  pictureOf: (part: string) => string | undefined,
): PageFill | null {
  const page = elementsIn(document).find(({ local }) => local === 'background')
  const drawn = page && elementsIn(page).find(({ local }) => local === 'background')
  const fill = drawn && elementsIn(drawn).find(({ local }) => local === 'fill')
  if (!fill) return null
  const type = attributeNamed(fill, 'type')
  if (type === 'gradient' || type === 'gradientRadial') {
    const [from] = attributeNamed(drawn, 'fillcolor').split(' ')
    const [to] = attributeNamed(fill, 'color2').split(' ')
    const angle = (turned(Number(attributeNamed(fill, 'angle')) || 0) + 360) % 360
    return isHex(from) && isHex(to) ? { kind: 'gradient', from, to, angle } : null
  }
  const target = relationships.get(attributeNamed(fill, 'id'))?.target
  const src = target && pictureOf(target)
  return src ? { kind: 'picture', src } : null
}
