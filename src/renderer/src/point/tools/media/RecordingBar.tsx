// The bar that floats over the editor while a recording runs.

import { useEffect, useState } from 'react'
import { tr } from '../../../i18n'
import { Icon } from '../../../ui'
import type { PointProps } from '../../commands'
import { RECORDINGS, recordingSlice } from './recording'
import './media.css'

/**
 * Shows a floating bar with a running clock while the shared recorder has a recording. The bar
 * keeps no copy of that state: it reads `running` on each render, so it relies on the recorder's
 * redraws to appear and go. The clock counts from its own mounting.
 */
function Clock() {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    const start = Date.now()
    // Elapsed time comes from the system clock and not from counted ticks, so late ticks add no
    // drift.
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - start) / 1000)), 500)
    return () => clearInterval(timer)
  }, [])
  // 65 seconds show as 1:05, and an hour as 60:00.
  return (
    <bdi
      className="figures"
      role="timer"
    >{`${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`}</bdi>
  )
}

export function RecordingBar({ controller }: PointProps) {
  // `stop` and `cancel` are arrow fields, so they keep their `this` when taken out like this.
  const { running, stop, cancel } = controller.slice(recordingSlice)
  if (!running) return null
  return (
    <div className="recording-bar" role="status">
      <span className="recording-dot" />
      {tr(RECORDINGS[running.kind].running)}
      <Clock />
      <button type="button" className="btn primary" onClick={stop}>
        {tr('إيقاف وإدراج')}
      </button>
      <button
        type="button"
        className="icon-btn"
        aria-label={tr('إلغاء التسجيل')}
        title={tr('إلغاء التسجيل')}
        onClick={cancel}
      >
        <Icon name="close" size={16} />
      </button>
    </div>
  )
}
