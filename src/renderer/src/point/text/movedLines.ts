// Lines that are deleted, cut and pasted. The framework would leave an empty item above the points of one that went, and set
// others under one that came.
import { Extension, commands as frameworkCommands } from '@tiptap/core'
import { Fragment, type Node as PmNode, type ResolvedPos, type Schema, type Slice } from '@tiptap/pm/model'
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { RichText } from '../model'
import { type Line, linesIn, putLines, textblocksOf } from './lines'

const lineAt = (doc: PmNode, $place: ResolvedPos) => textblocksOf(doc).indexOf($place.before())

const isEmpty = ({ node }: Line) => !node.content?.length

function setCaret(tr: Transaction, line: number, letters: number): void {
  tr.setSelection(TextSelection.create(tr.doc, textblocksOf(tr.doc)[line] + 1 + letters))
}

const joined = (line: Line, start: PmNode, end: PmNode): Line => ({
  ...line,
  node: { ...line.node, content: start.content.append(end.content).toJSON() ?? [] },
})

/** Of its first letters; null where they have that of the box. */
const sizeIn = ({ node }: Line): string | null =>
  node.content?.[0]?.marks?.find(({ type }) => type === 'textStyle')?.attrs?.fontSize ?? null

function resized(line: PmNode, was: string | null, is: string | null): PmNode {
  if (was === is) return line
  const { textStyle } = line.type.schema.marks
  const nodes = line.children.map(node => {
    const style = node.marks.find(({ type }) => type === textStyle)?.attrs
    if ((style?.fontSize ?? null) !== was) return node
    const next = textStyle.create({ ...style, fontSize: is })
    const isPlain = Object.values(next.attrs).every(value => value === null)
    return node.mark(isPlain ? textStyle.removeFromSet(node.marks) : next.addToSet(node.marks))
  })
  return line.copy(Fragment.fromArray(nodes))
}

/** Letters that come into a line of another level have the size of those there. */
const fitted = (letters: PmNode, from: Line, there: Line): PmNode =>
  from.lists.length === there.lists.length || isEmpty(there)
    ? letters
    : resized(letters, sizeIn(from), sizeIn(there))

/**
 * Lines that are selected with their ends go, and the next one stays as it is. Of others, the first takes what is left of the last.
 * False for a selection inside one line.
 */
export function deleteLines(tr: Transaction): boolean {
  const { $from, $to } = tr.selection
  if (!(tr.selection instanceof TextSelection) || $from.sameParent($to)) return false
  const lines = linesIn(tr.doc.toJSON())
  const [first, last] = [$from, $to].map($end => lineAt(tr.doc, $end))
  const isWhole = !$from.parentOffset && !$to.parentOffset
  const [start, end] = [$from.parent.cut(0, $from.parentOffset), $to.parent.cut($to.parentOffset)]
  const rest = fitted(end, lines[last], lines[first])
  const left = isWhole ? lines[last] : joined(lines[first], start, rest)
  putLines(tr, lines, [...lines.slice(0, first), left, ...lines.slice(last + 1)])
  setCaret(tr, first, $from.parentOffset)
  if (isEmpty(left)) tr.setStoredMarks($from.parent.firstChild?.marks ?? null)
  tr.setMeta('preventClearDocument', true) // an emptied list stays one
  return true
}

/** Delete behind the last letter of a line. False for any other caret. */
export function joinBelow(tr: Transaction): boolean {
  const { $head, empty } = tr.selection
  const next = textblocksOf(tr.doc).find(pos => pos > $head.pos)
  if (!empty || $head.parentOffset < $head.parent.content.size || next === undefined) return false
  return deleteLines(tr.setSelection(TextSelection.create(tr.doc, $head.pos, next + 1)))
}

/** The line there, else the nearest one with words on that level. */
function likeAt(lines: readonly Line[], place: number, level: number): Line | undefined {
  const alike = lines
    .map((line, i) => ({ line, away: Math.abs(i - place) }))
    .filter(({ line }) => line.lists.length === level)
    .sort((a, b) => a.away - b.away)
  return (alike.find(({ line }) => !isEmpty(line)) ?? alike[0])?.line
}

/**
 * As they stand at that place. Where none of them is a point, all become such as the line there. Points of another program have the
 * bullets and the size of their level here; `isOwn` are those of a slide, which say themselves what they look like.
 */
function among(
  schema: Schema,
  lines: readonly Line[],
  place: number,
  copied: readonly Line[],
  isOwn: boolean,
): Line[] {
  const there = lines[place]
  const isPlain = !copied.some(({ lists }) => lists.length)
  return copied.map(({ node, lists: own, goesOn }) => {
    const kept = own.map((list, i) => (there.lists[i]?.type === list.type ? there.lists[i] : list))
    const lists = isPlain ? there.lists : kept
    const like = isPlain || !isOwn ? likeAt(lines, place, lists.length) : undefined
    if (!lists.length || !like) return { node, lists, goesOn }
    const { bullet, room } = like.node.attrs ?? {}
    const words = resized(schema.nodeFromJSON(node), null, sizeIn(like)).toJSON()
    return { node: { ...words, attrs: { ...node.attrs, bullet, room } }, lists, goesOn: goesOn && !isPlain }
  })
}

/** Several lines: each keeps its level, and they go above the one before whose words the caret stands. False for a part of one, which goes into the line with the caret. */
export function pasteLines(tr: Transaction, { content }: Slice, isOwn: boolean): boolean {
  const copied = linesIn({ type: 'doc', content: content.toJSON() ?? [] } as RichText)
  if (copied.length < 2 || !(tr.selection instanceof TextSelection)) return false
  if (!deleteLines(tr)) tr.deleteSelection()
  const { $head } = tr.selection
  const lines = linesIn(tr.doc.toJSON())
  const line = lineAt(tr.doc, $head)
  const there = lines[line]
  const { schema } = tr.doc.type
  const [start, end] = [$head.parent.cut(0, $head.parentOffset), $head.parent.cut($head.parentOffset)]
  const pasted = among(schema, lines, line, copied, isOwn)
  const wordsOf = (line: Line) => fitted(schema.nodeFromJSON(line.node), line, there)
  if (start.content.size) pasted[0] = joined(there, start, wordsOf(pasted[0]))
  const last = pasted.pop()!
  const [isRest, isAbove] = [end.content.size > 0, !start.content.size]
  if (!isEmpty(last) && (isAbove || !isRest)) pasted.push(last)
  if (isRest) pasted.push(isAbove ? there : joined(there, wordsOf(last), end))
  putLines(tr, lines, [...lines.slice(0, line), ...pasted, ...lines.slice(line + 1)])
  const caret = line + pasted.length - 1
  const { content: words } = tr.doc.nodeAt(textblocksOf(tr.doc)[caret])!
  setCaret(tr, caret, words.size - end.content.size)
  return true
}

/** Every line that is copied on a slide names its bullet, if only as none. */
const isSlideText = (html: string) => /\sdata-bullet=/.test(html)

const onPage = (tr: Transaction, event: string) => tr.scrollIntoView().setMeta('uiEvent', event)

/** The framework cuts without asking its command. */
function cut(view: EditorView, event: ClipboardEvent): boolean {
  const { state } = view
  const { tr } = state
  const data = event.clipboardData
  if (!data || !deleteLines(tr)) return false
  const { dom, text } = view.serializeForClipboard(state.selection.content())
  event.preventDefault()
  data.clearData()
  data.setData('text/html', dom.innerHTML)
  data.setData('text/plain', text)
  view.dispatch(onPage(tr, 'cut'))
  return true
}

export const MovedLines = Extension.create({
  name: 'movedLines',
  addCommands: () => ({
    deleteSelection: () => props =>
      (!!props.dispatch && deleteLines(props.tr)) || frameworkCommands.deleteSelection()(props),
  }),
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: { cut },
        handlePaste(view, { clipboardData }, slice) {
          const { tr } = view.state
          const isDone = pasteLines(tr, slice, isSlideText(clipboardData?.getData('text/html') ?? ''))
          if (isDone) view.dispatch(onPage(tr, 'paste').setMeta('paste', true))
          return isDone
        },
      },
    }),
  ],
})
