// Pagination as a part of the editor: its storage, and the plugin that holds the pages it shows.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { DecorationSet } from '@tiptap/pm/view'
import { moveDecorations, sparseSet } from '../positions'
import { watchColumnText } from './columnText'
import { turnKeys } from './cutKeys'
import { watchEmptyPage } from './emptyPage'
import { neighbours } from './neighbours'
import { watchTyping } from './ownLayout'
import { type PaginationOptions, type PaginationStorage, Paginator } from './paginator'
import { openingPlugin, type ShownPages, shownPages } from './shownPages'

declare module '@tiptap/core' {
  interface Storage {
    pagination: PaginationStorage
  }
}

export const Pagination = Extension.create<PaginationOptions, PaginationStorage>({
  name: 'pagination',
  addOptions: () => ({
    getLayout: () => {
      throw new Error('getLayout is required')
    },
    onChange: () => undefined,
    contributors: [],
  }),
  addStorage: () => ({
    paused: false,
    pages: 1,
    numbered: () => ({ number: 1, count: 1 }),
    pageByPos: new Map(),
    pageAt: () => 1,
    printed: () => null,
    refresh: () => undefined,
    measure: () => undefined,
  }),
  addProseMirrorPlugins() {
    const { editor, options, storage } = this
    return [
      new Plugin<ShownPages>({
        key: shownPages,
        state: {
          init: () => ({ set: DecorationSet.empty, isOpening: true }),
          apply: (tr, shown) => {
            const change: Partial<ShownPages> | undefined = tr.getMeta(shownPages)
            if (change) return { ...shown, ...change }
            if (!tr.docChanged) return shown
            return { ...shown, set: moveDecorations(shown.set, tr) }
          },
        },
        props: {
          decorations: state => sparseSet(shownPages.getState(state)!.set),
          handleKeyDown: turnKeys,
        },
        view: view => {
          const paginator = new Paginator(editor, view, options, storage)
          return {
            update: (_view, previous) => paginator.update(previous),
            destroy: () => paginator.close(),
          }
        },
      }),
      openingPlugin(),
      neighbours(),
      new Plugin({ view: view => ({ destroy: watchEmptyPage(view) }) }),
      new Plugin({ view: watchColumnText }),
      new Plugin({ view: watchTyping }),
    ]
  },
})
