// Latin and Arabic letters have fonts and sizes of their own in the styles of a Word file. Here text has one look: what is
// typed or pasted in the other letters gets theirs, and what follows in those of most text does without it.
import { type Editor, Extension } from '@tiptap/core'
import { Fragment, type Mark, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { kindOf, lookOf } from './fileLooks'
import type { LineKind } from './model/fileLooks'

type Side = 'ltr' | 'rtl'

function sideOf(text: string): Side | null {
  const [letter] = /[\p{Script=Arabic}\p{Script=Latin}]/u.exec(text) ?? []
  return letter ? (/\p{Script=Arabic}/u.test(letter) ? 'rtl' : 'ltr') : null
}

/** The same marks where nothing is to change. */
function marksFor(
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

const OPENING: Record<string, string> = { ')': '(', ']': '[', '}': '{', '”': '“', '»': '«' }

/** A bracket closes in the look in which it was opened: that of the letters before it. */
function sideOfOpening({ parent, parentOffset }: ResolvedPos, text: string): Side | null {
  const opening = OPENING[text]
  const before = opening ? parent.textBetween(0, parentOffset, '', '\ufffc') : ''
  return sideOf([...before.slice(0, before.lastIndexOf(opening) + 1)].findLast(sideOf) ?? '')
}

/** Words of one side with what stands between them. */
const SAME_SIDE = {
  ltr: /\p{Script=Latin}(?:[^\p{Script=Arabic}]*\p{Script=Latin})?/gu,
  rtl: /\p{Script=Arabic}(?:[^\p{Script=Latin}]*\p{Script=Arabic})?/gu,
}

function dressed(editor: Editor, content: Fragment, kind: LineKind): Fragment {
  const { others } = lookOf(editor, kind)
  return Fragment.from(
    content.content.flatMap(node => {
      if (!node.isText)
        return [node.copy(dressed(editor, node.content, node.isTextblock ? kindOf(node) : kind))]
      const parts = []
      let end = 0
      for (const { 0: words, index } of others ? node.text!.matchAll(SAME_SIDE[others.side]) : []) {
        if (index > end) parts.push(node.cut(end, index))
        end = index + words.length
        parts.push(node.cut(index, end).mark(marksFor(editor, kind, node.marks, others!.side)))
      }
      return end < node.text!.length ? [...parts, node.cut(end)] : parts
    }),
  )
}

export const OtherLetters = Extension.create({
  name: 'otherLetters',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        props: {
          handleTextInput(view, from, to, text) {
            const { state } = view
            const [$from, $to] = [from, to].map(pos => state.doc.resolve(pos))
            if ($from.parent.type.spec.code) return false
            const marks = state.storedMarks ?? (from === to ? $from.marks() : $from.marksAcross($to)) ?? []
            const side = sideOf(text) ?? sideOfOpening($from, text)
            const own = marksFor(editor, kindOf($from.parent), marks, side)
            if (own !== marks) view.dispatch(state.tr.setStoredMarks(own))
            return false
          },
          transformPasted: (slice, { state }) => {
            if (!lookOf(editor, 'text').others) return slice
            const content = dressed(editor, slice.content, kindOf(state.selection.$from.parent))
            return new Slice(content, slice.openStart, slice.openEnd)
          },
        },
      }),
    ]
  },
})
