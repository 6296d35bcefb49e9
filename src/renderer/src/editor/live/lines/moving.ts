// Lines that this user moves while changes are tracked: which letters of the old lines, struck out now, are which of the new ones.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { matches } from '../../../../../common/matches'
import { rangesOf } from '../../../lib/undo'
import { isDeleted, readBlockRevision } from '../../schema/revisions'
import { keyOf, lineageOf } from '../../undo/copies'
import { otherHalfTest, tellStruck } from '../../undo/halves'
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
  /** Its first words stay where they are: so what others write there is no part of a move. */
  isPart?: boolean
  /** All its words were cut, and not its end: that stays where it is. */
  isOpen?: boolean
}

/** The lines that this user has cut last, with the letters that he had in the clipboard then: the tracked ones are only struck out. */
const cutLines = new WeakMap<Y.Doc, readonly Line[]>()

function linesIn(binding: ProsemirrorBinding): Line[] {
  const lines: Line[] = []
  for (const each of standingIn(binding))
    if (each.char === undefined) lines.push({ start: each, letters: [] })
    else lines.at(-1)?.letters.push(each)
  return lines
}

const wordsOf = ({ letters }: Line): string => letters.map(({ char }) => char).join('')

/** Those of the lines cut last that are still struck out, and whose words stand nowhere else: what is pasted once more is only copied. */
function stillStruck(binding: ProsemirrorBinding, doc: PmNode): Line[] {
  const lines = cutLines.get(binding.doc)
  if (!lines?.length) return []
  const lineage = lineageOf(binding.doc)
  const standsElsewhere = otherHalfTest(binding.doc, lineage)
  const places = new Map(standingIn(binding).map(({ id, pos }) => [keyOf(id), pos]))
  const isStruck = ({ id, char }: Standing) => {
    const heir = lineage.heirOf(id)
    const node = heir && doc.nodeAt(places.get(keyOf(heir)) ?? doc.content.size)
    if (!node) return false
    return char === undefined ? readBlockRevision(node.attrs.trackBlock)?.kind === 'del' : isDeleted(node)
  }
  // Whoever was writing in a line has kept its end.
  return lines.filter(
    ({ start, letters, isOpen }) =>
      [start, ...letters].some(isStruck) && !standsElsewhere((isOpen ? letters[0] : start).id),
  )
}

/**
 * To be called at the end of an edit that has led to a document; `start` is the clock before it, `looks` what it has changed of letters, and
 * `event` what its user did, such as a paste.
 */
export function noteStruck(
  binding: ProsemirrorBinding,
  doc: PmNode,
  looks: readonly LookNote[],
  start: number,
  event?: string,
): void {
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
  const struckNow = tracked
    .filter(line => !isMade(line.start.id) && endOf(line) === 'del')
    .map(line => ({ ...line, isPart: !doc.nodeAt(line.start.pos)!.children.every(isDeleted) }))
  const begun = tracked.filter(line => isMade(line.start.id) && endOf(line) === 'ins')
  if (event === 'cut') {
    const ranges = rangesOf(
      struck.map(([client, clock, length]) => ({ id: Y.createID(client, clock), length })),
    )
    const isCut = ({ id }: Standing) => Y.isDeleted(ranges, id)
    const lines = struck.length ? linesIn(binding) : []
    const last = lines.findLast(({ letters }) => letters.some(isCut))
    const isEnded = struckNow.some(({ start }) => Y.compareIDs(start.id, last?.start.id ?? null))
    const open = last?.letters.every(isCut) && !isEnded ? [{ ...last, isOpen: true }] : []
    cutLines.set(
      ydoc,
      [...struckNow, ...open].map(line => ({
        ...line,
        letters: line.letters.filter(isCut),
      })),
    )
  }
  const cut = event === 'paste' ? stillStruck(binding, doc) : []
  const olds = cut.length ? cut : struckNow
  // The first and the last one may stand in lines that had been there.
  const news = cut.length
    ? linesIn(binding).flatMap(line => {
        const letters = line.letters.filter(({ id }) => isMade(id))
        return letters.length || begun.some(({ start }) => Y.compareIDs(start.id, line.start.id))
          ? [{ ...line, letters }]
          : []
      })
    : begun
  // What was typed here a moment ago may have been struck by accident: its writer asks for that.
  const late = struck.filter(
    ([client, clock, length]) => client !== own && clock + length > (known?.get(client) ?? 0),
  )
  const pairs =
    olds.length === news.length && !cut.length
      ? olds.map((_, i) => [i, i] as const)
      : matches(olds.map(wordsOf), news.map(wordsOf))
  const moved = pairs.flatMap(([i, j]): [Y.ID, Y.ID | null][] => {
    const [old, made] = [olds[i], news[j]]
    if (old.isPart) return []
    const charsOf = ({ letters }: Line) => letters.map(({ char }) => char!)
    const copies = new Map(matches(charsOf(old), charsOf(made)))
    // Sorted lines, or cells that are pasted over others, are no copies of what had been there.
    if (copies.size < made.letters.length) return []
    const copyOf = (at: number) => (copies.has(at) ? made.letters[copies.get(at)!].id : null)
    return [
      [old.start.id, old.isOpen || !isMade(made.start.id) ? null : made.start.id],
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
