// Where deleted lines stand by now, or what is left of them: others may have brought them back, moved or joined them.
import type { EditorState } from '@tiptap/pm/state'
import * as Y from 'yjs'
import { findPosition } from '../../positions'
import { keyOf, whereabouts } from '../../undo/copies'
import type { Letter } from './letters'
import type { OrphanedLine, Rest } from './orphaned'

export interface Standing {
  /** In the line that has the first of its letters. */
  at: number
  /** It is not what was deleted, but the start of the line on that side of it. */
  side?: 'above' | 'below'
  /** It is the edge of what is left of the line, on the side of what was deleted. */
  isEdge?: true
}

/** Someone may have brought deleted lines back, or moved what was in them. */
export interface Standings {
  /** Where a letter stands by now: the place behind it, or at the start of a line. */
  placeOf: (letter: Letter) => number | null
  /** Behind it, and behind what its writer has gone on with since: a sentence of his stays whole. */
  placeBehind: (letter: Letter) => number | null
  /** The same of a line, or else of one beside it in its holder. */
  find: (line: OrphanedLine) => Standing | null
}

/** `known` has the letters that stood around the lines; what this user has typed `since` is behind that clock. */
export function standingLines(
  state: EditorState,
  ydoc: Y.Doc,
  since: number,
  known: readonly Letter[] = [],
): Standings {
  const lineage = whereabouts(ydoc)
  const placeOf = ({ id }: Letter) => {
    const heir = lineage.heirOf(id)
    return heir ? placeAt(heir) : null
  }
  let roots: ReadonlySet<string> | undefined
  const wasKnown = (root: Y.ID) => {
    roots ??= new Set(known.map(({ id }) => keyOf(lineage.rootOf(id))))
    return roots.has(keyOf(root))
  }
  const placeBehind = ({ id }: Letter) => {
    let last = lineage.heirOf(id)
    if (!last) return null
    const by = lineage.rootOf(id).client
    if (by === ydoc.clientID) return placeAt(last)
    let item: Y.Item | null = Y.getItem(ydoc.store, last) as Y.Item
    for (let from = last.clock + 1 - item.id.clock; item; item = item.right, from = 0) {
      if (item.deleted || !item.countable) continue
      for (let i = from; i < item.length; i++) {
        const next = Y.createID(item.id.client, item.id.clock + i)
        const root = lineage.rootOf(next)
        if (root.client !== by || wasKnown(root)) return placeAt(last)
        last = next
      }
    }
    return placeAt(last)
  }
  const placeAt = (heir: Y.ID): number | null => {
    const { content } = Y.getItem(ydoc.store, heir) as Y.Item
    const isLine =
      content instanceof Y.ContentType && content.type instanceof Y.XmlElement && !isLeaf(content.type)
    const relative = isLine
      ? Y.createRelativePositionFromTypeIndex(content.type, 0)
      : new Y.RelativePosition(null, null, heir, -1)
    return findPosition(state, { relative, offset: 0 })
  }
  const isLeaf = ({ nodeName }: Y.XmlElement) => !!state.schema.nodes[nodeName]?.isLeaf
  const firstPlace = (letters: readonly Letter[]) => {
    for (const letter of letters) {
      const place = placeOf(letter)
      if (place !== null) return place
    }
    return null
  }
  /** What this user has typed there since belongs to his line, and what others have to the other one. */
  const edgeOf = ({ letters, isBehind }: Rest): number | null => {
    const heir = letters.map(({ id }) => lineage.heirOf(id)).find(id => !!id)
    if (!heir) return null
    const isTyped = ({ client, clock }: Y.ID) => client === ydoc.clientID && clock >= since
    const side = isBehind ? 'left' : 'right'
    const item = Y.getItem(ydoc.store, heir) as Y.Item
    const beside = Y.createID(heir.client, heir.clock + (isBehind ? -1 : 1))
    const isWithin = !Y.compareIDs(heir, isBehind ? item.id : item.lastId)
    let edge = heir
    if (isWithin && isTyped(beside)) edge = isBehind ? item.id : item.lastId
    if (!isWithin || isTyped(beside))
      for (let next = item[side]; next; next = next[side]) {
        if (next.deleted || !next.countable) continue
        if (!isTyped(next.id)) break
        edge = isBehind ? next.id : next.lastId
      }
    const at = placeAt(edge)
    return at === null ? null : at - Number(isBehind)
  }
  const find: Standings['find'] = ({ letters, start, rest, above = [], below = [], instead }) => {
    // Others may have written another line in its place.
    const isKnown = !instead && letters.some(({ follows }) => !follows)
    const first = firstPlace(letters)
    if (first !== null) return { at: first - 1 }
    const edge = rest ? edgeOf(rest) : null
    if (edge !== null) return { at: edge, isEdge: true }
    const own = isKnown ? null : placeOf(start)
    if (own !== null) return { at: own }
    for (const [side, lines] of Object.entries({ above, below })) {
      const beside = firstPlace(lines)
      if (beside !== null) return { at: beside, side: side as Standing['side'] }
    }
    return null
  }
  return { placeOf, placeBehind, find }
}

/** Where somebody has pasted what was around a line, the one in it that is nearest. */
export function besideMoved(
  { start, around = [] }: OrphanedLine,
  { placeOf }: Standings,
): { line: Letter; at: number; isBelow: boolean } | null {
  const n = around.indexOf(start)
  for (const line of [...around.slice(0, Math.max(0, n)).reverse(), ...around.slice(n + 1)]) {
    const at = placeOf(line)
    if (at !== null) return { line, at, isBelow: line.before < start.before }
  }
  return null
}
