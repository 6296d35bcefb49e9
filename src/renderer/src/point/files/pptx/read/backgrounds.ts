// Backgrounds: a colour, or a picture that fills the slide. Colours that run into each other are drawn as such a picture.

import { dataUrl, tag, type XmlElement } from '../../../../office'
import { mix, type SlideData, STAGE_H, WHITE } from '../../../model'
import { WHOLE } from '../units'
import { colorIn, opacityOf, opaque, schemeColor } from './colors'
import { fillIn, type Look, styleNode } from './fills'
import { gradientOf } from './gradients'
import { child, children, first, type Node, num } from './nodes'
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
  const size = { w: deck.fit.stageW, h: STAGE_H }
  const gradient = gradientOf(node, size, 'g', look, given)
  if (!gradient) return {}
  const [from, to] = gradient.ends.map(opaque)
  const area = tag('rect', { width: size.w, height: size.h, fill: 'url(#g)' })
  return { bg: opaque(mix(from, to, 0.5)), backdrop: svgPicture(deck, gradient.xml + area) }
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
