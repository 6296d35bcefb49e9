// Citations of Word files that name several works at once: "(Smith, 2020; Jones, 2018)". The first is the citation itself,
// the others stand behind it as the field's code has them, such as `Jon18 \p 5 \m Lee21`.
import { semicolonAfter } from './texts'

export interface CitedWork {
  tag: string
  pages: string
  noAuthor: boolean
  noYear: boolean
}

type Attrs = Record<string, any>

/** A citation as its own and the others that it names. */
export function worksOf({ tag, pages, noAuthor, noYear, others }: Attrs): CitedWork[] {
  const own = {
    tag: String(tag),
    pages: String(pages ?? ''),
    noAuthor: Boolean(noAuthor),
    noYear: Boolean(noYear),
  }
  return [own, ...codesIn(others).map(workIn)]
}

const codesIn = (others: unknown): string[] =>
  String(others ?? '')
    .split('\\m')
    .map(code => code.trim())
    .filter(Boolean)

function workIn(code: string): CitedWork {
  const [, quoted, plain = ''] = /\\p\s+(?:"([^"]*)"|([^\s\\]+))/.exec(code) ?? []
  return {
    tag: code.split(/\s/)[0],
    pages: quoted ?? plain,
    noAuthor: /\\n\b/.test(code),
    noYear: /\\y\b/.test(code),
  }
}

/** The same citation where its works have other tags. */
export function withTags<Given extends Attrs>(attrs: Given, tagOf: (tag: string) => string): Given {
  const others = codesIn(attrs.others).map(code => code.replace(/^\S+/, tag => tagOf(tag)))
  return { ...attrs, tag: tagOf(attrs.tag), ...(others.length && { others: others.join(' \\m ') }) }
}

/** Each as it would stand alone, in brackets. */
export function inOneCitation(texts: readonly string[]): string {
  if (texts.length === 1 || texts[0].startsWith('[')) return texts.join(', ')
  const inner = texts.map(text => text.slice(1, -1))
  return `(${inner.join(semicolonAfter(inner[0]))})`
}
