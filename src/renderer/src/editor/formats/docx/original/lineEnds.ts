// Lists made from the text lead to the end of their lines, and no other tab leads past it: between other margins, the stops
// there go with it.
import { elementsIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { textOf } from '../../cssTerms'
import { allNamed, child } from '../read/elements'
import type { Reading } from '../read/reading'
import { withStops } from '../stops'
import type { Line } from './compare'
import { isMoved, type LineRooms } from './lineRooms'

const leadsToEnd = ({ type, content = [] }: NodeJson): boolean =>
  type === 'tableOfContents' || content.some(node => node.type === 'leaderTab')

export class LineEnds {
  constructor(
    private readonly reading: Reading,
    private readonly rooms: LineRooms,
  ) {}

  /** The settings of a paragraph of the file, `before`, for a line of today. */
  moved(settings: XmlElement | undefined, before: Line, after: Line): XmlElement | undefined {
    const room = this.rooms.of(before, after)
    if (!isMoved(room)) return settings
    const isLeading = leadsToEnd(before.node)
    const tabs = textOf(before.node).split('\t').length - 1
    return withStops(settings, this.reading.styles, (stop, all) => {
      const isLast = stop === all.findLast(({ align }) => align === 'right')
      const isPassed = stop.at > room.is && all.indexOf(stop) < tabs
      return isLast && (isLeading || isPassed) ? room.is : stop.at
    })
  }

  /** The same of whole paragraphs, whose words nobody changed. */
  within(elements: readonly XmlElement[], before: Line, after: Line): XmlElement[] {
    return elements.map(element => {
      const settings = child(element, 'pPr')
      const content = elementsIn(element).filter(one => one !== settings)
      const hasTab = content.some(one => one.local !== 'tbl' && allNamed(one, 'tab').length > 0)
      const moved = element.local === 'p' && hasTab ? this.moved(settings, before, after) : settings
      return moved === settings ? element : { ...element, children: [moved!, ...content] }
    })
  }
}
