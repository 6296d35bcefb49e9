// Whether the text can be changed. The editor is told so after drawing, and sends no word of it.

import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'

export function useEditable(editor: Editor): boolean {
  const [editable, setEditable] = useState(editor.isEditable)
  useEffect(() => setEditable(editor.isEditable))
  return editable
}
