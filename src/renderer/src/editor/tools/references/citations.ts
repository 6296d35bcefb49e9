// Citations in the text, the sources behind them and the style in which both are written.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection } from '@tiptap/pm/state'
import { flushSync } from 'react-dom'
import type * as Y from 'yjs'
import { dialogResult } from '../../../../../common/bothChanges'
import { untouched } from '../../../ui'
import type { EditorContext } from '../../actions'
import { askAbout } from '../../actions/askAbout'
import { edit, insert } from '../../actions/edit'
import { placesOf } from '../../positions/objectPositions'
import {
  addSources,
  type CitationSource,
  type CitationStyleId,
  citationText,
  emptySource,
  followSources,
  readSources,
  tagOf,
  updateTables,
  withTags,
  worksOf,
  writeSource,
} from '../../references'
import { yesNo } from './fields'

/**
 * Answers whether the citation went in, which `placeholder` needs before it adds a source.
 */
export const cite = (editor: Editor, tag: string): boolean =>
  insert(editor, { type: 'citation', attrs: { tag } })

/**
 * Null unless the citation itself is the selected node. A caret beside it or a range of text
 * around it doesn't count.
 */
export function selectedCitation({ state }: Editor): NodeSelection | null {
  const { selection } = state
  return selection instanceof NodeSelection && selection.node.type.name === 'citation' ? selection : null
}

export async function placeholder({ editor, actions }: EditorContext): Promise<void> {
  const answer = await actions.dialogs.form('عنصر نائب', [{ name: 'tag', label: 'اسم العنصر النائب' }])
  const tag = tagOf(answer?.tag ?? '')
  // Where the tag exists already, the new citation simply points to that source, and none is
  // added.
  const isNew = !readSources(actions.ydoc).some(source => source.tag === tag)
  edit(editor, () => {
    // The order matters: the source is added only after the citation went in, so a refused
    // insertion leaves no source that nothing cites. An empty tag does neither.
    if (tag && cite(editor, tag) && isNew) addSources(editor, [{ ...emptySource('misc'), tag, title: tag }])
  })
}

/**
 * Used twice by `editCitation`, for the citation as it was on opening and as it is after the
 * answer, so both come in the same form and can be compared. Missing pages become an empty text.
 */
const citationFields = ({ pages, noAuthor, noYear }: PmNode['attrs']) => [
  { name: 'pages', label: 'الصفحات', value: pages ?? '' },
  yesNo('noAuthor', 'إخفاء المؤلف', noAuthor),
  yesNo('noYear', 'إخفاء السنة', noYear),
]

export async function editCitation(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  const selected = selectedCitation(editor)
  if (!selected) return
  const fields = citationFields(selected.node.attrs)
  const asked = await askAbout(context, selected.from, () => actions.dialogs.form('تعديل الاستشهاد', fields))
  if (!asked) return
  // The document may have changed while the dialog was open, so from here on `pos` counts and no
  // longer `selected.from`.
  const { pos } = asked
  const now = untouched(citationFields(editor.state.doc.nodeAt(pos)!.attrs))
  // Takes three states: the fields as shown, as answered and as they are now. This way a change
  // made elsewhere meanwhile is taken into account.
  const answer = dialogResult(untouched(fields), asked.answer, now)
  edit(editor, () => {
    const tr = editor.state.tr
      .setNodeAttribute(pos, 'pages', answer.pages.trim())
      .setNodeAttribute(pos, 'noAuthor', answer.noAuthor === 'yes')
      .setNodeAttribute(pos, 'noYear', answer.noYear === 'yes')
    // The selection must be made from `tr.doc`: ProseMirror refuses one that belongs to the
    // document before the steps.
    editor.view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, pos)))
    editor.view.focus()
  })
}

export function citationToText(editor: Editor): void {
  const selected = selectedCitation(editor)
  const text = selected && citationText(editor, selected.node.attrs)
  // Covers both no selected citation and one without text. The latter must stop here because
  // `schema.text` throws on an empty string.
  if (!text) return
  const { schema, tr } = editor.state
  const { from, to, node } = selected
  // The node's marks go to the text, so a bold citation stays bold.
  edit(editor, () => editor.view.dispatch(tr.replaceWith(from, to, schema.text(text, node.marks))))
}

export function setCitationStyle({ editor, actions }: EditorContext, citationStyle: CitationStyleId): void {
  edit(editor, () => {
    // The rows are written in the style that the screen has read.
    flushSync(() => actions.setLayout({ citationStyle }))
    // Without the flush above, React could render the new layout only after this line, and the
    // bibliography would be written in the former style.
    updateTables(editor, ['bibliography'])
  })
}

/**
 * Stores a source that was edited. Its citations follow a new tag in the same step of the history; where they may not,
 * it keeps the old one. Answers the tag that it has now.
 */
export function saveEdited(
  editor: Editor,
  ydoc: Y.Doc,
  made: CitationSource,
  seen: CitationSource,
): string | null {
  // Looked up by the old tag, since a new one isn't stored yet. Null tells the caller that the
  // source was removed in the meantime.
  const now = readSources(ydoc).find(({ tag }) => tag === seen.tag)
  if (!now) return null
  const source = dialogResult(seen, made, now)
  const oldTag = seen.tag
  let { tag } = source
  edit(editor, () => {
    const { doc, tr } = editor.state
    // Replacing a citation by one with other attributes keeps its size, so places found in `doc`
    // stay right throughout the loop. In a citation of several works only the matching tag
    // changes.
    for (const { node, pos } of placesOf(doc, 'citation'))
      if (tag !== oldTag && worksOf(node.attrs).some(work => work.tag === oldTag))
        tr.setNodeMarkup(
          pos,
          undefined,
          withTags(node.attrs, own => (own === oldTag ? tag : own)),
          node.marks,
        )
    if (tr.docChanged) {
      editor.view.dispatch(tr)
      // A refused transaction leaves the same document object in the state. The citations then
      // still say the old tag, so the source has to keep it as well. Without any citation to
      // change, this is skipped and the new tag holds.
      if (editor.state.doc === doc) tag = oldTag
    }
    // `oldTag` tells which stored source to replace, as `tag` may be new by now. It comes after
    // the citations because only their outcome settles the tag.
    writeSource(ydoc, { ...source, tag }, oldTag)
    followSources(editor)
  })
  return tag
}
