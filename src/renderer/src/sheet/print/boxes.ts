// The boxes that a page is made of. Each has its own place and size: tables take the browser far longer to print.

import type { Box } from './plan'

export type Css = Partial<Record<keyof CSSStyleDeclaration & string, string>>

export function boxAt({ x, y, w, h }: Box, className = '', css?: Css): HTMLElement {
  const element = document.createElement('div')
  if (className) element.className = className
  element.style.cssText = `left:${x}px;top:${y}px;width:${w}px;height:${h}px`
  const style = element.style as unknown as Css
  for (const name in css) {
    const value = css[name as keyof Css]
    if (value) style[name as keyof Css] = value
  }
  return element
}

/** The same box as seen from the corner of another one. */
export const inside = (box: Box, outer: Box): Box => ({ ...box, x: box.x - outer.x, y: box.y - outer.y })

/** One that cannot be shown leaves its place empty, but for the `notice`, which only a screen shows. */
export function picture(src: string, alt = '', notice = ''): HTMLImageElement {
  const image = Object.assign(new Image(), { src, alt })
  image.onerror = () => {
    if (!notice) return image.remove()
    const note = document.createElement('p')
    image.replaceWith(Object.assign(note, { className: 'print-broken', dir: 'auto', textContent: notice }))
  }
  return image
}
