// Bookmarks: named places in the text, found again by name.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { type Place, placesOf } from '../positions/objectPositions'
import { isDeleted } from '../schema'

export interface BookmarkEntry {
  name: string
  pos: number
  /** The words of the block that holds it. */
  text: string
}

// Every cross-reference asks after every change.
const firstByName = new WeakMap<PmNode, Map<string, Place>>()

/** The first bookmark of a name; one that is struck out only where no other has it. */
export function findBookmark(doc: PmNode, name: string): Place | undefined {
  let byName = firstByName.get(doc)
  if (!byName) {
    byName = new Map()
    for (const place of placesOf(doc, 'bookmark')) {
      const { name } = place.node.attrs
      const known = byName.get(name)
      if (!known || (isDeleted(known.node) && !isDeleted(place.node))) byName.set(name, place)
    }
    firstByName.set(doc, byName)
  }
  return byName.get(name)
}

export function listBookmarks(doc: PmNode): BookmarkEntry[] {
  return placesOf(doc, 'bookmark').map(({ node, pos, parent }) => ({
    name: node.attrs.name,
    pos,
    text: parent.textContent.trim(),
  }))
}

/** Puts the cursor at the first bookmark of that name; false when there is none. */
export function jumpToBookmark(editor: Editor, name: string): boolean {
  const { doc, tr } = editor.state
  const place = findBookmark(doc, name)
  if (!place) return false
  editor.view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(place.pos))).scrollIntoView())
  editor.view.focus()
  return true
}
