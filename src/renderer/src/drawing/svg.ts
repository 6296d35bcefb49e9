// SVG pictures: safe values, paths, and the data address in which a drawing travels.
import { type RenderedDrawing, textOf, xmlText } from './spec'
import { EFFECT } from './theme'

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/**
 * Reads the value through `textOf`, so an object or null gives an empty string and characters that
 * XML forbids are gone. One pass replaces each sign once: "a<b" becomes "a&lt;b", and its new
 * ampersand isn't escaped again. Single quotes stay, so an attribute that holds the result must
 * stand in double quotes.
 */
export function esc(value: unknown): string {
  return textOf(value).replace(/[&<>"]/g, sign => ENTITIES[sign])
}

/**
 * Takes only a hash and hexadecimal digits. The word "theme" and named colours give the fallback,
 * which is returned unchecked.
 */
export function color(value: unknown, fallback: string): string {
  return typeof value === 'string' && /^#[0-9a-f]{3,8}$/i.test(value) ? value : fallback
}

export function safePng(value: unknown): string | null {
  return typeof value === 'string' && /^data:image\/png;base64,[A-Za-z0-9+/=]+$/.test(value) ? value : null
}

/**
 * Inserts `body` and `defs` as they are, so callers must have escaped any text in them. The
 * viewBox equals the size, which makes one drawing unit one pixel.
 */
export function toSvg(w: number, h: number, body: string, defs = ''): string {
  const head = defs && `<defs>${defs}</defs>`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}">${head}${body}</svg>`
}

export function svgDataUrl(svg: string): string {
  // Half a character pair would make `encodeURIComponent` throw, hence `xmlText` first. The
  // encoding also covers the "#" of colours, which would otherwise end the address and begin a
  // fragment.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(xmlText(svg))}`
}

export function rendered(w: number, h: number, body: string, defs = ''): RenderedDrawing {
  return { src: svgDataUrl(toSvg(w, h, body, defs)), width: w, height: h }
}

const drop = (dx: number, dy: number, deviation: number, opacity: number) =>
  `<feDropShadow dx="${dx}" dy="${dy}" stdDeviation="${deviation}" flood-color="#000000" flood-opacity="${opacity}"/>`

export const EFFECT_FILTERS: Record<string, string> = {
  subtle: drop(1, 2, 1.5, 0.3),
  shadow: drop(3, 5, 3, 0.55),
  glow:
    '<feGaussianBlur in="SourceAlpha" stdDeviation="4" result="b"/>' +
    '<feFlood flood-color="#f4b740" flood-opacity="0.9"/>' +
    '<feComposite in2="b" operator="in" result="g"/>' +
    '<feMerge><feMergeNode in="g"/><feMergeNode in="SourceGraphic"/></feMerge>',
  bevel:
    '<feGaussianBlur in="SourceAlpha" stdDeviation="2" result="b"/>' +
    '<feSpecularLighting in="b" surfaceScale="4" specularConstant="0.7" specularExponent="18" lighting-color="#ffffff" result="s">' +
    '<feDistantLight azimuth="235" elevation="50"/></feSpecularLighting>' +
    '<feComposite in="s" in2="SourceAlpha" operator="in" result="l"/>' +
    '<feComposite in="SourceGraphic" in2="l" operator="arithmetic" k1="0" k2="1" k3="1" k4="0"/>',
  soft: '<feGaussianBlur stdDeviation="1.6"/>',
}
export const EFFECT_PAD = 10

/** The picture under the theme's effect, with room for it on every side. */
export function withEffect(w: number, h: number, body: string, defs = ''): RenderedDrawing {
  // Only the table's own keys count, so "none", or a word such as "toString", draws without filter
  // and padding.
  if (!Object.hasOwn(EFFECT_FILTERS, EFFECT)) return rendered(w, h, body, defs)
  // The region is measured on the picture, not on the drawing: a level line has no height, and would vanish.
  const region = 'filterUnits="userSpaceOnUse" x="-15%" y="-15%" width="130%" height="130%"'
  const filter = `<filter id="themeFx" ${region}>${EFFECT_FILTERS[EFFECT]}</filter>`
  // A 100 by 50 drawing gives a 120 by 70 picture, with the drawing moved 10 right and down.
  // Anyone who places the result must use its returned size.
  return rendered(
    w + 2 * EFFECT_PAD,
    h + 2 * EFFECT_PAD,
    `<g transform="translate(${EFFECT_PAD} ${EFFECT_PAD})"><g filter="url(#themeFx)">${body}</g></g>`,
    defs + filter,
  )
}

export type Point = readonly [x: number, y: number]

export function poly(...points: Point[]): string {
  return `M${points.map(([x, y]) => `${x} ${y}`).join('L')}Z`
}

/** A star on the ellipse that fills the box; `inner` is how far in its notches lie. */
export function star(w: number, h: number, tips: number, inner: number): string {
  // Tips and notches alternate, starting at the top because y grows downwards. With 5 tips there
  // are 10 points, 36 degrees apart; in a 100 by 100 box the first is at (50, 0).
  const points = Array.from({ length: 2 * tips }, (_, i): Point => {
    const angle = -Math.PI / 2 + (i * Math.PI) / tips
    const factor = i % 2 ? inner : 1
    return [w / 2 + (w / 2) * factor * Math.cos(angle), h / 2 + (h / 2) * factor * Math.sin(angle)]
  })
  return poly(...points)
}

/**
 * With `inner` at 1 the notches lie on the ellipse too, so every point is a corner. Five sides
 * give 2.5 tips, thus 5 points 72 degrees apart.
 */
export function regular(w: number, h: number, sides: number): string {
  return star(w, h, sides / 2, 1)
}
