// Looks inside the page: each picture as the screen shows it, and beside it the one that goes into files.
import { bakePicture, type PictureCrop, type PictureLook, showLook } from '../../src/renderer/src/pictures'

const SIZE = { width: 240, height: 160 }
/**
 * A row holds two such cells, the screen's picture on the left and the drawn one on the right. The
 * width is the picture with EDGE on both sides, 240 + 2 × 40, and 90 px remain below it for a
 * reflection.
 */
const CELL = { width: 320, height: 290 }
const EDGE = 40 // px around a picture, for its shadow

export interface LookSample {
  name: string
  look: PictureLook
  crop?: PictureCrop
}

/** Something like a photograph: colours that run into each other, edges, light and dark. */
export function samplePicture(width: number, height: number, type = 'image/png'): string {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d')!
  const sky = context.createLinearGradient(0, 0, width, height)
  sky.addColorStop(0, '#3b6fb0')
  sky.addColorStop(0.5, '#f2c58a')
  sky.addColorStop(1, '#7a3e2b')
  context.fillStyle = sky
  context.fillRect(0, 0, width, height)
  context.fillStyle = '#1f4d2b'
  context.fillRect(0, height * 0.7, width, height * 0.3)
  context.fillStyle = '#fff6d8'
  context.beginPath()
  // An arc of 7 radians is more than a full turn, so the circle closes.
  context.arc(width * 0.7, height * 0.3, height * 0.15, 0, 7)
  context.fill()
  // The quality of 0.9 matters only for lossy types such as JPEG; PNG ignores it.
  return canvas.toDataURL(type, 0.9)
}

export async function showLooks(samples: LookSample[]): Promise<void> {
  // 1200 by 800 has the same proportions as SIZE, so an uncropped picture is not distorted.
  const src = samplePicture(1200, 800)
  document.body.style.cssText = 'margin:0;direction:ltr;background:#fff;font:11px sans-serif'
  document.body.replaceChildren()
  for (const [i, { name, look, crop }] of samples.entries()) {
    const attrs = { src, ...SIZE, fx: JSON.stringify(look), crop: crop ? JSON.stringify(crop) : null }
    const row = document.createElement('div')
    row.style.cssText = `position:absolute;top:${i * CELL.height}px;left:0`
    row.append(name)

    const shown = new Image(SIZE.width, SIZE.height)
    shown.src = src
    await shown.decode()
    const holder = document.createElement('span')
    holder.style.cssText = `position:absolute;left:${EDGE}px;top:${EDGE}px;display:block`
    holder.append(shown)
    showLook(shown, attrs)

    const baked = await bakePicture(attrs)
    const drawn = new Image(baked.width, baked.height)
    drawn.src = baked.src
    await drawn.decode()
    // A baked picture is larger than SIZE by the room its effects need, and half the extra width
    // is the margin on each side. At 280 px wide the margin is 20, so it is placed at 340 and 20,
    // and the picture proper starts at 360 and 40, the same spot in its cell as the left one.
    // Height is no use for this, since a reflection adds to the bottom alone.
    const reach = (baked.width - SIZE.width) / 2
    drawn.style.cssText = `position:absolute;left:${CELL.width + EDGE - reach}px;top:${EDGE - reach}px`
    row.append(holder, drawn)
    document.body.append(row)
  }
  // The rows are positioned absolutely and give the body no height of their own.
  document.body.style.height = `${samples.length * CELL.height}px`
}

/** How far the two pictures of each row lie apart, blurred a little as the eye does: 0 to 255. */
export async function compareLooks(
  screenshot: string,
  count: number,
): Promise<{ mean: number; worst: number }[]> {
  const picture = new Image()
  picture.src = screenshot
  await picture.decode()
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: picture.width, height: picture.height })
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  // The filter affects only what is drawn after it is set.
  context.filter = 'blur(1.5px)'
  context.drawImage(picture, 0, 0)
  return Array.from({ length: count }, (_, i) => {
    const top = i * CELL.height + 20 // below the name
    const [one, other] = [0, CELL.width].map(left => {
      // Both areas are 304 by 266 px and keep 8 px from the sides of their cell, so neither the
      // blur nor an outer shadow brings in much of the neighbour.
      return context.getImageData(left + 8, top, CELL.width - 16, CELL.height - 24).data
    })
    let sum = 0
    let worst = 0
    // The loop runs over all four channels. Alpha is equal in both halves of an opaque screenshot,
    // so it adds nothing but still counts in the length: a difference of 4 in one colour
    // everywhere gives a mean of 1.
    for (let at = 0; at < one.length; at++) {
      const distance = Math.abs(one[at] - other[at])
      sum += distance
      worst = Math.max(worst, distance)
    }
    return { mean: sum / one.length, worst }
  })
}
