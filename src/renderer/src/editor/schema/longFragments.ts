// In a long list of blocks, the search for a position begins where the last one ended. The framework counts from the first
// block each time, and asks for thousands of positions where a table is marked or sorted.
import { Fragment } from '@tiptap/pm/model'

interface Found {
  index: number
  offset: number // of that child
}

interface Finding {
  content: Fragment['content']
  size: number
  findIndex: (pos: number) => Found
}

const LONG = 30 // children

const last = new WeakMap<object, Found>()

const finding = Fragment.prototype as unknown as Finding
const { findIndex } = finding

finding.findIndex = function (this: Finding, pos) {
  const { content, size } = this
  if (content.length < LONG || pos <= 0 || pos >= size) return findIndex.call(this, pos)
  let { index, offset } = last.get(this) ?? { index: 0, offset: 0 }
  while (offset > pos) offset -= content[--index].nodeSize
  for (let end = offset + content[index].nodeSize; end <= pos; end += content[index].nodeSize) {
    offset = end
    index++
  }
  const found = { index, offset }
  last.set(this, found)
  return found
}
