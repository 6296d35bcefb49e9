// Lists, alignment, spacing, direction and columns of text.

import type { Editor, SingleCommands } from '@tiptap/core'
import type { Controller } from '../../commands'
import { turnedTable } from '../../insert'
import { type Direction, emptyText, type SlideElement, textKind } from '../../model'
import { boxBehind } from '../../structure'
import { isAllListed, isTurned, setLevels, withDirection } from '../../text'

/**
 * Turns the paragraph buttons into changes on the selected boxes. List, level and alignment
 * changes go through `textCommand` into the text itself, while vertical place, line height,
 * spacing and columns are written on the boxes with `updateSelected`. Direction touches both: a
 * box's own `dir`, the lines of its text, its alignment and its table are changed together, so
 * that they don't disagree.
 */
export interface ParagraphCommands {
  bullets(): void
  numbering(): void
  indent(dir: number): void
  align(side: 'start' | 'center' | 'end' | 'justify'): void
  valign(side: SlideElement['valign']): void
  setLineHeight(factor: number): void
  setSpacing(points: number): void
  setDir(dir: Direction): void
  setCols(count: number): void
}

declare module '../../commands/contract' {
  interface PointCommands extends ParagraphCommands {}
}

/** Paragraphs know only the physical sides. */
const SIDES: Record<Direction, Record<string, string>> = {
  rtl: { start: 'right', end: 'left' },
  ltr: { start: 'left', end: 'right' },
}

/**
 * Has no entry for `start`, `center` and the like, so a lookup of those gives undefined and the
 * alignment stays as it is.
 */
const OTHER_SIDE: Partial<Record<NonNullable<SlideElement['align']>, SlideElement['align']>> = {
  left: 'right',
  right: 'left',
}

/** Of several boxes, those that are no such list become one; where all are, none stays one. */
const toggleList = (controller: Controller, type: string, toggle: (editor: Editor) => boolean) => () => {
  const isList = ({ text }: SlideElement) => !!text && isAllListed(text, type)
  const boxes = controller.selection.filter(textKind)
  // With one bulleted box among three, this is false: the bulleted one is skipped and the other
  // two are toggled. Toggling all three would take the bullets from the first.
  const isSame = boxes.every(isList) || !boxes.some(isList)
  controller.textCommand((editor, el) => (isSame || !isList(el)) && toggle(editor))
}

export const paragraphCommands = (controller: Controller): ParagraphCommands => ({
  bullets: toggleList(controller, 'bulletList', ({ commands }) => commands.toggleBulletList()),
  numbering: toggleList(controller, 'orderedList', ({ commands }) => commands.toggleOrderedList()),
  indent(dir) {
    // Takes either `can()` or `commands`, so the same choice of command serves the dry run below
    // and the real change.
    const move = ({ sinkListItem, raiseItems }: Pick<SingleCommands, 'sinkListItem' | 'raiseItems'>) =>
      dir > 0 ? sinkListItem('listItem') : raiseItems()
    let isMoved = false
    // While typing, a move that can't be done never reaches `textCommand`, and the toast follows.
    if (!controller.typing || move(controller.typing.can()))
      controller.textCommand((editor, el) => {
        setLevels(editor, el, boxBehind(controller.deck, controller.slide?.id, el))
        // The move runs on its own line, since `||=` doesn't evaluate its right side once
        // `isMoved` is true, and later boxes would stay where they are.
        const moved = move(editor.commands)
        isMoved ||= moved
        return moved
      })
    if (!isMoved) controller.host.toast('ضع المؤشر في عنصر قائمة لتغيير مستواه')
  },
  // In a right-to-left deck `start` reaches the paragraphs as `right`, while the box keeps
  // `start`. `center` and `justify` aren't in SIDES and pass unchanged.
  align: align =>
    controller.textCommand(({ commands }) => commands.setTextAlign(SIDES[controller.dir][align] ?? align), {
      align,
    }),
  valign: valign => controller.updateSelected(() => ({ valign })),
  // The usual factor 1 is stored as undefined, as are a spacing of 0 and a single column below.
  setLineHeight: factor =>
    controller.updateSelected(() => ({ lineHeight: factor === 1 ? undefined : factor })),
  setSpacing: points => controller.updateSelected(() => ({ spacing: points || undefined })),
  setDir(dir) {
    // A text box without text gets an empty one, so that the direction has a paragraph to be set
    // on.
    const textIn = (el: SlideElement) => el.text ?? (textKind(el) ? emptyText() : undefined)
    // Lines pasted since may run the other way.
    const isSet = controller.selection.every(
      el => el.dir === dir && (!textIn(el) || isTurned(textIn(el)!, dir)),
    )
    // Asking again for a direction that is fully set removes it, and the box falls back to
    // `controller.dir`.
    const next = isSet ? undefined : dir
    controller.updateSelected(el => {
      const text = textIn(el)
      // Boxes of files name the side itself, and not the start of their lines.
      const isTurning = (next ?? controller.dir) !== (el.dir ?? controller.dir)
      // Only a change of the effective direction swaps sides: in a right-to-left deck, a box
      // without `dir` turned to `ltr` goes from `left` to `right`, and clearing it swaps back.
      const side = isTurning && OTHER_SIDE[el.align ?? 'start']
      return {
        ...{ dir: next, text: text && withDirection(text, next), ...(side && { align: side }) },
        ...(isTurning && el.table && { table: turnedTable(el.table) }),
      }
    })
  },
  setCols: count => controller.updateSelected(() => ({ cols: count > 1 ? count : undefined })),
})
