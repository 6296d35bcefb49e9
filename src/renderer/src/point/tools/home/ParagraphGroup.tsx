// The Home tab's group for lists, alignment and spacing.

import { Btn, Group, Icon, type IconName } from '../../../ui'
import type { PointProps } from '../../commands'
import { ChoiceDrop } from '../pickers'

/**
 * The label is the number as text, such as "1.15". The 1 has to stay in the list, since an element
 * without a line height is shown as having 1.
 */
const LINE_SPACINGS = [1, 1.15, 1.5, 2, 2.5, 3].map(value => ({ value, label: String(value) }))

/**
 * As with the line spacings, 1 is also what is shown for an element that has no column count of
 * its own.
 */
const COLUMNS = [
  { value: 1, label: 'عمود واحد' },
  { value: 2, label: 'عمودان' },
  { value: 3, label: 'ثلاثة أعمدة' },
]

/**
 * Most of the buttons come from one small helper, and the three choices with a current value use
 * ChoiceDrop. Lists are marked active through cmd.isActive, under names that differ from those of
 * the icons: 'bullets' is the icon and 'bulletList' the name asked for. The direction buttons read
 * the element's own dir instead.
 */
export function ParagraphGroup({ controller, cmd }: PointProps) {
  const el = cmd.selectedEl
  // Holds for all but the two direction buttons. With a selected table and no text, disabled is
  // true, but hasNoSide comes out false, so its direction can still be set. With nothing selected
  // both are true.
  const disabled = !cmd.hasText
  // Decides the icons alone. The commands speak of 'start' and 'end': from right to left, the
  // button for 'start' shows the align-right icon and still sends 'start'.
  const rtl = controller.dir === 'rtl'
  // The last parameter falls back to the group's own flag, so a button names it just to differ, as
  // the direction buttons do with hasNoSide. As it comes after active, such a call has to give
  // active too.
  const button = (icon: IconName, label: string, onClick: () => void, active?: boolean, off = disabled) => (
    <Btn icon={<Icon name={icon} />} {...{ label, onClick, active, disabled: off }} />
  )
  // A table has a direction, too: the side on which its first column stands.
  const hasNoSide = disabled && el?.kind !== 'table'
  return (
    <Group title="فقرة">
      <div className="rb-rows">
        <div className="rb-row">
          {button('bullets', 'تعداد نقطي', cmd.bullets, cmd.isActive('bulletList'))}
          {button('numbers', 'تعداد رقمي', cmd.numbering, cmd.isActive('orderedList'))}
          {button('outdent', 'تقليل مستوى القائمة', () => cmd.indent(-1))}
          {button('indent', 'زيادة مستوى القائمة', () => cmd.indent(1))}
          <ChoiceDrop
            icon={<Icon name="line-spacing" />}
            label="تباعد الأسطر"
            disabled={disabled}
            options={LINE_SPACINGS}
            current={el?.lineHeight ?? 1}
            onPick={cmd.setLineHeight}
          />
          {button('rtl', 'من اليمين إلى اليسار', () => cmd.setDir('rtl'), el?.dir === 'rtl', hasNoSide)}
          {button('ltr', 'من اليسار إلى اليمين', () => cmd.setDir('ltr'), el?.dir === 'ltr', hasNoSide)}
        </div>
        <div className="rb-row">
          {button(rtl ? 'align-right' : 'align-left', 'محاذاة إلى البداية', () => cmd.align('start'))}
          {button('align-center', 'توسيط', () => cmd.align('center'))}
          {button(rtl ? 'align-left' : 'align-right', 'محاذاة إلى النهاية', () => cmd.align('end'))}
          {button('justify', 'ضبط', () => cmd.align('justify'))}
          <ChoiceDrop
            icon={<Icon name="columns" />}
            label="أعمدة"
            disabled={disabled}
            options={COLUMNS}
            current={el?.cols ?? 1}
            onPick={cmd.setCols}
          />
          {button('align-top', 'محاذاة إلى الأعلى', () => cmd.valign('top'))}
          {button('align-middle', 'محاذاة إلى الوسط', () => cmd.valign('middle'))}
          {button('align-bottom', 'محاذاة إلى الأسفل', () => cmd.valign('bottom'))}
        </div>
      </div>
    </Group>
  )
}
