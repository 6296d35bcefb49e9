// The Protection tab: what a protected sheet does with these cells.

import { tr } from '../../../i18n'
import { CheckBox } from '../../../ui'
import type { TabProps } from './form'

/**
 * Each box shows one field of the form and writes it back as a patch of one key. `locked` is the
 * reverse of the style's `unlocked`, so a cell that has neither key shows as locked, with its
 * formula not hidden.
 */
export function ProtectionTab({ form, set }: TabProps) {
  return (
    <>
      <div className="field">
        <CheckBox label="مؤمّنة" value={form.locked} onChange={locked => set({ locked })} />
        <CheckBox label="مخفية" value={form.hiddenF} onChange={hiddenF => set({ hiddenF })} />
      </div>
      <p className="hint">
        {tr(
          'لا يعمل تأمين الخلايا ولا إخفاء الصيغ إلا بعد حماية ورقة العمل (تبويب مراجعة، مجموعة الحماية، زر حماية الورقة).',
        )}
      </p>
    </>
  )
}
