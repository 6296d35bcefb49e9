// Elements of a web page as plain records: made from the document's own rules for markup, and written as text.

import type { DOMOutputSpec } from '@tiptap/pm/model'

export interface Element {
  tag: string
  attributes: Record<string, string | number>
  content: Content[]
}
export type Content = Element | string

export const element = (
  tag: string,
  attributes: Element['attributes'] = {},
  content: Content[] = [],
): Element => ({ tag, attributes, content })

/** What a node or mark looks like, with `content` in the place that its rule leaves open. */
export function elementOf(spec: DOMOutputSpec, content: Content[]): Element {
  const [tag, second, ...rest] = spec as unknown as [string, ...unknown[]]
  const hasAttributes = typeof second === 'object' && !Array.isArray(second)
  const given = Object.entries(hasAttributes ? (second as object) : {})
  const children = hasAttributes ? rest : second === undefined ? [] : [second, ...rest]
  return {
    tag,
    attributes: Object.fromEntries(given.filter(([, value]) => value !== null && value !== undefined)),
    // The list itself, which marks go on filling.
    content:
      children[0] === 0
        ? content
        : children.map(child =>
            typeof child === 'string' ? child : elementOf(child as DOMOutputSpec, content),
          ),
  }
}

/** With declarations in front of its own: word processors take none after one that is strange to them. */
export function withStyle({ attributes, ...rest }: Element, look: string): Element {
  const { style } = attributes
  return { ...rest, attributes: { ...attributes, style: style ? `${look}; ${style}` : look } }
}

export const withAttributes = (own: Element, attributes: Element['attributes']): Element => ({
  ...own,
  attributes: { ...own.attributes, ...attributes },
})

export const stylesOf = ({ attributes }: Element): Record<string, string> =>
  Object.fromEntries(
    String(attributes.style ?? '')
      .split(/;\s*/)
      .map(declaration => declaration.split(/:\s*(.*)/s))
      .filter(([name]) => name),
  )

export const styleOf = (styles: Record<string, string>): string =>
  Object.entries(styles)
    .map(declaration => declaration.join(': '))
    .join('; ')

export const isElement = (content: Content | undefined): content is Element => typeof content === 'object'

export const wordsIn = (content: Content): string =>
  typeof content === 'string' ? content : content.content.map(wordsIn).join('')

const VOID = new Set(['br', 'col', 'hr', 'img', 'input'])

const ENTITIES: Record<string, string> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot', '\u00a0': 'nbsp' }
const escaped = (text: string) => text.replace(/[&<>"\u00a0]/g, char => `&${ENTITIES[char]};`)

export function written(content: Content): string {
  if (typeof content === 'string') return escaped(content)
  const { tag, attributes, content: inner } = content
  const start = Object.entries(attributes)
    .filter(([name, value]) => name !== 'style' || value !== '')
    .map(([name, value]) => ` ${name}="${escaped(String(value))}"`)
    .join('')
  return VOID.has(tag) ? `<${tag}${start}>` : `<${tag}${start}>${inner.map(written).join('')}</${tag}>`
}
