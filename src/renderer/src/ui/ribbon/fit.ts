// How a ribbon's panel is fitted to its width: it gives up space first, then the names of small buttons and the ends of
// galleries. Groups that still have no room become one named button each.

/** From the roomiest to the tightest. */
const LEVELS = ['', '1', '1b', '2']

const fits = (panel: HTMLElement) => panel.scrollWidth <= panel.clientWidth
const groupsOf = (panel: HTMLElement) => [...panel.querySelectorAll<HTMLElement>('.rb-group')]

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
  for (const group of groupsOf(panel)) {
    if (group.dataset.fit || !group.querySelector('.rb-col .rb-label')) continue
    group.dataset.fit = 'named'
    if (!fits(panel)) delete group.dataset.fit
  }
}

/** Without an icon of its own it bears that of the group's first control. */
function fold(group: HTMLElement): void {
  const place = group.querySelector('.rb-fold-icon')
  const icon = place?.firstChild ? null : group.querySelector('.rb-group-body .icon')
  const width = group.offsetWidth
  group.dataset.fit = 'folded'
  if (icon) place?.append(icon.cloneNode(true))
  if (group.offsetWidth >= width) delete group.dataset.fit // a single button gains nothing
}

/** The last groups go first. One that went before a wide one may have its room again after it. */
function foldGroups(panel: HTMLElement): void {
  for (const group of groupsOf(panel).reverse()) {
    fold(group)
    if (fits(panel)) break
  }
  for (const group of groupsOf(panel)) {
    if (group.dataset.fit !== 'folded') continue
    delete group.dataset.fit
    if (!fits(panel)) group.dataset.fit = 'folded'
  }
}

export function shrinkToFit(panel: HTMLElement): void {
  for (const group of groupsOf(panel)) delete group.dataset.fit
  measureNames(panel)
  const level = LEVELS.find(level => {
    panel.dataset.fit = level
    return fits(panel)
  })
  if (level === undefined) foldGroups(panel)
  if (level !== '' && level !== '1') giveNamesBack(panel)
}
