// Pictures in cells and behind a sheet, and the caches that all grids share for them.

import type { Box } from '../props'
import type { Context } from './pen'

/** The window's event when a picture has arrived: every grid draws again. */
export const PICTURE_LOADED = 'gridmont:picture'

/** Pictures that were drawn within this time of the last drawing are in view. */
const IN_VIEW = 1000 // ms

class PictureCache {
  private readonly entries = new Map<string, { image: HTMLImageElement; drawn: number }>()
  private readonly limit: number
  private lastDrawn = 0
  private isTidying = false

  constructor(limit: number) {
    this.limit = limit
  }

  /** Null until it has loaded. */
  get(source: string): HTMLImageElement | null {
    const entry = this.entries.get(source) ?? { image: this.load(source), drawn: 0 }
    this.entries.set(source, entry)
    entry.drawn = this.lastDrawn = performance.now()
    return entry.image.complete && entry.image.naturalWidth ? entry.image : null
  }

  private load(source: string): HTMLImageElement {
    const image = new Image()
    image.onload = () => window.dispatchEvent(new Event(PICTURE_LOADED))
    image.src = source
    // After the drawing, which by then has asked for all that is in view.
    if (this.entries.size >= this.limit && !this.isTidying) {
      this.isTidying = true
      setTimeout(() => this.tidy())
    }
    return image
  }

  private tidy(): void {
    this.isTidying = false
    for (const [source, { drawn }] of this.entries) {
      if (drawn < this.lastDrawn - IN_VIEW) this.entries.delete(source)
    }
  }
}

const pictures = new PictureCache(300)
const backgrounds = new PictureCache(20)

export const backgroundImage = (source: string) => backgrounds.get(source)

/** How much of the spare room lies before the picture. */
const SHARE = { left: 0, top: 0, center: 0.5, middle: 0.5, right: 1, bottom: 1 }
const MARGIN = 2

/** As large as fits, in its own proportions. */
export function drawCellPicture(
  g: Context,
  box: Box,
  source: string,
  ha: 'left' | 'center' | 'right',
  va: 'top' | 'middle' | 'bottom',
): void {
  const image = pictures.get(source)
  if (!image) return
  const [roomW, roomH] = [box.w - 2 * MARGIN, box.h - 2 * MARGIN]
  const scale = Math.min(roomW / image.naturalWidth, roomH / image.naturalHeight)
  if (scale <= 0) return
  const [w, h] = [image.naturalWidth * scale, image.naturalHeight * scale]
  g.drawImage(image, box.x + MARGIN + (roomW - w) * SHARE[ha], box.y + MARGIN + (roomH - h) * SHARE[va], w, h)
}
