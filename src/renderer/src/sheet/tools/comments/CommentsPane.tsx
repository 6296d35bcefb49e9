// The comments pane: the sheet's threads, and the box that starts one on the active cell.

import { type KeyboardEvent, useEffect, useMemo, useRef } from 'react'
import { tr } from '../../../i18n'
import { useDraftField } from '../../../lib/drafts'
import { PaneHead } from '../../../ui'
import { type HostedProps, type SidePane, useController, useWatch } from '../../commands'
import { cellName, unkey } from '../../model/address'
import type { CellKey } from '../../model/records'
import { draftBox, threadAt, threadCells } from '../../model/threads'
import { forward, onMove } from '../../model/together/moves'
import { activeKey, writing } from './state'
import { post, ThreadCard } from './ThreadCard'

function CommentsPane({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const pane = useRef<HTMLElement>(null)
  const { wanted } = useWatch(writing.get)
  // The wish for the keyboard is used up once: it is cleared after the focus, even if no field was
  // found, so that the next one runs this effect again. The first match in the pane wins, and the
  // box for a new thread stands before the list.
  useEffect(() => {
    if (!wanted) return
    pane.current?.querySelector<HTMLElement>('textarea, [aria-current] > input')?.focus()
    writing.set(ctl, { wanted: false })
  }, [ctl, wanted])

  // Escape pressed in any field bubbles up to the pane and gives the keyboard back to the grid;
  // the pane stays open.
  return (
    <aside
      ref={pane}
      className="side-pane"
      aria-label={tr('التعليقات')}
      onKeyDown={({ key }) => key === 'Escape' && ctl.focusGrid()}
    >
      <PaneHead title="التعليقات" icon="comment" closeLabel="إغلاق" onClose={onClose} />
      <NewThread />
      <ThreadList />
    </aside>
  )
}

function NewThread() {
  const ctl = useController()
  const { sheet, cell } = useWatch(() => ({
    sheet: ctl.sheet.id,
    cell: !ctl.cmd.review.hasComment && activeKey(ctl),
  }))
  // There is no key here, so the same box serves one cell after another. What keeps their texts
  // apart is the draft, which is looked up by sheet and cell.
  return cell && <NewThreadBox sheet={sheet} cell={cell} />
}

/** What is typed and not sent belongs to its cell: it waits there, and goes along when the cell moves. */
function NewThreadBox({ sheet, cell }: { sheet: string; cell: CellKey }) {
  const ctl = useController()
  const field = useRef<HTMLTextAreaElement>(null)
  const [text, setText] = useDraftField(field, draftBox(sheet, cell))
  // Without a list of dependencies this subscribes anew after each render, so the listener knows
  // the present text and cell. With an old text it could follow a box that is empty by now.
  useEffect(() =>
    onMove(ctl.book.ydoc, (sheetId, move) => {
      // Only a cell with something typed is followed, and only on its own sheet. If a row inserted
      // above takes B5 to B6, B6 is selected and the box stays with its text; an empty box lets
      // the selection be.
      const to = text && sheetId === sheet && forward(move, cell)
      if (to && to !== cell) ctl.selectCell(...unkey(to))
    }),
  )
  const send = () => {
    // The text is cleared only once the thread is posted. If post refuses, the draft and the
    // keyboard stay where they are.
    if (!post(ctl, cell, text)) return
    setText('')
    ctl.focusGrid()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone remains a line break in the text; with Ctrl or Cmd it sends.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    send()
  }
  return (
    <div className="new-thread">
      <b>{cellName(...unkey(cell))}</b>
      <textarea
        ref={field}
        rows={3}
        dir={text ? 'auto' : undefined}
        aria-label={tr('ابدأ محادثة')}
        placeholder={tr('ابدأ محادثة')}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={onKeyDown}
      />
      <button type="button" className="btn primary" disabled={!text.trim()} onClick={send}>
        {tr('نشر')}
      </button>
    </div>
  )
}

function ThreadList() {
  const { sheet, version } = useWatch(({ sheet, version }) => ({ sheet, version }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for what the sheet holds
  const cards = useMemo(() => {
    // Holds the ids met so far in this pass. If A1 and C3 carry the same id, the card of A1 takes
    // the id as its key and that of C3 its cell, as React needs keys that differ among siblings.
    const ids = new Set<string>()
    return threadCells(sheet).map(cell => {
      const thread = threadAt(sheet, cell)!
      // By its id a card keeps the keyboard while rows move its thread; a file may hold an id twice.
      const key = ids.has(thread.id) ? cell : thread.id
      ids.add(thread.id)
      return <ThreadCard key={key} cell={cell} thread={thread} />
    })
  }, [sheet, version])
  return (
    <div className="pane-body comment-list">
      {cards.length ? cards : <p className="hint">{tr('لا توجد تعليقات في هذه الورقة.')}</p>}
    </div>
  )
}

export const COMMENTS_PANE: SidePane = { slot: 'side', View: CommentsPane }
