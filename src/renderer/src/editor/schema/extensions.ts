// The document with its behaviour: the schema's types and every feature that works on them, as one list.
import type { Extensions } from '@tiptap/core'
import { Collaboration } from '@tiptap/extension-collaboration'
import { CollaborationCaret } from '@tiptap/extension-collaboration-caret'
import { CharacterCount } from '@tiptap/extensions'
import type { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { paragraphExtensions } from '../paragraph'
import { reviewExtensions } from '../review'
import { stylesExtensions } from '../styles'
import { documentSchema, schemaExtensions } from '.'
import { fillEmptied } from './live/contentGuard'
import { KeptMarks } from './live/keptMarks'

export { type DocumentUndo, openUndo, SETTINGS_ORIGIN } from './live/undo'

/** What works wherever the document is edited or drawn. A new feature is one entry here. */
const FEATURES: Extensions = [KeptMarks, ...reviewExtensions, ...paragraphExtensions, ...stylesExtensions]

/** What only an open document needs: search, marks of layout, pages. */
const LIVE_FEATURES: Extensions = []

/** A feature's extension takes the place of the type that it extends; one with a name of its own follows the others. */
export function joinExtensions(base: Extensions, features: Extensions): Extensions {
  const joined = [...base]
  for (const feature of features) {
    const place = joined.findIndex(({ name }) => name === feature.name)
    if (place < 0) joined.push(feature)
    else joined[place] = feature
  }
  return joined
}

/** The document as every editor has it, also one without a connection or a view. */
export const documentExtensions = (): Extensions => joinExtensions(schemaExtensions(), FEATURES)

export interface EditorOptions {
  ydoc: Y.Doc
  awareness: Awareness
  /** `color` in six hexadecimal digits. */
  user: { name: string; color: string }
  undoManager?: Y.UndoManager
  /** The document holds what this version does not know: it stays as it is, and cannot be edited. */
  onUnknownContent?: () => void
}

/** The document bound to its shared replica, with everyone's carets. */
export function editorExtensions({
  ydoc,
  awareness,
  user,
  undoManager,
  onUnknownContent,
}: EditorOptions): Extensions {
  const fragment = ydoc.getXmlFragment('default')
  const extensions = joinExtensions(documentExtensions(), [CharacterCount, ...LIVE_FEATURES])
  return [
    ...extensions,
    Collaboration.configure({
      fragment,
      yUndoOptions: undoManager ? { undoManager } : undefined,
      ySyncOptions: {
        onInvalidContent: () => {
          if (!fillEmptied(fragment, documentSchema())) onUnknownContent?.()
        },
      },
    }),
    CollaborationCaret.configure({ provider: { awareness }, user }),
  ]
}
