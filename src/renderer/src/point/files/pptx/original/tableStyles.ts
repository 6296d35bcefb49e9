// The styles of tables under another theme. Words on coloured cells are dark or light by these, and not by the theme.
import { type Edit, edited, parseXml, spansOf, tag, type XmlElement } from '../../../../office'
import { inkOn } from '../../../model'
import { colorIn, type Palette, schemeColor } from '../read/colors'
import { all, attr, child, children, type Node } from '../read/nodes'
import { hex, schemeFill } from '../write/paint'

const ROOT = 'a:tblStyleLst'
const NEUTRAL = ['dk1', 'lt1', 'dk2', 'lt2']

/** Whether cells in that part of a table's style have a colour. */
function hasFill(part: Node): boolean {
  const cells = child(part, 'tcStyle')
  const fill = child(cells, 'fillRef') ?? children(child(cells, 'fill'))[0]
  return !!fill && fill.local !== 'noFill'
}

/** Whose cells all have colours, on which the words keep theirs. */
export const filledStyles = (root: Node): XmlElement[] =>
  all(root, 'tblStyle').filter(style => hasFill(child(style, 'wholeTbl')))

const painted = (change: string) =>
  `<a:fill>${tag('a:solidFill', {}, tag('a:schemeClr', { val: 'accent1' }, change))}</a:fill>`
const tint = (share: number) => tag('a:tint', { val: share })
const letters = (color: string, b?: string) =>
  tag(
    'a:tcTxStyle',
    { b },
    `<a:fontRef idx="minor"><a:prstClr val="black"/></a:fontRef><a:schemeClr val="${color}"/>`,
  )
const LINES = ['left', 'right', 'top', 'bottom', 'insideH', 'insideV']
  .map(side => `<a:${side}><a:ln w="12700" cmpd="sng">${schemeFill('lt1')}</a:ln></a:${side}>`)
  .join('')
const band = (name: string) =>
  `<a:${name}><a:tcStyle><a:tcBdr/>${painted(tint(40_000))}</a:tcStyle></a:${name}>`
const edge = (name: string) =>
  `<a:${name}>${letters('lt1', 'on')}<a:tcStyle><a:tcBdr/>${painted('')}</a:tcStyle></a:${name}>`
/** What new tables have in other programs, which know it by its id. */
const USUAL = {
  id: '{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}',
  name: 'Medium Style 2 - Accent 1',
  xml:
    `<a:wholeTbl>${letters('dk1')}<a:tcStyle><a:tcBdr>${LINES}</a:tcBdr>${painted(tint(20_000))}</a:tcStyle></a:wholeTbl>` +
    ['band1H', 'band1V'].map(band).join('') +
    ['lastCol', 'firstCol', 'lastRow', 'firstRow'].map(edge).join(''),
}

/** Explains the usual style where slides name it and the file does not: other programs would give it the theme's words. */
export function explained(source: string, named: readonly string[]): string {
  const root = parseXml(source)
  const isKnown = all(root, 'tblStyle').some(style => attr(style, 'styleId') === USUAL.id)
  if (isKnown || !named.includes(USUAL.id) || root.name !== ROOT) return source
  const style = tag('a:tblStyle', { styleId: USUAL.id, styleName: USUAL.name }, USUAL.xml)
  const end = `</${ROOT}>`
  return source.includes(end)
    ? source.replace(end, style + end)
    : source.replace(/\/>\s*$/, `>${style}${end}`)
}

/** What was dark or light on a colour of theirs stays so, but for words on an accent that is dark where it was light, or back. */
export function themedStyles(
  source: string,
  { colors, ...palette }: Palette & { colors: ReadonlyMap<string, string> },
  entryOf: (name: string) => string,
): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const inkIn = (part: XmlElement): string | undefined => {
    const fill = child(part, 'tcStyle', 'fill', 'solidFill')
    const accent = child(fill, 'schemeClr')
    const [was, is] = [colorIn(fill, palette), colors.get(entryOf(attr(accent, 'val') ?? ''))]
    return was && is && !children(accent).length && inkOn(was) !== inkOn(is) ? inkOn(is) : undefined
  }
  const edits = filledStyles(root)
    .flatMap(style => children(style))
    .flatMap(part => {
      const ink = inkIn(part)
      const words = all(child(part, 'tcTxStyle'), 'schemeClr')
      return all(part, 'schemeClr').flatMap((node): Edit[] => {
        const name = attr(node, 'val') ?? ''
        const entry = entryOf(name)
        const plain = NEUTRAL.includes(entry) && (ink || colors.has(entry)) && schemeColor(name, palette)
        const color = ink && words.includes(node) ? ink : plain
        const { start, end, from, to } = spans.get(node)!
        return plain && color
          ? [{ start, end, xml: tag('a:srgbClr', { val: hex(color) }, source.slice(from, to)) }]
          : []
      })
    })
  return edited(source, edits)
}
