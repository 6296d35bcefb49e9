// The menu at a point of the window: of the grid, of a sheet's tab, or of a column's entries.

import { tr, trAs } from '../../i18n'
import { FloatingMenu } from '../../ui'
import { type SheetMenuCommand, useController, useSelected, useWatch } from '../commands'

export function OpenMenu() {
  const ctl = useController()
  const menu = useWatch(({ state }) => state.menu)
  const runOnCells = useSelected(menu?.about === 'cells' && menu)
  if (!menu) return null
  const close = () => {
    ctl.set({ menu: null })
    ctl.focusGrid()
  }
  const choose = (item: SheetMenuCommand) => {
    close()
    runOnCells(item.run)
  }
  return (
    <FloatingMenu x={menu.x} y={menu.y} label={tr('القائمة')} onClose={close}>
      {menu.items.map((item, index) =>
        item === 'separator' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a menu stays as it was opened
          <div key={index} className="menu-line" />
        ) : (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            key={index}
            type="button"
            role="menuitem"
            className="menu-item sheet-menu-item"
            data-ar={item.own ? undefined : item.label}
            disabled={item.disabled}
            onClick={() => choose(item)}
          >
            {item.color && <i style={{ backgroundColor: item.color }} />}
            {item.own ? (
              <span dir="auto">{item.label}</span>
            ) : (
              <span data-en={item.en}>{trAs(item.label, item.en)}</span>
            )}
            {item.shortcut && (
              <kbd>
                <bdi dir="ltr">{item.shortcut}</bdi>
              </kbd>
            )}
          </button>
        ),
      )}
    </FloatingMenu>
  )
}
