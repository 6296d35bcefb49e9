// One pen of the Draw tab, with the menu of its colour and width.

import { tr, trWith } from '../../../i18n'
import { PEN_LABELS, type PenSpec } from '../../../ink'
import { CommandMenu, Icon, type MenuRow, PenIcon, Popover, SwatchGrid, stop } from '../../../ui'

/**
 * Shows one pen as a toggle button beside a popover of colours and widths. It keeps no state: the
 * pen and its pressed look come from the parent, and a choice goes back as a whole new pen through
 * onChange.
 */
const COLORS = [
  '#000000',
  '#5f6368',
  '#e11d2e',
  '#f97316',
  '#ffeb3b',
  '#15803d',
  '#0ea5e9',
  '#1d4ed8',
  '#6d28d9',
  '#ec4899',
]
/**
 * A row is ticked only on an exact match, so a pen of width 2.5 would leave them all unticked.
 */
const WIDTHS = [0.75, 1, 1.5, 2, 3, 5, 8, 12, 18]

interface PenProps {
  pen: PenSpec
  number: number // counted from 1
  active: boolean
  onPress: () => void
  onChange: (pen: PenSpec) => void
}

function optionRows({ pen, onChange }: PenProps, close: () => void): MenuRow[] {
  const swatches = (
    <SwatchGrid
      colors={COLORS}
      columns={5}
      current={pen.color}
      onPick={color => {
        // The swatches are a node of their own inside the menu, so a pick closes the popover
        // itself; the width rows make no such call.
        close()
        onChange({ ...pen, color })
      }}
    />
  )
  const widths = WIDTHS.map(width => ({
    label: trWith('{0} نقطة', width),
    name: `${width} نقطة`, // as recorded macros call it
    checked: width === pen.width,
    // The spread keeps kind and colour. A new object is made because the pen belongs to the
    // parent's state.
    run: () => onChange({ ...pen, width }),
  }))
  return [{ title: 'اللون' }, { node: swatches }, { title: 'السماكة' }, ...widths]
}

export function PenButton(props: PenProps) {
  const { pen, number, active, onPress } = props
  const label = PEN_LABELS[pen.kind]
  return (
    <div className="pen">
      <button
        type="button"
        className={active ? 'rb active' : 'rb'}
        aria-label={`${tr(label)} ${number}`}
        aria-pressed={active}
        title={tr(label)}
        data-ar={`${label} ${number}`}
        onMouseDown={stop}
        onClick={onPress}
      >
        <PenIcon pen={pen} />
      </button>
      <Popover
        compact
        icon={<Icon name="chevron-down" size={11} />}
        label={`خيارات القلم ${number}`}
        en={trWith('خيارات القلم {0}', number)}
      >
        {close => <CommandMenu rows={optionRows(props, close)} close={close} />}
      </Popover>
    </div>
  )
}
