// Colours in whatever form a document has them, for a colour field, which knows only "#" and six digits.

const HEX = /^#[0-9a-f]{6}$/i

export function hexOf(color: string | null): string {
  if (!color) return '#000000'
  if (HEX.test(color)) return color.toLowerCase()
  const pixel = new OffscreenCanvas(1, 1).getContext('2d')
  if (!pixel) return '#000000'
  pixel.fillStyle = color // an unknown one leaves black
  pixel.fillRect(0, 0, 1, 1)
  const [red, green, blue] = pixel.getImageData(0, 0, 1, 1).data
  return `#${[red, green, blue].map(part => part.toString(16).padStart(2, '0')).join('')}`
}
