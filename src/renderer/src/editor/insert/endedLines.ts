// Lines that were selected from the first letter to the last one, though without the end behind it, as by dragging over an
// article. In front of another line they stand whole, and the last of them is no part of that one.
import { Extension } from '@tiptap/core'
import { type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type Selection, TextSelection } from '@tiptap/pm/state'
import { sendAlong } from '../input/alongClipboard'

export function areLines(selection: Selection): boolean {
  const { $from, $to } = selection
  const areBeside = $from.depth === $to.depth && $from.sharedDepth($to.pos) === $from.depth - 1
  const isToEnd = !!$to.parentOffset && $to.parentOffset === $to.parent.content.size
  return selection instanceof TextSelection && areBeside && !$from.parentOffset && isToEnd
}

/** Whether the clipboard holds such lines. Words that say the same have other signs there. */
export const saysLines = (json: string): boolean => json.includes('"areLines":true')

/** They get their end in front of another line. */
export function endedAt($at: ResolvedPos, slice: Slice): Slice {
  const { parent } = $at
  const { content, openStart, openEnd } = slice
  const isInFront = !$at.parentOffset && parent.isTextblock && parent.content.size > 0
  if (openEnd !== 1 || !isInFront) return slice
  return new Slice(content.addToEnd(parent.type.schema.nodes.paragraph.create()), openStart, 1)
}

export const EndedLines = Extension.create({
  name: 'endedLines',
  priority: 90, // after the references, which travel with the content too
  onBeforeCreate() {
    const { editor } = this
    sendAlong(editor, {
      fields: (_slice, { selection }) => (areLines(selection) ? { areLines: true } : null),
    })
  },
})
