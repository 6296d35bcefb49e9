// Up to nine slides on one page.

import { Fragment, use } from 'react'
import {
  type Box,
  type DeckTheme,
  type HandoutSettings,
  type NotesHeaderFooter,
  WIDE_STAGE_W,
} from '../../model'
import { handoutSlots, type NumberedSlide, pageSize } from '../../print'
import { SlideContext, SlideView } from '../../stage/render'
import { PaperPage, placed } from './PaperPage'

interface HandoutPageProps {
  /** Numbered frames show their places where there are none. */
  slides: readonly NumberedSlide[]
  /**
   * Only printed in the page's marks. It does not pick slides: the caller passes those of this
   * page.
   */
  page: number
  theme: DeckTheme
  width: number
  settings: HandoutSettings
  hf: NotesHeaderFooter
}

/**
 * Px between two rules, not scaled with the page, unlike the frame number below.
 */
const RULE_STEP = 23
const FRAME_NUMBER_PX = 16

/** A path, because a repeating background is printed as a blurred picture. */
function Rules({ box }: { box: Box }) {
  // A box 100 px high gets floor(100 / 23) = 4 rules, at 22.5, 45.5, 68.5 and 91.5. The half pixel
  // centres a one-px stroke on a pixel row. A box lower than 23 px gets none.
  const rules = Array.from(
    { length: Math.floor(box.h / RULE_STEP) },
    (_, i) => `M0 ${(i + 1) * RULE_STEP - 0.5}H${box.w}`,
  )
  return (
    <svg className="paper-rules" style={placed(box)} aria-hidden="true">
      <path d={rules.join('')} />
    </svg>
  )
}

/**
 * The slots lead: slide i goes into slot i, and slides beyond the last slot are not drawn. Frames
 * with numbers appear only if there are no slides at all, so a partly filled page leaves its other
 * slots empty, though their rules are still drawn.
 */
export function HandoutPage({ slides, page, theme, width, settings, hf }: HandoutPageProps) {
  const { stageW = WIDE_STAGE_W } = use(SlideContext)
  const size = pageSize(width, settings.landscape)
  return (
    <PaperPage size={size} hf={hf} page={page}>
      {handoutSlots(size, settings, stageW).map(({ slide: box, lines }, i) => (
        <Fragment key={`${box.x} ${box.y}`}>
          {slides[i] && (
            <div className="paper-slide" style={placed(box)}>
              <SlideView {...slides[i]} theme={theme} width={box.w} />
            </div>
          )}
          {!slides.length && (
            <div className="paper-slot" style={{ ...placed(box), fontSize: FRAME_NUMBER_PX * size.scale }}>
              {i + 1}
            </div>
          )}
          {lines && <Rules box={lines} />}
        </Fragment>
      ))}
    </PaperPage>
  )
}
