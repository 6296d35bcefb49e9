// The button beside a field that is filled by selecting something in the document.

import { tr } from '../i18n'
import { Icon } from './icons/Icon'

export function PickButton({ disabled, onClick }: { disabled?: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      className="icon-btn"
      aria-label={tr('تحديد في الورقة')}
      title={tr('تحديد في الورقة')}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon name="select" size={16} />
    </button>
  )
}
