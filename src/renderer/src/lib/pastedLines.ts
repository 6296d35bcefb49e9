// Plain text that is pasted, in texts and on slides.
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'

/**
 * Every line is a paragraph that looks like the one with the caret, the empty ones too; among list items, an item. `ownNames`
 * are attributes that belong to one paragraph alone.
 */
export function pastedLines(
  text: string,
  $at: ResolvedPos,
  { schema, selection, storedMarks }: EditorState,
  ownNames: readonly string[] = [],
): Slice {
  const { paragraph } = schema.nodes
  const marks = ($at.pos === selection.from && storedMarks) || $at.marks()
  const looks = Object.entries($at.parent.type === paragraph ? $at.parent.attrs : {})
  const attrs = Object.fromEntries(looks.filter(([name]) => !ownNames.includes(name)))
  const lines = text
    .split(/\r\n?|\n/)
    .map(line => paragraph.create(attrs, line ? schema.text(line, marks) : null))
  const isItem = /^(list|task)Item$/.test($at.node(-1)?.type.name) && $at.index(-1) === 0
  if (!isItem || lines.length < 2) return new Slice(Fragment.from(lines), 1, 1)
  const items = lines.map(line => $at.node(-1).type.create(null, line))
  return new Slice(Fragment.from($at.node(-2).copy(Fragment.from(items))), 3, 3)
}
