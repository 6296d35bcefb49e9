// What a picture hides that is laid over a page.

import type { PDFPageProxy } from 'pdfjs-dist'
import { channelsOf, sampleColors } from '../model/colors'
import type { Box } from '../model/geometry'
import type { LaidOver } from '../model/save'
import { drawnPart, shownBox } from './draw'

const SCALE = 2
const DIFFERS = 120 // from the paper, summed over the channels
const [WIDE, HIGH] = [0.5, 0.9] // of a row and of a column: no letter is as long without a gap
const LETTER = 5 // pixels high and wide, at least: a rule is thinner
const MOST = 0.5 // of the ink: a seal with clear ground leaves the words readable
const OPAQUE = 200

type Pixels = Pick<ImageData, 'width' | 'height' | 'data'>

/** Whether letters or drawings of the page are hidden. `cover` is as large as `under`; null for one that is opaque all over. */
export function hides(under: Pixels, paper: string, cover: Pixels | null): boolean {
  const { width, height, data } = under
  const channels = channelsOf(paper)
  const isInk = (at: number) =>
    channels.reduce((sum, value, i) => sum + Math.abs(value - data[4 * at + i]!), 0) > DIFFERS
  const ink = Array.from({ length: width * height }, (_none, at) => isInk(at))
  const row = (y: number) => ink.slice(y * width, (y + 1) * width)
  const column = (x: number) => Array.from({ length: height }, (_none, y) => ink[y * width + x]!)
  const rows = Array.from({ length: height }, (_none, y) => longest(row(y)) > WIDE * width)
  const columns = Array.from({ length: width }, (_none, x) => longest(column(x)) > HIGH * height)
  const letters = [...ink.keys()].filter(at => ink[at] && !rows[(at / width) | 0] && !columns[at % width])
  const hidden = letters.filter(at => !cover || cover.data[4 * at + 3]! > OPAQUE)
  return (
    hidden.length > MOST * letters.length &&
    new Set(hidden.map(at => (at / width) | 0)).size >= LETTER &&
    new Set(hidden.map(at => at % width)).size >= LETTER
  )
}

function longest(line: readonly boolean[]): number {
  let [most, now] = [0, 0]
  for (const isInk of line) {
    now = isInk ? now + 1 : 0
    most = Math.max(most, now)
  }
  return most
}

async function pixelsOf(src: string, width: number, height: number): Promise<Pixels> {
  const picture = new Image()
  picture.src = src
  await picture.decode()
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(picture, 0, 0, width, height)
  return context.getImageData(0, 0, width, height)
}

/** How many things hide what the page has or was put there before them. */
export async function countHiding(page: PDFPageProxy, laid: readonly LaidOver[]): Promise<number> {
  const { width, height } = shownBox(page)
  const canvas = await drawnPart(page, { x: 0, y: 0, w: width, h: height }, SCALE)
  const context = canvas?.getContext('2d', { willReadFrequently: true })
  if (!canvas || !context) return 0
  const scale = canvas.width / width
  context.setTransform(scale, 0, 0, scale, 0, 0)
  const write = ({ x, y, w, h }: Box) => {
    for (let at = x; at < x + w; at += h) context.fillRect(at, y + h / 4, h / 2, h / 2)
  }
  let count = 0
  for (const { box, src, isWords } of laid) {
    if (isWords) {
      write(box)
      continue
    }
    const [x, y] = [Math.max(0, Math.round(box.x * scale)), Math.max(0, Math.round(box.y * scale))]
    const w = Math.min(Math.round(box.w * scale), canvas.width - x)
    const h = Math.min(Math.round(box.h * scale), canvas.height - y)
    if (w < 1 || h < 1) continue
    const { bg } = sampleColors(canvas, box, width)
    if (hides(context.getImageData(x, y, w, h), bg, src ? await pixelsOf(src, w, h) : null)) count++
  }
  return count
}
