// Records that two people may change at once: settings such as columns, properties and named styles, the sources, comments with their
// replies, and the texts of notes, which stand whole in their marks.
import * as Y from 'yjs'
import { sameValue, withChanges } from '../../../../common/bothChanges'
import { joinRecords, PLAIN, type RecordKind } from '../../lib/joinedRecords'
import { joinNoteTexts } from './joinedNotes'

interface Thread {
  resolved: boolean
  replies: { createdAt: number }[]
}

const THREAD: RecordKind = {
  join(before: Thread, changed: Thread, now: Thread) {
    const joined = withChanges(before, changed, now) as Thread
    const adds = ({ replies }: Thread) => replies.length > before.replies.length
    const resolves = ({ resolved }: Thread) => resolved && !before.resolved
    // Whoever resolved it had not heard of the reply.
    const isOpen = (resolves(changed) && adds(now)) || (resolves(now) && adds(changed))
    const replies = joined.replies.toSorted((a, b) => a.createdAt - b.createdAt)
    return { ...joined, replies, resolved: joined.resolved && !isOpen }
  },
  isSame: sameValue,
}

const NOTE: RecordKind = { join: joinNoteTexts, isSame: sameValue, isShared: true, isTyped: true }

const isNote = (holder: Y.AbstractType<any>, key: string) =>
  key === 'content' && holder instanceof Y.XmlElement && holder.nodeName === 'noteRef'

/** What restrictions hold is for one to say. */
const OF_ONE = ['protection', 'trackChanges']

/** Answers the function that stops it. */
export function joinSharedRecords(undo: Y.UndoManager): () => void {
  const [settings, sources, comments] = ['settings', 'sources', 'comments'].map(name => undo.doc.getMap(name))
  return joinRecords(undo, (map, key) => {
    if (map === comments) return THREAD
    if (isNote(map, key)) return NOTE
    return map === sources || (map === settings && !OF_ONE.includes(key)) ? PLAIN : null
  })
}
