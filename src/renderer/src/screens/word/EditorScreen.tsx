// The editing screen of a word-processor document.

import type { WordSeed } from '../../editor/formats/seed'
import { isEmpty, plant } from '../../editor/live/firstContent'
import { type DocumentContent, DocumentScreen } from '../document'
import type { EditorScreenProps } from '../registry'
import { EditorBody } from './EditorBody'
import { TextChanges } from './textChanges'
import { WORDS } from './words'

/**
 * Fits word documents into the shared document screen: it supplies the test for missing content
 * and its planting, a TextChanges watcher built on the given ydoc, the wording and the body to
 * render.
 */
const CONTENT: DocumentContent<WordSeed> = {
  isEmpty,
  plant,
  watchChanges: ydoc => new TextChanges(ydoc),
}

export default function EditorScreen(props: EditorScreenProps) {
  return <DocumentScreen screen={props} content={CONTENT} words={WORDS} Body={EditorBody} />
}
