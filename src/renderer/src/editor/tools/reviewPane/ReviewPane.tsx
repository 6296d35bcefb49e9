// The frame of the side panes of reviewing.

import type { ReactNode } from 'react'
import { tr } from '../../../i18n'
import { type IconName, PaneHead } from '../../../ui'
import './reviewPane.css'

interface ReviewPaneProps {
  title: string
  icon: IconName
  className?: string
  closeLabel?: string
  onClose: () => void
  children: ReactNode
}

/**
 * The title, icon, closeLabel and onClose are gathered in head and spread onto PaneHead. The title
 * goes there as it was given; tr is applied here only for the label of the aside.
 */
export function ReviewPane({ className = '', children, ...head }: ReviewPaneProps) {
  return (
    <aside className={`side-pane review-pane ${className}`} aria-label={tr(head.title)}>
      <PaneHead {...head} />
      {children}
    </aside>
  )
}

/** A button as wide as the pane. */
export function WideButton(props: {
  label: string
  primary?: boolean
  disabled?: boolean
  onClick: () => unknown
}) {
  // Label and primary are taken out first, so the spread puts only disabled and onClick on the
  // button element.
  const { label, primary, ...button } = props
  return (
    <div className="pane-buttons">
      <button type="button" className={primary ? 'btn primary' : 'btn'} {...button}>
        {tr(label)}
      </button>
    </div>
  )
}

/**
 * Labels serve as React keys before they are translated, so no two rows of one list may share a
 * label.
 */
export function Figures({ rows }: { rows: readonly [label: string, value: string | number][] }) {
  return (
    <dl className="review-figures figures">
      {rows.map(([label, value]) => (
        <div key={label}>
          <dt>{tr(label)}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
