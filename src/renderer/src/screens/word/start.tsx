// The word processor's part of the start screen.

import type { AppStart } from '../registry'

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
}
