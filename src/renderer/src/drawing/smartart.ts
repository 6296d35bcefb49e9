// SmartArt: a short list of texts drawn as a diagram.
import { listOf, type RenderedDrawing, type SmartArtSpec, textOf } from './spec'
import { withEffect } from './svg'
import { dirOf, textBlock } from './text'
import { BRAND, BRAND_LIGHT, INK, MUTED } from './theme'

/** In the order of the dialog. */
export const SMARTART_LAYOUTS = [
  { id: 'list', label: 'قائمة', hint: 'عناصر متساوية بجانب بعضها' },
  { id: 'process', label: 'عملية', hint: 'خطوات متتالية بأسهم' },
  { id: 'cycle', label: 'دورة', hint: 'خطوات تعود لبدايتها' },
  { id: 'hierarchy', label: 'تسلسل هرمي', hint: 'السطر الأول فوق، والباقي تحته' },
  { id: 'pyramid', label: 'هرم', hint: 'السطر الأول في القمة' },
  { id: 'stack', label: 'قائمة عمودية', hint: 'عناصر فوق بعضها' },
]

const WIDTH = 560
const MOST_ITEMS = 12

interface Diagram {
  width: number
  height: number
  body: string
  defs?: string
}

type Layout = (items: string[], rightToLeft: boolean) => Diagram

const LAYOUTS: Record<string, Layout> = { list, process, cycle, hierarchy, pyramid, stack }

export function drawSmartArt(spec: SmartArtSpec): RenderedDrawing {
  const given = listOf(spec.items)
    .map(item => textOf(item).trim())
    .filter(Boolean)
  const items = given.length ? given.slice(0, MOST_ITEMS) : ['عنصر']
  const rightToLeft = items.some(item => dirOf(item) === 'rtl')
  const layout = Object.hasOwn(LAYOUTS, spec.layout) ? LAYOUTS[spec.layout] : list
  const { width, height, body, defs } = layout(items, rightToLeft)
  return withEffect(width, height, body, defs)
}

function box(
  text: string,
  x: number,
  y: number,
  w: number,
  h: number,
  fill: string,
  ink = '#ffffff',
): string {
  return (
    `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="8" fill="${fill}"/>` +
    textBlock(text, x + w / 2, y + h / 2, 15, ink, w - 16, 600)
  )
}

/** The place of item i counted from the left. */
const slotOf = (i: number, count: number, rightToLeft: boolean) => (rightToLeft ? count - 1 - i : i)

const shareOf = (count: number, gap: number) => (WIDTH - gap * (count - 1)) / count

function list(items: string[], rightToLeft: boolean): Diagram {
  const w = shareOf(items.length, 12)
  const body = items.map((item, i) => {
    return box(item, slotOf(i, items.length, rightToLeft) * (w + 12), 0, w, 120, BRAND)
  })
  return { width: WIDTH, height: 120, body: body.join('') }
}

function process(items: string[], rightToLeft: boolean): Diagram {
  const gap = 26
  const w = shareOf(items.length, gap)
  const body = items.map((item, i) => {
    const x = slotOf(i, items.length, rightToLeft) * (w + gap)
    const shape = box(item, x, 10, w, 90, BRAND)
    if (i === items.length - 1) return shape
    const [base, tip] = rightToLeft ? [x - 6, x - 22] : [x + w + 6, x + w + 22]
    return `${shape}<path d="M${base} 45L${tip} 55L${base} 65Z" fill="${MUTED}"/>`
  })
  return { width: WIDTH, height: 110, body: body.join('') }
}

function cycle(items: string[]): Diagram {
  const count = items.length
  const centre = 210
  const radius = 150
  const w = Math.min(130, (2 * Math.PI * radius) / count - 16)
  const h = 56
  const turn = (2 * Math.PI) / count
  const at = (angle: number) => [centre + radius * Math.cos(angle), centre + radius * Math.sin(angle)]
  const inBox = (angle: number, boxAngle: number) => {
    const [x, y] = at(angle)
    const [bx, by] = at(boxAngle)
    return Math.abs(x - bx) < w / 2 + 9 && Math.abs(y - by) < h / 2 + 9
  }

  const arc = (from: number, to: number) => {
    let start = from
    while (start < to && inBox(start, from)) start += 0.01
    let end = to
    while (end > start && inBox(end, to)) end -= 0.01
    return (
      `<path d="M${at(start).join(' ')}A${radius} ${radius} 0 0 1 ${at(end).join(' ')}" fill="none"` +
      ` stroke="${MUTED}" stroke-width="2.5" marker-end="url(#sa)"/>`
    )
  }
  const body = items.map((item, i) => {
    const angle = -Math.PI / 2 + i * turn
    const [x, y] = at(angle)
    // Wide boxes at the sides would reach 5 px out of the picture.
    const left = Math.min(2 * centre - w, Math.max(0, x - w / 2))
    return (count > 1 ? arc(angle, angle + turn) : '') + box(item, left, y - h / 2, w, h, BRAND)
  })
  const defs =
    '<marker id="sa" markerWidth="8" markerHeight="8" refX="6" refY="4" orient="auto">' +
    `<path d="M0 0L8 4L0 8Z" fill="${MUTED}"/></marker>`
  return { width: 2 * centre, height: 2 * centre, body: body.join(''), defs }
}

function hierarchy([root, ...children]: string[], rightToLeft: boolean): Diagram {
  const w = shareOf(Math.max(1, children.length), 14)
  const body = children.map((child, i) => {
    const x = slotOf(i, children.length, rightToLeft) * (w + 14)
    return (
      `<path d="M280 66L280 88L${x + w / 2} 88L${x + w / 2} 110" fill="none" stroke="${MUTED}" stroke-width="1.5"/>` +
      box(child, x, 110, w, 60, '#dff1f0', INK)
    )
  })
  body.push(box(root, 160, 6, 240, 60, BRAND))
  return { width: WIDTH, height: children.length ? 180 : 74, body: body.join('') }
}

// From the apex down; later rows keep the last. No theme changes them.
const PYRAMID = ['#0b5252', '#0f6e6e', '#1a8585', '#2e9a9a', '#4fb0b0', '#74c4c4']

function pyramid(items: string[]): Diagram {
  const row = 56
  const height = row * items.length
  const widthAt = (y: number) => (y / height) * WIDTH
  const body = items.map((item, i) => {
    const y = row * i
    const top = widthAt(y)
    const bottom = widthAt(y + 53)
    const corners = [
      [280 - top / 2, y],
      [280 + top / 2, y],
      [280 + bottom / 2, y + 53],
      [280 - bottom / 2, y + 53],
    ]
    const isApex = i === 0
    return (
      `<path d="M${corners.map(corner => corner.join(' ')).join('L')}Z" fill="${PYRAMID[Math.min(i, 5)]}"/>` +
      textBlock(
        item,
        280,
        y + (isApex ? row * 0.62 : row / 2),
        isApex && items.length > 1 ? 12 : 15,
        i < 4 ? '#ffffff' : INK,
        Math.max(90, (top + bottom) / 2 - 12),
        600,
      )
    )
  })
  return { width: WIDTH, height, body: body.join('') }
}

function stack(items: string[]): Diagram {
  const body = items.map((item, i) => box(item, 0, 58 * i, WIDTH, 50, i % 2 ? BRAND_LIGHT : BRAND))
  return { width: WIDTH, height: 58 * items.length - 8, body: body.join('') }
}
