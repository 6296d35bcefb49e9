// Plain text that is pasted, in texts and on slides.
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'

// Telephones and other programs also end lines within a message or a paragraph with signs of their own.
const LINE_END = /\r\n?|[\n\v\f\x85\u2028\u2029]/

/** Every line is a paragraph that looks like the one with the caret, the empty ones too. `ownNames` are attributes that belong to one paragraph alone. */
export function plainLines(
  text: string,
  $at: ResolvedPos,
  { schema, selection, storedMarks }: EditorState,
  ownNames: readonly string[] = [],
): PmNode[] {
  const { paragraph } = schema.nodes
  const marks = ($at.pos === selection.from && storedMarks) || $at.marks()
  const looks = Object.entries($at.parent.type === paragraph ? $at.parent.attrs : {})
  const attrs = Object.fromEntries(looks.filter(([name]) => !ownNames.includes(name)))
  return text.split(LINE_END).map(line => paragraph.create(attrs, line ? schema.text(line, marks) : null))
}

/** Among list items, every line is an item with a number like that of the caret's. */
export function pastedLines(...[text, $at, state, ownNames]: Parameters<typeof plainLines>): Slice {
  const lines = plainLines(text, $at, state, ownNames)
  const isItem = /^(list|task)Item$/.test($at.node(-1)?.type.name) && $at.index(-1) === 0
  if (!isItem || lines.length < 2) return new Slice(Fragment.from(lines), 1, 1)
  const { type, attrs } = $at.node(-1)
  const items = lines.map(line => type.create({ numberLook: attrs.numberLook }, line))
  return new Slice(Fragment.from($at.node(-2).copy(Fragment.from(items))), 3, 3)
}
