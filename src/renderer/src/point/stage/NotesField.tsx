// Typing in the speaker's notes of a slide, alone or with others.

import { type ComponentProps, useRef } from 'react'
import { tr } from '../../i18n'
import { type Deck, TYPING } from '../model'
import { type ReadField, useSharedField } from './sharedField'

const readNotes: ReadField = ({ notes }) => ({ text: notes ?? '' })

interface NotesFieldProps extends ComponentProps<'textarea'> {
  deck: Deck
  slideId: string
}

/** Give it the slide's id as its key: its own undo must not bring the notes of another slide. */
export function NotesField({ deck, slideId, ...rest }: NotesFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  useSharedField(field, deck, slideId, readNotes)

  return (
    <textarea
      ref={field}
      aria-label={tr('الملاحظات')}
      placeholder={tr('انقر لإضافة ملاحظات')}
      defaultValue={deck.slide(slideId)?.notes ?? ''}
      onChange={({ target }) =>
        deck.setSlide(slideId, { notes: target.value || null }, TYPING, target.selectionEnd)
      }
      {...rest}
    />
  )
}
