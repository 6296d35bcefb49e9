// The size at which a picture stands in the text, also when it has none of its own.
import type { PictureSize } from '../../office'

/** The widest that a picture without a width of its own is shown, in px. */
export const MAX_IMAGE_WIDTH = 620

export function shownSize(
  attrs: Record<string, any>,
  natural: PictureSize,
  widest = MAX_IMAGE_WIDTH,
): PictureSize {
  const side = (value: unknown) => (typeof value === 'number' && value > 0 ? value : 0)
  const [width, height] = [side(attrs.width), side(attrs.height)]
  if (width) return { width, height: height || Math.round((width * natural.height) / natural.width) }
  const scale = Math.min(1, widest / natural.width)
  return { width: Math.round(natural.width * scale), height: Math.max(1, Math.round(natural.height * scale)) }
}
