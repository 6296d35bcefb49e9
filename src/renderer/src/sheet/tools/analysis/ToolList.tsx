// The list of the analysis tools, of which one is chosen.

import { trAs } from '../../../i18n'
import { arrowKeys, Modal } from '../../../ui'
import { TOOLS, type Tool } from '../../analysis'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { TOOL_DIALOG } from './ToolDialog'

/**
 * Shows one button for each entry of `TOOLS`; pressing one opens `TOOL_DIALOG` with that tool as
 * its argument, in the same 'analysis' slot.
 */
export const TOOL_LIST: Hosted = { slot: 'analysis', View: ToolList }

/**
 * The selector has to match the class of the buttons below, or the arrow keys find nothing to move
 * between.
 */
const listKeys = arrowKeys('.menu-item')

function ToolList({ onClose }: HostedProps<void>) {
  const ctl = useController()
  return (
    <Modal title="تحليل البيانات" onClose={onClose}>
      <div className="analysis-tools" onKeyDown={listKeys}>
        {Object.values<Tool>(TOOLS).map((tool, i) => (
          <button
            key={tool.label}
            type="button"
            className="menu-item"
            data-ar={tool.label}
            autoFocus={!i}
            onClick={() => ctl.show(TOOL_DIALOG, tool)}
          >
            {trAs(tool.label, tool.en)}
          </button>
        ))}
      </div>
    </Modal>
  )
}
