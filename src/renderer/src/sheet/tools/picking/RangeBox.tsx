// A text field for a reference, whose button lets the user select the cells.

import { type ComponentProps, useRef } from 'react'
import { PickButton } from '../../../ui'
import { useController } from '../../commands'
import { TextBox } from '../parts'
import { pickCells } from './picking'

type RangeBoxProps = ComponentProps<typeof TextBox> & {
  /** The field takes formulas, which mean the same cells everywhere. */
  fixed?: boolean
  /** The field takes cells that are chosen apart, with Ctrl. */
  several?: boolean
}

export function RangeBox({ fixed, several, ...box }: RangeBoxProps) {
  const ctl = useController()
  const place = useRef<HTMLDivElement>(null)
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
