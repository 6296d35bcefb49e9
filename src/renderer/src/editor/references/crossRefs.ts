// Cross-references: what they show of the place they refer to, on screen and in saved copies.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { tr } from '../../i18n'
import { isItem } from '../../lib/listItems'
import { findBookmark, jumpToBookmark } from '../insert/bookmarks'
import { fieldText } from '../insert/docFields'
import { liveView } from '../insert/liveView'
import { type Place, placesOf } from '../positions/objectPositions'
import { CrossRef, type DocumentJson, isDeleted, isHiddenBookmark, liveText, type NodeJson } from '../schema'
import {
  isNumberShown,
  ListItem,
  REFERRED_NUMBERS,
  type ReferredNumber,
  ReferredNumbers,
} from '../schema/lineNumbers'
import { HOME_SIDE, isParagraph, ownSide, type Side, textOf } from '../schema/sides'
import { noteLabels, printedTextAt } from './context'
import { ownWord } from './model/ownWords'
import { seqNumber } from './model/sequences'

const MISSING = 'خطأ! المرجع غير موجود'

/** Between the words of the line in which the reference stands. */
const directionWord = (isAbove: boolean, side: Side | null) =>
  ownWord(isAbove ? 'أعلاه' : 'أدناه', side ?? HOME_SIDE)

const ANYWHERE = ['text', 'labelNumber', 'captionText', 'noteNumber', 'page', ...REFERRED_NUMBERS]

/** A line whose words were deleted keeps its bookmark for new ones. Until they come, nothing is left to refer to. */
function findTarget(doc: PmNode, name: string): ReturnType<typeof findBookmark> {
  const place = findBookmark(doc, name)
  return place?.parent.children.every(isHiddenBookmark) ? undefined : place
}

/** What a user has called a place without words, as a picture. Files have a hidden bookmark around that, too. */
const nameOf = ({ node, parent }: Place): string | undefined =>
  [node, ...parent.children].find(
    ({ type, attrs }) => type.name === 'bookmark' && !attrs.name.startsWith('_'),
  )?.attrs.name

const lineNumbers = new WeakMap<PmNode, ReadonlyMap<number, ReferredNumber>>()

/** Of clauses, numbered headings and items, by the places of their lines. A text has many references, and one walk for all of them. */
export function lineNumbersIn(doc: PmNode): ReadonlyMap<number, ReferredNumber> {
  const known = lineNumbers.get(doc)
  if (known) return known
  const found = new Map<number, ReferredNumber>()
  const numbers = new ReferredNumbers()
  const around: { item?: ListItem; end: number }[] = []
  doc.descendants((node, pos, parent, index) => {
    const { attrs, type, isTextblock } = node
    numbers.pass(attrs)
    while (around.length && around.at(-1)!.end <= pos) around.pop()
    const item = around.at(-1)?.item
    if (isTextblock) {
      const isFirst = !index && isItem(parent!)
      const number = attrs.numbered ? numbers.next(attrs) : isFirst ? item?.referred : undefined
      if (number) found.set(pos, number)
      return false
    }
    const end = pos + node.nodeSize
    if (isItem(node)) {
      const list = { type: parent!.type.name, attrs: parent!.attrs }
      around.push({ item: new ListItem(list, index, item), end })
    } else if (type.spec.isolating) around.push({ end })
    return true
  })
  lineNumbers.set(doc, found)
  return found
}

/** What a cross-reference that stands at `ownPos` shows now. */
export function referenceText(editor: Editor, target: string, show: string, ownPos: number): string {
  const { doc } = editor.state
  const place = findTarget(doc, target)
  if (!place) return tr(MISSING)
  const { pos, parent: block } = place
  if (isNumberShown(show)) return lineNumbersIn(doc).get(doc.resolve(pos).before())?.[show] || tr(MISSING)
  switch (show) {
    case 'noteNumber': {
      const note = doc.nodeAt(pos + 1)
      if (note?.type.name !== 'noteRef' || isDeleted(note)) return tr(MISSING)
      return noteLabels(editor).get(note.attrs.id) ?? ''
    }
    case 'labelNumber':
      return captionParts(doc, pos).head.trim() || tr(MISSING)
    case 'captionText':
      return captionParts(doc, pos)
        .tail.replace(/^\s*:\s*/, '')
        .trim()
    case 'text': {
      if (!block.attrs.caption)
        return liveText(block).trim() || block.textContent.trim() || nameOf(place) || tr(MISSING)
      const { head, tail } = captionParts(doc, pos)
      return (head + tail).trim() || tr(MISSING)
    }
    case 'page':
      return printedTextAt(editor, pos)
    default: {
      const { attrs, textContent } = doc.resolve(ownPos).parent
      return directionWord(ownPos > pos, ownSide(attrs.dir, textContent))
    }
  }
}

/** A caption's words up to its number, and those after it. */
function captionParts(doc: PmNode, pos: number): { head: string; tail: string } {
  const $pos = doc.resolve(pos)
  const parts = { head: '', tail: '' }
  let numbered = false
  $pos.parent.forEach((child, offset) => {
    if (isDeleted(child)) return
    const isNumber = child.type.name === 'seqField'
    const text = isNumber
      ? seqNumber(doc, $pos.start() + offset, child.attrs.label, child.attrs.format)
      : (child.text ?? '')
    parts[numbered ? 'tail' : 'head'] += text
    numbered ||= isNumber
  })
  return parts
}

/** A copy for saving, in which every field and cross-reference also holds what it shows now. */
export function withFieldValues(editor: Editor, doc: DocumentJson): DocumentJson {
  const met = new Set<string>()
  const fields = placesOf(editor.state.doc, 'docField').values()

  const crossRefText = ({ target, show }: Record<string, any>, side: Side | null): string => {
    if (!findTarget(editor.state.doc, target)) return tr(MISSING)
    if (ANYWHERE.includes(show)) return referenceText(editor, target, show, 0)
    return directionWord(met.has(target), side)
  }
  const copy = (node: NodeJson, around: Side | null = null): NodeJson => {
    const attrs = node.attrs ?? {}
    const side = isParagraph(node.type) ? ownSide(attrs.dir, textOf(node)) : around
    if (node.type === 'bookmark') met.add(attrs.name)
    if (node.type === 'docField') {
      const pos = fields.next().value?.pos ?? 0
      return { ...node, attrs: { ...attrs, cached: fieldText(editor, attrs.kind, attrs.format, () => pos) } }
    }
    if (node.type === 'crossRef') return { ...node, attrs: { ...attrs, cached: crossRefText(attrs, side) } }
    return node.content ? { ...node, content: node.content.map(child => copy(child, side)) } : node
  }
  return { ...doc, content: doc.content.map(block => copy(block)) }
}

export const LiveCrossRef = CrossRef.extend({
  addNodeView:
    () =>
    ({ editor, node, getPos }) => {
      const { target, show } = node.attrs
      const view = liveView(
        editor,
        'cross-ref',
        // Finding its own place is slow in a long document, and only "above" and "below" depend on it.
        () => referenceText(editor, target, show, ANYWHERE.includes(show) ? 0 : (getPos() ?? 0)),
        () => jumpToBookmark(editor, target),
      )
      view.dom.dir = 'auto' // the line runs by its own letters
      return view
    },
})
