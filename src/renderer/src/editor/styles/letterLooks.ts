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
  // Titles and cells have sizes of their own, which letters of both sides share. Their font is still that of their side.
  if (fontFamily !== (isOther ? null : look.fontFamily)) return marks
  const own = isOther
    ? { fontFamily: look.fontFamily, fontSize: fontSize ?? look.fontSize }
    : { fontFamily: null, fontSize: fontSize === look.fontSize ? null : fontSize }
  if (own.fontFamily === fontFamily && own.fontSize === fontSize) return marks
  const attrs = { ...style?.attrs, ...own }
  const rest = style ? style.removeFromSet(marks) : marks
  return Object.values(attrs).some(Boolean) ? textStyle.create(attrs).addToSet(rest) : rest
}
