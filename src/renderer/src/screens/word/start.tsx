// The word processor's part of the start screen.

import type { AppStart } from '../registry'

/** Loaded when the first file is opened. */
const files = () => import('../../editor/formats/open')

export const WORD_START: AppStart = {
  tiles: [
    {
      id: 'blank',
      title: 'مستند فارغ',
      description: 'مستند فارغ',
      blank: true,
      seed: () => ({ fresh: true }),
    },
  ],
  Thumb: () => null, // a blank page
  browse: async ({ store, ...handlers }, folder) =>
    (await files()).pickAndOpenDocument(store, handlers, folder),
  openFile: async ({ store, onOpen, notify }, file) =>
    (await files()).openDocument(store, file, onOpen, notify),
}
