// Web pages, read through the document's own rules for markup.
import { DOMParser as MarkupReader } from '@tiptap/pm/model'
import { decodeText } from '../../../office'
import { type DocumentJson, documentSchema } from '../../schema'
import { plainMarkup } from '../../webMarkup'
import { OWN_PAGE } from '.'

const HEAD = 1000 // letters

/** Markup as a tree that loads and runs nothing. */
const inert = (html: string): Document => new DOMParser().parseFromString(html, 'text/html')

/** Needs a page to parse in; elsewhere `parse` does it. */
export function readHtml(bytes: Uint8Array, parse: (html: string) => Document = inert): DocumentJson {
  const html = decodeText(bytes, declaredEncoding)
  const isOwn = html.slice(0, HEAD).includes(OWN_PAGE)
  const page = parse(html)
  if (!isOwn) plainMarkup(page)
  else for (const even of page.querySelectorAll('col[width$="*"]')) even.removeAttribute('width') // no px
  // A break alone makes a line, not two.
  for (const only of page.querySelectorAll(':is(p, h1, h2, h3, h4, h5, h6) > br:only-child'))
    if (only.parentNode?.childNodes.length === 1) only.remove()
  return MarkupReader.fromSchema(documentSchema()).parse(page.body, { preserveWhitespace: isOwn }).toJSON()
}

const declaredEncoding = (start: string) => /<meta[^>]+charset\s*=\s*["']?([\w-]+)/i.exec(start)?.[1] ?? ''
