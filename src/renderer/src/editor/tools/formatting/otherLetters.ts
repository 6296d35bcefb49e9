// Latin and Arabic letters have fonts and sizes of their own in the styles of a Word file. One that is chosen here for a
// style, or for the whole document, is that of all its letters.
import type { Editor } from '@tiptap/core'
import type { EditorActions } from '../../actions'
import { type DocLayout, readLayout } from '../../pageLayout/model'
import { kindOf } from '../../styles/fileLooks'
import type { FileLook } from '../../styles/model/fileLooks'
import type { StyleLook } from '../../styles/model/named'
import { leaveToStyle, letterLook, picked } from '../../styles/ownLooks'
import { styleLook } from './selectionLook'

/** What the other letters of those lines had of their own, as far as the style has got another. */
function replaced(
  { kind, others = { side: 'ltr' } }: FileLook,
  before: DocLayout,
  now: DocLayout,
): StyleLook {
  if (kind === 'style') return {} // which no style here stands for
  const id = kind === 'text' || kind === 'caption' ? 'p' : kind
  const [was, is] = [before, now].map(layout => styleLook(id, layout))
  return picked(letterLook(others), field => was[field] !== is[field])
}

function withoutLook({ others, ...look }: FileLook, gone: StyleLook): FileLook {
  const { fontFamily, fontSize, side = 'ltr' } = others ?? {}
  const left = { ...(!gone.font && { fontFamily }), ...(!gone.size && { fontSize }) }
  return Object.values(left).some(Boolean) ? { ...look, others: { side, ...left } } : look
}

/** `change` writes another look of styles into the settings. */
export function reachOtherLetters<Result>(
  editor: Editor,
  { ydoc, setLayout }: Pick<EditorActions, 'ydoc' | 'setLayout'>,
  change: () => Result,
): Result {
  const before = readLayout(ydoc)
  const result = change()
  const now = readLayout(ydoc)
  const gone = new Map<FileLook['kind'], StyleLook>()
  for (const look of now.fileLooks ?? []) {
    const own = replaced(look, before, now)
    if (Object.keys(own).length) gone.set(look.kind, own)
  }
  if (!gone.size) return result
  setLayout({ fileLooks: now.fileLooks?.map(look => withoutLook(look, gone.get(look.kind) ?? {})) })
  const { tr } = editor.state
  tr.doc.descendants((node, pos) => {
    const own = node.isTextblock && gone.get(kindOf(node))
    if (own) leaveToStyle(tr, { node, pos }, own)
    return !node.isTextblock
  })
  if (tr.docChanged) editor.view.dispatch(tr)
  return result
}
