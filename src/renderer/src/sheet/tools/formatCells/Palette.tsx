// Picking a colour: the theme's colours with their shades and the standard ones, open or behind a button.

import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { gridKeys, Icon, MoreColors, placeUnder, SwatchGrid, usePopoverLayer } from '../../../ui'
import { mixColor } from '../../conditional'
import type { Color } from '../../model/records'
import { activeTheme } from '../../model/theme'

const WHITE = '#ffffff'
const BLACK = '#000000'

// biome-ignore format: one row of the palette
const STANDARD = ['#c00000', '#ff0000', '#ffc000', '#ffff00', '#92d050', '#00b050', '#00b0f0', '#0070c0', '#002060', '#7030a0']

/**
 * Gives five shades for any colour, which themeGrid relies on to line up its rows. White and black
 * are mixed only with each other, since mixing either with itself would change nothing. They are
 * compared as lower-case text, so the colour must come in that form.
 */
function shadesOf(color: Color): Color[] {
  const toward = (target: Color, ...amounts: number[]) =>
    amounts.map(amount => mixColor(color, target, amount))
  if (color === WHITE) return toward(BLACK, 0.05, 0.15, 0.25, 0.35, 0.5)
  if (color === BLACK) return toward(WHITE, 0.5, 0.35, 0.25, 0.15, 0.05)
  return [...toward(WHITE, 0.8, 0.6, 0.4), ...toward(BLACK, 0.25, 0.5)]
}

/** Six rows of ten: the base colours, then their five shades. */
export function themeGrid(): Color[][] {
  const { lt2, dk2, accents } = activeTheme().colors
  // Lower case is needed for shadesOf to recognise white and black, whichever way the theme writes
  // its colours.
  const bases = [WHITE, BLACK, lt2, dk2, ...accents].map(color => color.toLowerCase())
  const shades = bases.map(shadesOf)
  // Turns the columns into rows: row n takes the nth shade of each base, so a colour's shades
  // stand beneath it. The first column decides how many rows there are.
  return [bases, ...shades[0].map((_, step) => shades.map(column => column[step]))]
}

interface PaletteProps {
  value: Color | undefined
  /** The text of the entry that stands for no colour. */
  none: string
  onPick: (color: Color | undefined) => void
}

export function Palette({ value, none, onPick }: PaletteProps) {
  // The grid is worked out once per mounting, so an open palette keeps its colours. ColorDrop
  // mounts it anew at each opening and so picks up the theme of that moment.
  const [[bases, ...shades]] = useState(themeGrid)
  const block = (colors: readonly Color[]) => <SwatchGrid colors={colors} current={value} onPick={onPick} />
  return (
    <div className="palette" onKeyDownCapture={gridKeys}>
      <button
        type="button"
        className={value ? 'menu-item' : 'menu-item checked'}
        onClick={() => onPick(undefined)}
      >
        <bdi>{tr(none)}</bdi>
      </button>
      {block(bases)}
      {block(shades.flat())}
      {block(STANDARD)}
    </div>
  )
}

/**
 * Shows the current colour on a button and opens the palette beneath it. A pick of undefined is
 * passed on like any other, meaning the entry for no colour.
 */
export function ColorDrop({ label, value, none, onPick }: PaletteProps & { label: string }) {
  const root = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const panel = useRef<HTMLDivElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [place, setPlace] = useState<CSSProperties>()
  // The panel is removed on closing, and the focus with it if it was inside, so the button takes
  // the focus back.
  const close = () => {
    setOpen(false)
    button.current?.focus()
  }
  usePopoverLayer(isOpen, root, close)
  // The panel has to be in the page before it can be measured, hence an effect after opening. A
  // layout effect sets the place before the browser paints, so the panel is not seen to jump.
  useLayoutEffect(() => {
    const box = button.current?.getBoundingClientRect()
    if (isOpen && box && panel.current) setPlace(placeUnder(box, panel.current, box.height + 2))
  }, [isOpen])
  // Closes before reporting, so the focus is back on the button when the owner's handler runs.
  const pick = (color: Color | undefined) => {
    close()
    onPick(color)
  }
  // With no value, the swatch uses the text in none if that is itself a colour, as for the ends of
  // a gradient, and black otherwise.
  return (
    <div ref={root} className="field">
      <span>{tr(label)}</span>
      <button
        ref={button}
        type="button"
        className="btn color-drop"
        aria-label={tr(label)}
        aria-haspopup="true"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <i style={{ background: value ?? (none.startsWith('#') ? none : BLACK) }} />
        <bdi>{value ?? tr(none)}</bdi>
        <Icon name="chevron-down" size={12} />
      </button>
      {isOpen && (
        <div ref={panel} className="popover" style={place} onKeyDownCapture={gridKeys}>
          <Palette value={value} none={none} onPick={pick} />
          <MoreColors color={value ?? BLACK} onPick={pick} />
        </div>
      )}
    </div>
  )
}
