// The objects over a sheet's cells: each by its own anchor, and a chart by what was changed in it.

import { type ChartData, nums } from '../../../../drawing/charts'
import {
  attribute,
  type Edit,
  edited,
  elementsIn,
  elementXml,
  isSameRecord,
  parseXml,
  RELATIONSHIP_TYPES,
  readRelationships,
  spansOf,
  textIn,
  type XmlElement,
} from '../../../../office'
import type { ChartDef, SheetObject } from '../../../model/records'
import { type Axes, EMU_PER_PX } from '../../boxes'
import type { PlacedObject } from '../../snapshot'
import { axesOf, ownSize } from '../anchors'
import { readChart } from '../charts'
import { descendants } from '../parts'
import { chartWarning } from '../warnings'
import { CHART, chartXml, DRAWING } from '../write/chart'
import { DRAWING_NAMESPACES, objectXml } from '../write/drawing'
import type { PlannedSheet } from '../write/sheet'
import type { Anchors } from './baseline'
import type { PatchContext } from './cells'
import type { ChangedPackage } from './changedPackage'
import { withFreeEnds } from './chartCopies'
import { merged } from './merge'
import type { Then } from './then'
import { filled, headOf, Unpatchable } from './xml'

/**
 * Edits the drawing part of a sheet in place: anchors of unchanged objects are copied as source
 * text, changed ones are adjusted or written anew, deleted ones are cut out. changeObjects
 * compares the objects before and now and collects edits by position in the source, and inOrder
 * spreads the surviving anchors and the new ones over those positions. Charts have a part of their
 * own, which changeChart updates by merging and reading the result again. What cannot be expressed
 * throws Unpatchable.
 */
type Objects = Readonly<Record<string, SheetObject>>

export interface ObjectsOfSheet {
  /** Its place in the file. */
  from: number
  before: Objects
  now: Objects
  planned: PlannedSheet
}

/** "One!B1" and "'One'!$B$1" are one cell: which of them a record has depends on what moved meanwhile. */
function isSameChart(one: ChartDef, other: ChartDef): boolean {
  // Texts of series stay outside the cells, because removing $ and ' from them would make
  // different titles equal. The round trip through JSON also drops undefined fields, so an absent
  // title cell equals one set to undefined.
  const [a, b] = [one, other].map(({ range, parts, series, titleCell, ...rest }) => {
    const cells = {
      range,
      parts,
      title: titleCell?.cells,
      series: series?.map(({ text: _text, ...names }) => names),
    }
    return [rest, series?.map(({ text }) => text), JSON.parse(JSON.stringify(cells).replace(/[$']/g, ''))]
  })
  return isSameRecord(a, b)
}

/**
 * Where one side has no chart, the two are the same only if the other has none either. A deleted
 * object comes in as undefined and is compared as an empty record.
 */
const isSameObject = ({ chart, ...was }: SheetObject, now: SheetObject | undefined): boolean => {
  const { chart: chartNow, ...is } = now ?? {}
  return isSameRecord(was, is) && (chart && chartNow ? isSameChart(chart, chartNow) : chart === chartNow)
}

/** Whether a plan begins on another day than it does in the file, whose axis begins with that day. */
export function beginsOtherwise(
  then: Then,
  from: number,
  was: SheetObject | undefined,
  is: PlacedObject | undefined,
): boolean {
  if (!is || !('chart' in is) || !is.data.starts || !was?.chart) return false
  // Math.min of no numbers is Infinity, so two plans without days count as beginning alike;
  // missing data stays null and differs from any day.
  const firstDay = (data: ChartData | null) => data && Math.min(...nums(data.series[0]?.values ?? []))
  return firstDay(then.chartData(from, was.chart)) !== firstDay(is.data)
}

/** Where the sheet has a drawing already. */
export function changeObjects(
  pack: ChangedPackage,
  part: string,
  anchors: Anchors,
  { from, before, now, planned }: ObjectsOfSheet,
  then: Then,
  context: PatchContext,
): void {
  // A drawing without objects may be a single self-closing tag, which has no inside to insert
  // into, so it is opened up before spans are taken.
  const source = pack.text(part)?.replace(/<[^<>]*\/>\s*$/, tag => filled(tag.trimEnd(), ''))
  if (!source?.includes(DRAWING_NAMESPACES['xmlns:xdr'])) throw new Unpatchable('another kind of drawing')
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const own = elementsIn(root)
  const axes = axesOf(planned.sheet, new Set(planned.sheet.filtered))
  const placed = new Map(
    planned.sheet.objects.flatMap(object => (object.id ? [[object.id, object] as const] : [])),
  )
  const edits: Edit[] = []
  const slots = new Map<string, Edit>()
  // Counted up for each object written, so no two written in one run get the same number: with 12
  // anchors in the file the first gets 5013.
  let number = 5000 + own.length
  const write = (object: PlacedObject | undefined): string => {
    const xml = object && objectXml(object, ++number, part, context)
    if (!xml) throw new Unpatchable('an object that could not be drawn')
    // The fragment declares its prefixes itself, since the file's root may bind other ones.
    const declared = Object.entries(DRAWING_NAMESPACES).map(([name, value]) => ` ${name}="${value}"`)
    return xml.replace(/^<[^\s/>]+/, head => head + declared.join(''))
  }
  for (const id of Object.keys(before)) {
    const [was, is] = [before[id], now[id]]
    const [drawing, place = -1] = anchors[id] ?? []
    const anchor = drawing === part ? own[place] : undefined
    const isSame = isSameObject(was, is)
    // An object without an anchor in this drawing can be passed over as long as nobody changed it;
    // a changed or deleted one has nowhere to be edited.
    if (!anchor && isSame) continue
    if (!anchor) throw new Unpatchable('an object without a place')
    const { start, end } = spans.get(anchor)!
    if (!is) {
      edits.push({ start, end, xml: '' })
      dropParts(pack, part, own, anchor)
      continue
    }
    const object = placed.get(id)
    const xml = isSame
      ? source.slice(start, end)
      : (changedAnchor(anchor, was, is, object, axes) ?? write(object))
    // Objects in the plan get a slot, whose content inOrder may exchange with another's; those
    // outside it are rewritten where they stand.
    if (object) slots.set(id, { start, end, xml })
    else edits.push({ start, end, xml })
    const isOther = is.chart && was.chart && !isSameChart(was.chart, is.chart)
    if (is.chart && was.chart && (isOther || beginsOtherwise(then, from, was, object)))
      changeChart(pack, part, anchor, { from, was: was.chart, is: is.chart }, object, then, context)
  }
  const end = spans.get(root)!.to
  // An object known before but without a slot is not new, so inOrder leaves it out instead of
  // writing it a second time.
  const isNew = ({ id }: PlacedObject) => !id || !before[id]
  pack.put(part, edited(source, [...edits, ...inOrder(planned.sheet.objects, slots, end, isNew, write)]))
}

/** New objects stand right above those that they follow; what is not shown here keeps its place. */
function inOrder(
  objects: readonly PlacedObject[],
  slots: ReadonlyMap<string, Edit>,
  end: number,
  isNew: (object: PlacedObject) => boolean,
  write: (object: PlacedObject) => string,
): Edit[] {
  const places = [...slots.values()].sort((a, b) => a.start - b.start)
  // The first piece holds new objects below all slots; each further one starts with a slot's
  // anchor and takes the new objects that follow it. With A and B in the file and the order now B,
  // N, A, the pieces are "", "BN" and "A": A's old place receives BN, and B's receives A.
  const pieces = ['']
  for (const object of objects) {
    const slot = slots.get(object.id ?? '')
    if (slot) pieces.push(slot.xml)
    else if (isNew(object)) pieces[pieces.length - 1] += write(object)
  }
  // Without any slot, new objects go to the end of the root.
  const start = places[0]?.start ?? end
  return [
    { start, end: start, xml: pieces[0] },
    ...places.map((place, i) => ({ ...place, xml: pieces[i + 1] })),
  ]
}

/** The parts that only this anchor leads to. */
function dropParts(pack: ChangedPackage, part: string, all: readonly XmlElement[], anchor: XmlElement): void {
  const idsIn = (element: XmlElement) =>
    [...elementXml(element).matchAll(/ r:(?:id|embed|link|pict)="([^"]+)"/g)].map(([, id]) => id)
  // A relationship that another anchor also uses has to stay, or that anchor would point to
  // nothing.
  const others = new Set(all.filter(each => each !== anchor).flatMap(idsIn))
  const gone = new Set(idsIn(anchor).filter(id => !others.has(id)))
  pack.unrelate(part, ({ id }) => gone.has(id))
}

const PLACE = ['anchor', 'w', 'h'] as const

/** Null where more than its place, its name and its chart is another. */
function changedAnchor(
  element: XmlElement,
  was: SheetObject,
  is: SheetObject,
  placed: PlacedObject | undefined,
  axes: Axes,
): string | null {
  // The stacking order z is left out of the comparison because inOrder takes care of it.
  const { name, alt, hidden, chart: _chart, z: _z, ...rest } = is
  const { name: nameThen, alt: altThen, hidden: hiddenThen, chart: _then, z: _zThen, ...before } = was
  const without = (object: object) =>
    Object.fromEntries(Object.entries(object).filter(([field]) => !PLACE.includes(field as never)))
  if (!isSameRecord(without(rest), without(before)) || !placed) return null
  const isMoved = PLACE.some(field => !isSameRecord(was[field], is[field]))
  const next = isMoved ? movedAnchor(element, placed, axes) : element
  if (name === nameThen && alt === altThen && hidden === hiddenThen) return elementXml(next)
  // Looked up in next, not in element: replaced finds its target by identity, and moving makes new
  // objects of some elements.
  const [about] = descendants(next, 'cNvPr')
  const changed = {
    ...about.attributes,
    ...(name !== nameThen && { name: name ?? '' }),
    ...(alt !== altThen && { descr: alt ?? '' }),
    ...(hidden !== hiddenThen && { hidden: hidden ? '1' : '0' }),
  }
  return elementXml(replaced(next, about, { ...about, attributes: changed }))
}

/**
 * Copies the elements on the way down and leaves the original tree as it was. If old is not in the
 * tree, the result equals the input.
 */
const replaced = (element: XmlElement, old: XmlElement, next: XmlElement): XmlElement =>
  element === old
    ? next
    : {
        ...element,
        children: element.children.map(child =>
          typeof child === 'string' ? child : replaced(child, old, next),
        ),
      }

/**
 * Negative distances become 0, so an offset cannot point left of or above its cell.
 */
const emu = (px: number) => String(Math.max(0, Math.round(px * EMU_PER_PX)))

function movedAnchor(element: XmlElement, { anchor, w, h }: PlacedObject, { cols, rows }: Axes): XmlElement {
  // With a column starting at 100 px, x = 130 gives that column and an offset of 30 px, in EMU.
  const corner = (x: number, y: number): Record<string, string> => {
    const [c, r] = [cols.at(x), rows.at(y)]
    return { col: String(c), colOff: emu(x - cols.start(c)), row: String(r), rowOff: emu(y - rows.start(r)) }
  }
  const [x, y] = [cols.start(anchor.c) + anchor.dx, rows.start(anchor.r) + anchor.dy]
  const values: Record<string, Record<string, string>> = { from: corner(x, y), to: corner(x + w, y + h) }
  // One loop serves the different kinds of anchor: whichever of ext, pos, from and to is present
  // gets its numbers, and other children pass through unchanged.
  const children = element.children.map(child => {
    if (typeof child === 'string') return child
    if (child.local === 'ext')
      return { ...child, attributes: { ...child.attributes, cx: emu(w), cy: emu(h) } }
    if (child.local === 'pos') return { ...child, attributes: { ...child.attributes, x: emu(x), y: emu(y) } }
    if (!(child.local in values)) return child
    const numbers = values[child.local]
    return {
      ...child,
      children: elementsIn(child).map(one => ({ ...one, children: [numbers[one.local] ?? textIn(one)] })),
    }
  })
  const moved = { ...element, children }
  // The shape may state its size a second time inside the anchor; both have to agree after
  // resizing.
  const own = ownSize(moved)
  if (!own) return moved
  return replaced(moved, own, { ...own, attributes: { ...own.attributes, cx: emu(w), cy: emu(h) } })
}

/** Of what is written into a part that may call them otherwise. */
const CHART_NAMESPACES = { 'xmlns:c': CHART, 'xmlns:a': DRAWING, 'xmlns:r': RELATIONSHIP_TYPES }

/** Titles are typed or come from a cell: a part that has both counts as damaged. */
function withoutTypedOver(element: XmlElement): XmlElement {
  // The typed text wins: beside a rich child, the strRef goes.
  const isTyped = element.local === 'tx' && elementsIn(element).some(({ local }) => local === 'rich')
  const children = element.children.flatMap(child => {
    if (typeof child === 'string') return child
    return isTyped && child.local === 'strRef' ? [] : withoutTypedOver(child)
  })
  return { ...element, children }
}

/** Only what differs between the two versions goes into the part; where that reads otherwise, it is written anew. */
function changeChart(
  pack: ChangedPackage,
  drawing: string,
  anchor: XmlElement,
  { from, was, is }: { from: number; was: ChartDef; is: ChartDef },
  placed: PlacedObject | undefined,
  then: Then,
  { fileName, reading, gone }: PatchContext,
): void {
  const id = attribute(descendants(anchor, 'chart')[0], 'id')
  const part = readRelationships(pack, drawing).get(id)?.target
  const source = part && pack.text(part)
  // The chart is drawn twice by the same writer, as it was and as it is, so that differences
  // between the two come from the change and not from how the file's own program writes.
  const data = then.chartData(from, was)
  const next = placed && 'chart' in placed ? chartXml(is, placed.data, fileName) : null
  if (!part || !source || !next) throw new Unpatchable('a chart that no file draws')
  const old = data && chartXml(was, data, fileName)
  // Faults that reading finds in the old part but not in the new one are things the file loses
  // here, so they are added to the warnings in gone.
  const put = (xml: string) => {
    const [before, after] = [source, xml].map(each => readChart(parseXml(each), reading))
    const name = before?.title || attribute(descendants(anchor, 'cNvPr')[0], 'name')
    for (const fault of before?.faults ?? [])
      if (!after?.faults.includes(fault)) gone.add(chartWarning(fault, name))
    pack.put(part, headOf(source) + xml)
  }
  if (old) {
    const isRetitled = was.title !== is.title
    const chart = withoutTypedOver(merged(parseXml(source), parseXml(old), parseXml(next)))
    // The part's own attributes come last, so its declarations win over the added ones.
    const whole = elementXml({ ...chart, attributes: { ...CHART_NAMESPACES, ...chart.attributes } })
    const xml = withFreeEnds(source, whole)
    const [first = was, again] = [source, xml].map(each => readChart(parseXml(each), reading)?.def)
    // What nobody changed is to read as it does in the file, also where it was not read at opening.
    const names = [...new Set([...Object.keys(was), ...Object.keys(is)])] as (keyof ChartDef)[]
    const changed = names.filter(name => !isSameRecord(was[name], is[name])).map(name => [name, is[name]])
    // What the file reads as, plus the changed fields. If the title alone went from "A" to "B",
    // this is the file's chart with title "B" and no title cell, since a typed title replaces the
    // reference.
    const expected = { ...first, ...Object.fromEntries(changed), ...(isRetitled && { titleCell: undefined }) }
    if (again && isSameChart(again, expected)) {
      put(xml)
      return
    }
  }
  // Reached where the old data is missing, or the merged part cannot be read or reads otherwise
  // than expected.
  put(next)
}
