// Brings placed pictures into line with each other, the page or its margins.
import type { Editor } from '@tiptap/core'
import { pickedPositions } from '../../input/picks'
import { seenSize } from '../../pictures'
import { type DocLayout, effectiveLayout, pageBox } from '../model'
import { moveCaptioned } from './captionBox'
import { selectPicture } from './order'
import {
  type Attrs,
  floatingWrap,
  type Horizontal,
  type PageRect,
  pageRect,
  pictureAt,
  spotOf,
  type Vertical,
} from './place'

export type Alignment = Horizontal | Vertical | 'distributeH' | 'distributeV'

/** The picked pictures, or the selected one, with their places on the page and as large as they are seen. */
export function chosenPictures(editor: Editor): { pos: number; attrs: Attrs; rect: PageRect }[] {
  const picks = pickedPositions(editor)
  // With nothing picked, the start of the selection stands in; if no picture is there, the list
  // comes out empty.
  const positions = picks.length ? picks : [editor.state.selection.from]
  return positions.flatMap(pos => {
    const picture = pictureAt(editor, pos)
    const rect = picture && pageRect(editor, pos)
    // The seen size is spread last, so it replaces the one in the attributes, and alignObjects
    // writes it to the node.
    return rect ? [{ pos, attrs: { ...picture.attrs, ...seenSize(editor, pos) }, rect }] : []
  })
}

export function alignObjects(
  editor: Editor,
  layout: DocLayout,
  how: Alignment,
  to: 'page' | 'margin' | 'selected',
): void {
  const isSideways = how === 'left' || how === 'center' || how === 'right'
  // Tried only for a sideways move with nothing picked. When it gives a transaction, that is the
  // whole move and `to` plays no part.
  const moved = isSideways && !pickedPositions(editor).length && moveCaptioned(editor, how)
  if (moved) {
    editor.view.dispatch(moved.scrollIntoView())
    return
  }
  const pictures = chosenPictures(editor)
  if (!pictures.length) return
  // Copies, as the steps below change x and y in place.
  const rects = pictures.map(({ rect }) => ({ ...rect }))
  const page = pageBox(effectiveLayout(layout))
  // A single picture would be its own bounds and never move, so 'selected' then falls back to the
  // margins. The page's right and bottom are margin widths, hence taken from its size.
  const box =
    to === 'selected' && rects.length > 1
      ? boundsOf(rects)
      : to === 'page'
        ? { left: 0, top: 0, right: page.w, bottom: page.h }
        : { left: page.left, top: page.top, right: page.w - page.right, bottom: page.h - page.bottom }
  if (how === 'distributeH') distribute(rects, 'x', 'w', box.left, box.right)
  else if (how === 'distributeV') distribute(rects, 'y', 'h', box.top, box.bottom)
  else {
    for (const rect of rects) {
      if (how === 'left') rect.x = box.left
      else if (how === 'center') rect.x = (box.left + box.right - rect.w) / 2
      else if (how === 'right') rect.x = box.right - rect.w
      else if (how === 'top') rect.y = box.top
      else if (how === 'middle') rect.y = (box.top + box.bottom - rect.h) / 2
      else rect.y = box.bottom - rect.h
    }
  }
  // All pictures change in one transaction, so one undo takes them back together. An image keeps
  // its node size, so the positions found before stay valid for the later ones.
  const { tr } = editor.state
  pictures.forEach(({ pos, attrs }, i) => {
    const next = {
      ...attrs,
      ...spotOf(attrs, rects[i]),
      wrapType: floatingWrap(attrs),
      wrap: 'inline',
      z: attrs.z ?? 1,
    }
    tr.setNodeMarkup(pos, undefined, next, editor.state.doc.nodeAt(pos)?.marks)
  })
  // New markup replaces the picture's node, and a node selection does not outlive that, so it is
  // set again.
  if (!pickedPositions(editor).length) selectPicture(tr, pictures[0].pos)
  editor.view.dispatch(tr)
}

export function boundsOf(rects: readonly PageRect[]) {
  return {
    left: Math.min(...rects.map(({ x }) => x)),
    top: Math.min(...rects.map(({ y }) => y)),
    right: Math.max(...rects.map(({ x, w }) => x + w)),
    bottom: Math.max(...rects.map(({ y, h }) => y + h)),
  }
}

/**
 * Sorting copies the array but not the rects, so the caller's list keeps its order and still gets
 * the new places. Three pictures of 100 between 0 and 600 get gaps of 150 and start at 0, 250 and
 * 500. The gap turns negative, and they overlap, when they need more than the room.
 */
function distribute(rects: PageRect[], at: 'x' | 'y', side: 'w' | 'h', from: number, to: number): void {
  const sorted = [...rects].sort((a, b) => a[at] - b[at])
  const taken = sorted.reduce((sum, rect) => sum + rect[side], 0)
  const gap = sorted.length > 1 ? (to - from - taken) / (sorted.length - 1) : 0
  let next = from
  for (const rect of sorted) {
    rect[at] = next
    next += rect[side] + gap
  }
}
