// How typed text comes into the editor.
import type { Extensions } from '@tiptap/core'
import { TextInput } from './editContext'
import { PlainClipboard } from './plainClipboard'
import { QuietRoot } from './quietRoot'

export { isComposing, setInputViaContext, TextInput } from './editContext'

export const inputExtensions: Extensions = [TextInput, QuietRoot, PlainClipboard]
