// Groups: several pictures held together as one.
import { type GroupItem, type GroupSpec, listOf, numberOf, type RenderedDrawing, sideOf } from './spec'
import { esc, rendered } from './svg'

const PICTURE = /^data:image\/(png|jpeg|gif|bmp|webp|svg\+xml)[;,]/

export function drawGroup(spec: GroupSpec): RenderedDrawing {
  const members = listOf(spec.items).map(item => drawMember((item ?? {}) as Partial<GroupItem>))
  return rendered(sideOf(spec.w, 1, 1), sideOf(spec.h, 1, 1), members.join(''))
}

/** A member whose picture is not inline stays in the record and is not drawn. */
function drawMember({ src, rotate, ...box }: Partial<GroupItem>): string {
  if (typeof src !== 'string' || !PICTURE.test(src)) return ''
  const [x, y, w, h] = [box.x, box.y, box.w, box.h].map(side => numberOf(side))
  const degrees = numberOf(rotate)
  const turn = degrees ? ` transform="rotate(${degrees} ${x + w / 2} ${y + h / 2})"` : ''
  return `<image x="${x}" y="${y}" width="${w}" height="${h}" preserveAspectRatio="none" href="${esc(src)}"${turn}/>`
}
