// The backgrounds of cells: colours, patterns and gradients.

import type { BorderLine, CellStyle, Color } from '../model/records'
import { lineWidth } from './lines'

/** In the order in which they are offered. `rows` is one tile; "1" is a pixel in the pattern's colour. */
// biome-ignore format: one pattern, one line
export const PATTERNS: readonly { type: string; label: string; rows: readonly string[] }[] = [
  { type: 'darkGray', label: 'رمادي 75%', rows: ['1110', '1011'] },
  { type: 'mediumGray', label: 'رمادي 50%', rows: ['10', '01'] },
  { type: 'lightGray', label: 'رمادي 25%', rows: ['1000', '0010'] },
  { type: 'gray125', label: 'رمادي 12.5%', rows: ['10000000', '00001000'] },
  { type: 'gray0625', label: 'رمادي 6.25%', rows: ['10000000', '00000000', '00001000', '00000000'] },
  { type: 'darkHorizontal', label: 'خطوط أفقية', rows: ['1111', '1111', '0000', '0000'] },
  { type: 'darkVertical', label: 'خطوط عمودية', rows: ['1100'] },
  { type: 'darkDown', label: 'خطوط قطرية معكوسة', rows: ['1100', '0110', '0011', '1001'] },
  { type: 'darkUp', label: 'خطوط قطرية', rows: ['0011', '0110', '1100', '1001'] },
  { type: 'darkGrid', label: 'تظليل قطري متقاطع', rows: ['1001', '0110', '0110', '1001'] },
  { type: 'darkTrellis', label: 'تظليل قطري متقاطع سميك', rows: ['1110', '0111', '1011', '1101'] },
  { type: 'lightHorizontal', label: 'خطوط أفقية رفيعة', rows: ['1111', '0000', '0000', '0000'] },
  { type: 'lightVertical', label: 'خطوط عمودية رفيعة', rows: ['1000'] },
  { type: 'lightDown', label: 'خطوط قطرية معكوسة رفيعة', rows: ['1000', '0100', '0010', '0001'] },
  { type: 'lightUp', label: 'خطوط قطرية رفيعة', rows: ['0001', '0010', '0100', '1000'] },
  { type: 'lightGrid', label: 'تظليل أفقي متقاطع رفيع', rows: ['1111', '1000', '1000', '1000'] },
  { type: 'lightTrellis', label: 'تظليل قطري متقاطع رفيع', rows: ['1000', '0101', '0010', '0101'] },
]

const tiles = new Map<string, HTMLCanvasElement>()

/** A pattern that is not in the table is solid. */
export function patternTile(
  type: string,
  color: Color = '#000000',
  background: Color = '#ffffff',
  scale = 1,
): HTMLCanvasElement {
  const px = Math.max(1, Math.round(scale))
  const key = [type, color, background, px].join('|')
  const known = tiles.get(key)
  if (known) return known
  const rows = PATTERNS.find(pattern => pattern.type === type)?.rows ?? ['1']
  const tile = document.createElement('canvas')
  tile.width = rows[0].length * px
  tile.height = rows.length * px
  const g = tile.getContext('2d')!
  g.fillStyle = background
  g.fillRect(0, 0, tile.width, tile.height)
  g.fillStyle = color
  rows.forEach((row, y) => {
    for (let x = 0; x < row.length; x++) if (row[x] === '1') g.fillRect(x * px, y * px, px, px)
  })
  tiles.set(key, tile)
  return tile
}

interface Area {
  x: number
  y: number
  w: number
  h: number
}

/**
 * False when the style has nothing to paint. The fill runs from gridline to gridline on whole pixels and covers both:
 * edges on half pixels would leave pale seams between filled neighbours.
 */
export function paintFill(
  g: CanvasRenderingContext2D,
  box: Area,
  style: CellStyle | undefined,
  zoom: number,
): boolean {
  const paint = style && paintOf(g, box, style, zoom)
  if (!paint) return false
  const x = Math.round(box.x)
  const y = Math.round(box.y)
  g.fillStyle = paint
  g.fillRect(x, y, Math.round(box.x + box.w) - x + 1, Math.round(box.y + box.h) - y + 1)
  return true
}

function paintOf(g: CanvasRenderingContext2D, box: Area, { grad, pat, fill }: CellStyle, zoom: number) {
  if (grad) return gradientOver(g, box, grad) ?? fill
  return (pat && g.createPattern(patternTile(pat.type, pat.color, fill, zoom), 'repeat')) ?? fill
}

function gradientOver(g: CanvasRenderingContext2D, box: Area, grad: NonNullable<CellStyle['grad']>) {
  const cos = Math.cos((grad.angle * Math.PI) / 180)
  const sin = Math.sin((grad.angle * Math.PI) / 180)
  const reach = (Math.abs(cos) * box.w + Math.abs(sin) * box.h) / 2
  const [cx, cy] = [box.x + box.w / 2, box.y + box.h / 2]
  try {
    const paint = g.createLinearGradient(
      cx - cos * reach,
      cy - sin * reach,
      cx + cos * reach,
      cy + sin * reach,
    )
    paint.addColorStop(0, grad.from)
    paint.addColorStop(1, grad.to)
    return paint
  } catch {
    return null // no colour or no angle: one such cell must not leave the whole sheet undrawn
  }
}

/** The CSS background of a cell, its diagonal borders included. */
export function backgroundCss(style: CellStyle | undefined, rtl = false): string | undefined {
  if (!style) return undefined
  const base = baseCss(style)
  // A gradient toward a corner has its middle line through the two other corners.
  const diagonals = [
    diagonalCss(style.bd, rtl ? 'top left' : 'top right'),
    diagonalCss(style.bu, rtl ? 'top right' : 'top left'),
  ].filter(Boolean)
  return diagonals.length ? [...diagonals, base ?? 'transparent'].join(', ') : base
}

function baseCss({ grad, pat, fill }: CellStyle): string | undefined {
  if (grad) return `linear-gradient(${grad.angle + 90}deg, ${grad.from}, ${grad.to})`
  if (!pat) return fill
  try {
    return `url(${patternTile(pat.type, pat.color, fill).toDataURL('image/png')}) repeat`
  } catch {
    return fill // no canvas here, as in a worker
  }
}

function diagonalCss(line: BorderLine | undefined, corner: string): string | undefined {
  if (!line) return undefined
  const half = lineWidth(line.style) / 2 + 0.3
  const stops = `transparent calc(50% - ${half}px), ${line.color ?? '#000'} 50%, transparent calc(50% + ${half}px)`
  return `linear-gradient(to ${corner}, ${stops})`
}
