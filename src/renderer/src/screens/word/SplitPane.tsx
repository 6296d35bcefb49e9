// The lower half of a split: the document once more, in an editor that is told all that the first one is.

import type { Editor } from '@tiptap/core'
import { useRef } from 'react'
import { SplitBar } from '../../editor/tools/view/SplitBar'
import { Page, type PageProps } from './Page'
import { useEditorSettings } from './useEditorSettings'

interface SplitProps extends Omit<PageProps, 'workspace' | 'second'> {
  unknown: boolean
  onEnter: (editor: Editor | null) => void
}

export function SplitPane({ unknown, onEnter, ...page }: SplitProps) {
  const { editor, actions, screen, shown } = page
  const workspace = useRef<HTMLDivElement>(null)
  useEditorSettings({ editor, actions, shown, unknown })
  const enter = () => onEnter(editor)
  return (
    <>
      <SplitBar
        height={screen.splitHeight}
        onResize={screen.setSplitHeight}
        onClose={() => actions.setSplit(false)}
      />
      <div
        className="split-pane"
        style={{ height: screen.splitHeight }}
        onFocusCapture={enter}
        onPointerDownCapture={enter}
      >
        <Page {...page} second workspace={workspace} />
      </div>
    </>
  )
}
