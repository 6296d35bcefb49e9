// One floating object in its box, with the marks of the selection.

import { memo, useMemo } from 'react'
import { tr } from '../../../i18n'
import { useController } from '../../commands'
import type { SheetObject } from '../../model/records'
import type { ScreenBox } from '../../objects/anchors'
import { HANDLES } from '../../objects/dragging'
import { controlOf, ObjectBody } from './ObjectBody'
import type { OnPress } from './useObjectDrag'

/**
 * Draws one floating object at the box it is given, with its body inside and, for the selected
 * one, the handles. Each press goes to `onPress` with the object's id and what was grabbed:
 * 'move', a handle, or 'none' for a press inside a control, which has a grip to be moved by.
 */
interface ObjectFrameProps extends ScreenBox {
  id: string
  object: SheetObject
  zoom: number
  mark?: 'selected' | 'member'
  isDragged: boolean
  /** A grip above it would be cut off: it stands below. */
  isAtTop: boolean
  onPress: OnPress
}

export const ObjectFrame = memo(
  ({ id, object, x, y, w, h, zoom, mark, isDragged, isAtTop, onPress }: ObjectFrameProps) => {
    const isControl = !!controlOf(useController(), object)
    // In a drag the size follows the box, which is in screen pixels: 300 wide at zoom 1.5 is 200
    // in the record's units. At rest the record's own size counts.
    const [width, height] = isDragged ? [Math.round(w / zoom), Math.round(h / zoom)] : [object.w, object.h]
    // Rounding alone is no resize: 200.4 stored and 200 here keep the same record, so that a mere
    // move does not make the memoised `ObjectBody` draw again.
    const sized = useMemo(() => {
      const isResized = Math.abs(width - object.w) >= 1 || Math.abs(height - object.h) >= 1
      return isResized ? { ...object, w: width, h: height } : object
    }, [object, width, height])
    const place = isDragged ? { translate: `${x}px ${y}px`, willChange: 'translate' } : { left: x, top: y }
    return (
      <div
        className="sheet-object"
        data-id={id}
        data-kind={object.kind}
        data-mark={mark}
        style={{ ...place, width: w, height: h }}
        onPointerDown={event => onPress(event, id, isControl ? 'none' : 'move')}
      >
        <ObjectBody id={id} object={sized} zoom={zoom} />
        {mark === 'selected' && isControl && (
          <div
            className="object-grip"
            data-below={isAtTop || undefined}
            title={tr('اسحب للتحريك')}
            onPointerDown={event => onPress(event, id, 'move')}
          />
        )}
        {mark === 'selected' &&
          HANDLES.map(handle => (
            <i key={handle} data-handle={handle} onPointerDown={event => onPress(event, id, handle)} />
          ))}
      </div>
    )
  },
)
