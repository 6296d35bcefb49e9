// The translator: finds the English of an interface text by its entry, a template or the rules for composed texts.

import { literal } from '../literal'

/** Keys are compared with every run of white space made one blank. */
export const squash = (text: string) => text.replace(/\s+/g, ' ').trim()

/**
 * Takes in Arabic digits and punctuation too, so "٣" alone counts as Arabic.
 */
export const ARABIC = /[\u0600-\u06ff]/
const ARABIC_LETTER = /[\u0621-\u064a]/
const SLOT = /\{(\d)\}/
const SEEN_LIMIT = 20_000
/**
 * Past this depth only whole entries are found, which bounds the recursion through slots and
 * parts.
 */
const DEEPEST = 2

interface Template {
  re: RegExp
  out: string // slots numbered by capture
  weight: number
}

export interface Translator {
  tr: (text: string) => string
  untr: (text: string) => string
}

const SHORTCUT = /^(.*\S)\s*(\([^()\u0600-\u06ff]+\))$/
const NUMBERED = /^(.*\S)\s+([0-9]+|[\u0660-\u0669]+|[ivxlcdm]+|[a-z]|[*†‡§])$/i
const JOINTS = [
  [': ', ': '],
  [' — ', ' — '],
  ['، ', ', '],
  [' / ', ' / '],
]

const spaced = (text: string) => literal(text).replace(/ /g, '\\s+')

/**
 * Null where only slots, blanks or signs would remain, since such a pattern would match nearly
 * anything. English slots are renumbered to the order of the captures: for a key "{1} من {0}",
 * "{0} of {1}" becomes "{1} of {0}".
 */
function templateOf(key: string, english: string): Template | null {
  const parts = key.split(/\{\d\}/)
  const outside = parts.join('')
  if (!ARABIC_LETTER.test(outside)) return null
  const order = [...key.matchAll(/\{(\d)\}/g)].map(match => match[1])
  return {
    re: new RegExp(`^${parts.map(spaced).join('([\\s\\S]*?)')}$`),
    out: english.replace(/\{(\d)\}/g, (slot, number) =>
      order.includes(number) ? `{${order.indexOf(number)}}` : slot,
    ),
    weight: outside.replace(/\s/g, '').length,
  }
}

export function createTranslator(table: Readonly<Record<string, string>>): Translator {
  const exact = new Map<string, string>()
  const templates: Template[] = []
  for (const [key, english] of Object.entries(table)) {
    const squashed = squash(key)
    if (!SLOT.test(key)) exact.set(squashed, english)
    else {
      const template = templateOf(squashed, english)
      if (template) templates.push(template)
    }
  }
  // The first match wins, so the templates with most fixed characters come first; equal ones keep
  // the table's order.
  templates.sort((a, b) => b.weight - a.weight)

  // Null records a text without English, so that a miss is not searched for again.
  const seen = new Map<string, string | null>()
  let reverse: Map<string, string> | null = null

  function fill(template: Template, captures: string[], depth: number): string {
    return template.out.replace(/\{(\d)\}/g, (slot, number) => {
      const value = captures[Number(number)]
      if (value === undefined) return slot
      return ARABIC.test(value) ? (lookup(value, depth + 1) ?? value) : value
    })
  }

  // All or nothing: one unknown Arabic part gives null, so no half-translated text comes out.
  // Parts without Arabic pass as they are.
  function lookupParts(parts: string[], find: (part: string) => string | null | undefined): string[] | null {
    const found: string[] = []
    for (const part of parts) {
      const english = ARABIC.test(part) ? find(part) : part
      if (english == null) return null
      found.push(english)
    }
    return found
  }

  // From the surest rule to the loosest. A shortcut, number or joint whose rest is unknown falls
  // through to the next rule, but a matching template settles it, even if a slot's value stays
  // Arabic.
  function lookup(text: string, depth: number): string | null {
    const key = squash(text)
    const whole = exact.get(key)
    if (whole !== undefined) return whole
    if (depth > DEEPEST) return null

    const shortcut = SHORTCUT.exec(key)
    if (shortcut) {
      const name = lookup(shortcut[1], depth + 1)
      if (name !== null) return `${name} ${shortcut[2]}`
    }
    for (const template of templates) {
      const match = template.re.exec(key)
      if (match) return fill(template, match.slice(1), depth)
    }
    const numbered = NUMBERED.exec(key)
    if (numbered) {
      const name = lookup(numbered[1], depth + 1)
      if (name !== null) return `${name} ${numbered[2]}`
    }
    for (const [separator, joint] of JOINTS) {
      if (!key.includes(separator)) continue
      const parts = lookupParts(key.split(separator), part => lookup(part, depth + 1))
      if (parts) return parts.join(joint)
    }
    // Only inside a slot or part: at the top, Arabic word order would show through in the English.
    if (depth > 0 && key.includes(' ')) {
      const words = lookupParts(key.split(' '), word => exact.get(word))
      if (words) return words.join(' ')
    }
    return null
  }

  function tr(text: string): string {
    if (!text || !ARABIC.test(text)) return text
    let english = seen.get(text)
    if (english === undefined) {
      english = lookup(text, 0)
      // Emptying costs only time, as every answer can be worked out again.
      if (seen.size > SEEN_LIMIT) seen.clear()
      seen.set(text, english)
    }
    if (english === null) return text
    const before = text.length - text.trimStart().length
    const after = text.length - text.trimEnd().length
    // Counted from the length because slice(-0) would return the whole text when no blanks follow.
    return text.slice(0, before) + english + text.slice(text.length - after)
  }

  function untr(text: string): string {
    if (!text) return text
    if (!reverse) {
      reverse = new Map()
      // Where several Arabic texts share an English one, the first in the table is kept.
      for (const [arabic, english] of exact) if (!reverse.has(english)) reverse.set(english, arabic)
    }
    return reverse.get(squash(text)) ?? text
  }

  return { tr, untr }
}
