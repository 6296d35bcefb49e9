// The grid's context menus, put together from the listed entries.

import type { SheetController } from './controller'
import type { MenuPlace, SheetMenuItem } from './entries'

/** Without separators at the ends or in a row. */
export function contextItems(ctl: SheetController, place: MenuPlace): SheetMenuItem[] {
  const items = ctl.lists.menu.flatMap(entry => entry(ctl, place))
  return items.filter((item, i) => item !== 'separator' || (i > 0 && (items[i + 1] ?? item) !== 'separator'))
}

/** The window's point at the active cell's lower corner, where a menu starts; null while the cell is out of view. */
export function belowActiveCell({ grid, area, sel }: SheetController): { x: number; y: number } | null {
  const pane = area?.querySelector('[data-pane="main"]')?.getBoundingClientRect()
  const box = grid?.cellBox(sel.active.r, sel.active.c)
  if (!pane || !box || box.x > pane.width || box.y > pane.height || box.x + box.w < 0 || box.y + box.h < 0)
    return null
  return { x: pane.left + box.x + (document.dir === 'rtl' ? box.w : 0), y: pane.top + box.y + box.h }
}

/** For the keyboard's menu key. Of a long selection, whose active cell is out of view, it opens in the grid's corner. */
export function openCellMenu(ctl: SheetController): void {
  const pane = ctl.area?.getBoundingClientRect()
  const corner =
    belowActiveCell(ctl) ?? (pane && { x: document.dir === 'rtl' ? pane.right : pane.left, y: pane.top })
  if (corner) ctl.openMenu(corner.x, corner.y, contextItems(ctl, 'cell'))
}
