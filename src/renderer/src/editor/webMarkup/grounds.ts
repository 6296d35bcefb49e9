// The ground of a pasted paragraph, which its words lose where they come into another one.
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import type { Selection } from '@tiptap/pm/state'
import { lightness, MIDDLE } from './values'

const isDark = ({ attrs }: PmNode) => !!attrs.shading && lightness(attrs.shading) < MIDDLE

function inOwnColor(text: PmNode): PmNode {
  const style = text.marks.find(({ type }) => type.name === 'textStyle')
  const color = style?.attrs.color
  if (!color || !(lightness(color) > MIDDLE) || text.marks.some(({ type }) => type.name === 'highlight'))
    return text
  const rest = { ...style.attrs, color: null }
  const isBare = Object.values(rest).every(value => value === null)
  const marks = style.removeFromSet(text.marks)
  return text.mark(isBare ? marks : style.type.create(rest).addToSet(marks))
}

/** Light words of a dark paragraph that join a line have the colour of the text there; alone they keep their ground. */
export function withoutLostGround(slice: Slice, { $from, $to }: Selection): Slice {
  const { content, openStart, openEnd } = slice
  if (!openStart || !$from.parent.isTextblock || isDark($from.parent)) return slice
  const isAlone = $from.parentOffset === 0 && $to.parentOffset === $to.parent.content.size
  if (isAlone && openStart === 1 && content.firstChild && isDark(content.firstChild))
    return new Slice(content, 0, openEnd)
  return new Slice(joined(content, openStart), openStart, openEnd)
}

function joined(content: Fragment, depth: number): Fragment {
  const first = content.firstChild
  if (!first || !depth) return content
  if (!first.isTextblock) return content.replaceChild(0, first.copy(joined(first.content, depth - 1)))
  return isDark(first)
    ? content.replaceChild(0, first.copy(Fragment.fromArray(first.children.map(inOwnColor))))
    : content
}
