// The word processor's ribbon: its tabs and the panel of the chosen one.

import type { Editor } from '@tiptap/core'
import { useCallback, useEffect, useRef, useState } from 'react'
import { trAs } from '../../i18n'
import { Btn, Icon, RibbonPanel, TabStrip } from '../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../actions'
import { handPainter } from '../tools/formatting/text'
import { splitHistory } from '../undo/steps'
import { TABS } from './lists'
import { ModeMenu } from './ModeMenu'
import { ShareMenu } from './ShareMenu'
import './ribbon.css'

const HOME = 'الرئيسية'
/** Where a reader goes whose tab needs a document that can be changed. */
const READING = 'عرض'

const isShown = (tab: RibbonTab, context: EditorContext) => tab.shown?.(context) ?? true
const isUsable = (tab: RibbonTab, reading: boolean) => !reading || !!tab.whileViewing

/** The tab itself, or the one that takes its place when it is gone or cannot be used. */
function settle(chosen: string, shown: readonly RibbonTab[], reading: boolean): string {
  const find = (label: string | undefined) => shown.find(tab => tab.label === label)
  const tab =
    find(chosen) ?? find(TABS.find(({ label }) => label === chosen)?.after) ?? find(HOME) ?? shown[0]
  if (!tab || isUsable(tab, reading)) return tab?.label ?? chosen
  const other = [find(READING), ...shown].find(other => other && isUsable(other, reading))
  return other?.label ?? tab.label
}

function usePainterIn(editor: Editor): void {
  const before = useRef(editor)
  useEffect(() => {
    handPainter(before.current, editor)
    before.current = editor
  }, [editor])
}

/** `readOnly`: the document itself cannot be changed here. Read mode hides the ribbon and leaves its tab alone. */
export function Ribbon({ editor, actions, readOnly }: EditorContext & { readOnly: boolean }) {
  usePainterIn(editor)
  const [chosen, setChosen] = useState(HOME)
  const [collapsed, setCollapsed] = useState(false)
  const reading = readOnly || actions.viewing
  const shown = useFollow(editor, () => TABS.filter(tab => isShown(tab, { editor, actions })), [actions])
  const [before, setBefore] = useState<readonly RibbonTab[]>([])
  if (before !== shown) setBefore(shown)
  const come = shown.findLast(tab => tab.selects && !before.includes(tab))
  const current = settle(come?.label ?? chosen, shown, reading)
  if (current !== chosen) setChosen(current) // it stays there when the reason has gone

  const choose = useCallback((label: string) => {
    setChosen(label)
    setCollapsed(false)
  }, [])
  const tab = shown.find(({ label }) => label === current)

  // Every button is a step of its own for undo, with nothing that was typed just before or after.
  const split = () => splitHistory(editor)
  return (
    <div className="ribbon" onClickCapture={split} onClick={split}>
      <TabStrip
        tabs={shown.map(tab => ({
          label: tab.label,
          en: tab.en,
          contextual: !!tab.shown,
          disabled: !tab.shown && !isUsable(tab, reading),
        }))}
        current={current}
        collapsed={collapsed}
        onChoose={choose}
        onCollapse={setCollapsed}
      >
        <Btn
          showLabel
          icon={<Icon name="comment" size={16} />}
          label="تعليقات"
          onClick={() => actions.openPanel('comments')}
        />
        <ModeMenu actions={actions} />
        <ShareMenu actions={actions} />
      </TabStrip>
      {!collapsed && tab && (
        <RibbonPanel
          content={`${current} ${actions.layout.namedStyles?.length ?? 0}`}
          label={trAs(tab.label, tab.en)}
        >
          <tab.Panel key={current} editor={editor} actions={actions} />
        </RibbonPanel>
      )}
    </div>
  )
}
