// The ribbon's frame: the strip of tabs, and the groups of the one shown.

import { useState } from 'react'
import { trAs } from '../../i18n'
import { RibbonPanel } from '../../ui'
import { TabStrip } from '../../ui/ribbon/TabStrip'
import { useController, useWatch } from '../commands'

const HOME = 'الصفحة الرئيسية'

export function SheetRibbon() {
  const ctl = useController()
  const { tabs, stripEnd } = ctl.lists
  const [chosen, setChosen] = useState(HOME)
  const [collapsed, setCollapsed] = useState(false)
  // For each tab the words on its button, or null while it is not offered.
  const texts = useWatch(() =>
    tabs.map(tab => (tab.when?.(ctl) === false ? null : (tab.text?.(ctl) ?? tab.label))),
  )
  const offered = tabs.flatMap((tab, i) =>
    texts[i] ? { ...tab, id: tab.label, label: texts[i], contextual: !!tab.when } : [],
  )
  // The choice stays while its tab is away, and counts again when the tab is back.
  const shownTab =
    offered.find(({ id }) => id === chosen) ?? offered.find(({ id }) => id === HOME) ?? offered[0]

  const choose = (label: string) => {
    setChosen(offered.find(tab => tab.label === label)!.id)
    setCollapsed(false)
  }
  return (
    <div className="ribbon">
      <TabStrip
        tabs={offered}
        current={shownTab?.label}
        collapsed={collapsed}
        onChoose={choose}
        onCollapse={setCollapsed}
      >
        {stripEnd.map((Item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lists never change
          <Item key={index} />
        ))}
      </TabStrip>
      {shownTab && !collapsed && (
        <RibbonPanel content={shownTab.label} label={trAs(shownTab.label, shownTab.en)}>
          {shownTab.groups.map((Group, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lists never change
            <Group key={`${shownTab.id} ${index}`} />
          ))}
        </RibbonPanel>
      )}
    </div>
  )
}
