// Whether somebody has written over a word that he saw, though it stands elsewhere by then, as another has cut it or taken that back. Then
// nobody has lost it. A word that he knew to be gone was none: he wrote in a free cell.
import type * as Y from 'yjs'
import { type Birth, Births, nameOf } from './births'
import { entryOf, seenBefore, writeBefore } from './lineage'
import { Returned, wordNames } from './returned'

/** How a word came to where it stands: by a paste, or by an undo that has brought it back. */
interface Stage {
  to: Birth
  was: Birth
  isBack: boolean
}

/**
 * To be asked about the last writes of two cells, as long as nothing is written. `hasHeard` tells whether whoever typed a word knew of
 * another write by then.
 */
export function writtenOverTest(
  doc: Y.Doc,
  sheetId: string,
  hasHeard: (write: Birth, typed: Birth) => boolean,
): (write: Y.ID, other: Y.ID) => boolean {
  const [births, cuts] = [new Births(doc, sheetId), new Births(doc, 'cut')]
  const [returned, nameAs] = [new Returned(doc, sheetId), wordNames(doc, sheetId)]
  const keyOf = (write: Birth) => entryOf(doc, write)?.parentSub
  const born = (write: Birth): Birth => {
    const { client, clock } = births.find(write)
    return { client, clock }
  }
  const stageTo = (to: Birth): Stage | null => {
    const back = returned.before(to)
    if (back) return { to, was: back, isBack: true }
    const { client, clock } = cuts.find(to)
    const was = client === to.client && clock === to.clock ? returned.look(to) : { client, clock }
    return was && { to, was, isBack: false }
  }
  /** What has taken a word away from where it was seen; null where it stands there. */
  const endOf = (write: Birth, seen: Birth, typed: Birth): Birth | null => {
    const former = new Set([nameOf(seen)])
    for (let at: Birth | undefined = born(seen); at; at = stageTo(at)?.was) former.add(nameOf(at))
    let first: Stage | null = null
    for (let at = born(write); !former.has(nameOf(at)); ) {
      const stage = stageTo(at)
      if (!stage) return write
      // By then, an undo may have led back to where it was seen.
      if (stage.to.client !== seen.client || stage.to.clock > seen.clock) first = stage
      at = stage.was
    }
    if (!first) return null
    const isInPlace = first.isBack && keyOf(first.to) === keyOf(typed)
    return isInPlace ? returned.endBefore(first.to) : first.to
  }
  return (write, other) => {
    const word = nameAs(born(write))
    for (const typed of seenBefore(doc, births, returned, other)) {
      const seen = nameAs(typed) === word ? null : writeBefore(entryOf(doc, typed), typed)
      if (!seen || nameAs(born(seen)) !== word) continue
      const end = endOf(write, seen, typed)
      if (!end || !hasHeard(end, typed)) return true
    }
    return false
  }
}
