// Proofing as part of every editor.
import type { Extensions } from '@tiptap/core'
import { Proofing } from './proofing'
import { ReadAloudMark } from './proofingReading'

export const proofingExtensions: Extensions = [Proofing, ReadAloudMark]
