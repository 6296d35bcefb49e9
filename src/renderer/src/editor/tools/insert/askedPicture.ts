// The picture that a dialog was asked about: others may delete it meanwhile, and whoever did may bring it back.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection } from '@tiptap/pm/state'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import { compareIDs } from 'yjs'
import { lineageOf, logReturned } from '../../undo/copies'

export interface AskedPicture {
  /** Selects it where it stands by now, if it does. */
  select: () => boolean
  /** The picture before the caret stands for it: whoever deleted the old one brings back no second one. */
  returned: () => void
}

export function askedPicture(editor: Editor): AskedPicture {
  const binding: ProsemirrorBinding | undefined = ySyncPluginKey.getState(editor.state)?.binding
  const shown = () => [...(binding?.mapping ?? [])]
  const nameOf = (picture: PmNode | null) => shown().find(([, node]) => node === picture)?.[0]._item?.id
  const { selection } = editor.state
  const asked = selection instanceof NodeSelection ? nameOf(selection.node) : undefined
  return {
    select: () => {
      const now = asked && lineageOf(binding!.doc).heirOf(asked)
      const picture = now && shown().find(([{ _item }]) => _item && compareIDs(_item.id, now))?.[1]
      let place = -1
      editor.state.doc.descendants((node, pos) => {
        if (node === picture) place = pos
      })
      return place >= 0 && editor.commands.setNodeSelection(place)
    },
    returned: () => {
      const made = nameOf(editor.state.selection.$from.nodeBefore)
      if (asked && made) logReturned(binding!.doc, [[asked, made]])
    },
  }
}
