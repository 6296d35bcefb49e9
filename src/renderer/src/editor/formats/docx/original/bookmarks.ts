// Bookmarks in a received file: each encloses what the references to it show.
import { attribute, textIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { allNamed } from '../read/elements'
import { isHiddenMark, leadingMarks, titleStart } from '../write/references'
import { withoutThose, withReplaced } from './replacedElements'

const below = (one: XmlElement, ...names: string[]) => allNamed({ ...one, children: [one] }, ...names)

const isNote = (one: XmlElement) => below(one, 'footnoteReference', 'endnoteReference').length > 0

/** How many elements there are up to the end of a caption's number; 0 without one. */
function numberEnd(elements: readonly XmlElement[]): number {
  const isNumber = (code: string) => /^\s*SEQ\b/i.test(code)
  const start = elements.findIndex(
    one =>
      below(one, 'instrText').map(textIn).some(isNumber) ||
      below(one, 'fldSimple').some(field => isNumber(attribute(field, 'instr'))),
  )
  const isEnd = (one: XmlElement) =>
    below(one, 'fldSimple').length > 0 ||
    below(one, 'fldChar').some(mark => attribute(mark, 'fldCharType') === 'end')
  return start < 0 ? 0 : 1 + elements.findIndex((one, i) => i >= start && isEnd(one))
}

/** The content of a paragraph, which was written with these bookmarks in front of their words. */
export function withWordsInBookmarks(elements: readonly XmlElement[], line?: NodeJson): XmlElement[] {
  const now = [...elements]
  const { content = [] } = line ?? {}
  const ofNumber = line && titleStart(line) ? leadingMarks(content).at(-1) : undefined
  content.forEach((node, i) => {
    if (!isHiddenMark(node)) return
    const { name } = node.attrs!
    const at = 1 + now.findIndex(one => one.local === 'bookmarkStart' && attribute(one, 'name') === name)
    const end = now[at]
    if (!at || end?.local !== 'bookmarkEnd' || attribute(end, 'id') !== attribute(now[at - 1], 'id')) return
    now.splice(at, 1)
    const rest = now.slice(at)
    const length =
      content[i + 1]?.type === 'noteRef'
        ? 1 + rest.findIndex(isNote)
        : name === ofNumber
          ? numberEnd(rest)
          : rest.length
    now.splice(at + length, 0, end)
  })
  return now
}

const nameOf = (start: XmlElement) => attribute(start, 'name')

/** The bookmarks of a paragraph, and how many pieces of text stand before their ends. */
function bookmarksIn(paragraph: XmlElement) {
  const marks: { start: XmlElement; end?: XmlElement; from: number; to: number }[] = []
  let length = 0
  for (const one of allNamed(paragraph, 'bookmarkStart', 'bookmarkEnd', 't', 'delText')) {
    if (one.local === 'bookmarkStart') marks.push({ start: one, from: length, to: -1 })
    else if (one.local !== 'bookmarkEnd') length++
    else {
      const own = marks.find(({ start }) => attribute(start, 'id') === attribute(one, 'id'))
      if (own) Object.assign(own, { end: one, to: length })
    }
  }
  return { marks, length }
}

/** A paragraph that is written anew, as a moved one is, stays in the bookmarks that enclosed all of it in the file. */
export function withLinesInBookmarks(before: XmlElement, document: XmlElement): XmlElement {
  const whole = new Set<string>()
  for (const paragraph of before === document ? [] : allNamed(before, 'p')) {
    const { marks, length } = bookmarksIn(paragraph)
    for (const { start, from, to } of marks) if (!from && to === length && length) whole.add(nameOf(start))
  }
  if (!whole.size) return document
  const changed = new Map<XmlElement, XmlElement>()
  for (const paragraph of allNamed(document, 'p')) {
    const { marks, length } = bookmarksIn(paragraph)
    const ends = marks.flatMap(({ start, end, from, to }) =>
      end && from === to && from < length && whole.has(nameOf(start)) ? [end] : [],
    )
    if (!ends.length) continue
    const { children, ...rest } = withoutThose(paragraph, new Set(ends))
    changed.set(paragraph, { ...rest, children: [...children, ...ends] })
  }
  return withReplaced(document, changed)
}
