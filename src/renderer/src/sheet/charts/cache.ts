// The pictures of a workbook's charts, each kept until its data, definition, size or theme changes.

import { svgDataUrl } from '../../drawing/svg'
import type { Calc } from '../calc'
import { overlaps, rangeName } from '../model/address'
import { ChangeReader } from '../model/changeLog'
import type { ChartDef, Sheet } from '../model/records'
import { sampled } from './crowding'
import { type ChartData, chartData, chartSource, readingOf } from './data'
import { chartColors } from './palettes'
import { chartSvg } from './svg'
import { loadedWorld, loadWorld } from './worldLoading'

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
  changes: ChangeReader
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
    const key = JSON.stringify([edition, def, w, h, points, chartColors(def)])
    const kept = this.#pictures.get(key)
    if (kept) return touch(this.#pictures, key, kept)
    const shown = data && points && def.type !== 'map' ? sampled(data, points) : data
    const picture = svgDataUrl(chartSvg(def, shown, w, h))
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
    const source = chartSource(calc.book, here, def.range)
    if (!source) return null
    const key = [source.sheet.id, rangeName(source.range), !!def.byRow, readingOf(def.type)].join('|')
    const reading = this.#readings.get(key) ?? {
      changes: new ChangeReader(),
      data: null,
      content: '',
      edition: 0,
    }
    touch(this.#readings, key, reading)
    if (this.#readings.size > MOST_READINGS) this.#readings.delete(this.#readings.keys().next().value!)
    const changed = reading.changes.take(source.sheet, calc)
    if (changed && !changed.some(range => overlaps(range, source.range))) return reading
    const data = chartData(calc.book, calc, here, def)
    const content = JSON.stringify({ ...data, layout: undefined })
    return content === reading.content
      ? reading
      : Object.assign(reading, { data, content, edition: ++editions })
  }
}

const caches = new WeakMap<Calc, ChartCache>()

/** A data address; cheap while nothing changed. Null for a map until `onWorldLoaded` tells of the world. */
export function chartPicture(def: ChartDef, here: Sheet, calc: Calc, size: PictureSize): string | null {
  if (def.type === 'map' && !loadedWorld()) {
    void loadWorld()
    return null
  }
  if (!caches.has(calc)) caches.set(calc, new ChartCache(calc))
  return caches.get(calc)!.picture(def, here, size)
}
