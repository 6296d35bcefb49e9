// The clipboard: what HTML cannot carry travels beside it as JSON, such as the bytes of an attachment.
import { type Editor, Extension, isValidCSSStyleValue } from '@tiptap/core'
import { isAllowedUri } from '@tiptap/extension-link'
import { Fragment, Mark, type Node as PmNode, type ResolvedPos, type Schema, Slice } from '@tiptap/pm/model'
import { Plugin, type Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { joinLists as joinMetLists } from '../../lib/listItems'
import { lineWithEnd } from '../../lib/selectedParagraphs'
import { copiedWords, deleteAcrossTables, deleteForWords } from '../input/acrossTables'
import type { ClipboardStorage } from '../input/alongClipboard'
import { leaveBookmarks } from '../input/besideSelected'
import { isCutting, withoutSelection } from '../input/clipboard'
import { shareOwn } from '../input/parted'
import { pickedSlice } from '../input/picks'
import { makingRoom } from '../input/typedOver'
import { restOf, withoutRevisions } from '../schema'
import { asOneStep } from '../undo/steps'
import { type ShownDocument, withShownWords, writeForOthers } from './copiedMarkup'
import { areLines, endedAt, saysLines } from './endedLines'

export const CLIPBOARD_TYPE = 'application/x-quorvel-document+json'

/** Attributes whose value is a record or a list. All others hold plain values. */
const RECORDS = ['colwidth', 'borders', 'cellPad']

/** The content that such a text holds; null when this version of the program cannot take it as it is. */
export function sliceFromText(schema: Schema, text: string): Slice | null {
  if (!text) return null
  try {
    const slice = Slice.fromJSON(schema, JSON.parse(text))
    const clean = cleanFragment(slice.content)
    clean.forEach(node => {
      node.check()
    })
    return new Slice(clean, slice.openStart, slice.openEnd)
  } catch (error) {
    console.warn('[clipboard]', error) // the HTML beside it is pasted instead
    return null
  }
}

/** Any page can write this type: values that reading HTML would refuse are refused here too. */
function cleanFragment(fragment: Fragment): Fragment {
  const nodes: PmNode[] = []
  fragment.forEach(node => {
    const marks = Mark.setFrom(node.marks.filter(isSafeMark))
    if (node.isText) nodes.push(node.mark(marks))
    else nodes.push(node.type.create(cleanAttrs(node), cleanFragment(node.content), marks))
  })
  return Fragment.fromArray(nodes)
}

function cleanAttrs(node: PmNode): Record<string, unknown> {
  const entries = Object.entries(node.attrs).filter(
    ([name, value]) =>
      name !== 'locked' && (value === null || typeof value !== 'object' || RECORDS.includes(name)),
  )
  return Object.fromEntries(entries)
}

function isSafeMark(mark: Mark): boolean {
  if (mark.type.name === 'link') return typeof mark.attrs.href === 'string' && !!isAllowedUri(mark.attrs.href)
  if (mark.type.name !== 'textStyle' && mark.type.name !== 'highlight') return true
  return Object.values(mark.attrs).every(value => value === null || isValidCSSStyleValue(value))
}

/** What is selected in a document. It is the editor's own, or one with the same settings, such as an earlier version. */
export function writeSelected(
  { view, storage }: Editor,
  shown: ShownDocument,
  data: DataTransfer,
  lines: Slice | null = null,
): boolean {
  const { state } = shown
  const { selection } = state
  const picked = pickedSlice(state)
  if (selection.empty && !picked) return false
  const selected = picked ?? lines ?? selection.content()
  const slice = selection instanceof TextSelection && !picked ? copiedWords(selected) : selected
  const standing = new Slice(withoutRevisions(slice.content), slice.openStart, slice.openEnd)
  const { dom } = view.serializeForClipboard(standing)
  writeForOthers(shown, dom)
  const words = withShownWords(shown, standing)
  const text = view.someProp('clipboardTextSerializer', write => write(words, view))
  data.clearData()
  data.setData('text/html', dom.innerHTML)
  data.setData('text/plain', text ?? '')
  data.setData(CLIPBOARD_TYPE, storage.documentClipboard.write(slice, state))
  return true
}

function copy(editor: Editor, view: EditorView, event: ClipboardEvent): boolean {
  const lines = isCutting(event) ? editor.storage.documentClipboard.cutLines() : null
  if (!event.clipboardData || !writeSelected(editor, view, event.clipboardData, lines)) return false
  event.preventDefault()
  if (event.type === 'cut') view.dispatch(withoutSelection(editor))
  return true
}

const offered = new WeakSet<ClipboardEvent>()

function paste(editor: Editor, view: EditorView, event: ClipboardEvent): boolean {
  if (offered.has(event) || view.state.selection.$from.parent.type.spec.code) return false
  const sent = event.clipboardData?.getData(CLIPBOARD_TYPE) ?? ''
  const { json, onPasted } = editor.storage.documentClipboard.read(sent)
  let slice = sliceFromText(view.state.schema, json)
  if (!slice) return false
  const { $from, empty } = view.state.selection
  if (empty && saysLines(sent)) slice = endedAt($from, slice)
  view.someProp('transformPasted', change => {
    slice = change(slice!, view, false)
  })
  // The others still have their say, such as cells pasted over cells.
  offered.add(event)
  const { doc } = view.state
  const put = () => {
    if (!view.someProp('handlePaste', handle => handle(view, event, slice!))) insert(view, slice!)
  }
  if (!onPasted) put()
  else
    asOneStep(editor, () => {
      put()
      if (view.state.doc !== doc) onPasted()
    })
  return true
}

function insert(view: EditorView, slice: Slice): void {
  const single = slice.openStart === 0 && slice.openEnd === 0 && slice.content.childCount === 1
  const { tr } = view.state
  if (single) tr.replaceSelectionWith(slice.content.firstChild!, false)
  else {
    const { $from, $to } = tr.selection
    const others = listsBehind($to)
    replaceSelected(tr, withEndOf(tr.selection, slice))
    if (slice.openEnd > 1) joinLists(tr, others)
    if (slice.openEnd > 1) joinInItems(tr, $from.pos, others)
  }
  view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
}

/** Items that come right behind others of the same look go on with them; new ones also where they have none of their own. */
function joinItems(tr: Transaction, pos: number, areNew = false): void {
  const { nodeBefore, nodeAfter } = tr.doc.resolve(pos)
  const looks = ({ attrs: { start, ...looks } }: PmNode) => JSON.stringify(looks)
  if (!nodeBefore || !nodeAfter || !isList(nodeBefore) || nodeBefore.type !== nodeAfter.type) return
  const { listStyle, indent } = nodeAfter.attrs
  const isBare = areNew && !listStyle && !indent && !nodeBefore.attrs.indent
  if (isBare || looks(nodeBefore) === looks(nodeAfter)) tr.join(pos)
}

/** Those that begin right behind the lists around a place: they are others, whatever comes into these. */
function listsBehind($place: ResolvedPos): ReadonlySet<PmNode> {
  const depths = Array.from({ length: $place.depth }, (_, i) => i + 1).filter(i => isList($place.node(i)))
  const next = depths.flatMap(depth => $place.doc.resolve($place.after(depth)).nodeAfter ?? [])
  return new Set(next.filter(isList))
}

/** Items that were cut in the middle of a list and come back go on with the rest of it. */
function joinLists(tr: Transaction, others: ReadonlySet<PmNode>): void {
  const { $to } = tr.selection
  for (let { depth } = $to; depth > 0; depth--) {
    const end = isList($to.node(depth)) ? $to.after(depth) : null
    if (end !== null && !others.has(tr.doc.resolve(end).nodeAfter!)) joinItems(tr, end)
  }
}

/** Items of several levels that come into another one leave a single list there: each would count for itself. */
function joinInItems(tr: Transaction, pos: number, others: ReadonlySet<PmNode>): void {
  const $pos = tr.doc.resolve(pos)
  for (let depth = 2; depth <= $pos.depth; depth++) {
    const [item, list, end] = [$pos.node(depth - 1), $pos.node(depth), $pos.after(depth)]
    const next = tr.doc.resolve(end).nodeAfter
    if (isItem(item) && isList(list) && next?.type === list.type && !others.has(next)) tr.join(end)
  }
}

/** Lines that were copied with their ends. */
function isWhole({ content, openEnd }: Slice): boolean {
  const end = content.lastChild
  return openEnd === 1 && content.childCount > 1 && end!.isTextblock && !end!.content.size
}

/** A line whose end cannot be selected, as right above a table. */
const isLastLine = ({ $from, $to, empty }: Selection): boolean =>
  !empty &&
  $from.sameParent($to) &&
  $from.parent.isTextblock &&
  $from.pos === $from.start() &&
  $to.pos === $to.end() &&
  lineWithEnd($to).to === $to.pos

/** In place of whole lines, whether they were copied with their ends or not. */
function replaceLines(view: EditorView, slice: Slice): boolean {
  const { tr } = view.state
  if (isWhole(slice) && isLastLine(tr.selection)) tr.deleteSelection()
  else if (!deleteForWords(tr)) return false
  view.dispatch(makingRoom(tr))
  if (!isWhole(slice)) return false
  const { content, openStart } = slice
  const lines = new Slice(content.cut(0, content.size - content.lastChild!.nodeSize), openStart, 1)
  const pasted = view.state.tr.replaceSelection(lines).scrollIntoView()
  view.dispatch(pasted.setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

const isList = ({ type }: PmNode) => type.name.endsWith('List')
const isItem = ({ type }: PmNode) => type.name.endsWith('Item')

/** Items that were copied with their ends, without the one at whose start the selection ended; null for others. */
function wholeItems(content: Fragment, openEnd: number): Fragment | null {
  const end = content.lastChild
  if (!end || !openEnd) return null
  const before = content.cut(0, content.size - end.nodeSize)
  if (end.isTextblock) return end.content.size ? null : before
  const inner = isList(end) || isItem(end) ? wholeItems(end.content, openEnd - 1) : null
  return inner && (inner.size ? before.addToEnd(end.copy(inner)) : before)
}

/** Lines that end in a list, as they stand outside one; null for others. */
function listIn({ content, openEnd }: Slice): Fragment | null {
  if (!content.lastChild || !isList(content.lastChild)) return null
  const lines = wholeItems(content, openEnd)
  // Items of a lower level come without those above them, of which nothing was copied.
  let [list] = lines?.childCount === 1 ? lines.content : []
  while (list && isList(list) && list.childCount === 1 && isList(list.firstChild!.firstChild!))
    list = list.firstChild!.firstChild!
  const own = list ? Fragment.from(list) : lines
  return own?.size && own.content.every(isSound) ? own : null
}

function isSound(node: PmNode): boolean {
  return node.type.validContent(node.content) && node.content.content.every(isSound)
}

/** Lines with their ends, as those of a whole document are, without the empty line behind them; null for others. */
function linesIn(slice: Slice): Fragment | null {
  const { content, openEnd } = slice
  const end = content.lastChild
  const isSpare = end?.isTextblock && !end.content.size
  if (isWhole(slice) || (!openEnd && isSpare)) return content.cut(0, content.size - end!.nodeSize)
  return openEnd ? null : content
}

/** They go above the line at whose start the caret stands: that one stays as it was. An empty one that begins a page gives way to them. */
function insertLines(tr: Transaction, slice: Slice): boolean {
  const { $from, empty } = tr.selection
  const { parent } = $from
  const isReplaced = !parent.content.size && !slice.openStart && parent.attrs.pageBreakBefore
  const isAtStart = empty && parent.isTextblock && !$from.parentOffset && !isReplaced
  // Others come into an empty line.
  const areWhole = parent.content.size > 0 || isWhole(slice)
  const several = areWhole && slice.content.childCount > 1 ? linesIn(slice) : null
  const lines = isAtStart ? (listIn(slice) ?? several ?? (areWhole ? openListIn(slice) : null)) : null
  if (!lines || $from.parent.type.spec.code) return false
  const [above, index] = [$from.node(-1), $from.index(-1)]
  if (isItem(above) || !above.canReplace(index, index, lines)) return false
  tr.insert($from.before(), lines)
  joinItems(tr, $from.before(), true)
  return true
}

/** A copied list, without the items above that gave it none of their words. */
function copiedList(slice: Slice): PmNode | null {
  // Behind the last item, the selection went on to the start of the next one, or of the line below the list.
  const ended = isWhole(slice) ? linesIn(slice) : wholeItems(slice.content, slice.openEnd)
  const content = ended ?? slice.content
  let [list] = content.childCount === 1 ? content.content : []
  while (list && isList(list) && list.childCount === 1 && isList(list.firstChild!.firstChild!))
    list = list.firstChild!.firstChild!
  if (!list || !isList(list) || list.textContent === '') return null
  const lines = list.childCount + list.firstChild!.childCount
  const isSeveral = lines > 2 || ended
  return isSeveral && list.children.every(item => item.firstChild?.isTextblock) ? list : null
}

/** Lines that end in a list whose last item was copied without its end. What follows them would become a part of that item. */
function openListIn(slice: Slice): Fragment | null {
  const { content } = slice
  if (!content.lastChild || !isList(content.lastChild)) return null
  if (content.childCount > 1) return content.content.every(isSound) ? content : null
  const list = copiedList(slice)
  return list && Fragment.from(list)
}

/** Several items go above the one before whose words the caret stands: it keeps its level, and what stands under it. */
function insertItems(tr: Transaction, slice: Slice): boolean {
  const { $from, empty } = tr.selection
  const isAtStart = empty && !$from.parentOffset && $from.parent.isTextblock && $from.parent.content.size > 0
  const items = isAtStart && $from.depth > 2 && !$from.index(-1) ? copiedList(slice)?.content : null
  const index = $from.depth > 2 ? $from.index(-2) : 0
  if (!items || !isItem($from.node(-1)) || !$from.node(-2).canReplace(index, index, items)) return false
  tr.insert($from.before(-1), items)
  return true
}

/** The last one of several lines takes what follows the caret, and so becomes the line in which that stands. */
function endingIn({ $from, $to }: Selection, slice: Slice): Slice {
  const line = $from.parent
  const { content, openStart, openEnd } = slice
  const last = content.lastChild
  const goesOn = $to.parent === line && $to.parentOffset < line.content.size
  const isOther = !goesOn || line.type.spec.code || openEnd !== 1 || content.childCount < 2
  if (isOther || !last!.isTextblock || !line.type.validContent(last!.content)) return slice
  return new Slice(content.replaceChild(content.childCount - 1, restOf(line, last!.content)), openStart, 1)
}

/** What follows such lines in the middle of another one stays what it was. */
function withEndOf(selection: Selection, slice: Slice): Slice {
  const { $from } = selection
  const line = $from.parent
  const { content, openStart } = slice
  if (!line.isTextblock || line.type.spec.code) return slice
  const items = $from.depth > 1 && isItem($from.node(-1)) ? null : listIn(slice)
  const lines = isWhole(slice) ? content.cut(0, content.size - content.lastChild!.nodeSize) : items
  return lines ? new Slice(lines.addToEnd(restOf(line)), openStart, 1) : endingIn(selection, slice)
}

/** A caption or a list's entry stays one behind lines that are put in front of it. */
function replaceSelected(tr: Transaction, slice: Slice): void {
  const { $from, $to } = tr.selection
  const line = $from.parent
  const goesOn = line.isTextblock && $to.parent === line && $to.parentOffset < line.content.size
  const after = tr.doc.content.size - $to.pos
  tr.replaceSelection(slice)
  const $rest = tr.doc.resolve(tr.doc.content.size - after)
  if (!goesOn || !$rest.parent.isTextblock || $rest.before() === $from.before()) return
  shareOwn(tr, $from.before(), $rest.before(), line)
}

/** Words and lines that are dragged go where they are dropped as if they were pasted there. */
function drop(
  { storage }: Editor,
  view: EditorView,
  { clientX, clientY }: DragEvent,
  dragged: Slice,
  isMoved: boolean,
): boolean {
  const at = view.posAtCoords({ left: clientX, top: clientY })
  const { tr, selection, doc } = view.state
  if (!at || !doc.resolve(at.pos).parent.isTextblock) return false
  const copied = copiedWords(dragged)
  const words = view.dragging && areLines(selection) ? endedAt(doc.resolve(at.pos), copied) : copied
  const slice = storage.documentClipboard.numberedAt(words, doc.resolve(at.pos))
  const areItems = slice.openEnd > 1 && isList(slice.content.lastChild!)
  if (slice === words && !isWhole(words) && !areItems) return false
  if (isMoved && at.pos >= selection.from && at.pos <= selection.to) return true // it stands there
  if (isMoved) joinMetLists(tr.deleteSelection(), tr.selection.from)
  const place = tr.mapping.map(at.pos)
  tr.setSelection(TextSelection.create(tr.doc, place))
  leaveBookmarks(tr)
  const others = listsBehind(tr.selection.$to)
  if (!insertLines(tr, slice) && !insertItems(tr, slice)) replaceSelected(tr, withEndOf(tr.selection, slice))
  let dropped = [place, place]
  tr.mapping.maps.at(-1)!.forEach((_from, _to, start, end) => {
    dropped = [start, end]
  })
  const steps = tr.mapping.maps.length
  if (areItems) joinLists(tr, others)
  const [$start, $end] = dropped.map(pos => tr.doc.resolve(tr.mapping.slice(steps).map(pos)))
  tr.setSelection(TextSelection.between($start, $end, -1))
  if (areItems) joinInItems(tr, tr.selection.from, others)
  view.focus()
  view.dispatch(tr.setMeta('uiEvent', 'drop'))
  return true
}

export const DocumentClipboard = Extension.create<object, ClipboardStorage>({
  name: 'documentClipboard',
  addStorage: () => ({
    write: slice => JSON.stringify(slice),
    read: json => ({ json }),
    cutLines: () => null,
    withoutLines: () => null,
    numberedAt: slice => slice,
  }),
  priority: 1000, // before whoever takes the HTML
  addProseMirrorPlugins() {
    const { editor } = this
    const onCopy = (view: EditorView, event: ClipboardEvent) => copy(editor, view, event)
    const handlePaste = (view: EditorView, event: ClipboardEvent, slice: Slice) => {
      const { tr } = view.state
      if (deleteAcrossTables(tr)) view.dispatch(makingRoom(tr))
      if (paste(editor, view, event)) return true
      if (replaceLines(view, slice)) return true
      const pasted = view.state.tr
      if (!insertLines(pasted, slice) && !insertItems(pasted, slice)) {
        const { selection } = pasted
        const ended = selection instanceof TextSelection ? endingIn(selection, slice) : slice
        if (ended === slice) return false
        replaceSelected(pasted, ended)
      }
      view.dispatch(pasted.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
      return true
    }
    const handleDrop = (...args: [EditorView, DragEvent, Slice, boolean]) => drop(editor, ...args)
    const props = { handleDOMEvents: { copy: onCopy, cut: onCopy }, handlePaste, handleDrop }
    return [new Plugin({ props })]
  },
})
