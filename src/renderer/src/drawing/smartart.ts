// SmartArt: a short list of texts drawn as a diagram.
import { tr } from '../i18n'
import { listOf, type RenderedDrawing, type SmartArtSpec, textOf } from './spec'
import { withEffect } from './svg'
import { dirOf, textBlock, textWidth, withHalo, wrap } from './text'
import { BRAND, BRAND_LIGHT, INK, inkOn, ON_PAGE } from './theme'

/** In the order of the dialog. */
export const SMARTART_LAYOUTS = [
  { id: 'list', label: 'قائمة', hint: 'عناصر متساوية بجانب بعضها' },
  { id: 'process', label: 'عملية', hint: 'خطوات متتالية بأسهم' },
  { id: 'cycle', label: 'دورة', hint: 'خطوات تعود لبدايتها' },
  { id: 'hierarchy', label: 'تسلسل هرمي', hint: 'السطر الأول فوق، والباقي تحته' },
  { id: 'pyramid', label: 'هرم', hint: 'السطر الأول في القمة' },
  { id: 'stack', label: 'قائمة عمودية', hint: 'عناصر فوق بعضها' },
]

/**
 * The hierarchy and the pyramid use 280 as their middle, so this number cannot change alone.
 */
const WIDTH = 560
const MOST_ITEMS = 12

/**
 * Kept apart so that drawSmartArt can put all words above all shapes.
 */
interface Piece {
  shape: string
  words: string
}

interface Diagram {
  width: number
  height: number
  pieces: Piece[]
  defs?: string
}

type Layout = (items: string[], rightToLeft: boolean) => Diagram

/**
 * The names are function declarations further down, which exist before this line runs.
 */
const LAYOUTS: Record<string, Layout> = { list, process, cycle, hierarchy, pyramid, stack }

/**
 * Cleans the texts, picks the layout, and joins its pieces. The layouts rely on getting between 1
 * and 12 texts, none of them blank.
 */
export function drawSmartArt(spec: SmartArtSpec): RenderedDrawing {
  const given = listOf(spec.items)
    .map(item => textOf(item).trim())
    .filter(Boolean)
  // Blank texts are dropped before the cut, so they take no place among the twelve. An empty list
  // is drawn as one sample item.
  const items = given.length ? given.slice(0, MOST_ITEMS) : [tr('عنصر')]
  // One such text turns the whole diagram; only the texts that are drawn count.
  const rightToLeft = items.some(item => dirOf(item) === 'rtl')
  // An unknown layout becomes a list. The check for own keys stops a name like constructor from
  // fetching an inherited function.
  const layout = Object.hasOwn(LAYOUTS, spec.layout) ? LAYOUTS[spec.layout] : list
  const { width, height, pieces, defs } = layout(items, rightToLeft)
  // Words last: in a narrow box they may reach over its neighbours.
  const body = [...pieces.map(piece => piece.shape), ...pieces.map(piece => piece.words)]
  return withEffect(width, height, body.join(''), defs)
}

/**
 * A rounded box with centred words. The text may use the width less 8 at each side, and its ink
 * follows from the fill unless the caller sets one.
 */
function box(
  text: string,
  x: number,
  y: number,
  w: number,
  h: number,
  fill: string,
  ink = inkOn(fill),
): Piece {
  return {
    shape: `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="8" fill="${fill}"/>`,
    words: wordsIn(text, x + w / 2, y + h / 2, 15, ink, w - 16, { width: w, fill }),
  }
}

function wordsIn(
  text: string,
  x: number,
  y: number,
  size: number,
  ink: string,
  maxWidth: number,
  shape: { width: number; fill: string },
): string {
  const words = textBlock(text, x, y, size, ink, maxWidth, 600)
  // Wraps once more with the same size, width and weight as textBlock, to learn whether a line is
  // wider than the shape. That happens with a long word, or where maxWidth itself exceeds the
  // shape, as at the tip of a pyramid.
  const leaves = wrap(text, size, maxWidth, 600).some(line => textWidth(line, size, 600) > shape.width)
  return leaves ? withHalo(words, shape.fill) : words
}

/** The place of item i counted from the left. */
const slotOf = (i: number, count: number, rightToLeft: boolean) => (rightToLeft ? count - 1 - i : i)

/**
 * Equal widths that fill the row together with the gaps between them: three items with a gap of 12
 * get (560 − 24) / 3 = 178.67. The count must not be zero.
 */
const shareOf = (count: number, gap: number) => (WIDTH - gap * (count - 1)) / count

function list(items: string[], rightToLeft: boolean): Diagram {
  const w = shareOf(items.length, 12)
  const pieces = items.map((item, i) => {
    return box(item, slotOf(i, items.length, rightToLeft) * (w + 12), 0, w, 120, BRAND)
  })
  return { width: WIDTH, height: 120, pieces }
}

function process(items: string[], rightToLeft: boolean): Diagram {
  const gap = 26
  const w = shareOf(items.length, gap)
  const pieces = items.map((item, i) => {
    const x = slotOf(i, items.length, rightToLeft) * (w + gap)
    const { shape, words } = box(item, x, 10, w, 90, BRAND)
    // The last item in reading order has nothing to point to.
    if (i === items.length - 1) return { shape, words }
    // The arrow leaves 6 after its own box and 4 before the next one in the gap of 26. From right
    // to left the next box stands on the left, so base and tip are mirrored.
    const [base, tip] = rightToLeft ? [x - 6, x - 22] : [x + w + 6, x + w + 22]
    return { shape: `${shape}<path d="M${base} 45L${tip} 55L${base} 65Z" fill="${ON_PAGE.muted}"/>`, words }
  })
  return { width: WIDTH, height: 110, pieces }
}

/**
 * Runs clockwise from the top whatever the direction of the texts.
 */
function cycle(items: string[]): Diagram {
  const count = items.length
  const centre = 210
  const radius = 150
  // Each box gets its share of the circle's 942 px less 16. Up to six items the limit of 130
  // applies; twelve get about 62.
  const w = Math.min(130, (2 * Math.PI * radius) / count - 16)
  const h = 56
  const turn = (2 * Math.PI) / count
  const at = (angle: number) => [centre + radius * Math.cos(angle), centre + radius * Math.sin(angle)]
  // Tells whether a point of the circle lies in the box around boxAngle, widened by 9 on each side
  // for the arrow's ends.
  const inBox = (angle: number, boxAngle: number) => {
    const [x, y] = at(angle)
    const [bx, by] = at(boxAngle)
    return Math.abs(x - bx) < w / 2 + 9 && Math.abs(y - by) < h / 2 + 9
  }

  const arc = (from: number, to: number) => {
    let start = from
    // Walks out of both boxes in steps of 0.01 radians, about 1.5 px, and stops if the ends meet.
    while (start < to && inBox(start, from)) start += 0.01
    let end = to
    while (end > start && inBox(end, to)) end -= 0.01
    // Between boxes that nearly touch, an arrowhead would have no line that gives it a direction.
    if ((end - start) * radius < 8) return ''
    // The small-arc flag fits even two items: their half circle has been shortened at both ends.
    return (
      `<path d="M${at(start).join(' ')}A${radius} ${radius} 0 0 1 ${at(end).join(' ')}" fill="none"` +
      ` stroke="${ON_PAGE.muted}" stroke-width="2.5" marker-end="url(#sa)"/>`
    )
  }
  const pieces = items.map((item, i) => {
    const angle = -Math.PI / 2 + i * turn
    const [x, y] = at(angle)
    // Wide boxes at the sides would reach 5 px out of the picture.
    const left = Math.min(2 * centre - w, Math.max(0, x - w / 2))
    const { shape, words } = box(item, left, y - h / 2, w, h, BRAND)
    // One item alone would point at itself, so it gets no arrow.
    return { shape: (count > 1 ? arc(angle, angle + turn) : '') + shape, words }
  })
  // The marker scales with the stroke of 2.5, and its tip lies 2 units past the end of the line,
  // thus 5 px. The margin of 9 in inBox leaves room for that.
  const defs =
    '<marker id="sa" markerWidth="8" markerHeight="8" refX="6" refY="4" orient="auto">' +
    `<path d="M0 0L8 4L0 8Z" fill="${ON_PAGE.muted}"/></marker>`
  return { width: 2 * centre, height: 2 * centre, pieces, defs }
}

function hierarchy([root, ...children]: string[], rightToLeft: boolean): Diagram {
  // Without children nothing uses the width; the 1 only avoids a division by zero.
  const w = shareOf(Math.max(1, children.length), 14)
  const pieces = children.map((child, i) => {
    const x = slotOf(i, children.length, rightToLeft) * (w + 14)
    // Goes down from the root's bottom edge, across at half height, and down to the middle of the
    // child. All children share the first part.
    const path = `M280 66L280 88L${x + w / 2} 88L${x + w / 2} 110`
    const { shape, words } = box(child, x, 110, w, 60, '#dff1f0', INK)
    return {
      shape: `<path d="${path}" fill="none" stroke="${ON_PAGE.muted}" stroke-width="1.5"/>${shape}`,
      words,
    }
  })
  pieces.push(box(root, 160, 6, 240, 60, BRAND))
  return { width: WIDTH, height: children.length ? 180 : 74, pieces }
}

// From the apex down; later rows keep the last. No theme changes them.
const PYRAMID = ['#0b5252', '#0f6e6e', '#1a8585', '#2e9a9a', '#4fb0b0', '#74c4c4']

function pyramid(items: string[]): Diagram {
  const row = 56
  const height = row * items.length
  // Both edges run straight from the apex to the full width, so the rows together form one
  // triangle.
  const widthAt = (y: number) => (y / height) * WIDTH
  const pieces = items.map((item, i) => {
    const y = row * i
    const top = widthAt(y)
    // Each row is 53 high and leaves 3 free before the next.
    const bottom = widthAt(y + 53)
    const corners = [
      [280 - top / 2, y],
      [280 + top / 2, y],
      [280 + bottom / 2, y + 53],
      [280 - bottom / 2, y + 53],
    ]
    const fill = PYRAMID[Math.min(i, 5)]
    const isApex = i === 0
    const middle = (top + bottom) / 2
    const size = isApex && items.length > 1 ? 12 : 15
    // The apex is narrow at its top, so its words sit lower, at 34.7 instead of 28.
    const wordsY = y + (isApex ? row * 0.62 : row / 2)
    // The words get at least 90 even where the row is narrower. With seven rows the apex is about
    // 38 wide on average, and wordsIn adds the halo when a line is wider than that.
    return {
      shape: `<path d="M${corners.map(corner => corner.join(' ')).join('L')}Z" fill="${fill}"/>`,
      words: wordsIn(item, 280, wordsY, size, i < 4 ? '#ffffff' : INK, Math.max(90, middle - 12), {
        width: middle,
        fill,
      }),
    }
  })
  return { width: WIDTH, height, pieces }
}

function stack(items: string[]): Diagram {
  // Chosen once from the main colour, so that the lighter boxes in between don't switch to another
  // ink.
  const ink = inkOn(BRAND)
  const pieces = items.map((item, i) => box(item, 0, 58 * i, WIDTH, 50, i % 2 ? BRAND_LIGHT : BRAND, ink))
  // Rows are 50 high with gaps of 8, and the last gap is taken off: three items give 166.
  return { width: WIDTH, height: 58 * items.length - 8, pieces }
}
