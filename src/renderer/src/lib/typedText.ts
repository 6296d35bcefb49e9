// What is typed into editable content, as it really arrives: a key's name says nothing of dead keys, ligatures or input methods.

/** To be heard on their way up. */
export const TYPING_EVENTS = ['input', 'compositionend', 'keypress']

/** '' for an event that wrote nothing. A composed word is told once, when it is finished. */
export function typedText(event: Event): string {
  const { type, inputType, data, key, defaultPrevented } = event as InputEvent & KeyboardEvent
  // Over a selection of several blocks ProseMirror writes the letter itself, and the browser none.
  if (type === 'keypress') return defaultPrevented && key.length === 1 ? key : ''
  return type === 'compositionend' || inputType === 'insertText' ? (data ?? '') : ''
}
