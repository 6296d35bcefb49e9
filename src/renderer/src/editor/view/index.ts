// Views of a document: the outline, and the syllables of the immersive reader.
import type { Extensions } from '@tiptap/core'
import { OutlineView } from './outline'
import { OutlineKeys } from './sections'
import { Syllables } from './syllables'

export { headingsOf, levelOf, VIEW_NAMES, type ViewMode } from './model/outline'
export { expandCollapse, outlineState, setOutline } from './outline'
export { goTo, moveOutline, moveSection, setOutlineLevel } from './sections'
export { showSyllables } from './syllables'

export const viewExtensions: Extensions = [OutlineView, OutlineKeys, Syllables]
