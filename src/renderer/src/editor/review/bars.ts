// Change bars: the line beside every revised paragraph, and the sign of a revised paragraph mark.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, Selection } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { makeDecorations, remakeDecorations, sparseSet, type TextBlock } from '../positions'
import { authorColor, type BlockRevision, readBlockRevision } from '../schema'
import { isRevised } from './record'

function paragraphSign({ kind, author }: BlockRevision): HTMLElement {
  const sign = document.createElement('span')
  sign.className = `rev-para rev-para-${kind}`
  sign.style.setProperty('--rev', authorColor(author))
  sign.dataset.author = author
  sign.contentEditable = 'false'
  sign.textContent = '¶'
  return sign
}

/** Says of a paragraph that all of it, with its mark, is inserted or deleted: where that is hidden, so is its line. */
function wholeRevision(node: PmNode, revision: BlockRevision | null): Record<string, string> {
  if (!revision) return {}
  const name = revision.kind === 'ins' ? 'insertion' : 'deletion'
  const marks = node.children.map(({ marks }) => marks.find(({ type }) => type.name === name))
  if (marks.includes(undefined)) return {}
  const hasOneAuthor = marks.every(mark => mark!.attrs.author === revision.author)
  return { 'data-whole': revision.kind, ...(hasOneAuthor && { 'data-whole-author': revision.author }) }
}

function barsOf({ node, pos }: TextBlock): Decoration[] {
  const bars: Decoration[] = []
  const end = pos + node.nodeSize
  const revision = readBlockRevision(node.attrs.trackBlock)
  if (revision || node.attrs.formerLook || node.children.some(isRevised)) {
    const { textIndent } = node.attrs
    const style = textIndent < 0 && { style: `--ahead: ${-textIndent}px` } // of the first line
    bars.push(Decoration.node(pos, end, { class: 'rev-changed', ...style, ...wholeRevision(node, revision) }))
  }
  if (revision) {
    const key = `para-${revision.kind}-${revision.author}`
    bars.push(Decoration.widget(end - 1, () => paragraphSign(revision), { side: 1, key }))
  }
  return bars
}

export const changeBars = (doc: PmNode): DecorationSet => makeDecorations(doc, barsOf)

export function changeBarsPlugin(): Plugin {
  const key = new PluginKey<DecorationSet>('revisionBars')
  return new Plugin<DecorationSet>({
    key,
    state: {
      init: (_config, state) => changeBars(state.doc),
      apply: (tr, set) => remakeDecorations(set, tr, barsOf),
    },
    props: { decorations: state => sparseSet(key.getState(state)!) },
  })
}

/** The paragraph with the caret stays in sight, also where its like are hidden; an arrow key leads to the one below. */
function caretLines({ doc, selection: { $head } }: EditorState): DecorationSet | null {
  if (!$head.parent.isTextblock) return null
  const below = Selection.findFrom(doc.resolve($head.after()), 1, true)?.$head
  const mark = ($place: ResolvedPos, caret: 'here' | 'below') =>
    Decoration.node($place.before(), $place.after(), { 'data-caret': caret })
  return DecorationSet.create(doc, [mark($head, 'here'), ...(below ? [mark(below, 'below')] : [])])
}

export const caretLinePlugin = (): Plugin => new Plugin({ props: { decorations: caretLines } })
