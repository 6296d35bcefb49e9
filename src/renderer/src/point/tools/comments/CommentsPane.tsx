// The comments pane: those of the current slide, oldest first, and the box for a new one.

import { type KeyboardEvent, useEffect, useRef } from 'react'
import { tr, trWith, whenOf } from '../../../i18n'
import { useDraftField } from '../../../lib/drafts'
import { CommentRemark, Icon, IconButton, PaneHead } from '../../../ui'
import type { PaneProps } from '../../commands'
import { MASTER_ID, newId, type SlideComment } from '../../model'
import { changeComments } from '../../review'
import { commentSlice } from './commands'
import './comments.css'

/**
 * Reopening takes the `done` key out instead of setting it to false, so a reopened comment has the
 * same shape as one that was never resolved.
 */
const toggled = ({ done, ...comment }: SlideComment): SlideComment =>
  done ? comment : { ...comment, done: true }

export function CommentsPane({ controller, onClose }: PaneProps) {
  const { index, deck, host } = controller
  // The master can be the current slide, but it takes no comments here. With null there is no
  // heading and no box, the hint stands alone, and `change` does nothing.
  const slide = controller.slide?.id === MASTER_ID ? null : controller.slide
  const body = useRef<HTMLDivElement>(null)
  // Takes a function from the old list to the new one, so adding, resolving and deleting all go
  // through `changeComments` with the id of the slide that is shown.
  const change = (how: Parameters<typeof changeComments>[2]) => slide && changeComments(deck, slide.id, how)
  const add = (text: string) => {
    // Added at the end, which is what keeps the oldest first: the list is drawn in its stored
    // order and is not sorted by `at`.
    change(list => [...list, { id: newId(), author: host.session.user.name, text, at: Date.now() }])
    // Waits a frame so that the new card can be drawn; measured at once, `scrollHeight` would
    // still be that of the list without it.
    requestAnimationFrame(() => body.current?.scrollTo({ top: body.current.scrollHeight }))
  }
  return (
    <aside className="side-pane slide-comments" aria-label={tr('تعليقات')}>
      <PaneHead title="تعليقات" icon="comment" onClose={onClose} />
      <div ref={body} className="pane-body comment-list">
        {slide && <h3>{trWith('الشريحة {0}', index + 1)}</h3>}
        {!slide?.comments?.length && <p className="hint">{tr('لا توجد تعليقات على هذه الشريحة.')}</p>}
        {slide?.comments?.map(comment => (
          <Card
            key={comment.id}
            comment={comment}
            onToggle={() => change(list => list.map(one => (one.id === comment.id ? toggled(one) : one)))}
            onDelete={() => change(list => list.filter(({ id }) => id !== comment.id))}
          />
        ))}
      </div>
      {slide && (
        <NewComment slideId={slide.id} focusTick={controller.slice(commentSlice).focusTick} onAdd={add} />
      )}
    </aside>
  )
}

interface CardProps {
  comment: SlideComment
  onToggle: () => void
  onDelete: () => void
}

function Card({ comment: { author, at, text, done }, onToggle, onDelete }: CardProps) {
  // An open comment gets no `data-resolved` at all. React would write a plain false as the text
  // "false", and a style rule that asks only for the attribute would match it.
  return (
    <article className="comment-card" data-resolved={done || undefined}>
      <CommentRemark author={author} when={whenOf(at)} text={text} />
      <div className="pane-line">
        <button type="button" className="link-btn" onClick={onToggle}>
          <Icon name="check" size={16} />
          {tr(done ? 'إعادة فتح' : 'تم الحل')}
        </button>
        <IconButton icon="trash" name={tr('حذف التعليق')} title={tr('حذف التعليق')} onClick={onDelete} />
      </div>
    </article>
  )
}

interface NewCommentProps {
  slideId: string
  /**
   * A counter whose value means nothing by itself: a change in it brings the caret back to the
   * box.
   */
  focusTick: number
  /**
   * Gets trimmed text that is never empty, as `post` sees to both.
   */
  onAdd: (text: string) => void
}

/** What is typed and not sent belongs to its slide, and waits there. */
function NewComment({ slideId, focusTick, onAdd }: NewCommentProps) {
  // The effect below runs on mount as well as on a new tick, so the box gets the focus both when
  // the pane opens and when it was open already.
  const box = useRef<HTMLTextAreaElement>(null)
  const [text, setText] = useDraftField(box, `comment:${slideId}`)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every tick asks for the focus again
  useEffect(() => box.current?.focus(), [focusTick])

  // Serves the button and the keyboard. The keyboard does not pass through the button's
  // `disabled`, so blank text has to be stopped here too.
  const post = () => {
    if (!text.trim()) return
    onAdd(text.trim())
    setText('')
    // A click on the button takes the focus away; this gives it back for the next comment.
    box.current?.focus()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone stays a line break in the box; only with Ctrl or Cmd does it send.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    post()
  }
  return (
    <div className="new-comment">
      <textarea
        ref={box}
        rows={3}
        dir={text ? 'auto' : undefined}
        aria-label={tr('تعليق جديد')}
        placeholder={tr('اكتب تعليقًا على هذه الشريحة')}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={onKeyDown}
      />
      <button type="button" className="btn primary" disabled={!text.trim()} onClick={post}>
        {tr('نشر')}
      </button>
    </div>
  )
}
