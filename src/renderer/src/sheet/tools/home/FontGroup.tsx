// The Font group: family, size, emphasis, borders and colours.

import { useSyncExternalStore } from 'react'
import { trWith } from '../../../i18n'
import { Btn, ChoiceInput, Group, Icon, type IconName, Popover } from '../../../ui'
import { FontPicker } from '../../../ui/fontPicker'
import { useController, useWatch } from '../../commands'
import { activeTheme, onThemeChange } from '../../model/theme'
import { FONT_SIZES, PLAIN_SIZE } from '../formatCells'
import { MenuButton, Swatches } from '../parts'
import { BORDER_PRESETS, type BorderPreset } from './borders'

// biome-ignore format: two rows of ten
const COLORS = [
  '#000000', '#ffffff', '#44546a', '#e7e6e6', '#4472c4', '#ed7d31', '#a5a5a5', '#ffc000', '#5b9bd5', '#70ad47',
  '#c00000', '#ff0000', '#ffff00', '#92d050', '#00b050', '#00b0f0', '#0070c0', '#002060', '#7030a0', '#107c41',
]

// biome-ignore format: two rows of ten
const FILLS = [
  '#ffffff', '#f2f2f2', '#d9d9d9', '#fff2cc', '#fce4d6', '#e2efda', '#ddebf7', '#ede2f6', '#ffc7ce', '#c6efce',
  '#ffeb9c', '#bdd7ee', '#f8cbad', '#a9d08e', '#9bc2e6', '#ffe699', '#107c41', '#1f4e78', '#c00000', '#7030a0',
]

/** `bar` shows under the icon of a cell without that colour. */
const COLOR_MENUS = [
  { key: 'fill', icon: 'fill', label: 'لون التعبئة', none: 'بلا تعبئة', colors: FILLS, bar: '#ffff00' },
  { key: 'color', icon: 'font-color', label: 'لون الخط', none: 'تلقائي', colors: COLORS, bar: '#c00000' },
] as const

/**
 * `key` is both the field read from the style to light the button and the field that a click
 * writes. What is left of an entry after `key` and `icon` is spread onto the button, so a property
 * added here reaches Btn as a prop.
 */
const TOGGLES: readonly {
  key: 'b' | 'i' | 'u' | 'strike'
  icon: IconName
  label: string
  shortcut?: string
}[] = [
  { key: 'b', icon: 'bold', label: 'غامق', shortcut: 'Ctrl+B' },
  { key: 'i', icon: 'italic', label: 'مائل', shortcut: 'Ctrl+I' },
  { key: 'u', icon: 'underline', label: 'تسطير', shortcut: 'Ctrl+U' },
  { key: 'strike', icon: 'strike', label: 'يتوسطه خط' },
]

/**
 * Made once, as the sizes don't change while the program runs.
 */
const SIZE_CHOICES = FONT_SIZES.map(value => ({ value, label: String(value), own: true }))

export function FontGroup() {
  const { cmd, dialogs } = useController()
  // Redraws the group when the theme changes, so the picker shows the new body font for cells
  // without a font of their own. React requires activeTheme to return the same object until there
  // is a change; a new one on each call would make it render without end.
  const { fonts } = useSyncExternalStore(onThemeChange, activeTheme)
  // A missing size becomes PLAIN_SIZE here, so the buttons that grow and shrink text have a number
  // to compare with. A missing font stays undefined and is replaced by the theme's body font only
  // where it is shown.
  const style = useWatch(ctl => {
    const { font, size = PLAIN_SIZE, b, i, u, strike, fill, color } = ctl.cmd.style
    return { font, size, b, i, u, strike, fill, color }
  })
  // The plain size is stored as no value, the counterpart of the default above. The font picker
  // does the same with the body font: choosing it clears the cell's own font, which then follows
  // the theme.
  const setSize = (size: number) => cmd.setStyle({ size: size === PLAIN_SIZE ? undefined : size })
  // Called with the family that could not be downloaded, so that the message can name it.
  const tellFailed = (family: string) =>
    dialogs.info(
      'الخط',
      trWith('تعذّر تنزيل الخط «{0}». تأكد من الاتصال بالإنترنت ثم اختره مرة أخرى.', family),
    )
  // One row for each preset in the order of BORDER_PRESETS, then the way to the full settings on
  // the borders page of the format dialog.
  const borderRows = () => [
    ...Object.entries(BORDER_PRESETS).map(([preset, { label }]) => ({
      label,
      // Object.entries gives its keys as plain strings; the cast holds because they come from
      // BORDER_PRESETS itself.
      run: () => cmd.borders(preset as BorderPreset),
    })),
    { label: 'حدود إضافية…', run: () => cmd.styles.openFormat('الحدود') },
  ]

  // Growing takes the first size above the current one and shrinking the last below it, so both
  // rely on FONT_SIZES rising. A size between two entries goes to its neighbour: with 11 and 12
  // next to each other in the list, 11.5 grows to 12 and shrinks to 11. At either end of the list
  // the same size is set again.
  return (
    <Group title="الخط" onMore={() => cmd.styles.openFormat('الخط')}>
      <div className="rb-rows sheet-font">
        <div className="rb-row">
          <FontPicker
            value={style.font ?? fonts.body}
            theme={fonts}
            onPick={font => cmd.setStyle({ font: font === fonts.body ? undefined : font })}
            onFailed={tellFailed}
          />
          <ChoiceInput
            label="حجم الخط"
            isOfFirst
            options={SIZE_CHOICES}
            value={style.size}
            onChange={setSize}
          />
          <Btn
            icon={<Icon name="font-grow" />}
            label="تكبير الخط"
            onClick={() => setSize(FONT_SIZES.find(size => size > style.size) ?? FONT_SIZES.at(-1)!)}
          />
          <Btn
            icon={<Icon name="font-shrink" />}
            label="تصغير الخط"
            onClick={() => setSize(FONT_SIZES.findLast(size => size < style.size) ?? FONT_SIZES[0])}
          />
        </div>
        <div className="rb-row">
          {TOGGLES.map(({ key, icon, ...button }) => (
            <Btn
              key={key}
              icon={<Icon name={icon} />}
              {...button}
              active={!!style[key]}
              onClick={() => cmd.setStyle({ [key]: !style[key] })}
            />
          ))}
          <MenuButton icon="borders" label="الحدود" isOnCells rows={borderRows} />
          {COLOR_MENUS.map(({ key, icon, label, none, colors, bar }) => (
            <Popover key={key} icon={<Icon name={icon} />} label={label} indicator={style[key] ?? bar}>
              {close => (
                <Swatches
                  colors={colors}
                  none={none}
                  current={style[key]}
                  start={bar}
                  onPick={color => {
                    // The menu closes before the colour is applied, the same order as in the list
                    // of names.
                    close()
                    // The computed key is 'fill' or 'color', from the entry of COLOR_MENUS that
                    // this menu was made for, so one handler serves both.
                    cmd.setStyle({ [key]: color })
                  }}
                />
              )}
            </Popover>
          ))}
        </div>
      </div>
    </Group>
  )
}
