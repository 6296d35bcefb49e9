// The controls of macros: the View tab's menu, and the status bar's button while one is recorded.

import { tr } from '../../../i18n'
import { Group, Icon, stop } from '../../../ui'
import type { PointProps } from '../../commands'
import { MenuDrop, MenuItem } from '../pickers'

/**
 * The second item follows the state: it stops a recording that is under way and otherwise offers
 * to start one. The list of macros can be opened in both cases.
 */
export const MacrosGroup = ({ cmd: { macros } }: PointProps) => (
  <Group title="وحدات الماكرو">
    <div data-macro-control>
      <MenuDrop large icon={<Icon name="macro" />} label="وحدات الماكرو">
        {close => (
          <>
            <MenuItem label="عرض وحدات الماكرو" close={close} onClick={macros.show} />
            {macros.recording ? (
              <MenuItem label="إيقاف التسجيل" close={close} onClick={macros.stop} />
            ) : (
              <MenuItem label="تسجيل ماكرو…" close={close} onClick={macros.record} />
            )}
          </>
        )}
      </MenuDrop>
    </div>
  </Group>
)

/**
 * While nothing is recorded this gives false, which React renders as nothing. Two different stops
 * meet on the button: the one from the ui module handles the mouse press, and macros.stop ends the
 * recording on the click.
 */
export const RecordingItem = ({ cmd: { macros } }: PointProps) =>
  macros.recording && (
    <button
      type="button"
      className="status-recording"
      data-macro-control
      onMouseDown={stop}
      onClick={macros.stop}
    >
      <span className="macro-dot" aria-hidden>
        ●
      </span>
      {tr('جارٍ تسجيل ماكرو — إيقاف')}
    </button>
  )
