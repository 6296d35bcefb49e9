// The document with its behaviour: the schema's types and every feature that works on them, as one list.
import type { Extensions } from '@tiptap/core'
import { Collaboration } from '@tiptap/extension-collaboration'
import { CollaborationCaret } from '@tiptap/extension-collaboration-caret'
import type { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { developerExtensions } from '../developer'
import { findExtensions } from '../find'
import { inputExtensions } from '../input'
import { insertExtensions } from '../insert'
import { mailingsExtensions } from '../mailings'
import { paragraphExtensions } from '../paragraph'
import { referencesExtensions } from '../references'
import { reviewExtensions } from '../review'
import { proofingExtensions } from '../review/proofingExtensions'
import { documentSchema, schemaExtensions } from '../schema'
import { stylesExtensions } from '../styles'
import { tableExtensions } from '../table'
import { textExtensions } from '../text'
import { viewExtensions } from '../view'
import { LeftCells, PastedMarkup } from '../webMarkup'
import { KeptMarks } from './atomMarks'
import { CaretFlags, drawCaret, type Writer } from './caretFlags'
import { fillEmptied } from './contentGuard'
import { SharedLines } from './lines'
import { PastedLists } from './pastedLists'
import { FirstCaret, SoundCaret } from './steadyCaret'
import { WrittenElsewhere } from './writtenElsewhere'

export { openUndo, SETTINGS_ORIGIN } from '../undo/history'

/** What works wherever the document is edited or drawn. A new feature is one entry here. */
const FEATURES: Extensions = [
  KeptMarks,
  SoundCaret,
  ...mailingsExtensions,
  ...reviewExtensions,
  ...proofingExtensions,
  ...viewExtensions,
  ...insertExtensions,
  ...developerExtensions,
  ...tableExtensions,
  PastedMarkup,
  LeftCells,
  ...paragraphExtensions,
  ...stylesExtensions,
  ...referencesExtensions,
  PastedLists,
]

/** What only an open document needs. */
const LIVE_FEATURES: Extensions = [...findExtensions, ...textExtensions, ...inputExtensions]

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

type Change = Record<'added' | 'updated' | 'removed', number[]>

/**
 * The same awareness, silent about this device: its own caret is no one else's, but each key would draw the document a
 * second time for it.
 */
function othersOnly(awareness: Awareness): Awareness {
  const heard = new Map<unknown, (change: Change, ...rest: unknown[]) => void>()
  const on = (name: string, listener: (...args: unknown[]) => void) => {
    const filtered = (change: Change, ...rest: unknown[]) => {
      const ids = [...change.added, ...change.updated, ...change.removed]
      if (ids.some(id => id !== awareness.clientID)) listener(change, ...rest)
    }
    heard.set(listener, filtered)
    awareness.on(name as 'change', filtered)
  }
  const off = (name: string, listener: unknown) => {
    awareness.off(name as 'change', heard.get(listener) as never)
    heard.delete(listener)
  }
  return new Proxy(awareness, {
    get: (target, name) => {
      if (name === 'on') return on
      if (name === 'off') return off
      const value = Reflect.get(target, name)
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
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
  return [
    ...joinExtensions(documentExtensions(), LIVE_FEATURES),
    Collaboration.configure({
      fragment,
      yUndoOptions: undoManager ? { undoManager } : undefined,
      ySyncOptions: {
        onInvalidContent: () => {
          if (!fillEmptied(fragment, documentSchema())) onUnknownContent?.()
        },
      },
    }),
    FirstCaret,
    SharedLines,
    WrittenElsewhere.configure({ awareness }),
    CollaborationCaret.configure({
      provider: { awareness: othersOnly(awareness) },
      user: { ...user, id: awareness.clientID } satisfies Writer,
      render: drawCaret,
    }),
    CaretFlags.configure({ awareness }),
  ]
}
