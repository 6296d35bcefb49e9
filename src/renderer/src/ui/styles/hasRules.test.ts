import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const SOURCE = join(import.meta.dirname, '../../..')
const NAMED = /^[a-z]|[.#[&]|:(is|where)/i

function withoutBrackets(selectors: string): string {
  const next = selectors.replace(/\([^()]*\)/g, '')
  return next === selectors ? selectors : withoutBrackets(next)
}

/** Whether the element with the `:has()`, or one behind it, is named by nothing that the browser could look for. */
function findsAll(selector: string): boolean {
  const parts = selector.trim().split(/[\s>+~]+/)
  const first = parts.findIndex(part => part.includes(':has'))
  return first >= 0 && parts.slice(first).some(part => !NAMED.test(part))
}

/** Of the rules for the screen, which stand before those for paper. */
function rulesThatFindAll(css: string): string[] {
  const [screen] = css.replace(/\/\*[\s\S]*?\*\//g, '').split('@media print')
  const selectors = Array.from(screen.matchAll(/([^{};]*:has\([^{};]*)\{/g), ([, each]) =>
    withoutBrackets(each),
  )
  return selectors.flatMap(each => each.split(',')).filter(findsAll)
}

// The browser keeps one list for all rules with :has(): what may have to be styled anew when a node comes or goes. If one
// of them names nothing, that is every element of the window, at each letter of a long text.
test('no rule has every element styled anew whenever a node comes or goes', () => {
  expect(rulesThatFindAll('.a:has(> .b) > :not(.b), .c > :has(.d), .e:has(.f) > .g {}')).toHaveLength(2)
  const files = readdirSync(SOURCE, { recursive: true, encoding: 'utf8' }).filter(file =>
    file.endsWith('.css'),
  )
  expect(files.length).toBeGreaterThan(100)
  const found = files.flatMap(file => rulesThatFindAll(readFileSync(join(SOURCE, file), 'utf8')))
  expect(found).toEqual([])
})
