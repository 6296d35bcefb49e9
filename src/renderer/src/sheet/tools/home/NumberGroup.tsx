// The Number group: the formats that are one pick away, and more or fewer decimals.

import { Btn, type Choice, ChoiceInput, Group, Icon } from '../../../ui'
import { useCommands, useWatch } from '../../commands'
import { readableCode } from '../../model/text/formatCodes'
import { MONEY, NUMBER_FORMATS, stepDecimals, withoutLanguage } from '../../model/text/formats'

/**
 * Shows the number format of the current style in a picker, with one-click formats and decimal
 * steps beside it. The watched format code is matched to a known preset, and a code that fits none
 * gets an entry of its own. Picks and buttons only send commands; the component keeps no state, so
 * what it shows follows from the watched style.
 */
const MORE = 'custom-new'

/**
 * Each `fmt` goes to `setStyle` as it stands, so it has to be a complete format code.
 */
const QUICK = [
  { icon: 'currency', label: 'تنسيق العملة', fmt: MONEY },
  { icon: 'percent', label: 'نسبة مئوية', fmt: '0%' },
  { icon: 'thousands', label: 'فاصل الآلاف', fmt: '#,##0.00' },
] as const

const STEPS = [
  { icon: 'decimal-more', label: 'زيادة المنازل العشرية', step: 1 },
  { icon: 'decimal-less', label: 'إنقاص المنازل العشرية', step: -1 },
] as const

export function NumberGroup() {
  const cmd = useCommands()
  const code = useWatch(ctl => ctl.cmd.style.fmt ?? 'General')
  // Both codes lose their language part before they are compared, so one that differs from a
  // preset only in that still finds it.
  const currentFormat =
    NUMBER_FORMATS.find(format => withoutLanguage(format.code) === withoutLanguage(code))?.id ?? 'custom'
  const options: Choice<string>[] = [
    ...NUMBER_FORMATS.map(({ id, label }) => ({ value: id, label })),
    ...(currentFormat === 'custom' ? [{ value: 'custom', label: readableCode(code), own: true }] : []),
    { value: MORE, label: 'تنسيقات أرقام إضافية…' },
  ]
  const openFormat = () => cmd.styles.openFormat('الرقم')
  const pick = (id: string) => {
    const preset = NUMBER_FORMATS.find(format => format.id === id)
    // General clears the format instead of storing a code; the watch above reads a missing format
    // as 'General' again.
    if (preset) cmd.setStyle({ fmt: id === 'general' ? undefined : preset.code })
    else if (id === MORE) openFormat()
  }
  const stepBy = (step: 1 | -1) => {
    const { value } = cmd
    // Steps from the format of the style handed in, not from the watched `code`, and keeps that
    // style's other fields.
    cmd.setStyle(style => ({ ...style, fmt: stepDecimals(style.fmt, value, step) }))
  }

  return (
    <Group title="الرقم" onMore={openFormat}>
      <div className="rb-rows sheet-number">
        <ChoiceInput
          label="تنسيق الأرقام"
          isOfFirst
          options={options}
          value={currentFormat}
          onChange={pick}
        />
        <div className="rb-row">
          {QUICK.map(({ icon, label, fmt }) => (
            <Btn key={icon} icon={<Icon name={icon} />} label={label} onClick={() => cmd.setStyle({ fmt })} />
          ))}
          {STEPS.map(({ icon, label, step }) => (
            <Btn key={icon} icon={<Icon name={icon} />} label={label} onClick={() => stepBy(step)} />
          ))}
        </div>
      </div>
    </Group>
  )
}
