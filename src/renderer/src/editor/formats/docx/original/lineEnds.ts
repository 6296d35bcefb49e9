// Lists made from the text lead to the end of their lines: between other margins, the tab stops there go with it.
import { attribute, childrenNamed, elementXml, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { child, pixels, valueIn } from '../read/elements'
import type { Reading } from '../read/reading'
import { tabStop } from '../write/blocks'
import type { Scope } from '../write/context'

export const leadsToEnd = ({ content = [] }: NodeJson): boolean =>
  content.some(({ type }) => type === 'leaderTab')

export class LineEnds {
  private readonly was: number // px
  private readonly is: number

  constructor(
    private readonly reading: Reading,
    { page }: Scope,
  ) {
    this.was = reading.textWidth
    this.is = page.textTwips / 15
  }

  get areMoved(): boolean {
    return Math.abs(this.is - this.was) >= 1
  }

  /** The settings of a paragraph of the file. */
  moved(settings: XmlElement | undefined): XmlElement | undefined {
    if (!settings || !this.areMoved) return settings
    const { styles } = this.reading
    const isHere = (at: number) => Math.abs(at - this.was) < 1
    const placeOf = (stop: XmlElement) => pixels(attribute(stop, 'pos')) ?? 0
    const stops = childrenNamed(child(settings, 'tabs'), 'tab')
    const own = stops.find(stop => attribute(stop, 'val') !== 'clear' && isHere(placeOf(stop)))
    const { para } = styles.resolve(valueIn(settings, 'pStyle') || styles.defaultPara)
    const below = para.stops?.find(({ at }) => isHere(at))
    if (!own && !below) return settings
    const tabs = [
      ...stops.filter(stop => stop !== own).map(elementXml),
      below && `<w:tab w:val="clear" w:pos="${Math.round(below.at * 15)}"/>`,
      own
        ? elementXml({ ...own, attributes: { ...own.attributes, 'w:pos': String(Math.round(this.is * 15)) } })
        : tabStop({ ...below!, at: this.is }),
    ]
    return withElements(
      settings,
      { tabs: `<w:tabs>${tabs.filter(Boolean).join('')}</w:tabs>` },
      PARAGRAPH_ORDER,
    )
  }
}
