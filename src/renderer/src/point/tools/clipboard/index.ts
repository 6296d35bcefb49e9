// Copying and pasting, between the windows of this program and with others.

import { flushSync } from 'react-dom'
import { bridge } from '../../../../../bridge'
import { highest } from '../../../../../common/longLists'
import { drawingOf, renderDrawing } from '../../../drawing'
import {
  type Apart,
  apart,
  type Clip,
  type ClipCell,
  cellsIn,
  parseHtml,
  readClip,
  sideIn,
  writeClip,
} from '../../../lib/clipboard'
import { type ClippedPicture, holdsPictures, picturesIn } from '../../../pictures'
import type { Controller } from '../../commands'
import { asGround, onFill, onGround } from '../../designs'
import { drawingEl, fillTable, sumOf, tableEl, widestTable } from '../../insert'
import {
  type CellLook,
  cleanDeck,
  colorsOf,
  type Direction,
  directionOf,
  fitBox,
  fitToStage,
  type Ground,
  groundOf,
  isEmptyText,
  type RichText,
  type SlideData,
  type SlideElement,
  STAGE_H,
  textOf,
  withoutStyles,
} from '../../model'
import { columnNeeds, tableHeights, wordsHeights } from '../../stage/render'
import { boundsOf } from '../../stage/snapping'
import { boxesBehind } from '../../structure'
import { changeAll, deckDir } from '../../text'
import { addCopies, moveHere, selectedObjects } from '../editing'
import { insertSlides } from '../insert'
import { type Copied, clipFrom, copiedIn, holdsCopied } from './format'
import { shapeOfDrawing } from './shapes'

export interface ClipboardCommands {
  /** Something is selected; where nothing is, the slide itself. */
  readonly canCopy: boolean
  copy(): void
  cut(): void
  paste(): Promise<void>
  copySlide(): void
  cutSlide(): void
  /** What a paste brings into an open box or cell. True: it goes elsewhere than among the letters. */
  takePaste(clip: Clip): boolean
}

declare module '../../commands/contract' {
  interface PointCommands extends ClipboardCommands {}
}

const TEXT_SIZES = [20, 18, 16, 14, 12]
const TEXT_MARGINS = 12 // px, above and below together
const GAP = 8 // px between a picture and the words that came with it, and between a title and a table
const EDGE = 40 // px, above what is pasted
const FOOT = 60 // px, for the footer
const TEXT_ROOM = STAGE_H - 220
const TABLE_SIZES = [18, 16, 14, 12, 10]
const MOST_FITTING = 30 // rows
const WIDER = 1.2 // words take so much more in the fonts of a computer that lacks these

function write(controller: Controller, copied: Copied): void {
  const { deck, slide } = controller
  const boxes = slide && copied.slides ? boxesBehind(deck, slide) : undefined
  const colors = colorsOf(deck.drawnTheme)
  const origin = { ground: groundHere(controller), stageW: deck.stageW, boxes, colors }
  void writeClip(clipFrom({ ...copied, ...origin }, deck.drawnTheme, deckDir(deck)))
}

/** What is behind the words of the current slide. */
const groundHere = ({ deck, slide }: Controller): Ground | undefined =>
  slide ? groundOf(slide, deck.drawnTheme, deck.backings, deck.master()?.els) : undefined

/** From a wider slide they could land where nobody sees them. */
function pasteElements(controller: Controller, copy: Copied): void {
  const { els: copied = [], anims = [], ground, colors, cutFrom } = copy
  const { deck, host, stage } = controller
  const cut = cutFrom === host.docId ? copied.flatMap(({ id }) => deck.cutElement(id) ?? []) : []
  const isMoved = cut.length === copied.length
  const els = isMoved ? cut : copied
  const { x, w } = boundsOf(els)
  const out = x >= stage.w ? x + w - stage.w : 0
  const here = groundHere(controller)
  const theme = deck.drawnTheme
  const theirs = { accent: colors?.accents[0] ?? theme.accent }
  const standing = onGround(asGround(els, here, ground), here, ground).map(el => ({
    ...onFill(el, theme, el, theirs),
    x: el.x - out,
  }))
  const add = isMoved ? moveHere : addCopies
  add(controller, { els: standing, anims })
}

/** "Click to add text", chosen alone: what is pasted takes its place. */
function emptyBox({ selection: [el, ...others] }: Controller): SlideElement | undefined {
  return el?.ph && !others.length && isEmptyText(el.text) ? el : undefined
}

/** With letters as large as the room allows. One that has it keeps its own. */
function fitTable({ deck }: Controller, el: SlideElement, room: number): SlideElement {
  const { size: own = 18 } = el
  const all = [own, ...TABLE_SIZES.filter(size => size < own)]
  const isHopeless = el.table!.rows.length > MOST_FITTING // measuring them holds up the page
  const sizes = (isHopeless ? all.slice(-1) : all).map(size => ({ ...el, size }))
  const heights = tableHeights(sizes, deck.drawnTheme)
  const fitting = heights.findIndex(height => height <= room)
  return { ...sizes.at(fitting)!, h: Math.max(heights.at(fitting)!, Math.min(el.h, room)) }
}

/** In the middle, and as wide as its lines are long, while the slide has room for that. */
function widened({ deck }: Controller, el: SlideElement): SlideElement {
  if (el.table!.rows.length > MOST_FITTING) return el
  const { whole } = columnNeeds(el, deck.drawnTheme)
  const w = Math.ceil(Math.max(el.w, Math.min(widestTable(deck.stageW), WIDER * sumOf(whole))))
  return { ...el, w, x: Math.round(el.x - (w - el.w) / 2) }
}

/** With letters and columns that break no word, as the parts of a number would be read as two, and no line if there is room. */
function withWholeWords({ deck }: Controller, el: SlideElement): SlideElement {
  for (const size of el.table!.rows.length > MOST_FITTING ? TABLE_SIZES.slice(-1) : TABLE_SIZES) {
    const sized = { ...el, size }
    const { least, own, whole } = columnNeeds(sized, deck.drawnTheme)
    if (whole.every(width => WIDER * width <= el.w / whole.length)) return sized
    const needs = (WIDER * sumOf(whole) <= el.w ? whole : least).map(width => WIDER * width)
    const spare = el.w - sumOf(needs)
    if (spare < 0) continue
    const widths = needs.map((need, column) => need + (spare * own[column]) / sumOf(own))
    return { ...sized, table: { ...el.table!, widths } }
  }
  return el
}

/** In the middle of the slide, but below its title where there is room for that. */
function topFor({ deck }: Controller, slideId: string, { h }: Pick<SlideElement, 'h'>): number {
  const middle = Math.max(EDGE, Math.round((STAGE_H - h) / 2))
  const title = deck.slide(slideId)?.els.find(({ ph }) => ph === 'title')
  const below = title ? Math.ceil(title.y + title.h + GAP) : 0
  return below + h <= STAGE_H - FOOT ? Math.max(middle, below) : middle
}

/** As its own program has it, else by its words: the deck's other tables may be in another language. */
function tableSide(clip: Clip, cells: readonly ClipCell[][]): Direction | undefined {
  const side = sideIn(clip)
  return side === 'rtl' || side === 'ltr'
    ? side
    : directionOf(cells.flatMap(row => row.map(({ text }) => text)).join(' '))
}

const lookOf = ({ align, cols, rows }: Partial<ClipCell> = {}): CellLook => ({
  ...(align && { align }),
  ...(cols && { cols }),
  ...(rows && { rows }),
})

function pasteCells(
  controller: Controller,
  cells: readonly ClipCell[][],
  slideId: string,
  dir?: Direction,
): void {
  const { deck } = controller
  const blank = tableEl(cells.length, highest(cells.map(row => row.length)), deck.stageW)
  const { patch, isWhole } = fillTable(blank, cells, { row: 0, col: 0 })
  const looks = patch.table!.rows.map((row, r) => row.map((_, c) => lookOf(cells[r]?.[c])))
  const table = { ...patch.table!, ...(looks.flat().some(look => Object.keys(look).length) && { looks }) }
  const box = emptyBox(controller)
  const filled = { ...blank, ...patch, id: '', table, ...(dir && { dir }) }
  const placed = box ? { ...filled, x: box.x, w: box.w } : widened(controller, filled)
  const { id: _id, ...el } = fitTable(controller, withWholeWords(controller, placed), TEXT_ROOM)
  const id = deck.transact(() => {
    if (box) deck.removeEls(slideId, [box.id])
    return controller.insert({ ...el, y: box?.y ?? topFor(controller, slideId, el) }, slideId)
  })
  const { y = 0 } = deck.slide(slideId)?.els.find(one => one.id === id) ?? {}
  if (!isWhole) tellCut(controller)
  else if (y + el.h > STAGE_H) tellLong(controller)
}

const tellLong = ({ host }: Controller) => host.toast('النص الملصق أطول من الشريحة')
const tellCut = ({ host }: Controller) => host.toast('الخلايا المنسوخة أكثر مما يتسع له جدول، فلُصق أولها')

/** A drawing of another app, which can be changed here as there. Any page can have written its record. */
function drawingFrom({ deck, theme }: Controller, { drawing, width, height }: ClippedPicture) {
  const spec = drawingOf({ drawing })
  if (!spec) return undefined
  try {
    const size = renderDrawing(spec)
    const box = fitBox(deck.stageW, width ?? size.width, height ?? size.height)
    const shape = spec.kind === 'shape' && shapeOfDrawing(spec)
    const drawn = shape || drawingEl(spec, theme, deck.stageW)
    const els = [{ ...drawn, ...(spec.kind !== 'equation' && box), id: 'drawing' }]
    const [clean] = cleanDeck({ slides: [{ els }] })?.slides[0]?.els ?? []
    return clean && { ...clean, id: undefined }
  } catch (error) {
    console.warn('[clipboard]', error) // it comes as a picture
    return undefined
  }
}

/** As in a box that is open. */
const wordsFrom = (html: string): RichText => changeAll(undefined, ({ view }) => view.pasteHTML(html))

const RAISED = 'sub, sup:not([data-note-ref])'

/** Lists stay lists. Other words have the look of the slide, on which those of a web page may not be seen, but 10⁶ is not 106. */
function wordsIn(text: string, { html }: Clip): RichText {
  const page = parseHtml(html)
  if (page.querySelector('li')) return wordsFrom(html)
  return page.querySelector(RAISED)
    ? withoutStyles(wordsFrom(html), 'color', 'fontFamily', 'fontSize')
    : textOf(text.replace(/\n$/, '').split('\n'))
}

function pasteText(controller: Controller, words: RichText, slideId: string, y = 200): void {
  const { deck, dir, stage } = controller
  const box = { x: 240, y, w: 800, h: 0 }
  const boxes = TEXT_SIZES.map(
    size => ({ id: '', kind: 'text', ...fitToStage(box, stage.w), size, text: words }) as const,
  )
  const heights = wordsHeights(boxes, deck.drawnTheme, dir).map(height => height + TEXT_MARGINS)
  const fitting = heights.findIndex(height => height <= TEXT_ROOM)
  const { id: _id, ...el } = boxes.at(fitting)!
  const h = Math.min(TEXT_ROOM, heights.at(fitting)!)
  controller.insert({ ...el, h, y: Math.min(y, STAGE_H - h) }, slideId)
  if (fitting < 0) tellLong(controller)
}

/** Tables and pictures have places of their own; the words that were copied with them stand below. */
async function pasteApart(controller: Controller, { objects, words }: Apart): Promise<void> {
  const slideId = controller.slide!.id
  const before = new Set(controller.deck.slide(slideId)?.els.map(({ id }) => id))
  for (const object of objects) await pasteClip(controller, object)
  if (!words) return
  const added = controller.deck.slide(slideId)?.els.filter(({ id }) => !before.has(id)) ?? []
  const foot = added.length ? highest(added.map(({ y, h }) => y + h)) + GAP : undefined
  pasteText(controller, wordsFrom(words.html), slideId, foot)
}

/** Slides that were cut here go on under their own names: who works on them finds them again. False when they stand by now. */
function putSlides(controller: Controller, slides: readonly SlideData[]): boolean {
  const { deck, state } = controller
  if (slides.some(({ id }) => !id || (deck.slide(id) && !deck.wasRemoved(id)))) return false
  const at = deck.ids().indexOf(state.currentId) + 1
  deck.transact(() => {
    for (const [i, slide] of slides.entries()) {
      if (deck.bringBack(slide.id, at + i)) deck.setSlide(slide.id, { section: null })
      else deck.put({ ...slide, section: undefined }, at + i)
    }
  })
  controller.reveal(slides[0].id)
  return true
}

async function pasteClip(controller: Controller, clip: Clip): Promise<void> {
  const slideId = controller.slide?.id
  if (!slideId) return
  const copied = copiedIn(clip)
  if (copied?.slides?.length) {
    if (copied.cutFrom === controller.host.docId && putSlides(controller, copied.slides)) return
    const slides = copied.slides.map(slide => {
      return { ...slide, id: '', from: slide.from ?? slide.id, section: undefined }
    })
    const { ground, stageW = controller.deck.stageW, boxes, colors } = copied
    return insertSlides(controller, slides, [{ ground, stageW, boxes, colors }])
  }
  if (copied?.els?.length) return pasteElements(controller, copied)
  const cells = cellsIn(clip)
  const box = emptyBox(controller)
  if (cells && (!box || box.ph === 'body'))
    return pasteCells(controller, cells, slideId, tableSide(clip, cells))
  const pictures = await picturesIn(clip)
  for (const picture of pictures) {
    const drawn = drawingFrom(controller, picture)
    if (drawn) controller.insert(drawn, slideId)
    else await controller.cmd.placePicture(picture.src)
  }
  if (pictures.length) return
  // What is pasted into a box are the words.
  const parts = box ? null : apart(clip)
  if (parts) return pasteApart(controller, parts)
  const text = clip.text.replaceAll('\r', '')
  if (!text.trim()) return controller.host.toast('لا يوجد في الحافظة ما يُلصق')
  if (box) {
    flushSync(() => controller.edit(box.id))
    return bridge?.paste()
  }
  pasteText(controller, wordsIn(text, clip), slideId)
}

/** Into the cells of the open table, from the one with the caret on. */
function pasteIntoTable(controller: Controller, cells: readonly ClipCell[][]): boolean {
  const { deck, slide, state } = controller
  const [el] = controller.selection
  if (!slide || !el?.table) return false
  const at = state.tableCell?.el === el.id ? state.tableCell : { row: 0, col: 0 }
  const { patch, lines, isWhole } = fillTable(el, cells, at)
  const isGrown = patch.table!.rows.length > el.table.rows.length
  const { size, h } = isGrown ? fitTable(controller, { ...el, ...patch }, STAGE_H - el.y) : el
  deck.updateEl(slide.id, el.id, { ...patch, ...(isGrown && { size, h }), lines })
  if (!isWhole) tellCut(controller)
  else if (isGrown && el.y + h > STAGE_H) tellLong(controller)
  return true
}

export function clipboardCommands(controller: Controller): ClipboardCommands {
  const isOpen = () => !!controller.state.editingId
  /** Its slide cannot leave the Slide Master. */
  const slides = () => (controller.state.view !== 'master' && controller.slide ? [controller.slide] : [])
  return {
    get canCopy() {
      return isOpen() || controller.selection.length > 0 || slides().length > 0
    },
    copy() {
      controller.typing?.view.focus()
      if (isOpen()) document.execCommand('copy')
      else if (controller.selection.length) write(controller, selectedObjects(controller))
      else controller.cmd.copySlide()
    },
    cut() {
      controller.typing?.view.focus()
      if (isOpen()) return void document.execCommand('cut')
      if (!controller.selection.length) {
        // Whoever works on the slide means something on it.
        const isOnSlide = controller.canvas?.contains(document.activeElement)
        return isOnSlide ? controller.host.toast('حدد ما تريد قصه') : controller.cmd.cutSlide()
      }
      const { deck, slide, selection: els, host } = controller
      write(controller, { ...selectedObjects(controller), cutFrom: host.docId })
      controller.select([])
      deck.cutEls(
        slide!.id,
        els.map(({ id }) => id),
      )
    },
    async paste() {
      controller.typing?.view.focus()
      if (isOpen()) return bridge?.paste()
      return pasteClip(controller, await readClip())
    },
    copySlide() {
      if (slides().length) write(controller, { slides: slides() })
    },
    cutSlide() {
      if (!slides().length) return
      write(controller, { slides: slides(), cutFrom: controller.host.docId })
      controller.cmd.deleteSlide()
    },
    takePaste(clip) {
      const cells = cellsIn(clip)
      if (cells && pasteIntoTable(controller, cells)) return true
      const isWordless = holdsCopied(clip) && !clip.text.trim()
      if (!isWordless && !holdsPictures(clip)) return false
      void pasteClip(controller, clip)
      return true
    },
  }
}
