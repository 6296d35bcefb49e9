// The menus that refine a theme: colours, fonts, effects and backgrounds.

import type { ReactNode } from 'react'
import { tr, trAs, trWith } from '../../../i18n'
import { Icon, Swatches } from '../../../ui'
import type { PointCommands } from '../../commands'
import { background, bgStyles, EFFECTS, FONT_PAIRS, PALETTES } from '../../model'
import { closing, FILLS } from '../pickers'

/**
 * Props shared by the menus here, which is what lets one loop render them all. `close` shuts the
 * popover around the menu.
 */
interface MenuProps {
  cmd: PointCommands
  close: () => void
}

interface ItemProps {
  label: string
  checked?: boolean
  disabled?: boolean
  onClick: () => void
  children?: ReactNode // a sample, before the label
}

/**
 * `checked` has three states. True and false make the button a toggle with `aria-pressed`; left
 * out, React omits the attribute, so a plain action such as a reset is not announced as a toggle.
 * `data-ar` keeps the Arabic source text whatever language `tr` shows.
 */
function Item({ label, checked, disabled, onClick, children }: ItemProps) {
  return (
    <button
      type="button"
      className={checked ? 'menu-item checked' : 'menu-item'}
      aria-pressed={checked}
      data-ar={label}
      disabled={disabled}
      onClick={onClick}
    >
      {children}
      {tr(label)}
      {checked && <Icon name="check" size={16} />}
    </button>
  )
}

/**
 * Without a palette in the look, no item is ticked and the reset is disabled, because the theme's
 * own colours are already in force.
 */
export function ColorsMenu({ cmd, close }: MenuProps) {
  // Called while rendering, it only builds the click handler. `pick()` without an id builds the
  // reset, which sets `colors` to `undefined`.
  const pick = (colors?: string) => closing(close, () => cmd.setLook({ colors }))
  return (
    <div className="menu">
      {PALETTES.map(({ id, label, accents }) => (
        <Item key={id} label={label} checked={id === cmd.look.colors} onClick={pick(id)}>
          <span className="deck-palette">
            {accents.map(color => (
              <i key={color} style={{ background: color }} />
            ))}
          </span>
        </Item>
      ))}
      <div className="menu-line" />
      <Item label="إعادة تعيين ألوان السمة" disabled={!cmd.look.colors} onClick={pick()} />
    </div>
  )
}

/**
 * Works like the colours menu, on `look.fonts`. Each sample shows the title font in Latin letters
 * and the body font in the translated sample; it is hidden from screen readers, which get the
 * label alone.
 */
export function FontsMenu({ cmd, close }: MenuProps) {
  const pick = (fonts?: string) => closing(close, () => cmd.setLook({ fonts }))
  return (
    <div className="menu">
      {FONT_PAIRS.map(({ id, label, title, body }) => (
        <Item key={id} label={label} checked={id === cmd.look.fonts} onClick={pick(id)}>
          <span className="deck-fonts" aria-hidden="true">
            <span style={{ fontFamily: title }}>Aa</span>
            <span style={{ fontFamily: body }}>{tr('أبجد')}</span>
          </span>
        </Item>
      ))}
      <div className="menu-line" />
      <Item label="إعادة تعيين خطوط السمة" disabled={!cmd.look.fonts} onClick={pick()} />
    </div>
  )
}

/**
 * 'flat' is the default and is stored as `undefined`, so a look without effects shows 'flat'
 * pressed, and picking 'flat' removes the setting. The samples use the accent of the current
 * theme.
 */
export function EffectsMenu({ cmd, close }: MenuProps) {
  return (
    <div className="deck-effects">
      {EFFECTS.map(({ id, label, en }) => (
        <button
          key={id}
          type="button"
          title={trAs(label, en)}
          data-ar={label}
          data-en={en}
          aria-pressed={id === (cmd.look.effects ?? 'flat')}
          onClick={closing(close, () => cmd.setLook({ effects: id === 'flat' ? undefined : id }))}
        >
          <i data-effect={id} style={{ background: cmd.theme.accent }} />
          {trAs(label, en)}
        </button>
      ))}
    </div>
  )
}

/**
 * The styles are derived from the variant in use, so the same `bgStyle` number gives a different
 * background once the variant changes. A variant number past the end of the list falls back to the
 * first variant.
 */
export function BackgroundStylesMenu({ cmd, close }: MenuProps) {
  const { variant = 0, bgStyle } = cmd.look
  const { variants } = cmd
  // Unlike the variant, style 0 is stored as 0 and not as `undefined`: here `undefined` means the
  // theme's own background. That is why the reset below tests for `undefined` and not for a falsy
  // value. The parameter hides the outer `bgStyle`.
  const pick = (bgStyle?: number) => closing(close, () => cmd.setLook({ bgStyle }))
  return (
    <div className="menu">
      <div className="deck-backgrounds">
        {bgStyles(variants[variant] ?? variants[0]).map((style, i) => {
          // Shown from one, stored from zero: the button named 3 stores 2.
          const name = trWith('نمط {0}', i + 1)
          return (
            <button
              key={name}
              type="button"
              aria-label={name}
              title={name}
              data-ar={`نمط ${i + 1}`}
              aria-pressed={i === bgStyle}
              style={{ background: background(style) }}
              onClick={pick(i)}
            />
          )
        })}
      </div>
      <Item label="خلفية السمة" disabled={bgStyle === undefined} onClick={pick()} />
      <Item label="إعادة تعيين خلفيات الشرائح" onClick={closing(close, cmd.resetBackgrounds)} />
    </div>
  )
}

/**
 * A background of `null` means that the slide has none of its own and shows the theme's. Swatches
 * wants `undefined` for no current colour, hence the conversion. Applying to all sends this
 * slide's value with `true`, so from a slide without its own background it sends `null`.
 */
export function FormatBackgroundMenu({ cmd, close }: MenuProps) {
  const { theme, slide } = cmd
  return (
    <div className="menu">
      <Swatches
        colors={[theme.bg, theme.accent, theme.accent2, ...FILLS]}
        current={slide?.bg ?? undefined}
        clearLabel="خلفية السمة"
        onPick={closing(close, color => cmd.setBackground(color))}
        onClear={closing(close, () => cmd.setBackground(null))}
      />
      <div className="menu-line" />
      <Item
        label="تطبيق على الكل"
        onClick={closing(close, () => cmd.setBackground(slide?.bg ?? null, true))}
      />
      <Item
        label="إخفاء رسومات الخلفية"
        checked={!!slide?.hideMaster}
        onClick={closing(close, cmd.toggleHideMaster)}
      />
    </div>
  )
}
