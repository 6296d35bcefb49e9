// A text field for a reference, whose button lets the user select the cells.

import { type ComponentProps, useRef } from 'react'
import { PickButton } from '../../../ui'
import { useController } from '../../commands'
import { TextBox } from '../parts'
import { followedText, useShifts } from './followShifts'
import { pickCells } from './picking'

type RangeBoxProps = ComponentProps<typeof TextBox> & {
  /** The field takes formulas, which mean the same cells everywhere. */
  fixed?: boolean
  /** The field takes cells that are chosen apart, with Ctrl. */
  several?: boolean
  /** Its owner moves the reference along with its cells. */
  isFollowed?: boolean
}

export function RangeBox({ fixed, several, isFollowed, ...box }: RangeBoxProps) {
  const ctl = useController()
  const place = useRef<HTMLDivElement>(null)
  /** More rows may come or go before the box is drawn with the last change. */
  const latest = useRef(box.value)
  latest.current = box.value
  useShifts((...shifted) => {
    const moved = followedText(latest.current, ...shifted)
    if (isFollowed || moved === latest.current) return
    latest.current = moved
    box.onChange(moved)
  })
  const pick = async () => {
    const reference = await pickCells(ctl, fixed, several)
    if (reference) box.onChange(reference)
    place.current?.querySelector('input')?.focus()
  }
  return (
    <div className="field-pick" ref={place}>
      <TextBox dir="ltr" {...box} />
      <PickButton disabled={box.disabled} onClick={() => void pick()} />
    </div>
  )
}
