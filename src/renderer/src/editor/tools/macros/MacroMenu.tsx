// The View tab's menu of macros.

import type { EditorContext } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'

/**
 * Shows the macro button, whose rows follow the state of the recording: one to begin when none
 * runs, and ones to stop and to pause or resume while one does. A row that does not apply is
 * false.
 */
export function MacroMenu({ actions }: Pick<EditorContext, 'actions'>) {
  const { recording, paused, show, record, stop, pause } = actions.macros
  return (
    <div data-macro-control>
      <ActionMenu
        large
        icon="macro"
        label="وحدات الماكرو"
        rows={() => [
          { label: 'عرض وحدات الماكرو', run: show },
          !recording && { label: 'تسجيل ماكرو…', run: record },
          recording && { label: 'إيقاف التسجيل', run: stop },
          recording && { label: paused ? 'استئناف المسجل' : 'إيقاف المسجل مؤقتًا', run: pause },
        ]}
      />
    </div>
  )
}
