// Editing in the outline: levels of blocks, and moving blocks and whole sections.
import { type Editor, Extension } from '@tiptap/core'
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { layoutOf } from '../references/context'
import { endsPage } from '../schema'
import { MOVED_BLOCKS, type MovedBlocks } from '../schema/movedBlocks'
import { headingNumber, kindOfLevel, takeLetters, turnedInto, withoutNumber } from '../styles'
import {
  BODY_TEXT,
  DEEPEST_LEVEL,
  type Heading,
  selectedBlocks,
  startOf,
  type TopBlock,
  topBlocks,
} from './model/outline'
import { hiddenBlocks, hidesText, outlineKey, outlineState } from './outline'

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** The outline as it is seen. What a block hides goes with it, whatever hides it, and is never changed alone. */
function seenOutline(editor: Editor) {
  const blocks = topBlocks(editor.state.doc)
  const hidden = hiddenBlocks(blocks, outlineState(editor))
  return {
    blocks,
    selected: selectedBlocks(blocks, editor.state.selection).filter(({ index }) => !hidden.has(index)),
    /** Index past what stands hidden behind a block. */
    endOf(index: number): number {
      let end = index + 1
      while (hidden.has(end)) end++
      return end
    },
    /** The nearest block above that is seen. A chapter keeps its columns: nobody would see that it has passed a break between them. */
    above: (index: number, isChapter: boolean) =>
      blocks
        .slice(0, index)
        .findLast(
          ({ index, node }) => !hidden.has(index) && !(isChapter && node.attrs.kind === 'continuous'),
        ),
  }
}

/** Gives the selected blocks a level, or what a rule makes of the level of each. 0 is body text. */
export function setOutlineLevel(editor: Editor, level: number | ((current: number) => number)): void {
  const { doc, schema, tr } = editor.state
  const { blocks, selected, endOf } = seenOutline(editor)
  const levels = new Map<TopBlock, number>()
  for (const block of selected) {
    if (!block.node.isTextblock) continue
    const wanted = within(typeof level === 'function' ? level(block.level) : level, BODY_TEXT, DEEPEST_LEVEL)
    levels.set(block, wanted)
    if (wanted === BODY_TEXT) continue
    for (const inner of blocks.slice(block.index + 1, endOf(block.index)))
      if (inner.level !== BODY_TEXT)
        levels.set(inner, within(inner.level + wanted - block.level, 1, DEEPEST_LEVEL))
  }
  for (const [{ pos, node, level: current }, wanted] of levels) {
    if (wanted === current) continue
    const number = {
      ...withoutNumber(node.attrs),
      ...turnedInto(editor, node.attrs, kindOfLevel(current), kindOfLevel(wanted)),
      ...(wanted !== BODY_TEXT && headingNumber(editor, doc, pos, wanted)),
    }
    const look = { ...(wanted !== BODY_TEXT && { level: wanted, namedStyle: null }), ...number }
    const type = wanted === BODY_TEXT ? schema.nodes.paragraph : schema.nodes.heading
    tr.setNodeMarkup(pos, type, { ...node.attrs, ...look }, node.marks)
    if (current === BODY_TEXT) takeLetters(editor, tr, pos, kindOfLevel(current))
  }
  if (tr.docChanged) editor.view.dispatch(tr)
}

/** Behind a heading under which text goes unseen, Enter begins the next one, past all that it hides. */
function beginHeading(editor: Editor): boolean {
  const { doc, schema, selection, tr } = editor.state
  const { $from, empty } = selection
  if (
    !outlineState(editor).on ||
    !empty ||
    $from.depth !== 1 ||
    $from.parentOffset < $from.parent.content.size
  )
    return false
  const { blocks, endOf } = seenOutline(editor)
  const { level, index } = blocks[$from.index(0)]
  const end = endOf(index)
  if (level === BODY_TEXT || (end === index + 1 && !hidesText(outlineState(editor)))) return false
  const last = blocks[end - 1]
  // The empty line at the end of a document stays there.
  const isSpare = end === blocks.length && last.index > index && !last.node.content.size
  const pos = isSpare ? last.pos : startOf(doc, blocks, end)
  const look = {
    ...turnedInto(editor, {}, 'text', kindOfLevel(level)),
    ...headingNumber(editor, doc, pos, level),
  }
  tr.insert(pos, schema.nodes.heading.create({ level, ...look }))
  select(tr, pos + 1)
  editor.view.dispatch(tr)
  return true
}

export const OutlineKeys = Extension.create({
  name: 'outlineKeys',
  priority: 110,
  addKeyboardShortcuts: () => ({ Enter: ({ editor }) => beginHeading(editor) }),
})

/** Moves the selected blocks past what is visible before or after them. */
export function moveOutline(editor: Editor, up: boolean): void {
  const { doc, selection } = editor.state
  const { blocks, selected, endOf, above } = seenOutline(editor)
  const [first, last] = [selected[0], selected.at(-1)]
  if (!first || !last) return
  const end = endOf(last.index)
  const isChapter = end > last.index + 1
  const passed = up ? above(first.index, isChapter)?.index : end < blocks.length ? endOf(end) : undefined
  if (passed === undefined) return
  const start = first.pos
  const target = startOf(doc, blocks, passed)
  const moved = moveBlocks(editor, { from: start, to: startOf(doc, blocks, end), isChapter }, target)
  select(moved.tr, moved.start + Math.max(selection.from - start, 0))
  editor.view.dispatch(moved.tr)
}

/** Moves a heading with its whole section to just before another heading, or to the end of the document. */
export function moveSection(
  editor: Editor,
  heading: Pick<Heading, 'pos' | 'end'>,
  before: number | null,
): void {
  const target = before ?? editor.state.doc.content.size
  if (target >= heading.pos && target < heading.end) return
  const moved = moveBlocks(editor, { from: heading.pos, to: heading.end, isChapter: true }, target)
  select(moved.tr, moved.start + 1)
  editor.view.dispatch(moved.tr)
}

/** Where the breaks begin that stand right before a place and end the page there. */
function pageEndBefore(doc: PmNode, pos: number): number {
  const before = doc.resolve(pos).nodeBefore
  return before && endsPage(before) ? pageEndBefore(doc, pos - before.nodeSize) : pos
}

/** Before the breaks behind it, where these part chapters and it is the last section of one, without a page of its own. */
function endOfSection(doc: PmNode, { from, to, isChapter }: MovedBlocks): number {
  const [own, next] = [doc.nodeAt(from), doc.nodeAt(to)]
  const isLast = isChapter && next?.type.name === 'heading' && own?.attrs.level > next.attrs.level
  return isLast && pageEndBefore(doc, from) === from ? pageEndBefore(doc, to) : to
}

/**
 * What leaves its place with a chapter, and what arrives at the other one. The break that parts it from the next chapter goes
 * along. At the end of a document there is none: there the one before the chapter does, so that no two chapters run together.
 */
function chapterOnItsWay(editor: Editor, { from, to, isChapter }: MovedBlocks, target: number) {
  const { doc } = editor.state
  const content = (start: number, end: number) => doc.slice(start, end).content
  const whole = { from, content: content(from, to), lead: 0 }
  const end = doc.content.size
  if (!isChapter) return whole
  if (to === end) {
    const start = pageEndBefore(doc, from)
    if (start === from || target >= start) return whole
    const columns = JSON.stringify(layoutOf(editor)?.columns)
    const breaks = Fragment.from(
      content(start, from).content.map(({ type, attrs }) =>
        type.create({ ...attrs, ...('columns' in attrs && { columns }) }),
      ),
    )
    const beginsPage = !target || pageEndBefore(doc, target) < target
    return beginsPage
      ? { from: start, content: whole.content.append(breaks), lead: 0 }
      : { from: start, content: breaks.append(whole.content), lead: breaks.size }
  }
  if (target < end || pageEndBefore(doc, end) < end) return whole
  const start = pageEndBefore(doc, to)
  return { from, content: content(start, to).append(content(from, start)), lead: to - start }
}

/** Collapsed headings stay collapsed on the way. */
function moveBlocks(editor: Editor, given: MovedBlocks, target: number) {
  const { tr } = editor.state
  const { from } = given
  if (target === given.to) return { tr, start: from }
  const moved = { ...given, to: endOfSection(tr.doc, given) }
  const { to } = moved
  const way = chapterOnItsWay(editor, moved, target)
  // What lies further down is changed first, so that the other place stays right.
  if (target > from) tr.insert(target, way.content).delete(way.from, to)
  else tr.delete(way.from, to).insert(target, way.content)
  const start = (target > from ? target - (to - way.from) : target) + way.lead
  const collapsed = outlineState(editor).collapsed.map(pos =>
    pos >= from && pos < to ? pos - from + start : tr.mapping.map(pos),
  )
  tr.setMeta(outlineKey, { collapsed }).setMeta(MOVED_BLOCKS, moved)
  return { tr, start }
}

function select(tr: Transaction, pos: number): void {
  tr.setSelection(TextSelection.near(tr.doc.resolve(Math.min(pos, tr.doc.content.size)))).scrollIntoView()
}

/** Puts the cursor just inside a place, or selects up to the end that is given, and shows it. */
export function goTo(editor: Editor, pos: number, end?: number): void {
  const { tr } = editor.state
  if (end === undefined) select(tr, pos + 1)
  else {
    const at = (place: number) => tr.doc.resolve(within(place, 0, tr.doc.content.size))
    tr.setSelection(TextSelection.between(at(pos), at(end))).scrollIntoView()
  }
  editor.view.dispatch(tr)
  editor.view.focus()
}
