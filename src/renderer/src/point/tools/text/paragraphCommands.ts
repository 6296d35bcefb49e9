// Lists, alignment, spacing, direction and columns of text.

import type { Controller } from '../../commands'
import { type Direction, emptyText, type SlideElement, textKind } from '../../model'
import { isTurned, withDirection } from '../../text'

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

const OTHER_SIDE: Partial<Record<NonNullable<SlideElement['align']>, SlideElement['align']>> = {
  left: 'right',
  right: 'left',
}

export const paragraphCommands = (controller: Controller): ParagraphCommands => ({
  bullets: () => controller.textCommand(({ commands }) => commands.toggleBulletList()),
  numbering: () => controller.textCommand(({ commands }) => commands.toggleOrderedList()),
  indent(dir) {
    const move = dir > 0 ? 'sinkListItem' : 'liftListItem'
    let isMoved = false
    if (controller.typing?.can()[move]('listItem') !== false)
      controller.textCommand(({ commands }) => {
        const moved = commands[move]('listItem')
        isMoved ||= moved
        return moved
      })
    if (!isMoved) controller.host.toast('ضع المؤشر في عنصر قائمة لتغيير مستواه')
  },
  align: align =>
    controller.textCommand(({ commands }) => commands.setTextAlign(SIDES[controller.dir][align] ?? align), {
      align,
    }),
  valign: valign => controller.updateSelected(() => ({ valign })),
  setLineHeight: factor =>
    controller.updateSelected(() => ({ lineHeight: factor === 1 ? undefined : factor })),
  setSpacing: points => controller.updateSelected(() => ({ spacing: points || undefined })),
  setDir: dir =>
    controller.updateSelected(el => {
      const text = el.text ?? (textKind(el) ? emptyText() : undefined)
      const isSet = el.dir === dir && (!text || isTurned(text, dir)) // lines pasted since may run the other way
      const next = isSet ? undefined : dir
      // Boxes of files name the side itself, and not the start of their lines.
      const isTurning = (next ?? controller.dir) !== (el.dir ?? controller.dir)
      const side = isTurning && OTHER_SIDE[el.align ?? 'start']
      return { dir: next, text: text && withDirection(text, next), ...(side && { align: side }) }
    }),
  setCols: count => controller.updateSelected(() => ({ cols: count > 1 ? count : undefined })),
})
