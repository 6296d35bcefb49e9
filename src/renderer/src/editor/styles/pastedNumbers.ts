// Lines pasted among numbered ones are numbered with these, whichever way their numbers are kept: what comes into a list is an item,
// and items that come among clauses are clauses.
import { type Editor, Extension } from '@tiptap/core'
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { isItem } from '../../lib/listItems'
import { numberParts } from '../schema/lineNumbers'
import { clauseOnLevel, isClause } from './numberLevels'
import { withoutNumber } from './numbers'

const isText = ({ type }: PmNode) => type.name === 'paragraph'
const isNumbered = ({ type }: PmNode) => type.name === 'orderedList'

/** Several lines as items beside that of the caret, with clauses of deeper levels in lists below the others. */
function asItems({ content, openStart, openEnd }: Slice, $at: ResolvedPos): Slice {
  const [around, item] = [$at.node(-2), $at.node(-1)]
  const levelOf = (line: PmNode) => (isClause(line) ? numberParts(line.attrs.numbered).level : 0)
  const itemsOf = (lines: readonly PmNode[]): PmNode[] => {
    const items: PmNode[] = []
    for (let i = 0; i < lines.length; ) {
      const line = lines[i]
      const start = ++i
      while (i < lines.length && levelOf(lines[i]) > levelOf(line)) i++
      const below = lines.slice(start, i)
      const attrs = { ...line.attrs, ...withoutNumber(line.attrs), indent: null }
      const words = line.type.create(attrs, line.content)
      const lists = below.length ? [around.type.create(null, itemsOf(below))] : []
      items.push(item.type.create(null, [words, ...lists]))
    }
    return items
  }
  const items = itemsOf(content.content)
  let depth = 2
  for (let last = items.at(-1)!; last.childCount > 1; last = last.lastChild!.lastChild!) depth += 2
  const list = around.copy(Fragment.from(items))
  return new Slice(Fragment.from(list), openStart && openStart + 2, openEnd && openEnd + depth)
}

/**
 * Items as clauses like the one of the caret, and those under others on the levels below it. Further lines of an item stand under its
 * words, without a number.
 */
function asClauses(editor: Editor, { content, openStart, openEnd }: Slice, $at: ResolvedPos): Slice {
  const lines: PmNode[] = []
  const add = (nodes: readonly PmNode[], level: number) => {
    nodes.forEach((node, i) => {
      if (isNumbered(node)) for (const { children } of node.children) add(children, level + 1)
      else lines.push(level < 0 ? node : inItem(node, level, i > 0))
    })
  }
  const inItem = (line: PmNode, level: number, isFurther: boolean) => {
    const number = clauseOnLevel(editor, $at.before(), level)
    const attrs = isFurther ? { indent: number.indent } : number
    return line.type.create({ ...line.attrs, ...attrs }, line.content, line.marks)
  }
  add(content.content, -1)
  return new Slice(Fragment.from(lines), openStart && 1, openEnd && 1)
}

/** Lists of texts alone, with others in them or beside them. */
const areNumbered = (nodes: readonly PmNode[]): boolean =>
  nodes.every(
    node =>
      isText(node) || (isNumbered(node) && node.children.every(({ children }) => areNumbered(children))),
  )

const isInItem = ($at: ResolvedPos) => $at.depth > 2 && isItem($at.node(-1)) && !$at.index(-1)

/** Lines as they are to come to a place in the text. */
function numberedAt(editor: Editor, slice: Slice, $at: ResolvedPos): Slice {
  const lines = slice.content.content
  if (isInItem($at) && lines.length > 1 && lines.every(isText)) return asItems(slice, $at)
  const areItems = lines.some(isNumbered) && areNumbered(lines)
  return areItems && isClause($at.parent) ? asClauses(editor, slice, $at) : slice
}

/** A page that the empty line begins still begins there. */
const inPlaceOf = ({ attrs }: PmNode, line: PmNode) =>
  attrs.pageBreakBefore
    ? line.type.create({ ...line.attrs, pageBreakBefore: true }, line.content, line.marks)
    : line

export const PastedNumbers = Extension.create({
  name: 'pastedNumbers',
  onBeforeCreate() {
    const { editor } = this
    // Dragged lines come without a selection that tells where to.
    Object.assign(editor.storage.documentClipboard ?? {}, {
      numberedAt: (slice: Slice, $at: ResolvedPos) => numberedAt(editor, slice, $at),
    })
  },
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        props: {
          transformPasted(slice, view) {
            const { $from, $to } = view.state.selection
            const { parent } = $from
            if (view.dragging || !parent.isTextblock || !$from.sameParent($to)) return slice
            const isEmpty =
              parent.type.name === 'paragraph' &&
              !parent.content.size &&
              !isInItem($from) &&
              !isClause(parent)
            // With changes tracked, the empty line would stay as a deleted one.
            const isTracked = editor.storage.trackChanges?.enabled
            const { firstChild, childCount } = slice.content
            return isEmpty && !isTracked && slice.openStart === 1 && childCount > 1 && isText(firstChild!)
              ? new Slice(slice.content.replaceChild(0, inPlaceOf(parent, firstChild!)), 0, slice.openEnd)
              : numberedAt(editor, slice, $from)
          },
        },
      }),
    ]
  },
})
