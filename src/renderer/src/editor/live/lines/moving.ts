// Lines that this user moves while changes are tracked: which letters of the old lines, struck out now, are which of the new ones.
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { matches } from '../../../../../common/matches'
import { readBlockRevision } from '../../schema/revisions'
import { tellStruck } from '../../undo/halves'
import type { LookNote } from '../../undo/looks'
import { typeOf } from '../../undo/othersWords'
import { type Standing, standingIn } from './runs'

const END = 'trackBlock'

/** What stood in a document when it was opened here: whoever wrote that knows by now that others have it. */
const opened = new WeakMap<Y.Doc, ReadonlyMap<number, number>>()

export const noteOpened = (ydoc: Y.Doc): void =>
  void opened.set(ydoc, opened.get(ydoc) ?? Y.decodeStateVector(Y.encodeStateVector(ydoc)))

interface Line {
  start: Standing
  letters: Standing[]
}

function linesIn(binding: ProsemirrorBinding): Line[] {
  const lines: Line[] = []
  for (const each of standingIn(binding))
    if (each.char === undefined) lines.push({ start: each, letters: [] })
    else lines.at(-1)?.letters.push(each)
  return lines
}

/** To be called at the end of an edit; `start` is the clock before it, and `looks` what it has changed of letters. */
export function noteStruck(binding: ProsemirrorBinding, looks: readonly LookNote[], start: number): void {
  const { doc: ydoc } = binding
  const { clientID: own, store } = ydoc
  const isMade = ({ client, clock }: Y.ID) => client === own && clock >= start
  const known = opened.get(ydoc)
  const struck = looks.flatMap(({ mark, is, letters }) => (mark === 'deletion' && is ? letters : []))
  /** What has become of the ends of lines by this edit. */
  const endOf = ({ start: { id } }: Line) => {
    const end = typeOf(Y.getItem(store, id) as Y.Item)?._map.get(END)
    return end && isMade(end.id) ? readBlockRevision(end.content.getContent()[0])?.kind : undefined
  }
  const tracked = hasTrackedEnds(ydoc, start) ? linesIn(binding).filter(line => endOf(line)) : []
  const olds = tracked.filter(line => !isMade(line.start.id) && endOf(line) === 'del')
  const news = tracked.filter(line => isMade(line.start.id) && endOf(line) === 'ins')
  // What was typed here a moment ago may have been struck by accident: its writer asks for that.
  const late = struck.filter(
    ([client, clock, length]) => client !== own && clock + length > (known?.get(client) ?? 0),
  )
  const wordsOf = ({ letters }: Line) => letters.map(({ char }) => char).join('')
  const pairs =
    olds.length === news.length
      ? olds.map((_, i) => [i, i] as const)
      : matches(olds.map(wordsOf), news.map(wordsOf))
  const moved = pairs.flatMap(([i, j]): [Y.ID, Y.ID | null][] => {
    const [old, made] = [olds[i], news[j]]
    const charsOf = ({ letters }: Line) => letters.map(({ char }) => char!)
    const copies = new Map(matches(charsOf(old), charsOf(made)))
    const copyOf = (at: number) => (copies.has(at) ? made.letters[copies.get(at)!].id : null)
    return [
      [old.start.id, made.start.id],
      ...old.letters.map(({ id }, at): [Y.ID, Y.ID | null] => [id, copyOf(at)]),
    ]
  })
  tellStruck(ydoc, [...lettersOf(late), ...moved])
}

function* lettersOf(ranges: LookNote['letters']): Generator<[Y.ID, null]> {
  for (const [client, clock, length] of ranges)
    for (let i = 0; i < length; i++) yield [Y.createID(client, clock + i), null]
}

/** Most edits track the end of no line. */
function hasTrackedEnds({ clientID, store }: Y.Doc, start: number): boolean {
  const structs = store.clients.get(clientID) ?? []
  for (let i = structs.length - 1; i >= 0 && structs[i].id.clock >= start; i--) {
    const item = structs[i]
    if (item instanceof Y.Item && item.parentSub === END) return true
  }
  return false
}
