// One thread in the comments pane.

import { type KeyboardEvent, type MouseEvent, memo, useEffect, useRef } from 'react'
import { tr, uiLocale } from '../../../i18n'
import { useDraftField } from '../../../lib/drafts'
import { goOnAnswering, useOrphaned } from '../../../lib/orphans'
import { CommentRemark, IconButton, Near } from '../../../ui'
import { type SheetController, useController, useWatch } from '../../commands'
import { cellName, unkey } from '../../model/address'
import type { CellKey, SheetCommentThread } from '../../model/records'
import { shownText } from '../../model/text/cellText'
import { addMessage, deleteThread, threadAt, threadCells, toggleResolved } from '../../model/threads'
import { activeKey } from './state'

const times = new Intl.DateTimeFormat(uiLocale, { dateStyle: 'short', timeStyle: 'short' })
const CARD_HEIGHT = 130 // px, roughly

/** False when nothing was written: the words then stay in their box. */
export function post(ctl: SheetController, cell: CellKey, text: string): boolean {
  if (!text.trim()) return false
  const message = { author: ctl.screen.session.user.name || tr('أنا'), text, at: Date.now() }
  return !!ctl.apply('objects', () => {
    ctl.book.transact(() => addMessage(ctl.sheet, cell, message, 'last'))
    return true
  })
}

interface ThreadProps {
  cell: CellKey
  thread: SheetCommentThread
}

/** Follows the active cell by itself, so that a key draws two cards and not the list. */
export const ThreadCard = memo((props: ThreadProps) => {
  const isActive = useWatch(ctl => activeKey(ctl) === props.cell)
  return (
    <Near height={CARD_HEIGHT} now={isActive}>
      {() => <Card {...props} isActive={isActive} />}
    </Near>
  )
})

const named = (label: string) => ({ name: tr(label), title: tr(label) })

function Card({ isActive, ...props }: ThreadProps & { isActive: boolean }) {
  const ctl = useController()
  const { cell, thread } = props
  const [r, c] = unkey(cell)
  const value = useWatch(({ sheet, calc }) => shownText(sheet, calc, r, c))
  const card = useRef<HTMLElement>(null)
  useEffect(() => {
    if (isActive) card.current?.scrollIntoView({ block: 'nearest' })
  }, [isActive])

  const go = ({ target }: MouseEvent) => {
    if ((target as Element).closest('.icon-btn, input')) return
    ctl.goTo(ctl.sheet.id, r, c)
    // Words that the user has just marked are there to be copied.
    if (!getSelection()?.toString()) ctl.focusGrid()
  }
  const change = (how: typeof deleteThread) => {
    ctl.apply('objects', () => how(ctl.sheet, cell))
    ctl.focusGrid()
  }
  return (
    <article
      ref={card}
      className="comment-card"
      data-resolved={thread.resolved || undefined}
      aria-current={isActive || undefined}
      onClick={go}
    >
      <div className="pane-line">
        <button type="button" className="thread-cell">
          <b>{cellName(r, c)}</b>
          <bdi dir="auto">{value}</bdi>
        </button>
        <IconButton
          icon={thread.resolved ? 'undo' : 'check'}
          {...named(thread.resolved ? 'إعادة فتح' : 'حل المحادثة')}
          onClick={() => change(toggleResolved)}
        />
        <IconButton icon="trash" {...named('حذف المحادثة')} onClick={() => change(deleteThread)} />
      </div>
      {thread.items.map(({ author, at, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: messages have no ids, and no state
        <CommentRemark key={index} author={author} when={at > 0 ? times.format(at) : undefined} text={text} />
      ))}
      {thread.damaged && <p className="hint">{tr('في هذه المحادثة رسائل تالفة تعذّرت قراءتها.')}</p>}
      <ReplyBox {...props} />
    </article>
  )
}

function ReplyBox({ cell, thread: { id, resolved } }: ThreadProps) {
  const ctl = useController()
  const field = useRef<HTMLInputElement>(null)
  const [text, setText] = useDraftField(field, `reply:${id}`)
  const { book, sheet } = ctl
  /** Cut cells take their comments along to other sheets. */
  const isThere = () =>
    threadAt(sheet, cell)?.id === id ||
    book.sheets().some(each => threadCells(each).some(at => threadAt(each, at)?.id === id))
  useOrphaned(field, book.ydoc, () => {
    // With the sheet gone, its own notice has the words.
    if (book.sheet(sheet.id) !== sheet || isThere()) return null
    const whenBack = (onBack: () => number | undefined) => {
      const stop = ctl.subscribe(() => {
        if (!isThere()) return
        stop()
        goOnAnswering(id, onBack)
      })
      return stop
    }
    return { message: 'حُذف هذا التعليق على جهاز آخر.', onType: setText, whenBack }
  })
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault() // or the same key would press the button of a refusal's notice
    if (post(ctl, cell, text)) setText('')
  }
  // A reply that is being typed stays when someone else resolves the thread.
  if (resolved && !text) return null
  return (
    <input
      ref={field}
      data-reply={id}
      aria-label={tr('رد')}
      placeholder={tr('رد')}
      dir={text ? 'auto' : undefined}
      value={text}
      onChange={({ target }) => setText(target.value)}
      onKeyDown={onKeyDown}
    />
  )
}
