// The colour menu of the ribbon.

import { tr } from '../../../i18n'
import { SwatchGrid } from '../../../ui'
import { themeSwatches } from '../../model/theme'
import { MoreColors } from './MoreColors'

interface SwatchesProps {
  colors: readonly string[]
  /** The text of the entry that takes the colour away. */
  none: string
  current: string
  onPick: (color?: string) => void
}

export function Swatches({ colors, none, current, onPick }: SwatchesProps) {
  const grid = (title: string, list: readonly string[]) => (
    <>
      <div className="menu-title">{tr(title)}</div>
      <SwatchGrid colors={[...new Set(list.map(color => color.toLowerCase()))]} onPick={onPick} />
    </>
  )
  return (
    <div className="menu color-menu">
      <button type="button" className="menu-item" data-ar={none} onClick={() => onPick()}>
        {tr(none)}
      </button>
      {grid('ألوان النسق', themeSwatches())}
      {grid('ألوان قياسية', colors)}
      <MoreColors color={current} onPick={onPick} />
    </div>
  )
}
