// XML of Office files: read into plain elements, and text made safe to write.
import { SaxesParser } from 'saxes'

export interface XmlElement {
  /** With its prefix, as written. */
  name: string
  local: string
  /** Keyed by their full name as written. */
  attributes: Record<string, string>
  children: (XmlElement | string)[]
}

// What XML 1.0 cannot hold at all: control characters and halves of a surrogate pair.
const FORBIDDEN =
  /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

/** Far more than any program writes. What is read level by level would run out of stack at some ten thousand. */
const DEEPEST = 1000

/**
 * The root element. Throws on text that is not well-formed, and on more elements than `most`, each of which takes some
 * 200 bytes; undeclared prefixes are let through.
 */
export function parseXml(text: string, most = Number.POSITIVE_INFINITY): XmlElement {
  const top: XmlElement = { name: '', local: '', attributes: {}, children: [] }
  const open = [top]
  let count = 0
  const parser = new SaxesParser({ xmlns: false })
  const addText = (piece: string) => {
    const { children } = open.at(-1)!
    const last = children.length - 1
    if (typeof children[last] === 'string') children[last] += piece
    else if (piece) children.push(piece)
  }
  parser.on('opentag', ({ name, attributes }) => {
    if (open.length > DEEPEST) throw new Error('elements nested too deeply')
    if (++count > most) throw new Error('too many elements')
    const element = {
      name,
      local: name.slice(name.indexOf(':') + 1),
      attributes: ownAttributes(attributes),
      children: [],
    }
    open.at(-1)!.children.push(element)
    open.push(element)
  })
  parser.on('closetag', () => void open.pop())
  parser.on('text', addText)
  parser.on('cdata', addText)
  parser.write(text.replace(/^\ufeff/, '')).close()
  return top.children.find(child => typeof child !== 'string')!
}

/** Why a strict reader would refuse the text; undefined for one that it takes. */
export function faultOfXml(text: string): string | undefined {
  try {
    new SaxesParser({ xmlns: true }).write(text.replace(/^\ufeff/, '')).close()
    return undefined
  } catch (error) {
    return String(error)
  }
}

const NO_ATTRIBUTES: Record<string, string> = Object.freeze({})

/** Most elements have none, and share one record: a long document has a million of them. */
function ownAttributes(attributes: Record<string, string>): Record<string, string> {
  for (const _name in attributes) return { ...attributes }
  return NO_ATTRIBUTES
}

/** For text and for attribute values between double quotes. */
export function escapeXml(text: string): string {
  return withoutForbidden(text).replace(/[&<>"]/g, sign => ENTITIES[sign])
}

/** For text that no XML holds but that is read by the same programs. */
export function withoutForbidden(text: string): string {
  return text.replace(FORBIDDEN, '')
}
