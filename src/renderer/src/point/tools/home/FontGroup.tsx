// The Home tab's group for the looks of letters.

import { tr } from '../../../i18n'
import { Btn, Group, Icon, TEXT_COLORS } from '../../../ui'
import type { PointProps } from '../../commands'
import { ChoiceDrop, SwatchDrop } from '../pickers'

/**
 * A text whose family is not in this list is shown as a dash in the select, so leaving a name out
 * does not change any text. The list is also exported for use outside this group.
 */
export const FONTS = [
  ...['Segoe UI', 'Arial', 'Tahoma', 'Calibri', 'Cambria', 'Georgia', 'Times New Roman'],
  ...['Sakkal Majalla', 'Simplified Arabic', 'Traditional Arabic', 'Courier New'],
]
/**
 * The sizes offered at all times. The select adds the current size when it is missing here, so
 * this list need not hold every size a deck may contain.
 */
const SIZES = [10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 72, 88]
/**
 * The first colour also serves as the indicator on the highlight button.
 */
const HIGHLIGHTS = ['#ffff00', '#00ff00', '#00ffff', '#ff00ff', '#ffc000', '#d9d9d9']

/**
 * Values for cmd.setSpacing; negative ones draw the letters closer. The 0 has to stay, because an
 * element without a spacing of its own is shown as 0.
 */
const SPACINGS = [
  { value: -1.5, label: 'ضيق جدًا' },
  { value: -0.75, label: 'ضيق' },
  { value: 0, label: 'عادي' },
  { value: 1.5, label: 'متباعد' },
  { value: 3, label: 'متباعد جدًا' },
]

/**
 * These are one-time changes to the text and not a lasting state, so the drop that offers them is
 * given no current value. As const keeps the values literal for cmd.changeCase.
 */
const CASES = [
  { value: 'sentence', label: 'أول حرف في الجملة كبير.' },
  { value: 'lower', label: 'أحرف صغيرة' },
  { value: 'upper', label: 'أحرف كبيرة' },
  { value: 'title', label: 'أول حرف في كل كلمة كبير' },
  { value: 'toggle', label: 'تبديل حالة الأحرف' },
] as const

/**
 * Lays out two rows of controls that read their state from cmd and write through it. In the font
 * select, a family missing from FONTS falls back to the empty value of the dash. In the size
 * select, the Set drops a current size that is already listed and the numeric sort puts a new one
 * in its place: 13 comes between 12 and 14, and 100 after 88, where sorting as strings would put
 * it right after 10.
 */
export function FontGroup({ cmd }: PointProps) {
  // The element gives what is set on it as a whole, the text shadow and the letter spacing, while
  // bold and the other marks are asked of cmd.isActive. In the font colour drop, a pick without a
  // colour means the automatic one and goes to cmd.automaticColor instead of cmd.setColor.
  const { selectedEl: el, theme, fontSize } = cmd
  // One flag for every control of the group: without text to work on, none of them has anything to
  // change.
  const disabled = !cmd.hasText
  // The one name serves three times: as the icon, as the mark that isActive looks up, and as the
  // method of cmd that toggles it. A further mark fits in here if all three exist under the same
  // name. The shortcut is passed on for display and may be missing, as it is for strike.
  const markButton = (mark: 'bold' | 'italic' | 'underline' | 'strike', label: string, shortcut?: string) => (
    <Btn
      icon={<Icon name={mark} />}
      {...{ label, shortcut, disabled }}
      active={cmd.isActive(mark)}
      onClick={cmd[mark]}
    />
  )
  return (
    <Group title="الخط">
      <div className="rb-rows">
        <div className="rb-row">
          <select
            className="rb-select slide-font"
            aria-label={tr('الخط')}
            title={tr('الخط')}
            data-ar="الخط"
            disabled={disabled}
            value={FONTS.find(family => family === cmd.fontFamily) ?? ''}
            onChange={event => cmd.setFont(event.target.value)}
          >
            <option value="">—</option>
            {FONTS.map(family => (
              <option key={family}>{family}</option>
            ))}
          </select>
          <select
            className="rb-select slide-font-size"
            aria-label={tr('حجم الخط')}
            title={tr('حجم الخط')}
            data-ar="حجم الخط"
            disabled={disabled}
            value={fontSize}
            onChange={event => cmd.setFontSize(Number(event.target.value))}
          >
            {[...new Set([...SIZES, fontSize])]
              .sort((a, b) => a - b)
              .map(size => (
                <option key={size}>{size}</option>
              ))}
          </select>
          <Btn
            icon={<Icon name="font-grow" />}
            label="تكبير الخط"
            disabled={disabled}
            onClick={() => cmd.growFont(1)}
          />
          <Btn
            icon={<Icon name="font-shrink" />}
            label="تصغير الخط"
            disabled={disabled}
            onClick={() => cmd.growFont(-1)}
          />
          <Btn
            icon={<Icon name="clear-format" />}
            label="مسح التنسيق"
            disabled={disabled}
            onClick={cmd.clearFormat}
          />
        </div>
        <div className="rb-row">
          {markButton('bold', 'غامق', 'Ctrl+B')}
          {markButton('italic', 'مائل', 'Ctrl+I')}
          {markButton('underline', 'تسطير', 'Ctrl+U')}
          <Btn
            icon={<span className="shadowed-letter">S</span>}
            label="ظل النص"
            active={!!el?.textShadow}
            disabled={disabled}
            onClick={cmd.textShadow}
          />
          {markButton('strike', 'يتوسطه خط')}
          <ChoiceDrop
            icon={<Icon name="letter-spacing" />}
            label="تباعد الأحرف"
            disabled={disabled}
            options={SPACINGS}
            current={el?.spacing ?? 0}
            onPick={cmd.setSpacing}
          />
          <ChoiceDrop
            icon={<Icon name="case" />}
            label="تغيير حالة الأحرف"
            disabled={disabled}
            options={CASES}
            onPick={cmd.changeCase}
          />
          <SwatchDrop
            icon={<Icon name="highlight" />}
            label="لون تمييز النص"
            indicator={HIGHLIGHTS[0]}
            disabled={disabled}
            colors={HIGHLIGHTS}
            clearLabel="بلا لون"
            onPick={cmd.setHighlight}
          />
          <SwatchDrop
            icon={<Icon name="font-color" />}
            label="لون الخط"
            indicator={theme.accent}
            disabled={disabled}
            colors={[theme.accent, theme.accent2, ...TEXT_COLORS]}
            clearLabel="اللون التلقائي"
            onPick={color => (color ? cmd.setColor(color) : cmd.automaticColor())}
          />
        </div>
      </div>
    </Group>
  )
}
