// What lies over a page: how covers and new text stand there, on screen and in the page that is printed for saving.

import { ASCENT, LINE_HEIGHT } from './analysis'
import { type PdfEdit, type TextEdit, takesPicture } from './edits'
import { type TextRun, textRuns } from './families'
import { type Box, boxOnly } from './geometry'
import type { Look } from './parts'

export const COVER_PADDING = 1
export const TRANSPARENT = 'transparent'

/** What hides something of the page, as style has it. */
export interface Cover {
  box: Box
  background: string
}

export type OverlayPart =
  ({ kind: 'cover' } & Cover) | { kind: 'picture'; box: Box; src: string } | { kind: 'text'; edit: TextEdit }

/** A family may name others, parted by commas, for letters that it lacks. */
export const fontStack = (family: string) => {
  const names = family.split(',').map(name => `'${name.replace(/[^\w ]/g, '').trim()}'`)
  return `${names.join(', ')}, 'Segoe UI', Tahoma, Arial, sans-serif`
}

/** How a run stands in its line, whose font size is given. */
export const runStyle = ({ family, part, pitch }: TextRun, size: number) => ({
  fontFamily: fontStack(family),
  ...(pitch && { display: 'inline-block', width: `${pitch}px`, textAlign: 'center' as const }),
  ...lookStyle(part ?? {}, size),
})

const LINE_THICKNESS = 0.06 // font sizes

const lookStyle = (part: Look, size: number) => ({
  ...(part.scale && { fontSize: `${part.scale * size}px` }),
  ...(part.rise && { position: 'relative' as const, top: `${-part.rise * size}px` }),
  ...(part.bold !== undefined && { fontWeight: part.bold ? '700' : '400' }),
  ...(part.italic !== undefined && { fontStyle: part.italic ? 'italic' : 'normal' }),
  ...(part.color && { color: part.color }),
  ...(part.spacing && { letterSpacing: `${part.spacing}em` }),
  ...((part.under !== undefined || part.isStruck) && {
    textDecorationLine: `${part.under === undefined ? '' : 'underline'} ${part.isStruck ? 'line-through' : ''}`,
    textDecorationThickness: `${LINE_THICKNESS}em`,
    textDecorationSkipInk: 'none' as const,
    textUnderlineOffset: `${(part.under ?? 0) - LINE_THICKNESS / 2}em`,
    ...(part.lineColor && { textDecorationColor: part.lineColor }),
  }),
  ...(part.ground && { background: part.ground }),
})

export const NARROWEST_BLANKS = 0.08 // font sizes less than usual

/** Of a line that reaches from end to end of its box: its blanks are narrow, and widened as far as it takes. */
export const filledStyle = (width: number) => ({
  width: `${width}px`,
  whiteSpace: 'nowrap' as const,
  textAlignLast: 'justify' as const,
  wordSpacing: `${-NARROWEST_BLANKS}em`,
})

/** The lines of a text that goes on in more than one. */
export const rowsOf = ({ rows, ...edit }: TextEdit): TextEdit[] =>
  rows?.map((text, i) => ({ ...edit, text, y: edit.y + i * LINE_HEIGHT * edit.size })) ?? [edit]

const cssText = (style: Readonly<Record<string, string>>) =>
  Object.entries(style)
    .map(([name, value]) => `${name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)}:${value}`)
    .join(';')

/** A cover must hide what is under it. */
export const coverColor = (bg: string) => (bg === TRANSPARENT ? '#ffffff' : bg)

/** Over the line or picture that an edit replaces, or over letters of a scan that a new text stands on. */
export function coverOf(edit: PdfEdit): Cover | null {
  if (edit.kind === 'stamp' || (edit.kind === 'image' && !takesPicture(edit))) return null
  if (edit.kind === 'text' && edit.mask)
    return { box: boxOnly(edit.mask), background: `url("${edit.mask.src}") 0 0 / 100% 100%` }
  const old = edit.kind === 'image' ? edit.origin : (edit.ink ?? edit.cover)
  if (!old && edit.bg === TRANSPARENT) return null
  return { box: coverBox(old ?? edit), background: coverColor(edit.bg) }
}

export const coverBox = ({ x, y, w, h }: Box): Box => ({
  x: x - COVER_PADDING,
  y: y - COVER_PADDING,
  w: w + 2 * COVER_PADDING,
  h: h + 2 * COVER_PADDING,
})

/** The point that stays when the text grows: printed letters are not exactly as wide as measured ones. */
export function textAnchor(
  { x, y, w, rtl, frame, isFilled }: Box & Pick<TextEdit, 'rtl' | 'frame' | 'isFilled'>,
  pageWidth: number,
) {
  const share = isFilled ? 0 : (frame?.share ?? (rtl ? 1 : 0))
  const side = share === 1 ? { right: pageWidth - x - w } : { left: x + share * w }
  return { side, top: y, shift: share === 0.5 ? '-50%' : '0%' }
}

export const escapeHtml = (text: string) =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;').replace(/"/g, '&quot;')

const boxCss = ({ x, y, w, h }: Box) => `left:${x}px;top:${y}px;width:${w}px;height:${h}px`

/** Tells in the printed page where the words of a line's link stand now. Nothing ever goes there. */
export const printedLink = (key: string, links: string | number) => `https://link.invalid/${key}/${links}`

function runsHtml(edit: TextEdit): string {
  const runs = textRuns(edit).map(run => {
    const links = run.part?.links
    const text = `<span style="${escapeHtml(cssText(runStyle(run, edit.size)))}">${escapeHtml(run.text)}</span>`
    return links ? `<a href="${escapeHtml(printedLink(edit.key, links))}">${text}</a>` : text
  })
  return runs.join('')
}

function partHtml(part: OverlayPart, width: number): string {
  if (part.kind === 'cover')
    return `<div style="${boxCss(part.box)};background:${escapeHtml(part.background)}"></div>`
  if (part.kind === 'picture') return `<img alt="" src="${escapeHtml(part.src)}" style="${boxCss(part.box)}">`
  const { edit } = part
  const { side, top, shift } = textAnchor(edit, width)
  // The browser puts baselines on whole pixels, four to three points; only a transform moves by less.
  const strut = 3 * Math.ceil(edit.size)
  const style = [
    ...Object.entries(side).map(([name, at]) => `${name}:${at}px`),
    `--strut:${strut}px`,
    `transform:translate(${shift},${top + ASCENT * edit.size - strut}px)`,
    `font-size:${edit.size}px`,
    `color:${edit.color}`,
    `font-weight:${edit.bold ? 700 : 400}`,
    `font-style:${edit.italic ? 'italic' : 'normal'}`,
    ...(edit.isFilled ? [cssText(filledStyle(edit.w))] : []),
  ]
  const dir = edit.rtl ? 'rtl' : 'ltr'
  const line = runsHtml(edit)
  const text = edit.isAmongArabic ? `<span dir="rtl"><span dir="${dir}">${line}</span></span>` : line
  return `<p dir="${dir}" style="${escapeHtml(style.join(';'))}">${text}</p>`
}

/**
 * Pages of the shown size in points; nothing on them is fetched and no script runs. Text stands on the foot of a strut,
 * so that its baseline does not depend on its font. Some fonts place vowel marks only in text that is told to be Arabic.
 */
export function overlayHtml(
  pages: readonly (readonly OverlayPart[])[],
  width: number,
  height: number,
): string {
  const mains = pages.map(parts => `<main>${parts.map(part => partHtml(part, width)).join('')}</main>`)
  return `<!doctype html><html lang="ar"><head><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'">
<style>
@page { margin: 0 }
html, body { margin: 0; padding: 0; background: transparent }
main { position: relative; width: ${width}px; height: ${height - 1}px; overflow: hidden; zoom: ${1 / 0.75} }
main + main { break-before: page }
main > * { position: absolute; margin: 0 }
img { object-fit: contain }
a { color: inherit; text-decoration: none }
p { top: 0; white-space: pre; line-height: 0 }
p::before { content: ''; display: inline-block; height: var(--strut) }
</style></head><body>${mains.join('')}</body></html>`
}
