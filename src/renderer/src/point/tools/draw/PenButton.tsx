// One pen of the gallery. A click picks it; a click on the picked one opens its thicknesses and colours.

import type { MouseEvent } from 'react'
import { tr, trWith } from '../../../i18n'
import { Icon, Popover, SwatchGrid } from '../../../ui'
import { type InkPen, PEN_KINDS } from '../../ink'
import { MenuItem } from '../pickers'
import { PenGlyph } from './PenGlyph'

/**
 * `onChange` takes a patch of colour or width, so a change to one leaves the other as it was. The
 * kind and the id of a pen cannot be changed this way.
 */
interface PenButtonProps {
  pen: InkPen
  active: boolean
  onPick: () => void
  onChange: (patch: Partial<Pick<InkPen, 'color' | 'width'>>) => void
  onRemove: () => void
}

/**
 * Picking a thickness or colour does not call `close`, so several can be tried in a row. Only
 * removal is given `close`, as the pen and its menu then go away.
 */
function PenMenu({ pen, onChange, onRemove, close }: PenButtonProps & { close: () => void }) {
  const { widths, colors } = PEN_KINDS[pen.kind]
  // Shared by the thickness samples, which show the pen's present colour. A sample is two pixels
  // wider than the stroke and at most 22: width 4 gives 6, width 30 gives 22.
  const dot = { background: pen.color, opacity: pen.kind === 'highlighter' ? 0.5 : 1 }
  return (
    <div className="menu">
      <div className="menu-title">{tr('السمك')}</div>
      <div className="pen-choices">
        {widths.map(width => (
          <button
            key={width}
            type="button"
            aria-label={trWith('السمك {0}', width)}
            aria-pressed={width === pen.width}
            title={trWith('السمك {0}', width)}
            data-ar={`السمك ${width}`}
            onClick={() => onChange({ width })}
          >
            <span style={{ ...dot, width: Math.min(22, width + 2) }} />
          </button>
        ))}
      </div>
      <div className="menu-title">{tr('الألوان')}</div>
      <SwatchGrid
        worded
        colors={colors}
        columns={8}
        current={pen.color}
        onPick={color => onChange({ color })}
      />
      <div className="menu-line" />
      <MenuItem icon="trash" label="إزالة القلم" close={close} onClick={onRemove} />
    </div>
  )
}

/**
 * The popover's own button serves for both picking and opening; the wrapper decides which of the
 * two a click means.
 */
export function PenButton(props: PenButtonProps) {
  const { pen, active, onPick } = props
  const { label } = PEN_KINDS[pen.kind]
  const look = `${pen.color}, ${pen.width}`
  // Runs in the capture phase, before the popover's button sees the click. For a pen not in hand
  // it stops the event there, so the click picks the pen and the menu stays shut. For the pen in
  // hand it lets the click through to open the menu.
  const pickFirst = (event: MouseEvent) => {
    // Clicks inside an open menu pass through this wrapper too and must reach their own buttons.
    if (active || (event.target as Element).closest('.popover')) return
    event.stopPropagation()
    onPick()
  }
  return (
    <div className="gallery-pen" data-pen onClickCapture={pickFirst}>
      <Popover
        large
        active={active}
        label={`${label}: ${look}`}
        en={`${tr(label)}: ${look}`}
        icon={
          <>
            <PenGlyph kind={pen.kind} color={pen.color} />
            {active && <Icon name="chevron-down" size={11} />}
          </>
        }
      >
        {close => <PenMenu {...props} close={close} />}
      </Popover>
    </div>
  )
}
