// A sheet of paper with the header, date, footer and page number of notes pages and handouts.

import { type ReactNode, use } from 'react'
import { formatDate } from '../../insert'
import type { Box, NotesHeaderFooter } from '../../model'
import type { PageSize } from '../../print'
import { SlideContext } from '../../stage/render'
import './paper.css'

/**
 * Px at scale 1; PageMarks multiplies it by the page's scale.
 */
const MARK_PX = 12

interface PageMarksProps {
  hf: NotesHeaderFooter
  page: number
  scale: number
}

function PageMarks({ hf, page, scale }: PageMarksProps) {
  // Both spans are rendered even when empty, so the end text is the second child in any case.
  const row = (className: string, start?: string, end?: ReactNode) => (
    <div className={className} style={{ fontSize: MARK_PX * scale }} translate="no">
      <span dir="auto">{start}</span>
      <span>{end}</span>
    </div>
  )
  // With an empty `hf` only the page number shows: it disappears on false alone, while the date
  // needs a true value.
  return (
    <>
      {row('paper-marks top', hf.header, hf.date && formatDate('short'))}
      {row('paper-marks bottom', hf.footer, hf.number !== false && page)}
    </>
  )
}

/**
 * The scale is left out because it comes with `size`, so the marks can't differ from the page.
 */
interface PaperPageProps extends Omit<PageMarksProps, 'scale'> {
  size: PageSize & { scale: number }
  children: ReactNode
}

/** On the page, which runs as the deck does. */
export const placed = ({ x, y, w, h }: Box) => ({ insetInlineStart: x, top: y, width: w, height: h })

/**
 * The direction set here decides which side `placed` measures from: with x = 40 a box stands 40 px
 * from the left edge in a left-to-right deck and 40 px from the right edge in a right-to-left one.
 */
export function PaperPage({ size, hf, page, children }: PaperPageProps) {
  return (
    <div className="paper-page" dir={use(SlideContext).dir} style={{ width: size.w, height: size.h }}>
      {children}
      <PageMarks hf={hf} page={page} scale={size.scale} />
    </div>
  )
}
