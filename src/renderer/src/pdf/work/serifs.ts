// Whether a font's letters have feet: a font in its place should have them too. Few files say so.

const SIZE = 100
const STANDING = 'nhmilrfHINMFPTY' // on stems alone
const LEVELS = [0.02, 0.25] // font sizes above the baseline: across the feet, across the stems
const WIDER = 1.5

export function hasSerifs(family: string, style: string): boolean {
  const context = new OffscreenCanvas(2 * SIZE, 2 * SIZE).getContext('2d', { willReadFrequently: true })
  if (!context) return false
  const widthIn = (letter: string, other: string) => {
    context.font = `${style} ${SIZE}px '${family}', ${other}`
    return context.measureText(letter).width
  }
  const letter = [...STANDING].find(one => widthIn(one, 'serif') === widthIn(one, 'monospace'))
  if (!letter) return false
  context.fillText(letter, SIZE / 4, SIZE)
  const [feet = 0, stems = 0] = LEVELS.map(level => {
    const { data } = context.getImageData(0, Math.round((1 - level) * SIZE), 2 * SIZE, 1)
    return data.reduce((sum, value, i) => (i % 4 === 3 ? sum + value : sum), 0)
  })
  return feet > WIDER * stems
}
