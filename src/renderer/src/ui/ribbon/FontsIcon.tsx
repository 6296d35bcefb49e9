// The icon of a theme's fonts: two letters of the interface's script.

import { tr } from '../../i18n'

export function FontsIcon() {
  return (
    <svg className="icon fonts-icon" width="20" height="20" viewBox="0 0 20 20" aria-hidden="true">
      <text x="10" y="15.5">
        {tr('أث')}
      </text>
    </svg>
  )
}
