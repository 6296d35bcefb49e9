// Choosing the screen or window to record.

import { useState } from 'react'
import { ScreenshotDialog } from '../../../insertDialogs'
import { CheckBox } from '../../../ui'
import type { DialogEntry } from '../../commands'
import { recordingSlice } from './recording'

/**
 * Lets the user pick a screen or window and tick the microphone, then closes and starts the shared
 * recorder with both choices.
 */
export const RECORD_DIALOG: DialogEntry = {
  family: 'insert',
  Dialog: function RecordSourceDialog({ controller, onClose }) {
    const [mic, setMic] = useState(true)
    // Only the second argument counts here: it names the source, while the picture of it is not
    // needed.
    const record = (_picture: string, screen: string) => {
      onClose()
      void controller.slice(recordingSlice).start({ screen, mic })
    }
    return (
      <ScreenshotDialog title="تسجيل الشاشة" onPick={record} onClose={onClose}>
        <CheckBox label="تسجيل الصوت من الميكروفون" value={mic} onChange={setMic} />
      </ScreenshotDialog>
    )
  },
}
