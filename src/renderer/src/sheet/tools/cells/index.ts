// Cells, rows and columns of the selection: clearing, filling, inserting, deleting and sizing them.

import {
  type CellCommands,
  commandGroup,
  type KeyBinding,
  type MenuEntry,
  type Need,
  type SheetMenuItem,
  selectedSize,
} from '../../commands'
import { cellCount } from '../../model/address'
import { clear, fillDir, fillRange, toggleCheck } from './contents'
import { insert, remove, shiftedSize } from './shifting'

export { clearRanges } from './contents'
export { insertAt, removeAt } from './shifting'
export { SIZES } from './sizes'

/**
 * Picks the need by the kind of the command. Kinds that move cells, such as `cellsDown`, are
 * neither rows nor columns and get 'never'.
 */
const byAxis = (rows: Need, cols: Need) => (kind: string) =>
  kind === 'rows' ? rows : kind === 'cols' ? cols : 'never'

/**
 * Whole rows and columns can be inserted or removed for several areas at once; for the other kinds
 * `insert` and `remove` look only at the main range.
 */
const movesCells = (kind: string) => kind !== 'rows' && kind !== 'cols'

/**
 * `size` tells how many cells a command may touch, worked out from the same arguments as `run` and
 * before it.
 */
export const CELLS = commandGroup<CellCommands>({
  clear: {
    needs: 'cells',
    commits: true,
    isEntry: true,
    // Only stored cells are cleared, so selecting a whole sheet counts no more than its map holds.
    // The inner map of Yjs also keeps deleted keys, which makes this an upper bound.
    size: ctl => Math.min(selectedSize(ctl), ctl.sheet.cells._map.size),
    run: clear,
  },
  insert: {
    needs: byAxis('insertRows', 'insertColumns'),
    commits: true,
    onOneArea: movesCells,
    size: shiftedSize,
    run: insert,
  },
  remove: {
    needs: byAxis('deleteRows', 'deleteColumns'),
    commits: true,
    onOneArea: movesCells,
    size: shiftedSize,
    run: remove,
  },
  fill: { needs: 'cells', commits: true, isEntry: true, size: selectedSize, run: fillDir },
  fillRange: { needs: 'cells', commits: true, size: (_, _from, to) => cellCount(to), run: fillRange },
  toggleCheck: { needs: 'cells', isEntry: true, run: toggleCheck },
})

export const CELL_KEYS: readonly KeyBinding[] = [
  {
    keys: ['Space'],
    ignores: ['Shift'],
    // Elsewhere than on a cell with the check style, Space is not taken by this binding.
    when: ({ cmd }) => !!cmd.style.check,
    run: ({ cmd, sel }) => cmd.toggleCheck(sel.active.r, sel.active.c),
  },
  { keys: ['Ctrl+D'], ignores: ['Shift'], run: ({ cmd }) => cmd.fill('down') },
  { keys: ['Ctrl+R'], ignores: ['Shift'], run: ({ cmd }) => cmd.fill('right') },
  { keys: ['Ctrl+9'], run: ({ cmd }) => cmd.hide('rows', true) },
  { keys: ['Ctrl+Shift+9'], run: ({ cmd }) => cmd.hide('rows', false) },
  { keys: ['Ctrl+0'], run: ({ cmd }) => cmd.hide('cols', true) },
  { keys: ['Ctrl+Shift+0'], run: ({ cmd }) => cmd.hide('cols', false) },
  { keys: ['Delete'], ignores: ['Ctrl', 'Alt', 'Shift'], run: ({ cmd }) => cmd.clear('contents') },
]

/**
 * `hideKey` only builds the shortcut shown in the menu. The keys themselves are bound in
 * `CELL_KEYS`, and both must change together.
 */
const WORDS = {
  rows: { insert: 'إدراج صفوف', remove: 'حذف صفوف', size: 'ارتفاع الصف…', hideKey: '9' },
  cols: { insert: 'إدراج أعمدة', remove: 'حذف أعمدة', size: 'عرض العمود…', hideKey: '0' },
}

export const cellsMenu: MenuEntry = ({ cmd }, place) => {
  // A cell's menu offers both rows and columns, a heading's menu only its own axis.
  const axes = ({ row: ['rows'], col: ['cols'], cell: ['rows', 'cols'] } as const)[place]
  const items: SheetMenuItem[] = [
    'separator',
    ...axes.map(axis => ({ label: WORDS[axis].insert, run: () => cmd.insert(axis) })),
    ...axes.map(axis => ({ label: WORDS[axis].remove, run: () => cmd.remove(axis) })),
    { label: 'مسح المحتويات', run: () => cmd.clear('contents') },
    'separator',
  ]
  // Sizing and hiding need one definite axis, so a cell's menu ends here; past this point `axes`
  // has a single entry.
  if (place === 'cell') return items
  const [axis] = axes
  return [
    ...items,
    { label: WORDS[axis].size, run: () => cmd.askSize(axis) },
    { label: 'إخفاء', shortcut: `Ctrl+${WORDS[axis].hideKey}`, run: () => cmd.hide(axis, true) },
    { label: 'إظهار', shortcut: `Ctrl+Shift+${WORDS[axis].hideKey}`, run: () => cmd.hide(axis, false) },
  ]
}
