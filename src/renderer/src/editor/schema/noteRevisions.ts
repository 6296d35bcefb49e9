// Changes that a Word file tracks in its notes. A note shows none, and reads as if all were accepted. Beside its text stands
// whether they wait in the file or were decided, and while they wait, the text without them.
import type { NodeJson } from './json'

export type NoteRevisions = 'open' | 'accepted' | 'rejected'

const STATES: readonly unknown[] = ['open', 'accepted', 'rejected'] satisfies NoteRevisions[]

interface RevisedNote {
  revisions?: NoteRevisions
  /** Its paragraphs without the changes. */
  former?: NodeJson[]
}

function revisedNote(content: unknown): RevisedNote {
  if (typeof content !== 'string' || !content.includes('"revisions":')) return {}
  try {
    const { revisions, former } = JSON.parse(content)
    return STATES.includes(revisions) ? { revisions, ...(Array.isArray(former) && { former }) } : {}
  } catch {
    return {} // damaged: it is shown as empty
  }
}

/** Of the note's JSON text; undefined where nothing was changed in it. */
export const noteRevisions = (content: unknown): NoteRevisions | undefined => revisedNote(content).revisions

export const formerNote = (content: unknown): NodeJson[] | undefined => revisedNote(content).former

/** Any other `former` text goes: it was read with another one. */
export function withNoteRevisions(
  content: string,
  revisions: NoteRevisions | undefined,
  former?: readonly NodeJson[],
): string {
  if (!revisions) return content
  const { former: _, ...note } = JSON.parse(content)
  return JSON.stringify({ ...note, revisions, ...(former && { former }) })
}

/** Undefined where nothing waits, or the changes can no longer be told from what was written here. */
export function decidedNote(content: unknown, accept: boolean): string | undefined {
  const { revisions, former } = revisedNote(content)
  if (revisions !== 'open' || typeof content !== 'string') return undefined
  if (accept) return withNoteRevisions(content, 'accepted')
  return former && withNoteRevisions(JSON.stringify({ type: 'doc', content: former }), 'rejected')
}
