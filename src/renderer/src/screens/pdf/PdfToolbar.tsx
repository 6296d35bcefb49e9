// The tools for what stands on the pages.

import { tr } from '../../i18n'
import type { PdfMode, StampPicture } from '../../pdf'
import { Tool } from './Tool'

/**
 * Draws the row of tools and keeps no state: a press goes out through a callback, and its result
 * comes back in the props. Only the next zoom is worked out here, in steps of 0.25 between 0.5 and
 * 3. A read-only file locks editing, adding and saving, while reading and zooming stay open.
 */
const MIN_ZOOM = 0.5
const MAX_ZOOM = 3
const STEP = 0.25

interface PdfToolbarProps {
  mode: PdfMode
  /**
   * Its `what` decides whether the signature or the picture button looks pressed; null presses
   * neither.
   */
  placing: StampPicture | null
  readOnly: boolean
  saving: boolean
  /**
   * Also true with no past step, when text discarded by Escape can still be put back.
   */
  canUndo: boolean
  canRedo: boolean
  zoom: number
  onMode: (mode: PdfMode) => void
  onSign: () => void
  onPicture: () => void
  onUndo: () => void
  onRedo: () => void
  onZoom: (zoom: number) => void
  onSave: () => void
}

/**
 * Rounds to hundredths, then clamps. From 1 a step up gives 1.25; from 0.5 a step down gives 0.25,
 * which becomes 0.5 again.
 */
const stepped = (zoom: number, by: number) =>
  Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, Math.round((zoom + by) * 100) / 100))

/**
 * Tool drops the click of a disabled button, so the callbacks are passed on without a check of
 * their own. `mode` can still be 'edit' in a read-only file, which is why that button also looks
 * at `readOnly` before it appears pressed.
 */
export function PdfToolbar(props: PdfToolbarProps) {
  const { mode, placing, readOnly, saving, zoom, onMode, onZoom } = props
  return (
    <div className="pdf-tools" role="toolbar" data-region="ribbon" aria-label={tr('أدوات PDF')}>
      <Tool
        icon="pencil"
        label="تعديل"
        text="تعديل"
        pressed={mode === 'edit' && !readOnly}
        disabled={readOnly}
        onClick={() => onMode('edit')}
      />
      <Tool icon="eye" label="قراءة" text="قراءة" pressed={mode === 'read'} onClick={() => onMode('read')} />
      <span className="pdf-line" />
      <Tool
        icon="text-box"
        label="نص جديد"
        text="نص جديد"
        pressed={mode === 'add-text'}
        disabled={readOnly}
        onClick={() => onMode('add-text')}
      />
      <Tool
        icon="signature"
        label="توقيع"
        text="توقيع"
        pressed={placing?.what === 'signature'}
        disabled={readOnly}
        onClick={props.onSign}
      />
      <Tool
        icon="image"
        label="صورة"
        text="صورة"
        pressed={placing?.what === 'picture'}
        disabled={readOnly}
        onClick={props.onPicture}
      />
      <span className="pdf-line" />
      <Tool
        icon="undo"
        label="تراجع"
        hint="تراجع (Ctrl+Z)"
        disabled={!props.canUndo}
        onClick={props.onUndo}
      />
      <Tool
        icon="redo"
        label="إعادة"
        hint="إعادة (Ctrl+Y)"
        disabled={!props.canRedo}
        onClick={props.onRedo}
      />
      <span className="pdf-line" />
      <Tool
        icon="zoom-out"
        label="تصغير"
        disabled={zoom <= MIN_ZOOM}
        onClick={() => onZoom(stepped(zoom, -STEP))}
      />
      <span className="pdf-zoom" dir="ltr" translate="no">
        {Math.round(zoom * 100)}%
      </span>
      <Tool
        icon="zoom-in"
        label="تكبير"
        disabled={zoom >= MAX_ZOOM}
        onClick={() => onZoom(stepped(zoom, STEP))}
      />
      <span className="bar-space" />
      <Tool
        icon="file-pdf"
        label={saving ? 'جارٍ الحفظ…' : 'حفظ PDF'}
        text={saving ? 'جارٍ الحفظ…' : 'حفظ PDF'}
        primary
        disabled={readOnly || saving}
        onClick={props.onSave}
      />
    </div>
  )
}
