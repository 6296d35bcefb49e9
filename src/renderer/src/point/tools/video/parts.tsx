// The button that starts an export, and the dialog that stands while it runs.

import { tr, trWith } from '../../../i18n'
import { Btn, Frame, Icon } from '../../../ui'
import type { PointProps } from '../../commands'
import { exportSlice } from './exporting'

export function ExportVideoButton({ cmd }: Pick<PointProps, 'cmd'>) {
  return <Btn large icon={<Icon name="video" />} label="تصدير إلى فيديو" onClick={cmd.exportVideo} />
}

export function VideoProgress({ controller }: PointProps) {
  const { running } = controller.slice(exportSlice)
  if (!running) return null
  const { index, total, seconds, stop } = running
  const reached = Math.min(index + 1, total)
  const place = trWith('جارٍ صنع الفيديو: الشريحة {0} من {1}', reached, total)
  // Only the button cancels: a stray press beside the dialog would throw away minutes of work.
  return (
    <Frame label={tr('تصدير إلى فيديو')} className="video-progress">
      <h2>{tr('تصدير إلى فيديو')}</h2>
      <p role="status">{place}</p>
      <progress aria-label={place} value={reached} max={total} />
      <p className="hint">{trWith('مدة الفيديو نحو {0} ثانية.', seconds)}</p>
      <div className="modal-actions">
        <button type="button" className="btn" onClick={() => stop.abort()}>
          {tr('إلغاء')}
        </button>
      </div>
    </Frame>
  )
}
