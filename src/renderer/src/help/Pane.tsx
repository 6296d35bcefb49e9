// The frame that all panes of help share.

import type { ReactNode } from 'react'
import { tr } from '../i18n'
import { type IconName, PaneHead } from '../ui'
import './help.css'

interface PaneProps {
  title: string
  icon: IconName
  onClose: () => void
  onBack?: () => void
  children: ReactNode
}

export function Pane({ children, ...head }: PaneProps) {
  return (
    <aside className="side-pane help-pane" aria-label={tr(head.title)}>
      <PaneHead {...head} />
      {/* A list and what it opens do not share how far they are scrolled. */}
      <div className="pane-body" key={head.onBack ? 'opened' : 'list'}>
        {children}
      </div>
    </aside>
  )
}
