// A template's first page as static HTML. It needs the whole schema, so it is loaded after the start screen stands.

import { DOMSerializer } from '@tiptap/pm/model'
import { english } from '../../../i18n'
import { designCss, designOf, linesCss } from '../../design'
import { NEW_LAYOUT } from '../../pageLayout/model'
import { type DocumentJson, documentSchema } from '../../schema'
import { keepLineFactor } from '../../schema/lengths'
import '../../table/table.css'
import '../../workspace/document.css'

// For as long as the page lives, like the previews themselves.
const design = new CSSStyleSheet()
const scope = '.doc-thumb .doc-content'
design.replaceSync([designCss(designOf({}), scope), linesCss(designOf({}), NEW_LAYOUT, scope)].join('\n'))
document.adoptedStyleSheets.push(design)

const element = (tag: string, className: string, ...content: (Node | string)[]) => {
  const made = Object.assign(document.createElement(tag), { className })
  made.append(...content)
  return made
}

/** An open editor works these lines out as it draws. */
function fillContents(contents: HTMLElement, headings: Iterable<Element>): void {
  const row = ({ textContent }: Element) =>
    element('div', 'toc-row', element('span', 'toc-text', textContent), element('span', 'toc-leader dot'))
  contents.append(element('span', 'toc-title', contents.dataset.title ?? ''), ...[...headings].map(row))
}

export function firstPageHtml(content: DocumentJson): string {
  const schema = documentSchema()
  const page = element(
    'div',
    '',
    DOMSerializer.fromSchema(schema).serializeFragment(schema.nodeFromJSON(content).content),
  )
  for (const line of page.querySelectorAll<HTMLElement>('[style*="line-height"]')) keepLineFactor(line)
  for (const contents of page.querySelectorAll<HTMLElement>('.toc'))
    fillContents(contents, page.querySelectorAll('h1, h2, h3'))
  for (const later of page.querySelectorAll('.page-break-node, .page-break-node ~ *')) later.remove()
  for (const list of page.querySelectorAll<HTMLElement>('ul, ol')) list.dir = english ? 'ltr' : 'rtl'
  for (const empty of page.querySelectorAll('p:empty')) empty.append(document.createElement('br'))
  return page.innerHTML
}
