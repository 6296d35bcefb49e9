// Content from another place, a file or a quick part, made fit for this document.

import { Fragment, Slice } from '@tiptap/pm/model'
import type { EditorContext } from '../../actions'
import { COVER_MARK } from '../../cover'
import { listsHere } from '../../live/pastedLists'
import { bringingColumns } from '../../pageLayout'
import {
  addSources,
  type CitationSource,
  mapNodes,
  readSources,
  sourceImport,
  withFreshIds,
  withTags,
} from '../../references'
import { KEPT_IN, type NodeJson, withComments } from '../../schema'
import { edit, insert } from './insertion'

interface Origin {
  /** What the content's citations name. */
  sources?: readonly CitationSource[]
  /** Whether a comment mark's thread is one of this document. */
  hasThread?: (id: string) => boolean
  /** That its end brings along. */
  columns?: string
  /** Of its numbered lines. */
  levels?: unknown
}

function withoutStrayComments(given: NodeJson, hasThread: Origin['hasThread']): NodeJson {
  const attrs = withComments(given.attrs, id => (hasThread?.(id) ? id : undefined))
  const node = attrs === given.attrs ? given : { ...given, attrs }
  const marks = node.marks?.filter(({ type, attrs }) => type !== 'comment' || hasThread?.(attrs?.id))
  if (!marks || marks.length === node.marks?.length) return node
  // An inline object holds its marks a second time, from which they would come back.
  const kept = KEPT_IN[node.type]
  return { ...node, marks, ...(kept && { attrs: { ...node.attrs, [kept]: JSON.stringify(marks) } }) }
}

/** At the selection. False when it was refused; then no source is added either. */
export function insertForeign(
  { editor, actions: { ydoc } }: EditorContext,
  content: readonly NodeJson[],
  { sources = [], hasThread, columns, levels }: Origin,
): boolean {
  if (editor.isDestroyed) return false
  const { added, tagHere } = sourceImport(readSources(ydoc), sources)
  const fitted = mapNodes(content, given => {
    // With the mark, a later change of the cover would delete all the text before it.
    if (given.type === 'bookmark' && given.attrs?.name === COVER_MARK) return null
    const node = withoutStrayComments(given, hasThread)
    return node.type === 'citation' ? { ...node, attrs: withTags(node.attrs ?? {}, tagHere) } : node
  })
  if (!fitted.length) return false
  const lists = listsHere(editor, fitted, levels)
  const { doc, selection, schema } = editor.state
  const slice = withFreshIds(new Slice(Fragment.fromJSON(schema, lists.content), 0, 0), doc, selection.from)
  return edit(editor, () => {
    if (!bringingColumns(editor, columns, () => insert(editor, slice.content))) return
    addSources(editor, added)
    lists.bring()
  })
}
