// Baking: draws a picture with its look and crop, as the page view draws them.
import { keptPart, type PictureCrop } from './crop'
import { colorFilter, type PictureBorder, type PictureLook, SHADOWS, shapeOf } from './look'
import { aroundOf, REFLECTION_GAP } from './show'
import { layer, release, type Surface } from './surface'

export interface BakeInput {
  look: PictureLook
  crop: PictureCrop
  width: number | null // of the shown part, in page px
  height: number | null
  most: number // width of a picture that names none, at most
}

export interface Drawn {
  surface: Surface
  width: number // page px, shadows and reflection included
  height: number
}

type Context = OffscreenCanvasRenderingContext2D

/** `ratio`: px of the picture for one px of its natural size; more than 1 for drawings. */
export function drawLook(picture: ImageBitmap, ratio: number, input: BakeInput): Drawn {
  const { look, crop } = input
  const kept = keptPart(picture, crop)
  const width = input.width ?? Math.min(input.most, kept.width / ratio)
  const height = input.height ?? (width * kept.height) / kept.width
  const density = Math.min(3, Math.max(1, kept.width / width))

  const face = layer(width * density, height * density)
  face.context.scale(density, density)
  face.context.filter = colorFilter(look) || 'none'
  drawFace(face.context, picture, kept, look, width, height)
  if (look.soft) fadeEdges(face.context, look.soft, width, height)

  const reach = reachOf(look)
  const below = look.reflect ? height / 2 + REFLECTION_GAP : 0
  const fullWidth = width + 2 * reach
  const fullHeight = height + 2 * reach + below
  const output = layer(fullWidth * density, fullHeight * density)
  const { context } = output
  context.filter = aroundOf(look, density).join(' ') || 'none'
  context.drawImage(face.canvas, reach * density, reach * density)
  context.filter = 'none'
  release(face)

  context.scale(density, density)
  if (look.reflect) drawReflection(output, look.reflect, { x: reach, y: reach, width, height }, density)
  if (look.transparency) {
    context.globalCompositeOperation = 'destination-in'
    context.fillStyle = `rgba(0,0,0,${1 - look.transparency / 100})`
    context.fillRect(0, 0, fullWidth, fullHeight)
  }
  return { surface: output, width: Math.round(fullWidth), height: Math.round(fullHeight) }
}

/** How far shadow, glow and outline reach beyond the picture. */
function reachOf({ shadow, glow, shape, border }: PictureLook): number {
  const row = SHADOWS.find(({ id }) => id === shadow)
  const around = Math.max(row ? row.blur + Math.max(Math.abs(row.x), Math.abs(row.y)) : 0, glow ? 16 : 0)
  return around + (border && shapeOf(shape)?.points ? border.width : 0)
}

interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** The picture in its outline, with the border that belongs to its box. */
function drawFace(
  context: Context,
  picture: ImageBitmap,
  kept: Box,
  look: PictureLook,
  width: number,
  height: number,
): void {
  const border = shapeOf(look.shape)?.points ? undefined : look.border
  const inset = border?.width ?? 0
  const [w, h] = [width - 2 * inset, height - 2 * inset]
  context.save()
  context.beginPath()
  shapePath(context, look, 0, 0, width, height, inset)
  context.clip()
  if (w > 0 && h > 0) {
    context.drawImage(picture, kept.x, kept.y, kept.width, kept.height, inset, inset, w, h)
  }
  context.restore()
  if (border) drawBorder(context, look, border, width, height)
}

/** Traces a look's outline in a box, `inset` px inside it. */
export function shapePath(
  context: Context,
  { shape }: PictureLook,
  x: number,
  y: number,
  width: number,
  height: number,
  inset = 0,
): void {
  const { points } = shapeOf(shape) ?? {}
  if (points) {
    points.forEach(([px, py], i) => {
      context[i ? 'lineTo' : 'moveTo'](x + (px / 100) * width, y + (py / 100) * height)
    })
    context.closePath()
    return
  }
  const share = { oval: 0.5, round: 0.12 }[shape ?? ''] ?? 0
  const [w, h] = [Math.max(0, width - 2 * inset), Math.max(0, height - 2 * inset)]
  const corner = { x: Math.max(0, share * width - inset), y: Math.max(0, share * height - inset) }
  context.roundRect(x + inset, y + inset, w, h, corner)
}

function drawBorder(
  context: Context,
  look: PictureLook,
  { width: line, color, dash }: PictureBorder,
  width: number,
  height: number,
): void {
  const ring = (from: number, to: number) => {
    context.beginPath()
    shapePath(context, look, 0, 0, width, height, from)
    shapePath(context, look, 0, 0, width, height, to)
    context.fill('evenodd')
  }
  context.fillStyle = color
  context.strokeStyle = color
  context.lineWidth = line
  if (dash === 'dashed' || dash === 'dotted') {
    if (look.shape) dashOutline(context, look, dash, line, width, height)
    else dashSides(context, dash, line, width, height)
  } else if (dash === 'double' && line >= 3) {
    ring(0, line / 3)
    ring((2 * line) / 3, line)
  } else ring(0, line)
}

/** Each side of a plain box has dashes of its own. */
function dashSides(
  context: Context,
  dash: 'dashed' | 'dotted',
  line: number,
  width: number,
  height: number,
): void {
  const half = line / 2
  const start = dash === 'dotted' && line > 3 ? half : 0 // round dots stand whole inside the corners
  const sides = [
    [start, half, width - start, half],
    [width - half, start, width - half, height - start],
    [start, height - half, width - start, height - half],
    [half, start, half, height - start],
  ]
  for (const [x1, y1, x2, y2] of sides) {
    setDashes(context, dash, line, x2 - x1 + y2 - y1 + 2 * start, false)
    context.beginPath()
    context.moveTo(x1, y1)
    context.lineTo(x2, y2)
    context.stroke()
  }
}

function dashOutline(
  context: Context,
  look: PictureLook,
  dash: 'dashed' | 'dotted',
  line: number,
  width: number,
  height: number,
): void {
  const [w, h] = [width - line, height - line]
  const share = look.shape === 'oval' ? 0.5 : 0.12
  const [rx, ry] = [share * width - line / 2, share * height - line / 2]
  const corners = Math.PI * (3 * (rx + ry) - Math.sqrt((3 * rx + ry) * (rx + 3 * ry)))
  setDashes(context, dash, line, 2 * (w - 2 * rx + h - 2 * ry) + corners, true)
  context.beginPath()
  shapePath(context, look, 0, 0, width, height, line / 2)
  context.stroke()
}

/** Dashes as the page view measures them: an even row, with whole ones at the ends. */
function setDashes(
  context: Context,
  dash: 'dashed' | 'dotted',
  line: number,
  length: number,
  isClosed: boolean,
): void {
  const isRound = dash === 'dotted' && line > 3
  const [mark, gap] = dash === 'dotted' ? [line, line] : line >= 3 ? [2 * line, line] : [3 * line, 2 * line]
  const few = Math.floor((isClosed ? length : length + gap) / (mark + gap))
  const gapOf = (marks: number) => (length - marks * mark) / Math.max(1, isClosed ? marks : marks - 1)
  const [wide, narrow] = [gapOf(few), gapOf(few + 1)]
  const best = narrow <= 0 || Math.abs(wide - gap) < Math.abs(narrow - gap) ? wide : narrow
  context.lineCap = isRound ? 'round' : 'butt'
  context.setLineDash(isRound ? [0, Math.max(0.1, best + line - 0.01)] : [mark, Math.max(0.1, best)])
}

/** Keeps what lies under a fade from each side; wide edges meet in the middle. */
function fadeEdges(context: Context, soft: number, width: number, height: number): void {
  context.filter = 'none'
  context.globalCompositeOperation = 'destination-in'
  for (const [x, y] of [
    [width, 0],
    [0, height],
  ]) {
    const edge = Math.min(0.5, soft / (x + y))
    const fade = context.createLinearGradient(0, 0, x, y)
    fade.addColorStop(0, 'transparent')
    fade.addColorStop(edge, '#000')
    fade.addColorStop(1 - edge, '#000')
    fade.addColorStop(1, 'transparent')
    context.fillStyle = fade
    context.fillRect(0, 0, width, height)
  }
}

/** Mirrors what stands in the picture's box, densest right below it, under whatever is there already. */
function drawReflection({ canvas, context }: Surface, strength: number, box: Box, density: number): void {
  const { x, y, width, height } = box
  const mirror = layer(width * density, (height * density) / 2)
  mirror.context.scale(density, -density)
  mirror.context.drawImage(
    canvas,
    x * density,
    y * density,
    width * density,
    height * density,
    0,
    -height,
    width,
    height,
  )
  mirror.context.setTransform(density, 0, 0, density, 0, 0)
  mirror.context.globalCompositeOperation = 'destination-in'
  const fade = mirror.context.createLinearGradient(0, 0, 0, 0.45 * height)
  fade.addColorStop(0, `rgba(0,0,0,${strength})`)
  fade.addColorStop(1, 'transparent')
  mirror.context.fillStyle = fade
  mirror.context.fillRect(0, 0, width, height)
  context.globalCompositeOperation = 'destination-over'
  context.drawImage(mirror.canvas, x, y + height + REFLECTION_GAP, width, mirror.canvas.height / density)
  release(mirror)
}
