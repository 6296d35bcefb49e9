// The pictures of a workbook's charts, each kept until its data, definition, size or theme changes.

import { chartKind, loadedWorld, loadWorld, sampled } from '../../drawing/charts'
import { svgDataUrl } from '../../drawing/svg'
import type { Calc } from '../calc'
import { overlaps, rangeName } from '../model/address'
import { ChangeReader } from '../model/changeLog'
import type { ChartDef } from '../model/records'
import type { Sheet } from '../model/workbook'
import { type Area, chartCells } from './cells'
import { type ChartData, chartData, shownTitle } from './data'
import { linesOf } from './hidden'
import { chartSvg, colorsNow } from './picture'

/** More than a screen or a page shows at once. */
const MOST_READINGS = 256
const MOST_PICTURES = 256
/** Every step of a resize makes a picture, and one of many points is large. */
const MOST_CHARACTERS = 32_000_000

export interface PictureSize {
  w: number
  h: number
  /** Draws a sample of so many categories at most; a map takes them all. */
  points?: number
}

interface Reading {
  /** By the ids of the sheets that it reads. */
  changes: Map<string, ChangeReader>
  /** What decides which lines are hidden. */
  layouts: readonly unknown[]
  data: ChartData | null
  /** The data as text, to tell whether a change of its cells changed it. */
  content: string
  /** Another number for other data. */
  edition: number
}

let editions = 0

/** Moves the entry to the end: a map keeps the order in which it was filled. */
function touch<T>(entries: Map<string, T>, key: string, entry: T): T {
  entries.delete(key)
  entries.set(key, entry)
  return entry
}

class ChartCache {
  readonly #readings = new Map<string, Reading>()
  readonly #pictures = new Map<string, string>()
  #characters = 0

  constructor(private readonly calc: Calc) {}

  picture(def: ChartDef, here: Sheet, { w, h, points }: PictureSize): string {
    const { data = null, edition = 0 } = this.#read(def, here) ?? {}
    const titled = { ...def, title: shownTitle(this.calc.book, this.calc, here, def) }
    const key = JSON.stringify([edition, titled, w, h, points, colorsNow(def)])
    const kept = this.#pictures.get(key)
    if (kept) return touch(this.#pictures, key, kept)
    const shown = data && points && !chartKind(def.type).isMap ? sampled(data, points) : data
    const picture = svgDataUrl(chartSvg(titled, shown, w, h))
    for (const [oldest, { length }] of this.#pictures) {
      if (this.#pictures.size < MOST_PICTURES && this.#characters < MOST_CHARACTERS) break
      this.#pictures.delete(oldest)
      this.#characters -= length
    }
    this.#characters += picture.length
    return touch(this.#pictures, key, picture)
  }

  #read(def: ChartDef, here: Sheet): Reading | null {
    const { calc } = this
    const areas = chartCells(calc.book, calc, here, def)
    if (!areas) return null
    const { byRow, parts, series, visibleOnly, type } = def
    const cells = areas.map(({ sheet, range }) => `${sheet.id}!${rangeName(range)}`)
    const { leading, starts } = chartKind(type).needs
    const key = JSON.stringify([cells, byRow, parts, series, visibleOnly, leading, starts])
    const reading = this.#readings.get(key) ?? {
      changes: new Map(),
      layouts: [],
      data: null,
      content: '',
      edition: 0,
    }
    touch(this.#readings, key, reading)
    if (this.#readings.size > MOST_READINGS) this.#readings.delete(this.#readings.keys().next().value!)
    if (!this.#hasChanged(reading, areas, !!visibleOnly)) return reading
    const data = chartData(calc.book, calc, here, def)
    const content = JSON.stringify({
      ...data,
      series: data?.series.map(each => ({ ...each, source: undefined })),
    })
    return content === reading.content
      ? reading
      : Object.assign(reading, { data, content, edition: ++editions })
  }

  /** Takes note of all that has changed since the last call. */
  #hasChanged(reading: Reading, areas: readonly Area[], visibleOnly: boolean): boolean {
    const sheets = [...new Set(areas.map(({ sheet }) => sheet))]
    const layouts = visibleOnly ? sheets.map(sheet => linesOf(sheet, this.calc)) : []
    const isSame = reading.content && layouts.every((layout, i) => layout === reading.layouts[i])
    reading.layouts = layouts
    const changed = sheets.filter(sheet => {
      const reader = reading.changes.get(sheet.id) ?? new ChangeReader()
      reading.changes.set(sheet.id, reader)
      const ranges = reader.take(sheet, this.calc)
      return (
        !ranges ||
        ranges.some(range => areas.some(area => area.sheet === sheet && overlaps(range, area.range)))
      )
    })
    return !isSame || changed.length > 0
  }
}

const caches = new WeakMap<Calc, ChartCache>()

/** A data address; cheap while nothing changed. Null for a map until `onWorldLoaded` tells of the world. */
export function chartPicture(def: ChartDef, here: Sheet, calc: Calc, size: PictureSize): string | null {
  if (chartKind(def.type).isMap && !loadedWorld()) {
    void loadWorld()
    return null
  }
  if (!caches.has(calc)) caches.set(calc, new ChartCache(calc))
  return caches.get(calc)!.picture(def, here, size)
}
