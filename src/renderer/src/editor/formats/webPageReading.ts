// Web pages, read through the document's own rules for markup.
import { DOMParser as MarkupReader } from '@tiptap/pm/model'
import { decodeText } from '../../office'
import { type DocumentJson, documentSchema } from '../schema'
import { OWN_PAGE } from './webPage'

const HEAD = 1000 // letters

/** Markup as a tree that loads and runs nothing. */
const inert = (html: string): Node => new DOMParser().parseFromString(html, 'text/html').body

/** Needs a page to parse in; elsewhere `parse` does it. */
export function readHtml(bytes: Uint8Array, parse: (html: string) => Node = inert): DocumentJson {
  const html = decodeText(bytes, declaredEncoding)
  const preserveWhitespace = html.slice(0, HEAD).includes(OWN_PAGE)
  return MarkupReader.fromSchema(documentSchema()).parse(parse(html), { preserveWhitespace }).toJSON()
}

const declaredEncoding = (start: string) => /<meta[^>]+charset\s*=\s*["']?([\w-]+)/i.exec(start)?.[1] ?? ''
