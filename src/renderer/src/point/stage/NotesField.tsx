// Typing in the speaker's notes of a slide, alone or with others.

import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import * as Y from 'yjs'
import { tr } from '../../i18n'
import { type Deck, TYPING } from '../model'

interface NotesFieldProps extends ComponentProps<'textarea'> {
  deck: Deck
  slideId: string
}

/** Give it the slide's id as its key: its own undo must not bring the notes of another slide. */
export function NotesField({ deck, slideId, ...rest }: NotesFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const notes = () => deck.slide(slideId)?.notes ?? ''

  // At once, not when the screen is drawn: the next key would take away what others have just written.
  useLayoutEffect(() => {
    const { ydoc } = deck
    let ends: Y.RelativePosition[] = []
    const onBefore = () => {
      const letters = deck.letters(slideId)
      const { selectionStart = 0, selectionEnd = 0 } = field.current ?? {}
      ends = letters
        ? [selectionStart, selectionEnd].map(at => Y.createRelativePositionFromTypeIndex(letters, at, -1))
        : []
    }
    const onChange = () => {
      const text = deck.slide(slideId)?.notes ?? ''
      if (!field.current || field.current.value === text) return
      field.current.value = text
      const [start, end] = ends.map(place => Y.createAbsolutePositionFromRelativePosition(place, ydoc)?.index)
      if (start !== undefined && end !== undefined) field.current.setSelectionRange(start, end)
    }
    ydoc.on('beforeTransaction', onBefore)
    const stop = deck.observe(onChange)
    return () => {
      ydoc.off('beforeTransaction', onBefore)
      stop()
    }
  }, [deck, slideId])

  return (
    <textarea
      ref={field}
      aria-label={tr('الملاحظات')}
      placeholder={tr('انقر لإضافة ملاحظات')}
      defaultValue={notes()}
      onChange={({ target }) =>
        deck.setSlide(slideId, { notes: target.value || null }, TYPING, target.selectionEnd)
      }
      {...rest}
    />
  )
}
