// Custom properties: names with texts that an Office file holds beside its content. Every program keeps them.

export const CUSTOM_PART = 'docProps/custom.xml'
export const CUSTOM_TYPE = 'application/vnd.openxmlformats-officedocument.custom-properties+xml'
export const CUSTOM_REL =
  'http://schemas.openxmlformats.org/officeDocument/2006/relationships/custom-properties'
const FMTID = '{D5CDD505-2E9C-101B-9397-08002B2CF9AE}'
const VT = 'http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes'

/** The part's root, without any properties. */
export const NO_PROPERTIES = `<Properties xmlns="http://schemas.openxmlformats.org/officeDocument/2006/custom-properties" xmlns:vt="${VT}"></Properties>`

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const escapeXml = (text: string) => text.replace(/[&<>"]/g, sign => ENTITIES[sign])

/**
 * The name is escaped for XML first, as the part holds it, then for the pattern. Group 2 is the
 * content, undefined for an element that closes itself.
 */
const propertyOf = (name: string) => {
  const pattern = escapeXml(name).replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  return new RegExp(`<((?:\\w+:)?property)\\b[^>]*\\bname="${pattern}"[^>]*?(?:/>|>([\\s\\S]*?)</\\1>)`)
}

/** The part with that property, or without any of that name. */
export function withProperty(part: string, name: string, value: string | undefined): string {
  // Gives a root that closes itself an end tag, since a new property goes in before that tag.
  const kept = part
    .replace(propertyOf(name), '')
    .replace(/<((?:\w+:)?Properties)\b([^>]*)\/>\s*$/, '<$1$2></$1>')
  if (value === undefined) return kept
  // Counted over `part`, so the replaced property's pid isn't used again: 2 and 5 give 6. Without
  // any, the first is 2.
  const highest = Math.max(1, ...[...part.matchAll(/\bpid="(\d+)"/g)].map(match => Number(match[1])))
  const close = /<\/((?:\w+:)?)Properties\s*>\s*$/.exec(kept)
  if (!close) throw new Error('damaged custom properties')
  // Declared on the element itself where the part lacks the prefix, or `vt:lpwstr` would be
  // unbound.
  const bound = kept.includes('xmlns:vt=') ? '' : ` xmlns:vt="${VT}"`
  const property =
    `<${close[1]}property fmtid="${FMTID}" pid="${highest + 1}" name="${escapeXml(name)}">` +
    `<vt:lpwstr${bound}>${escapeXml(value)}</vt:lpwstr></${close[1]}property>`
  // Slices, because `replace` would read a `$&` in the value as a pattern.
  return kept.slice(0, close.index) + property + kept.slice(close.index)
}

export function propertyText(part: string, name: string): string | undefined {
  const content = propertyOf(name).exec(part)?.[2]
  // Values of another type than `vt:lpwstr` give undefined, as a missing property does.
  const text = content && /^\s*<vt:lpwstr\b[^>]*>([\s\S]*?)<\/vt:lpwstr>/.exec(content)?.[1]
  if (text === undefined) return undefined
  // In one pass, so that `&amp;lt;` becomes `&lt;` and not `<`.
  return text.replace(/&(amp|lt|gt|quot);/g, entity => {
    const sign = Object.entries(ENTITIES).find(([, escaped]) => escaped === entity)
    return sign ? sign[0] : entity
  })
}
