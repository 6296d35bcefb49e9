// Mail merge in the document: merge fields, their preview and their field codes in Word files.
import type { Extensions, NodeViewRenderer } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { DecorationSet } from '@tiptap/pm/view'
import { MergeBlock, MergeField, MergeIf, MergeRule } from '../schema'
import { fieldView } from './fieldView'
import { previewTexts } from './model/engine'
import { type MergeStorage, type PreviewTexts, previewLooks } from './preview'

export { OP_WORDS } from '../schema'
export {
  ADDRESS_FIELDS,
  addressText,
  blockText,
  effectiveMatch,
  type FieldMatch,
  greetingText,
  NAME_FORMATS,
  type RecipientRecord,
} from './model/addressBlock'
export * from './model/fieldCodes'
export { type BlockAttrs, DEFAULT_ADDRESS, DEFAULT_GREETING, type MergeType } from './model/mergeNodes'
export { setMergePreview } from './preview'

/**
 * One view serves all four nodes below; it reads the preview from the storage of `mergeField`,
 * whichever node it draws.
 */
const addNodeView =
  (): NodeViewRenderer =>
  ({ editor, node, getPos }) =>
    fieldView(editor, node, getPos)

/**
 * Only MergeField carries the storage and the plugin. The other three depend on it being
 * registered beside them, as their view looks up its preview state.
 */
export const mailingsExtensions: Extensions = [
  MergeField.extend<{ previewTexts: PreviewTexts | null }, MergeStorage>({
    addOptions: () => ({ previewTexts }),
    addStorage() {
      const { previewTexts } = this.options
      // A null `preview` means that none is shown, and the fields then draw their labels.
      return { preview: null, texts: new Map(), looks: DecorationSet.empty, doc: null, previewTexts }
    },
    addNodeView,
    addProseMirrorPlugins() {
      // The decorations are asked for anew whenever the view updates, so the plugin needs no state
      // of its own.
      return [new Plugin({ props: { decorations: () => previewLooks(this.editor) } })]
    },
  }),
  MergeIf.extend({ addNodeView }),
  MergeRule.extend({ addNodeView }),
  MergeBlock.extend({ addNodeView }),
]
