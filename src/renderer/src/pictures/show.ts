// Looks on screen: a picture element that shows its look and crop.
import { cropOf, cropped } from './crop'
import {
  colorFilter,
  lookOf,
  outerShadows,
  outline,
  type PictureAttrs,
  type PictureLook,
  shapeOf,
} from './look'

export const REFLECTION_GAP = 3 // px

/** Takes an element that nothing has styled yet. */
export function showLook(element: HTMLElement, attrs: PictureAttrs): void {
  const look = lookOf(attrs)
  const crop = cropOf(attrs)
  const { style } = element
  if (cropped(crop)) {
    style.setProperty('object-view-box', `inset(${crop.t}% ${crop.r}% ${crop.b}% ${crop.l}%)`)
    style.objectFit = 'fill'
  }
  style.borderRadius = { oval: '50%', round: '12%' }[look.shape ?? ''] ?? ''

  const { points } = shapeOf(look.shape) ?? {}
  const { border, soft } = look
  if (points) style.clipPath = `polygon(${points.map(([x, y]) => `${x}% ${y}%`).join(', ')})`
  else if (border) {
    style.boxSizing = 'border-box'
    style.border = `${border.width}px ${border.dash ?? 'solid'} ${border.color}`
  }
  if (soft) {
    style.maskImage = ['right', 'bottom'].map(side => softEdge(side, soft)).join(', ')
    style.maskComposite = 'intersect'
  }

  // A clip or a mask cuts off what lies outside the element: that goes around its parent instead.
  const around = aroundOf(look)
  const isCut = !!soft || (!!points && (around.length > 0 || !!look.reflect))
  const holder = (isCut && element.parentElement) || element
  const colors = colorFilter(look)
  if (holder === element) style.filter = [colors, ...around].filter(Boolean).join(' ')
  else {
    style.filter = colors
    style.verticalAlign = 'top' // or the parent would be a few px higher than the picture
    // Under no filter at all, a mask of two gradients is printed with hard sides.
    holder.style.filter = around.join(' ') || 'opacity(1)'
  }
  const { transparency, reflect } = look
  // On the outermost element, so that picture, shadow and reflection become transparent as one.
  if (transparency) holder.style.opacity = String(1 - transparency / 100)
  if (reflect) {
    const fade = `linear-gradient(transparent 55%, rgba(255,255,255,${reflect}))`
    holder.style.setProperty('-webkit-box-reflect', `below ${REFLECTION_GAP}px ${fade}`)
  }
}

/** Everything that surrounds the cut-out picture, from the inside out. */
export function aroundOf(look: PictureLook, scale = 1): string[] {
  return [...(shapeOf(look.shape)?.points ? outline(look, scale) : []), ...outerShadows(look, scale)]
}

/** Edges wider than half the picture meet in its middle. */
function softEdge(side: string, width: number): string {
  const edge = `min(${width}px, 50%)`
  return `linear-gradient(to ${side}, transparent, #000 ${edge}, #000 calc(100% - ${edge}), transparent)`
}
