// Charts whose slide turns from light to dark, or back: words and axes that kept their colours could not be told from it.
import { type Edit, edited, parseXml, spansOf, tag } from '../../../../office'
import { all, attr, child, children, type Node } from '../read/nodes'
import { hex } from '../write/paint'

/** Elements that say the look of words. */
export const LETTERS = ['rPr', 'defRPr', 'endParaRPr']

const AXES = ['catAx', 'valAx', 'dateAx', 'serAx']
const LINES = [[], ['majorGridlines'], ['minorGridlines']]
const FAINT = 15_000 // of 100,000
/** Places of values that stand on no column or sector. */
const BESIDE = ['outEnd', 't', 'b', 'l', 'r']

const isFilled = (owner: Node) =>
  children(child(owner, 'spPr')).some(({ local }) => /Fill$/.test(local) && local !== 'noFill')

export const showsSlide = (chart: string): boolean => !isFilled(parseXml(chart))

/** What stands on the slide itself takes the colour of the theme's words, which `ink` names, as it does on the screen. */
export function onTurnedGround(source: string, ink: string): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const axes = AXES.flatMap(name => all(root, name))
  const values = all(root, 'dLbls').filter(one => BESIDE.includes(attr(child(one, 'dLblPos'), 'val') ?? ''))
  const worded = [...axes, ...values, ...all(root, 'title'), ...all(root, 'legend')]
  const letters = [child(root, 'txPr'), ...worded.filter(one => !isFilled(one))].flatMap(one =>
    LETTERS.flatMap(name => all(one, name)),
  )
  const lines = axes.flatMap(axis => LINES.map(path => child(axis, ...path, 'spPr', 'ln')))
  const painted = (owners: readonly Node[], strength = '') =>
    [...new Set(owners)].flatMap((owner): Edit[] => {
      const own = child(owner, 'solidFill', 'srgbClr')
      return own ? [{ ...spans.get(own)!, xml: tag('a:schemeClr', { val: ink }, strength) }] : []
    })
  return edited(source, [...painted(letters), ...painted(lines, tag('a:alpha', { val: FAINT }))])
}

/** The colours that a chart brought from another file, with those of its words as they are now. */
export function withInk(source: string, entries: readonly string[], color: string): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const words = children(child(root, 'clrScheme')).filter(({ local }) => entries.includes(local))
  const xml = tag('a:srgbClr', { val: hex(color) })
  return edited(
    source,
    words.map(entry => ({ ...spans.get(entry)!, xml: tag(entry.name, {}, xml) })),
  )
}
