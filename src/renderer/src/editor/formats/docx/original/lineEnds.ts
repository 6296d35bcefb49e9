// Lists made from the text lead to the end of their lines: between other margins, the tab stops there go with it.
import { attribute, childrenNamed, elementXml, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { PARAGRAPH_ORDER, withElements } from '../elementOrder'
import { child, valueIn } from '../read/elements'
import type { Reading } from '../read/reading'
import { tabStop } from '../write/blocks'
import type { Line } from './compare'
import { isMoved, type LineRooms } from './lineRooms'

export const leadsToEnd = ({ content = [] }: NodeJson): boolean =>
  content.some(({ type }) => type === 'leaderTab')

export class LineEnds {
  constructor(
    private readonly reading: Reading,
    private readonly rooms: LineRooms,
  ) {}

  /** The settings of a paragraph of the file, `before`, for a line of today: its last stop at the right is the end there. */
  moved(settings: XmlElement | undefined, before: Line, after: Line): XmlElement | undefined {
    const room = this.rooms.of(before, after)
    if (!settings || !isMoved(room)) return settings
    const { styles } = this.reading
    const { para } = styles.resolve(valueIn(settings, 'pStyle') || styles.defaultPara)
    const below = para.stops?.findLast(({ align }) => align === 'right')
    const stops = childrenNamed(child(settings, 'tabs'), 'tab')
    const own = stops.findLast(stop => ['right', 'end'].includes(attribute(stop, 'val')))
    if (!own && !below) return settings
    const at = Math.round(room.is * 15)
    const former = below && Math.round(below.at * 15)
    const tabs = [
      ...stops.filter(stop => stop !== own).map(elementXml),
      former && former !== at && `<w:tab w:val="clear" w:pos="${former}"/>`,
      own
        ? elementXml({ ...own, attributes: { ...own.attributes, 'w:pos': String(at) } })
        : tabStop({ ...below!, at: room.is }),
    ]
    return withElements(
      settings,
      { tabs: `<w:tabs>${tabs.filter(Boolean).join('')}</w:tabs>` },
      PARAGRAPH_ORDER,
    )
  }
}
