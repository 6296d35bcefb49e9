// @vitest-environment happy-dom
// A Word file keeps tracked changes, whatever they are made of: read again, it can be accepted and rejected as before.
import { afterAll, expect, test } from 'vitest'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import { resolvedDoc } from '../../review'
import type { DocumentJson, NodeJson } from '../../schema'
import { openEditor } from '../../testing/clients'
import { docWith, EDITS, EVERY_KIND } from '../../testing/everyKind'
import { readDocx } from './read'
import { docxBytes } from './write'

/**
 * Shared by the cases of the first test, which each set their own content in it, and by shown for
 * its schema.
 */
const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph' }] })
afterAll(() => editor.destroy())

/**
 * Writes the document into the bytes of a file and reads them back. Layout, title and contents
 * entry are the same on each call, so two results differ through their documents, apart from what
 * shown leaves out.
 */
async function returned(doc: DocumentJson): Promise<DocumentJson> {
  const toc = [{ level: 1, text: 'One', page: '1' }]
  return (await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc }))).content
}

/** Without what is not set, and without the names that notes and page setups get anew each time. */
const shown = (doc: DocumentJson) =>
  JSON.parse(JSON.stringify(editor.schema.nodeFromJSON(doc)), (name, value) =>
    value === null || name === 'id' || name === 'setup' ? undefined : value,
  )

test.each(EVERY_KIND)('%s', async kind => {
  const before = docWith(kind)
  // Off while the content is set, since the case before has left it on: the starting state must
  // not be a tracked change itself.
  editor.storage.trackChanges.enabled = false
  editor.commands.setContent(before)
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  EDITS.moved(editor)
  const tracked = editor.getJSON() as DocumentJson
  const read = await returned(tracked)
  // Both sides have been through a file, so what the format changes by itself does not count:
  // deciding after the round trip must give the same as deciding before it.
  expect(shown(resolvedDoc(read, true)), 'accepted').toEqual(
    shown(await returned(resolvedDoc(tracked, true))),
  )
  expect(shown(resolvedDoc(read, false)), 'rejected').toEqual(shown(await returned(before)))
})

test('a line that a translation has turned runs as before once that is refused', async () => {
  const by = { author: 'A', date: '2027-01-01T00:00:00Z' }
  const text = (text: string, type?: string) => ({
    type: 'text',
    text,
    ...(type && { marks: [{ type, attrs: by }] }),
  })
  const line = (...content: NodeJson[]): NodeJson => ({ type: 'paragraph', content })
  const list = (...content: NodeJson[]): NodeJson => ({
    type: 'bulletList',
    content: [{ type: 'listItem', content }],
  })
  const translated = line(text('Units', 'deletion'), text('الوحدات', 'insertion'))
  const mixed = line(text('PDF ', 'deletion'), text('الوحدات'))
  const stated = { ...line(text('Units')), attrs: { dir: 'rtl' } }
  const read = await returned({ type: 'doc', content: [translated, mixed, stated, list(translated)] })
  const decided = (accept: boolean) => resolvedDoc(read, accept)
  const dirs = ({ content }: DocumentJson) => content.map(({ attrs }) => attrs?.dir ?? 'auto')
  // With its words put back, the first line is Latin alone and states no direction; the second,
  // PDF before an Arabic word, comes back as rtl. The list counts as auto here because dirs looks
  // at the outermost nodes alone.
  expect(dirs(decided(false))).toEqual(['auto', 'rtl', 'rtl', 'auto'])
  const accepted = await returned(decided(true))
  expect(dirs(accepted)).toEqual(['rtl', 'rtl', 'rtl', 'auto'])
  expect(accepted.content[3].content![0].content![0].attrs).toMatchObject({ dir: 'rtl' })
})
