// The ground of pasted words, which they lose where they come into another paragraph or cell.
import { Extension } from '@tiptap/core'
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type Selection, TextSelection } from '@tiptap/pm/state'
import { sendAlong } from '../input/alongClipboard'
import { lightness, MIDDLE } from './values'

const isDark = ({ attrs }: PmNode) => !!attrs.shading && lightness(attrs.shading) < MIDDLE

/** That of a paragraph or a cell. */
const groundOf = ({ attrs }: PmNode): string | null => attrs.shading || attrs.backgroundColor

/** Whether the innermost ground around a place is a dark one. */
function isOnDark($at: ResolvedPos, depth = $at.depth): boolean {
  const ground = groundOf($at.node(depth))
  return ground ? lightness(ground) < MIDDLE : depth > 0 && isOnDark($at, depth - 1)
}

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

/** Paragraphs and cells with a ground of their own keep it. */
function inOwnColors(node: PmNode): PmNode {
  if (node.isText) return inOwnColor(node)
  return groundOf(node) ? node : node.copy(Fragment.fromArray(node.children.map(inOwnColors)))
}

/** The clipboard's content for a place. Words that were copied within a dark cell left it behind, and their light colour with it. */
function withoutLeftCell(json: string, $at: ResolvedPos): string {
  if (!json.includes('"isFromDarkCell":')) return json
  const { isFromDarkCell, ...slice } = JSON.parse(json)
  if (!isFromDarkCell || isOnDark($at)) return json
  const { content } = Slice.fromJSON($at.doc.type.schema, slice)
  return JSON.stringify({ ...slice, content: content.content.map(inOwnColors) })
}

export const LeftCells = Extension.create({
  name: 'leftCells',
  priority: 90, // after the references, which travel with the content too
  onBeforeCreate() {
    const { editor } = this
    sendAlong(editor, {
      fields: (_slice, { selection }) => {
        const { $from, to } = selection
        const isFromDarkCell = selection instanceof TextSelection && isOnDark($from, $from.sharedDepth(to))
        return isFromDarkCell ? { isFromDarkCell } : null
      },
      adapt: json => ({ json: withoutLeftCell(json, editor.state.selection.$from) }),
    })
  },
})
