// The workbook's theme: whole ones in a gallery, and their colours, fonts and effects singly.

import { tr } from '../../../i18n'
import { COLOR_SCHEMES, EFFECTS, FONT_SCHEMES, THEMES } from '../../../themes'
import { CommandMenu, FontsIcon, Group, Icon, type MenuRow, Popover } from '../../../ui'
import { type SheetCommands, useCommands } from '../../commands'
import { schemesOf } from '../../model/theme'
import { MenuButton } from '../parts'

/**
 * Offers the theme in two ways: the gallery applies a whole one by its id, while the three menus
 * set colours, fonts or effects and leave the other parts out of the call. All of them read the
 * current theme from `layout` to mark what is in use. The row builders take `layout` apart, so
 * `setTheme` is called as a plain function and must not depend on `this`.
 */
type Layout = SheetCommands['layout']

/**
 * The quotes keep a font name with spaces or digits valid in CSS; the app's own font steps in
 * where the named one is not installed.
 */
const family = (name: string) => `"${name}", var(--font)`

/**
 * The index serves as key because the colours of a strip have no identity of their own and may
 * repeat.
 */
function Strip({ colors }: { colors: readonly string[] }) {
  return (
    <span className="theme-strip">
      {colors.map((background, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a scheme may hold one colour twice
        <i key={index} style={{ background }} />
      ))}
    </span>
  )
}

function Gallery({ layout, close }: { layout: Layout; close: () => void }) {
  // A card counts as pressed only if colours, fonts and effect all match. Changing just the fonts
  // afterwards releases it, unless another theme has that very combination.
  const now = layout.theme
  return (
    <div className="theme-gallery">
      {THEMES.map(theme => {
        // A theme holds only the ids of its schemes; the colours and font names for the card's
        // sample come from here.
        const { colors, fonts } = schemesOf(theme)
        return (
          <button
            key={theme.id}
            type="button"
            className="choice-card"
            aria-label={tr(theme.name)}
            aria-pressed={
              theme.colors === now.colors && theme.fonts === now.fonts && theme.effect === now.effect
            }
            data-ar={theme.name}
            onClick={() => {
              // The gallery closes before the theme is applied.
              close()
              layout.applyNamed(theme.id)
            }}
          >
            <span className="theme-card">
              <span style={{ fontFamily: family(fonts.heading), color: colors.dk2 }}>Aa</span>
              <Strip colors={colors.accents.slice(0, 4)} />
            </span>
            {tr(theme.name)}
          </button>
        )
      })}
    </div>
  )
}

/**
 * The icon is the scheme itself, its dark and light colour followed by the accents, whereas a
 * gallery card shows just the first four accents.
 */
const colorRows = ({ theme, setTheme }: Layout): MenuRow[] =>
  COLOR_SCHEMES.map(({ id, name, dk2, lt2, accents }) => ({
    label: name,
    icon: <Strip colors={[dk2, lt2, ...accents]} />,
    checked: id === theme.colors,
    run: () => setTheme({ colors: id }),
  }))

/**
 * The label is empty because the icon already spells out both font names, each in its own
 * typeface; `name` still carries the scheme's name to the menu.
 */
const fontRows = ({ theme, setTheme }: Layout): MenuRow[] =>
  FONT_SCHEMES.map(({ id, name, heading, body }) => ({
    label: '',
    name,
    icon: (
      <span className="two-lines" translate="no">
        <b style={{ fontFamily: family(heading) }}>{heading}</b>
        <small style={{ fontFamily: family(body) }}>{body}</small>
      </span>
    ),
    checked: id === theme.fonts,
    run: () => setTheme({ fonts: id }),
  }))

const effectRows = ({ theme, setTheme }: Layout): MenuRow[] =>
  EFFECTS.map(({ id, name }) => ({
    label: name,
    checked: id === theme.effect,
    run: () => setTheme({ effect: id }),
  }))

/**
 * The rows are built from `layout` when a menu asks for them, so the check marks follow the theme
 * of that moment. Fonts have a popover of their own because their button takes a component as its
 * icon, not an icon name.
 */
export function ThemesGroup() {
  const { layout } = useCommands()
  return (
    <Group title="النُسق">
      <Popover icon={<Icon name="theme" />} label="النُسق" large>
        {close => <Gallery layout={layout} close={close} />}
      </Popover>
      <div className="rb-col">
        <MenuButton icon="palette" label="الألوان" showLabel rows={() => colorRows(layout)} />
        <Popover icon={<FontsIcon />} label="الخطوط" showLabel>
          {close => <CommandMenu rows={fontRows(layout)} close={close} />}
        </Popover>
        <MenuButton icon="effects" label="التأثيرات" showLabel rows={() => effectRows(layout)} />
      </div>
    </Group>
  )
}
