// Signature lines and fields that ask someone for a signature, initials, a date or a text.
import { tr } from '../i18n'
import { type ESignSpec, type RenderedDrawing, type SignatureSpec, type Signed, textOf } from './spec'
import { esc, rendered, safePng } from './svg'
import { dirOf, fitText, label, textBlock, textWidth } from './text'
import { FONT, INK, MUTED } from './theme'

/**
 * The Arabic wording is also what tr is given at drawing time, so a changed label needs its
 * translation changed too.
 */
export const ESIGN_LABELS: Record<ESignSpec['field'], string> = {
  signature: 'وقّع هنا',
  initials: 'الأحرف الأولى',
  date: 'التاريخ',
  text: 'نص',
}

/** The signature in a box whose bottom edge is the baseline; empty when nobody has signed. */
export function signatureMark(spec: Signed, x: number, baseline: number, w: number, h: number): string {
  // A picture wins over typed text; one that safePng refuses falls through to the text.
  const picture = safePng(spec.signedImage)
  if (picture) {
    // SVG counts y downwards, so the top of the box is the baseline less its height.
    const box = `x="${x}" y="${baseline - h}" width="${w}" height="${h}"`
    return `<image ${box} preserveAspectRatio="xMidYMax meet" href="${picture}"/>`
  }
  const text = textOf(spec.signedText)
  if (!text) return ''
  const stack = `'Segoe Script', 'Brush Script MT', ${FONT}`
  // The width is measured at 26 and scaled down in proportion: a name 600 wide in a line of 300
  // gets 13. Short names stay at 26.
  const size = Math.min(26, (26 * w) / textWidth(text, 26, 400, stack)) // a long name still fits its line
  return (
    `<text x="${x + w / 2}" y="${baseline - 8}" text-anchor="middle" direction="${dirOf(text)}"` +
    ` font-family="${esc(stack)}" font-style="italic" font-size="${size}" fill="#123a7a">${esc(text)}</text>`
  )
}

export function drawSignature(spec: SignatureSpec): RenderedDrawing {
  // The box covers 20 to 82 in height, which ends just above the line at 84.
  const mark = signatureMark(spec, 30, 82, 300, 62)
  const title = textOf(spec.title)
  // Name and address share a row.
  const email = fitText(textOf(spec.email), 11, 150)
  // The address is shortened first, as the name gets what it leaves: an address 150 wide leaves
  // 316 − 150 = 166. The gap between them is 8.
  const name = fitText(textOf(spec.name) || tr('الموقّع'), 13, email ? 316 - textWidth(email, 11) : 324, 600)
  const body = [
    '<rect width="340" height="130" fill="#ffffff"/>',
    mark || label('✕', 14, 72, 'middle', 20, INK, 700),
    `<line x1="6" y1="84" x2="334" y2="84" stroke="${INK}" stroke-width="1.5"/>`,
    label(name, 332, 98, 'end', 13, INK, 600),
    title && label(fitText(title, 12, 324), 332, 115, 'end', 12, MUTED),
    email && label(email, 8, 98, 'start', 11, MUTED),
  ]
  return rendered(340, 130, body.join(''))
}

export function drawESign(spec: ESignSpec): RenderedDrawing {
  // An unknown field gets the small size, too.
  const [w, h] = spec.field === 'signature' ? [240, 76] : [130, 46]
  // For 240 × 76 this is a box of 232 × 66 that starts 4 below the top.
  const mark = signatureMark(spec, 4, h - 6, w - 8, h - 10)
  if (mark) {
    const line = `<line x1="2" y1="${h - 2}" x2="${w - 2}" y2="${h - 2}" stroke="${INK}" stroke-width="1"/>`
    return rendered(w, h, mark + line)
  }
  // Asking for own keys keeps inherited names such as toString from passing as a field.
  const name = Object.hasOwn(ESIGN_LABELS, spec.field) ? tr(ESIGN_LABELS[spec.field]) : ''
  const signer = textOf(spec.signer).trim()
  const caption = signer ? `${name} · ${signer}` : name
  const frame =
    `<rect x="1" y="1" width="${w - 2}" height="${h - 2}" rx="5" fill="#fff8e6" stroke="#d99a14"` +
    ' stroke-width="1" stroke-dasharray="5 3"/>'
  return rendered(w, h, frame + textBlock(caption, w / 2, h / 2, 12, '#6b5310', w - 12, 600))
}
