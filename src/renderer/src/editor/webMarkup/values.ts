// Colours and styles as the document keeps them.

let canvas: CanvasRenderingContext2D | null | undefined

/** As "#rrggbb", where the browser knows the colour; none for what is no colour or not to be seen. */
export function colorOf(value: string | undefined): string | undefined {
  const text = value?.trim().toLowerCase() ?? ''
  if (!text || /^(inherit|initial|unset|currentcolor|transparent|auto|windowtext)$/.test(text))
    return undefined
  if (/^#[0-9a-f]{6}$/.test(text)) return text
  canvas ??= document.createElement('canvas').getContext?.('2d') ?? null
  if (!canvas) return text
  canvas.fillStyle = '#010203'
  canvas.fillStyle = text
  const color = String(canvas.fillStyle)
  return /^#[0-9a-f]{6}$/.test(color) && color !== '#010203' ? color : undefined
}

/** The colour behind something; white is that of the paper. */
export function fillOf(value: string | undefined): string | undefined {
  const color = colorOf(value)
  return color === '#ffffff' ? undefined : color
}

/** From 0, black, to 1, white; as the eye has it, green counts most. */
export function lightness(color: string): number {
  const [red, green, blue] = [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16) / 255)
  return 0.3 * red + 0.59 * green + 0.11 * blue
}

/** Between what is a dark ground and what are light words. */
export const MIDDLE = 0.6

const NO_FONT =
  /^(serif|sans-serif|monospace|cursive|fantasy|system-ui|ui-[\w-]+|-apple-system|BlinkMacSystemFont|inherit|initial|unset|revert|var\(.*)$/i

/** The fonts of a list that a computer can have; none for "whatever is usual". */
export function fontsOf(family: string): string | undefined {
  const fonts = family.split(',').map(name => name.trim())
  return fonts.filter(name => name && !NO_FONT.test(name)).join(', ') || undefined
}

/** Adds to the attribute itself: what goes through `element.style` comes back with other colours. */
export function writeStyle(element: Element, css: string): void {
  const own = element.getAttribute('style')
  if (css) element.setAttribute('style', own ? `${own.replace(/;?\s*$/, '')}; ${css}` : css)
}
