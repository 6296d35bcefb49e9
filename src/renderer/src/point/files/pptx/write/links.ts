// Links of words and of objects.

import { tag } from '../../../../office'
import { type ElementAction, isSlideTextLink, SLIDE_LINK, type SlideElement } from '../../../model'
import { type SlideContext, slidePart } from './context'

/** Without it other programs give linked words the theme's link colour. */
const OWN_COLOR =
  '<a:extLst><a:ext uri="{A12FA001-AC4F-418D-AE19-62706E023703}"><ahyp:hlinkClr ' +
  'xmlns:ahyp="http://schemas.microsoft.com/office/drawing/2018/hyperlinkcolor" val="tx"/></a:ext></a:extLst>'

/** They lead on from whichever slide they stand on, wherever that is moved. */
const JUMPS: Record<Exclude<ElementAction['kind'], 'slide' | 'url' | 'none'>, string> = {
  next: 'nextslide',
  prev: 'previousslide',
  first: 'firstslide',
  last: 'lastslide',
  back: 'lastslideviewed',
  end: 'endshow',
}

function toSlide(slide: SlideContext, number = 0, content = ''): string {
  if (number < 1 || number > slide.file.deck.slides.length) return ''
  // LibreOffice knows a slide by the name of its part alone.
  const id = slide.relate('slide', slidePart(slide.file, number).replace(/^.*\//, ''))
  return tag('a:hlinkClick', { 'r:id': id, action: 'ppaction://hlinksldjump' }, content)
}

function toAddress(slide: SlideContext, address: string, content = ''): string {
  const target = address.trim().replace(/[\s"<>]/g, encodeURIComponent)
  return tag('a:hlinkClick', { 'r:id': slide.relate('hyperlink', target, { external: true }) }, content)
}

export function textLink(slide: SlideContext, href = ''): string {
  if (!isSlideTextLink(href)) return ''
  if (!href.startsWith('#')) return toAddress(slide, href, OWN_COLOR)
  return toSlide(slide, slide.file.slideNumbers.get(href.slice(SLIDE_LINK.length)), OWN_COLOR)
}

export function linkOf(slide: SlideContext, { kind, target = '', action }: SlideElement): string {
  const { slideNumbers } = slide.file
  if (kind === 'zoom') return toSlide(slide, slideNumbers.get(target))
  if (!action) return ''
  if (action.kind === 'url') return action.url?.trim() ? toAddress(slide, action.url) : ''
  if (action.kind === 'slide') return toSlide(slide, slideNumbers.get(action.slide ?? ''))
  if (action.kind === 'none') return '<a:hlinkClick r:id="" action="ppaction://noaction"/>'
  return `<a:hlinkClick r:id="" action="ppaction://hlinkshowjump?jump=${JUMPS[action.kind]}"/>`
}
