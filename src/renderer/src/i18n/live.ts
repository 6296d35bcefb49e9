// The live translation: puts what reaches the English page in Arabic into English, and leaves users' words alone.

import { bridge } from '../../../bridge'
import { ARABIC } from '../../../common/interface/translator'
import { english, type Language, lang, STORE, tr } from './words'

/** Sent on the window after translated texts changed their width; at most once a frame. */
export const TRANSLATED = 'quorvel:translated'

const ATTRS = ['aria-label', 'title', 'placeholder', 'alt', 'data-label']
/**
 * An element with dir="auto" keeps its text as it stands, but its title or placeholder is still
 * translated, since the selector for attributes names only translate="no".
 */
const UNTRANSLATED_TEXT = '[translate="no"], [dir="auto"], script, style, textarea'
const UNTRANSLATED_ATTRS = '[translate="no"]'
const DOCUMENT = '.ProseMirror'

/**
 * Set when fixText writes a text and cleared by announce; fixAttrs leaves it alone.
 */
let changed = false
let announcing = false

/** Switches every window to another language; each page starts again in it. */
export function setLang(next: Language): void {
  if (next === lang) return
  try {
    // Stored before any reload, because words.ts reads the language once, as the page loads. A
    // failed write is logged and the switch still goes on.
    localStorage.setItem(STORE, next)
  } catch (error) {
    console.error('[language]', error)
  }
  if (bridge) void bridge.setLanguage(next, true)
  else location.reload()
}

export function skipped(element: Element | null, asked: 'text' | 'attributes'): boolean {
  if (!element) return false
  if (element.closest(asked === 'text' ? UNTRANSLATED_TEXT : UNTRANSLATED_ATTRS)) return true
  // Inside the editor's document everything is left alone, except what stands in or under an
  // element marked data-ui.
  return !!element.closest(DOCUMENT) && !element.closest('[data-ui]')
}

/** An element whose Arabic word has two meanings brings its own English along, for itself and its label inside. */
function ownEnglish(element: Element | null, text: string): string | null {
  const owner = element?.closest('[data-en]')
  if (!owner) return null
  const word = owner.getAttribute('data-ar')
  // Without data-ar the English belongs to the owner element alone. With it, it also serves
  // elements inside, but only for a text equal to that word, spaces at the ends aside.
  const meant = word === null ? owner === element : word.trim() === text.trim()
  return meant ? owner.getAttribute('data-en') : null
}

export function fixText(node: Text): void {
  const text = node.data
  if (!text || !ARABIC.test(text) || skipped(node.parentElement, 'text')) return
  const result = ownEnglish(node.parentElement, text) ?? tr(text)
  // Writing node.data is itself a change that the observer reports, even when the value is the
  // same. Without this check a text that has no translation would be written again without end.
  if (result === text) return
  node.data = result
  changed = true
}

export function fixAttrs(element: Element): void {
  for (const name of ATTRS) {
    const value = element.getAttribute(name)
    if (!value || !ARABIC.test(value)) continue
    // Whether an element is skipped does not depend on the attribute, so one refusal ends the loop
    // for all of them.
    if (skipped(element, 'attributes')) return
    const result = ownEnglish(element, value) ?? tr(value)
    if (result !== value) element.setAttribute(name, result)
  }
}

export function fixTree(root: Node): void {
  if (root instanceof Text) fixText(root)
  if (!(root instanceof Element)) return
  // Spares the walk through document content that has no data-ui element above, at or below the
  // root. A root that merely contains the editor is walked, and skipped() decides for each node.
  if (root.closest(DOCUMENT) && !root.closest('[data-ui]') && !root.querySelector('[data-ui]')) return
  fixAttrs(root)
  // The walker's nextNode starts below the root, so the root's own attributes are done before it.
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node instanceof Text) fixText(node)
    else fixAttrs(node as Element)
  }
}

function announce(): void {
  if (!changed || announcing) return
  changed = false
  announcing = true
  requestAnimationFrame(() => {
    announcing = false
    window.dispatchEvent(new Event(TRANSLATED))
  })
}

/** Called once, before anything is drawn. */
export function startInterfaceLanguage(): void {
  document.documentElement.lang = lang
  document.documentElement.dir = english ? 'ltr' : 'rtl'
  void bridge?.setLanguage(lang, false)
  if (!english) return
  // The title stands in the head, which the walk over the body below does not reach.
  document.title = tr(document.title)
  new MutationObserver(changes => {
    for (const change of changes) {
      if (change.type === 'characterData') fixText(change.target as Text)
      else if (change.type === 'attributes') fixAttrs(change.target as Element)
      else for (const node of change.addedNodes) fixTree(node)
    }
    announce()
  }).observe(document.documentElement, {
    childList: true,
    subtree: true,
    characterData: true,
    attributes: true,
    attributeFilter: ATTRS,
  })
  // Runs after observe, so the texts it writes come back to the observer, whose callback then
  // calls announce.
  fixTree(document.body)
}
