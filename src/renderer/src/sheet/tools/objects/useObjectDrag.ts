// The pointer on a floating object: it selects, and shows a move or resize that is written when it lets go.

import { type PointerEvent as Press, useCallback, useEffect, useRef, useState } from 'react'
import { type DragEnd, useDrag } from '../../../lib/drag'
import { type SheetController, useController } from '../../commands'
import type { GridGeometry } from '../../grid'
import { changeObjects, objectOf, objectRect, stackOf } from '../../objects'
import { type BoxChange, dropped, type Handle, moving, resizing } from '../../objects/dragging'
import { objectSelection, selectionIds, selectWithGroup, toggleObject } from './selection'

/**
 * A press first settles the selection, then starts a drag whose moves only fill a preview in React
 * state; the sheet is written once, when the drag ends as dropped. `select` decides whether a drag
 * may follow, and `onPress` fixes the ids that take part. The handlers of one press share
 * `change`, the latest result, which stays null until the pointer moves and so tells a click from
 * a drag.
 */
export type DragMode = 'move' | 'none' | Handle
export type OnPress = (event: Press, id: string, mode: DragMode) => void

export interface Preview {
  ids: ReadonlySet<string>
  change: BoxChange
}

/** Selects as a press does: a drag takes all along that are selected. False when none follows. */
function select(
  ctl: SheetController,
  { ctrlKey, metaKey, shiftKey }: Press,
  id: string,
  mode: DragMode,
): boolean {
  // A cell edit that cannot be committed ends the press here, with the selection as it was.
  if (!ctl.editing.commit('none')) return false
  ctl.focusGrid()
  const toggles = ctrlKey || metaKey || shiftKey
  // A plain press on a member of the selected group changes nothing yet, so that the whole group
  // can be dragged; `end` narrows the selection if it was only a click.
  if (toggles) toggleObject(ctl, id)
  else if (mode === 'none' || !objectSelection.get(ctl).group.includes(id)) selectWithGroup(ctl, id)
  return !toggles
}

export function useObjectDrag(geo: GridGeometry): { preview: Preview | null; onPress: OnPress } {
  const ctl = useController()
  const [preview, setPreview] = useState<Preview | null>(null)
  const pane = useRef(geo)
  const startDrag = useDrag()
  // Refreshed after each render, so that a drag under way reads the present scroll and zoom while
  // `onPress` keeps its identity.
  useEffect(() => {
    pane.current = geo
  })

  const onPress = useCallback<OnPress>(
    (press, id, mode) => {
      if (press.button !== 0) return
      press.stopPropagation()
      const { book, sheet } = ctl
      const object = objectOf(sheet, id)
      if (!select(ctl, press, id, mode) || mode === 'none' || !object) return
      // A handle resizes the pressed object alone, even when several are selected.
      const ids = new Set(mode === 'move' ? selectionIds(ctl) : [id])
      // Read again at the drop: an object deleted during the drag is no longer in the stack and is
      // not written back.
      const stored = () => stackOf(sheet).filter(([each]) => ids.has(each))
      const objects = stored().map(([, each]) => each)
      const from = objectRect(object, pane.current)

      const changeAt = ({ clientX, clientY }: PointerEvent): BoxChange => {
        // The wheel may have moved the sheet under the pointer since the press.
        const now = objectRect(object, pane.current)
        // With the pointer 30 px to the right, the object scrolled 20 px to the left and a zoom of
        // 2, this gives (30 + 20) / 2 = 25 sheet pixels.
        const x = (clientX - press.clientX + from.x - now.x) / pane.current.zoom
        const y = (clientY - press.clientY + from.y - now.y) / pane.current.zoom
        return mode === 'move' ? moving(objects, pane.current, x, y) : resizing(object, mode, x, y)
      }
      let change: BoxChange | null = null
      const show = (event: PointerEvent) => {
        change = changeAt(event)
        setPreview({ ids, change })
      }
      const end = (how: DragEnd) => {
        setPreview(null)
        const last = change
        if (how !== 'dropped' || ctl.sheet !== sheet) return
        if (!last && mode === 'move') selectWithGroup(ctl, id) // a click
        // A change whose values are all zero or otherwise falsy is not written.
        if (!last || !Object.values(last).some(Boolean)) return
        const places = stored().map(([each, old]) => [each, dropped(old, last, pane.current)] as const)
        ctl.apply('objects', () => changeObjects(book, sheet, places))
      }

      startDrag(press, { isClickable: mode === 'move', onMove: show, onEnd: end })
    },
    [ctl, startDrag],
  )
  return { preview, onPress }
}
