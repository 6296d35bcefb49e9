// Pasted references: a copied note or generated table gets an id of its own, and citations bring their sources along.
import { type Editor, Extension } from '@tiptap/core'
import type { Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { sourcesOf } from './context'
import { addSources } from './generate'
import { withTags } from './model/citedTogether'
import { mapNodes, sourceImport } from './model/foreignSources'
import { withFreshIds, withoutKnownPlaces } from './model/freshIds'
import { cleanSources } from './model/sources'

/** Content for the clipboard, as JSON, with the sources that it cites. */
export function withSources(editor: Editor, slice: Slice): string {
  const content = slice.toJSON()
  const plain = JSON.stringify(content).replaceAll('\\', '') // notes are texts within the text
  const isCited = (tag: string) =>
    plain.includes(`"tag":"${tag}"`) || new RegExp(`"others":"(?:[^}]*\\s)?${tag}[\\s"]`).test(plain)
  const sources = sourcesOf(editor).filter(({ tag }) => isCited(tag))
  return JSON.stringify(sources.length ? { ...content, sources } : content)
}

/** The same with the tags that its sources have here, and those that this document lacks. */
function fitSources(editor: Editor, json: string): { json: string; onPasted?: () => void } {
  if (!json.includes('"sources":')) return { json }
  try {
    const { sources, content, ...slice } = JSON.parse(json)
    const { added, tagHere } = sourceImport(sourcesOf(editor), cleanSources(sources))
    const fitted = mapNodes(content, node =>
      node.type === 'citation' ? { ...node, attrs: withTags(node.attrs ?? {}, tagHere) } : node,
    )
    return {
      json: JSON.stringify({ ...slice, content: fitted }),
      ...(added.length && { onPasted: () => addSources(editor, added) }),
    }
  } catch {
    return { json } // not from here: whoever reads the content says so
  }
}

export const PastedReferences = Extension.create({
  name: 'pastedReferences',
  onBeforeCreate() {
    const { editor } = this
    Object.assign(editor.storage.documentClipboard ?? {}, {
      write: (slice: Slice) => withSources(editor, slice),
      read: (json: string) => fitSources(editor, json),
    })
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPasted: (slice, view) => {
          const { doc, selection } = view.state
          const { from, to } = selection
          const isMoved = view.dragging?.move
          return withFreshIds(isMoved ? slice : withoutKnownPlaces(slice, doc, from, to), doc, from)
        },
      },
    }),
  ],
})
