// Numbers and bullets of lists at the upper edge of a placed picture. The browser puts them where the line begins at its
// top, and the words where it finds room for the whole line: beside the picture. So the item begins as low as the picture.
import type { Strip } from './beside'
import { linesOf } from './lines'

const ASIDE = 4 // px by which its words stand further in than the item

/** The items of a copied list that have to, from top to bottom: each moves those under it. */
export function lowerItems(list: HTMLElement, root: Element, zoom: number): Strip[] {
  const floats = [...root.querySelectorAll<HTMLElement>('.pw-exclusion')]
  if (!floats.length) return []
  return [...list.querySelectorAll('li')].flatMap(element => {
    const item = element.getBoundingClientRect()
    // Most items stand clear of where a picture begins.
    const tops = floats
      .map(float => float.getBoundingClientRect().top)
      .filter(top => top > item.top && top < item.bottom)
    const text = tops.length ? element.querySelector('p, h1, h2, h3, h4, h5, h6') : null
    const [line] = text ? linesOf(text) : []
    const edge = line && tops.find(top => top < line.bottom)
    if (!text || edge === undefined || !beginsAside(text, item, zoom)) return []
    const look = `--lowered: ${Math.ceil((edge - item.top) / zoom) + 1}px`
    element.style.cssText += `; ${look}`
    return { element, look }
  })
}

function beginsAside(text: Element, item: DOMRect, zoom: number): boolean {
  const range = text.ownerDocument.createRange()
  range.selectNodeContents(text)
  const [first] = [...range.getClientRects()].filter(({ width }) => width > 1)
  if (!first) return false
  const isRtl = getComputedStyle(text).direction === 'rtl'
  return (isRtl ? item.right - first.right : first.left - item.left) > ASIDE * zoom
}
