// The Reviewing Pane: every tracked change, to find, accept or reject.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { CSSProperties } from 'react'
import { tr, trWith, whenOf } from '../../../i18n'
import { IconButton, stop, VirtualList } from '../../../ui'
import { type PaneProps, useFollow } from '../../actions'
import { edit } from '../../actions/edit'
import { useEditable } from '../../actions/useEditable'
import { collectRevisions, type Revision, type RevisionKind, resolveRevisions } from '../../review'
import { placedThreads } from '../../review/threads'
import { authorColor } from '../../schema'
import { useThreads } from '../comments/useThreads'
import { ReviewPane } from '../reviewPane/ReviewPane'
import { showRange } from '../reviewPane/show'
import { authorName, KIND_NAMES, revisionText } from './revisionWords'

/**
 * Lists the tracked changes with their totals, and lets the user go to, accept or reject each one.
 * ReviewingPane follows the document and the selection, collects the revisions at each drawing,
 * and gives VirtualList a function that draws a row by its index. Each row also receives the
 * document its revision was read from, on which its verdicts depend. Row heights are fixed for
 * each layout, since the list takes one height for all rows.
 */
const ROW_HEIGHT = { vertical: 104, horizontal: 38 } // px

/**
 * The icon doubles as the key of the button, so the two must differ.
 */
const VERDICTS = [
  { accept: true, icon: 'check', name: 'قبول هذا التغيير', title: 'قبول' },
  { accept: false, icon: 'close', name: 'رفض هذا التغيير', title: 'رفض' },
] as const

export function ReviewingPane({ editor, actions, onClose }: PaneProps) {
  const { doc, from } = useFollow(editor, ({ state }) => ({ doc: state.doc, from: state.selection.from }))
  // The revisions are read from the same doc that the rows receive, so their positions fit it.
  const revisions = collectRevisions(doc)
  const comments = placedThreads(doc, useThreads(actions.ydoc)).length
  // Any protection mode takes the verdicts away, even one under which the editor can still be
  // edited. Protection of formatting alone does not.
  const canResolve = useEditable(editor) && !actions.layout.protection.mode
  const lying = actions.review.paneHorizontal ? 'horizontal' : 'vertical'
  const count = (kind: RevisionKind) => revisions.filter(revision => revision.kind === kind).length
  // Both ends count as inside, and the last match wins: with revisions at 5 to 9 and 9 to 12, a
  // selection starting at 9 makes the second current. Without a match the index is -1 and no row
  // is marked.
  const current = revisions.findLastIndex(revision => revision.from <= from && from <= revision.to)
  // The order must match the placeholders {0} to {4} in the sentence below. The first figure
  // counts revisions of every kind and leaves out the comments, which come last.
  const figures = [revisions.length, count('ins'), count('del'), count('format'), comments]
  return (
    <ReviewPane title="جزء المراجعة" icon="reviewing-pane" className={lying} onClose={onClose}>
      <p className="hint" translate="no">
        {trWith('{0} مراجعة: إدراج {1}، حذف {2}، تنسيق {3}، تعليقات {4}', ...figures)}
      </p>
      {!revisions.length && <p className="hint">{tr('لا توجد تغييرات متعقَّبة في هذا المستند.')}</p>}
      <VirtualList
        className="pane-body"
        count={revisions.length}
        rowHeight={ROW_HEIGHT[lying]}
        current={current}
      >
        {index => (
          <RevisionRow
            editor={editor}
            doc={doc}
            revision={revisions[index]}
            current={index === current}
            canResolve={canResolve}
          />
        )}
      </VirtualList>
    </ReviewPane>
  )
}

interface RevisionRowProps {
  editor: Editor
  doc: PmNode // that the revision was read from
  revision: Revision
  current: boolean
  /**
   * When false, the buttons for the verdicts are left out altogether, not just disabled.
   */
  canResolve: boolean
}

/**
 * A verdict acts on the positions in its revision, so resolve first compares documents. Comparing
 * by identity is enough, because ProseMirror never alters a document in place: any change to the
 * text makes a new object. A press on an outdated row then does nothing, and the next drawing
 * brings a row with fresh places.
 */
function RevisionRow({ editor, doc, revision, current, canResolve }: RevisionRowProps) {
  const { kind, author, date } = revision
  // Rows are drawn after the text: for a moment they may tell of places that have moved.
  const resolve = (accept: boolean) =>
    editor.state.doc === doc && edit(editor, () => resolveRevisions(editor, [revision], accept))
  return (
    <div
      className="revision-row"
      data-kind={kind}
      aria-current={current || undefined}
      style={{ '--rev': authorColor(author) } as CSSProperties}
    >
      <header>
        <b dir="auto">{authorName(author)}</b>
        <span className="hint">{tr(KIND_NAMES[kind])}</span>
      </header>
      <button
        type="button"
        className="revision-text"
        onMouseDown={stop}
        onClick={() => showRange(editor, revision)}
      >
        <span dir="auto">{revisionText(doc, revision)}</span>
      </button>
      <footer>
        <time>{whenOf(date)}</time>
        {canResolve &&
          VERDICTS.map(({ accept, icon, name, title }) => (
            <IconButton
              key={icon}
              icon={icon}
              name={tr(name)}
              title={tr(title)}
              onClick={() => resolve(accept)}
            />
          ))}
      </footer>
    </div>
  )
}
