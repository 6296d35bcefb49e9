// The Size group of a selected picture: cropping, and its height and width.

import { useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { cropOf, lookOf, NO_CROP, type PictureCrop, SHAPES, type Size } from '../../../pictures'
import type { MenuRow } from '../../../ui'
import { Group, Spin } from '../../../ui'
import { useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { setImageAttrsAt } from '../../insert/pictures'
import { showPicture } from '../../pageLayout'
import { applyCrop, cropToRatio, SMALLEST, setLook, shownSize } from '../../pictures'
import { asOneStep } from '../../undo/steps'
import { cm, toPx } from '../formatting/lengths'
import { CropDialog } from './CropDialog'
import type { PictureProps } from './PictureAdjust'

/**
 * Each ratio is width over height, so "2:3" gives about 0.67 (upright) and "16:9" about 1.78
 * (lying).
 */
const RATIOS = ['1:1', '2:3', '3:4', '3:5', '4:5', '3:2', '4:3', '5:3', '5:4', '16:9', '16:10'].map(label => {
  const [width, height] = label.split(':').map(Number)
  return { label, ratio: width / height }
})

const IN_CM = { unit: 'سم', step: 0.1, min: 0, max: 200 }

export function PictureSize({ editor, attrs }: PictureProps) {
  /** As the picture was cropped when the dialog was opened. */
  const [cropping, setCropping] = useState<PictureCrop | null>(null)
  const size = useFollow(editor, shownSize)

  // Two edits, one for the shape and one for the sides, so the menu row runs this through
  // asOneStep to make them a single undo.
  const uncrop = () => {
    setLook(editor, { shape: undefined })
    applyCrop(editor, NO_CROP)
  }
  const crops = (): MenuRow[] => [
    { label: 'قص…', en: 'Crop…', run: () => setCropping(cropOf(attrs)) },
    { label: 'إزالة القص', run: () => asOneStep(editor, uncrop) },
    { title: 'قص إلى شكل' },
    ...SHAPES.map(({ id, label }) => ({
      label,
      checked: id === (lookOf(attrs).shape ?? 'rect'),
      // A picture without a stored shape counts as "rect", so that row is the one checked for it.
      run: () => setLook(editor, { shape: id }),
    })),
    { title: 'نسبة العرض إلى الارتفاع' },
    ...RATIOS.map(({ label, ratio }) => ({ label, run: () => cropToRatio(editor, ratio) })),
  ]
  // Three crops go to dialogResult: the one the dialog opened with, the one chosen, and the one
  // the picture has by now, as it may have changed meanwhile. setCropping(null) does not disturb
  // this, because `cropping` keeps its value within this render's closure.
  const crop = (chosen: PictureCrop) => {
    setCropping(null)
    asOneStep(editor, () => applyCrop(editor, dialogResult(cropping ?? chosen, chosen, cropOf(attrs))))
  }
  // Typing one side scales both by the same factor, which keeps the proportions. With 400 × 200 px
  // shown and a height typed that comes to 100 px, the scale is 0.5 and the result 200 × 100. The
  // size is read afresh here, not taken from the last render.
  const resize = (side: keyof Size) => (typed: number) => {
    const shown = shownSize(editor)
    // Confirming the number the box already shows must not resize the picture or add an undo step.
    if (typed <= 0 || typed === cm(shown[side])) return
    const scale = Math.max(SMALLEST, Math.round(toPx(typed))) / shown[side]
    // A very flat picture could round to nothing: 1000 × 3 at a scale of 0.1 would give a height
    // of 0, so each side keeps at least 1 px.
    const [width, height] = [shown.width, shown.height].map(length => Math.max(1, Math.round(length * scale)))
    // The keyboard stays where it is: a digit meant for the other box would take the picture's place.
    asOneStep(editor, () => setImageAttrsAt(editor, editor.state.selection.from, { width, height }))
    showPicture(editor)
  }

  return (
    <Group title="الحجم">
      <ActionMenu large icon="crop" label="قص" en="Crop" rows={crops} />
      <div className="rb-spins">
        <Spin label="ارتفاع" {...IN_CM} value={cm(size.height)} onChange={resize('height')} />
        <Spin label="عرض" en="Width" {...IN_CM} value={cm(size.width)} onChange={resize('width')} />
      </div>
      {cropping && (
        <CropDialog src={attrs.src} start={cropping} onDone={crop} onClose={() => setCropping(null)} />
      )}
    </Group>
  )
}
