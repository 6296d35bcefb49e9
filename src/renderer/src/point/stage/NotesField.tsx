// Typing in the speaker's notes of a slide, alone or with others.

import { type ComponentProps, useRef } from 'react'
import { tr } from '../../i18n'
import { type Deck, type Direction, directionOf, TYPING } from '../model'
import { type ReadField, useSharedField } from './sharedField'

const readNotes: ReadField = ({ notes }) => ({ text: notes ?? '' })

/**
 * The side from which all lines run, where it is one. Left to find their own sides, the browser puts the caret of an empty line
 * at the left, also below Arabic ones.
 */
function sideOfAll(text: string): Direction | undefined {
  const [side, ...others] = new Set(
    text.split('\n').flatMap(line => (line.trim() ? [directionOf(line)] : [])),
  )
  return others.length ? undefined : side
}

interface NotesFieldProps extends ComponentProps<'textarea'> {
  deck: Deck
  slideId: string
}

/** Give it the slide's id as its key: its own undo must not bring the notes of another slide. */
export function NotesField({ deck, slideId, style, ...rest }: NotesFieldProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  useSharedField(field, deck, slideId, readNotes)
  const notes = deck.slide(slideId)?.notes ?? ''
  const side = sideOfAll(notes)

  return (
    <textarea
      ref={field}
      aria-label={tr('الملاحظات')}
      placeholder={tr('انقر لإضافة ملاحظات')}
      defaultValue={notes}
      onChange={({ target }) =>
        deck.setSlide(slideId, { notes: target.value || null }, TYPING, target.selectionEnd)
      }
      {...rest}
      {...(side && { dir: side })}
      style={{ ...style, ...(side && { unicodeBidi: 'isolate' }) }}
    />
  )
}
