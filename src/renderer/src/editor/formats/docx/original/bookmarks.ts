// Bookmarks that were set here in a received file: each encloses what the references to it show.
import { attribute, textIn, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { allNamed } from '../read/elements'
import { isHiddenMark, leadingMarks, titleStart } from '../write/references'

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
