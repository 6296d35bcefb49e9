// A turning sign beside the words for what is under way.

import type { ReactNode } from 'react'
import { Icon } from '../../../ui'

export function Waiting({ children }: { children: ReactNode }) {
  return (
    <p className="check hint" role="status">
      <Icon name="refresh" size={16} className="turning" />
      {children}
    </p>
  )
}
