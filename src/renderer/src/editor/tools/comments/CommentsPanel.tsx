// The Comments pane: the threads in the order of their text.

import { useEffect, useMemo, useRef } from 'react'
import { tr } from '../../../i18n'
import { Near } from '../../../ui'
import { type PaneProps, useFollow } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import { placedThreads, threadAt } from '../../review/threads'
import { ReviewPane, WideButton } from '../reviewPane/ReviewPane'
import { CommentCard } from './CommentCard'
import { addComment } from './commands'
import { useThreads } from './useThreads'

/**
 * Draws the pane that lists the comment threads found in the text and marks the one at the
 * selection. Threads come from the shared document through useThreads, text and selection from the
 * editor; placedThreads joins them into ranges, and both the list and the current thread are
 * derived from those.
 */
const CARD_HEIGHT = 140 // px, roughly
const FIRST_CARDS = 6

export function CommentsPanel({ onClose, ...context }: PaneProps) {
  const { editor, actions } = context
  const threads = useThreads(actions.ydoc)
  const { doc, selection } = useFollow(editor, ({ state }) => ({
    doc: state.doc,
    selection: state.selection,
  }))
  // Moving the caret leaves doc and threads the same objects, so the threads are placed again only
  // when the text or a thread has changed.
  const placed = useMemo(() => placedThreads(doc, threads), [doc, threads])
  const exact = placed.find(({ from, to }) => from === selection.from && to === selection.to)
  // A thread whose range is exactly the selection goes before whatever threadAt finds there, which
  // settles the choice when threads overlap.
  const current = (exact?.thread ?? threadAt(placed, selection))?.id
  const editable = useEditable(editor)

  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Runs when the current id changes, so typing within one thread does not pull back a list the
    // person has scrolled. A card already in full view stays where it is.
    if (current) list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [current])

  return (
    <ReviewPane title="التعليقات" icon="comment" closeLabel="إغلاق التعليقات" onClose={onClose}>
      <WideButton label="تعليق جديد" disabled={!editable} onClick={() => addComment(context)} />
      <div className="pane-body comment-list" ref={list}>
        {!placed.length && <p className="hint">{tr('لا توجد تعليقات. حدّد نصًا ثم أضف تعليقًا عليه.')}</p>}
        {placed.map(({ thread, text }, index) => (
          <Near key={thread.id} height={CARD_HEIGHT} now={index < FIRST_CARDS || thread.id === current}>
            {() => (
              <CommentCard
                {...context}
                thread={thread}
                quote={text}
                author={actions.reviewAuthor}
                current={thread.id === current}
              />
            )}
          </Near>
        ))}
      </div>
    </ReviewPane>
  )
}
