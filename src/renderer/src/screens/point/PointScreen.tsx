// The editing screen of a presentation.

import { DocumentScreen } from '../document'
import type { EditorScreenProps } from '../registry'
import { CONTENT } from './content'
import { PointBody } from './PointBody'
import { WORDS } from './words'

export default function PointScreen(props: EditorScreenProps) {
  return <DocumentScreen screen={props} content={CONTENT} words={WORDS} Body={PointBody} />
}
