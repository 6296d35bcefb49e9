// What all objects of a slide have: their name and link, and their effects.

import { tag, tagIfAny } from '../../../../office'
import type { DeckTheme, SlideElement } from '../../../model'
import { OWN_NAMESPACE, OWN_OBJECT } from '../names'
import type { Identity, SlideContext } from './context'
import { linkOf } from './links'
import { DRAWING } from './namespaces'
import { glow, shadowXml, transform } from './paint'

export const CHART = `${DRAWING}/chart`
export const TABLE = `${DRAWING}/table`

const OWN_SHADOW = { blur: 6, distance: 4, angle: 45, opacity: 0.4 }
const THEME_SHADOWS = new Map([
  ['subtle', { blur: 3, distance: 3, angle: 60, opacity: 0.28 }],
  ['raised', { blur: 7, distance: 6, angle: 60, opacity: 0.38 }],
])

/** Stands first in every tree of shapes, and has the id 1. */
const TREE_HEAD = '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>'

export const shapeTree = (objects: string): string => `<p:spTree>${TREE_HEAD}${objects}</p:spTree>`

/** Whether the theme's effects apply to it. */
export const takesEffects = (el: SlideElement): boolean =>
  el.kind === 'shape' && el.shape !== 'line' && !el.deco

export const nameXml = ({ id, name }: Identity, el: SlideElement, link: string): string =>
  tag('p:cNvPr', { id, name, descr: el.alt || undefined, hidden: el.hide }, link)

/** What a deck knows of an object beyond what such files say. */
export const ownXml = ({ own }: Identity): string =>
  own
    ? tag(
        'p:ext',
        { uri: '{2B0F6F3C-9C3D-4E57-8C0B-5B4F0C1D7A61}' },
        tag(`s:${OWN_OBJECT}`, { 'xmlns:s': OWN_NAMESPACE, ...own }),
      )
    : ''

export function effectsOf(el: SlideElement, theme: DeckTheme) {
  const shadow = el.shadow ? OWN_SHADOW : takesEffects(el) && THEME_SHADOWS.get(theme.effect ?? '')
  return { glow: el.glow ? glow(el.glow) : '', outerShdw: shadow ? shadowXml(shadow) : '' }
}

export const effectsXml = (el: SlideElement, theme: DeckTheme): string =>
  tagIfAny('a:effectLst', {}, Object.values(effectsOf(el, theme)).join(''))

export function graphicFrame(
  slide: SlideContext,
  el: SlideElement,
  identity: Identity,
  uri: string,
  content: string,
): string {
  const name = nameXml(identity, el, uri === CHART ? '' : linkOf(slide, el))
  const own = tag('p:nvPr', {}, tagIfAny('p:extLst', {}, ownXml(identity)))
  return (
    `<p:graphicFrame><p:nvGraphicFramePr>${name}<p:cNvGraphicFramePr/>${own}</p:nvGraphicFramePr>` +
    transform(el, 'p:xfrm') +
    `<a:graphic><a:graphicData uri="${uri}">${content}</a:graphicData></a:graphic></p:graphicFrame>`
  )
}
