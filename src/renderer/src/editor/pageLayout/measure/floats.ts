// The floats that keep a page's text clear of its placed pictures.
import type { Stretch } from '../model/rooms'

/** `left` and `right` say how far what holds them reaches over the text, or is narrower than it. */
export function floatsOf(
  stretches: readonly Stretch[],
  textW: number,
  left: number,
  right: number,
  isInText = false,
): HTMLElement[] {
  const float = (side: 'left' | 'right', width: number, height: number) => {
    const element = document.createElement('div')
    element.className = `pw-exclusion ${side}`
    element.style.width = `${Math.max(0, width)}px`
    element.style.height = `${height}px`
    return element
  }
  // After the page's end in a paragraph, one without width would rise beside that end.
  const anchor = float('left', 1, 1)
  anchor.style.shapeOutside = 'inset(50%)'
  const floats = stretches.flatMap((stretch, i) => {
    const height = stretch.bottom - stretch.top
    const underAnchor = isInText && !i ? height - 1 : height
    if (stretch.left < textW)
      return [
        float('left', stretch.left + left, underAnchor),
        float('right', stretch.right + right, underAnchor),
      ]
    // A little narrower than its place: beside it there is still one at the right.
    return [float('left', textW + left + right - 1, underAnchor), float('right', 0, underAnchor)]
  })
  return isInText ? [anchor, ...floats] : floats
}
