// The Home tab: the everyday commands of text, paragraphs and styles.

import { bridge } from '../../../../../bridge'
import { Btn, Group, Icon, Popover, SensitivityMenu } from '../../../ui'
import type { EditorContext, RibbonTab } from '../../actions'
import { CommandBtn } from '../../actions/CommandBtn'
import { SCREEN_COMMANDS } from '../../actions/screenCommands'
import { ClipboardGroup } from './ClipboardGroup'
import { EditingGroup } from './EditingGroup'
import { FontGroup } from './FontGroup'
import { ParagraphGroup } from './ParagraphGroup'
import { StylesGroup } from './StylesGroup'

/**
 * Lays out the Home tab from left to right of its source order: undo and redo, the five groups of
 * neighbouring modules, dictation and sensitivity. Each imported group gets the whole context and
 * does its own work. Dictation is drawn only where the bridge offers it, and a picked sensitivity
 * is written to the layout.
 */
function HomePanel(context: EditorContext) {
  const { editor, actions } = context
  const dictate = () => {
    // The focus goes to the text first, since the click may have taken it and dictated words go
    // where the focus is.
    editor.view.focus()
    // Both the bridge and its method may be absent. `void` marks the result as deliberately not
    // awaited.
    void bridge?.dictate?.()
  }
  return (
    <>
      <Group title="تراجع">
        <div className="rb-col">
          <CommandBtn command={SCREEN_COMMANDS.undo} context={context} />
          <CommandBtn command={SCREEN_COMMANDS.redo} context={context} />
        </div>
      </Group>
      <ClipboardGroup {...context} />
      <FontGroup {...context} />
      <ParagraphGroup {...context} />
      <StylesGroup {...context} />
      <EditingGroup {...context} />
      {bridge?.dictate && (
        <Group title="صوت">
          <Btn large icon={<Icon name="microphone" />} label="إملاء" shortcut="Win+H" onClick={dictate} />
        </Group>
      )}
      <Group title="الحساسية">
        <Popover large icon={<Icon name="shield-check" />} label="الحساسية">
          {close => (
            <SensitivityMenu
              value={actions.layout.sensitivity}
              onChange={sensitivity => actions.setLayout({ sensitivity })}
              close={close}
            />
          )}
        </Popover>
      </Group>
    </>
  )
}

export const homeTab: RibbonTab = { label: 'الرئيسية', Panel: HomePanel }
