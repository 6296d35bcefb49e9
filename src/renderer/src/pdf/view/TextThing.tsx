// A line of text on a page: drawn where it was edited or is dragged, else an unseen place over the page's own.

import type { PointerEvent } from 'react'
import { trWith } from '../../i18n'
import type { TextBlock } from '../model/analysis'
import type { TextEdit } from '../model/edits'
import { boxStyle, textStyle } from './boxStyle'
import { openByKey } from './openByKey'
import { TextRuns } from './TextRuns'
import type { Thing } from './thing'

interface TextThingProps {
  thing: Thing
  line: TextBlock | TextEdit
  isDrawn: boolean
  isChosen: boolean
  place?: string // in words
  pageWidth: number
  onGrab?: (event: PointerEvent<HTMLElement>) => void
}

/**
 * While the line is not drawn, the button has only its box and no content, so the page's own
 * letters show through it, yet it still takes clicks and carries the label.
 */
export function TextThing({ thing, line, isDrawn, isChosen, place, pageWidth, onGrab }: TextThingProps) {
  const { box, open } = thing
  // The thing's box comes last so that it wins over the line's own place, as when the line is
  // being dragged. Only a line with `cover` brings its own colour here; any other is drawn black,
  // unless a run's style sets something else.
  const look = { ...line, ...box, color: 'cover' in line ? line.color : '#000000' }
  return (
    <button
      type="button"
      className={!isDrawn ? 'pdf-hit' : 'rows' in line && line.rows ? 'pdf-hit pdf-rows' : 'pdf-hit pdf-text'}
      tabIndex={-1}
      data-thing={thing.key}
      aria-pressed={isChosen || undefined}
      aria-description={place}
      data-gone={thing.isGone || undefined}
      aria-label={trWith(thing.isGone ? 'محذوف: {0}' : 'تعديل: {0}', line.text)}
      translate="no"
      style={{ ...(isDrawn ? textStyle(look, pageWidth) : boxStyle(box)), zIndex: thing.z }}
      onPointerDown={onGrab}
      onClick={event => openByKey(event, open)}
    >
      {isDrawn && <TextRuns line={line} />}
    </button>
  )
}
