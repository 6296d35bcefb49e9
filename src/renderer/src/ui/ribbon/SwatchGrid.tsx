// Buttons that are a colour: one alone, and a grid of them.

import type { ButtonHTMLAttributes } from 'react'
import { nameInOrder, trWith } from '../../i18n'
import { classes } from './Btn'

interface SwatchProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  color: string // "#" and six hexadecimal digits
  /** The colour in use; its swatch is marked. */
  current?: string
  /** Named "Color #c00000", not by the digits alone. */
  worded?: boolean
  round?: boolean
}

export function Swatch({ color, current, worded, round, ...button }: SwatchProps) {
  const name = worded ? trWith('لون {0}', color) : color
  return (
    <button
      type="button"
      className={classes('swatch', round && 'round')}
      aria-label={name}
      aria-pressed={color.toLowerCase() === current?.toLowerCase()}
      dir={worded ? undefined : 'ltr'} // of the tooltip
      title={nameInOrder(name)}
      data-ar={worded ? `لون ${color}` : undefined}
      style={{ backgroundColor: color }}
      {...button}
    />
  )
}

interface SwatchGridProps extends Pick<SwatchProps, 'current' | 'worded'> {
  colors: readonly string[]
  columns?: number
  onPick: (color: string) => void
}

export function SwatchGrid({ colors, columns = 10, onPick, ...swatch }: SwatchGridProps) {
  return (
    <div className="swatch-grid" style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 24px))` }}>
      {colors.map((color, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a design may use one colour twice
        <Swatch key={index} color={color} {...swatch} onClick={() => onPick(color)} />
      ))}
    </div>
  )
}
