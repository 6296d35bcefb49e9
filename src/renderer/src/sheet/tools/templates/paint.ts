// Paints the first sheet of a workbook small, as it will look when it is opened.

import * as Y from 'yjs'
import { Calc } from '../../calc'
import { FONT_STACK, RTL_TEXT } from '../../cellLook'
import { CondView } from '../../conditional'
import { loadBookData } from '../../model/bookData'
import { type Axis, Layout } from '../../model/layout'
import type { BookData, CellRange, CellStyle } from '../../model/records'
import { display } from '../../model/text/formats'
import { type Sheet, Workbook } from '../../model/workbook'
import { loadPicture, objectPicture, picturesReady } from '../../objects'

const THUMB_W = 250
const THUMB_H = 190
/**
 * Canvas pixels for each pixel of the picture: 250 by 190 is painted on 500 by 380, while the code
 * below still counts in the smaller size.
 */
const SHARPNESS = 2
const MARGIN = 6
const PADDING = 3
const SCALE = { least: 0.36, leastWithChart: 0.2, most: 0.62 }

const HEADER_LOOK = '#f3f5f7'
const COLORS = { paper: '#ffffff', gridline: '#e7eaee', border: '#b8c2cc', text: '#1d2733' }

type Box = [x: number, y: number, w: number, h: number]

/** All lengths are the sheet's own pixels. */
interface Scene {
  g: CanvasRenderingContext2D
  sheet: Sheet
  calc: Calc
  cond: CondView
  rtl: boolean
  /**
   * From the start margin to the picture's far side. `placed` mirrors within this length, so it
   * must match the translation set in `paintSheet`.
   */
  width: number
  /** The edges of the columns and rows that are drawn. */
  xs: number[]
  ys: number[]
}

/** Its address. */
export async function paint(data: BookData): Promise<string> {
  // The data is loaded into a workbook of its own, which lives only for this picture. Its
  // calculator and document are closed in `finally`, so a failed painting does not leave them
  // behind either.
  const canvas = document.createElement('canvas')
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  const calc = new Calc(book)
  try {
    canvas.width = THUMB_W * SHARPNESS
    canvas.height = THUMB_H * SHARPNESS
    const g = canvas.getContext('2d')!
    g.scale(SHARPNESS, SHARPNESS)
    g.fillStyle = COLORS.paper
    g.fillRect(0, 0, THUMB_W, THUMB_H)
    g.save()
    await paintSheet(g, book.sheets()[0], calc)
    g.restore()
    g.strokeStyle = HEADER_LOOK
    g.strokeRect(0.5, 0.5, THUMB_W - 1, THUMB_H - 1)
    return canvas.toDataURL('image/png')
  } finally {
    calc.close()
    book.ydoc.destroy()
  }
}

/**
 * The list ends with the first edge at or past `reach`, or when it holds `most` edges, so n edges
 * bound n - 1 lines. With columns of 80 and a reach of 200 it is 0, 80, 160, 240.
 */
function edges(axis: Axis, reach: number, most: number): number[] {
  const list = [0]
  while (list.at(-1)! < reach && list.length < most) list.push(axis.start(list.length))
  return list
}

async function paintSheet(g: CanvasRenderingContext2D, sheet: Sheet, calc: Calc): Promise<void> {
  await picturesReady([sheet])
  const layout = new Layout(sheet)
  const objects = [...(sheet.peek('objects')?.values() ?? [])].flatMap(object => {
    const src = objectPicture(object, sheet, calc)
    return src ? [{ ...object, src }] : []
  })
  // The far edge of the last used column, with at least nine columns counted, so a nearly empty
  // sheet is not blown up.
  const used = layout.colX(Math.max(sheet.usedEnd().col, 8) + 1)
  const measured = Math.max(used, ...objects.map(({ anchor, w }) => layout.colX(anchor.c) + w + 2 * MARGIN))
  const least = objects.some(({ chart }) => chart) ? SCALE.leastWithChart : SCALE.least
  // The width is fitted between two bounds. At 500 measured pixels the scale is 238 / 500 = 0.476;
  // at 300 it would be 0.79 and is held to 0.62; at 1000 it would be 0.238, which stands with a
  // chart but is raised to 0.36 without one, and the far columns are cut off.
  const scale = Math.min(SCALE.most, Math.max(least, (THUMB_W - 2 * MARGIN) / measured))
  const [width, height] = [(THUMB_W - MARGIN) / scale, (THUMB_H - MARGIN) / scale]
  const [xs, ys] = [edges(layout.cols, width + 200, 80), edges(layout.rows, height + 100, 120)]
  const rtl = !!sheet.field('rtl')
  const scene: Scene = { g, sheet, calc, cond: new CondView(sheet, calc), rtl, width, xs, ys }
  // From right to left the margin needs no shift: `placed` counts back from `width`, which is 244
  // picture pixels, and so leaves 6 free at the right.
  g.translate(rtl ? 0 : MARGIN, MARGIN)
  g.scale(scale, scale)
  if (sheet.field('gridlines') !== false) paintGridlines(scene)
  for (let r = 0; r < ys.length - 1; r++) {
    for (let c = 0; c < xs.length - 1; c++) {
      const area = sheet.mergeAt(r, c) ?? { top: r, left: c, bottom: r, right: c }
      // A merged area is painted once, from its top left cell; its other cells are passed over.
      if (area.top === r && area.left === c) paintCell(scene, area)
    }
  }
  for (const { src, anchor, w, h } of objects) {
    // The last edge only closes the last line, so an object anchored there or beyond has no place
    // to be drawn at.
    if (anchor.c >= xs.length - 1 || anchor.r >= ys.length - 1) continue
    g.drawImage(await loadPicture(src), ...placed(scene, [xs[anchor.c], ys[anchor.r], w, h]))
  }
}

/**
 * Mirrors a box for a sheet that runs from right to left: in a width of 488, a box at 10 that is
 * 80 wide moves to 398.
 */
const placed = ({ rtl, width }: Scene, [x, y, w, h]: Box): Box => [rtl ? width - x - w : x, y, w, h]

function paintGridlines(scene: Scene): void {
  const { g, xs, ys } = scene
  g.fillStyle = COLORS.gridline
  for (const x of xs) g.fillRect(...placed(scene, [x - 0.5, 0, 1, ys.at(-1)!]))
  for (const y of ys) g.fillRect(...placed(scene, [0, y - 0.5, xs.at(-1)!, 1]))
}

function paintCell(scene: Scene, { top: r, left: c, bottom, right }: CellRange): void {
  const { g, sheet, cond, xs, ys } = scene
  const [x, y] = [xs[c], ys[r]]
  // A merged area that runs past the drawn lines has no edge of its own there, and ends at the
  // last one.
  const [w, h] = [(xs[right + 1] ?? xs.at(-1)) - x, (ys[bottom + 1] ?? ys.at(-1)) - y]
  const box = placed(scene, [x, y, w, h])
  const hit = cond.at(r, c)
  // The conditional style is spread last, so it wins over the cell's own.
  const style = { ...sheet.cell(r, c)?.s, ...hit?.style }
  if (style.fill) {
    g.fillStyle = style.fill
    g.fillRect(...box)
  }
  if (hit?.bar) {
    const { from, to, color } = hit.bar
    g.fillStyle = color
    // `from` and `to` are shares of the cell's width: 0.2 and 0.7 in a cell of 100 give a bar that
    // starts at 20 and is 50 wide.
    g.fillRect(...placed(scene, [x + w * from, y + PADDING, w * (to - from), h - 2 * PADDING]))
  }
  if (style.bb) {
    g.strokeStyle = style.bb.color ?? COLORS.border
    g.strokeRect(...box)
  }
  paintText(scene, r, c, box, style)
}

const MIRRORED = { left: 'right', center: 'center', right: 'left' } as const

function paintText({ g, sheet, calc, rtl }: Scene, r: number, c: number, box: Box, style: CellStyle): void {
  const { text, align, color, number } = display(calc.value(sheet, r, c), sheet.cell(r, c)?.s)
  if (!text) return
  const { ha, b, i, size = 11 } = style
  const own = ha === 'left' || ha === 'right' || ha === 'center' ? ha : align
  const side = rtl ? MIRRORED[own] : own
  const [x, y, w, h] = box
  g.save()
  // A number is always kept inside its cell, other text only when the next cell holds something;
  // otherwise it may run on. The clip lasts until `restore`, so the save around it is needed.
  if (number || (calc.value(sheet, r, c + 1) ?? '') !== '') {
    g.beginPath()
    g.rect(...box)
    g.clip()
  }
  g.font = `${i ? 'italic ' : ''}${b ? 700 : 400} ${size * 1.333}px ${FONT_STACK}`
  g.fillStyle = style.color ?? color ?? COLORS.text
  g.direction = RTL_TEXT.test(text) ? 'rtl' : 'ltr'
  g.textAlign = side
  g.textBaseline = 'middle'
  g.fillText(text, { left: x + PADDING, center: x + w / 2, right: x + w - PADDING }[side], y + h / 2)
  g.restore()
}
