// Lines that someone else deleted under this user's hands: offered to him, and put back with what he typed on.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import * as Y from 'yjs'
import { offerOrphan } from '../../../lib/orphans'
import { findPosition, keepPosition } from '../../positions'
import { logReturned } from '../../undo/copies'
import { copiesMade } from './history'
import type { Letter } from './letters'
import type { OrphanedLine } from './orphaned'
import type { Orphans, Plan } from './plan'

const OBJECT = '\ufffc'
const wordsOf = (block: PmNode) => block.textBetween(0, block.content.size, '', OBJECT)

/** The block with these words. What stays of the old ones keeps its looks. */
function withWords(block: PmNode, words: string): PmNode {
  const old = wordsOf(block)
  if (old === words) return block
  const shorter = Math.min(old.length, words.length)
  let head = 0
  while (head < shorter && old[head] === words[head]) head++
  let tail = 0
  while (tail < shorter - head && old.at(-1 - tail) === words.at(-1 - tail)) tail++
  const typed = words.slice(head, words.length - tail).replaceAll(OBJECT, '')
  const { content, type } = block
  const marks = content.size ? block.resolve(head).marks() : []
  const kept = [content.cut(0, head), content.cut(old.length - tail)]
  return block.copy(
    typed ? kept[0].addToEnd(type.schema.text(typed, marks)).append(kept[1]) : kept[0].append(kept[1]),
  )
}

/** Line by line; those that were typed on look like the last. */
function blocksWith(blocks: readonly PmNode[], text: string): PmNode[] {
  const lines = text.split('\n')
  return lines.map((words, i) =>
    withWords(blocks[i] ?? blocks.at(-1)!.copy(blocks.at(-1)!.content.cut(0, 0)), words),
  )
}

/** A line that was deleted, as it stood. */
interface Lost {
  line: PmNode
  /** What was deleted of it, counted in its letters. */
  from: number
  to: number
  /** How the line reads when he who deleted it undoes that: without the letters that he had never seen. */
  known: string
}

function lostLine({ doc }: EditorState, { from, to, letters }: OrphanedLine): Lost {
  const $from = doc.resolve(from)
  const start = $from.start()
  const unseen = new Set(letters.flatMap(({ isUnseen, before }) => (isUnseen ? [before - start] : [])))
  const known = wordsOf($from.parent)
    .split('')
    .filter((_letter, at) => !unseen.has(at))
    .join('')
  return { line: $from.parent, from: from - start, to: to - start, known }
}

function linesThatRead(doc: PmNode, words: string): number[] {
  const places: number[] = []
  if (words)
    doc.descendants((node, pos) => {
      if (node.isTextblock && wordsOf(node) === words) places.push(pos)
      return !node.isTextblock
    })
  return places
}

/**
 * Call it while the plan still fits the document. What it answers offers the lines to the user, or puts them back at once
 * where no one can be asked.
 */
export function keepLines(ydoc: Y.Doc, view: EditorView, { before }: Plan, orphans: Orphans): () => void {
  const { lines, caret } = orphans
  const lost = lines.map(line => lostLine(before, line))
  const blocks = lost.map(({ line, from, to }) => line.copy(line.content.cut(from, to)))
  const place = keepPosition(view.state, orphans.place)
  const others = lost.map(({ known }) => linesThatRead(view.state.doc, known).length)

  const putBack = (text: string) => {
    if (view.isDestroyed) return
    const { tr } = view.state
    const $place = tr.doc.resolve(findPosition(view.state, place) ?? 0)
    // Before their own line; where that is still empty, into it.
    const isEmptied = !orphans.isBelow && $place.parent.isTextblock && !$place.parent.content.size
    let at = $place.pos
    if ($place.depth) at = orphans.isBelow ? $place.after() : $place.before()
    const made = blocksWith(blocks, text)
    // Those that an undo has brought back meanwhile get their words where they stand.
    const missing = made.filter((block, i) => {
      const there = lost[i] && linesThatRead(tr.doc, lost[i].known)
      if (!there || there.length <= others[i]) return true
      const { line, from, to, known } = lost[i]
      const content = line.content.cut(0, from).append(block.content).append(line.content.cut(to))
      const start = there.at(-1)! + 1
      tr.replaceWith(start, start + known.length, content)
      tr.setSelection(TextSelection.create(tr.doc, start + from + block.content.size))
      return false
    })
    if (missing.length) {
      at = tr.mapping.map(at)
      tr.replaceWith(at, isEmptied ? at + 2 : at, missing)
      const end = at + missing.reduce((sum, { nodeSize }) => sum + nodeSize, 0) - 1
      tr.setSelection(TextSelection.near(tr.doc.resolve(end), -1))
    }
    const start = Y.getState(ydoc.store, ydoc.clientID)
    view.dispatch(tr.scrollIntoView())
    logReturned(
      ydoc,
      lines.flatMap(line => returnedOf(ydoc, line, start)),
    )
    if (!orphans.isOthers) view.focus()
  }
  const text = blocks.map(wordsOf).join('\n')
  const at = caret === null ? undefined : offsetOf(lines, caret)
  const message = 'حُذف على جهاز آخر النص الذي كنت تكتب فيه.'
  return () =>
    void ((!orphans.isOthers && offerOrphan(ydoc, { message, text, caret: at, putBack })) || putBack(text))
}

/** What was typed in a line while it was deleted, each stretch by itself. */
function typedIn({ letters }: OrphanedLine): { letters: Letter[] }[] {
  const found: { letters: Letter[] }[] = []
  letters.forEach((letter, i) => {
    if (!letter.isUnseen) return
    if (letters[i - 1]?.isUnseen) found.at(-1)!.letters.push(letter)
    else found.push({ letters: [letter] })
  })
  return found
}

/** What the letters of a line have become, of which several may have put back the same. The user may have changed it first. */
function returnedOf(ydoc: Y.Doc, line: OrphanedLine, start: number): [Y.ID, Y.ID][] {
  const made = copiesMade(ydoc, [line], start)
  return made.length ? made : copiesMade(ydoc, typedIn(line), start)
}

/** Counted in letters and line ends. */
function offsetOf(lines: readonly OrphanedLine[], caret: number): number {
  let length = 0
  for (const { from, to } of lines) {
    if (caret <= to) return length + Math.max(0, caret - from)
    length += to - from + 1
  }
  return length
}
