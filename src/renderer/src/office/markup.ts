// XML elements as text.
import { escapeXml, type XmlElement } from './xml'

export type Attributes = Record<string, string | number | boolean | null | undefined>

/** True is "1"; false and nothing leave the attribute out. */
export function attributesXml(attributes: Attributes): string {
  let xml = ''
  for (const name in attributes) {
    const value = attributes[name]
    if (value === undefined || value === null || value === false) continue
    const text = typeof value === 'string' ? escapeXml(value).replace(/[\t\n\r]/g, byNumber) : Number(value)
    xml += ` ${name}="${text}"`
  }
  return xml
}

/** A parser reads white space in an attribute as a blank unless it is written so. */
const byNumber = (sign: string) => `&#${sign.charCodeAt(0)};`

/** `content` is markup already. */
export function tag(name: string, attributes: Attributes = {}, content = ''): string {
  return `<${name}${attributesXml(attributes)}${content ? `>${content}</${name}>` : '/>'}`
}

/** Nothing in place of an element that says nothing. */
export function tagIfAny(name: string, attributes: Attributes, content = ''): string {
  return content || attributesXml(attributes) ? tag(name, attributes, content) : ''
}

export const textTag = (name: string, text: string | undefined): string =>
  text ? tag(name, {}, escapeXml(text)) : ''

/** An element that was read, as text again. */
export function elementXml({ name, attributes, children }: XmlElement): string {
  const content = children.map(child => (typeof child === 'string' ? escapeXml(child) : elementXml(child)))
  return tag(name, attributes, content.join(''))
}
