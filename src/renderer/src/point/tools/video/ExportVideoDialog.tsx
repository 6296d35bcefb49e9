// The question before a video is made: its quality and its timing.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceBox, FieldRow, Modal } from '../../../ui'
import type { DialogEntry } from '../../commands'
import type { VideoQuality } from '../../video/plan'
import { SecondsInput } from '../motion'
import { exportVideo } from './exporting'
import './video.css'

/**
 * Asks for quality, timing and seconds per slide, and hands the answers to `exportVideo`. What the
 * deck holds shapes the dialog: recorded timings or narration decide which timing is chosen at
 * first, and media on shown slides brings a warning. The answers live in the dialog's own state
 * until it is submitted, so closing it changes nothing in the deck.
 */
const QUALITIES = [
  { value: '1080', label: 'Full HD (1080p)' },
  { value: '720', label: 'HD (720p)' },
  { value: '480', label: 'قياسي (480p)' },
] as const
const TIMINGS = [
  { value: 'recorded', label: 'استخدام التوقيتات والسرد المسجلة' },
  { value: 'even', label: 'عدم استخدام التوقيتات والسرد المسجلة' },
] as const
const USUAL_SECONDS = 5

export const EXPORT_VIDEO_DIALOG: DialogEntry = {
  family: 'show',
  Dialog: function ExportVideoDialog({ controller, onClose }) {
    // Compared with undefined because an `after` of 0 is a timing too.
    const hasTimings = controller.slides.some(
      slide => slide.transition?.after !== undefined || slide.narration,
    )
    // Hidden slides and hidden elements don't count, so they bring no warning.
    const hasPlayers = controller.slides.some(
      ({ hidden, els }) => !hidden && els.some(({ kind, hide }) => kind === 'media' && !hide),
    )
    const [quality, setQuality] = useState<VideoQuality>('1080')
    // Read at the first render only; later the choice is the user's.
    const [timing, setTiming] = useState<'recorded' | 'even'>(hasTimings ? 'recorded' : 'even')
    const [secs, setSecs] = useState(USUAL_SECONDS)

    const submit = () => {
      // The dialog closes first, and the export goes on without it, reporting its own errors.
      onClose()
      void exportVideo(controller, { quality, secs, useTimings: timing === 'recorded' })
    }
    return (
      <Modal title="تصدير إلى فيديو" submit="إنشاء الفيديو" onSubmit={submit} onClose={onClose}>
        <ChoiceBox label="الجودة" options={QUALITIES} value={quality} onChange={setQuality} />
        <ChoiceBox label="التوقيت" options={TIMINGS} value={timing} onChange={setTiming} />
        <FieldRow label="الثواني لكل شريحة (للشرائح بلا توقيت)">
          <SecondsInput
            label="الثواني لكل شريحة (للشرائح بلا توقيت)"
            value={secs}
            step={0.5}
            read={entry => Math.min(60, Math.max(1, entry || USUAL_SECONDS))}
            onChange={setSecs}
          />
        </FieldRow>
        {hasPlayers && (
          <p className="field">
            {tr('مقاطع الفيديو والأصوات الموضوعة على الشرائح لا تعمل في الفيديو: تظهر صورة ثابتة بلا صوت.')}
          </p>
        )}
        <p className="hint">{tr('يُصنع الفيديو بتشغيل العرض كاملًا، فيأخذ من الوقت قدر مدة العرض.')}</p>
      </Modal>
    )
  },
}
