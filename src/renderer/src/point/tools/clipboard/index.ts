// Copying and pasting. Elements and slides stay in the page; the system's clipboard gets their words.

import { flushSync } from 'react-dom'
import { bridge } from '../../../../../bridge'
import { tr } from '../../../i18n'
import type { Controller } from '../../commands'
import {
  fitToStage,
  isEmptyText,
  plainText,
  type SlideData,
  type SlideElement,
  STAGE_H,
  textOf,
} from '../../model'
import { addCopies } from '../editing'

export interface ClipboardCommands {
  copy(): void
  cut(): void
  paste(): Promise<void>
}

declare module '../../commands/contract' {
  interface PointCommands extends ClipboardCommands {}
}

const MOST_LINES = 60

/** It outlives the editor: what was copied in one deck is pasted into the next. */
const clip = { els: [] as readonly SlideElement[], slides: [] as readonly SlideData[], text: '' }

export function copySlide({ slide }: Controller): void {
  if (slide) clip.slides = [slide]
}

export function pasteSlide(controller: Controller): void {
  const [slide] = clip.slides
  if (slide) controller.setCurrent(controller.deck.addSlide({ ...slide, id: '' }, controller.index + 1))
}

/** A refusal counts as an empty clipboard. */
async function readPicture(): Promise<Blob | undefined> {
  try {
    for (const item of await navigator.clipboard.read()) {
      const type = item.types.find(type => type.startsWith('image/'))
      if (type) return await item.getType(type)
    }
  } catch (error) {
    console.warn('[clipboard]', error)
  }
  return undefined
}

async function readText(): Promise<string> {
  return (await navigator.clipboard.readText().catch(() => '')).replaceAll('\r', '')
}

function copyElements({ selection }: Controller): void {
  if (!selection.length) return
  const texts = selection.map(el => plainText(el.text)).filter(Boolean)
  clip.els = selection
  clip.text = texts.join('\n') || tr('عناصر من Slidmere')
  navigator.clipboard.writeText(clip.text).catch(error => console.warn('[clipboard]', error))
}

async function pasteOnSlide(controller: Controller): Promise<void> {
  const slideId = controller.slide?.id
  if (!slideId) return
  const picture = await readPicture()
  if (picture) return controller.cmd.placePicture(picture)
  const text = await readText()
  if (clip.els.length && (!text || text === clip.text)) return addCopies(controller, clip.els)
  if (!text.trim()) return controller.host.toast('لا يوجد في الحافظة ما يُلصق')
  const [el, ...others] = controller.selection
  if (el?.ph && !others.length && isEmptyText(el.text)) {
    flushSync(() => controller.edit(el.id)) // "Click to add text": what is pasted lands in it, as a letter would
    return bridge?.paste()
  }
  const lines = text.split('\n').slice(0, MOST_LINES)
  const box = { x: 240, y: 200, w: 800, h: Math.min(STAGE_H - 220, 40 + 34 * lines.length) }
  controller.insert(
    { kind: 'text', ...fitToStage(box, controller.stage.w), size: 20, text: textOf(lines) },
    slideId,
  )
}

export function clipboardCommands(controller: Controller): ClipboardCommands {
  /** True when a box or a cell is open, which then has the keyboard. */
  const intoText = () => {
    controller.typing?.view.focus()
    return !!controller.state.editingId
  }
  return {
    copy() {
      if (intoText()) document.execCommand('copy')
      else copyElements(controller)
    },
    cut() {
      if (intoText()) return void document.execCommand('cut')
      copyElements(controller)
      controller.cmd.remove()
    },
    paste: async () => (intoText() ? bridge?.paste() : pasteOnSlide(controller)),
  }
}
