// Which way lines run: Arabic and English stand side by side, and nobody switches a direction by hand.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

const RTL = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/
const WITH_DIRECTION =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeffA-Za-z\u00c0-\u024f\u0370-\u03ff\u0400-\u04ff]/
const CONTAINERS = new Set(['bulletList', 'orderedList', 'taskList', 'blockquote', 'table'])

export const hasRtlLetters = (text: string): boolean => RTL.test(text)

/** By the first letter that has a direction; a text without one is Arabic. */
export function containerIsRtl(text: string): boolean {
  const letter = WITH_DIRECTION.exec(text)
  return !letter || RTL.test(letter[0])
}

/** A class on the node that starts `at` after its top-level block. */
interface Look {
  at: number
  size: number
  name: string
}

const looks = new WeakMap<PmNode, readonly Look[]>()

function looksOf(block: PmNode): readonly Look[] {
  let found = looks.get(block)
  if (!found) {
    const own: Look[] = []
    const note = (node: PmNode, at: number) => {
      const name = lookOf(node)
      if (name) own.push({ at, size: node.nodeSize, name })
      return !node.isTextblock
    }
    if (note(block, 0)) block.descendants((node, pos) => note(node, pos + 1))
    looks.set(block, own)
    found = own
  }
  return found
}

function lookOf(node: PmNode): string | null {
  if (CONTAINERS.has(node.type.name)) {
    return containerIsRtl(node.textContent) ? 'container-rtl' : 'container-ltr'
  }
  const isParagraph = node.type.name === 'paragraph' || node.type.name === 'heading'
  return isParagraph && !node.childCount && node.attrs.dir === 'auto' ? 'empty-rtl' : null
}

export function directionDecorations(doc: PmNode): DecorationSet {
  const decorations: Decoration[] = []
  doc.forEach((block, offset) => {
    for (const { at, size, name } of looksOf(block)) {
      decorations.push(Decoration.node(offset + at, offset + at + size, { class: name }))
    }
  })
  return DecorationSet.create(doc, decorations)
}

/** Typing in one block: its looks stay, and those of all others only move. */
function keepsLooks({ before, doc }: Transaction): boolean {
  if (before.childCount !== doc.childCount) return false
  let first = 0
  while (first < doc.childCount && before.child(first) === doc.child(first)) first++
  for (let i = first + 1; i < doc.childCount; i++) if (before.child(i) !== doc.child(i)) return false
  const isPlain = (parent: PmNode) => {
    const block = parent.maybeChild(first)
    return !block || (block.isTextblock && !looksOf(block).length)
  }
  return isPlain(before) && isPlain(doc)
}

const key = new PluginKey<DecorationSet>('direction')

export const TextDirection = Extension.create({
  name: 'lineDirection',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: (_config, state) => directionDecorations(state.doc),
        apply: (tr, set) => {
          if (!tr.docChanged) return set
          return keepsLooks(tr) ? set.map(tr.mapping, tr.doc) : directionDecorations(tr.doc)
        },
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})
