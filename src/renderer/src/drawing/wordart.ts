// WordArt: a few words in large decorated letters.
import { type RenderedDrawing, textOf, type WordArtSpec } from './spec'
import { esc, rendered } from './svg'
import { dirOf, textWidth } from './text'
import { BRAND, BRAND_BRIGHT, BRAND_DARK, FONT, INK } from './theme'

interface WordArtStyle {
  id: string
  label: string
  en?: string // for `data-en`: the same word also means bold
  /**
   * A function, so that it reads the theme's colours at each drawing; a plain string would keep
   * those from when the module loaded.
   */
  letters: () => string // attributes of the letters
  under?: { fill: string; dx: number; dy: number } // a copy drawn below them
  defs?: () => string
}

// Joined letters overlap. With the line below the fill their joints don't show; half of it lies hidden there.
const outline = (color: string, width: number) =>
  `stroke="${color}" stroke-width="${2 * width}" stroke-linejoin="round" paint-order="stroke"`

/**
 * Runs from top to bottom of the element it fills, so each line of text gets the whole range. Its
 * id must match the `url(#wa)` in `letters`.
 */
const gradient = (...stops: [at: number, color: string][]) =>
  `<linearGradient id="wa" x1="0" y1="0" x2="0" y2="1">${stops
    .map(([at, color]) => `<stop offset="${at}" stop-color="${color}"/>`)
    .join('')}</linearGradient>`

/** In menu order. */
export const WORDART_STYLES: WordArtStyle[] = [
  {
    id: 'gradient',
    label: 'تدرج',
    letters: () => 'fill="url(#wa)"',
    defs: () => gradient([0, BRAND_BRIGHT], [1, BRAND_DARK]),
  },
  { id: 'outline', label: 'مفرّغ', letters: () => `fill="#ffffff" ${outline(BRAND_DARK, 2)}` },
  {
    id: 'shadow',
    label: 'ظل',
    letters: () => `fill="${BRAND}"`,
    under: { fill: '#00000040', dx: 4, dy: 5 },
  },
  {
    id: 'gold',
    label: 'ذهبي',
    letters: () => `fill="url(#wa)" ${outline('#8a5a00', 1)}`,
    defs: () => gradient([0, '#ffe08a'], [0.5, '#eda100'], [1, '#a86a00']),
  },
  {
    id: 'glow',
    label: 'توهج',
    // The filter's id must match the one in `defs` below.
    letters: () => `fill="${BRAND}" filter="url(#wg)"`,
    defs: () =>
      '<filter id="wg" x="-20%" y="-30%" width="140%" height="160%">' +
      '<feDropShadow dx="0" dy="0" stdDeviation="5" flood-color="#f4b740"/></filter>',
  },
  {
    id: 'block',
    label: 'بارز',
    en: 'Raised',
    letters: () => `fill="#ffffff" ${outline(INK, 1.5)}`,
    under: { fill: INK, dx: 5, dy: 5 },
  },
]

const SIZE = 56
const WEIGHT = 800
const LINE = 70
const MARGIN = 18

export function drawWordArt(spec: WordArtSpec): RenderedDrawing {
  // Empty text becomes one space, so there is still a line to measure and draw. Only line breaks
  // split the text; long lines widen the picture instead of wrapping.
  const lines = (textOf(spec.text) || ' ').split('\n')
  // The name goes between single quotes in a font list, so quotes and commas must not pass. Any
  // other name leaves the theme's font alone.
  const named = typeof spec.font === 'string' && /^[\w\s-]{1,40}$/.test(spec.font)
  const stack = named ? `'${spec.font}', ${FONT}` : FONT
  // An unknown style id falls back to the first row.
  const style = WORDART_STYLES.find(row => row.id === spec.style) ?? WORDART_STYLES[0]

  // Measured with the same size, weight and font stack as the text elements below; if they differ,
  // letters can run past the picture's edge.
  const widest = Math.max(...lines.map(line => textWidth(line, SIZE, WEIGHT, stack)))
  const width = Math.ceil(widest) + 2 * MARGIN
  // Two lines give 2 * 70 + 2 * 18 = 176.
  const height = lines.length * LINE + 2 * MARGIN

  const body = lines.map((line, i) => {
    // The y is the middle of the line's band, to fit the central baseline: 18 + 35 = 53 for the
    // first line, 123 for the second.
    const copy = (look: string, dx = 0, dy = 0) =>
      `<text x="${width / 2 + dx}" y="${MARGIN + LINE * (i + 0.5) + dy}" text-anchor="middle"` +
      ` dominant-baseline="central" direction="${dirOf(line)}" font-family="${esc(stack)}"` +
      ` font-size="${SIZE}" font-weight="${WEIGHT}" ${look}>${esc(line)}</text>`
    const { under } = style
    // SVG paints in document order, so the shifted copy must come first to lie beneath its
    // letters.
    return (under ? copy(`fill="${under.fill}"`, under.dx, under.dy) : '') + copy(style.letters())
  })
  return rendered(width, height, body.join(''), style.defs?.())
}
