// Markup: elements of the XML and HTML formats as text, and lists in which equal ones share a number.

import { escapeXml } from '../../office'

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

/** Texts by the number of their first use. */
export class Numbered {
  private readonly numbers = new Map<string, number>()

  constructor(...first: string[]) {
    for (const text of first) this.of(text)
  }

  of(text: string): number {
    let number = this.numbers.get(text)
    if (number === undefined) {
      number = this.numbers.size
      this.numbers.set(text, number)
    }
    return number
  }

  get all(): string[] {
    return [...this.numbers.keys()]
  }
}

/** Works `make` out once for all values that are alike: each cell has a style record of its own. */
export function onceForAlike<Value, Result>(make: (value: Value) => Result): (value: Value) => Result {
  const known = new Map<string, Result>()
  return value => {
    const text = JSON.stringify(value)
    if (!known.has(text)) known.set(text, make(value))
    return known.get(text)!
  }
}
