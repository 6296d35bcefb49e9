// The change bars of paragraphs that go on over a page or column: a piece beside each of their parts, on a layer in the top
// band of its page. Those of whole paragraphs are their own (`review.css`).
import type { PageContributor, Pass } from '../contributor'
import { COLUMN_TURN, TURN, zoomOf } from '../measure/elements'
import { partsBetween, turnsIn } from '../measure/lines'

const CHANGED = 'rev-changed'
/** One after a deleted one bears its bar while that is hidden, and only then. */
const CLOSED_UP = 'rev-closed-up'
const AFTER_DELETED = '[data-whole="del"] + :is(p, h1, h2, h3):not(:has([data-object-placed]))'
const LAYER = 'pw-bars'
/** What the bar of a paragraph depends on, beside its box. */
const ROOMS = ['--bar-room', '--ahead']

interface Bar {
  className: string
  dir: string
  style: string
}

/** The box of each part, as wide as the paragraph. */
function boxesIn(paragraph: HTMLElement, isRtl: boolean): DOMRect[] {
  const { left, width } = paragraph.getBoundingClientRect()
  return partsBetween(paragraph, turnsIn(paragraph)).map((part, i) => {
    const box = part.getBoundingClientRect()
    const start = isRtl ? box.right - width : box.left
    return new DOMRect(i ? start : left, box.top, width, box.height)
  })
}

function drawChangeBars({ view }: Pass): void {
  const turns = view.dom.querySelectorAll(
    `:is(.${CHANGED}, ${AFTER_DELETED}) > :is(.${TURN}, .${COLUMN_TURN})`,
  )
  if (!turns.length && !view.dom.getElementsByClassName(LAYER).length) return
  const zoom = zoomOf(view)
  const bands = [...view.dom.querySelectorAll<HTMLElement>('.pw-header')].map(band => ({
    band,
    box: band.getBoundingClientRect(),
    bars: [] as Bar[],
  }))
  for (const paragraph of new Set([...turns].map(turn => turn.parentElement!))) {
    const look = getComputedStyle(paragraph)
    const className = paragraph.classList.contains(CHANGED) ? CHANGED : `${CHANGED} ${CLOSED_UP}`
    const rooms = ROOMS.map(name => `${name}: ${look.getPropertyValue(name) || 'initial'}`).join('; ')
    for (const { left, top, width, height } of boxesIn(paragraph, look.direction === 'rtl')) {
      const middle = left + width / 2
      const page = bands.findLast(({ box }) => box.top <= top && box.left <= middle && middle <= box.right)
      if (!page || !height) continue
      const place = [left - page.box.left, top - page.box.top, width, height].map(at => `${at / zoom}px`)
      const box = ['left', 'top', 'width', 'height'].map((side, i) => `${side}: ${place[i]}`).join('; ')
      page.bars.push({ className, dir: look.direction, style: `position: absolute; ${box}; ${rooms}` })
    }
  }
  for (const { band, bars } of bands) showBars(band, bars)
}

function showBars(band: HTMLElement, bars: readonly Bar[]): void {
  const layer = band.querySelector<HTMLElement>(`:scope > .${LAYER}`)
  const key = JSON.stringify(bars)
  if (layer?.dataset.key === key || (!layer && !bars.length)) return
  layer?.remove()
  if (!bars.length) return
  const next = document.createElement('div')
  next.className = LAYER
  next.dataset.key = key
  for (const { className, dir, style } of bars) {
    const bar = document.createElement('div')
    bar.className = className
    bar.dir = dir
    bar.style.cssText = style
    next.append(bar)
  }
  band.append(next)
}

export const changeBars: PageContributor = {
  name: 'changeBars',
  afterwards: drawChangeBars,
}
