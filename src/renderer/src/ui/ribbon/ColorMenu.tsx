// The colour menu of every ribbon. It closes nothing: `onPick` closes the popover that holds it.

import { Fragment } from 'react'
import { tr } from '../../i18n'
import { MoreColors } from './MoreColors'
import { SwatchGrid } from './SwatchGrid'

/** A grid, the entry that takes the colour away, or the one that opens the system's chooser. */
type ColorRow =
  | { colors: readonly string[]; title?: string; columns?: number }
  | { none: string }
  | {
      more: string
      /** Where the chooser starts while no colour is in use. */
      start?: string
      /** In place of `onPick`, for every colour that the chooser passes through. */
      onPass?: (color: string) => void
    }

interface ColorMenuProps {
  rows: readonly ColorRow[]
  current?: string
  /** Without a colour for the entry that takes it away. */
  onPick: (color?: string) => void
}

const BLACK = '#000000'
const HEX = /^#[0-9a-f]{6}$/i

export function ColorMenu({ rows, current, onPick }: ColorMenuProps) {
  const inUse = current && HEX.test(current) ? current : undefined
  const entry = (row: ColorRow) => {
    if ('none' in row)
      return (
        <button type="button" className="menu-item" data-ar={row.none} onClick={() => onPick()}>
          {tr(row.none)}
        </button>
      )
    if ('more' in row) {
      const { more, start = BLACK, onPass } = row
      return <MoreColors label={more} color={inUse ?? start} live={!!onPass} onPick={onPass ?? onPick} />
    }
    return (
      <>
        {row.title && <div className="menu-title">{tr(row.title)}</div>}
        <SwatchGrid colors={row.colors} columns={row.columns} current={inUse} onPick={onPick} />
      </>
    )
  }
  return (
    <div className="swatches">
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row keeps its place
        <Fragment key={index}>{entry(row)}</Fragment>
      ))}
    </div>
  )
}

interface SwatchesProps {
  colors: readonly string[]
  current?: string
  onPick: (color: string) => void
  clearLabel: string
  onClear: () => void
}

/** The plainest colour menu: one grid. */
export function Swatches({ colors, current, onPick, clearLabel, onClear }: SwatchesProps) {
  return (
    <ColorMenu
      rows={[{ colors }, { more: 'لون آخر' }, { none: clearLabel }]}
      current={current}
      onPick={color => (color ? onPick(color) : onClear())}
    />
  )
}
