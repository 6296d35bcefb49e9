// Where what is typed begins another step of undo, however soon it follows: the caret went elsewhere, something that is
// selected is being replaced, or the words come from the clipboard. All apps ask this; a pause alone depends on the
// clock.

const ELSEWHERE = /^(Arrow|Home$|End$|Page|Tab$|Enter$)/
const BROUGHT = /^(insertFrom(Paste|Drop|Yank)|deleteBy(Cut|Drag)|insertReplacementText)$/

/** Whether the text that has the keyboard has something selected. */
export function isSelected(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)
    return target.selectionStart !== target.selectionEnd
  return document.getSelection()?.isCollapsed === false
}

/** To be asked of each key before it does anything, and of each press of the pointer. */
export function beginsStep(event: Event): boolean {
  if (!(event instanceof KeyboardEvent)) return true
  return !event.isComposing && (ELSEWHERE.test(event.key) || isSelected(event.target))
}

/** Calls `endStep` wherever a step ends in the texts of the window. */
export function watchSteps(endStep: () => void, signal: AbortSignal): void {
  const onStart = (event: Event) => beginsStep(event) && endStep()
  const onBrought = (event: Event) => BROUGHT.test((event as InputEvent).inputType) && endStep()
  for (const type of ['keydown', 'mousedown'])
    window.addEventListener(type, onStart, { signal, capture: true })
  window.addEventListener('beforeinput', onBrought, { signal, capture: true })
  window.addEventListener('input', onBrought, { signal }) // when the app has taken it over
}
