// Mail merge in the document: merge fields, their preview and their field codes in Word files.
import type { Extensions, NodeViewRenderer } from '@tiptap/core'
import { MergeBlock, MergeField, MergeIf, MergeRule } from '../schema'
import { fieldView } from './fieldView'
import type { MergeStorage, PreviewTexts } from './preview'

export { mergeFieldLabel, OP_WORDS, ruleSummary } from '../schema'
export * from './model/addressBlock'
export * from './model/fieldCodes'
export * from './model/mergeNodes'
export { type MergePreview, type PreviewTexts, previewedText, setMergePreview } from './preview'

const addNodeView =
  (): NodeViewRenderer =>
  ({ editor, node, getPos }) =>
    fieldView(editor, node, getPos)

export const mailingsExtensions: Extensions = [
  MergeField.extend<{ previewTexts: PreviewTexts | null }, MergeStorage>({
    addOptions: () => ({ previewTexts: null }),
    addStorage() {
      return { preview: null, texts: new Map(), doc: null, previewTexts: this.options.previewTexts }
    },
    addNodeView,
  }),
  MergeIf.extend({ addNodeView }),
  MergeRule.extend({ addNodeView }),
  MergeBlock.extend({ addNodeView }),
]
