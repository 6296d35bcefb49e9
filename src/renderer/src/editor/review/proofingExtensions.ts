// Proofing: what editors, panes and menus use of it.
import type { Extensions } from '@tiptap/core'
import { Proofing } from './proofing'
import { ReadAloudMark } from './proofingReading'

export const proofingExtensions: Extensions = [Proofing, ReadAloudMark]
