// What stands in the margins of a page: its header and its footer.

import { fillCodes, type HeaderSide, HF_MARGIN, hfOf, partsFor, SECTIONS } from '../model/headerFooter'
import { paperOf } from '../model/paper'
import { contextOf, type PrintJob } from './job'

const POINTS = 10
/** Pixels from the paper's sides, for parts that do not line up with the margins. */
const EDGE = 0.3 * 96

export function drawMargin(job: PrintJob, side: HeaderSide, index: number): HTMLElement {
  const { setup, pages } = job
  const set = hfOf(setup)
  const [, , left, right] = set.alignMargins === false ? [0, 0, EDGE, EDGE] : paperOf(setup).margins
  const strip = document.createElement('div')
  strip.className = `print-margin print-${side}`
  Object.assign(strip.style, {
    left: `${left}px`,
    width: `${paperOf(setup).w - left - right}px`,
    fontSize: `${POINTS * (set.scaleWithDoc === false ? 1 : pages.scale)}pt`,
    [side === 'header' ? 'top' : 'bottom']: `${setup.hfMargin?.[side] ?? HF_MARGIN}cm`,
  })
  const parts = partsFor(set, side, index + 1)
  for (const at of SECTIONS) {
    const text = fillCodes(parts?.[at] ?? '', contextOf(job, index))
    const marking = side === 'footer' && at === 'c' ? job.marking : ''
    const section = document.createElement('p')
    section.textContent = [text, marking].filter(Boolean).join('   ')
    strip.append(section)
  }
  return strip
}
