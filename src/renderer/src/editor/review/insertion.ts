// Putting new content beside text that an edit deleted but that still stands.
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { isDeleted } from '../schema'

export type Range = [from: number, to: number]

/** Content that an edit puts in anew, by sorting or moving it: text that was deleted before does not come back. */
export function withoutDeleted(slice: Slice): Slice {
  let found = false
  const clean = (content: Fragment): Fragment =>
    Fragment.fromArray(
      content.content.flatMap(node => {
        if (node.isInline && isDeleted(node)) found = true
        return node.isInline ? (isDeleted(node) ? [] : [node]) : [node.copy(clean(node.content))]
      }),
    )
  const content = clean(slice.content)
  return found ? new Slice(content, slice.openStart, slice.openEnd) : slice
}

/**
 * A slice whose ends are open to different depths joins two lists, cells or boxes. While both still stand, only the
 * lines in it have a place.
 */
function linesOf({ content, openStart, openEnd }: Slice): Slice {
  const lines: PmNode[] = []
  let startOpen = 0
  let endOpen = 0
  const collect = (fragment: Fragment, start: number, end: number) => {
    fragment.forEach((node, _offset, index) => {
      const atStart = index === 0 ? start : 0
      const atEnd = index === fragment.childCount - 1 ? end : 0
      const isWhole = atStart <= 0 && atEnd <= 0 && node.type.isInGroup('block')
      if (!node.isTextblock && !node.isLeaf && !isWhole) {
        collect(node.content, atStart - 1, atEnd - 1)
        return
      }
      lines.push(node)
      if (atStart > 0) startOpen = 1
      if (atEnd > 0) endOpen = 1
    })
  }
  collect(content, openStart, openEnd)
  return new Slice(Fragment.fromArray(lines), startOpen, endOpen)
}

/** Without the last line, which is `open` blocks deep: the other points of a list stay ones. */
function aboveLastLine(content: Fragment, open: number): Fragment {
  const { lastChild, childCount, size } = content
  const rest = open > 1 ? aboveLastLine(lastChild!.content, open - 1) : Fragment.empty
  if (!rest.size) return content.cut(0, size - lastChild!.nodeSize)
  return content.replaceChild(childCount - 1, lastChild!.copy(rest))
}

/**
 * Puts a slice in and gives the stretches that are new. They may lie apart: what is added to the end of a line and the
 * lines after it have that line's own paragraph mark between them.
 */
export function insertSlice(tr: Transaction, pos: number, slice: Slice): Range[] {
  const $pos = tr.doc.resolve(pos)
  const { parent } = $pos
  const splitsCode = parent.type.spec.code && slice.openStart > 0
  if (!splitsCode && !tr.maybeStep(new ReplaceStep(pos, pos, slice)).failed) {
    const end = pos + slice.size
    const rest = tr.doc.resolve(end)
    // The rest of a split paragraph keeps its look and its mark; an empty new line only takes over the mark.
    if (parent.isTextblock && rest.parent.isTextblock && rest.start() !== $pos.start()) {
      const { trackBlock } = parent.attrs
      if (rest.pos < rest.end()) {
        if (!rest.parent.sameMarkup(parent)) tr.setNodeMarkup(rest.before(), parent.type, parent.attrs)
      } else if (rest.parent.attrs.trackBlock !== trackBlock) {
        tr.setNodeAttribute(rest.before(), 'trackBlock', trackBlock)
      }
    }
    return [[pos, end]]
  }
  const lines = linesOf(slice)
  if (!parent.isTextblock) return insertBlocks(tr, pos, lines.content)
  const isAtStart = !$pos.parentOffset && !parent.type.spec.code
  const above = isAtStart && slice.openEnd > 1 ? aboveLastLine(slice.content, slice.openEnd) : null
  const index = $pos.index(-1)
  const fits = above?.firstChild ? $pos.node(-1).canReplaceWith(index, index, above.firstChild.type) : !!above
  if (!above || !fits) return insertLines(tr, pos, lines)
  const last = lines.content.lastChild!.content
  tr.insert(pos, last)
  const blocks = above.size ? insertBlocks(tr, pos - 1, above) : []
  const start = pos + blocks.reduce((sum, [from, to]) => sum + to - from, 0)
  return last.size ? [...blocks, [start, start + last.size]] : blocks
}

function insertBlocks(tr: Transaction, pos: number, blocks: Fragment): Range[] {
  const steps = tr.steps.length
  tr.replaceRange(pos, pos, new Slice(blocks, 0, 0))
  const ranges: Range[] = []
  for (const map of tr.mapping.maps.slice(steps)) {
    map.forEach((_from, _to, from, to) => {
      ranges.push([from, to])
    })
  }
  return ranges
}

/** A code block takes only characters. */
function insertIntoCode(tr: Transaction, pos: number, lines: Fragment): Range[] {
  const isText = lines.content.every(line =>
    line.children.every(child => child.isText || child.type.name === 'hardBreak'),
  )
  if (!isText) {
    const blocks = lines.content.filter(line => !line.type.spec.code || line.childCount)
    return insertBlocks(tr, tr.doc.resolve(pos).after(), Fragment.fromArray(blocks))
  }
  const text = lines.content.map(line => line.textBetween(0, line.content.size, '\n', '\n')).join('\n')
  tr.insertText(text, pos)
  return [[pos, pos + text.length]]
}

function insertLines(tr: Transaction, pos: number, { content, openStart, openEnd }: Slice): Range[] {
  const $pos = tr.doc.resolve(pos)
  const line = $pos.parent
  if (line.type.spec.code) return insertIntoCode(tr, pos, content)
  const lines = [...content.content]
  const before = openStart ? lines.shift()!.content : Fragment.empty
  const after = openEnd && lines.length ? lines.pop()!.content : Fragment.empty
  if (!lines.length && !after.size) {
    tr.insert(pos, before)
    return [[pos, pos + before.size]]
  }
  const index = $pos.index(-1)
  if ($pos.parentOffset === line.content.size && !after.size) {
    const place = pos + 1
    const blocks = insertBlocks(tr, place, Fragment.fromArray(lines))
    tr.insert(pos, before)
    const shifted = blocks.map(([from, to]): Range => [from + before.size, to + before.size])
    return before.size ? [[pos, pos + before.size], ...shifted] : shifted
  }
  const fitsAbove = lines.length > 0 && $pos.node(-1).canReplaceWith(index, index, lines[0].type)
  if ($pos.parentOffset === 0 && !before.size && fitsAbove) {
    tr.insert(pos, after)
    const blocks = insertBlocks(tr, pos - 1, Fragment.fromArray(lines))
    const size = blocks.reduce((sum, [from, to]) => sum + to - from, 0)
    return after.size ? [...blocks, [pos + size, pos + size + after.size]] : blocks
  }
  const whole = Fragment.fromArray([line.copy(before), ...lines, line.copy(after)])
  return insertSlice(tr, pos, new Slice(whole, 1, 1))
}
