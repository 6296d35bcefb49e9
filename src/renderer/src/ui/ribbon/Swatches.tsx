// The colour grid of the ribbons' colour menus. Every caller closes its popover after a choice.

import { tr } from '../../i18n'

interface SwatchesProps {
  colors: readonly string[] // "#" and six hexadecimal digits each
  onPick: (color: string) => void
  clearLabel: string
  onClear: () => void
}

export function SwatchGrid({ colors, onPick }: Pick<SwatchesProps, 'colors' | 'onPick'>) {
  return (
    <div className="swatch-grid">
      {colors.map((color, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a design may use one colour twice
          key={index}
          type="button"
          aria-label={color}
          title={color}
          style={{ background: color }}
          onClick={() => onPick(color)}
        />
      ))}
    </div>
  )
}

export function Swatches({ colors, onPick, clearLabel, onClear }: SwatchesProps) {
  return (
    <div className="swatches">
      <SwatchGrid colors={colors} onPick={onPick} />
      <label className="swatch-custom">
        {tr('لون آخر')}
        <input type="color" onChange={event => onPick(event.target.value)} />
      </label>
      <button type="button" className="menu-item" data-ar={clearLabel} onClick={onClear}>
        {tr(clearLabel)}
      </button>
    </div>
  )
}
