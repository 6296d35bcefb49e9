// A button of the two bars.

import { tr } from '../../i18n'
import { Icon, type IconName } from '../../ui'

interface ToolProps {
  icon: IconName
  label: string
  hint?: string // the tooltip, where it says more than the label
  text?: string // shown beside the icon
  pressed?: boolean
  disabled?: boolean
  primary?: boolean
  once?: boolean // a double click means it once
  onClick: () => void
}

export function Tool({ icon, label, hint, text, pressed, disabled, primary, once, onClick }: ToolProps) {
  return (
    <button
      type="button"
      className={primary ? 'btn primary pdf-save' : 'pdf-tool'}
      aria-label={tr(label)}
      aria-pressed={pressed}
      data-once={once}
      title={tr(hint ?? label)}
      aria-disabled={disabled || undefined} // a disabled button would lose the focus while its own work goes on
      onClick={disabled ? undefined : onClick}
    >
      <Icon name={icon} size={18} />
      {text && <span>{tr(text)}</span>}
    </button>
  )
}
