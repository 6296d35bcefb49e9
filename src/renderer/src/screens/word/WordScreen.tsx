// The editing screen of a word-processor document.

import type { WordSeed } from '../../editor/formats/seed'
import { GUARD_ORIGIN, isEmpty, plant, readContent } from '../../editor/live/firstContent'
import { type DocumentContent, DocumentScreen } from '../document'
import type { EditorScreenProps } from '../registry'
import { WordBody } from './WordBody'
import { WORDS } from './words'

/**
 * Gives the shared document screen what belongs to word documents: how content is tested for,
 * planted and read, GUARD_ORIGIN as an origin of its own, the wording and WordBody.
 */
const CONTENT: DocumentContent<WordSeed> = { isEmpty, plant, read: readContent, ownOrigins: [GUARD_ORIGIN] }

export default function WordScreen(props: EditorScreenProps) {
  return <DocumentScreen screen={props} content={CONTENT} words={WORDS} Body={WordBody} />
}
