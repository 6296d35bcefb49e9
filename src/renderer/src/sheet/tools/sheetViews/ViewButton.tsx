// A button beside the list of a dialog of views.

import { tr } from '../../../i18n'

interface ViewButtonProps {
  label: string
  primary?: boolean
  disabled?: boolean
  onClick: () => void
}

export function ViewButton({ label, primary, ...button }: ViewButtonProps) {
  return (
    <button type="button" className={primary ? 'btn primary' : 'btn'} {...button}>
      {tr(label)}
    </button>
  )
}
