// How a ribbon's panel is fitted to its width: it gives up space first, then the names of its buttons.

/** From the roomiest to the tightest; at the last one the panel scrolls sideways. */
const LEVELS = ['', '1', '1b', '2', '2b', '3']

const fits = (panel: HTMLElement) => panel.scrollWidth <= panel.clientWidth + 1

/** The least width, in em, at which a name takes no more than two lines. */
function twoLineWidth(label: HTMLElement, ruler: CanvasRenderingContext2D): number {
  const words = (label.textContent ?? '').split(' ')
  const width = (line: string[]) => ruler.measureText(line.join(' ')).width / 100
  return Math.min(...words.map((_, at) => Math.max(width(words.slice(0, at)), width(words.slice(at)))))
}

let ruler: CanvasRenderingContext2D | null = null

/** A style sheet cannot do this: a box whose text wraps stays as wide as it was allowed to be. */
function measureNames(panel: HTMLElement): void {
  if (!panel.clientWidth) return
  ruler ??= document.createElement('canvas').getContext('2d')
  if (!ruler) return
  ruler.font = `100px ${getComputedStyle(panel).fontFamily}`
  for (const label of panel.querySelectorAll<HTMLElement>('.rb.large > .rb-label'))
    label.style.setProperty('--two-lines', `${twoLineWidth(label, ruler).toFixed(2)}em`)
}

/** Where not all small buttons can keep their names, each group for which there is room does. */
function giveNamesBack(panel: HTMLElement): void {
  for (const group of panel.querySelectorAll<HTMLElement>('.rb-group')) {
    if (!group.querySelector('.rb-col .rb-label')) continue
    group.dataset.fit = 'named'
    if (!fits(panel)) delete group.dataset.fit
  }
}

export function shrinkToFit(panel: HTMLElement): void {
  for (const group of panel.querySelectorAll<HTMLElement>('.rb-group')) delete group.dataset.fit
  measureNames(panel)
  for (const level of LEVELS) {
    panel.dataset.fit = level
    if (!fits(panel)) continue
    if (level === '1b') giveNamesBack(panel)
    return
  }
}
