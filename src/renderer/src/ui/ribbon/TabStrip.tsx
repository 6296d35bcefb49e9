// The row of a ribbon's tabs, with the button that folds the ribbon away.

import type { KeyboardEvent, ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { tr, trAs } from '../../i18n'
import { arrowKeys, focusables } from '../focus'
import { Icon } from '../icons/Icon'
import { stop } from './Btn'

export interface StripTab {
  /**
   * It is also the React key and what `current` is compared with, so two tabs in one strip can't
   * share it.
   */
  label: string // Arabic; it is the tab's id too
  en?: string
  contextual?: boolean
  disabled?: boolean
}

interface TabStripProps {
  tabs: readonly StripTab[]
  current: string
  collapsed: boolean
  /**
   * Also called for the tab that is already chosen, as when ArrowDown clicks it to unfold the
   * ribbon.
   */
  onChoose: (label: string) => void
  /**
   * Gets the state that is wanted, not the present one.
   */
  onCollapse: (collapsed: boolean) => void
  /** The buttons at the strip's end. */
  children?: ReactNode
}

const moveAmongTabs = arrowKeys('[role="tab"]', 'row')

/** The arrow keys choose the next tab, and go down into the first group; a folded ribbon unfolds only then. */
function tabKeys(event: KeyboardEvent<HTMLElement>): void {
  // A function, because the answer changes while a key is handled: a folded ribbon has no panel
  // until the click below has drawn it.
  const panel = () => event.currentTarget.parentElement?.querySelector<HTMLElement>('.rb-panel')
  const tab = event.target as HTMLElement
  if (event.key === 'ArrowDown' && tab.matches('[role="tab"]')) {
    event.preventDefault()
    // Without `flushSync` the new panel might not be in the document yet on the next line, and the
    // focus would stay on the tab. If the click draws no panel, nothing is focused.
    if (!panel()) flushSync(() => tab.click())
    const drawn = panel()
    if (drawn) focusables(drawn)[0]?.focus()
    return
  }
  // This has to run before `activeElement` is read: the tab that now has the focus is compared
  // with the one the key was pressed on.
  moveAmongTabs(event)
  const next = document.activeElement as HTMLElement
  // While the ribbon is folded only the focus moves, since a click would choose the tab. With a
  // panel drawn, the choice follows the focus.
  if (next !== tab && next.matches('[role="tab"]') && panel()) next.click()
}

export function TabStrip({ tabs, current, collapsed, onChoose, onCollapse, children }: TabStripProps) {
  return (
    <div className="rb-tabs" role="tablist" aria-label={tr('الشريط')} onKeyDown={tabKeys}>
      {tabs.map(tab => (
        <TabButton key={tab.label} {...tab} selected={tab.label === current} onChoose={onChoose} />
      ))}
      <span className="rb-tabs-end">
        {children}
        <CollapseButton collapsed={collapsed} onToggle={() => onCollapse(!collapsed)} />
      </span>
    </div>
  )
}

interface TabButtonProps extends StripTab {
  selected: boolean
  onChoose: (label: string) => void
}

/**
 * Only the selected tab is in the Tab order; the others are reached with the arrow keys. If
 * `current` matches no label, Tab reaches none of them.
 */
function TabButton({ label, en, contextual, selected, disabled, onChoose }: TabButtonProps) {
  const classes = [contextual && 'contextual', selected && 'active'].filter(Boolean).join(' ')
  return (
    <button
      type="button"
      role="tab"
      className={classes || undefined}
      aria-selected={selected}
      tabIndex={selected ? 0 : -1}
      data-ar={label}
      data-en={en}
      disabled={disabled}
      onMouseDown={stop}
      onClick={() => onChoose(label)}
    >
      {trAs(label, en)}
    </button>
  )
}

function CollapseButton({ collapsed, onToggle }: { collapsed: boolean; onToggle: () => void }) {
  const name = tr(collapsed ? 'إظهار الشريط' : 'طي الشريط')
  return (
    <button
      type="button"
      className="icon-btn"
      aria-label={name}
      title={name}
      aria-expanded={!collapsed}
      onMouseDown={stop}
      onClick={onToggle}
    >
      <Icon name={collapsed ? 'chevron-down' : 'chevron-up'} size={16} />
    </button>
  )
}
