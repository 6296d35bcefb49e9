// What a feature sends along with copied content, as fields of its JSON, and what it makes of the content where that is pasted.
import type { Editor } from '@tiptap/core'
import type { ResolvedPos, Slice } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'

/** For what has to travel along with the content. */
export interface ClipboardStorage {
  /** `state` is the one whose selection the content was. */
  write: (slice: Slice, state: EditorState) => string
  read: (json: string) => { json: string; onPasted?: () => void }
  /** What a cut of whole rows or columns takes along, and what it leaves; null where others are selected. */
  cutLines: () => Slice | null
  withoutLines: () => Transaction | null
  /** Lines with the numbers that they have at a place. */
  numberedAt: (slice: Slice, $at: ResolvedPos) => Slice
}

declare module '@tiptap/core' {
  interface Storage {
    documentClipboard: ClipboardStorage
  }
}

interface Companion {
  /** The fields to add; null where the content needs none. */
  fields: (slice: Slice, state: EditorState) => object | null
  /** The content as it belongs here. It may throw where the JSON is not from this program. */
  adapt?: ClipboardStorage['read']
}

export function sendAlong({ storage }: Editor, { fields, adapt }: Companion): void {
  const clipboard = storage.documentClipboard
  if (!clipboard) return
  const { write, read } = clipboard
  clipboard.write = (slice, state) => {
    const json = write(slice, state)
    const added = fields(slice, state)
    return added ? JSON.stringify({ ...JSON.parse(json), ...added }) : json
  }
  if (!adapt) return
  clipboard.read = text => {
    const given = read(text)
    try {
      const { json, onPasted } = adapt(given.json)
      if (!onPasted) return { ...given, json }
      const both = () => {
        given.onPasted?.()
        onPasted()
      }
      return { json, onPasted: both }
    } catch {
      return given // not from here: whoever reads the content says so
    }
  }
}
