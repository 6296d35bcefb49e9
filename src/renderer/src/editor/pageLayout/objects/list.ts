// The list of all pictures and text boxes of a document: named, chosen and hidden there.
import type { Editor } from '@tiptap/core'
import { type EditorState, NodeSelection, Plugin } from '@tiptap/pm/state'
import { drawingOf } from '../../../drawing'
import { tr as translate } from '../../../i18n'
import { placesOf } from '../../positions/objectPositions'
import { isPositioned } from '../../schema/spots'
import { selectPicture } from './order'
import type { Attrs } from './place'

/**
 * Builds a fresh list of the document's images and text boxes on each call and makes the edits
 * that address them by position. Nothing is kept between calls, so a position is good only for the
 * document it was read from. The plugin describes the selected object through the same list, so
 * the name it tells is the listed one.
 */
const KIND_NAMES: Record<string, string> = {
  shape: 'شكل',
  wordart: 'WordArt',
  smartart: 'SmartArt',
  chart: 'مخطط',
  signature: 'توقيع',
  esign: 'حقل توقيع',
  icon: 'أيقونة',
  equation: 'معادلة',
  group: 'مجموعة',
}
const PICTURE = 'صورة'
const TEXT_BOX = 'مربع نص'

export interface ObjectEntry {
  pos: number
  kind: string
  name: string
  hidden: boolean
  z: number
  positioned: boolean
}

/** Every picture and text box, the one in front first. */
export function listObjects({ doc }: EditorState): ObjectEntry[] {
  const entries: ObjectEntry[] = []
  const counts = new Map<string, number>()
  for (const { node, pos } of [...placesOf(doc, 'image'), ...placesOf(doc, 'textBox')]) {
    const isPicture = node.type.name === 'image'
    const { attrs } = node
    const drawn = isPicture ? drawingOf(attrs)?.kind : undefined
    // Object.hasOwn keeps a kind such as "constructor" from matching an inherited key; a kind
    // without an entry here counts as a plain picture.
    const kind = !isPicture
      ? TEXT_BOX
      : drawn && Object.hasOwn(KIND_NAMES, drawn)
        ? KIND_NAMES[drawn]
        : PICTURE
    // Objects with a name of their own use up a number too: of three plain pictures with the
    // second one named, the others end in 1 and 3.
    const count = (counts.get(kind) ?? 0) + 1
    counts.set(kind, count)
    entries.push({
      pos,
      kind,
      name: attrs.name || `${translate(kind)} ${count}`,
      hidden: Boolean(attrs.hidden),
      z: isPicture ? Number(attrs.z) || 0 : 0,
      positioned: isPicture && isPositioned(attrs),
    })
  }
  // Text boxes count as z 0, so a picture with a negative z comes after them; equal z falls back
  // to document order.
  return entries.sort((a, b) => b.z - a.z || a.pos - b.pos)
}

/** The chosen picture or text box by its name and what it shows, for those who only hear it. */
function chosenObjectWords(state: EditorState): string | undefined {
  const { selection } = state
  if (!(selection instanceof NodeSelection)) return undefined
  const entry = listObjects(state).find(({ pos }) => pos === selection.from)
  const { alt } = selection.node.attrs
  return entry && (alt ? `${entry.name}: ${alt}` : entry.name)
}

export const chosenObjectTold = () =>
  new Plugin({
    props: {
      attributes(state): Record<string, string> {
        const words = chosenObjectWords(state)
        return words ? { 'aria-description': words } : {}
      },
    },
  })

export function setObjectAttrs(editor: Editor, pos: number, attrs: Attrs): void {
  const { doc, tr } = editor.state
  const node = doc.nodeAt(pos)
  if (node) editor.view.dispatch(tr.setNodeMarkup(pos, undefined, { ...node.attrs, ...attrs }, node.marks))
}

export function selectObject(editor: Editor, pos: number): void {
  // Creating a node selection where no node begins would throw.
  if (!editor.state.doc.nodeAt(pos)) return
  editor.view.dispatch(selectPicture(editor.state.tr, pos).scrollIntoView())
  editor.view.focus()
}

export function setAllHidden(editor: Editor, hidden: boolean): void {
  const { doc, tr } = editor.state
  doc.descendants((node, pos) => {
    const isObject = node.type.name === 'image' || node.type.name === 'textBox'
    // Attribute changes shift no positions, so those of the old document stay valid throughout.
    // Objects already in the wanted state add no step, and without steps nothing is dispatched.
    if (isObject && Boolean(node.attrs.hidden) !== hidden) tr.setNodeAttribute(pos, 'hidden', hidden)
  })
  if (tr.docChanged) editor.view.dispatch(tr)
}
