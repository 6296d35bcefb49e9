// What letters of either side have of their own where the styles of a Word file set both apart.
import type { Editor } from '@tiptap/core'
import type { Mark } from '@tiptap/pm/model'
import type { Side } from '../schema/sides'
import { lookOf } from './fileLooks'
import type { LineKind } from './model/fileLooks'

export function sideOf(text: string): Side | null {
  const [letter] = /[\p{Script=Arabic}\p{Script=Latin}]/u.exec(text) ?? []
  return letter ? (/\p{Script=Arabic}/u.test(letter) ? 'rtl' : 'ltr') : null
}

/** The same marks where nothing is to change. */
export function marksFor(
  editor: Editor,
  kind: LineKind,
  marks: readonly Mark[],
  side: Side | null,
): readonly Mark[] {
  const { others } = lookOf(editor, kind)
  if (!others || !side) return marks
  const { textStyle } = editor.schema.marks
  const style = marks.find(({ type }) => type === textStyle)
  const { fontFamily = null, fontSize = null } = style?.attrs ?? {}
  const look = { fontFamily: others.fontFamily ?? null, fontSize: others.fontSize ?? null }
  const isOther = side === others.side
  const isLike = fontFamily === look.fontFamily && fontSize === look.fontSize
  if (isOther ? fontFamily || fontSize : !isLike) return marks
  const attrs = { ...style?.attrs, ...(isOther ? look : { fontFamily: null, fontSize: null }) }
  const rest = style ? style.removeFromSet(marks) : marks
  return Object.values(attrs).some(Boolean) ? textStyle.create(attrs).addToSet(rest) : rest
}
