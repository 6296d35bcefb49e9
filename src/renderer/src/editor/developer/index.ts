// Content controls: the fields and sections that a form is built from.
import type { Extensions } from '@tiptap/core'
import { ContentControl, ControlBlock } from '../schema'
import { controlBlockView } from './controlBlockView'
import { controlKeys } from './controlKeys'
import { controlView } from './controlView'
import { lockGuard } from './lockGuard'

export { currentControl, insertControl, insertControlBlock } from './commands'
export { UNLOCK } from './lockGuard'
export * from './model/controls'
export * from './model/wordControls'

/**
 * Both node types come from the schema and get only their behaviour in the editor here.
 */
export const developerExtensions: Extensions = [
  ContentControl.extend({
    addNodeView: () => controlView,
    // A method, because controlKeys needs the editor from `this`. The plugins are added once,
    // here, although the lock guard counts sections too.
    addProseMirrorPlugins() {
      return [lockGuard(), controlKeys(this.editor)]
    },
  }),
  ControlBlock.extend({ addNodeView: () => controlBlockView }),
]
