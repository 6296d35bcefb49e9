// The groups of the Home tab.

import { DrawGroup } from './DrawGroup'
import { FontGroup } from './FontGroup'
import { ClipboardGroup, EditingGroup, SensitivityGroup, SlidesGroup, VoiceGroup } from './groups'
import { ParagraphGroup } from './ParagraphGroup'
import './home.css'

export { FONTS } from './FontGroup'

/**
 * Each entry is a component that takes the same PointProps, so they can all be rendered alike.
 * VoiceGroup may render nothing.
 */
export const HOME_GROUPS = [
  ClipboardGroup,
  SlidesGroup,
  FontGroup,
  ParagraphGroup,
  DrawGroup,
  EditingGroup,
  VoiceGroup,
  SensitivityGroup,
]
