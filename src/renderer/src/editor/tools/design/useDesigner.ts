// What the groups of the Design tab work with: the design in effect, trying another, and choosing it.

import { useCallback, useEffect, useRef } from 'react'
import type { EditorActions, EditorContext } from '../../actions'
import type { Design } from '../../design'
import { designFor } from '../formatting/look'
import { applyDesign, type Patch } from './choices'

export interface Designer {
  actions: EditorActions
  design: Design // never a preview
  /** A dialog also says what it had seen when it was opened. */
  apply: (patch: Patch, seen?: Patch) => void
  /** Null ends the preview. */
  preview: (patch: Patch | null) => void
  notify: (message: string) => Promise<void>
}

/** From about ten pages on, laying out for every card that the pointer crosses would leave it far behind. */
const LONG_DOCUMENT = 25_000 // positions
const REST_MS = 200

export function useDesigner({ editor, actions }: EditorContext): Designer {
  const { previewDesign } = actions
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const show = useCallback(
    (patch: Patch | null) => {
      clearTimeout(timer.current)
      previewDesign(patch)
    },
    [previewDesign],
  )
  const preview = useCallback(
    (patch: Patch | null) => {
      clearTimeout(timer.current)
      if (editor.state.doc.content.size < LONG_DOCUMENT) show(patch)
      else timer.current = setTimeout(show, REST_MS, patch)
    },
    [editor, show],
  )
  useEffect(() => () => show(null), [show])

  return {
    actions,
    design: designFor(actions.layout),
    preview,
    apply: (patch, seen) => {
      show(null)
      applyDesign(editor, actions, patch, seen)
    },
    notify: message => actions.dialogs.info('تصميم', message),
  }
}
