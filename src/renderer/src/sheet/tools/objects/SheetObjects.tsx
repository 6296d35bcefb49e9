// The layer of floating objects over the cells.

import { type MouseEvent, useEffect, useMemo, useState } from 'react'
import { stop } from '../../../ui'
import { type GridLayer, useController, useWatch } from '../../commands'
import type { GridGeometry } from '../../grid'
import { actionAllowed } from '../../model/protection'
import { picturesReady, shownObjects } from '../../objects'
import { cellArea, wheelGrid } from './cellArea'
import { ObjectFrame } from './ObjectFrame'
import { runsOf } from './runs'
import { objectSelection, selectWithGroup } from './selection'
import { useObjectDrag } from './useObjectDrag'
import './objects.css'

/** Up to so many runs are each kept as a bitmap while they scroll. */
const FEW_RUNS = 12
const GRIP_HEIGHT = 12

const idAt = ({ target }: MouseEvent) => (target as Element).closest<HTMLElement>('.sheet-object')?.dataset.id

const SETTLING = 200 // ms

function useIsScrolling({ rows, cols }: GridGeometry): boolean {
  const position = `${rows.scroll} ${cols.scroll}`
  const [settled, setSettled] = useState(position)
  useEffect(() => {
    const timer = setTimeout(setSettled, SETTLING, position)
    return () => clearTimeout(timer)
  }, [position])
  return position !== settled
}

export const SheetObjects: GridLayer = ({ geo }) => {
  const ctl = useController()
  const { sheet, version } = useWatch(({ sheet, version }) => ({ sheet, version }))
  const { selectedObj, group } = useWatch(objectSelection.get)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for what the sheet holds
  const stack = useMemo(() => shownObjects(sheet), [sheet, version])
  // A map out of sight is printed too, and a print that the browser begins cannot wait for the world to load.
  useEffect(() => {
    if (stack.length) void picturesReady([sheet])
  }, [sheet, stack])
  const members = useMemo(() => new Set(group), [group])
  const { preview, onPress } = useObjectDrag(geo)
  // Without a graphics card, blending with the cells halves the frame rate: it waits until all stands still.
  const isStill = !useIsScrolling(geo) && !preview
  if (!stack.length) return null

  const area = cellArea(geo)
  const runs = runsOf(stack, geo, preview)
  const onDoubleClick = (event: MouseEvent) => {
    const id = idAt(event)
    if (id) ctl.cmd.ins.editObject(id)
  }
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault()
    const id = idAt(event)
    if (id && ctl.editing.commit('none')) selectWithGroup(ctl, id)
  }
  return (
    <div
      key={sheet.id}
      className="sheet-objects"
      data-locked={!actionAllowed(sheet, 'objects') || undefined}
      style={area}
      onMouseDown={stop}
      onWheel={event => wheelGrid(ctl, event)}
      onDoubleClick={onDoubleClick}
      onContextMenu={onContextMenu}
    >
      {runs.map(({ id: runId, clip, x, y, blends, items }) => (
        <div
          key={runId}
          className="object-run"
          data-blends={(blends && isStill) || undefined}
          style={{ left: clip.x - area.left, top: clip.y - area.top, width: clip.w }}
        >
          <div
            style={{
              translate: `${x - clip.x}px ${y - clip.y}px`,
              willChange: runs.length <= FEW_RUNS ? 'translate' : undefined,
            }}
          >
            {items.map(({ id, object, box }) => (
              <ObjectFrame
                key={id}
                {...box}
                id={id}
                object={object}
                zoom={geo.zoom}
                mark={id === selectedObj ? 'selected' : members.has(id) ? 'member' : undefined}
                isDragged={!!preview?.ids.has(id)}
                isAtTop={id === selectedObj && y + box.y - clip.y < GRIP_HEIGHT}
                onPress={onPress}
              />
            ))}
          </div>
        </div>
      ))}
    </div>
  )
}
