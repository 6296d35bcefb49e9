// Captions: a numbered line beside a picture or table, and the labels that a user adds to the built-in ones.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import {
  type EditorState,
  NodeSelection,
  type Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { drawingOf } from '../../../drawing'
import { english } from '../../../i18n'
import { isItem } from '../../../lib/listItems'
import { readPreference, writePreference } from '../../../lib/preferences'
import type { DialogField } from '../../../ui'
import type { EditorContext } from '../../actions'
import { edit } from '../../actions/edit'
import { captionBox, centred, isPositioned, placeOfSpot, wrapOf } from '../../pageLayout'
import { placesOf } from '../../positions/objectPositions'
import { DEFAULT_LABELS, lineNumbersIn, NUMBER_FORMATS } from '../../references'
import { mainSide, sideAt } from '../../references/model/ownWords'
import { firstUnits } from '../../references/model/texts'
import { liveText } from '../../schema'
import { ownSide } from '../../schema/sides'
import { captionLook } from '../../styles'
import { yesNo } from './fields'

const LONGEST_LABEL = 40
const FORMATS = NUMBER_FORMATS.filter(({ id }) => id !== 'symbol').map(({ id, label }) => ({
  value: id,
  label,
}))
const POSITIONS = [
  { value: 'below', label: 'أسفل العنصر المحدد' },
  { value: 'above', label: 'أعلى العنصر المحدد' },
]

const ENGLISH_LABELS = ['Figure', 'Table', 'Equation']
const BUILT_IN = english ? ENGLISH_LABELS : DEFAULT_LABELS
/** Places among the built-in labels. */
export const FIGURE = 0
const TABLE = 1
const EQUATION = 2

const labelsKey = (userId: string) => `quorvel:caption-labels:${userId}`

function readLabels(userId: string): string[] {
  try {
    const labels = JSON.parse(readPreference(labelsKey(userId)) ?? '[]')
    return Array.isArray(labels) ? labels.map(String) : []
  } catch {
    return [] // damaged: the next new label replaces it
  }
}

const allLabels = (userId: string) => [...BUILT_IN, ...readLabels(userId)]

/** What may stand before the number of a caption, as in "Table 3" and, with that of its chapter, "Table 2.3". */
const CAPTION_WORD = /^\p{L}[\p{L}\p{M} ]*(?:\p{Nd}+[.–-])*$/u
const ofChapter = (word: string) => /\p{Nd}[.–-]$/u.test(word)
/** With the blank that most words have between them and the number. */
export const beforeNumber = (word: string): string => (ofChapter(word) ? word : `${word} `)
const withoutChapter = (word: string) => word.replace(/\s*(?:\p{Nd}+[.–-])+$/u, '')

/**
 * The labels that are counted, each with its word in the text: other programs may count "جدول 1" under "Table". Where it has the number
 * of a chapter, it is that of the last caption above.
 */
function usedLabels({ doc, selection }: EditorState): Map<string, string> {
  const words = new Map<string, string>()
  for (const { node, pos, parent } of placesOf(doc, 'seqField')) {
    const { label } = node.attrs
    const before = liveText(parent.cut(0, doc.resolve(pos).parentOffset)).trim()
    const isWord = parent.attrs.caption === label && CAPTION_WORD.test(before)
    const isNearer = pos < selection.from && ofChapter(before)
    if (isWord && (!words.has(label) || isNearer)) words.set(label, before)
  }
  for (const { node } of placesOf(doc, 'seqField'))
    if (!words.has(node.attrs.label)) words.set(node.attrs.label, node.attrs.label)
  return words
}

/** Without words such as "Chapter". */
const CHAPTER_NUMBER = /(?:\p{Nd}[\p{Nd}.–-]*|(?<!\p{L})[A-Z]+)$/u

/**
 * How the numbers of that label begin anew below headings, if they do, and its word with the number of the chapter there. Where they are
 * counted through, only a heading since the last caption begins another chapter.
 */
function inChapter({ doc, selection }: EditorState, label: string, word: string) {
  const alike = placesOf(doc, 'seqField').filter(({ node }) => node.attrs.label === label)
  const perHeading: number | null = alike.at(-1)?.node.attrs.perHeading ?? null
  if (!ofChapter(word)) return { word, perHeading }
  const level = perHeading ?? word.match(/\p{Nd}+/gu)!.length
  const last = perHeading ? undefined : alike.findLast(({ pos }) => pos < selection.from)
  const numbers = lineNumbersIn(doc)
  let chapter: string | undefined
  doc.forEach(({ type, attrs }, pos) => {
    if (pos > (last?.pos ?? -1) && pos < selection.from && type.name === 'heading' && attrs.level <= level)
      chapter = CHAPTER_NUMBER.exec(numbers.get(pos)?.number ?? '')?.[0] ?? chapter
  })
  return { word: chapter ? word.replace(/\p{Nd}[\p{Nd}.–-]*(?=[.–-]$)/u, chapter) : word, perHeading }
}

/** In the language of the text there. A document that has labels in the other goes on with these, and with their numbers. */
export function labelField({ editor, actions }: EditorContext, kind: number): DialogField {
  const { selection } = editor.state
  const used = usedLabels(editor.state)
  const words = [...used.values()].map(withoutChapter)
  const languages = [DEFAULT_LABELS, ENGLISH_LABELS]
  if (sideAt(selection.$from) === 'ltr') languages.reverse()
  const language =
    languages.find(labels => used.has(labels[kind])) ??
    languages.find(labels => labels.some(label => words.includes(label))) ??
    languages[0]
  const labels = [...new Set([...language, ...allLabels(actions.userId), ...used.keys()])]
  const options = labels
    .filter(label => used.has(label) || !words.includes(label))
    .map(label => {
      const word = used.get(label) ?? label
      return { value: label, label: word === label ? word : withoutChapter(word), own: true }
    })
  return { name: 'label', label: 'التسمية', value: language[kind], options }
}

const isPicture = (selection: Selection) =>
  selection instanceof NodeSelection && selection.node.type.name === 'image'

/** Where the table lies that the caret stands in, or on the empty line below: there it is after pasting one. */
function tableHere(selection: Selection): { from: number; to: number } | null {
  const { $from, empty } = selection
  if (isPicture(selection)) return null
  for (let depth = 1; depth <= $from.depth; depth++)
    if ($from.node(depth).type.name === 'table') return { from: $from.before(depth), to: $from.after(depth) }
  if (!empty || $from.depth !== 1 || $from.parent.content.size) return null
  const to = $from.before()
  const above = $from.doc.resolve(to).nodeBefore
  return above?.type.name === 'table' ? { from: to - above.nodeSize, to } : null
}

/**
 * Together with its caption, the selected picture leaves its paragraph, below which the caption would stand otherwise. Where text
 * runs around it, both go into a text box without lines; one above the lines gets lines of its own. Null for all else.
 */
function placedWith(editor: Editor, caption: PmNode, isAbove: boolean): Transaction | null {
  const { view, state } = editor
  const { selection, tr } = state
  if (!(selection instanceof NodeSelection) || selection.node.type.name !== 'image') return null
  const { node, $from, from, to } = selection
  const isBeside = ['square', 'tight', 'through'].includes(wrapOf(node.attrs)) || isPositioned(node.attrs)
  const isBetween =
    !isBeside && wrapOf(node.attrs) === 'topBottom' && !$from.parentOffset && $from.parent.childCount > 1
  const frame = view.nodeDOM(from)
  if (!(isBeside || isBetween) || $from.depth !== 1 || !(frame instanceof HTMLElement)) return null
  const [picture, page] = [frame, view.dom].map(element => element.getBoundingClientRect())
  const isLeft = picture.left + picture.right < page.left + page.right
  const float = isLeft ? 'left' : 'right'
  const box = captionBox({ line: [node], width: frame.offsetWidth, caption, isAbove, float })
  const wanted = (isPositioned(node.attrs) ? placeOfSpot(editor, from) : undefined) ?? $from.before()
  tr.delete(from, to)
  const place = tr.mapping.map(wanted)
  tr.insert(place, isBetween ? box.children.map(centred) : box)
  const start = isBetween ? place : place + 1
  const end = start + (isAbove ? caption.nodeSize : box.content.size)
  return tr.setSelection(TextSelection.create(tr.doc, end - 1))
}

/** Beside a line, in the item or cell that holds it. Above the first line of an item, which bears its number, the one before ends. */
function besideLine($line: ResolvedPos, isAbove: boolean): number {
  if (!isAbove) return $line.after()
  let { depth } = $line
  while (isItem($line.node(depth - 1)) && !$line.index(depth - 1)) {
    if ($line.index(depth - 2)) return $line.before(depth - 1) - 1
    depth -= 2
  }
  return $line.before(depth)
}

/** Of what is selected or, at the caret, of what stands alone in its line. */
function kindHere(selection: Selection): number {
  if (tableHere(selection)) return TABLE
  const { parent } = selection.$from
  const node =
    selection instanceof NodeSelection ? selection.node : parent.childCount === 1 && parent.firstChild
  return node && drawingOf(node.attrs)?.kind === 'equation' ? EQUATION : FIGURE
}

export async function insertCaption(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  const { dialogs, userId } = actions
  const kind = kindHere(editor.state.selection)
  const answer = await dialogs.form('تسمية توضيحية', [
    labelField(context, kind),
    { name: 'newLabel', label: 'أو تسمية جديدة' },
    { name: 'title', label: 'نص التسمية', focus: true },
    { name: 'format', label: 'الترقيم', options: FORMATS, value: 'decimal' },
    yesNo('exclude', 'إخفاء التسمية من النص', false),
    { name: 'position', label: 'الموضع', options: POSITIONS, value: kind === TABLE ? 'above' : 'below' },
  ])
  if (!answer) return
  const newLabel = firstUnits(answer.newLabel.trim(), LONGEST_LABEL)
  const label = newLabel || answer.label
  if (newLabel && !allLabels(userId).includes(newLabel))
    writePreference(labelsKey(userId), JSON.stringify([...readLabels(userId), newLabel]))
  const title = answer.title.trim()

  edit(editor, () => {
    const { schema, selection, tr } = editor.state
    const isAbove = answer.position === 'above'
    const { attrs, marks } = captionLook(editor)
    const { word, perHeading } = inChapter(editor.state, label, usedLabels(editor.state).get(label) ?? label)
    // It runs as its words do where the label has another language than the text there.
    const around = sideAt(selection.$from)
    const side =
      ownSide(null, word) === around ? around : (ownSide(null, title) ?? mainSide(editor.state.doc))
    const dir = attrs.dir ?? (answer.exclude !== 'yes' && ownSide(null, word) !== side ? side : 'auto')
    const look = { ...attrs, dir, caption: label, keepNext: isAbove || null }
    const caption = schema.nodes.paragraph.create(look, [
      ...(answer.exclude === 'yes' ? [] : [schema.text(beforeNumber(word), marks)]),
      schema.nodes.seqField.create({ label, format: answer.format, perHeading }, null, marks),
      ...(title ? [schema.text(`: ${title}`, marks)] : []),
    ])
    const placed = placedWith(editor, caption, isAbove)
    if (placed) {
      editor.view.dispatch(placed.scrollIntoView())
      editor.view.focus()
      return
    }
    const { $from } = selection
    const line = $from.parent.isTextblock
    const table = tableHere(selection)
    const block = table ?? (line ? null : selection)
    const place = block ? block[isAbove ? 'from' : 'to'] : besideLine($from, isAbove)
    // A line of pictures alone stays on the page of its caption.
    const owner = !isAbove && !block ? $from.parent : null
    if (owner?.type.name === 'paragraph' && owner.childCount && !owner.textContent)
      tr.setNodeAttribute($from.before(), 'keepNext', true)
    tr.insert(place, caption).setSelection(TextSelection.create(tr.doc, place + caption.nodeSize - 1))
    editor.view.dispatch(tr.scrollIntoView())
    editor.view.focus()
  })
}
