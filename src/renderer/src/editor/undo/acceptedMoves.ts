// Words that somebody has cut and pasted while changes are tracked, and others have accepted that: they went from their old place so that
// they stand in the new one. Once their mover has taken the paste back, they stand nowhere, and nobody wants that: his cut is to bring them
// back like any other, and its redo takes them away again.
import * as Y from 'yjs'
import { rangesOf, type Step } from '../../lib/undo'
import { type Lineage, lineageOf } from './copies'
import { Decisions, decisionsOf, noteUnstruck } from './decisions'
import { struckIn } from './halves'
import { looksOf } from './looks'
import { hasStruck } from './movedWords'
import { withHolders } from './wholes'
import { Wishes } from './wishes'

/** Those that a step had struck out, where neither half stands any more by a wish of this user alone. */
function goneWithPaste(step: Step, ydoc: Y.Doc, lineage: Lineage): Y.ID[] {
  const isWritten = lineage.writtenBy(step)
  /** What this step has written is about to go. */
  const stays = (copy: Y.ID) => {
    const heir = lineage.heirOf(copy)
    return !!heir && !isWritten(heir)
  }
  const moved = struckIn(ydoc, () => true).flatMap(([old, copy]) =>
    copy && hasStruck(step, old) && !lineage.heirOf(old) && !stays(copy) ? [{ old, copy }] : [],
  )
  if (!moved.length) return []
  const decisions = new Decisions(ydoc, lineage)
  const wishes = new Wishes(ydoc, lineage)
  const isTheirs = (copy: Y.ID) => wishes.isTheirs(copy) || decisions.goes(copy)
  return moved.flatMap(({ old, copy }) =>
    decisions.verdictOn(old) === 'accepted' && decisions.goes(old) && !isTheirs(copy) ? [old] : [],
  )
}

/** To be called while a step is taken back, before anything of it is. */
export function takeOverAccepted(step: Step, ydoc: Y.Doc): void {
  if (!looksOf(step).length || !decisionsOf(ydoc).length) return
  const lineage = lineageOf(ydoc)
  const gone = goneWithPaste(step, ydoc, lineage)
  if (!gone.length) return
  const pieces = withHolders(gone, ydoc, lineage)
  noteUnstruck(ydoc, pieces)
  step.deletions = Y.mergeDeleteSets([step.deletions, rangesOf(pieces)])
}
