// Taking looks from letters: from those selected in the open box, else from all in the selected boxes. Links are no look.

import type { Editor } from '@tiptap/core'
import type { Controller } from '../../commands'
import {
  BOX_SIZES,
  type ElementPatch,
  hasOwnSizes,
  type NewElement,
  type SlideElement,
  textKind,
} from '../../model'
import { shrinkOnSlides } from '../../stage/render'
import { boxesBehind } from '../../structure'
import { changeAll } from '../../text'

/** What the whole box gives its letters, each then has as its own, so that it can be taken from some of them. */
function handDown({ state, view }: Editor, { color, font, bold }: ElementPatch): void {
  const { tr, doc, schema } = state
  doc.descendants((node, at) => {
    if (!node.isText) return
    const own = schema.marks.textStyle.isInSet(node.marks)?.attrs
    const attrs = { ...own, color: own?.color ?? color, fontFamily: own?.fontFamily ?? font }
    if (color || font) tr.addMark(at, at + node.nodeSize, schema.marks.textStyle.create(attrs))
    if (bold) tr.addMark(at, at + node.nodeSize, schema.marks.bold.create())
  })
  if (tr.docChanged) view.dispatch(tr)
}

/** `plain` is what the box is to give its letters from now on. */
function clearLook(
  controller: Controller,
  plain: (el: SlideElement) => ElementPatch,
  clearLetters: (editor: Editor) => unknown,
): void {
  const { deck, typing, selection } = controller
  if (!typing) {
    controller.updateSelected(el =>
      textKind(el) ? { ...plain(el), text: changeAll(el.text, clearLetters) } : undefined,
    )
    return
  }
  const [el] = selection
  const changed = Object.entries(plain(el)).filter(([field, value]) => {
    const given = el[field as keyof SlideElement]
    return given !== undefined && given !== value
  })
  const given = Object.fromEntries(changed.map(([field]) => [field, el[field as keyof SlideElement]]))
  deck.transact(() => {
    handDown(typing, given)
    clearLetters(typing)
    controller.updateSelected(() => Object.fromEntries(changed))
  })
  typing.view.focus()
}

/** What the layout gives a placeholder. */
function boxesOf({ slide, deck }: Controller): (el: SlideElement) => NewElement | undefined {
  const boxes = slide ? boxesBehind(deck, slide) : []
  return ({ ph }) => boxes.find(box => ph && box.ph === ph)
}

/** That of its layout or its theme, as a new box would have it there. */
function plainColors(controller: Controller): (el: SlideElement) => string | undefined {
  const boxOf = boxesOf(controller)
  return el => controller.inked({ ...el, color: boxOf(el)?.color }).color
}

export function clearColor(controller: Controller): void {
  const colorOf = plainColors(controller)
  clearLook(
    controller,
    el => ({ color: colorOf(el) }),
    ({ commands }) => commands.unsetColor(),
  )
}

export function clearFont(controller: Controller): void {
  const boxOf = boxesOf(controller)
  clearLook(
    controller,
    el => ({ font: boxOf(el)?.font }),
    ({ commands }) => commands.unsetFontFamily(),
  )
}

const EFFECTS = {
  caps: undefined,
  spacing: undefined,
  textShadow: undefined,
  textGlow: undefined,
  textLine: undefined,
}

function unsetLooks(editor: Editor): void {
  const chain = editor.chain()
  for (const mark of Object.keys(editor.schema.marks)) if (mark !== 'link') chain.unsetMark(mark)
  chain.run()
}

export function clearAllLooks(controller: Controller): void {
  const boxOf = boxesOf(controller)
  const colorOf = plainColors(controller)
  const plain = (el: SlideElement): ElementPatch => {
    const box = boxOf(el)
    const size = box?.size ?? (el.kind === 'shape' ? BOX_SIZES.shape : BOX_SIZES.text)
    return {
      color: colorOf(el),
      font: box?.font,
      bold: box ? box.bold : el.ph === 'title' || undefined,
      ...(hasOwnSizes(el.text) && { size, levels: box?.levels }),
      ...(!controller.typing && EFFECTS), // only whole boxes have them
    }
  }
  const { deck, slide, typing, selection, dir } = controller
  deck.transact(() => {
    clearLook(controller, plain, unsetLooks)
    const ids = selection.map(({ id }) => id)
    if (slide && !typing) shrinkOnSlides(deck, [slide.id], dir, ids) // the layout's letters may be larger
  })
}
