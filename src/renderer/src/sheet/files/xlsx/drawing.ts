// File drawings: the pictures and charts over a sheet's cells as its objects, from the lowest to the highest.

import { svgDataUrl } from '../../../drawing'
import {
  attribute,
  cropOfUpright,
  dataUrl,
  elementsIn,
  photoSize,
  pictureSize,
  pictureType,
  type Relationship,
  type Sides,
  smoothsLines,
  turnAroundUpright,
  type XmlElement,
} from '../../../office'
import { key, parseRange, splitReference } from '../../model/address'
import { newId } from '../../model/ids'
import type { BookSheetData, SheetObject } from '../../model/records'
import { cleanObject, quarterTurn } from '../../objects'
import { type Axes, type Box, isOnSide, PER_DEGREE, turnedBox } from '../boxes'
import { anchoredCells, axesOf, readBox } from './anchors'
import { isFreeShape, type KeptShapes } from './carried'
import { type ChartReading, type ReadChart, readChart } from './charts'
import type { FileName } from './names'
import { descendants, first, flag, numberOf, type Parts } from './parts'
import { chartWarning, WARNINGS, type Warn, type Warning } from './warnings'

/** A record travels in one sync message, so a larger picture would stop the workbook's saving. */
const MOST_PICTURE_BYTES = 20 * 2 ** 20
/** Of all pictures together: a small file can place one picture many times, and each object holds its own copy. */
const MOST_BYTES = 200 * 2 ** 20

/** What a crop's sides are shares of. */
const WHOLE_SIDE = 100_000

const PICTURE_SIZES = { least: { w: 16, h: 16 }, usual: { w: 200, h: 150 } }
const CHART_SIZES = { least: { w: 80, h: 60 }, usual: { w: 480, h: 288 } }

/** Names that nobody chose: without one, an object is numbered in the interface's language. */
const GIVEN_NAME = /^(?:Picture|Chart) \d+$/

export type DrawingPlace = readonly [part: string, place: number]

interface Placed {
  element: XmlElement
  box: Box
  axes: Axes
  /** The part that one of the drawing's relationships names. */
  partOf(id: string): string | undefined
}

/** Of markup that stands twice, for newer and for older programs, the newer. */
const chosen = (parent: XmlElement | undefined): XmlElement[] =>
  (parent ? elementsIn(parent) : []).flatMap(child =>
    child.local === 'AlternateContent' ? chosen(first(child, 'Choice')) : [child],
  )

export class DrawingReader {
  readonly shapes: KeptShapes = new Map()
  /** Names of what these are. */
  readonly unseen = new Set<Warning>()
  /** Where each object was found: its drawing, and the place of its anchor there. */
  readonly places: Record<string, DrawingPlace> = {}
  private found: (DrawingPlace | null)[] = []
  private bytesLeft = MOST_BYTES
  private readonly reading: ChartReading
  /** Charts that were left out with a reason. */
  private readonly explained = new Set<XmlElement>()

  constructor(
    private readonly parts: Parts,
    private readonly sheets: readonly BookSheetData[],
    names: readonly FileName[],
    accents: readonly string[],
    private readonly warn: Warn,
  ) {
    const lower = (list: readonly { name?: string }[]) =>
      new Set(list.map(({ name = '' }) => name.toLowerCase()))
    const [ofSheets, defined] = [lower(sheets), lower(names)]
    this.reading = {
      known: { hasSheet: name => ofSheets.has(name), hasName: name => defined.has(name.toLowerCase()) },
      accents,
      isSmooth: smoothsLines(parts.archive),
    }
  }

  /** `part` is the sheet's own. */
  objectsOf(sheet: BookSheetData, part: string, filtered?: ReadonlySet<number>): Record<string, SheetObject> {
    const drawings = this.parts.related(part).filter(({ kind }) => kind === 'drawing')
    const axes = axesOf(sheet, filtered)
    const objects = drawings.flatMap(drawing => this.readDrawing(drawing, sheet, axes))
    const found = this.found.splice(0)
    return Object.fromEntries(
      objects.map((object, i) => {
        const id = newId()
        if (found[i]) this.places[id] = found[i]
        return [id, { ...object, z: i + 1 }]
      }),
    )
  }

  private readDrawing({ target }: Relationship, sheet: BookSheetData, axes: Axes): SheetObject[] {
    const drawing = this.parts.tree(target)
    if (!drawing) this.warn(WARNINGS.missingParts)
    const targets = new Map(this.parts.related(target).map(each => [each.id, each]))
    const partOf = (id: string) => (targets.get(id)?.external ? undefined : targets.get(id)?.target)
    const objects: SheetObject[] = []
    for (const anchor of chosen(drawing)) {
      for (const element of chosen(anchor)) {
        const object = this.readObject({ element, box: readBox(anchor, axes), axes, partOf })
        if (object) {
          objects.push(object)
          const place = elementsIn(drawing!).indexOf(anchor)
          this.found.push(place < 0 ? null : [target, place])
        } else {
          const isKept =
            isFreeShape(element) && this.keepShape(sheet, target, drawing!, anchor, objects.length)
          this.nameIn(element, isKept ? name => this.unseen.add(name) : this.warn)
        }
      }
    }
    return objects
  }

  /** It is not drawn here, and goes back into the next XLSX. Not when it stands in a form that few programs write. */
  private keepShape(
    sheet: BookSheetData,
    part: string,
    drawing: XmlElement,
    anchor: XmlElement,
    above: number,
  ): boolean {
    const place = elementsIn(drawing).indexOf(anchor)
    const range = anchoredCells(anchor)
    if (place < 0 || !range) return false
    const places = this.shapes.get(part) ?? []
    this.shapes.set(part, places)
    sheet.fileShapes = [...(sheet.fileShapes ?? []), { range, part, index: places.length, above }]
    places.push(place)
    return true
  }

  private readObject(placed: Placed): SheetObject | null {
    const { element } = placed
    if (element.local === 'pic')
      return cleanObject({ ...aboutOf(element), ...this.readPicture(placed) }) ?? null
    if (element.local === 'graphicFrame')
      return cleanObject({ ...aboutOf(element), ...this.readFrame(placed) }) ?? null
    return null
  }

  /** Names what is not shown; of a group, all that it holds. */
  private nameIn(element: XmlElement, name: Warn): void {
    const holds = (local: string) => descendants(element, local).length > 0
    if (holds('compatExt')) return // the face of a control, which is named by its own part
    if (holds('pic')) name(WARNINGS.somePictures)
    if (holds('chart') && !this.explained.has(element)) name(WARNINGS.someCharts)
    if (['sp', 'cxnSp', 'relIds', 'contentPart'].some(holds)) name(WARNINGS.shapes)
  }

  private readFrame({ element, box, partOf }: Placed): SheetObject | null {
    const part = partOf(attribute(descendants(element, 'chart')[0], 'id'))
    const chart = readChart(this.parts.tree(part), this.reading)
    if (!chart) return null
    const name = chart.title || attribute(descendants(element, 'cNvPr')[0], 'name')
    for (const fault of chart.faults)
      if (fault !== 'axisFormat' || !this.looksAsCells(chart)) this.warn(chartWarning(fault, name))
    if (chart.def) return { kind: 'chart', chart: chart.def, ...sized(box, CHART_SIZES) }
    this.explained.add(element)
    return null
  }

  /** Whether the axes have the format of the cells anyway, which they show here. */
  private looksAsCells({ axes }: ReadChart): boolean {
    const { sheet, range } = splitReference(axes?.cells ?? '')
    const cells = parseRange(range)
    const found = this.sheets.find(({ name }) => name?.toLowerCase() === sheet?.toLowerCase())
    const fmt = (cells && found?.cells?.[key(cells.top, cells.left)]?.s?.fmt) ?? 'General'
    return !!axes && axes.formats.every(format => format === fmt)
  }

  private readPicture({ element, box, axes, partOf }: Placed): SheetObject | null {
    const src = this.sourceOf(partOf(attribute(descendants(element, 'blip')[0], 'embed')))
    if (!src) return null
    const frame = first(element, 'spPr', 'xfrm')
    const [flipH, flipV] = [flag(frame, 'flipH'), flag(frame, 'flipV')]
    const rot = quarterTurn((numberOf(frame, 'rot') ?? 0) / PER_DEGREE)
    const covered = sized(box, PICTURE_SIZES)
    const angle = photoSize(src)?.angle ?? 0
    const placed = isOnSide(rot) !== isOnSide(angle) ? turnedBox(covered, axes) : covered
    return {
      kind: 'picture',
      src: cropped(src, cropOfUpright(cropIn(element), angle), placed),
      ...placed,
      rot: quarterTurn(turnAroundUpright({ rot, flipH, flipV }, angle)),
      ...(flipH && { flipH }),
      ...(flipV && { flipV }),
    }
  }

  /** Null for a picture that is missing, damaged, too large, or of a kind that a page cannot show. */
  private sourceOf(part: string | undefined): string | null {
    const size = part ? this.parts.archive.sizeOf(part) : 0
    if (!part || !size || size > Math.min(MOST_PICTURE_BYTES, this.bytesLeft)) return null
    this.bytesLeft -= size
    try {
      const bytes = this.parts.archive.bytes(part)!
      const type = pictureType(bytes)
      return type && pictureSize(type, bytes) && dataUrl(type, bytes)
    } catch (error) {
      console.warn('[xlsx]', part, error)
      return null
    }
  }
}

function sized({ anchor, w, h }: Box, { least, usual }: typeof CHART_SIZES): Box {
  return { anchor, w: Math.max(least.w, w || usual.w), h: Math.max(least.h, h || usual.h) }
}

function cropIn(element: XmlElement): Sides {
  const [crop] = descendants(element, 'srcRect')
  const side = (name: keyof Sides) => (numberOf(crop, name) ?? 0) / WHOLE_SIDE
  return { l: side('l'), t: side('t'), r: side('r'), b: side('b') }
}

/** An object knows no crop: the picture goes into a frame that shows only the part that was kept. */
function cropped(src: string, { l, t, r, b }: Sides, { w, h }: Box): string {
  if (!(l || t || r || b) || l + r >= 1 || t + b >= 1) return src
  const [width, height] = [w / (1 - l - r), h / (1 - t - b)]
  const fills = 'preserveAspectRatio="none"'
  return svgDataUrl(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="${l * width} ${t * height} ${w} ${h}" ${fills}>` +
      `<image width="${width}" height="${height}" ${fills} href="${src}"/></svg>`,
  )
}

function aboutOf(element: XmlElement) {
  const [about] = descendants(element, 'cNvPr')
  const name = attribute(about, 'name')
  return {
    name: GIVEN_NAME.test(name) ? undefined : name,
    alt: attribute(about, 'descr'),
    hidden: flag(about, 'hidden'),
  }
}
