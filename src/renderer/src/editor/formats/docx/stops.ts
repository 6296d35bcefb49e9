// Tab stops of a paragraph in a Word file that stand elsewhere now, whatever its style says of them.
import { attribute, childrenNamed, elementXml, type XmlElement } from '../../../office'
import type { TabStop } from '../../schema/tabStops'
import { elementsFrom, PARAGRAPH_ORDER, withElements } from './elementOrder'
import { child, valueIn } from './read/elements'
import { layOver, readParaProps } from './read/properties'
import type { StyleTable } from './read/styles'
import { tabStop, twips } from './write/blocks'

/** `placeOf` gives each its place in px, of all that hold there. */
export function withStops(
  settings: XmlElement | undefined,
  styles: StyleTable,
  placeOf: (stop: TabStop, all: readonly TabStop[]) => number,
): XmlElement | undefined {
  const { para } = styles.resolve(valueIn(settings, 'pStyle') || styles.defaultPara)
  const below = layOver({ ...styles.docPara }, para)
  const { stops = [] } = layOver({ ...below }, readParaProps(settings))
  // Keyed by twips, as the file writes places, so a shift that rounds away counts as none.
  const places = new Map(stops.map(stop => [twips(stop.at), twips(placeOf(stop, stops))]))
  // Also true without any stops, so the caller gets back the same settings, or undefined.
  if ([...places].every(([was, is]) => was === is)) return settings
  const taken = new Set(places.values())
  const own = childrenNamed(child(settings, 'tabs'), 'tab')
  const moved = own.flatMap(tab => {
    const was = Number(attribute(tab, 'pos'))
    // A clear entry goes where a stop now lands, as it would contradict that stop.
    if (attribute(tab, 'val') === 'clear') return taken.has(was) ? [] : [tab]
    return [{ ...tab, attributes: { ...tab.attributes, 'w:pos': String(places.get(was) ?? was) } }]
  })
  // The paragraph cannot move a stop of its style, only clear it and set another: one at 96 px
  // that goes to 120 px gives a clear at 1440 and a tab at 1800.
  const left = (below.stops ?? []).map(({ at }) => twips(at)).filter(at => places.has(at) && !taken.has(at))
  const isOwn = (at: number) => own.some(tab => Number(attribute(tab, 'pos')) === at)
  // Stops with an entry of their own were moved above and would otherwise be written twice.
  const instead = stops.filter(({ at }) => left.includes(twips(at)) && !isOwn(twips(at)))
  // The new places are in twips but `tabStop` takes px, hence the division by 15.
  const tabs = [
    ...moved.map(elementXml),
    ...left.map(at => `<w:tab w:val="clear" w:pos="${at}"/>`),
    ...instead.map(stop => tabStop({ ...stop, at: places.get(twips(stop.at))! / 15 })),
  ]
  const given = settings ?? elementsFrom('<w:pPr/>')[0]
  return withElements(given, { tabs: `<w:tabs>${tabs.join('')}</w:tabs>` }, PARAGRAPH_ORDER)
}
