// Gridlines over the text area, of each page or of the text without pages.

import { type DocLayout, effectiveLayout, pageBox, SHEET_GAP } from '../pageLayout'
import { ACROSS_GAP } from './zoom'

const STEP = 19 // px: half a centimetre

const linesOver = (length: number) =>
  Array.from({ length: Math.floor(length / STEP) + 1 }, (_, i) => i * STEP + 0.5)

/** A page with the gaps after it, so that it repeats as the pages do, downwards and across. */
function pageTile(layout: DocLayout): string {
  const { w, h, left, top, textW, contentH } = pageBox(effectiveLayout(layout))
  const path = [
    ...linesOver(textW).map(x => `M${left + x} ${top}v${contentH}`),
    ...linesOver(contentH).map(y => `M${left} ${top + y}h${textW}`),
  ]
  const [width, height] = [w + ACROSS_GAP, h + SHEET_GAP]
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}"><path d="${path.join('')}" stroke="black"/></svg>`
  return `url("data:image/svg+xml,${encodeURIComponent(svg)}") 0 0 / ${width}px ${height}px`
}

const line = (towards: string) =>
  `linear-gradient(to ${towards}, black 1px, transparent 0) 0 0 / ${STEP}px ${STEP}px`

export function Gridlines({ layout, paged }: { layout: DocLayout; paged: boolean }) {
  return (
    <div
      className="gridlines"
      style={{ mask: paged ? pageTile(layout) : `${line('right')}, ${line('bottom')}` }}
    />
  )
}
