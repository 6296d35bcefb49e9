// The notes that stay shown beside their cells: the pinned ones, or all.

import { useMemo } from 'react'
import { type GridLayer, useWatch } from '../../commands'
import type { GridGeometry } from '../../grid'
import { unkey } from '../../model/address'
import { noteCells } from '../../model/notes'
import { objectClip } from '../../objects'
import { NoteBox } from '../entry'
import { shownNotes } from './notes'
import { activeKey } from './state'

/** Not in a hidden line, and not scrolled beneath the headers or the frozen lines. */
function isInView(geo: GridGeometry, r: number, c: number): boolean {
  const { x, y, w, h } = geo.box(r, c)
  if (!w || !h || y > geo.height) return false
  const clip = objectClip({ anchor: { r, c, dx: 0, dy: 0 }, w, h }, geo)
  return y >= clip.y - 2 && x + w > clip.x && x < clip.x + clip.w
}

export const NotesOverlay: GridLayer = ({ geo }) => {
  const shown = useWatch(ctl => {
    const { sheet, version, editing } = ctl
    const { all, pinnedNotes } = shownNotes.get(ctl)
    const cells = all ? noteCells(sheet) : pinnedNotes.get(sheet.id)
    // The active cell's note has a box of its own, but not during an edit.
    return cells && { sheet, version, cells, active: editing.edit ? '' : activeKey(ctl) }
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for what the sheet holds
  const inView = useMemo(
    () => [...(shown?.cells ?? [])].filter(cell => isInView(geo, ...unkey(cell))),
    [geo, shown?.cells, shown?.version],
  )
  return inView.map(cell => {
    const note = cell !== shown?.active && shown?.sheet.cells.get(cell)?.note
    const [r, c] = unkey(cell)
    return note && <NoteBox key={cell} geo={geo} r={r} c={c} note={note} pinned />
  })
}
