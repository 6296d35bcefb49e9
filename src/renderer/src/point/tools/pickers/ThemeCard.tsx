// A theme or one of its variants, as a card to press.

import { tr } from '../../../i18n'
import { stop } from '../../../ui'
import { accentsOf, background, type DeckTheme, withoutArtwork } from '../../model'
import './pickers.css'

interface ThemeCardProps {
  theme: DeckTheme
  active: boolean
  label: string
  onPick: () => void
  /** Further attributes of the button. */
  data?: Record<string, string | number>
}

export function ThemeCard({ theme, active, label, onPick, data }: ThemeCardProps) {
  return (
    <button
      type="button"
      className="theme-card"
      aria-label={tr(label)}
      aria-pressed={active}
      title={tr(label)}
      data-ar={label}
      style={{
        background: background(theme),
        color: withoutArtwork(theme).title,
        fontFamily: theme.titleFont,
      }}
      onMouseDown={stop}
      onClick={onPick}
      {...data}
    >
      Aa
      <span>
        {accentsOf(theme).map((color, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a theme may use one colour twice
          <i key={i} style={{ background: color }} />
        ))}
      </span>
    </button>
  )
}
