// Backgrounds: a colour, or a picture that fills the slide. Colours that run into each other are drawn as such a picture.

import { dataUrl, tag, type XmlElement } from '../../../../office'
import { mix, type SlideData, STAGE_H, WHITE } from '../../../model'
import { PER_DEGREE, WHOLE } from '../units'
import { colorIn, opacityOf, opaque, schemeColor } from './colors'
import { fillIn, type Look, styleNode } from './fills'
import { all, child, children, first, type Node, num } from './nodes'
import { sourceOf, tileOf } from './pictures'
import type { DeckScope } from './scope'
import type { Part } from './source'

export type Ground = Pick<SlideData, 'bg' | 'backdrop'>

interface Place {
  part: Part // whose pictures they are
  theme: Part
  look: Look
}

const SVG = 'http://www.w3.org/2000/svg'

/** Undefined where nothing is said about it. */
export function backgroundOf(root: Node, { part, theme, look }: Place, deck: DeckScope): Ground | undefined {
  const bg = child(root, 'cSld', 'bg')
  const properties = child(bg, 'bgPr')
  const reference = child(bg, 'bgRef')
  if (!properties && !reference) return undefined
  const given = colorIn(reference, look)
  const style = styleNode(reference, look)
  const node = properties ? children(properties).find(({ local }) => local.endsWith('Fill')) : style
  const color = (value = schemeColor('bg1', look)) => value && mix(WHITE, opaque(value), opacityOf(value))
  if (node?.local === 'gradFill') return runningColors(node, look, given, deck)
  if (node?.local === 'blipFill')
    return {
      bg: color(given),
      backdrop: picture(node, properties ? part : theme, twoColors(node, look, given), deck),
    }
  return { bg: color((node && fillIn(holding(node), look, given)?.color) ?? given) }
}

function svgPicture({ fit }: DeckScope, content: string): string {
  const size = { width: fit.stageW, height: STAGE_H, viewBox: `0 0 ${fit.stageW} ${STAGE_H}` }
  const xml = tag('svg', { xmlns: SVG, ...size, preserveAspectRatio: 'none' }, content)
  return dataUrl('image/svg+xml', new TextEncoder().encode(xml))
}

function runningColors(node: XmlElement, look: Look, given: string | undefined, deck: DeckScope): Ground {
  const w = deck.fit.stageW
  const stops = all(node, 'gs')
    .map(stop => ({ at: (num(stop, 'pos') ?? 0) / WHOLE, color: colorIn(stop, look, given) ?? WHITE }))
    .sort((a, b) => a.at - b.at)
  if (!stops.length) return {}
  const marks = stops.map(({ at, color }) =>
    tag('stop', {
      offset: String(at),
      'stop-color': opaque(color),
      'stop-opacity': String(opacityOf(color)),
    }),
  )
  const id = 'g'
  const path = child(node, 'path')
  let gradient: string
  if (path) {
    const middle = child(path, 'fillToRect')
    const [x, y] = [((num(middle, 'l') ?? 0) / WHOLE) * w, ((num(middle, 't') ?? 0) / WHOLE) * STAGE_H]
    const r = Math.hypot(Math.max(x, w - x), Math.max(y, STAGE_H - y))
    gradient = tag('radialGradient', { id, gradientUnits: 'userSpaceOnUse', cx: x, cy: y, r }, marks.join(''))
  } else {
    const angle = ((num(child(node, 'lin'), 'ang') ?? 0) / PER_DEGREE / 180) * Math.PI
    const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
    const half = (Math.abs(w * dx) + Math.abs(STAGE_H * dy)) / 2
    const [x, y] = [w / 2, STAGE_H / 2]
    const ends = { x1: x - dx * half, y1: y - dy * half, x2: x + dx * half, y2: y + dy * half }
    gradient = tag('linearGradient', { id, gradientUnits: 'userSpaceOnUse', ...ends }, marks.join(''))
  }
  const area = tag('rect', { width: w, height: STAGE_H, fill: `url(#${id})` })
  return {
    bg: opaque(mix(opaque(stops[0].color), opaque(stops.at(-1)!.color), 0.5)),
    backdrop: svgPicture(deck, gradient + area),
  }
}

/** The darkest and the lightest of a picture that the theme colours. */
function twoColors(node: XmlElement, look: Look, given?: string): string[] {
  const colors = children(first(node, 'duotone')).flatMap(each => colorIn(holding(each), look, given) ?? [])
  return colors.length === 2 ? colors : []
}

const holding = (content: XmlElement): XmlElement => ({ ...content, children: [content] })

/** From grey to between the two colours. */
function toned([dark, light]: string[]): string {
  const tables = ['R', 'G', 'B'].map((channel, i) => {
    const value = (color: string) => Number.parseInt(color.slice(1 + 2 * i, 3 + 2 * i), 16) / 255
    return tag(`feFunc${channel}`, { type: 'table', tableValues: `${value(dark)} ${value(light)}` })
  })
  const grey = tag('feColorMatrix', { type: 'saturate', values: '0' })
  const content = grey + tag('feComponentTransfer', {}, tables.join(''))
  return tag('filter', { id: 'd', 'color-interpolation-filters': 'sRGB' }, content)
}

function picture(node: XmlElement, part: Part, tones: string[], deck: DeckScope): string | undefined {
  const src = sourceOf(node, { ...deck, part })
  if (!src) return void deck.source.losses.add('pictureBackground')
  const opacity = num(first(node, 'alphaModFix'), 'amt')
  const tile = tileOf(node, src)
  if (opacity === undefined && !tile && !tones.length) return src
  const shown = {
    href: src,
    opacity: opacity === undefined ? undefined : String(opacity / WHOLE),
    filter: tones.length ? 'url(#d)' : undefined,
  }
  const { width, height } = tile ?? { width: deck.fit.stageW, height: STAGE_H }
  const filter = tones.length ? toned(tones) : ''
  const image = tag('image', { ...shown, width, height, preserveAspectRatio: 'none' })
  if (!tile) return svgPicture(deck, filter + image)
  const pattern = tag('pattern', { id: 't', patternUnits: 'userSpaceOnUse', width, height }, image)
  return svgPicture(
    deck,
    filter + pattern + tag('rect', { width: deck.fit.stageW, height: STAGE_H, fill: 'url(#t)' }),
  )
}
