// One page of the Page Layout view: as it prints, under the selection and the strips of its header and footer.

import { type MouseEvent, useLayoutEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { fontsVersion, subscribeFonts } from '../../../fonts'
import { tr } from '../../../i18n'
import {
  areaAt,
  cellSelection,
  contextItems,
  fitResults,
  isOneCell,
  rangesOf,
  type SheetController,
  useController,
  useWatch,
} from '../../commands'
import { expandMerges } from '../../grid'
import { inRange, normalize } from '../../model/address'
import { paperOf } from '../../model/paper'
import type { CellPosition, CellRange } from '../../model/records'
import { boxesOf, cellAt, drawPage, type PagePlan, type PrintJob, planOf } from '../../print'
import { MarginStrip } from './MarginStrip'

/** A page that was made to fit more than this holds nothing that can be read, and would stop the window. */
const MOST_CELLS = 30_000

/**
 * Rows times columns, summed over the blocks: blocks of 1 by 10 and 50 by 10 make 510.
 */
const cellsOn = ({ blocks }: PagePlan) =>
  blocks.reduce((sum, { rows, cols }) => sum + rows.shown.length * cols.shown.length, 0)

function select(ctl: SheetController, { r, c }: CellPosition, extend: boolean): void {
  // A cell edit that cannot be committed keeps the selection as it is. `sheet` and `sel` are read
  // after the commit, so they are those that hold once it is done.
  if (!ctl.editing.commit('none')) return
  const { sheet, sel } = ctl
  // The corners are put in order before merges widen the range: from an anchor at row 5, column 3,
  // a press at row 2, column 1 must give rows 2 to 5 and columns 1 to 3. The range is used only
  // when extending, which keeps the anchor as the active cell.
  const range = expandMerges(sheet, normalize({ top: sel.anchor.r, left: sel.anchor.c, bottom: r, right: c }))
  ctl.select(extend ? { active: sel.anchor, anchor: sel.anchor, range } : cellSelection(sheet, r, c), false)
  ctl.focusGrid()
}

export function Paper({ job, index }: { job: PrintJob; index: number }) {
  const ctl = useController()
  // The same plan serves the drawing, the search for the cell under the pointer and the selection
  // marks, so all three agree on where cells lie.
  const plan = useMemo(() => planOf(job, index), [job, index])
  const isDrawn = cellsOn(plan) <= MOST_CELLS
  const fonts = useSyncExternalStore(subscribeFonts, fontsVersion)
  const holder = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: texts are measured again when a font arrives
  useLayoutEffect(() => {
    // The page is built outside React and replaces whatever the holder had. With too many cells it
    // is drawn without its blocks, and the note below takes their place.
    holder.current?.replaceChildren(drawPage(job, isDrawn ? plan : { ...plan, blocks: [] }))
    // Runs after the drawing. `splice(0)` hands over the list and empties it in one step, so the
    // job, which all pages share, does not pass the same entries on twice.
    fitResults(ctl, job.sheet, job.cut.splice(0))
  }, [ctl, job, plan, isDrawn, fonts])

  const { w, h } = paperOf(job.setup)
  // The measured rectangle includes the zoom, so distances are scaled back to paper pixels. A
  // paper 800 wide shown at 400 turns 100 px on screen into 200. The width serves for both axes
  // because the zoom is the same in both.
  const cellUnder = ({ clientX, clientY, currentTarget }: MouseEvent) => {
    const { left, top, width } = currentTarget.getBoundingClientRect()
    return cellAt(job, plan, ((clientX - left) * w) / width, ((clientY - top) * w) / width)
  }
  const onPress = (event: MouseEvent) => {
    event.preventDefault()
    const cell = cellUnder(event)
    // A press of another button inside the selection leaves it alone, so that the menu applies to
    // all of it; outside, it first selects the cell under it.
    if (!cell || (event.button && inRange(ctl.sel.range, cell.r, cell.c))) return
    // Pointing has to be asked about first, because `select` would commit the edit that is waiting
    // for a reference.
    if (ctl.editing.pointing) ctl.editing.point(areaAt(job.sheet, cell), 'click')
    else select(ctl, cell, event.shiftKey)
  }
  // The browser's own menu is held back over the whole page, but ours opens only over a cell.
  const onMenu = (event: MouseEvent) => {
    event.preventDefault()
    if (cellUnder(event)) ctl.openMenu(event.clientX, event.clientY, contextItems(ctl, 'cell'))
  }
  return (
    <div className="paper" style={{ height: h }}>
      <div
        ref={holder}
        className="paper-cells"
        onMouseDown={onPress}
        onDoubleClick={event => cellUnder(event) && !ctl.editing.edit && ctl.editing.start(null, 'edit')}
        onContextMenu={onMenu}
      />
      {isDrawn ? (
        <Selection plan={plan} />
      ) : (
        <p className="paper-note">
          {tr('خلايا هذه الصفحة أصغر من أن تُعرض. زد عدد الصفحات في «احتواء الحجم».')}
        </p>
      )}
      <MarginStrip job={job} index={index} side="header" />
      <MarginStrip job={job} index={index} side="footer" />
    </div>
  )
}

function Selection({ plan }: { plan: PagePlan }) {
  const { sheet, sel } = useWatch(({ sheet, sel }) => ({ sheet, sel }))
  // A range can have several boxes on a page or none at all, hence the flattening before the boxes
  // are numbered.
  const marks = (className: string, ranges: CellRange[]) =>
    ranges
      .flatMap(range => boxesOf(plan, range))
      .map(({ x, y, w, h }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: boxes have nothing but their place
        <i key={i} className={className} style={{ left: x, top: y, width: w, height: h }} />
      ))
  // A single cell gets just the mark of the active cell; the wider mark is for several areas or
  // more than one cell.
  const isSeveral = !!sel.areas?.length || !isOneCell(sheet, sel.range)
  return (
    <>
      {isSeveral && marks('paper-selected', rangesOf(sel))}
      {marks('paper-active', [areaAt(sheet, sel.active)])}
    </>
  )
}
