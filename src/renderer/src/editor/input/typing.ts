// What is typed into the text, as it really arrives: a key's name says nothing of dead keys, ligatures or input methods.
import type { EditorView } from '@tiptap/pm/view'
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
    const { type, inputType, data } = event as InputEvent
    if (!dom.editContext && data && (type === 'compositionend' || inputType === 'insertText')) onText(data)
  }
  dom.addEventListener('input', onNative, { signal })
  dom.addEventListener('compositionend', onNative, { signal })

  // Over a selection of several blocks the editor writes the letter itself, and the browser none.
  const onPress = ({ defaultPrevented, key }: KeyboardEvent) => {
    if (defaultPrevented && key.length === 1) onText(key)
  }
  dom.addEventListener('keypress', onPress, { signal })
}
