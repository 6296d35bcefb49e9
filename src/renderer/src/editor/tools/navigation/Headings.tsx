// The headings of a document as a tree: folded, gone to, and dragged with their sections.

import type { Editor } from '@tiptap/core'
import { type DragEvent, memo, useEffect, useMemo, useRef, useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { takesDrops } from '../../../lib/drag'
import { Icon, stop } from '../../../ui'
import { useFollow } from '../../actions'
import { edit } from '../../actions/edit'
import { type FollowedNodes, followNodes, onMoves } from '../../positions'
import { goTo, headingsOf, moveSection } from '../../view'

/**
 * Draws the document's headings as an indented list whose rows can be folded, opened and dragged.
 * The rows come from the followed document, but each knows only its index; the shared handlers
 * turn that index into a position in the state of the moment when an event fires. Folded positions
 * are owned by the caller through useFolded and mapped through edits. A drag lives in a ref from
 * its start until a drop, its end or an unmount clears it.
 */
const INDENT = 14 // px for each level
/** No text: dropped on the page, it would be typed there. */
const DRAG_TYPE = 'application/x-quorvel-heading'

/** Rows say their place in the list. Positions move with every key, and would draw all of them anew. */
interface RowEvents {
  open: (index: number) => void
  fold: (index: number) => void
  drag: (index: number) => void
  /**
   * True only while a heading of this list is being dragged. The row then cancels the dragover
   * event, which is how a browser is told that a drop is allowed here.
   */
  over: (index: number) => boolean
  drop: (index: number) => void
  end: () => void
}

interface RowProps {
  index: number
  text: string
  level: number
  isCurrent: boolean
  isUnderDrag: boolean
  /** Absent: it has no heading under it. */
  isFolded?: boolean
  canDrag: boolean
  on: RowEvents
}

/**
 * Every prop but `on` is a string, number or boolean, and `on` stays the same object while the
 * editor does. So typing in a paragraph redraws no row, and moving the caret redraws only the rows
 * whose isCurrent changes.
 */
const Row = memo(({ index, text, level, isCurrent, isUnderDrag, isFolded, canDrag, on }: RowProps) => (
  <li
    className="pane-line nav-heading"
    style={{ paddingInlineStart: INDENT * (level - 1) }}
    data-drop={isUnderDrag || undefined}
    draggable={canDrag}
    onDragStart={({ dataTransfer }) => {
      dataTransfer.setData(DRAG_TYPE, text)
      dataTransfer.effectAllowed = 'move'
      on.drag(index)
    }}
    {...takesDrops((event: DragEvent) => on.over(index) && event.preventDefault())}
    onDrop={event => {
      event.preventDefault()
      on.drop(index)
    }}
    onDragEnd={on.end}
  >
    {isFolded === undefined ? (
      <span className="nav-fold" />
    ) : (
      <button
        type="button"
        className="icon-btn nav-fold"
        translate="no"
        aria-label={trWith(isFolded ? 'توسيع {0}' : 'طي {0}', text)}
        aria-expanded={!isFolded}
        onMouseDown={stop}
        onClick={() => on.fold(index)}
      >
        <Icon name={isFolded ? 'chevron-end' : 'chevron-down'} size={14} />
      </button>
    )}
    <Icon name="grip" size={14} />
    <button
      type="button"
      className="pane-row"
      dir="auto"
      aria-current={isCurrent}
      onClick={() => on.open(index)}
    >
      {text.trim() || tr('(عنوان فارغ)')}
    </button>
  </li>
))

/** The positions of the folded headings, which follow every edit. The pane holds them while its tabs change. */
export function useFolded(editor: Editor) {
  const [folded, setFolded] = useState<readonly number[]>([])
  // The effect depends on this flag and not on the list, so it subscribes at the first fold and
  // unsubscribes after the last, not at every change between.
  const hasAny = folded.length > 0
  useEffect(() => {
    if (!hasAny) return
    // Mapping with 1 ties a position to what follows it: with a fold at 10, inserting 4 positions
    // there moves it to 14, still before its heading. When what follows was deleted, the fold is
    // dropped.
    return onMoves(editor, mapping =>
      setFolded(before =>
        before.map(pos => mapping.mapResult(pos, 1)).flatMap(to => (to.deletedAfter ? [] : to.pos)),
      ),
    )
  }, [editor, hasAny])
  return { folded, setFolded }
}

interface HeadingsProps extends ReturnType<typeof useFolded> {
  editor: Editor
  canMove: boolean
}

export function Headings({ editor, canMove, folded, setFolded }: HeadingsProps) {
  const { doc, caret } = useFollow(editor, ({ state }) => ({ doc: state.doc, caret: state.selection.from }))
  const headings = useMemo(() => headingsOf(doc), [doc])
  // `pos` stays as it was when the drag began; `nodes` tells where that heading is after later
  // edits.
  const dragged = useRef<{ pos: number; nodes: FollowedNodes } | null>(null)
  const [underDrag, setUnderDrag] = useState<number | null>(null)

  const on = useMemo<RowEvents>(() => {
    // An index past the end of the present list gives undefined, and `at` then does nothing.
    const posOf = (index: number): number | undefined => headingsOf(editor.state.doc)[index]?.pos
    const at = (act: (pos: number) => void) => (index: number) => {
      const pos = posOf(index)
      if (pos !== undefined) act(pos)
    }
    // May run at any time, also twice for one drag: after a drop the browser still sends dragend.
    const end = () => {
      dragged.current?.nodes.stop()
      dragged.current = null
      setUnderDrag(null)
    }
    return {
      open: at(pos => goTo(editor, pos)),
      fold: at(pos =>
        setFolded(all => (all.includes(pos) ? all.filter(other => other !== pos) : [...all, pos])),
      ),
      drag: at(pos => {
        // An earlier drag that never ended must stop following before its ref is overwritten.
        end()
        dragged.current = { pos, nodes: followNodes(editor) }
      }),
      over: index => {
        if (dragged.current) setUnderDrag(index)
        return !!dragged.current
      },
      drop: at(target => {
        // Has to come before end(), which stops the following and empties the ref.
        const from = dragged.current?.nodes.find(dragged.current.pos)
        end()
        // If the dragged heading was deleted meanwhile, no heading matches and nothing moves.
        const heading = headingsOf(editor.state.doc).find(({ pos }) => pos === from)
        if (heading) edit(editor, () => moveSection(editor, heading, target))
      }),
      end,
    }
  }, [editor, setFolded])
  useEffect(() => on.end, [on])

  if (!headings.length)
    return <p className="hint">{tr('لا توجد عناوين. استخدم أنماط العناوين لتظهر هنا.')}</p>
  // The last heading at or before the caret. Above the first heading this is -1, which marks no
  // row.
  const current = headings.findLastIndex(({ pos }) => pos <= caret)
  // Works because the rows are visited in document order. A folded heading at 0 with its end at 20
  // hides those at 4 and 8, while one at 20 is shown. A hidden heading returns before its own fold
  // is looked at, so that fold is kept for when it shows again.
  let hiddenUntil = 0
  return (
    <ul className="nav-headings">
      {headings.map(({ pos, end, level, text }, index) => {
        if (pos < hiddenUntil) return null
        // There is something to fold only if the next heading starts before this section ends. For
        // the last heading the comparison is with undefined, which is false, so it gets no button.
        const isFolded = headings[index + 1]?.pos < end ? folded.includes(pos) : undefined
        if (isFolded) hiddenUntil = end
        const row = { index, text, level, isFolded, on }
        return (
          <Row
            // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place in the list
            key={index}
            {...row}
            canDrag={canMove}
            isCurrent={index === current}
            isUnderDrag={index === underDrag}
          />
        )
      })}
    </ul>
  )
}
