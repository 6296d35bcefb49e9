// Waiting for the pages of a document that has just opened.
import type { Editor } from '@tiptap/core'

const LOOK_MS = 200

/** Answers when fonts and pictures are in and the pages no longer change; false when the editor closed meanwhile. */
export async function whenLaidOut(editor: Editor): Promise<boolean> {
  let pages = 0
  for (;;) {
    await document.fonts.ready
    await new Promise(resolve => setTimeout(resolve, LOOK_MS))
    if (editor.isDestroyed) return false
    const { dom } = editor.view
    const { pagination } = editor.storage
    pagination.measure()
    const isLoading = [...dom.querySelectorAll('img')].some(
      ({ complete, src }) => !complete && src.startsWith('data:'),
    )
    if (isLoading || 'opening' in dom.dataset) continue
    if (pagination.pages === pages) return true
    pages = pagination.pages
  }
}
