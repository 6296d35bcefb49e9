// The copies that charts keep of the cells they draw: previews, and programs without the cells, show nothing else.

import {
  attribute,
  childAt,
  childrenNamed,
  descendants,
  type Edit,
  edited,
  elementsIn,
  escapeXml,
  parseXml,
  readChartPart,
  readContentTypes,
  spansOf,
  tag,
  textIn,
  type XmlElement,
} from '../../../../office'
import { parseRange, splitAreas, splitReference } from '../../../model/address'
import type { CellRange, CellValue } from '../../../model/records'
import { ownEnds } from '../charts'
import { isSameNumber } from './cells'
import type { ChangedPackage } from './changedPackage'
import { prefixed, prefixOf, unescapeXml } from './xml'

/** A sheet as the file has it now. */
export interface DrawnCells {
  /** Whether some of them are others than in the file that came, or stand elsewhere. */
  hasChanged(range: CellRange): boolean
  value(r: number, c: number): CellValue
  text(r: number, c: number): string
  /**
   * Asked only where the chart leaves out hidden cells.
   */
  isHidden(r: number, c: number): boolean
}

/**
 * One rectangle on one sheet; a formula may name several.
 */
interface Area {
  cells: DrawnCells
  range: CellRange
}

export interface ChartSurroundings {
  /** By its name in the file, in small letters. */
  sheet: (name: string) => DrawnCells | undefined
  /** What a defined name stands for, without "=". */
  defined: (name: string) => string | undefined
}

const CHART_TYPE = /drawingml\.chart\+xml$/
/**
 * Finds formulas under whatever prefix the chart uses, without parsing the part.
 */
const FORMULA = /<(?:[\w.-]+:)?f>([^<]*)<\//g

export function renewChartCopies(pack: ChangedPackage, around: ChartSurroundings): void {
  const typeOf = readContentTypes(pack)
  for (const name of pack.names) {
    if (!CHART_TYPE.test(typeOf(name))) continue
    const source = pack.text(name)!
    // A chart is parsed only if one of its formulas draws changed cells. A formula that gives no
    // areas counts as changed if its reference was lost, otherwise not.
    const hasChanged = [...source.matchAll(FORMULA)].some(([, text]) => {
      const areas = areasOf(unescapeXml(text), around)
      return areas?.some(({ cells, range }) => cells.hasChanged(range)) ?? isGone(text)
    })
    if (!hasChanged) continue
    const xml = renewed(source, around)
    // A part that comes out the same is not put, and so stays byte for byte.
    if (xml !== source) pack.put(name, withFreeEnds(source, xml))
  }
}

/** A bound of zero beyond which no value lay was no fixed one. It goes where it would cut off one now. */
export function withFreeEnds(before: string, now: string): string {
  const root = parseXml(now)
  const is = readChartPart(root)
  // Also ends here if nothing could be read of the chart, so `is` is known to be there below.
  if (is?.axisMin !== 0 && is?.axisMax !== 0) return now
  const was = readChartPart(parseXml(before))
  if (!was) return now
  const [ended, ends] = [was, is].map(ownEnds)
  const spans = spansOf(now, root)
  // A bound goes only if it is 0 before and now, and `ownEnds` gives 0 for the old copies but
  // nothing for the new ones. Without its `min` or `max` the axis finds that end by itself. The
  // edit is made on each value axis of the chart.
  const edits = (['axisMin', 'axisMax'] as const)
    .filter(side => was[side] === 0 && is[side] === 0 && ended[side] === 0 && ends[side] === undefined)
    .flatMap(side => descendants(root, 'valAx').map(axis => childAt(axis, 'scaling', BOUNDS[side])))
    .flatMap(bound => (bound ? [{ ...spans.get(bound)!, xml: '' }] : []))
  return edited(now, edits)
}

const BOUNDS = { axisMin: 'min', axisMax: 'max' }

const isGone = (formula: string) => formula.includes('#REF!')

/** Undefined for what is no plain area of this workbook. */
function areasOf(formula: string, { sheet, defined }: ChartSurroundings): Area[] | undefined {
  // Several areas stand in brackets: `(S!A1:A3,S!C1:C3)` is split into two.
  const plain = formula.replace(/^\((.*)\)$/s, '$1')
  const areas = splitAreas(plain).map((text): Area | null => {
    const { sheet: name, range } = splitReference(text)
    // A reference without a sheet has no cells to look at, and makes the formula no plain area.
    const [cells, found] = [name === null ? undefined : sheet(name.toLowerCase()), parseRange(range)]
    return cells && found ? { cells, range: found } : null
  })
  // One piece that cannot be read is enough to try the whole formula as a defined name.
  if (!areas.includes(null)) return areas as Area[]
  const meant = defined(splitReference(plain).range)
  // Names are followed for one step only, as the inner call knows none. That also keeps names that
  // point at each other from going round forever.
  return meant === undefined || meant === plain
    ? undefined
    : areasOf(meant, { sheet, defined: () => undefined })
}

/**
 * Null is a gap: no point is written for it, but it takes up an index.
 */
type Point = string | number | null

function renewed(source: string, around: ChartSurroundings): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const edits: Edit[] = []
  // Hidden cells are left out unless the chart says otherwise in so many words.
  const onlyVisible = !/plotVisOnly\s+val="(?:0|false)"/.test(source)
  /** Names stay also where their series are hidden. */
  const visit = (element: XmlElement, isName = false): void => {
    const [formula] = childrenNamed(element, 'f')
    // An element with both a formula and a copy is a reference and is not searched further; all
    // others are only passed through.
    const copy = elementsIn(element).find(({ local }) => local.endsWith('Cache'))
    if (formula && copy) renew(textIn(formula), copy, onlyVisible && !isName)
    else for (const child of elementsIn(element)) visit(child, element.local === 'tx')
  }
  const renew = (text: string, copy: XmlElement, onlyVisible: boolean) => {
    const areas = isGone(text) ? [] : areasOf(text, around)
    // Copies stay as they are where the formula is no area of this workbook or none of its cells
    // changed. A lost reference has no area that could tell of a change, hence the test of the
    // length.
    if (!areas || (areas.length && !areas.some(({ cells, range }) => cells.hasChanged(range)))) return
    const levels = childrenNamed(copy, 'lvl')
    const lists = pointsOf(areas, copy.local === 'numCache', levels.length, onlyVisible)
    for (const count of childrenNamed(copy, 'ptCount')) {
      const { start, end } = spans.get(count)!
      // Gaps are counted as well, since the count covers indexes and not written points.
      const val = String(lists[0]?.length ?? 0)
      if (attribute(count, 'val') !== val) edits.push({ start, end, xml: tag(count.name, { val }) })
    }
    for (const [i, list] of (levels.length ? levels : [copy]).entries()) exchange(list, lists[i] ?? [])
  }
  /** Points that say the same stay letter for letter. */
  const exchange = (list: XmlElement, points: readonly Point[]) => {
    // The points are replaced as one block, from the first to the last. With 5, 6, 7 in the copy
    // and 5, nothing, 9 in the cells, point 0 is taken over from the source, point 1 goes and
    // point 2 is written anew.
    const own = childrenNamed(list, 'pt')
    const prefix = prefixOf(list.name)
    const there = new Map(own.map(point => [Number(attribute(point, 'idx')), point]))
    const xml = points.map((point, idx) => {
      if (point === null) return ''
      const old = there.get(idx)
      if (old && saysSame(textIn(childrenNamed(old, 'v')[0] ?? old), point))
        return source.slice(spans.get(old)!.start, spans.get(old)!.end)
      return prefixed(tag('pt', { idx }, `<v>${escapeXml(String(point))}</v>`), prefix)
    })
    // Where there were no points, the new ones go behind the count, or to the beginning of a
    // level, which has no count of its own.
    const [before] = childrenNamed(list, 'ptCount')
    const start = own.length
      ? spans.get(own[0])!.start
      : before
        ? spans.get(before)!.end
        : spans.get(list)!.from
    const end = own.length ? spans.get(own.at(-1)!)!.end : start
    edits.push({ start, end, xml: xml.join('') })
  }
  visit(root)
  return edited(source, edits)
}

/**
 * An empty text becomes NaN, which equals nothing; `Number('')` would be 0 and pass for a real
 * zero.
 */
const saysSame = (text: string, point: string | number) =>
  typeof point === 'string' ? text === point : isSameNumber(point, Number(text || Number.NaN))

/** What the cells say, in their order; of names in several levels one list for each, the innermost first. */
function pointsOf(
  areas: readonly Area[],
  areNumbers: boolean,
  levels: number,
  onlyVisible: boolean,
): Point[][] {
  const read = (areas: readonly Area[]) =>
    areas.flatMap(({ cells, range: { top, left, bottom, right } }) => {
      const points: Point[] = []
      for (let r = top; r <= bottom; r++)
        for (let c = left; c <= right; c++) {
          // A hidden cell takes no index, so later points move up: of 1, 2, 3 with 2 hidden, 3
          // gets index 1.
          if (onlyVisible && cells.isHidden(r, c)) continue
          const value = cells.value(r, c)
          // What is no number leaves a gap and keeps its index, so the values behind it stay
          // beside their names.
          if (areNumbers) points.push(typeof value === 'number' ? value : null)
          else points.push(cells.text(r, c) || null)
        }
      return points
    })
  if (levels < 2 || areas.length > 1) return [read(areas)]
  const [{ cells, range }] = areas
  // As many columns as levels means one column for each level, otherwise the levels are rows. With
  // two levels, A1:B3 gives column B and then A, while A1:C2 gives row 2 and then row 1.
  const isBeside = range.right - range.left + 1 === levels
  return Array.from({ length: levels }, (_, i) => {
    const [c, r] = [range.right - i, range.bottom - i]
    return read([
      { cells, range: isBeside ? { ...range, left: c, right: c } : { ...range, top: r, bottom: r } },
    ])
  })
}
