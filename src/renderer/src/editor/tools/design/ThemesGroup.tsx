// The gallery of themes: colours, fonts, effect and style set in one choice.

import { tr, trWith } from '../../../i18n'
import { CommandMenu, Group, Icon, Popover } from '../../../ui'
import { designOf, fontList, THEMES } from '../../design'
import { themePatch } from './choices'
import { browseTheme, saveTheme } from './commands'
import { Entry } from './Entry'
import { Colors } from './samples'
import type { Designer } from './useDesigner'

/**
 * Every card and the reset go through `themePatch`, which writes all parts at once: colours,
 * fonts, effect and style set. It also clears a custom style set and own paragraph spacing, so
 * nothing of the earlier design stays in those fields.
 */
function ThemesMenu({ designer, close }: { designer: Designer; close: () => void }) {
  // The reset relies on the default theme being first in THEMES.
  const commands = [
    { label: 'إعادة التعيين إلى السمة الافتراضية', run: () => designer.apply(themePatch(THEMES[0])) },
    { label: 'استعراض السمات…', run: () => browseTheme(designer) },
    { label: 'حفظ السمة الحالية…', run: () => saveTheme(designer) },
  ]
  return (
    <>
      <div className="menu-title">{tr('سمات مضمّنة')}</div>
      <div className="design-cards">
        {THEMES.map(theme => {
          const patch = themePatch(theme)
          // Worked out from the patch alone, without the document's settings, so a card shows the
          // theme's own colours and fonts. It also fills in real values where the patch holds
          // null, as it does for a default scheme.
          const { colors, fonts } = designOf(patch)
          const name = tr(theme.name)
          // The current card is found by the stored theme id. A theme opened from a file is stored
          // under the id 'file' instead.
          return (
            <Entry
              key={theme.id}
              kind="card"
              designer={designer}
              patch={patch}
              label={`سمة ${theme.name}`}
              name={trWith('سمة {0}', name)}
              title={name}
              current={theme.id === designer.actions.layout.themeId}
              close={close}
            >
              <span className="design-paper theme-sample">
                <span style={{ fontFamily: fontList(fonts.heading), color: colors.dk2 }}>Aa</span>
                <Colors colors={colors.accents.slice(0, 4)} />
              </span>
              {name}
            </Entry>
          )
        })}
      </div>
      <CommandMenu rows={['line', ...commands]} close={close} />
    </>
  )
}

export function ThemesGroup({ designer }: { designer: Designer }) {
  return (
    <Group title="المظهر">
      <Popover large icon={<Icon name="palette" />} label="سمات">
        {close => <ThemesMenu designer={designer} close={close} />}
      </Popover>
    </Group>
  )
}
