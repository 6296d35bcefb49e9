// Effects that make a new picture out of an old one.
import { clearColor, convolve, edgeSeeds, floodClear, mapColors, type Pixels, pencil } from './pixels'
import { canvasOf, encode, layer, release, type Surface, toBlob } from './surface'

/**
 * Changes the surface in place and returns nothing. The surface must already hold the picture,
 * since `mosaic` and the pixel effects read only from there; `redraw` alone goes back to the
 * bitmap.
 */
type Effect = (surface: Surface, picture: ImageBitmap) => void

const EFFECTS: Record<string, Effect> = {
  // The blur grows with the canvas: 1800 px wide gives 20 px, and anything under 270 px wide gets
  // 3.
  blur: (surface, picture) => redraw(surface, picture, Math.max(3, surface.canvas.width / 90)),
  soften: (surface, picture) => redraw(surface, picture, 1.2),
  mosaic,
  pencil: onPixels(pencil),
  sharpen: onPixels(pixels => convolve(pixels, [0, -1, 0, -1, 5, -1, 0, -1, 0])),
  emboss: onPixels(pixels => convolve(pixels, [-2, -1, 0, -1, 1, 1, 0, 1, 2], 40)),
  poster: onPixels(pixels => mapColors(pixels, value => Math.round(value / 64) * 64)),
  negative: onPixels(pixels => mapColors(pixels, value => 255 - value)),
}

/**
 * Wraps a change of raw pixels as an effect. `change` must write into the object it gets, as its
 * return value is ignored.
 */
function onPixels(change: (pixels: Pixels) => void): Effect {
  return ({ canvas, context }) => {
    const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
    change(pixels)
    context.putImageData(pixels, 0, 0)
  }
}

/** Around the picture is nothing: its edges would become see-through, and those of a JPEG black. */
function redraw({ canvas, context }: Surface, picture: ImageBitmap, blur: number): void {
  const { width, height } = canvas
  // Must be read before the canvas is cleared: these are the alpha values that the loop below puts
  // back.
  const { data: own } = context.getImageData(0, 0, width, height)
  context.clearRect(0, 0, width, height)
  context.filter = `blur(${blur}px)`
  context.drawImage(picture, 0, 0, width, height)
  const blurred = context.getImageData(0, 0, width, height)
  // Every fourth byte from 3 on is alpha, so the blurred colours stay and the outline is again
  // that of the unblurred picture.
  for (let i = 3; i < own.length; i += 4) blurred.data[i] = own[i]
  context.putImageData(blurred, 0, 0)
}

function mosaic({ canvas, context }: Surface): void {
  const { width, height } = canvas
  // About 40 blocks across: 800 by 600 gives blocks of 20 px and a small layer of 40 by 30.
  const block = Math.max(4, Math.round(width / 40))
  const small = layer(Math.max(1, Math.round(width / block)), Math.max(1, Math.round(height / block)))
  small.context.drawImage(canvas, 0, 0, small.canvas.width, small.canvas.height)
  // Without this the old picture would show through see-through blocks.
  context.clearRect(0, 0, width, height)
  // With smoothing on, enlarging would blend the blocks into each other.
  context.imageSmoothingEnabled = false
  context.drawImage(small.canvas, 0, 0, width, height)
  release(small)
}

/** An unknown effect only brings the picture to the size at which effects work. */
export async function applyEffect(picture: ImageBitmap, src: string, effect: string): Promise<Blob> {
  const surface = canvasOf(picture)
  // `hasOwn` keeps inherited names such as "constructor" from being called as effects.
  if (Object.hasOwn(EFFECTS, effect)) EFFECTS[effect](surface, picture)
  const blob = await encode(surface, src)
  release(surface)
  return blob
}

/** Takes the colour at a spot, given in per cent of the picture, out of all of it. */
export async function clearSpot(picture: ImageBitmap, xPercent: number, yPercent: number): Promise<Blob> {
  const surface = canvasOf(picture)
  const { width, height } = surface.canvas
  const x = spot(xPercent, width)
  const y = spot(yPercent, height)
  onPixels(pixels => clearColor(pixels, y * width + x))(surface, picture)
  const blob = await toBlob(surface)
  release(surface)
  return blob
}

/**
 * 100 per cent of 200 px would be 200, one past the last pixel, so it becomes 199.
 */
const spot = (percent: number, side: number) =>
  Math.max(0, Math.min(side - 1, Math.round((percent / 100) * side)))

export async function clearBackground(picture: ImageBitmap, tolerance: number): Promise<Blob> {
  const surface = canvasOf(picture)
  // Seeds are worked out from the canvas, not the bitmap, because the flood runs over the canvas's
  // pixels.
  const seeds = edgeSeeds(surface.canvas.width, surface.canvas.height)
  onPixels(pixels => floodClear(pixels, tolerance, seeds))(surface, picture)
  const blob = await toBlob(surface)
  release(surface)
  return blob
}
