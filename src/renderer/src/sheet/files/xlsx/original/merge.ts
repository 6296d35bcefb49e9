// Merging: an element of a file gets what differs between two others, which this program writes for what was opened and
// for what is there now. All else that the file says stays.

import { matches } from '../../../../../../common/matches'
import { elementsIn, elementXml, type XmlElement } from '../../../../office'
import { prefixOf } from './xml'

const localOf = (name: string) => name.slice(name.indexOf(':') + 1)
const keyOf = (element: XmlElement) => elementXml(element)

/**
 * Children in the order that the format fixes, of elements that may hold others than are written here. Those of one line
 * share it.
 */
const ORDERS: readonly (readonly [names: string, children: string])[] = [
  ['sheetPr', 'tabColor outlinePr pageSetUpPr'],
  ['sheetView', 'pane selection pivotSelection'],
  ['headerFooter', 'oddHeader oddFooter evenHeader evenFooter firstHeader firstFooter'],
  ['table', 'autoFilter sortState tableColumns tableStyleInfo'],
  ['autoFilter', 'filterColumn sortState'],
  [
    'chartSpace',
    'date1904 lang roundedCorners AlternateContent style clrMapOvr pivotSource protection chart spPr txPr externalData printSettings userShapes',
  ],
  [
    'chart',
    'title autoTitleDeleted pivotFmts view3D floor sideWall backWall plotArea legend plotVisOnly dispBlanksAs',
  ],
  ['title', 'tx layout overlay spPr txPr'],
  ['legend', 'legendPos legendEntry layout overlay spPr txPr'],
  [
    'areaChart barChart bubbleChart doughnutChart lineChart pieChart radarChart scatterChart stockChart',
    'barDir radarStyle scatterStyle grouping varyColors ser dLbls gapWidth overlap serLines dropLines hiLowLines upDownBars marker smooth firstSliceAng holeSize bubble3D bubbleScale showNegBubbles sizeRepresents axId',
  ],
  [
    'ser',
    'idx order tx spPr invertIfNegative pictureOptions marker explosion dPt dLbls trendline errBars cat val xVal yVal shape smooth bubbleSize bubble3D',
  ],
  [
    'dLbls',
    'dLbl delete numFmt spPr txPr dLblPos showLegendKey showVal showCatName showSerName showPercent showBubbleSize separator showLeaderLines leaderLines',
  ],
  [
    'trendline',
    'name spPr trendlineType order period forward backward intercept dispRSqr dispEq trendlineLbl',
  ],
  [
    'catAx dateAx valAx',
    'axId scaling delete axPos majorGridlines minorGridlines title numFmt majorTickMark minorTickMark tickLblPos spPr txPr crossAx crosses crossesAt crossBetween auto lblAlgn lblOffset baseTimeUnit majorUnit majorTimeUnit minorUnit minorTimeUnit dispUnits tickLblSkip tickMarkSkip noMultiLvlLbl',
  ],
  ['scaling', 'logBase orientation max min'],
]
const orderIn = new Map(
  ORDERS.flatMap(([names, children]) => names.split(' ').map(name => [name, children.split(' ')] as const)),
)

/** What tells one entry of a list from the others, where the file has more or fewer than were read. */
const NAMING = ['ref', 'sqref', 'r', 'id', 'name', 'localSheetId']

const nameIn = ({ attributes }: XmlElement): string =>
  NAMING.flatMap(name => (name in attributes ? `${name} ${attributes[name]}` : [])).join()

export function merged(file: XmlElement, was: XmlElement, is: XmlElement): XmlElement {
  const attributes = { ...file.attributes }
  for (const name of new Set([...Object.keys(was.attributes), ...Object.keys(is.attributes)])) {
    if (was.attributes[name] === is.attributes[name]) continue
    const own = Object.keys(attributes).find(each => localOf(each) === localOf(name)) ?? name
    if (name in is.attributes) attributes[own] = is.attributes[name]
    else delete attributes[own]
  }
  const children = mergedChildren(file, was, is)
  if ('count' in attributes)
    attributes.count = String(children.filter(child => typeof child !== 'string').length)
  return { ...file, attributes, children }
}

function mergedChildren(file: XmlElement, was: XmlElement, is: XmlElement): XmlElement['children'] {
  const [before, after] = [was, is].map(elementsIn)
  if (!before.length && !after.length) {
    const [a, b] = [was, is].map(({ children }) => children.join(''))
    return a === b ? file.children : is.children
  }
  const prefix = prefixOf(file.name)
  const order = [...new Set([...after, ...before].map(({ local }) => local))]
  const fixed = orderIn.get(file.local)
  let children = [...file.children]
  for (const local of order) {
    const [w, i] = [before, after].map(list => list.filter(child => child.local === local))
    if (w.map(keyOf).join('') === i.map(keyOf).join('')) continue
    const isOwn = (child: XmlElement | string) => typeof child !== 'string' && child.local === local
    const own = children.filter(isOwn) as XmlElement[]
    // Copies of values are told apart by their index alone, which moves with the rows: they come anew.
    const next = (local === 'pt' ? i : mergedList(own, w, i)).map(child => named(child, prefix))
    const place = own.length
      ? children.findIndex(isOwn)
      : placeFor(children, fixed?.includes(local) ? fixed : order, local)
    children = [
      ...children.slice(0, place).filter(child => !isOwn(child)),
      ...next,
      ...children.slice(place).filter(child => !isOwn(child)),
    ]
  }
  return children
}

/** Before the first child that comes later. Whatever an element holds, its extensions stand last. */
function placeFor(children: XmlElement['children'], order: readonly string[], local: string): number {
  const later = [...order.slice(order.indexOf(local) + 1), 'extLst']
  const place = children.findIndex(child => typeof child !== 'string' && later.includes(child.local))
  return place < 0 ? children.length : place
}

/** New elements take the prefix that the file gives to those around them. */
export const named = (element: XmlElement, prefix: string): XmlElement =>
  !prefix || element.name.includes(':')
    ? element
    : {
        ...element,
        name: prefix + element.local,
        children: element.children.map(child => (typeof child === 'string' ? child : named(child, prefix))),
      }

function mergedList(
  file: readonly XmlElement[],
  was: readonly XmlElement[],
  is: readonly XmlElement[],
): XmlElement[] {
  // What the reader took for nothing, such as the usual paper, may stand in the file all the same.
  if (file.length === 1 && !was.length && is.length === 1)
    return [merged(file[0], { ...is[0], attributes: {}, children: [] }, is[0])]
  const isParallel = file.length === was.length
  const names = new Map(file.map(element => [nameIn(element), element]))
  const known = new Set(was.map(nameIn))
  /** By its name, since other programs have the entries in another order; by its place where none tells. */
  const ownOf = (i: number) => {
    const name = nameIn(was[i])
    if (!isParallel || (name && names.has(name))) return names.get(name)
    const other = nameIn(file[i])
    return other && known.has(other) ? undefined : file[i]
  }
  const pairs = matches(was.map(keyOf), is.map(keyOf))
  const result: XmlElement[] = []
  const used = new Set<XmlElement | undefined>()
  let [a, b] = [0, 0]
  for (const [endA, endB] of [...pairs, [was.length, is.length] as const]) {
    for (; b < endB; a++, b++) {
      const own = a < endA ? ownOf(a) : undefined
      used.add(own)
      result.push(own ? merged(own, was[a], is[b]) : is[b])
    }
    for (; a < endA; a++) used.add(ownOf(a))
    if (endA < was.length) {
      const own = ownOf(endA)
      used.add(own)
      result.push(own ?? is[endB])
    }
    ;[a, b] = [endA + 1, endB + 1]
  }
  // What was not read stays.
  return [...result, ...file.filter(element => !used.has(element))]
}
