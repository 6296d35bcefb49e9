// Fonts of a web page: who lacks one sees another of its kind.

import { firstFamily, standIns } from '../../../fonts/families'
import type { Element } from './elements'

export const withKinds = (css: string): string =>
  css.replace(/(font-family: )([^;,}]+)([^;}]*)/g, (_, start, font, others) => {
    const own = standIns(firstFamily(font))
    return `${start}${font}${own ? `, ${own}` : others}`
  })

export function withStandIns(own: Element): Element {
  const { style } = own.attributes
  if (!String(style ?? '').includes('font-family')) return own
  return { ...own, attributes: { ...own.attributes, style: withKinds(String(style)) } }
}
