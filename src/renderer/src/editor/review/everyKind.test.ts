// @vitest-environment happy-dom
// Whatever a text is made of: rejecting gives the document as it was, accepting the one that the edit makes without tracking.
import type { Editor } from '@tiptap/core'
import { afterAll, expect, test } from 'vitest'
import { openEditor } from '../testing/clients'
import { docWith, EDITS, EVERY_KIND } from '../testing/everyKind'
import { collectRevisions, resolveAll, resolveRevisions } from '.'

const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph' }] })
afterAll(() => editor.destroy())

/** Pasted notes get names of their own. */
const shown = () => JSON.stringify(editor.getJSON()).replace(/"id":"[^"]*"/g, '')

function edited(kind: string, edit: string, isTracked: boolean): string {
  editor.storage.trackChanges.enabled = false
  editor.commands.setContent(docWith(kind))
  const before = shown()
  Object.assign(editor.storage.trackChanges, { enabled: isTracked, author: 'A' })
  EDITS[edit](editor)
  return before
}

function resolveOneByOne(editor: Editor, accept: boolean): void {
  for (;;) {
    const { doc } = editor.state
    const [first] = collectRevisions(doc)
    if (!first) return
    resolveRevisions(editor, [first], accept)
    expect(editor.state.doc.eq(doc), 'a change that nothing resolves').toBe(false)
  }
}

test.each(EVERY_KIND)('%s', kind => {
  for (const edit of Object.keys(EDITS)) {
    edited(kind, edit, false)
    const after = shown()
    for (const accept of [true, false]) {
      for (const resolve of [resolveAll, resolveOneByOne]) {
        const before = edited(kind, edit, true)
        resolve(editor, accept)
        expect(shown(), `${edit}, ${accept ? 'accepted' : 'rejected'}, ${resolve.name}`).toBe(
          accept ? after : before,
        )
      }
    }
  }
})
