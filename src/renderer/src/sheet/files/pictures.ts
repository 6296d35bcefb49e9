// The pictures of a file: those in cells and those of floating objects, in the formats that every program shows.

import { fitsFile, redrawn } from '../../pictures/forFiles'
import type { Calc } from '../calc'
import { chartDataInFile } from '../charts'
import { unkey } from '../model/address'
import { layoutOf } from '../model/layout'
import type { SheetObject } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { isShown, loadPicture, objectPicture, stackOf } from '../objects'
import { isOnSide, settledBox, turnedBox } from './boxes'
import type { PlacedObject, SheetSnapshot } from './snapshot'
import { isNative } from './xlsx/chartKinds'

const FILE_PICTURES = ['image/png', 'image/jpeg', 'image/gif']

const SHARPNESS = 2 // px for one of a picture's box

/** Pixels between a picture and the edges of its cell. */
const INSET = 2

type Drawing = () => Promise<PlacedObject>

async function inFileFormat(src: string, w: number, h: number): Promise<string> {
  if (fitsFile(src, FILE_PICTURES)) return src
  const [width, height] = [w, h].map(side => Math.max(1, Math.round(side * SHARPNESS)))
  return redrawn(await (await fetch(src)).blob(), { width, height })
}

/** Reads the sheet at once, so that it is the one of the snapshot. False when a picture could not be drawn. */
export async function drawPictures(
  snapshot: SheetSnapshot,
  book: Workbook,
  sheet: Sheet,
  calc: Calc,
): Promise<boolean> {
  let isWhole = true
  for (const draw of [...cellPictures(snapshot, sheet), ...objectPictures(book, sheet, calc)]) {
    try {
      snapshot.objects.push(await draw())
    } catch (error) {
      console.warn('[save workbook]', error)
      isWhole = false
    }
  }
  return isWhole
}

function cellPictures({ keys, records }: SheetSnapshot, sheet: Sheet): Drawing[] {
  const layout = layoutOf(sheet)
  const drawings: Drawing[] = []
  records.forEach(({ pic }, i) => {
    if (!pic) return
    const [r, c] = unkey(keys[i])
    const room = { w: layout.colW(c) - 2 * INSET, h: layout.rowH(r) - 2 * INSET }
    drawings.push(async () => {
      const { naturalWidth, naturalHeight } = await loadPicture(pic)
      const scale = Math.min(room.w / naturalWidth, room.h / naturalHeight)
      const [w, h] = [naturalWidth, naturalHeight].map(size => Math.max(1, size * scale))
      const anchor = { r, c, dx: INSET, dy: INSET }
      return { src: await inFileFormat(pic, w, h), anchor, w, h, ...(scale <= 0 && { hidden: true }) }
    })
  })
  return drawings
}

function objectPictures(book: Workbook, sheet: Sheet, calc: Calc): Drawing[] {
  return stackOf(sheet)
    .filter(([, { kind }]) => kind !== 'slicer' && kind !== 'timeline')
    .map(([id, object]) => {
      const draw = nativeChart(object, book, sheet, calc) ?? pictureOf(object, sheet, calc)
      return async () => ({ ...(await draw()), id })
    })
}

const aboutOf = (object: SheetObject, sheet: Sheet) => ({
  name: object.name,
  alt: object.alt,
  ...(!isShown(object, sheet) && { hidden: true as const }),
})

/** Null for what has to be a picture. Other programs turn no chart, so it stands upright there. */
function nativeChart(object: SheetObject, book: Workbook, sheet: Sheet, calc: Calc): Drawing | null {
  const { kind, chart, anchor, w, h } = object
  const data = kind === 'chart' && chart && chartDataInFile(book, calc, sheet, chart)
  if (!data || !isNative(chart, data)) return null
  const placed = { ...aboutOf(object, sheet), ...settledBox({ anchor, w, h }, layoutOf(sheet)), chart, data }
  return async () => placed
}

function pictureOf(object: SheetObject, sheet: Sheet, calc: Calc): Drawing {
  const { kind, anchor, w, h, rot, flipH, flipV } = object
  const src = objectPicture(object, sheet, calc)
  const box = (isOnSide(rot) ? turnedBox : settledBox)({ anchor, w, h }, layoutOf(sheet))
  const placed = { ...aboutOf(object, sheet), ...box, rot, flipH, flipV }
  return async () => {
    if (!src) throw new Error(`no picture of a ${kind}`)
    return { ...placed, src: await inFileFormat(src, w, h), ...(object.chart && { isOfChart: true }) }
  }
}
