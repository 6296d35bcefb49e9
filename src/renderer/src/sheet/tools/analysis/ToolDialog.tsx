// The dialog of one analysis tool: its ranges, its options, and where its table goes.

import { trAs } from '../../../i18n'
import { CheckBox, ChoiceBox, useFields } from '../../../ui'
import { FIRST_VALUES, type Tool } from '../../analysis'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { rangeName } from '../../model/address'
import { OkDialog, TextBox } from '../parts'
import { RangeBox } from '../picking'
import { fieldsOf, type ToolField } from './fields'
import { runTool } from './running'

/**
 * Collects one analysis tool's settings as text and runs the tool on submit. `ToolDialog` holds
 * the values, `fieldsOf` chooses from the tool and those values which fields are shown, and
 * `Field` picks the control for each one.
 */
export const TOOL_DIALOG: Hosted<Tool> = { slot: 'analysis', View: ToolDialog }

interface FieldProps {
  field: ToolField
  value: string
  onChange: (value: string) => void
}

function Field({ field: { label, en, control, takesCells }, value, onChange }: FieldProps) {
  // The values are all strings, so a check box is stored as 'yes' or 'no'.
  if (control === 'check')
    return <CheckBox label={label} value={value === 'yes'} onChange={on => onChange(on ? 'yes' : 'no')} />
  if (control) return <ChoiceBox label={label} options={control} value={value} onChange={onChange} />
  const Box = takesCells ? RangeBox : TextBox
  return <Box label={label} en={en} dir="ltr" value={value} onChange={onChange} />
}

function ToolDialog({ args: tool, onClose }: HostedProps<Tool>) {
  const ctl = useController()
  // The spread comes first, so that the address of the selection replaces the default `input`.
  const { values, field } = useFields({ ...FIRST_VALUES, input: rangeName(ctl.sel.range) })
  // Null means that the table was made and fits; `runTool` does not wait for the writing. After a
  // message the dialog stays open, with its values, for another try.
  const run = () => {
    const message = runTool(ctl, tool, values)
    if (message) void ctl.dialogs.info('تحليل البيانات', message)
    else onClose()
  }
  return (
    <OkDialog title={trAs(tool.label, tool.en)} className="analysis-fields" onSubmit={run} onClose={onClose}>
      {fieldsOf(tool, values).map(shown => (
        <Field key={shown.name} field={shown} {...field(shown.name)} />
      ))}
    </OkDialog>
  )
}
