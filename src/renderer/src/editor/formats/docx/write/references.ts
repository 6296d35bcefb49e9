// Cross-references on their way into a Word file, where each shows what its bookmark encloses.

import { marksOf } from '../../../schema/inlineFormat'
import type { NodeJson } from '../../../schema/json'
import { HIDDEN_MARK } from '../names'

const LONGEST_NAME = 40

const markOf = ({ type, attrs }: NodeJson): string => (type === 'bookmark' ? String(attrs?.name ?? '') : '')
export const isHiddenMark = (node: NodeJson): boolean => markOf(node).startsWith(HIDDEN_MARK)

/** The hidden bookmarks that a paragraph begins with: the last of a caption encloses label and number, others all of it. */
export function leadingMarks(content: readonly NodeJson[]): string[] {
  const end = content.findIndex(node => !isHiddenMark(node))
  return content.slice(0, end < 0 ? content.length : end).map(markOf)
}

/** Where a caption's words behind its number begin; 0 in any other paragraph. */
export const titleStart = ({ attrs, content = [] }: NodeJson): number =>
  attrs?.caption ? content.findIndex(({ type }) => type === 'seqField') + 1 : 0

const ownName = (mark: string, ending: string) =>
  (mark.startsWith(HIDDEN_MARK) ? mark : HIDDEN_MARK + mark).slice(0, LONGEST_NAME - ending.length) + ending

const keyOf = (show: unknown, target: unknown) => `${show} ${target}`

/** What the references of a document show, and of which bookmarks. */
function shownIn(doc: NodeJson): Set<string> {
  const shown = new Set<string>()
  const gather = ({ type, attrs, content = [] }: NodeJson): void => {
    if (type === 'crossRef') shown.add(keyOf(attrs?.show, attrs?.target))
    content.forEach(gather)
  }
  gather(doc)
  return shown
}

/**
 * Whoever refers to the text of a paragraph, or to a caption's words alone, gets a bookmark of its own around them where
 * the one that it names encloses something else. So does whoever refers to a user's bookmark. References that were in the
 * file before have theirs.
 */
export function withOwnTargets<Node extends NodeJson>(doc: Node, before?: NodeJson): Node {
  const known = before ? shownIn(before) : new Set()
  const shown = new Set([...shownIn(doc)].filter(key => !known.has(key)))
  if (!shown.size) return doc

  const names = new Map<string, string>()
  const bookmarks = (
    marks: readonly string[],
    showsOf: (mark: string) => string[],
    ending: string,
  ): NodeJson[] =>
    marks.flatMap(mark => {
      const shows = showsOf(mark).filter(show => shown.has(keyOf(show, mark)))
      const name = ownName(mark, ending)
      for (const show of shows) names.set(keyOf(show, mark), name)
      return shows.length ? [{ type: 'bookmark', attrs: { name } }] : []
    })
  const place = <Some extends NodeJson>(node: Some): Some => {
    if (!node.content) return node
    const content = node.content.map(place)
    const marks = content.map(markOf).filter(Boolean)
    if (!marks.length) return { ...node, content }
    const title = titleStart(node)
    const enclosing = leadingMarks(content).slice(0, title ? -1 : undefined)
    const whole = bookmarks(
      marks.filter(mark => !enclosing.includes(mark)),
      // Of other hidden ones, as lines of contents have them, only references to the text are read back.
      mark =>
        mark.startsWith('_') && !mark.startsWith(HIDDEN_MARK) ? ['text', 'page', 'position'] : ['text'],
      'w',
    )
    if (!title) return { ...node, content: [...whole, ...content] }
    // The last one there encloses the number alone.
    if (whole.length && !isHiddenMark(content[0]))
      whole.push({ type: 'bookmark', attrs: { name: ownName(marks[0], 'n') } })
    const [head, tail] = [content.slice(0, title), content.slice(title)]
    const ofTitle = tail.find(isHiddenMark)
    const words = bookmarks(
      marks.filter(mark => !ofTitle || mark !== markOf(ofTitle)),
      () => ['captionText'],
      't',
    )
    return { ...node, content: [...whole, ...head, ...(words.length ? behindColon(tail, words) : tail)] }
  }
  const point = <Some extends NodeJson>(node: Some): Some => {
    const target = node.type === 'crossRef' && names.get(keyOf(node.attrs?.show, node.attrs?.target))
    if (target) return { ...node, attrs: { ...node.attrs, target } }
    return node.content ? { ...node, content: node.content.map(point) } : node
  }
  return point(place(doc))
}

function behindColon([first, ...rest]: readonly NodeJson[], words: readonly NodeJson[]): NodeJson[] {
  if (!first) return [...words]
  const [colon] = /^\s*:?\s*/.exec(first.text ?? '')!
  if (!colon) return [...words, first, ...rest]
  const text = first.text!.slice(colon.length)
  return [{ ...first, text: colon }, ...words, ...(text ? [{ ...first, text }] : []), ...rest]
}

/** A text that was moved while changes are tracked has its bookmarks twice. Other programs know the first of a name alone. */
export function withoutStruckTwins<Node extends NodeJson>(doc: Node): Node {
  const standing = new Set<string>()
  let hasStruck = false
  const isStruck = (node: NodeJson) => marksOf(node).some(({ type }) => type === 'deletion')
  const gather = (node: NodeJson): void => {
    const name = markOf(node)
    if (name && isStruck(node)) hasStruck = true
    else if (name) standing.add(name)
    node.content?.forEach(gather)
  }
  gather(doc)
  if (!hasStruck) return doc
  const isTwin = (node: NodeJson) => standing.has(markOf(node)) && isStruck(node)
  const single = <Some extends NodeJson>(node: Some): Some =>
    node.content ? { ...node, content: node.content.filter(child => !isTwin(child)).map(single) } : node
  return single(doc)
}

/** References whose bookmark is gone as their words: other programs print an error in their place. */
export function withoutLostTargets<Node extends NodeJson>(doc: Node, before?: NodeJson): Node {
  const marks = new Set<string>()
  const words = new Map<unknown, string>()
  const gather = (node: NodeJson, isBefore: boolean): void => {
    if (!isBefore) marks.add(markOf(node))
    else if (node.type === 'crossRef' && node.attrs?.cached)
      words.set(keyOf(node.attrs.show, node.attrs.target), node.attrs.cached)
    for (const child of node.content ?? []) gather(child, isBefore)
  }
  gather(doc, false)
  if (before) gather(before, true)
  const settled = <Some extends NodeJson>(node: Some): Some => {
    const { type, attrs, content } = node
    if (type !== 'crossRef') return content ? { ...node, content: content.map(settled) } : node
    if (marks.has(attrs?.target)) return node
    const text = words.get(keyOf(attrs?.show, attrs?.target)) ?? attrs?.cached
    return text ? ({ type: 'text', text, marks: marksOf(node) } as NodeJson as Some) : node
  }
  return settled(doc)
}
