// The floats that keep a page's text clear of its placed pictures.
import type { Stretch } from '../model/rooms'

/**
 * Where on its page they stand: above its text, between two of its blocks, there with other floats that reach down from
 * above, or inside the block with which it begins.
 */
type Place = 'above' | 'between' | 'underFloats' | 'inText'

/** `left` and `right` say how far what holds them reaches over the text, or is narrower than it. */
export function floatsOf(
  stretches: readonly Stretch[],
  textW: number,
  left: number,
  right: number,
  place: Place,
): HTMLElement[] {
  const float = (side: 'left' | 'right', width: number, height: number) => {
    const element = document.createElement('div')
    element.className = `pw-exclusion ${side}`
    element.style.width = `${Math.max(0, width)}px`
    element.style.height = `${height}px`
    return element
  }
  const floats = stretches.flatMap((stretch, i) => {
    // The free height above the first picture, where those others have their places.
    if (place === 'underFloats' && !i) {
      const thin = [float('left', 0, stretch.bottom), float('right', 0, stretch.bottom)]
      for (const { classList } of thin) classList.add('pw-thin')
      return thin
    }
    const height = stretch.bottom - stretch.top - (place === 'inText' && !i ? 1 : 0)
    if (stretch.left < textW)
      return [float('left', stretch.left + left, height), float('right', stretch.right + right, height)]
    // A little narrower than its place: beside it there is still one at the right.
    return [float('left', textW + left + right - 1, height), float('right', 0, height)]
  })
  if (place === 'underFloats') return floats // their barrier stands above the text: here it would push them down
  // Pictures and text boxes of earlier pages would make lines above the first picture of this one too short.
  const barrier = float('left', textW + left + right, 1)
  if (place === 'between') {
    barrier.style.marginBottom = '-1px' // here margins meet, through what has no height
    return floats.length ? [barrier, ...floats] : []
  }
  if (place === 'inText') return [barrier, ...floats]
  const holder = document.createElement('div')
  holder.className = 'pw-above-text'
  barrier.style.height = '0.5px' // what begins with the page shall not touch it
  holder.append(barrier)
  return [holder, ...floats]
}
