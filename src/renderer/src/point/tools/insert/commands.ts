// The commands that put text, shapes and fields on a slide, or link what is there.

import { tr } from '../../../i18n'
import type { Controller } from '../../commands'
import type { ZoomMode } from '../../insert'
import { BOX_SIZES, fitToStage, type SlideHeaderFooter, textKind, textOf, withoutStyles } from '../../model'
import { headerFooterOf } from '../../structure'
import { ACTION_DIALOG } from './ActionDialog'
import { DATE_DIALOG } from './DateTimeDialog'
import { HEADER_FOOTER_DIALOG } from './HeaderFooterDialog'
import { askForLink } from './links'
import { reuseSlides } from './ReuseSlidesDialog'
import { SYMBOL_DIALOG } from './symbols'
import { WORDART } from './wordArt'
import { ZOOM_DIALOG } from './ZoomDialog'

export interface InsertCommands {
  insertText(): void
  insertShape(shape: string): void
  wordArt(index: number): void
  symbol(): void
  dateTime(): void
  headerFooter(): void
  slideNumber(): void
  link(): void
  action(): void
  zoomInsert(mode: ZoomMode): void
  reuseSlides(): Promise<void>
}

/**
 * Declaration merging adds these commands to PointCommands, which is how the ribbon's groups can
 * call them on cmd with their types known.
 */
declare module '../../commands/contract' {
  interface PointCommands extends InsertCommands {}
}

/**
 * Restyles the selected text elements if there are any, and otherwise inserts a new box with
 * sample words and opens it for typing.
 */
function wordArt(controller: Controller, index: number): void {
  const patch = WORDART[index]?.patch(controller.theme)
  // An index outside the WORDART list finds no style, and nothing changes.
  if (!patch) return
  if (controller.selection.some(textKind)) {
    // Colours set on single words are stripped, since they would hide the style's own colour.
    // Selected elements of other kinds answer undefined and get no patch.
    controller.updateSelected(el =>
      textKind(el) ? { ...patch, text: el.text && withoutStyles(el.text, 'color') } : undefined,
    )
    return
  }
  const box = fitToStage({ x: 240, y: 280, w: 800, h: 120 }, controller.deck.stageW)
  const text = textOf([tr('نصك هنا')])
  // The patch is spread last, so a field that it names wins over the defaults above it.
  const id = controller.insert({
    kind: 'text',
    ...box,
    size: 54,
    align: 'center',
    valign: 'middle',
    text,
    ...patch,
  })
  // The sample words are selected as the box opens, so the first typed letter replaces them.
  controller.edit(id ?? null, { selectAll: true })
}

/**
 * The dialog gets both what the deck and slide show now and what the caller wants turned on; the
 * slide number button differs from the header and footer button only in that second part.
 */
function askHeaderFooter(controller: Controller, wanted?: SlideHeaderFooter): void {
  const seen = headerFooterOf(controller.deck, controller.slide)
  controller.openDialog(HEADER_FOOTER_DIALOG, { seen, wanted })
}

export const insertCommands = (controller: Controller): InsertCommands => ({
  insertText() {
    controller.edit(controller.insert({ kind: 'text', y: 300, w: 400, h: 80, size: BOX_SIZES.text }) ?? null)
  },
  insertShape(shape) {
    // Both sizes share a middle line: 350 + 20 / 2 and 260 + 200 / 2 are each 360. A line just
    // needs less height around it.
    const box = shape === 'line' ? { y: 350, h: 20 } : { y: 260, h: 200 }
    controller.insert({
      kind: 'shape',
      shape,
      w: 300,
      ...box,
      size: BOX_SIZES.shape,
      align: 'center',
    })
    controller.focus()
  },
  wordArt: index => wordArt(controller, index),
  symbol: () => controller.openDialog(SYMBOL_DIALOG),
  dateTime: () => controller.openDialog(DATE_DIALOG),
  headerFooter: () => askHeaderFooter(controller),
  slideNumber: () => askHeaderFooter(controller, { number: true }),
  link: () => askForLink(controller),
  action() {
    const { slide, slides, selection } = controller
    // Only the first of several selected elements gets the action, and without a slide or a
    // selection no dialog opens.
    if (slide && selection.length) controller.openDialog(ACTION_DIALOG, { slide, slides, el: selection[0] })
  },
  zoomInsert: mode => controller.openDialog(ZOOM_DIALOG, mode),
  reuseSlides: () => reuseSlides(controller),
})
