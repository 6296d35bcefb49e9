// In the status bar while a macro is recorded; a press ends the recording.

import { tr } from '../../../i18n'
import { stop } from '../../../ui'
import type { EditorContext, StatusItem } from '../../actions'

function Recording({ actions: { macros } }: EditorContext) {
  if (!macros.recording) return null
  return (
    <button
      type="button"
      className="status-recording"
      title={tr('إيقاف التسجيل')}
      data-macro-control
      onMouseDown={stop}
      onClick={macros.stop}
    >
      <span aria-hidden>■ </span>
      {tr(macros.paused ? 'التسجيل متوقف مؤقتًا' : 'جارٍ تسجيل ماكرو')}
    </button>
  )
}

export const recordingItem: StatusItem = { name: 'macro', Item: Recording }
