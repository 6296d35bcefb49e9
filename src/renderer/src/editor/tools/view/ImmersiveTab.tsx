// The Immersive Reader tab: the column's width and colour, line focus, spacing and syllables.

import { Btn, type Choice, ChoiceMenu, Group, Icon, type IconName, Popover } from '../../../ui'
import type { EditorContext, RibbonTab, ViewState } from '../../actions'
import { ReadAloudButton } from '../readAloud/ReadAloudBar'
import './views.css'

/**
 * The settings with several values, picked from a menu. Spacing and syllables are only on or off,
 * so they have plain buttons.
 */
type Setting = 'imWidth' | 'imColor' | 'lineFocus'

/**
 * The type lets an option hold a value of any of the three settings, so TypeScript won't notice a
 * colour listed under the width. For `lineFocus` the value is the number of lines, with 0 for
 * none.
 */
const MENUS: { setting: Setting; label: string; icon: IconName; options: Choice<ViewState[Setting]>[] }[] = [
  {
    setting: 'imWidth',
    label: 'عرض العمود',
    icon: 'page-width',
    options: [
      { value: 'veryNarrow', label: 'ضيق جدًا' },
      { value: 'narrow', label: 'ضيق', en: 'Narrow' },
      { value: 'moderate', label: 'معتدل' },
      { value: 'wide', label: 'عريض', en: 'Wide' },
    ],
  },
  {
    setting: 'imColor',
    label: 'لون الصفحة',
    icon: 'page-color',
    options: [
      { value: 'none', label: 'بلا' },
      { value: 'sepia', label: 'بني فاتح' },
      { value: 'inverse', label: 'معكوس' },
      { value: 'cream', label: 'كريمي' },
      { value: 'mint', label: 'نعناعي' },
      { value: 'sky', label: 'سماوي' },
    ],
  },
  {
    setting: 'lineFocus',
    label: 'تركيز السطر',
    icon: 'text-lines',
    options: [
      { value: 0, label: 'بلا' },
      { value: 1, label: 'سطر واحد' },
      { value: 3, label: 'ثلاثة أسطر' },
      { value: 5, label: 'خمسة أسطر' },
    ],
  },
]

/**
 * Keeps no state of its own: what is pressed or chosen comes from `view`, and each click goes back
 * through `setView`.
 */
function ImmersiveTab({ actions }: EditorContext) {
  const { view, setView } = actions
  return (
    <>
      <Group title="القارئ الشامل">
        {MENUS.map(({ setting, label, icon, options }) => (
          <Popover key={setting} large icon={<Icon name={icon} />} label={label}>
            {close => (
              <ChoiceMenu
                options={options}
                current={view[setting]}
                onPick={value => {
                  close()
                  // Hands over just the one setting that was picked, under its own name: choosing
                  // three lines sends `{ lineFocus: 3 }`.
                  setView({ [setting]: value })
                }}
              />
            )}
          </Popover>
        ))}
        <Btn
          large
          icon={<Icon name="letter-spacing" />}
          label="تباعد النص"
          active={view.spacing}
          onClick={() => setView({ spacing: !view.spacing })}
        />
        <Btn
          large
          icon={<span className="syllables-icon">ab·c</span>}
          label="المقاطع"
          active={view.syllables}
          onClick={() => setView({ syllables: !view.syllables })}
        />
        <ReadAloudButton actions={actions} />
      </Group>
      <Group title="إغلاق">
        <Btn
          large
          icon={<Icon name="cancel" />}
          label="إغلاق القارئ الشامل"
          onClick={() => setView({ immersive: false })}
        />
      </Group>
    </>
  )
}

export const immersiveTab: RibbonTab = {
  label: 'القارئ الشامل',
  Panel: ImmersiveTab,
  // The close button sets `immersive` to false, which also takes this tab away.
  shown: ({ actions }) => actions.view.immersive,
  selects: true,
  after: 'عرض',
}
