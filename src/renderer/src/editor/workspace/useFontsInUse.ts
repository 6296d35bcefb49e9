// Fetches the fonts that a document uses and this computer lacks.

import type { Editor } from '@tiptap/core'
import { useEffect } from 'react'
import { ensureFonts } from '../../fonts'
import { firstFamily } from '../../fonts/families'
import type { Design } from '../design'

/**
 * Gathers the font families named by the design and by the text's marks, and passes them to
 * ensureFonts. This happens once soon after the effect starts, and again when the document has had
 * no update for 800 ms, as each update restarts the timer. A change of editor or design starts
 * afresh.
 */
const QUIET_MS = 800

function fontsOf(editor: Editor, { fonts, set }: Design): Set<string> {
  // The set drops repeated families, and a heading without a font adds nothing.
  const families = new Set([fonts.heading, fonts.body, ...set.headings.flatMap(({ font }) => font ?? [])])
  editor.state.doc.descendants(node => {
    for (const { type, attrs } of node.marks) {
      if (type.name === 'textStyle' && attrs.fontFamily) families.add(firstFamily(attrs.fontFamily))
    }
  })
  return families
}

export function useFontsInUse(editor: Editor | null, design: Design): void {
  useEffect(() => {
    if (!editor) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const ensure = () => {
      // The editor may have been destroyed while the timer was running.
      if (!editor.isDestroyed) ensureFonts(fontsOf(editor, design))
    }
    const later = () => {
      clearTimeout(timer)
      timer = setTimeout(ensure, QUIET_MS)
    }
    timer = setTimeout(ensure) // after the page is seen
    editor.on('update', later)
    return () => {
      clearTimeout(timer)
      editor.off('update', later)
    }
  }, [editor, design])
}
