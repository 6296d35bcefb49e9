// Protect Sheet: the password, and the actions that stay allowed.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { PROTECT_OPTIONS } from '../../model/protection'
import type { Sheet } from '../../model/workbook'
import { FieldBox, OkDialog, TextBox } from '../parts'
import { protectSheet } from './protecting'

const HINT =
  'الخلايا مؤمّنة افتراضيًا. لترك خلايا قابلة للتعديل، حددها واختر «إلغاء تأمين الخلية» من قائمة تنسيق (الصفحة الرئيسية) قبل الحماية، أو استخدم «السماح بتحرير النطاقات».'
const MASKED = { type: 'password', autoComplete: 'off' }

/**
 * The sheet comes in as the argument given on opening, so protection lands on that one and not on
 * whichever is current at submission.
 */
function ProtectSheetDialog({ args: sheet, onClose }: HostedProps<Sheet>) {
  const ctl = useController()
  const [password, setPassword] = useState('')
  const [again, setAgain] = useState('')
  // Empty at first, so nothing is allowed beyond the default until a box is ticked. The values are
  // stored in the order of ticking.
  const [allow, setAllow] = useState<readonly string[]>([])
  // Hashing takes time; OK stays disabled meanwhile so that a second submission cannot start. It
  // is not reset, as the dialog closes afterwards.
  const [isHashing, setHashing] = useState(false)
  // Two empty boxes are equal, so protecting without a password is possible. With 'abc' and an
  // empty second box OK is disabled, but the message waits until something is typed there: 'abc'
  // against 'ab' shows it.
  const differ = password !== again

  const submit = async () => {
    setHashing(true)
    await protectSheet(ctl, sheet, password, allow)
    onClose()
  }
  return (
    <OkDialog
      title="حماية الورقة"
      className="protect-sheet"
      disabled={differ || isHashing}
      onSubmit={() => void submit()}
      onClose={onClose}
    >
      <TextBox
        label="كلمة المرور لإلغاء حماية الورقة (اختيارية)"
        {...MASKED}
        value={password}
        onChange={setPassword}
      />
      <TextBox label="أعد إدخال كلمة المرور" {...MASKED} value={again} onChange={setAgain} />
      <p className="protect-mismatch" role="alert">
        {differ && again && tr('كلمتا المرور غير متطابقتين.')}
      </p>
      <FieldBox title="السماح لكل مستخدمي هذه الورقة بما يلي:">
        <div className="field-pair">
          {PROTECT_OPTIONS.map(({ value, label }) => (
            <CheckBox
              key={value}
              label={label}
              value={allow.includes(value)}
              onChange={isOn => setAllow(isOn ? [...allow, value] : allow.filter(each => each !== value))}
            />
          ))}
        </div>
      </FieldBox>
      <p className="hint">{tr(HINT)}</p>
    </OkDialog>
  )
}

export const PROTECT_DIALOG: Hosted<Sheet> = { slot: 'reviewDialog', View: ProtectSheetDialog }
