// The ribbon: the listed tabs whose condition holds, and the groups of the chosen one.

import { useState } from 'react'
import { tr, trAs } from '../../i18n'
import { RibbonPanel, TabStrip } from '../../ui'
import { Parts, type PointProps } from '../commands'

/**
 * The chosen tab is kept behind cmd, so commands can change it from elsewhere. Only the collapsed
 * state belongs to this component, and it is lost when the ribbon unmounts.
 */
export function PointRibbon({ controller, cmd }: PointProps) {
  const [collapsed, setCollapsed] = useState(false)
  const { tabs, stripEnd } = controller.lists
  const shown = tabs.filter(tab => tab.shown?.(cmd) ?? true)
  // The search runs over the shown tabs alone. When cmd.tab names one whose condition fails, tab
  // is undefined and the panel gets an empty name and no groups.
  const tab = shown.find(({ label }) => label === cmd.tab)
  return (
    <div className="ribbon" role="toolbar" aria-label={tr('الشريط')}>
      <TabStrip
        tabs={shown.map(({ label, en, shown }) => ({ label, en, contextual: !!shown }))}
        current={cmd.tab}
        collapsed={collapsed}
        onCollapse={setCollapsed}
        onChoose={label => {
          cmd.setTab(label)
          setCollapsed(false)
        }}
      >
        <Parts controller={controller} parts={stripEnd} />
      </TabStrip>
      {!collapsed && (
        <RibbonPanel content={tab?.label ?? ''} label={tab && trAs(tab.label, tab.en)}>
          <Parts key={tab?.label} controller={controller} parts={tab?.groups ?? []} />
        </RibbonPanel>
      )}
    </div>
  )
}
