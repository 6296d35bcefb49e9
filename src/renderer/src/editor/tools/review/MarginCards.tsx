// The column beside the page: comment cards and balloons, level with their text. Only those near the view are drawn.

import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { type CSSProperties, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { english, tr } from '../../../i18n'
import { type EditorContext, type ReviewOptions, surfaceOf, useFollow } from '../../actions'
import { follow } from '../../actions/follow'
import { collectRevisions, type Revision } from '../../review'
import { type PlacedThread, placedThreads } from '../../review/threads'
import { authorColor } from '../../schema'
import { CommentCard } from '../comments/CommentCard'
import { useThreads } from '../comments/useThreads'
import { elementAt } from '../reviewPane/show'
import { isShown } from './resolving'
import { revisionText } from './revisionWords'
import './review.css'

type Item = PlacedThread | Revision

const GAP = 8 // px

function hasBalloon(review: ReviewOptions, revision: Revision): boolean {
  if (review.display !== 'all' || !isShown(review, revision)) return false
  return revision.kind === 'format'
    ? review.balloons !== 'inline'
    : revision.kind === 'del' && review.balloons === 'all'
}

export function MarginCards(context: EditorContext) {
  const { editor, actions } = context
  const { review, commentsView, view } = actions
  const threads = useThreads(actions.ydoc)
  const doc = useFollow(editor, ({ state }) => state.doc)
  const items = useMemo(() => {
    const comments = commentsView === 'contextual' && review.comments ? placedThreads(doc, threads) : []
    const balloons = collectRevisions(doc).filter(revision => hasBalloon(review, revision))
    return [...comments, ...balloons].sort((a, b) => a.from - b.from)
  }, [doc, threads, review, commentsView])
  // Where text runs sideways, no card can stand beside its own.
  if (!items.length || ['across', 'columns'].includes(surfaceOf(view))) return null
  return <Column {...context} doc={doc} items={items} />
}

/** On screen. Text that is hidden stands where the text before it ends, or with its paragraph. */
function topOf(view: EditorView, place: number): number {
  const pos = Math.min(place, view.state.doc.content.size)
  for (const side of [1, -1]) {
    const { top, bottom } = view.coordsAtPos(pos, side)
    if (top || bottom) return top
  }
  let element = elementAt(view, pos)
  while (element && !element.getClientRects().length) element = element.parentElement
  return element?.getBoundingClientRect().top ?? 0
}

function firstBelow(view: EditorView, items: readonly Item[], edge: number): number {
  let [low, high] = [0, items.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (topOf(view, items[middle].from) < edge) low = middle + 1
    else high = middle
  }
  return low
}

/** Each card as near its text as those above allow. The column is scaled with the page. */
function stack(column: HTMLElement, view: EditorView, items: readonly Item[]): void {
  const { top, width } = column.getBoundingClientRect()
  const scale = width / column.offsetWidth || 1
  const cards = [...column.children] as HTMLElement[]
  let bottom = 0
  const tops = cards.map((card, i) => {
    const place = Math.max(bottom, (topOf(view, items[i].from) - top) / scale)
    bottom = place + card.offsetHeight + GAP
    return place
  })
  for (const [i, card] of cards.entries()) card.style.translate = `0 ${tops[i]}px`
}

function Column({ doc, items, ...context }: EditorContext & { doc: PmNode; items: readonly Item[] }) {
  const { editor, actions } = context
  const column = useRef<HTMLDivElement>(null)
  const [[first, end], setRange] = useState([0, 0])
  const drawn = items.slice(first, end)

  const settle = () => {
    const element = column.current
    if (!element || editor.isDestroyed) return
    stack(element, editor.view, drawn)
    const near = firstBelow(editor.view, items, -innerHeight / 2)
    const far = firstBelow(editor.view, items, 1.5 * innerHeight)
    // Cards stay while their stack reaches into the view, however far above their text is.
    const above = element.children[Math.min(near, end) - first - 1]
    const start = above && above.getBoundingClientRect().bottom > 0 ? first : near
    if (start !== first || far !== end) setRange([start, far])
  }
  const latest = useRef(settle)
  latest.current = settle

  useLayoutEffect(() => {
    const room = column.current!.closest<HTMLElement>('.page-room')!
    room.dataset.cards = ''
    return () => void delete room.dataset.cards
  }, [])
  useLayoutEffect(settle)
  useEffect(() => {
    const again = () => latest.current()
    const workspace = column.current!.closest('.workspace')!
    const sizes = new ResizeObserver(again)
    sizes.observe(workspace)
    sizes.observe(editor.view.dom)
    workspace.addEventListener('scroll', again, { passive: true })
    const stopFollowing = follow(editor, again)
    return () => {
      sizes.disconnect()
      workspace.removeEventListener('scroll', again)
      stopFollowing()
    }
  }, [editor])

  return (
    <div className="margin-cards" dir={english ? 'ltr' : 'rtl'} ref={column}>
      {drawn.map(item =>
        'thread' in item ? (
          <CommentCard
            key={item.thread.id}
            {...context}
            thread={item.thread}
            quote={item.text}
            author={actions.reviewAuthor}
          />
        ) : (
          <p
            key={`${item.kind} ${item.from} ${item.author}`}
            className="balloon"
            style={{ '--rev': authorColor(item.author) } as CSSProperties}
          >
            <b>{tr(item.kind === 'format' ? 'تنسيق:' : 'محذوف:')}</b>{' '}
            <span dir="auto">{revisionText(doc, item)}</span>
          </p>
        ),
      )}
    </div>
  )
}
