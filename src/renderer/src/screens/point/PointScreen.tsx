// The editing screen of a presentation.

import type { DeckSeed } from '../../point/files'
import { isEmptyDeck, plantDeck } from '../../point/model'
import { shrinkToFit } from '../../point/stage/render'
import { BLANK_DECK } from '../../point/templates'
import { type DocumentContent, DocumentScreen } from '../document'
import type { EditorScreenProps } from '../registry'
import { PointBody } from './PointBody'
import { WORDS } from './words'

const CONTENT: DocumentContent<DeckSeed> = {
  isEmpty: isEmptyDeck,
  plant: (ydoc, seed) => plantDeck(ydoc, shrinkToFit(seed?.deck ?? BLANK_DECK(), seed?.headroom)),
}

export default function PointScreen(props: EditorScreenProps) {
  return <DocumentScreen screen={props} content={CONTENT} words={WORDS} Body={PointBody} />
}
