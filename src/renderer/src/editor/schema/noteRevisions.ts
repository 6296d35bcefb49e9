// Changes that a Word file tracks in its notes. A note keeps none, and reads as if all were accepted. Beside its text stands
// whether they were, or still wait in the file.
export type NoteRevisions = 'open' | 'accepted'

/** Of the note's JSON text; undefined where nothing was changed in it. */
export function noteRevisions(content: unknown): NoteRevisions | undefined {
  if (typeof content !== 'string' || !content.includes('"revisions":')) return undefined
  try {
    const { revisions } = JSON.parse(content)
    return revisions === 'open' || revisions === 'accepted' ? revisions : undefined
  } catch {
    return undefined // damaged: it is shown as empty
  }
}

export const withNoteRevisions = (content: string, revisions: NoteRevisions | undefined): string =>
  revisions ? JSON.stringify({ ...JSON.parse(content), revisions }) : content
