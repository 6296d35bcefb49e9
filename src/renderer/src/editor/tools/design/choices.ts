// What a choice of the Design tab writes into the settings, and the drawings that follow it.

import type { Editor } from '@tiptap/core'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { type DrawingSpec, drawingOf, setDrawingTheme } from '../../../drawing'
import { COLOR_SCHEMES, FONT_SCHEMES } from '../../../themes'
import type { EditorActions } from '../../actions'
import { type DesignTheme, designOf, drawingThemeOf, type StyleSet } from '../../design'
import { drawnIn } from '../../insert'
import { type DocLayout, readLayout } from '../../pageLayout'
import { placesOf } from '../../positions/objectPositions'
import { asOneStep } from '../../undo/steps'
import { reachOtherLetters } from '../formatting/otherLetters'

export type Patch = Partial<DocLayout>

/** The default scheme is stored as none. */
export const unlessDefault = <Scheme extends { id: string }>(scheme: Scheme | undefined): Scheme | null =>
  scheme && scheme.id !== 'default' ? scheme : null

export const themePatch = (theme: DesignTheme): Patch => ({
  themeId: theme.id,
  colorScheme: unlessDefault(COLOR_SCHEMES.find(({ id }) => id === theme.colors)),
  fontScheme: unlessDefault(FONT_SCHEMES.find(({ id }) => id === theme.fonts)),
  effect: theme.effect,
  styleSet: theme.styleSet,
  customStyleSet: null,
  paragraphSpacing: null,
})

export const setPatch = (set: StyleSet): Patch => ({
  styleSet: set.id,
  customStyleSet: set.id === 'custom' ? set : null,
  paragraphSpacing: null,
})

/** The settings that drawings are drawn from. */
const THEME_FIELDS = ['colorScheme', 'fontScheme', 'effect']
/** These carry their own picture. */
const UNTHEMED: readonly DrawingSpec['kind'][] = ['icon', 'equation', 'signature', 'esign']

/** Every drawing as the window's theme draws it now. */
function redrawDrawings({ doc, tr }: EditorState): Transaction {
  for (const { node, pos } of placesOf(doc, 'image')) {
    const drawing = drawingOf(node.attrs)
    if (!drawing || UNTHEMED.includes(drawing.kind)) continue
    const src = drawnIn(node.attrs, drawing)
    if (src !== node.attrs.src) tr.setNodeAttribute(pos, 'src', src)
  }
  return tr
}

/** Settings and drawings change as one step of the history. */
export function applyDesign(
  editor: Editor,
  actions: Pick<EditorActions, 'ydoc' | 'setLayout'>,
  patch: Patch,
  seen?: Patch,
): void {
  if (editor.isDestroyed) return
  asOneStep(editor, () => {
    reachOtherLetters(editor, actions, () => actions.setLayout(patch, seen))
    if (!THEME_FIELDS.some(field => field in patch)) return
    // The screen hears of the choice only later, and may still hold the theme of a preview.
    setDrawingTheme(drawingThemeOf(designOf(readLayout(actions.ydoc))))
    const tr = redrawDrawings(editor.state)
    if (tr.docChanged) editor.view.dispatch(tr)
  })
}
