// Beside a thumbnail: the slide's number, and signs for what cannot be seen on it.

import type { ReactNode } from 'react'
import { tr } from '../../../i18n'
import { Icon } from '../../../ui'
import { animsOf, type SlideData } from '../../model'

/**
 * One label serves both as the hover title and as the name a screen reader gives, since
 * `role="img"` makes the sign inside one picture.
 */
const Mark = ({ label, children }: { label: string; children: ReactNode }) => (
  <span role="img" aria-label={tr(label)} title={tr(label)}>
    {children}
  </span>
)

interface SlideMarksProps {
  slide: SlideData
  number: number
  changed: boolean
}

export function SlideMarks({ slide, number, changed }: SlideMarksProps) {
  const { transition, comments } = slide
  // A transition may be there and still not show: with kind 'none' and no sound, a slide that only
  // has `after` set gets the clock below but no ✦. A sound alone is enough for the ✦.
  const comesIn = transition && (transition.kind !== 'none' || transition.sound)
  return (
    <span className="slide-marks">
      <span>{comesIn ? `${number} ✦` : number}</span>
      {animsOf(slide).length > 0 && <Mark label="فيها حركات">★</Mark>}
      {transition?.after !== undefined && (
        <Mark label="تقدم تلقائي">
          <Icon name="clock" size={13} />
        </Mark>
      )}
      {!!comments?.length && (
        <Mark label="تعليقات">
          <Icon name="comment" size={13} />
        </Mark>
      )}
      {changed && (
        <Mark label="تغيير جديد">
          <span className="change-dot" />
        </Mark>
      )}
    </span>
  )
}
