// Keeping words apart from what they stand on, where it looks otherwise than in the file.

import { BLACK, type Box, mix, WHITE } from '../../../model'
import { luminance, opacityOf, opaque } from './colors'
import type { Fill } from './fills'
import type { SlideScope } from './scope'

export interface Ground {
  color?: string // none where a picture or a table lies
  /** The file shows something else here. */
  rough: boolean
  /** Nothing lies between the words and the slide's background. */
  bare: boolean
}

const DARK = 0.4 // luminance
const FAINT = 0.2 // difference of luminance
const COVERING = 0.8 // opacity
const DEEPEST = 200 // elements below a box that are looked at

/** What lies under the middle of a box that comes next on the slide. */
export function groundOf(box: Box, fill: Fill | undefined, scope: SlideScope): Ground {
  const { els, bg, beneath, roughEls, roughAreas } = scope
  const [x, y] = [box.x + box.w / 2, box.y + box.h / 2]
  const covers = (other: Box) => x > other.x && x < other.x + other.w && y > other.y && y < other.y + other.h
  let ground: Ground = { color: bg, rough: roughAreas.slice(0, DEEPEST).some(covers), bare: true }
  const layOn = (color: string | undefined, rough = false) => {
    if (!color || color === 'none') return
    const opacity = opacityOf(color)
    const under = opacity > COVERING ? (ground.color ?? bg) : ground.color
    ground = {
      color: under && mix(under, opaque(color), opacity),
      rough: rough || (ground.rough && opacity <= COVERING),
      bare: false,
    }
  }
  for (const el of [...beneath.slice(-DEEPEST), ...els.slice(-DEEPEST)]) {
    if (el.hide || !covers(el)) continue
    if (el.kind === 'image' || el.kind === 'table') ground = { rough: false, bare: false }
    else layOn(el.fill, roughEls.has(el))
  }
  layOn(fill?.color, fill?.rough)
  return ground
}

export const standsOut = (color: string, ground: string): boolean =>
  Math.abs(luminance(color) - luminance(ground)) >= FAINT

/** Words that are faint in the file too stay so. `isOwn`: the colour was not inherited. */
export function readable(color: string, isOwn: boolean, { color: ground, rough, bare }: Ground): string {
  if (!ground) return color
  const isDark = luminance(ground) < DARK
  if (isDark && bare && !isOwn && color === BLACK) return WHITE
  if (!rough || standsOut(color, ground)) return color
  return isDark ? WHITE : BLACK
}
