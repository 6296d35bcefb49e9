// The editing screen of a workbook.

import type { SheetSeed } from '../../sheet/tools/files'
import { DocumentScreen } from '../document'
import type { EditorScreenProps } from '../registry'
import { CONTENT } from './content'
import { SheetBody } from './SheetBody'
import { WORDS } from './words'

/**
 * Hands the frame shared by documents what is particular to workbooks: their content rules, their
 * wording and the body that shows them.
 */
export default function SheetScreen(props: EditorScreenProps) {
  return <DocumentScreen<SheetSeed> screen={props} content={CONTENT} words={WORDS} Body={SheetBody} />
}
