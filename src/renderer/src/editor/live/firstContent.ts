// A new document's first content, written straight into its shared state: no undo takes it out again, no revision marks
// it, and a protection among its own settings cannot refuse it.

import { prosemirrorJSONToYXmlFragment, yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import type { WordSeed } from '../formats/seed'
import { writeList, writeMatch } from '../mailings/model/recipients'
import { NEW_LAYOUT, writeLayout } from '../pageLayout/model'
import { writeSource } from '../references/sourceStore'
import { documentSchema, emptyDocument, KEPT_IN, LAST_LINES, type NodeJson } from '../schema'

/** Changes by which the program keeps a document in order. They are nobody's. */
export const GUARD_ORIGIN = 'contentGuard'

const TEXT = 'default'
export const MAPS = ['settings', 'comments', 'sources', 'macros', 'mailMerge'] as const

export const isEmpty = (ydoc: Y.Doc): boolean => ydoc.getXmlFragment(TEXT).length === 0

export function plant(
  ydoc: Y.Doc,
  { content = emptyDocument(), layout = NEW_LAYOUT, comments, recipients }: WordSeed = {},
): void {
  const schema = documentSchema()
  const text = withKeptMarks(content)
  schema.nodeFromJSON(text).check()
  prosemirrorJSONToYXmlFragment(schema, text, ydoc.getXmlFragment(TEXT))
  writeLayout(ydoc, layout)
  for (const source of layout.importedSources ?? []) writeSource(ydoc, source)
  for (const comment of comments ?? []) ydoc.getMap('comments').set(comment.id, comment)
  if (recipients?.list) {
    writeList(ydoc, recipients.list)
    writeMatch(ydoc, recipients.match)
  }
}

/**
 * The editor keeps a paragraph after whatever else a document ends with. One that has none gets it before it is opened: as
 * an edit it would be undone, and count as a change that somebody made here.
 */
export function endWithParagraph(ydoc: Y.Doc): void {
  const text = ydoc.getXmlFragment(TEXT)
  const last = text.length ? text.get(text.length - 1) : null
  if (!last || (last instanceof Y.XmlElement && LAST_LINES.includes(last.nodeName))) return
  ydoc.transact(() => text.push([new Y.XmlElement('paragraph')]), GUARD_ORIGIN)
}

/** Text and records, to compare two states of a document. */
export const readContent = (ydoc: Y.Doc): unknown => [
  yXmlFragmentToProsemirrorJSON(ydoc.getXmlFragment(TEXT)),
  ...MAPS.map(name => ydoc.getMap(name).toJSON()),
]

/** The shared state drops the marks of inline objects; these keep them in an attribute too. */
function withKeptMarks<Json extends NodeJson>(node: Json): Json {
  const key = node.marks?.length ? KEPT_IN[node.type] : undefined
  const attrs = key ? { ...node.attrs, [key]: JSON.stringify(node.marks) } : node.attrs
  return {
    ...node,
    ...(attrs && { attrs }),
    ...(node.content && { content: node.content.map(withKeptMarks) }),
  }
}
