// A note whose text another device clears while this user is in it: his words go on in a card, and come back into the note at a press.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import * as Y from 'yjs'
import { sameEnds } from '../../../../../common/matches'
import { offerOrphan } from '../../../lib/orphans'
import { placesOf } from '../../positions/objectPositions'
import { openNoteEvent } from '../../references'
import { documentSchema, noteRevisions, withNoteRevisions } from '../../schema'
import { splitHistory } from '../../undo/steps'
import { joinNotes, parseNote, writeNote } from './noteText'
import { lettersEditor } from './openNote'

export const DELETED = 'حُذف على جهاز آخر النص الذي كنت تكتب فيه.'

export const referenceOf = (editor: Editor, id: string) =>
  editor.isDestroyed
    ? undefined
    : placesOf(editor.state.doc, 'noteRef').find(({ node }) => node.attrs.id === id)

export const lettersOf = (doc: PmNode, to = doc.content.size): string => doc.textBetween(0, to, '\n')

/** Words, or what stands among them as a citation does. */
function hasWords(content: unknown): boolean {
  let isFound = false
  parseNote(documentSchema(), String(content))?.descendants(({ isInline, text, type }) => {
    isFound ||= text === undefined ? isInline && type.name !== 'hardBreak' : /\S/.test(text)
  })
  return isFound
}

/**
 * Whether a change of others has taken away all that they knew of a note's text. What they had not heard of is left, without what it belongs
 * to. To be asked in `afterTransaction`.
 */
export function clearsNote({ changed, local, beforeState, doc }: Y.Transaction, note: string): boolean {
  if (local) return false
  const isNew = ({ client, clock }: Y.ID, at: number) =>
    client !== doc.clientID && clock + at >= (beforeState.get(client) ?? 0)
  for (const [type, keys] of changed) {
    const element = type as unknown
    if (!(element instanceof Y.XmlElement) || !keys.has('content') || element.getAttribute('id') !== note)
      continue
    // Behind it there may be what devices have made of that and of what this user wrote at the same time.
    for (let item = element._map.get('content') ?? null; item; item = item.left) {
      const { id, content } = item
      if (content instanceof Y.ContentAny && content.arr.some((text, i) => isNew(id, i) && !hasWords(text)))
        return true
    }
  }
  return false
}

/** A note as its user last wrote in it. */
export interface Written {
  /** As it was when he began, or when others had last changed it. */
  before: PmNode
  doc: PmNode
  caret: number
  at: number
}

/** Other capitals are the same words. */
const wordsOf = (doc: PmNode): string =>
  doc.textBetween(0, doc.content.size, '\n', '\ufffc').trim().toLowerCase()

/** Whether others have only deleted something. */
function isRest(before: PmNode, now: PmNode): boolean {
  const is = wordsOf(now)
  const { head, tail } = sameEnds(wordsOf(before), is)
  return head + tail === is.length
}

/** Whether others have written something else in place of it: less than half is left, and not what he had written. */
export function isWrittenOver({ before, doc }: Written, now: PmNode): boolean {
  const [old, was, is] = [before, doc, now].map(wordsOf)
  const same = sameEnds(old, was)
  const own = was.slice(same.head, was.length - same.tail).trim()
  const { head, tail } = sameEnds(was, is)
  return 2 * (head + tail) < was.length && !is.includes(own) && !isRest(doc, now)
}

/** The places behind so many letters: before and behind a citation there are as many. */
function placesIn(doc: PmNode, letters: number): number[] {
  const places: number[] = []
  for (let place = 1; place < doc.content.size; place++)
    if (doc.resolve(place).parent.inlineContent && lettersOf(doc, place).length === letters)
      places.push(place)
  return places.length ? places : [doc.content.size]
}

/** The note with its words as they were typed on in the card, from where he was writing. */
function withWords(doc: PmNode, words: string, writingAt: number): PmNode {
  const known = lettersOf(doc)
  const { head, tail } = sameEnds(known, words)
  const starts = placesIn(doc, head)
  const isOnlyMore = head + tail === known.length
  let place = isOnlyMore && starts.includes(writingAt) ? writingAt : starts.at(-1)!
  const change = new Transform(doc)
  if (!isOnlyMore) change.delete(place, placesIn(doc, known.length - tail)[0])
  const marks = doc.resolve(place).marks()
  for (const [i, part] of words
    .slice(head, words.length - tail)
    .split('\n')
    .entries()) {
    if (i) {
      change.split(place)
      place += 2
    }
    if (part) change.insert(place, doc.type.schema.text(part, marks))
    place += part.length
  }
  return change.doc
}

interface Cleared {
  /** The note with all that he has written in it. */
  before: PmNode
  writingAt: number
  /** Missing when the keyboard is elsewhere. */
  caret?: number
}

/** False where nobody can be asked. */
export function offerNote(
  main: Editor,
  ydoc: Y.Doc,
  id: string,
  { before, writingAt, caret }: Cleared,
): boolean {
  const text = lettersOf(before)
  const { schema } = before.type
  const read = () => {
    const reference = referenceOf(main, id)
    const there = reference && parseNote(schema, reference.node.attrs.content)
    return there ? { ...reference, there } : null
  }
  const isIn = (there: PmNode) => wordsOf(there).includes(wordsOf(before))
  const isBack = () => {
    const found = read()
    return !!found && isIn(found.there)
  }
  const putBack = (words: string, caret?: number) => {
    const found = read()
    let isWritten = false
    let above = 0
    if (found) {
      const { pos, node, there } = found
      const own = withWords(before, words, writingAt)
      const isBelow = !isIn(there) && !isRest(before, there)
      if (isBelow) above = lettersOf(there).length + 1
      const joined = isIn(there) ? joinNotes(before, own, there) : own
      const whole = isBelow ? there.copy(there.content.append(own.content)) : joined
      const content = withNoteRevisions(writeNote(whole), noteRevisions(node.attrs.content))
      splitHistory(main)
      main.view.dispatch(main.state.tr.setNodeAttribute(pos, 'content', content))
      splitHistory(main)
      isWritten = referenceOf(main, id)?.node.attrs.content === content
    }
    // The note may be gone by now, or its document be protected.
    if (words.trim() && !isWritten) {
      offerOrphan(ydoc, { message: DELETED, text: words, caret })
      return
    }
    if (caret === undefined) return
    openNoteEvent(main.view.dom, id)
    // A note that was open all the time shows its words only then.
    queueMicrotask(() => {
      const note = lettersEditor(main)
      if (note !== main) note.commands.setTextSelection(placesIn(note.state.doc, above + caret)[0])
    })
  }
  const whenBack = (onBack: () => void) => {
    const look = () => setTimeout(() => isBack() && onBack())
    main.on('transaction', look)
    return () => void main.off('transaction', look)
  }
  return offerOrphan(ydoc, { message: DELETED, text, caret, putBack, isQuiet: true, whenBack })
}
