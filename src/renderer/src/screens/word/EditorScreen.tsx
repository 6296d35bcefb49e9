// The editing screen of a word-processor document.

import { defaultDeleteFilter, defaultProtectedNodes } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import type { WordSeed } from '../../editor/formats/seed'
import { GUARD_ORIGIN, isEmpty, plant, readContent } from '../../editor/live/firstContent'
import { type DocumentContent, DocumentScreen, OwnChanges } from '../document'
import type { EditorScreenProps } from '../registry'
import { EditorBody } from './EditorBody'
import { WORDS } from './words'

/** A paragraph that others wrote in stays with their words. */
const mayGo = (item: Y.Item) => defaultDeleteFilter(item, defaultProtectedNodes)

const CONTENT: DocumentContent<WordSeed> = {
  isEmpty,
  plant,
  watchChanges: ydoc => new OwnChanges(ydoc, readContent, [GUARD_ORIGIN], mayGo),
}

export default function EditorScreen(props: EditorScreenProps) {
  return <DocumentScreen screen={props} content={CONTENT} words={WORDS} Body={EditorBody} />
}
