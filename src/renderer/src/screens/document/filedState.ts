// How a document was when its file had all of it but what no such file keeps.

import { encodeStateAsUpdate } from 'yjs'
import type { DocStore } from '../../lib/docStore'
import type { LinkedFile } from '../../lib/fileLinks'
import type { OpenedDocument } from './openDocument'

type ShownDocument = Pick<OpenedDocument, 'ydoc' | 'changes' | 'hasOthersChanges'>

export class FiledState {
  readonly #document: ShownDocument
  readonly #store: Pick<DocStore, 'fileOf'>
  readonly #docId: string
  #held: { file: LinkedFile; state: Uint8Array } | undefined

  constructor(document: ShownDocument, store: Pick<DocStore, 'fileOf'>, docId: string) {
    this.#document = document
    this.#store = store
    this.#docId = docId
  }

  /** To be called when the file was opened or written here. Where it lacks changes by then, nobody knows what it has. */
  hold(): void {
    const { ydoc, changes, hasOthersChanges } = this.#document
    const file = this.#store.fileOf(this.#docId)
    const isHeld = file?.lost && !file.behind && !hasOthersChanges && !changes?.happened()
    this.#held = isHeld ? { file, state: encodeStateAsUpdate(ydoc) } : undefined
  }

  /** Undefined where that is not known, as when another window has written the file since. */
  in({ path, modified }: LinkedFile): Uint8Array | undefined {
    const { file, state } = this.#held ?? {}
    return file?.path === path && file.modified === modified ? state : undefined
  }
}
