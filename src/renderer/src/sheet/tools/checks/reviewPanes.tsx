// The Review tab's panes: they share one place and one frame.

import type { ComponentType, ReactNode } from 'react'
import { tr } from '../../../i18n'
import { Btn, Icon, type IconName, PaneHead } from '../../../ui'
import { type HostedProps, type SheetController, type SidePane, useWatch } from '../../commands'
import './checks.css'

/**
 * PaneButton tells panes apart by this name alone, so two panes must not share one.
 */
export type ReviewPaneName = 'thesaurus' | 'translate' | 'performance' | 'accessibility' | 'changes'

export interface ReviewPane extends SidePane {
  name: ReviewPaneName
  icon: IconName
}

/**
 * All these panes use the one slot, and openPane reads the same one. A pane with another slot
 * would never show its button as pressed.
 */
const SLOT = 'side'

function Pane(props: { title: string; icon: IconName; onClose: () => void; children: ReactNode }) {
  const { children, ...head } = props
  return (
    <aside className="side-pane" aria-label={tr(head.title)}>
      <PaneHead {...head} />
      {children}
    </aside>
  )
}

/**
 * To be called once for each pane, outside any component. It makes a new View each time, and React
 * would take that for another component and discard the state of the body, such as the last result
 * of a scan.
 */
export function reviewPane(
  name: ReviewPaneName,
  title: string,
  icon: IconName,
  Body: ComponentType,
): ReviewPane {
  const View = ({ onClose }: HostedProps<void>) => (
    <Pane title={title} icon={icon} onClose={onClose}>
      <Body />
    </Pane>
  )
  return { slot: SLOT, name, icon, View }
}

/**
 * The cast checks nothing at run time. If what the slot holds has no name, the result is null, as
 * with an empty slot.
 */
export const openPane = ({ state }: SheetController): ReviewPaneName | null =>
  (state.slots[SLOT]?.hosted as ReviewPane | undefined)?.name ?? null

export function togglePane(ctl: SheetController, pane: ReviewPane): void {
  if (ctl.isShown(pane)) ctl.hide(pane)
  else ctl.show(pane)
}

/** Pressed while its pane is open. */
export function PaneButton({
  pane,
  label,
  onClick,
}: {
  pane: ReviewPane
  label: string
  onClick: () => void
}) {
  // Asks whether its own pane is the open one, so the answer is the same however the pane was
  // opened or closed.
  const isOpen = useWatch(({ cmd }) => cmd.review.pane === pane.name)
  return <Btn large icon={<Icon name={pane.icon} />} label={label} isOpen={isOpen} onClick={onClick} />
}
