// The training pane: lessons whose steps point at the real controls.

import { useState } from 'react'
import { tr, trWith } from '../i18n'
import { readPreference, writePreference } from '../lib/preferences'
import { Icon } from '../ui'
import type { LessonStep, TrainingLesson } from './content'
import { Pane } from './Pane'
import { Spotlight } from './Spotlight'

/**
 * Lists the lessons and plays the open one step by step, with the spotlight on the control that
 * the step is about. TrainingPane owns the open lesson and the ids of finished ones, which it
 * keeps in the preferences; Lesson holds only the position. Leaving a lesson unmounts it, so
 * opening it again starts at the first step.
 */
interface TrainingPaneProps {
  lessons: readonly TrainingLesson[]
  /** Where this computer keeps the ids of the finished ones. */
  storageKey: string
  onClose: () => void
}

/**
 * Nothing stored counts as an empty list. Valid JSON of another shape also gives an empty list,
 * and entries that are not strings are dropped, so callers can rely on plain ids.
 */
function readFinished(key: string): string[] {
  try {
    const ids = JSON.parse(readPreference(key) ?? '[]')
    return Array.isArray(ids) ? ids.filter(id => typeof id === 'string') : []
  } catch {
    return [] // damaged: the next lesson that is finished replaces it
  }
}

function Lesson({ lesson: { title, steps }, onFinish }: { lesson: TrainingLesson; onFinish: () => void }) {
  const [index, setIndex] = useState(0)
  // Holds the step itself and not a flag, so the note shows only while that same step is current.
  const [missed, setMissed] = useState<LessonStep | null>(null)
  // Needs at least one step in the lesson; with none, step is undefined and reading its text
  // throws.
  const step = steps[index]
  const isLast = index === steps.length - 1
  // Checks no bounds: the back button is disabled at index 0, and on the last step the other
  // button finishes instead. With 5 steps, index 4 is the last.
  const go = (by: number) => {
    setMissed(null)
    setIndex(index + by)
  }
  return (
    <article>
      <h3>{tr(title)}</h3>
      <p className="hint">{tr(`الخطوة ${index + 1} من ${steps.length}`)}</p>
      <p aria-live="polite">{tr(step.text)}</p>
      {missed === step && (
        <p className="help-note" role="status">
          {tr('هذا الزر غير ظاهر الآن، ربما لأن الشريط ضيق أو التبويب مخفي.')}
        </p>
      )}
      <div className="pane-buttons">
        <button type="button" className="btn" disabled={!index} onClick={() => go(-1)}>
          {tr('السابق')}
        </button>
        <button type="button" className="btn primary" onClick={isLast ? onFinish : () => go(1)}>
          {tr(isLast ? 'إنهاء' : 'التالي')}
        </button>
      </div>
      <Spotlight step={step} onMissing={() => setMissed(step)} />
    </article>
  )
}

export function TrainingPane({ lessons, storageKey, onClose }: TrainingPaneProps) {
  const [finished, setFinished] = useState(() => readFinished(storageKey))
  const [open, setOpen] = useState<TrainingLesson | null>(null)
  // With a and b stored, a known here and c just finished, the result is a, b, c. The set keeps a
  // lesson that is done twice from being listed twice.
  const finish = ({ id }: TrainingLesson) => {
    // Read anew: another window may have finished one meanwhile.
    const all = [...new Set([...readFinished(storageKey), ...finished, id])]
    writePreference(storageKey, JSON.stringify(all))
    setFinished(all)
    setOpen(null)
  }
  const row = (lesson: TrainingLesson) => (
    <button key={lesson.id} type="button" className="pane-row help-lesson" onClick={() => setOpen(lesson)}>
      <span className="two-lines">
        <b>{tr(lesson.title)}</b>
        <small>{trWith('{0} خطوة · نحو {1} دقيقة', lesson.steps.length, lesson.minutes)}</small>
      </span>
      {finished.includes(lesson.id) && (
        <span role="img" aria-label={tr('أُنجز')}>
          <Icon name="check" size={18} />
        </span>
      )}
    </button>
  )
  return (
    <Pane title="التدريب" icon="lesson" onClose={onClose} onBack={open ? () => setOpen(null) : undefined}>
      {open ? <Lesson lesson={open} onFinish={() => finish(open)} /> : lessons.map(row)}
    </Pane>
  )
}
