// The column beside the page: comment cards and balloons, level with their text. Only those near the view are drawn.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type CSSProperties, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { english, tr } from '../../../i18n'
import { type EditorContext, type ReviewOptions, surfaceOf, useFollow } from '../../actions'
import { follow } from '../../actions/follow'
import { collectRevisions, type Revision } from '../../review'
import { type PlacedThread, placedThreads } from '../../review/threads'
import { authorColor } from '../../schema'
import { CommentCard } from '../comments/CommentCard'
import { useThreads } from '../comments/useThreads'
import { columnOf, firstThat, stack, topOf } from './cardPlaces'
import { isShown } from './resolving'
import { revisionText } from './revisionWords'
import './review.css'

/**
 * Merges comment threads and revisions that have balloons into one list sorted by position, and
 * draws the slice of it that lies near the view. MarginCards picks the layout: SideColumn for the
 * 'across' and 'columns' surfaces, Column for the others. Both keep a [first, end) range in state
 * and, through useSettling, place the drawn cards and measure the range anew after each drawing,
 * scroll or resize. A changed range causes another drawing, so the loop rests once the measured
 * range equals the stored one.
 */
type Item = PlacedThread | Revision

/** Beside the page, for the column with its margins. It gives way down to the least where it would be cut off. */
const ROOM = { full: 290, least: 190 } // px

/**
 * Balloons exist only in the 'all' display and for revisions that are shown. A format change has
 * one unless balloons is 'inline', a deletion only when it is 'all', and other kinds never.
 */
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
  // Both kinds of item carry from, so one sort interleaves them. The columns cut contiguous ranges
  // out of this order and would draw the wrong cards without it.
  const items = useMemo(() => {
    const comments = commentsView === 'contextual' && review.comments ? placedThreads(doc, threads) : []
    const balloons = collectRevisions(doc).filter(revision => hasBalloon(review, revision))
    return [...comments, ...balloons].sort((a, b) => a.from - b.from)
  }, [doc, threads, review, commentsView])
  if (!items.length) return null
  const Shown = ['across', 'columns'].includes(surfaceOf(view)) ? SideColumn : Column
  return <Shown {...context} doc={doc} items={items} />
}

type ColumnProps = EditorContext & { doc: PmNode; items: readonly Item[] }

/**
 * The assertion holds only while the editor is mounted inside a .workspace element.
 */
const workspaceOf = ({ view }: Editor) => view.dom.closest<HTMLElement>('.workspace')!

/** After every drawing, and whenever the text may have moved on screen. */
function useSettling(editor: Editor, settle: () => void): void {
  // The listeners below are attached once per editor. Through this ref they call the settle of the
  // latest drawing, with its items and range, and not the one they were attached with.
  const latest = useRef(settle)
  latest.current = settle
  // Without a dependency list this runs after every drawing and before the browser paints, so new
  // cards are placed before they are seen.
  useLayoutEffect(settle)
  useEffect(() => {
    const again = () => latest.current()
    const workspace = workspaceOf(editor)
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
}

function Column({ items, ...context }: ColumnProps) {
  const { editor, actions } = context
  const column = useRef<HTMLDivElement>(null)
  // Nothing is drawn at first; the first settling measures where the items are and sets the real
  // range.
  const [[first, end], setRange] = useState([0, 0])
  const drawn = items.slice(first, end)

  useLayoutEffect(() => {
    const element = column.current!
    const room = element.closest<HTMLElement>('.page-room')!
    const workspace = room.parentElement!
    const makeRoom = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(workspace)
      const padding = Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight)
      // Screen pixels are divided by the zoom because the border multiplies by it again. A
      // workspace of 1400 with 40 of padding and a room of 1000 leaves 360: at zoom 1.25 that is
      // 288, at zoom 1 it is 360. clientWidth leaves out borders, so the border set below is not
      // counted as taken.
      const free = Math.floor((workspace.clientWidth - padding - room.clientWidth) / actions.zoom)
      // 360 free is capped at 290 and 240 stays 240, but 150 is under the least and gives the full
      // 290.
      const width = free < ROOM.least ? ROOM.full : Math.min(free, ROOM.full)
      room.style.borderLeftWidth = `calc(${width}px * var(--zoom))`
      element.style.setProperty('--room', `${width}px`)
    }
    // The mark and the border belong to the room, which outlives this column, so the cleanup has
    // to take both away when the last card goes.
    room.dataset.cards = ''
    makeRoom()
    const sizes = new ResizeObserver(makeRoom)
    sizes.observe(workspace)
    return () => {
      sizes.disconnect()
      delete room.dataset.cards
      room.style.borderLeftWidth = ''
    }
  }, [actions.zoom])
  useSettling(editor, () => {
    const element = column.current
    if (!element || editor.isDestroyed) return
    // Cards are placed first, since the check of the card above reads where they ended up.
    stack(element, editor.view, drawn)
    // The range reaches half a window beyond the view on both sides: with a height of 800, from
    // -400 to 1200.
    const near = firstThat(items, pos => topOf(editor.view, pos) >= -innerHeight / 2)
    const far = firstThat(items, pos => topOf(editor.view, pos) >= 1.5 * innerHeight)
    // Cards stay while their stack reaches into the view, however far above their text is.
    const above = element.children[Math.min(near, end) - first - 1]
    // With first 4, end 10 and near 7, the card looked at is child 2, which is item 6, the last
    // before near. While its bottom is below the window's top, the range still starts at 4. If
    // near is not past first, the index is negative, there is no such card, and near is taken.
    const start = above && above.getBoundingClientRect().bottom > 0 ? first : near
    // Setting the state only on a difference is what ends the loop of drawing and settling.
    if (start !== first || far !== end) setRange([start, far])
  })

  return (
    <div className="margin-cards" dir={english ? 'ltr' : 'rtl'} ref={column}>
      <Cards {...context} items={drawn} />
    </div>
  )
}

/** Where pages follow each other leftwards, the column stands beside the view and holds the cards of the text in it. */
function SideColumn({ items, ...context }: ColumnProps) {
  const { editor } = context
  const column = useRef<HTMLDivElement>(null)
  const [[first, end], setRange] = useState([0, 0])
  const [workspace, setWorkspace] = useState<HTMLElement>()
  const drawn = items.slice(first, end)

  // The portal needs a real element to go into, so nothing is drawn until this effect has found
  // the workspace and stored it.
  useEffect(() => setWorkspace(workspaceOf(editor)), [editor])
  useSettling(editor, () => {
    const element = column.current
    if (!element || !workspace || editor.isDestroyed) return
    // The aside is put beside the workspace and not inside it, so it has to copy the workspace's
    // top and height.
    Object.assign(element.parentElement!.style, {
      top: `${workspace.offsetTop}px`,
      height: `${workspace.offsetHeight}px`,
    })
    stack(element, editor.view, drawn)
    const view = workspace.getBoundingClientRect()
    // Later text lies further left. In a view from 300 to 1300, an item whose column starts at
    // 1310 comes before the range, and one whose column ends at 290 comes after it.
    const near = firstThat(items, pos => columnOf(editor.view, pos).left < view.right)
    const far = firstThat(items, pos => columnOf(editor.view, pos).right <= view.left)
    if (near !== first || far !== end) setRange([near, far])
  })

  if (!workspace) return null
  return createPortal(
    <aside className="side-cards">
      <div className="margin-cards" dir={english ? 'ltr' : 'rtl'} ref={column}>
        <Cards {...context} items={drawn} />
      </div>
    </aside>,
    workspace.parentElement!,
  )
}

/**
 * A balloon's key is made of its kind, start and author, so when its start moves it becomes a new
 * element, while a comment card keeps its element through its thread's id.
 */
function Cards({ doc, items, ...context }: ColumnProps) {
  return items.map(item =>
    'thread' in item ? (
      <CommentCard
        key={item.thread.id}
        {...context}
        thread={item.thread}
        quote={item.text}
        author={context.actions.reviewAuthor}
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
  )
}
