// The Design tab: one look for the whole document.

import type { EditorContext, RibbonTab } from '../../actions'
import { BackgroundGroup } from './BackgroundGroup'
import { SchemesGroup } from './SchemesGroup'
import { StyleSetsGroup } from './StyleSetsGroup'
import { ThemesGroup } from './ThemesGroup'
import { useDesigner } from './useDesigner'
import './galleries.css'
import './dialogs.css'

/**
 * Lays out the groups of the Design tab and gives them all the same designer, made here from the
 * editor's context. A group takes what it shows and changes from that object, so none needs to
 * know the others.
 */
function DesignTab(context: EditorContext) {
  const designer = useDesigner(context)
  return (
    <>
      <ThemesGroup designer={designer} />
      <StyleSetsGroup designer={designer} />
      <SchemesGroup designer={designer} />
      <BackgroundGroup designer={designer} />
    </>
  )
}

export const designTab: RibbonTab = { label: 'تصميم', Panel: DesignTab }
