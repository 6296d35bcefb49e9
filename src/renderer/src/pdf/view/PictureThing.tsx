// A picture on a page, of the file or put there. The page's own are drawn only once they are edited or dragged.

import type { PointerEvent } from 'react'
import { tr, trWith } from '../../i18n'
import { boxStyle } from './boxStyle'
import { openByKey } from './openByKey'
import type { Thing } from './thing'

interface PictureThingProps {
  thing: Thing
  label: string
  src?: string | null
  isChosen: boolean
  place?: string // in words
  onGrab?: (event: PointerEvent<HTMLElement>) => void
}

export function PictureThing({ thing, label, src, isChosen, place, onGrab }: PictureThingProps) {
  return (
    <button
      type="button"
      className="pdf-hit pdf-image"
      tabIndex={-1}
      data-thing={thing.key}
      data-gone={thing.isGone || undefined}
      aria-label={thing.isGone ? trWith('محذوف: {0}', tr(label)) : tr(label)}
      aria-pressed={isChosen}
      aria-description={place}
      style={{ ...boxStyle(thing.box), zIndex: thing.z }}
      onPointerDown={onGrab}
      onClick={event => openByKey(event, thing.open)}
    >
      {src && <img src={src} alt="" draggable={false} />}
    </button>
  )
}
