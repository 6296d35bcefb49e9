// One comment thread as a card, in the pane and beside the page.

import { memo, useRef } from 'react'
import * as Y from 'yjs'
import { tr, whenOf } from '../../../i18n'
import { useDraft } from '../../../lib/drafts'
import { goOnAnswering, useOrphaned } from '../../../lib/orphans'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { CommentRemark, IconButton, stop } from '../../../ui'
import type { EditorContext } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import type { CommentThread } from '../../review/comments'
import { locateComment, readThreads, writeThread } from '../../review/threads'
import { asOneStep } from '../../undo/steps'
import { showRange } from '../reviewPane/show'
import { deleteComments } from './commands'

interface CommentCardProps extends EditorContext {
  thread: CommentThread
  quote: string
  /** Who writes replies. */
  author: string
  current?: boolean
}

const LONGEST_QUOTE = 200

export const CommentCard = memo(function CommentCard(props: CommentCardProps) {
  const { editor, actions, thread, quote, author, current } = props
  const { id, resolved, replies } = thread
  const [reply, setReply] = useDraft(`reply:${id}`)
  const field = useRef<HTMLInputElement>(null)
  const sent = useRef<{ text: string; id: Y.ID }>(null)
  useOrphaned(field, actions.ydoc, () => {
    if (locateComment(editor, id)) return null
    // Whoever deleted the comment may not have seen the last reply.
    const isUnseen = !!sent.current && unconfirmedOf(actions.ydoc).has(sent.current.id)
    const text = isUnseen ? sent.current!.text : undefined
    let words = ''
    const onType = (typed: string) => {
      words = typed
      setReply(typed)
    }
    /** What was sent stands with the comment again: the field has only what came after it. */
    const leave = (onBack: () => number | undefined) => {
      const caret = onBack()
      const isThere = readThreads(actions.ydoc)
        .get(id)
        ?.replies.some(reply => reply.text === text)
      const before = isThere && words.startsWith(`${text}\n`) ? text!.length + 1 : 0
      if (before) setReply(words.slice(before))
      return caret && Math.max(0, caret - before)
    }
    /** The text tells it alone: a reply that the other had not seen has kept the thread. */
    const whenBack = (onBack: () => number | undefined) => {
      const stop = () => void editor.off('update', look)
      const look = () => {
        if (!locateComment(editor, id)) return
        stop()
        goOnAnswering(id, () => leave(onBack))
      }
      editor.on('update', look)
      return stop
    }
    return { message: 'حُذف هذا التعليق على جهاز آخر.', onType, text, whenBack }
  })
  const editable = useEditable(editor)
  const show = () => {
    const place = locateComment(editor, id)
    if (place) showRange(editor, place)
  }
  const write = (change: Partial<CommentThread>) =>
    asOneStep(editor, () => writeThread(actions.ydoc, { ...thread, ...change }))
  const send = () => {
    const text = reply.trim()
    if (!text) return
    const { clientID, store } = actions.ydoc
    sent.current = { text, id: Y.createID(clientID, Y.getState(store, clientID)) }
    write({ replies: [...replies, { author, text, createdAt: Date.now() }] })
    setReply('')
  }
  return (
    <article
      className="comment-card"
      data-resolved={resolved || undefined}
      aria-current={current || undefined}
    >
      <div className="pane-line">
        <button type="button" className="comment-quote" dir="auto" onMouseDown={stop} onClick={show}>
          {quote.slice(0, LONGEST_QUOTE)}
        </button>
        {editable && (
          <>
            <IconButton
              icon={resolved ? 'undo' : 'check'}
              name={tr(resolved ? 'إعادة فتح التعليق' : 'حل التعليق')}
              title={tr(resolved ? 'إعادة فتح' : 'حل')}
              onClick={() => write({ resolved: !resolved })}
            />
            <IconButton
              icon="trash"
              name={tr('حذف التعليق')}
              title={tr('حذف')}
              onClick={() => deleteComments({ editor, actions }, [id], 'تم حذف التعليق')}
            />
          </>
        )}
      </div>
      {[thread, ...replies].map(({ author, createdAt, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: replies only ever come at the end
        <CommentRemark key={index} author={author} when={whenOf(createdAt)} text={text} />
      ))}
      {/* A reply that is being typed stays when someone else resolves the comment. */}
      {editable && (!resolved || reply) && (
        <input
          ref={field}
          data-reply={id}
          aria-label={tr('رد على التعليق')}
          placeholder={tr('اكتب ردًا ثم Enter')}
          dir={reply ? 'auto' : undefined}
          value={reply}
          onChange={({ target }) => setReply(target.value)}
          onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && send()}
        />
      )}
    </article>
  )
})
