// The gallery of cell styles.

import { type CSSProperties, Fragment } from 'react'
import { tr, trAs } from '../../../i18n'
import { CommandMenu, Icon, Popover } from '../../../ui'
import { borderCss } from '../../cellLook'
import { useCommands, useWatch } from '../../commands'
import type { CellStyle } from '../../model/records'
import { CELL_STYLES } from './cellStyles'
import './styles.css'

/**
 * Paints the cell-style gallery inside a popover: the workbook's own styles when it has some, then
 * the built-in groups, then a row that starts a new style. A style is turned into CSS, so a button
 * previews the fill, colour, weight and borders it will give; size and number format are left out
 * of the preview. Clicking a style hands it to the applyLook command, while the small button
 * beside an own style removes it by name and leaves the popover open.
 */
const styleCss = ({ fill, color, b, i, bt, bb, bl, br }: CellStyle): CSSProperties => ({
  background: fill,
  color,
  fontWeight: b ? 700 : undefined,
  fontStyle: i ? 'italic' : undefined,
  borderTop: borderCss(bt),
  borderBottom: borderCss(bb),
  borderInlineStart: borderCss(bl),
  borderInlineEnd: borderCss(br),
})

export function CellStylesMenu() {
  return (
    <Popover icon={<Icon name="cell-styles" />} label="أنماط الخلايا" large>
      {close => <Gallery close={close} />}
    </Popover>
  )
}

function Gallery({ close }: { close: () => void }) {
  const { styles } = useCommands()
  // Watched, not read once, so that the list follows when a style is saved or removed. Names can
  // serve as keys because saving under a taken name replaces the earlier style.
  const custom = useWatch(ctl => ctl.cmd.styles.customStyles)
  // Takes the style first and gives back the click handler, so own and built-in buttons share one
  // path.
  const apply = (style: CellStyle) => () => {
    close()
    styles.applyLook(style)
  }
  return (
    <div className="cell-styles">
      {custom.length > 0 && <div className="menu-title">{tr('مخصص')}</div>}
      {custom.map(({ name, style }) => (
        <div key={name} className="own-cell-style">
          <button
            type="button"
            className="cell-style"
            title={name}
            style={styleCss(style)}
            onClick={apply(style)}
          >
            <span dir="auto">{name}</span>
          </button>
          <button
            type="button"
            className="icon-btn"
            aria-label={`${tr('حذف')} ${name}`}
            onClick={() => styles.removeCellStyle(name)}
          >
            <Icon name="close" size={12} />
          </button>
        </div>
      ))}
      {CELL_STYLES.map(({ group, items }) => (
        <Fragment key={group}>
          <div className="menu-title">{tr(group)}</div>
          {items.map(({ id, label, en, style }) => (
            <button
              key={id}
              type="button"
              className="cell-style"
              data-ar={label}
              style={styleCss(style)}
              onClick={apply(style)}
            >
              {trAs(label, en)}
            </button>
          ))}
        </Fragment>
      ))}
      <CommandMenu rows={['line', { label: 'نمط خلية جديد…', run: styles.newCellStyle }]} close={close} />
    </div>
  )
}
