// Lines that someone else deleted under this user's hands: offered to him, and put back with what he typed on.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { sameEnds } from '../../../../../common/matches'
import { offerOrphan } from '../../../lib/orphans'
import { findPosition, keepPosition } from '../../positions'
import { Lineage, logReturned } from '../../undo/copies'
import { asOneStep } from '../../undo/steps'
import { copiesMade } from './history'
import type { Letter } from './letters'
import type { OrphanedLine } from './orphaned'
import type { Orphans, Plan } from './plan'
import { bringBack } from './wholes'

const OBJECT = '\ufffc'
const wordsOf = (block: PmNode) => block.textBetween(0, block.content.size, '', OBJECT)

/** The block with these words. What stays of the old ones keeps its looks. */
function withWords(block: PmNode, words: string): PmNode {
  const old = wordsOf(block)
  if (old === words) return block
  const { head, tail } = sameEnds(old, words)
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

/** Whether all of `part` is found in `words`, in that order. */
function isWithin(part: string, words: string): boolean {
  let at = 0
  for (const letter of words) if (letter === part[at]) at++
  return at === part.length
}

/** The start of the line in which a letter lives on. */
function lineWith({ id }: Letter, state: EditorState, ydoc: Y.Doc, lineage: Lineage): number | null {
  const heir = lineage.heirOf(id)
  let item = heir ? (Y.getItem(ydoc.store, heir) as Y.Item | null) : null
  while (item) {
    const type = item.content instanceof Y.ContentType ? item.content.type : null
    if (type instanceof Y.XmlElement && state.schema.nodes[type.nodeName]?.isTextblock)
      return findPosition(state, { relative: Y.createRelativePositionFromTypeIndex(type, 0), offset: 0 })
    item = (item.parent as Y.AbstractType<unknown>)._item
  }
  return null
}

/**
 * Call it while the plan still fits the document. What it answers offers the lines to the user, or puts them back at once
 * where no one can be asked.
 */
export function keepLines(ydoc: Y.Doc, editor: Editor, { before }: Plan, orphans: Orphans): () => void {
  const { view } = editor
  const { lines, caret } = orphans
  const lost = lines.map(line => lostLine(before, line))
  const blocks = lost.map(({ line, from, to }) => line.copy(line.content.cut(from, to)))
  const place = keepPosition(view.state, orphans.place)

  /** Where a line stands by now, or else the one above it in its cell: someone may have brought them back. */
  const finder = () => {
    const lineage = new Lineage({ doc: ydoc, beforeState: new Map() })
    return ({ letters, start, whole }: OrphanedLine): { start: number; isAbove: boolean } | null => {
      const find = (letter: Letter) => lineWith(letter, view.state, ydoc, lineage)
      const own = find(letters.find(({ isUnseen }) => !isUnseen) ?? start)
      if (own !== null) return { start: own, isAbove: false }
      for (const line of whole?.linesAbove(start) ?? []) {
        const above = find(line)
        if (above !== null) return { start: above, isAbove: true }
      }
      return null
    }
  }

  const putBack = (text: string) => {
    if (view.isDestroyed) return
    let find = finder()
    const wholes = new Set(lines.flatMap(({ whole }) => whole ?? []))
    for (const line of lines) if (line.whole && find(line)) wholes.delete(line.whole)
    for (const whole of wholes) bringBack(whole, ydoc, editor)
    if (wholes.size) find = finder()

    const { tr } = view.state
    const $place = tr.doc.resolve(findPosition(view.state, place) ?? 0)
    // Before their own line; where that is still empty, into it.
    const isEmptied = !orphans.isBelow && $place.parent.isTextblock && !$place.parent.content.size
    let at = $place.pos
    if ($place.depth) at = orphans.isBelow ? $place.after() : $place.before()
    /** Behind the last line that stood: those that were typed on follow it. */
    let behind: number | null = null
    const missing = blocksWith(blocks, text).filter((block, i) => {
      const there = lines[i] && find(lines[i])
      if (lines[i]) behind = null
      if (there) {
        const { line, from, to, known } = lost[i]
        const start = tr.mapping.map(there.start)
        const present = tr.doc.resolve(start).parent
        const words = wordsOf(present)
        behind = start + present.content.size + 1
        if (!there.isAbove && isWithin(known, words) && isWithin(words, wordsOf(line))) {
          const content = line.content.cut(0, from).append(block.content).append(line.content.cut(to))
          if (!content.eq(present.content)) tr.replaceWith(start, behind - 1, content)
          behind = start + content.size + 1
          tr.setSelection(TextSelection.create(tr.doc, start + from + block.content.size))
          return false
        }
      }
      if (behind === null) return true
      tr.insert(behind, block)
      behind += block.nodeSize
      tr.setSelection(TextSelection.create(tr.doc, behind - 1))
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
  const asked = (text: string) => asOneStep(editor, () => putBack(text))
  const message = 'حُذف على جهاز آخر النص الذي كنت تكتب فيه.'
  return () =>
    void (
      (!orphans.isOthers && offerOrphan(ydoc, { message, text, caret: at, putBack: asked })) ||
      putBack(text)
    )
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
