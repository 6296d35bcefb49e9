// What a page's own style sheets say, written at each element that it is said of.

const READ =
  /^(color|background|font|text-align|text-indent|text-decoration|line-height|margin|border|vertical-align|list-style|break-before|page-break-before|width|direction)/

/**
 * Old attributes that say the same. What a paragraph says of itself goes before what is said of all paragraphs: LibreOffice
 * writes the sides of its texts so.
 */
const ATTRIBUTES: Record<string, string> = { 'text-align': 'align', direction: 'dir' }
const CLASS_WEIGHT = 100

/** A selector's weight: ids, then classes, then names. */
function weightOf(selector: string): number {
  const count = (pattern: RegExp) => selector.match(pattern)?.length ?? 0
  return count(/#/g) * 10_000 + count(/[.[]|:(?!:)/g) * CLASS_WEIGHT + count(/(^|[\s>+~])[a-z]/gi)
}

const namesOf = (style: CSSStyleDeclaration) =>
  Array.from({ length: style.length }, (_, i) => style.item(i)).filter(name => READ.test(name))

/** "a, b" is two selectors; commas in brackets and texts part nothing. */
function selectorsOf(list: string): string[] {
  const selectors = ['']
  let depth = 0
  for (const [piece] of list.matchAll(/\\.|"(?:\\.|[^"\\])*"|./gs)) {
    if (piece === '(' || piece === '[') depth++
    if (piece === ')' || piece === ']') depth--
    if (piece === ',' && !depth) selectors.push('')
    else selectors[selectors.length - 1] += piece
  }
  return selectors
}

/** Whether the page has every class and id that a selector asks for: most sheets are made for many pages. */
function namesIn(page: Document): (selector: string) => boolean {
  const names = new Set<string>()
  for (const { id, classList } of page.querySelectorAll('[class], [id]')) {
    if (id) names.add(`#${id}`)
    for (const name of classList) names.add(`.${name}`)
  }
  const asked = (selector: string) =>
    /[[(\\]/.test(selector) ? [] : (selector.match(/[.#][^\s.#:>+~]+/g) ?? [])
  return selector => asked(selector).every(name => names.has(name))
}

interface Rule {
  selector: string
  weight: number
  style: CSSStyleDeclaration
}

/** A sheet that is built from text loads nothing that it names. */
function rulesOf(page: Document): Rule[] {
  const rules: Rule[] = []
  const isAsked = namesIn(page)
  for (const { textContent } of page.querySelectorAll('style')) {
    const sheet = new CSSStyleSheet()
    sheet.replaceSync((textContent ?? '').replace(/^\s*<!--|-->\s*$/g, ''))
    for (const rule of sheet.cssRules) {
      if (!(rule instanceof CSSStyleRule) || !namesOf(rule.style).length) continue
      for (const selector of selectorsOf(rule.selectorText).filter(isAsked))
        rules.push({ selector, weight: weightOf(selector), style: rule.style })
    }
  }
  return rules.sort((a, b) => a.weight - b.weight)
}

export function applyStyleSheets(page: Document): void {
  const found = new Map<HTMLElement, Map<string, string>>()
  for (const { selector, weight, style } of rulesOf(page)) {
    for (const element of page.querySelectorAll<HTMLElement>(selector)) {
      const said = found.get(element) ?? new Map<string, string>()
      found.set(element, said)
      for (const name of namesOf(style)) {
        const isOwn = weight < CLASS_WEIGHT && name in ATTRIBUTES && element.hasAttribute(ATTRIBUTES[name])
        if (!isOwn) said.set(name, style.getPropertyValue(name))
      }
    }
  }
  for (const [element, said] of found) {
    const own = element.style
    for (const [name, value] of said) if (!own.getPropertyValue(name)) own.setProperty(name, value)
  }
}
