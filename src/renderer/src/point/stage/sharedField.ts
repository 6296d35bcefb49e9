// A text field that others may write in at the same time.

import { type RefObject, useLayoutEffect } from 'react'
import type * as Y from 'yjs'
import { type CaretPlace, caretNow, type Deck, endOfChange, type SlideData, selectionPlaces } from '../model'

type Field = HTMLInputElement | HTMLTextAreaElement

/** What the field shows of a slide: the text of the box `id`, or without an id the notes. */
export type ReadField = (slide: SlideData) => { id?: string; text: string } | undefined

interface SharedPlace {
  slideId: string
  read: ReadField
}

const fields = new WeakMap<EventTarget, SharedPlace>()

/** Whose text a field shows. */
export const sharedPlaceOf = (target: EventTarget | null): SharedPlace | undefined =>
  target ? fields.get(target) : undefined

/** The field on the screen that shows the text of this box, or the notes. */
export const sharedFieldOf = (slide: SlideData, id?: string): Field | undefined =>
  [...document.querySelectorAll<Field>('input, textarea')].find(field => {
    const place = sharedPlaceOf(field)
    return place?.slideId === slide.id && place.read(slide)?.id === id
  })

/** Ctrl+Z in it belongs to the deck: the browser's own undo goes letter by letter, and knows nothing of other devices. */
export const isSharedField = (target: EventTarget | null): boolean => !!sharedPlaceOf(target)

/** `read` stays the same function. */
export function useSharedField(
  field: RefObject<Field | null>,
  deck: Deck,
  slideId: string,
  read: ReadField,
): void {
  useLayoutEffect(() => {
    if (field.current) fields.set(field.current, { slideId, read })
  })

  // At once, not when the screen is drawn: the next key would take away what others have just written.
  useLayoutEffect(() => {
    const { ydoc } = deck
    let carets: { at: number; place: CaretPlace | null }[] = []
    const shown = () => {
      const slide = deck.slide(slideId)
      return slide && read(slide)
    }
    let retraces = false
    const onBefore = ({ origin }: Y.Transaction) => {
      carets = []
      retraces = origin === deck.undo
      const box = field.current
      if (!box || box !== document.activeElement) return
      const letters = deck.letters(slideId, shown()?.id)
      const [from, to] = [box.selectionStart ?? 0, box.selectionEnd ?? 0]
      const places = letters && selectionPlaces(letters, from, to)
      carets = [from, to].map((at, end) => ({ at, place: places?.[end] ?? null }))
    }
    const onChange = () => {
      const text = shown()?.text
      const box = field.current
      if (!box || text === undefined || box.value === text) return
      const before = box.value
      box.value = text
      const letters = deck.letters(slideId, shown()?.id)
      const [start, end] = carets.map(({ at, place }) => {
        if (retraces) return endOfChange(before, text)
        const now = place && letters && caretNow(letters, place)
        // Nobody had written there yet.
        return now ?? (text.startsWith(before.slice(0, at)) ? at : at + text.length - before.length)
      })
      if (start !== undefined) box.setSelectionRange(start, end)
    }
    ydoc.on('beforeTransaction', onBefore)
    const stop = deck.observe(onChange)
    return () => {
      ydoc.off('beforeTransaction', onBefore)
      stop()
    }
  }, [field, deck, slideId, read])
}
