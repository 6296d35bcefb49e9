// Tools for whole pages: each makes new bytes and is one step of the history.

import { type RefObject, useCallback, useRef, useState } from 'react'
import { bridge, type FileBytes } from '../../../../bridge'
import { trWith } from '../../i18n'
import {
  type Edits,
  expectPages,
  type HistoryAction,
  moveOrder,
  nextRev,
  type PdfHistory,
  type PdfSnap,
  remapEdits,
  remapPages,
  work,
} from '../../pdf'
import type { Dialogs } from '../../ui'
import { type Baked, blobOf } from './saving'
import { whichAreUnread } from './unread'
import type { StepToast } from './useStepToast'

/**
 * Runs the tools that change whole pages: turning, deleting, moving and inserting. Each gives
 * `pageTool` a function from the present snap to new bytes and the edits that still lie over them.
 * `pageTool` runs it alone, repeats it when the snap has changed meanwhile, and dispatches the
 * result as one 'replace' step. The choice before and after is stored in that step, which lets
 * `step` restore it on undo and redo.
 */
interface PageToolsProps {
  latest: RefObject<PdfHistory>
  dispatch: (action: HistoryAction) => void
  count: number
  selected: readonly number[]
  select: (pages: readonly number[]) => void
  canRun: boolean // the present bytes are shown, and they may change
  baked: (snap: PdfSnap) => Promise<Baked>
  keepBytes: (data: Blob) => Promise<Blob>
  info: Dialogs['info']
  tellStep: StepToast
}

/**
 * A tool that finds nothing to do answers null instead. Without `select` the choice stays as it
 * was.
 */
interface ToolResult {
  bytes: Uint8Array
  edits: Edits
  covered: readonly number[]
  select?: readonly number[]
}

const PDF = [{ name: 'PDF', extensions: ['pdf'] }]
const pause = () => new Promise(resolve => setTimeout(resolve, 30)) // the sign that work goes on is drawn first

const run = (from: number, count: number) => Array.from({ length: count }, (_none, i) => from + i)

export function usePageTools(props: PageToolsProps) {
  const { latest, dispatch, count, selected, select, canRun, baked, keepBytes, info, tellStep } = props
  const [working, setWorking] = useState(false)
  // A ref, because a second call before the next render would still see the old `working`.
  const isBusy = useRef(false)
  // Sorted in a copy, lowest first: the tools below read the first and last chosen page from its
  // ends.
  const chosen = [...selected].sort((a, b) => a - b)
  // New pages go in behind the last chosen one, or at the end when none is chosen: with pages 1
  // and 4 chosen, at 5.
  const place = chosen.length ? chosen.at(-1)! + 1 : count

  /** One at a time. Answers nothing when another is running. */
  const alone = useCallback(async (job: () => Promise<void>) => {
    if (isBusy.current) return
    isBusy.current = true
    setWorking(true)
    try {
      await job()
    } finally {
      isBusy.current = false
      setWorking(false)
    }
  }, [])

  /** The choice goes back and forth with the pages: else the next tool would take those that stand in their place. */
  const step = (type: 'undo' | 'redo') => {
    // `dispatch` renews `latest` at once, so the same ref gives the snap before and the one after.
    // The choice is stored in the snap that a tool made: undo leaves that snap, redo arrives at
    // it.
    const { cur: from } = latest.current
    dispatch({ type })
    const { cur: to } = latest.current
    const pages = type === 'undo' ? from.chosen?.before : to.chosen?.after
    // With an equal `rev` the pages are the same ones, and the present choice still fits them.
    if (pages && from.rev !== to.rev) select(pages)
  }

  /** `why` may say more of a failure. */
  const pageTool = (
    tool: (snap: PdfSnap) => Promise<ToolResult | null>,
    done?: string,
    why?: () => Promise<string | undefined>,
  ) => {
    if (!canRun) return
    return alone(async () => {
      try {
        await pause()
        let snap: PdfSnap
        let result: ToolResult | null
        // The tool may run several times for one click, so whatever it asks of the person must be
        // remembered between rounds, as `insertFiles` does.
        do {
          snap = latest.current.cur
          result = await tool(snap)
          if (!result) return
          // A text that is still being typed belongs to the pages as they were.
          if (document.activeElement?.matches('.pdf-text-editor'))
            (document.activeElement as HTMLElement).blur()
        } while (latest.current.cur !== snap) // something was edited meanwhile: it goes along
        const { bytes, edits, covered } = result
        const data = await keepBytes(new Blob([bytes as BlobPart]))
        const after = result.select ?? chosen
        const next = { data, edits, covered, rev: nextRev(), chosen: { before: chosen, after } }
        dispatch({ type: 'replace', snap: next })
        // Follows the dispatch, as these indexes count the new pages.
        if (result.select) select(after)
        if (done) tellStep(next, done, { label: 'تراجع', run: () => step('undo') })
      } catch (error) {
        if (error instanceof Error && error.message === 'last_page')
          return info('لا يمكن حذف كل الصفحات', 'يجب أن تبقى صفحة واحدة على الأقل في الملف.')
        console.error('[pdf]', error)
        await info(
          'تعذّر تعديل الصفحات',
          (await why?.().catch(() => undefined)) ??
            'لم نتمكن من تنفيذ هذا على صفحات الملف. قد يكون أحد الملفات محميًا أو تالفًا.',
        )
      }
    })
  }

  // Edits and covered pages are held by page index, so both must be renumbered with the map that
  // came with the new bytes, or they would land on other pages.
  const follow = (
    { edits, covered }: Pick<PdfSnap, 'edits' | 'covered'>,
    map: readonly (number | null)[],
  ) => ({
    edits: remapEdits(edits, map),
    covered: remapPages(covered, map),
  })

  const rotate = (turn: number) =>
    pageTool(async snap => {
      // Edits on a page that turns are written into the bytes first and turn with it. Baking takes
      // the whole snap, so no edit is left over afterwards, on the other pages either. When only
      // other pages have edits, these stay editable.
      const touched = [...snap.edits.values()].some(edit => chosen.includes(edit.page))
      const { data, covered } = touched ? await baked(snap) : snap
      const { bytes } = await work('rotatePages', [blobOf(data), chosen, turn])
      return { bytes, covered, edits: touched ? new Map() : snap.edits }
    })

  const remove = () =>
    pageTool(
      async snap => {
        // A value that was corrected there may show on the pages that stay.
        const isShared = [...snap.edits.values()].some(
          edit => chosen.includes(edit.page) && 'field' in edit && edit.field !== undefined,
        )
        // What is baked in must leave the edits, or it would be there twice.
        const written = isShared ? { ...(await baked(snap)), edits: new Map() } : snap
        const { bytes, map } = await work('deletePages', [blobOf(written.data), chosen])
        // Chooses the page that moves up into the gap, or the last one left: of 10 pages, deleting
        // 2 and 3 gives 2, deleting 8 and 9 gives min(8, 7) = 7.
        const next = Math.min(chosen[0]!, count - chosen.length - 1)
        return { bytes, ...follow(written, map), select: [next] }
      },
      chosen.length > 1 ? trWith('تم حذف {0} صفحة', chosen.length) : `تم حذف الصفحة ${chosen[0]! + 1}`,
    )

  const move = (pages: readonly number[], to: number) =>
    pageTool(async snap => {
      const order = moveOrder(count, pages, to)
      // A move that leaves every page in its place makes no step in the history.
      if (order.every((page, index) => page === index)) return null
      const { bytes, map } = await work('reorderPages', [snap.data, order])
      return { bytes, ...follow(snap, map), select: remapPages(pages, map).sort((a, b) => a - b) }
    })

  const moveBy = (step: number) => {
    if (!chosen.length) return
    // The first chosen page leads and the others close up behind it. Of 10 pages with 8 and 9
    // chosen, one step down asks for 9 but is held at 8, where both still fit.
    return move(chosen, Math.min(Math.max(chosen[0]! + step, 0), count - chosen.length))
  }

  const insertFiles = () => {
    let picked: FileBytes[] | undefined
    const insert = async (snap: PdfSnap) => {
      // Asked for once: a repeated round takes the same files, and `whichAreUnread` gets them too
      // after a failure.
      picked ??= (await bridge?.openFiles(PDF)) ?? []
      if (!picked.length) return null
      const files = picked.map(({ data }) => blobOf(data))
      const { bytes, map, added } = await work('insertFiles', [snap.data, place, files])
      await expectPages(files, added)
      // The added pages become the choice: two of them put in at 3 give 3 and 4.
      return { bytes, ...follow(snap, map), select: run(place, added) }
    }
    return pageTool(insert, 'تمت إضافة الصفحات', () => whichAreUnread(picked ?? []))
  }

  const insertBlank = () =>
    pageTool(async snap => {
      const { bytes, map } = await work('insertBlankPage', [snap.data, place])
      return { bytes, ...follow(snap, map), select: [place] }
    })

  const canChange = canRun && !working
  const actions = {
    turnLeft: () => rotate(-90),
    turnRight: () => rotate(90),
    moveUp: () => moveBy(-1),
    moveDown: () => moveBy(1),
    remove,
    insertFiles,
    insertBlank,
  }
  return { working, canChange, alone, chosen, move, step, actions }
}

export type PageTools = ReturnType<typeof usePageTools>
