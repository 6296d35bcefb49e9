// Where the user was on each sheet: the selection, the zoom and how far it was scrolled.

import type { ScrollPosition, SheetSelection } from '../grid/props'
import { type Sheet, sheetInFront, type Workbook } from '../model/workbook'
import { cellSelection } from './selection'

export interface SheetPlace {
  /** By which it is found again after the workbook went back to a version: its sheets are new ones. */
  name: string
  sel: SheetSelection
  zoom: number
  /** At 100 %. */
  scroll: ScrollPosition
}

export class SheetPlaces {
  /** The sheet that was left last stands last. */
  readonly #places = new Map<string, SheetPlace>()

  constructor(private readonly book: Workbook) {}

  keep(id: string, place: SheetPlace): void {
    this.#places.delete(id)
    this.#places.set(id, place)
  }

  /** Of the sheets that can be shown, the one that was left last. */
  latest(): Sheet | undefined {
    const left = [...this.#places.keys()].map(id => this.book.sheet(id))
    return left.findLast(sheet => sheet && !sheet.field('hidden')) ?? undefined
  }

  /** Takes over what was known in the same workbook before. */
  keepAll(before: SheetPlaces): void {
    for (const [id, place] of before.#places) this.keep(id, place)
  }

  /** `zoom` is that of a sheet where nobody was yet. */
  on(sheet: Sheet, zoom: number): SheetPlace {
    const { id, name } = sheet
    const isBefore = ([was, place]: [string, SheetPlace]) => place.name === name && !this.book.sheet(was)
    const known = this.#places.get(id) ?? [...this.#places].findLast(isBefore)?.[1]
    // A file leaves out the zoom of sheets that are shown at 100 %.
    const isFromFile = this.book.sheets().some(each => each.field('zoom'))
    return (
      known ?? {
        name,
        sel: cellSelection(sheet, 0, 0),
        zoom: sheet.field('zoom') ?? (isFromFile ? 1 : zoom),
        scroll: { x: 0, y: 0 },
      }
    )
  }

  /** Changes the selection that a sheet will have when it is shown again. */
  moveSelection(sheet: Sheet, change: (sel: SheetSelection) => SheetSelection): void {
    const place = this.#places.get(sheet.id)
    if (place) place.sel = change(place.sel)
  }

  /** Into the workbook, for its file: no step of anyone's. */
  writeLooks(shown: Sheet, zoomShown: number): void {
    const { book } = this
    book.ydoc.transact(() => {
      for (const sheet of book.sheets()) {
        const zoom = sheet === shown ? zoomShown : this.#places.get(sheet.id)?.zoom
        if (zoom && zoom !== (sheet.field('zoom') ?? 1)) book.setSheet(sheet.id, { zoom })
      }
      if (shown !== sheetInFront(book)) book.setProp('front', shown.id)
    }, 'seed')
  }
}
