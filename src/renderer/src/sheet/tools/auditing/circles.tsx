// Circular references on screen: looked for in slices once the workbook is still, and shown in the status bar.

import { tr } from '../../../i18n'
import { circleSteps, type SheetCell } from '../../auditing'
import { type OpenListener, type SheetController, toolState, useWatch } from '../../commands'
import { inSlices } from '../../model/slices'
import { cellLabel } from './labels'

/** Long enough for the change to be painted first. */
const PAUSE = 100 // ms

/**
 * Kept per controller, so that the status bar and the `circular` command read the same result.
 */
const circles = toolState(() => ({ cells: [] as readonly SheetCell[] }))

export const circularOf = (ctl: SheetController): readonly SheetCell[] => circles.get(ctl).cells

/**
 * Runs for as long as the document is open; the function returned ends the timer, the search and
 * the listening.
 */
export const watchCircles: OpenListener = ctl => {
  let timer: ReturnType<typeof setTimeout>
  let search: AbortController | undefined
  const look = async () => {
    search = new AbortController()
    const cells = await inSlices(circleSteps(ctl.calc), search.signal)
    // No list means no result to keep. An empty list is stored only when it clears an earlier
    // finding.
    if (cells && (cells.length || circularOf(ctl).length)) circles.set(ctl, { cells })
  }
  const stop = () => {
    clearTimeout(timer)
    search?.abort()
  }
  // Each update starts the wait again and aborts a running search: after updates at 0 and 60 ms,
  // the search begins at about 160 ms.
  const restart = () => {
    stop()
    timer = setTimeout(look, PAUSE)
  }
  // The first search does not wait for a change.
  restart()
  ctl.book.ydoc.on('update', restart)
  return () => {
    stop()
    ctl.book.ydoc.off('update', restart)
  }
}

export function CircularStatus() {
  const first = useWatch(ctl => {
    const [cell] = circularOf(ctl)
    return cell && cellLabel(ctl, cell)
  })
  if (!first) return null
  return (
    <span className="status-error">
      {tr('مراجع دائرية')}:{' '}
      <bdi dir="ltr" translate="no">
        {first}
      </bdi>
    </span>
  )
}
