// All that stands under the title bar. Each part follows the controller by itself: this one is drawn once.

import { type ComponentType, memo } from 'react'
import { useController } from '../commands'
import { FormulaBar } from '../tools/entry'
import { SheetTabs } from '../tools/sheets'
import { GridArea } from './GridArea'
import { Slots, WaitingSign } from './hosts'
import { OpenMenu } from './SheetMenu'
import { SheetRibbon } from './SheetRibbon'
import './workspace.css'

// biome-ignore lint/suspicious/noArrayIndexKey: the lists never change
const drawAll = (list: readonly ComponentType[]) => list.map((Item, index) => <Item key={index} />)

export const Workspace = memo(() => {
  const { lists } = useController()
  return (
    <>
      <SheetRibbon />
      <FormulaBar />
      <div className="sheet-row">
        <div className="sheet-main">
          <GridArea />
          <WaitingSign />
        </div>
        <Slots list={lists.panes} />
      </div>
      <SheetTabs />
      <footer className="status-bar">
        {drawAll(lists.statusStart)}
        <i className="bar-space" />
        {drawAll(lists.statusEnd)}
      </footer>
      <OpenMenu />
      <Slots list={lists.dialogs} />
      {drawAll(lists.fixtures)}
    </>
  )
})
