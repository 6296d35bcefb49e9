// Rows of exact height may fill their page: the empty paragraph that ends the document then begins no other.
// Found here and not by the style sheet: a rule that looks past a page's end restyles all paragraphs for every new one.
import { Extension } from '@tiptap/core'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

function decorations({ doc }: EditorState): DecorationSet | null {
  const last = doc.lastChild
  const above = doc.maybeChild(doc.childCount - 2)
  if (last?.type.name !== 'paragraph' || last.childCount || above?.type.name !== 'table') return null
  if (above.firstChild?.firstChild?.attrs.heightRule !== 'exact') return null
  const end = doc.content.size
  return DecorationSet.create(doc, [Decoration.node(end - last.nodeSize, end, { class: 'after-exact-rows' })])
}

export const LastParagraph = Extension.create({
  name: 'lastParagraph',
  addProseMirrorPlugins: () => [new Plugin({ props: { decorations } })],
})
