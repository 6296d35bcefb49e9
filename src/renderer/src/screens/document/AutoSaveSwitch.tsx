// The switch that pauses and resumes sending changes to the account.

import { tr } from '../../i18n'
import { stop } from '../../ui'

interface AutoSaveSwitchProps {
  on: boolean
  onChange: (on: boolean) => void
}

/**
 * The tip names the state that holds now, not what a press would lead to.
 */
const TIPS = {
  on: 'يُحفظ كل تغيير في حسابك تلقائيًا',
  off: 'تبقى التغييرات على هذا الجهاز حتى تعيد التشغيل',
}

/**
 * Keeps no state of its own: a press hands the opposite of `on` to onChange, and the switch looks
 * as before until the caller renders it with the new value.
 */
export function AutoSaveSwitch({ on, onChange }: AutoSaveSwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      className="auto-save"
      aria-checked={on}
      title={tr(TIPS[on ? 'on' : 'off'])}
      onMouseDown={stop}
      onClick={() => onChange(!on)}
    >
      <span>{tr('حفظ تلقائي')}</span>
      <span className="auto-save-track" aria-hidden="true" />
      <span className="auto-save-state">{tr(on ? 'تشغيل' : 'إيقاف')}</span>
    </button>
  )
}
