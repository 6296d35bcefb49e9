// The keys of the slide list.

import type { KeyEntry } from '../../commands'
import { copySlide, pasteSlide } from '../clipboard'
import { followingLayout } from '../slides'

export const SLIDE_LIST_KEYS: readonly KeyEntry[] = [
  { chords: ['ArrowDown', 'ArrowRight'], run: ({ controller }) => controller.step(1) },
  { chords: ['ArrowUp', 'ArrowLeft'], run: ({ controller }) => controller.step(-1) },
  { chords: ['Delete', 'Backspace'], run: ({ cmd }) => cmd.deleteSlide() },
  { chords: ['Ctrl+D'], run: ({ cmd }) => cmd.duplicateSlide() },
  { chords: ['Ctrl+C'], run: ({ controller }) => copySlide(controller) },
  { chords: ['Ctrl+V'], run: ({ controller }) => pasteSlide(controller) },
  { chords: ['Enter'], run: ({ cmd }) => cmd.newSlide(followingLayout(cmd.slide)) },
]
