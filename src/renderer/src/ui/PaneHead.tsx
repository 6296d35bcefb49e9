// The head of a side pane: its title, the way back and the way out. The pane itself is an element of class "side-pane".

import { tr, trWith } from '../i18n'
import type { IconName } from './icons'
import { Icon } from './icons/Icon'

interface PaneHeadProps {
  title: string
  /** That of the button which opens the pane. The way back takes its place. */
  icon: IconName
  /** The close button's name, where "Close" and the title say too little. */
  closeLabel?: string
  onClose: () => void
  onBack?: () => void
}

export function PaneHead({ title, icon, closeLabel, onClose, onBack }: PaneHeadProps) {
  const name = tr(title)
  return (
    <header className="pane-head">
      {onBack ? (
        <button
          type="button"
          className="icon-btn"
          aria-label={tr('رجوع')}
          title={tr('رجوع')}
          autoFocus // what opened this has gone, and keys would reach the document
          onClick={onBack}
        >
          <Icon name="back" size={18} />
        </button>
      ) : (
        <Icon name={icon} size={18} />
      )}
      <h2>{name}</h2>
      <button
        type="button"
        className="icon-btn"
        aria-label={closeLabel ? tr(closeLabel) : trWith('إغلاق {0}', name)}
        title={tr('إغلاق')}
        onClick={onClose}
      >
        <Icon name="close" size={18} />
      </button>
    </header>
  )
}
