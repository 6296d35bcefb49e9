// The groups of the Design tab.

import { tr } from '../../../i18n'
import { FontsIcon, Group, Icon, Popover } from '../../../ui'
import type { PointProps } from '../../commands'
import { ChoiceDrop, closing, LayoutPicker, ThemeCard } from '../pickers'
import { BackgroundStylesMenu, ColorsMenu, EffectsMenu, FontsMenu, FormatBackgroundMenu } from './menus'
import './design.css'

/**
 * The row keeps the first five themes by position. A chosen theme further down the list is let
 * through the filter as well, so the row then holds six cards: with the eighth theme chosen it
 * shows themes 1 to 5 and then 8.
 */
const IN_ROW = 5

const MENUS = [
  { label: 'ألوان', icon: <Icon name="palette" />, Menu: ColorsMenu },
  { label: 'خطوط', icon: <FontsIcon />, Menu: FontsMenu },
  { label: 'تأثيرات', icon: <Icon name="effects" />, Menu: EffectsMenu },
  { label: 'أنماط الخلفية', icon: <Icon name="fill" />, Menu: BackgroundStylesMenu },
  { label: 'تنسيق الخلفية', icon: <Icon name="brightness" />, Menu: FormatBackgroundMenu },
] as const

/**
 * The values are compared with `look.size` and handed to `cmd.slideSize` as they are, so they must
 * stay the strings that the look stores.
 */
const SIZES = [
  { value: '4:3', label: 'قياسي (4:3)' },
  { value: '16:9', label: 'شاشة عريضة (16:9)' },
] as const

/**
 * Row and popover draw the same cards and differ only in that a pick in the popover also closes
 * it. The chosen theme is worked out once, so both mark the same card.
 */
export function ThemesGroup({ cmd }: PointProps) {
  const { themes, baseThemeId, look } = cmd
  const chosen = look.own ? undefined : baseThemeId // a file may bring a theme that is none of these
  return (
    <Group title="السمات" icon="theme">
      <div className="deck-theme-row">
        {themes
          .filter(({ id }, i) => i < IN_ROW || id === chosen)
          .map(theme => (
            <ThemeCard
              key={theme.id}
              theme={theme}
              label={theme.label}
              active={theme.id === chosen}
              onPick={() => cmd.setTheme(theme.id)}
            />
          ))}
      </div>
      <Popover compact icon={<Icon name="chevron-down" size={11} />} label="كل السمات">
        {close => (
          <div className="deck-themes">
            {themes.map(theme => (
              <label key={theme.id}>
                <ThemeCard
                  theme={theme}
                  label={theme.label}
                  active={theme.id === chosen}
                  onPick={closing(close, () => cmd.setTheme(theme.id))}
                />
                <span aria-hidden="true">{tr(theme.label)}</span>
              </label>
            ))}
          </div>
        )}
      </Popover>
    </Group>
  )
}

/**
 * Variants have no id here and are known by their position. Position 0 is the default and is
 * stored as `undefined`: picking the first card clears `look.variant`, picking the third stores 2,
 * and `?? 0` maps the cleared value back to the first card.
 */
export function VariantsGroup({ cmd }: PointProps) {
  return (
    <Group title="المتغيرات" icon="palette">
      <div className="deck-theme-row">
        {cmd.variants.map((theme, i) => {
          // Counted from one for the reader, and also used as the React key, since it is unique
          // within the list.
          const label = `المتغير ${i + 1}`
          return (
            <ThemeCard
              key={label}
              theme={theme}
              label={label}
              active={i === (cmd.look.variant ?? 0)}
              onPick={() => cmd.setLook({ variant: i || undefined })}
            />
          )
        })}
      </div>
    </Group>
  )
}

/**
 * Each menu is given `close`, because the popover cannot tell which clicks inside it finish the
 * choice.
 */
export function CustomizeGroup({ cmd }: PointProps) {
  return (
    <Group title="تخصيص">
      {MENUS.map(({ label, icon, Menu }) => (
        <Popover key={label} large icon={icon} label={label}>
          {close => <Menu cmd={cmd} close={close} />}
        </Popover>
      ))}
    </Group>
  )
}

/**
 * A stored size is ticked. Without one, a look with its own `stageW` ticks neither choice, and a
 * look with neither counts as 16:9.
 */
export function DesignSlidesGroup({ cmd }: PointProps) {
  return (
    <Group title="الشرائح">
      <Popover large icon={<Icon name="slide-layout" />} label="تخطيط">
        {close => <LayoutPicker cmd={cmd} on="current" onPick={closing(close, cmd.setLayout)} />}
      </Popover>
      <ChoiceDrop
        large
        icon={<Icon name="resize" />}
        label="حجم الشريحة"
        options={SIZES}
        current={cmd.look.size ?? (cmd.look.stageW ? undefined : '16:9')}
        onPick={cmd.slideSize}
      />
    </Group>
  )
}
