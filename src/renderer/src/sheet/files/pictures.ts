// The pictures of a file: those in cells and those of floating objects, in the formats that every program shows.

import type { Calc } from '../calc'
import { unkey } from '../model/address'
import { layoutOf } from '../model/layout'
import type { Sheet } from '../model/workbook'
import { loadPicture, objectPicture, rasterize } from '../objects'
import type { PlacedPicture, SheetSnapshot } from './snapshot'

const FILE_PICTURE = /^data:image\/(png|jpeg|gif);base64,/i

/** Pixels between a picture and the edges of its cell. */
const INSET = 2

type Drawing = () => Promise<PlacedPicture>

const inFileFormat = async (src: string, w: number, h: number) =>
  FILE_PICTURE.test(src) ? src : rasterize(src, w, h)

/** Reads the sheet at once, so that it is the one of the snapshot. False when a picture could not be drawn. */
export async function drawPictures(snapshot: SheetSnapshot, sheet: Sheet, calc: Calc): Promise<boolean> {
  let isWhole = true
  for (const draw of [...cellPictures(snapshot, sheet), ...objectPictures(sheet, calc)]) {
    try {
      snapshot.pictures.push(await draw())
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

function objectPictures(sheet: Sheet, calc: Calc): Drawing[] {
  return [...(sheet.peek('objects')?.values() ?? [])]
    .filter(({ kind }) => kind !== 'slicer' && kind !== 'timeline')
    .sort((a, b) => (a.z ?? 0) - (b.z ?? 0))
    .map(object => {
      const src = objectPicture(object, sheet, calc)
      const { kind, spec: _spec, chart: _chart, ...place } = object
      return async () => {
        if (!src) throw new Error(`no picture of a ${kind}`)
        return { ...place, src: await inFileFormat(src, place.w, place.h) }
      }
    })
}
