// Hyphenation of English words: soft hyphens shown where a line may break, and words to hyphenate by hand.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { isComposing } from '../../input'
import { makeDecorations, moveDecorations, remakeDecorations, type TextBlock } from '../../positions'
import { syllablesOf } from '../../view/model/hyphenation'
import type { PageContributor } from '../contributor'
import { cleanHyphenation, type HyphenationSettings, NO_HYPHENATION } from '../model'
import { hideTypedHyphens, showTypedHyphens, typedHyphensPlugin } from './typedHyphens'

const SOFT_HYPHEN = '\u00ad'
const LATIN_WORD = /[A-Za-z\u00c0-\u024f]{5,}/g
const MOST_WORDS = 20_000

const known = new Map<string, readonly number[]>()

export { syllablesOf as hyphenatedParts }

/** After how many letters a word may break. */
function breakPoints(word: string): readonly number[] {
  const found = known.get(word)
  if (found) return found
  let at = 0
  const points = syllablesOf(word)
    .slice(0, -1)
    .map(part => {
      at += part.length
      return at
    })
  if (known.size > MOST_WORDS) known.clear()
  known.set(word, points)
  return points
}

const isSkipped = (word: string, caps: boolean) => !caps && word === word.toUpperCase()

export interface HyphenCandidate {
  from: number
  word: string
  parts: string[]
}

/** Words that can be hyphenated by hand, in document order. */
export function hyphenCandidates(doc: PmNode, caps: boolean): HyphenCandidate[] {
  const candidates: HyphenCandidate[] = []
  doc.descendants((node, pos) => {
    for (const { 0: word, index } of node.text?.matchAll(LATIN_WORD) ?? []) {
      const parts = isSkipped(word, caps) ? [] : syllablesOf(word)
      if (parts.length > 1) candidates.push({ from: pos + index, word, parts })
    }
  })
  return candidates
}

function softHyphen(): HTMLElement {
  const hyphen = document.createElement('span')
  hyphen.className = 'soft-hyphen'
  hyphen.textContent = SOFT_HYPHEN
  return hyphen
}

function hyphensIn({ node: block, pos: start }: TextBlock, caps: boolean): Decoration[] {
  const widgets: Decoration[] = []
  block.forEach((node, offset) => {
    if (!node.text || node.marks.some(({ type }) => type.name === 'code' || type.name === 'link')) return
    for (const { 0: word, index } of node.text.matchAll(LATIN_WORD)) {
      if (isSkipped(word, caps)) continue
      for (const point of breakPoints(word)) {
        const spec = { side: -3, marks: node.marks, ignoreSelection: true, key: SOFT_HYPHEN }
        widgets.push(Decoration.widget(start + 1 + offset + index + point, softHyphen, spec))
      }
    }
  })
  return widgets
}

/** The soft hyphens of a whole document; none unless hyphenation is automatic. */
function hyphenWidgets(doc: PmNode, { mode, caps }: HyphenationSettings): DecorationSet {
  return mode === 'auto' ? makeDecorations(doc, block => hyphensIn(block, caps)) : DecorationSet.empty
}

/** On paper only those that end a line are drawn: a word with others in it could not be found in a PDF. */
function markIdle(root: HTMLElement): void {
  const hyphens = [...root.querySelectorAll('.soft-hyphen')]
  const idle = hyphens.map(hyphen => hyphen.getBoundingClientRect().width === 0)
  hyphens.forEach((hyphen, i) => void hyphen.classList.toggle('is-idle', idle[i]))
}

interface HyphenState {
  settings: HyphenationSettings
  set: DecorationSet
  /** Words changed while one was being composed: all are made anew afterwards. */
  isLate: boolean
}

const key = new PluginKey<HyphenState>('hyphenation')

/** Shows soft hyphens; the pages tell it of the document's settings. */
export const Hyphenation = Extension.create({
  name: 'hyphenation',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin<HyphenState>({
        key,
        state: {
          init: () => ({ settings: NO_HYPHENATION, set: DecorationSet.empty, isLate: false }),
          apply: (tr, state) => {
            const settings: HyphenationSettings | undefined = tr.getMeta(key)
            if (settings) return { settings, set: hyphenWidgets(tr.doc, settings), isLate: false }
            const { mode, caps } = state.settings
            if (!tr.docChanged || mode !== 'auto') return state
            if (editor.isInitialized && isComposing(editor.view))
              return { ...state, set: moveDecorations(state.set, tr), isLate: true }
            return { ...state, set: remakeDecorations(state.set, tr, block => hyphensIn(block, caps)) }
          },
        },
        props: { decorations: state => key.getState(state)?.set },
        view: view => {
          let isPrinting = false
          const hide = () => {
            hideTypedHyphens(view) // draws their lines anew
            markIdle(view.dom)
            isPrinting = true
          }
          const show = () => {
            isPrinting = false
            showTypedHyphens(view)
          }
          window.addEventListener('beforeprint', hide)
          window.addEventListener('afterprint', show)
          return {
            // Underlines may go from the words only now, which draws their hyphens anew.
            update: () => isPrinting && markIdle(view.dom),
            destroy: () => {
              window.removeEventListener('beforeprint', hide)
              window.removeEventListener('afterprint', show)
            },
          }
        },
      }),
      typedHyphensPlugin,
    ]
  },
})

function followSettings(view: EditorView, settings: HyphenationSettings): void {
  const state = key.getState(view.state)
  if (!state) return
  const isSame = state.settings.mode === settings.mode && state.settings.caps === settings.caps
  if (isSame && !state.isLate) return
  view.dispatch(view.state.tr.setMeta(key, settings).setMeta('addToHistory', false))
}

export const hyphenation: PageContributor = {
  name: 'hyphenation',
  before: (view, layout) => followSettings(view, cleanHyphenation(layout.hyphenation)),
}
