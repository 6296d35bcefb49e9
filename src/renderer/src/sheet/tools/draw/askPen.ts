// The form that asks for a pen's kind, colour and width.

import { PEN_LABELS, type PenKind, type PenSpec } from '../../../ink'
import type { DialogField, Dialogs } from '../../../ui'

const KINDS = Object.entries(PEN_LABELS).map(([value, label]) => ({ value, label }))
/**
 * The limits are applied to the answer after the form closes.
 */
const WIDTH = { least: 0.5, most: 40 }

const REMOVAL: DialogField = {
  name: 'remove',
  label: 'إزالة هذا القلم',
  value: 'no',
  options: [
    { value: 'no', label: 'لا' },
    { value: 'yes', label: 'نعم' },
  ],
}

/** Null when it is cancelled. */
export async function askPen(
  dialogs: Dialogs,
  title: string,
  pen: PenSpec,
  mayRemove = false,
): Promise<PenSpec | 'remove' | null> {
  // The fields carry text, so the width goes in as a string and is turned back into a number
  // below.
  const answer = await dialogs.form(title, [
    { name: 'kind', label: 'النوع', value: pen.kind, options: KINDS },
    { name: 'color', label: 'اللون', value: pen.color, type: 'color' },
    { name: 'width', label: 'السُمك', value: String(pen.width), type: 'number' },
    ...(mayRemove ? [REMOVAL] : []),
  ])
  if (!answer) return null
  // Removal is settled first, and whatever else was changed in the form is then ignored.
  if (mayRemove && answer.remove === 'yes') return 'remove'
  // Text that is no number, a blank and 0 all fall back to the old width. Others are held to the
  // limits: 60 gives 40, and -3 gives 0.5.
  const width = Number(answer.width) || pen.width
  return {
    kind: answer.kind as PenKind,
    color: /^#[0-9a-f]{6}$/i.test(answer.color) ? answer.color : pen.color,
    width: Math.min(WIDTH.most, Math.max(WIDTH.least, width)),
  }
}
