// The browser's EditContext, which the standard library's types do not have yet.

interface TextUpdateEvent extends Event {
  readonly text: string
  readonly updateRangeStart: number
  readonly updateRangeEnd: number
  readonly selectionStart: number
  readonly selectionEnd: number
}

/**
 * The init takes the five own fields, all required; Omit drops those of Event, so options such as
 * bubbles are not accepted.
 */
declare var TextUpdateEvent: {
  new (type: 'textupdate', init: Omit<TextUpdateEvent, keyof Event>): TextUpdateEvent
}

interface CharacterBoundsUpdateEvent extends Event {
  readonly rangeStart: number
  readonly rangeEnd: number
}

interface EditContextEventMap {
  textupdate: TextUpdateEvent
  compositionstart: Event
  compositionend: Event
  characterboundsupdate: CharacterBoundsUpdateEvent
}

interface EditContext extends EventTarget {
  readonly text: string
  readonly selectionStart: number
  readonly selectionEnd: number
  updateText(start: number, end: number, text: string): void
  updateSelection(start: number, end: number): void
  updateControlBounds(bounds: DOMRect): void
  updateSelectionBounds(bounds: DOMRect): void
  updateCharacterBounds(start: number, bounds: DOMRect[]): void
  /**
   * The name picks the event's type from the map, so a listener for 'textupdate' can read its
   * ranges without a cast.
   */
  addEventListener<Name extends keyof EditContextEventMap>(
    name: Name,
    listener: (event: EditContextEventMap[Name]) => void,
    options?: AddEventListenerOptions,
  ): void
}

/**
 * The undefined makes callers test for the class before they construct one, as not every browser
 * has it.
 */
declare var EditContext: { new (): EditContext } | undefined

/**
 * Merges with the DOM's own interface only while this file has no import or export, which would
 * make its declarations local.
 */
interface HTMLElement {
  editContext?: EditContext | null
}
