// The Adjust group of a selected picture: its colours, and what gives it new pixels.

import { useState } from 'react'
import {
  ARTISTIC,
  lookOf,
  type PictureAttrs,
  pictureEffect,
  removeBackground,
  setTransparentColor,
} from '../../../pictures'
import type { MenuRow } from '../../../ui'
import { Btn, Group, Icon } from '../../../ui'
import type { EditorContext } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { setImageAttrs } from '../../insert'
import { changePixels, resetPicture, setLook } from '../../pictures'
import { splitHistory } from '../../undo/steps'
import { askCompression, askCorrections, askOtherPicture, askTolerance } from './adjustments'
import { type LookRow, lookRow } from './lookRows'
import { Thumbs } from './Thumbs'
import { TransparentColorDialog } from './TransparentColorDialog'

export interface PictureProps extends EditorContext {
  /** Of the selected picture. */
  attrs: PictureAttrs
}

/** One change of pixels at a time. */
function usePixelChange({ editor, actions }: EditorContext) {
  const [busy, setBusy] = useState(false)
  // `make` gets the attributes of the picture and returns the source of the new one; `keep` holds
  // attributes to be stored along with it.
  const pixelChange = async (make: (attrs: PictureAttrs) => Promise<string>, keep?: PictureAttrs) => {
    // A change asked for while another is running is dropped, not queued.
    if (busy) return
    setBusy(true)
    // Stands before the wait, so the history is split when the user chooses and not when the
    // pixels are ready.
    splitHistory(editor)
    try {
      await changePixels(editor, make, keep)
    } catch (error) {
      // Failures end here with a message, so callers need not handle a rejected promise.
      console.warn('[pictures]', error)
      actions.toast('تعذّر تعديل هذه الصورة')
    } finally {
      // Runs after a failure too, or no further change of pixels would be possible.
      setBusy(false)
    }
  }
  return { busy, pixelChange }
}

/**
 * Splitting off `attrs` leaves the plain editor context, which is what the hook and the dialogs
 * are given.
 */
export function PictureAdjust({ attrs, ...context }: PictureProps) {
  const { editor, actions } = context
  // One flag serves all the changes of pixels in this group. Only the background button shows it;
  // the rows of the menus rely on the check in `pixelChange`.
  const { busy, pixelChange } = usePixelChange(context)
  const [pickingColor, setPickingColor] = useState(false)

  // Thumbnails stand in the menu as a node of their own and not as a row with `run`, so picking
  // one has to close the menu itself. A look is set as attributes through `setLook` and does not
  // wait for `busy`.
  const row = (name: LookRow, close: () => void): MenuRow => ({
    node: (
      <Thumbs
        src={attrs.src}
        items={lookRow(name, lookOf(attrs))}
        onPick={look => {
          close()
          setLook(editor, look)
        }}
      />
    ),
  })
  const background = async () => {
    const tolerance = await askTolerance(actions.dialogs)
    // Asked before `pixelChange` begins, so an open question does not block other changes. No
    // answer, or a tolerance of 0, leaves the picture alone.
    if (tolerance) await pixelChange(({ src }) => removeBackground(src, tolerance))
  }
  // Sharpening and softening start from the present source, so they build on what was done before,
  // unlike the artistic effects.
  const corrections = (close: () => void): MenuRow[] => [
    { title: 'الحدة' },
    { label: 'زيادة الحدة', run: () => pixelChange(({ src }) => pictureEffect(src, 'sharpen')) },
    { label: 'تنعيم', run: () => pixelChange(({ src }) => pictureEffect(src, 'soften')) },
    { title: 'السطوع' },
    row('brightness', close),
    { title: 'التباين', en: 'Contrast' },
    row('contrast', close),
    'line',
    { label: 'خيارات تصحيح الصورة…', run: () => askCorrections(context) },
  ]
  const colors = (close: () => void): MenuRow[] => [
    { title: 'تشبع اللون' },
    row('saturation', close),
    { title: 'درجة اللون' },
    row('tone', close),
    { title: 'إعادة تلوين' },
    row('recolor', close),
    'line',
    { label: 'تعيين لون شفاف', run: () => setPickingColor(true) },
  ]
  const effects = (): MenuRow[] => [
    {
      label: 'بلا تأثير',
      checked: !attrs.artistic,
      // Going back needs no new pixels: the kept original becomes the source again, and both marks
      // are cleared together. Without an original there is nothing to undo.
      run: () =>
        attrs.original && setImageAttrs(editor, { src: attrs.original, original: null, artistic: null }),
    },
    ...ARTISTIC.map(({ id, label }) => ({
      label,
      checked: id === attrs.artistic,
      // Starts from the original where there is one, so a second effect replaces the first instead
      // of being laid over it. The id is stored with the new source and sets the check mark.
      run: () => pixelChange(({ src, original }) => pictureEffect(original ?? src, id), { artistic: id }),
    })),
  ]
  const resets = (): MenuRow[] => [
    { label: 'إعادة تعيين الصورة', run: () => resetPicture(editor) },
    { label: 'إعادة تعيين الصورة والحجم', run: () => resetPicture(editor, true) },
  ]

  return (
    <Group title="ضبط" en="Adjust">
      <Btn large icon={<Icon name="wand" />} label="إزالة الخلفية" disabled={busy} onClick={background} />
      <ActionMenu large icon="brightness" label="تصحيحات" rows={corrections} />
      <ActionMenu large icon="palette" label="لون" rows={colors} />
      <ActionMenu large icon="brush" label="تأثيرات فنية" rows={effects} />
      <ActionMenu large icon="contrast" label="شفافية" rows={close => [row('transparency', close)]} />
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="fullscreen-exit" />}
          label="ضغط الصور"
          onClick={() => askCompression(context)}
        />
        <Btn
          showLabel
          icon={<Icon name="image-add" />}
          label="تغيير الصورة"
          onClick={() => askOtherPicture(context)}
        />
        <ActionMenu icon="refresh" label="إعادة تعيين الصورة" rows={resets} />
      </div>
      {pickingColor && (
        <TransparentColorDialog
          src={attrs.src}
          onClose={() => setPickingColor(false)}
          onPick={(x, y) => {
            // Closes the picker first, so it is not left open over a picture whose pixels are
            // being changed.
            setPickingColor(false)
            void pixelChange(({ src }) => setTransparentColor(src, x, y))
          }}
        />
      )}
    </Group>
  )
}
