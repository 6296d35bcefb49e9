// What every pane of the grid is handed: what it draws, and what the pointer's requests do.

import { bridge } from '../../../../bridge'
import { isolate, trWith } from '../../i18n'
import { type CellEdit, contextItems, type SheetController } from '../commands'
import type { GridEvents, GridProps } from '../grid'
import { isOpenLink, PLACE_LINK, SAFE_LINK } from '../model/checks'
import { framesOf } from '../model/copiedCells'
import type { Sheet } from '../model/workbook'
import { isPicking } from '../tools/picking'

function followLink(ctl: SheetController, link: string): void {
  if (SAFE_LINK.test(link)) void bridge?.openExternal(link)
  if (!isOpenLink(link)) ctl.toast(trWith('لا يُفتح هذا الارتباط من هنا: {0}', isolate(link)))
  const place = PLACE_LINK.test(link) ? ctl.calc.block(link.slice(1), ctl.sheet) : null
  if (place) ctl.goTo(place.sheet.id, place.range.top, place.range.left)
}

type Content = Omit<GridProps, keyof GridEvents>

const additions = (ctl: SheetController): [string, unknown][] =>
  ctl.lists.gridProps.flatMap(addition => Object.entries(addition(ctl)))

export function gridContent(ctl: SheetController): Content {
  const { sheet, calc, version, filtered, sel, state } = ctl
  const { edit } = ctl.editing
  return {
    sheet,
    calc,
    version,
    filtered,
    sel,
    open: edit?.sheetId === sheet.id ? edit.sel.active : null,
    zoom: state.zoom,
    showFormulas: state.showFormulas,
    copied: state.clip ? framesOf(state.clip, sheet) : [],
    pointing: ctl.editing.pointing,
    typeIcons: sheet.field('typeIcons') !== false,
    ...Object.fromEntries(additions(ctl).filter(([, value]) => typeof value !== 'function')),
  } as Content
}

/** Made once for a screen: each reads the controller when it is called. */
export function gridEvents(ctl: SheetController): GridEvents {
  const { cmd, editing } = ctl
  /** The sheet on which the pointer went down. */
  let pressedOn: Sheet | null = null
  /** The formula before a reference was pointed at. */
  let pointedFrom: CellEdit | null = null
  const own: Omit<GridEvents, 'onFilterButton'> = {
    onSelect(sel, how) {
      const { sheet } = ctl
      if (how === 'click') pressedOn = sheet
      const isGone = pressedOn && pressedOn !== sheet
      if (how === 'end') pressedOn = null
      if (isGone || (!editing.pointing && !editing.commit('none'))) return
      // A press beside the cells of a formula has ended it, and with it the visit to this sheet.
      if (ctl.sheet !== sheet) return ctl.focusGrid()
      ctl.select(sel, false)
      if (how !== 'drag') ctl.focusGrid()
    },
    onPoint(range, how) {
      if (how === 'click') pointedFrom = editing.edit
      if (how !== 'givenUp') editing.point(range, how)
      else if (pointedFrom) editing.change(pointedFrom)
    },
    onEdit: () => void (isPicking(ctl) || editing.edit || editing.start(null, 'edit')),
    onFill: cmd.fillRange,
    onResize: cmd.resize,
    onContextMenu: (x, y, where) => ctl.openMenu(x, y, contextItems(ctl, where)),
    onLink: link => followLink(ctl, link),
    onToggleCheck: cmd.toggleCheck,
  }
  return {
    ...own,
    ...Object.fromEntries(additions(ctl).filter(([, value]) => typeof value === 'function')),
  } as GridEvents
}
