// Page decorations: the fill, the watermark and the border of one page, on a layer under its text.
import { cleanDesign, type PageBorder, type PageFill, type Watermark } from '../../design'
import { type DocLayout, pageBox } from '../model'
import { sideMargins } from './bands'

/**
 * Builds what lies under the text of one page: a layer whose background is the fill, with the
 * watermark and then the border appended to it. pageDecor cleans the design first, so the helpers
 * below work on cleaned values, and gives null when nothing would be drawn. A fill or a picture
 * watermark is plain HTML and CSS, while words and borders are SVG drawings as large as the page,
 * with their origin at its top left corner. Sizes of fonts and borders come in points and are
 * multiplied by PX_PER_PT, so 12 pt become 16 px.
 */
const PX_PER_PT = 96 / 72
const STAND_INS = ', Calibri, Arial, sans-serif'

export const ART_MARKS: Record<string, string> = {
  stars: '★',
  hearts: '♥',
  basicBlackDots: '●',
  basicBlackSquares: '■',
  triangles: '▲',
}

/** Dash and gap, for a line w px thick. */
const DASHES: Record<string, (w: number) => number[]> = {
  // The strokes get round caps, which lengthen each dash by half the thickness at both ends: at w
  // = 2 a dash of 2 with a gap of 4 looks 4 long with 2 between.
  dotted: w => [w, 2 * w],
  dashed: w => [4 * w, 3 * w],
  dotDash: w => [w, 2 * w, 5 * w, 2 * w],
}

/** The lines of a side as [distance inward, thickness], in widths of the border. */
const SIDE_LINES: Record<string, readonly (readonly [number, number])[]> = {
  double: [
    [0, 1],
    [2.5, 1],
  ],
  triple: [
    [0, 1],
    [2.5, 1],
    [5, 1],
  ],
  thickThin: [
    [0, 2.5],
    [3, 0.75],
  ],
  thinThick: [
    [0, 0.75],
    [3, 2.5],
  ],
}

type Point = readonly [x: number, y: number]

export function svgEl(name: string, attributes: Record<string, string | number>): SVGElement {
  // SVG elements need their namespace; made with plain createElement they would be unknown HTML
  // elements and draw nothing.
  const element = document.createElementNS('http://www.w3.org/2000/svg', name)
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value))
  return element
}

/** The empty layer of a page; everything that lies under the text goes into it. */
export function decorLayer(layout: DocLayout): HTMLElement {
  const layer = document.createElement('div')
  layer.className = 'pw-decor'
  layer.style.setProperty('--page-h', `${pageBox(layout).h}px`)
  return layer
}

/** Of a page with that number; null when it has no decoration. Takes the layout with its gutter applied. */
export function pageDecor(layout: DocLayout, number: number): HTMLElement | null {
  const { watermark, pageFill, pageBorder } = cleanDesign(layout)
  // A border that leaves out this page counts as none, so a page with nothing else gets null and
  // not an empty layer.
  const border = pageBorder && isBordered(pageBorder, number) ? pageBorder : null
  if (!watermark && !pageFill && !border) return null
  const layer = decorLayer(layout)
  if (pageFill) fillStyle(layer, pageFill)
  if (watermark) layer.append(watermarkEl(watermark, layout))
  if (border) {
    // The sides may differ from page to page, so the border gets the margins of this page number;
    // the watermark is drawn from the layout as it came.
    const [marginLeft, marginRight] = sideMargins(layout, pageBox(layout), number)
    layer.append(borderEl(border, { ...layout, marginLeft, marginRight }))
  }
  return layer
}

function isBordered({ applyTo }: PageBorder, number: number): boolean {
  // The second comparison serves both other cases: 'first' holds on page 1 as true === true, and
  // any other value holds from page 2 on as false === false.
  return applyTo === 'all' || (applyTo === 'first') === (number === 1)
}

export function fillStyle(element: HTMLElement, fill: PageFill): void {
  element.style.background =
    fill.kind === 'gradient'
      ? `linear-gradient(${fill.angle}deg, ${fill.from}, ${fill.to})`
      : `url("${fill.src}") center / cover no-repeat`
}

function watermarkEl(watermark: Watermark, layout: DocLayout): Element {
  const { w, h, textW, contentH } = pageBox(layout)
  if (watermark.kind === 'picture') {
    const picture = document.createElement('img')
    picture.className = 'pw-watermark-picture'
    picture.alt = ''
    picture.src = watermark.src
    // The scale is a percentage of the text width: 50 in a text area 600 px wide gives 300 px.
    // Without a scale, or with 0, the picture is as wide as the text.
    picture.style.width = `${watermark.scale ? (textW * watermark.scale) / 100 : textW}px`
    if (watermark.washout) picture.style.opacity = '0.3'
    return picture
  }
  const { text, font, size, color, semitransparent } = watermark
  const isDiagonal = watermark.layout === 'diagonal'
  const drawing = svgEl('svg', { class: 'pw-watermark', width: w, height: h, viewBox: `0 0 ${w} ${h}` })
  // A size that is set is in points, so 36 becomes 48 px; without one the words are fitted to the
  // text area. The negative angle turns them about the middle of the page so that they rise to the
  // right.
  const words = svgEl('text', {
    x: w / 2,
    y: h / 2,
    'text-anchor': 'middle',
    'dominant-baseline': 'central',
    'font-size': size ? size * PX_PER_PT : watermarkBox(text, font, isDiagonal, textW, contentH).height,
    'font-family': `'${font}'${STAND_INS}`,
    fill: color,
    ...(semitransparent && { opacity: 0.5 }),
    ...(isDiagonal && { transform: `rotate(-45 ${w / 2} ${h / 2})` }),
  })
  words.textContent = text
  drawing.append(words)
  return drawing
}

/** The room of a text watermark that fits itself to the page; `height` is the font size. In the unit of the text area. */
export function watermarkBox(
  text: string,
  font: string,
  isDiagonal: boolean,
  textW: number,
  textH: number,
): { width: number; height: number } {
  const perSize = widthPerSize(text, font)
  const widest = isDiagonal ? Math.min(0.82 * Math.hypot(textW, textH), textH) : 0.95 * textW
  // The second limit keeps the font size at 0.42 of the text width at most, so short words don't
  // become huge. Level words in a width of 600 with 5 per size get min(570, 1260) = 570 and a font
  // size of 114; with 1 per size they get 252 and 252.
  const width = Math.min(widest, 0.42 * textW * perSize)
  return { width, height: width / perSize }
}

function widthPerSize(text: string, font: string): number {
  // There is no document in a worker, where long documents are written.
  const context = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
  // An estimate of 0.58 of the font size per code point: five letters give 2.9. The lower bound
  // also keeps the division in watermarkBox away from 0.
  if (!context) return Math.max(1.2, 0.58 * [...text].length)
  context.font = `100px '${font}'${STAND_INS}`
  // Measured at 100 px and divided by 100 for the width per pixel of font size. A measured width
  // of 0 counts as 100, which gives 1, since watermarkBox divides by the result.
  return (context.measureText(text).width || 100) / 100
}

function borderEl(border: PageBorder, layout: DocLayout): SVGElement {
  const { w, h, left, right, top, bottom } = pageBox(layout)
  const gap = border.offset * PX_PER_PT
  const fromPage = border.offsetFrom === 'page'
  // From the text, the border lies outside the margin edge but not beyond the paper: a left margin
  // of 96 with an offset of 24 pt, or 32 px, puts it at 64, and a margin of 20 puts it at 0.
  const x1 = fromPage ? gap : Math.max(0, left - gap)
  const x2 = fromPage ? w - gap : Math.min(w, w - right + gap)
  const y1 = fromPage ? gap : Math.max(0, top - gap)
  const y2 = fromPage ? h - gap : Math.min(h, h - bottom + gap)
  const drawing = svgEl('svg', { class: 'pw-page-border', width: w, height: h, viewBox: `0 0 ${w} ${h}` })
  const sides: Record<keyof PageBorder['sides'], { from: Point; to: Point; inward: Point }> = {
    top: { from: [x1, y1], to: [x2, y1], inward: [0, 1] },
    bottom: { from: [x1, y2], to: [x2, y2], inward: [0, -1] },
    left: { from: [x1, y1], to: [x1, y2], inward: [1, 0] },
    right: { from: [x2, y1], to: [x2, y2], inward: [-1, 0] },
  }
  const shadow = Math.max(2, border.width * PX_PER_PT * 3)
  for (const [name, { from, to, inward }] of Object.entries(sides)) {
    if (!border.sides[name as keyof PageBorder['sides']]) continue
    // Marks take the place of lines, so neither the style nor the 3d or shadow setting has an
    // effect on a side with art.
    if (border.art) {
      artSide(drawing, border, from, to)
      continue
    }
    const isHeavy = name === 'bottom' || name === 'right'
    sideLines(drawing, border, from, to, inward, border.setting === '3d' ? (isHeavy ? 2.2 : 0.75) : 1)
    if (border.setting !== 'shadow' || !isHeavy) continue
    // Each stroke is centred one shadow width outside its side and starts that far along it, so
    // the shadow seems to fall to the lower right. It ends where the inner edge of the other one
    // begins, half a shadow width out, so the two don't overlap.
    const [start, end]: [Point, Point] =
      name === 'bottom'
        ? [
            [x1 + shadow, y2 + shadow],
            [x2 + shadow / 2, y2 + shadow],
          ]
        : [
            [x2 + shadow, y1 + shadow],
            [x2 + shadow, y2 + shadow / 2],
          ]
    drawing.append(lineEl(start, end, border.color, shadow))
  }
  return drawing
}

function lineEl([x1, y1]: Point, [x2, y2]: Point, color: string, width: number): SVGElement {
  return svgEl('line', { x1, y1, x2, y2, stroke: color, 'stroke-width': width })
}

function sideLines(
  drawing: SVGElement,
  { style, width, color }: PageBorder,
  from: Point,
  to: Point,
  inward: Point,
  factor = 1,
): void {
  // The lower bound of half a pixel applies before the factor, so a light side of a 3d border can
  // still be thinner than that.
  const w = Math.max(0.5, width * PX_PER_PT) * factor
  if (style === 'wave') {
    const d = wavePath(from, to, inward, w)
    if (d) drawing.append(svgEl('path', { d, fill: 'none', stroke: color, 'stroke-width': w }))
    return
  }
  const dashes = Object.hasOwn(DASHES, style) ? DASHES[style](w) : null
  // A style without an entry of its own gets one line on the edge. Own keys only, so that a name
  // such as 'constructor' doesn't find something inherited.
  const lines = Object.hasOwn(SIDE_LINES, style) ? SIDE_LINES[style] : [[0, 1] as const]
  for (const [distance, thickness] of lines) {
    const moved = ([x, y]: Point): Point => [x + inward[0] * distance * w, y + inward[1] * distance * w]
    const line = lineEl(moved(from), moved(to), color, thickness * w)
    line.setAttribute('stroke-linecap', dashes ? 'round' : 'butt')
    if (dashes) line.setAttribute('stroke-dasharray', dashes.join(' '))
    drawing.append(line)
  }
}

/** Waves in whole steps; a shorter side has none. */
function wavePath(from: Point, to: Point, inward: Point, w: number): string {
  const length = Math.hypot(to[0] - from[0], to[1] - from[1])
  const step = Math.max(6, 6 * w)
  const height = Math.max(1.5, 1.5 * w)
  const at = (distance: number): Point => [
    from[0] + ((to[0] - from[0]) * distance) / length,
    from[1] + ((to[1] - from[1]) * distance) / length,
  ]
  // A length of 100 with steps of 6 gives 16 waves, which end at 96. With a count of 0 the points
  // are never computed, so a side without length causes no division by 0.
  const count = Math.floor(length / step)
  const curves = Array.from({ length: count }, (_, i) => {
    const [mx, my] = at((i + 0.5) * step)
    // The control points lie by turns inward and outward of the side, the first one inward.
    const side = i % 2 ? -height : height
    return `Q${mx + inward[0] * side} ${my + inward[1] * side} ${at((i + 1) * step).join(' ')}`
  })
  return count ? `M${from.join(' ')}${curves.join('')}` : ''
}

function artSide(drawing: SVGElement, { art, width, color }: PageBorder, from: Point, to: Point): void {
  const size = Math.max(8, width * PX_PER_PT)
  const length = Math.hypot(to[0] - from[0], to[1] - from[1])
  // The spacing is stretched so that marks stand on both ends: 100 px with marks of 10 give
  // round(8.7) = 9 intervals and 10 marks. At least one interval, as the positions are divided by
  // the count.
  const count = Math.max(1, Math.round(length / (1.15 * size)))
  for (let i = 0; i <= count; i++) {
    const mark = svgEl('text', {
      x: from[0] + ((to[0] - from[0]) * i) / count,
      y: from[1] + ((to[1] - from[1]) * i) / count,
      'text-anchor': 'middle',
      'dominant-baseline': 'central',
      'font-size': size,
      fill: color,
    })
    mark.textContent = Object.hasOwn(ART_MARKS, art) ? ART_MARKS[art] : ART_MARKS.stars
    drawing.append(mark)
  }
}
