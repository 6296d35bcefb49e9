// How attributes stand in HTML: one reader and one writer for each kind of value.
import type { Attribute } from '@tiptap/core'
import { isValidCSSStyleValue } from '@tiptap/core'

type AttributeFor = (key: string) => Partial<Attribute>

/** The attributes of a type from a table of kinds: `{ name: text('data-name') }`. */
export function attributes(table: Record<string, AttributeFor>): Record<string, Partial<Attribute>> {
  return Object.fromEntries(Object.entries(table).map(([key, make]) => [key, make(key)]))
}

/** A text, written when it is set. */
export const text =
  (html: string, fallback: string | null = null): AttributeFor =>
  key => ({
    default: fallback,
    parseHTML: element => element.getAttribute(html) ?? fallback,
    renderHTML: attrs => (attrs[key] ? { [html]: String(attrs[key]) } : {}),
  })

/** A text that is always written, also when it is empty. */
export const fixedText =
  (html: string, fallback = ''): AttributeFor =>
  key => ({
    default: fallback,
    parseHTML: element => element.getAttribute(html) ?? fallback,
    renderHTML: attrs => ({ [html]: String(attrs[key] ?? '') }),
  })

/** A switch, written when it is on; being there at all reads as on. */
export const flag =
  (html: string, written = 'true', off: false | null = false): AttributeFor =>
  key => ({
    default: off,
    parseHTML: element => (element.hasAttribute(html) ? true : off),
    renderHTML: attrs => (attrs[key] ? { [html]: written } : {}),
  })

/** Yes or no, and null for what is usual there; being there at all reads as yes. */
export const choice =
  (html: string): AttributeFor =>
  key => ({
    default: null,
    parseHTML: element => (element.hasAttribute(html) ? element.getAttribute(html) !== 'false' : null),
    renderHTML: attrs => (attrs[key] == null ? {} : { [html]: String(attrs[key]) }),
  })

/** A number, none when it is absent or does not read. */
export const number =
  (html: string): AttributeFor =>
  key => ({
    default: null,
    parseHTML: element => readNumber(element.getAttribute(html)),
    renderHTML: attrs => (attrs[key] == null ? {} : { [html]: String(attrs[key]) }),
  })

/** Lives in the document only: HTML neither writes nor reads it. */
export const unwritten =
  (fallback: unknown = null): AttributeFor =>
  () => ({ default: fallback, rendered: false, parseHTML: () => null })

/**
 * The same attributes, written by the first of them for all. The framework joins what each writes in a slow way, and a
 * long document has thousands of paragraphs with twenty attributes.
 */
export function writtenTogether(
  table: Record<string, Partial<Attribute>>,
): Record<string, Partial<Attribute>> {
  const writers = Object.values(table).flatMap(({ renderHTML }) => renderHTML ?? [])
  const renderHTML = (attrs: Record<string, any>) => {
    const all: Record<string, any> = {}
    for (const write of writers) {
      const own = write(attrs)
      for (const name in own)
        all[name] = name === 'style' && all.style ? `${all.style}; ${own.style}` : own[name]
    }
    return all
  }
  return Object.fromEntries(
    Object.entries(table).map(([name, attribute], i) => [
      name,
      i ? { ...attribute, rendered: false } : { ...attribute, renderHTML },
    ]),
  )
}

export function readNumber(value: string | null): number | null {
  if (value === null || value.trim() === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

/** One declaration, or nothing when the value would reach outside it. */
export const style = (property: string, value: unknown) =>
  isValidCSSStyleValue(value) ? { style: `${property}: ${value}` } : {}
