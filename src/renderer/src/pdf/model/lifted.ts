// Pictures at their new place, out of what would cut them off there.

import type { PDFContext, PDFDict, PDFObject, PDFRef } from '@cantoo/pdf-lib'
import type { Matrix, PdfRect } from './geometry'
import { fmt, matrixText, pdfNameText, type Resources } from './writing'

export interface LiftedPicture {
  matrix: Matrix
  /** Where it is seen. */
  target: PdfRect
  clip: PdfRect | null
  /** Commands that cut it to the other frames around it. */
  frames: readonly string[]
  alpha: number
  /** The picture's object, or its commands when it stands in the page itself. */
  source: PDFObject | string
}

/** Draws it in user space, from a state that has another opacity or the default one. */
export function liftedText(
  context: PDFContext,
  resources: Resources,
  { matrix, clip, frames, alpha, source }: LiftedPicture,
  alphaAround = 1,
): string {
  const parts: string[] = []
  if (alpha !== alphaAround) {
    const look = resources.add('ExtGState', 'QV', 'G', context.obj({ ca: alpha, CA: alpha }) as PDFDict)
    parts.push(`${pdfNameText(look)} gs`)
  }
  if (clip) {
    const [x0, y0, x1, y1] = clip
    parts.push(`${[x0, y0, x1 - x0, y1 - y0].map(fmt).join(' ')} re W n`)
  }
  const drawing =
    typeof source === 'string'
      ? source
      : `${pdfNameText(resources.add('XObject', 'QV', 'I', source as PDFRef))} Do`
  return ['q', ...parts, ...frames, `${matrixText(matrix)} cm`, drawing, 'Q'].join('\n')
}
