// The selection pane: the sheet's floating objects from the top down, to be selected, named, hidden and stacked.

import { memo } from 'react'
import { tr } from '../../../i18n'
import { IconButton, PaneHead, stop } from '../../../ui'
import {
  type HostedProps,
  type SheetController,
  type SidePane,
  useController,
  useWatch,
} from '../../commands'
import type { SheetObject } from '../../model/records'
import { changeObjects, stackOf } from '../../objects'
import { CommitInput } from './CommitInput'
import { kindOf, objectName } from './names'
import { selectionIds, selectObjects } from './selection'

/**
 * Lists the sheet's floating objects and turns what is done in a row into changes of their records
 * or of the selection. `stackOf` gives the order from the bottom up; a row's index in it makes the
 * default name and is where `step` starts, and the list is turned round only for display.
 * Renaming, hiding and stacking all pass through `write`, as one 'objects' change for however many
 * records are touched.
 */
const write = (ctl: SheetController, changes: Parameters<typeof changeObjects>[2]) =>
  ctl.apply('objects', () => changeObjects(ctl.book, ctl.sheet, changes))

/**
 * Without `hidden` each object gets undefined, which stands for shown here, as with the eye button
 * of a row.
 */
const hideAll = (ctl: SheetController, hidden?: true) =>
  write(
    ctl,
    stackOf(ctl.sheet).map(([id]) => [id, { hidden }]),
  )

/**
 * Numbers the whole stack anew from 1 instead of exchanging two values of `z`, because an object
 * may have no `z` yet.
 */
function step(ctl: SheetController, from: number, by: 1 | -1): void {
  const ids = stackOf(ctl.sheet).map(([id]) => id)
  // Past either end there is no neighbour, and nothing is written.
  if (!ids[from + by]) return
  // The inner `splice` runs first and takes the object out. For a, b, c with `from` 0 and `by` 1
  // that leaves b, c; put in at 1, it gives b, a, c.
  ids.splice(from + by, 0, ...ids.splice(from, 1))
  write(
    ctl,
    ids.map((id, i) => [id, { z: i + 1 }]),
  )
}

/**
 * The spoken name includes the object, since the same buttons stand in every row; the tooltip
 * needs only the action.
 */
const named = (label: string, object: string) => ({ name: `${tr(label)}: ${object}`, title: tr(label) })

interface RowProps {
  id: string
  object: SheetObject
  index: number
  isActive: boolean
}

const ObjectRow = memo(({ id, object, index, isActive }: RowProps) => {
  const ctl = useController()
  const name = objectName(object, index)
  const { hidden } = object
  const select = () => {
    // Typing in a cell has to be finished first. If it cannot be committed, the selection stays as
    // it was.
    if (hidden || !ctl.editing.commit('none')) return
    selectObjects(ctl, [id])
    ctl.focusGrid()
  }
  const rename = (typed: string) => {
    // A blank name is dropped. The comparison is repeated after trimming, so that spaces around a
    // default name do not store it as a real one.
    const text = typed.trim()
    if (text && text !== name) write(ctl, [[id, { name: text }]])
  }
  return (
    <li
      className="pane-line object-row"
      aria-current={isActive}
      data-hidden={hidden}
      onClick={({ target, currentTarget }) => target === currentTarget && select()}
    >
      <IconButton icon={kindOf(object).icon} {...named('تحديد', name)} disabled={hidden} onClick={select} />
      <CommitInput
        className="object-name"
        aria-label={tr('اسم الكائن')}
        value={name}
        onCommit={rename}
        onEnter={() => ctl.focusGrid()}
      />
      <IconButton icon="up" {...named('إلى الأمام', name)} onClick={() => step(ctl, index, 1)} />
      <IconButton icon="down" {...named('إلى الخلف', name)} onClick={() => step(ctl, index, -1)} />
      <IconButton
        icon={hidden ? 'eye-off' : 'eye'}
        {...named(hidden ? 'إظهار' : 'إخفاء', name)}
        onClick={() => write(ctl, [[id, { hidden: hidden ? undefined : true }]])}
      />
    </li>
  )
})

function SelectionPane({ onClose }: HostedProps<void>) {
  const ctl = useController()
  // `version` is not used below, but watching it draws the pane again when the content of the same
  // sheet changes.
  const { sheet } = useWatch(({ sheet, version }) => ({ sheet, version }))
  const selected = new Set(useWatch(selectionIds))
  // The index is taken before the rows are reversed: 0 is the bottom object, so the "up" button
  // adds 1.
  const rows = stackOf(sheet).map(([id, object], index) => (
    <ObjectRow key={id} id={id} object={object} index={index} isActive={selected.has(id)} />
  ))
  return (
    <aside className="side-pane" aria-label={tr('جزء التحديد')}>
      <PaneHead title="جزء التحديد" icon="selection-pane" onClose={onClose} />
      <div className="pane-body">
        <div className="pane-buttons">
          <button type="button" className="btn" onMouseDown={stop} onClick={() => hideAll(ctl)}>
            {tr('إظهار الكل')}
          </button>
          <button type="button" className="btn" onMouseDown={stop} onClick={() => hideAll(ctl, true)}>
            {tr('إخفاء الكل')}
          </button>
        </div>
        {rows.length ? (
          <ul>{rows.reverse()}</ul>
        ) : (
          <p className="hint">{tr('لا توجد كائنات في هذه الورقة.')}</p>
        )}
      </div>
    </aside>
  )
}

export const SELECTION_PANE: SidePane = { slot: 'side', View: SelectionPane }
