// What is typed into the text, through its edit context or without one.
import type { EditorView } from '@tiptap/pm/view'
import { TYPING_EVENTS, typedText } from '../../lib/typedText'
import { isComposing } from './editContext'

/** Until the signal ends it. A composed word is told once, when it is finished. */
export function watchTyping(view: EditorView, onText: (text: string) => void, signal: AbortSignal): void {
  const { dom } = view
  let composed = ''
  const onUpdate = ({ text }: TextUpdateEvent) => {
    if (isComposing(view)) composed = text
    else if (text) onText(text)
  }
  const onComposed = () => {
    if (composed) onText(composed)
    composed = ''
  }
  // The editor has another context whenever it becomes editable again. Adding a listener twice does nothing.
  const followContext = () => {
    dom.editContext?.addEventListener('textupdate', onUpdate, { signal })
    dom.editContext?.addEventListener('compositionend', onComposed, { signal })
  }
  followContext()
  dom.addEventListener('keydown', followContext, { signal })

  const onNative = (event: Event) => {
    const text = (!dom.editContext || event.type === 'keypress') && typedText(event)
    if (text) onText(text)
  }
  for (const type of TYPING_EVENTS) dom.addEventListener(type, onNative, { signal })
}
