// The outline: the title and the body of every slide as text to type in.

import { type KeyboardEvent, memo, useCallback, useLayoutEffect, useRef } from 'react'
import { tr, trWith } from '../../../i18n'
import { Icon } from '../../../ui'
import type { PointProps } from '../../commands'
import { type Deck, linesOf, PROMPTS, retyped, type SlideData, type SlideElement, TYPING } from '../../model'
import { useSharedField } from '../../stage/sharedField'
import { chosenDirection, outlineParts } from '../../structure'
import './outline.css'

/** Px more than the thumbnails have: lines of text need the room. */
const WIDER = 110

/** One sign for each letter and line end of the box. The title's field has a single line. */
const SHOWN = {
  // A line end becomes exactly one space, so "Plan" over "2030" shows as "Plan 2030" and every
  // caret position means the same place as in the text with line ends. Dropping or doubling a sign
  // here would shift the edits made through onChange.
  title: ({ text }: SlideElement) => linesOf(text).join(' ').replaceAll('\n', ' '),
  body: ({ text }: SlideElement) => linesOf(text).join('\n'),
}
/**
 * The part travels with each change, so that OutlinePane can rebuild the text the field showed
 * before the typing with the same function that filled it.
 */
type Part = keyof typeof SHOWN

/**
 * Stands outside the component and so keeps its identity between renders, as useSharedField gets
 * it anew each time. A slide without a title gives undefined.
 */
const readTitle = (slide: SlideData) => {
  const { title } = outlineParts(slide)
  return title && { id: title.id, text: SHOWN.title(title) }
}

/**
 * `caret` is the end of the selection after the typing, counted in the shown text.
 */
type OnChange = (slideId: string, boxId: string, part: Part, typed: string, caret: number) => void

interface BodyProps {
  deck: Deck
  slideId: string
  box: SlideElement
  number: number // of the slide
  onChange: OnChange
}

function BodyField({ deck, slideId, box, number, onChange }: BodyProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const { id } = box
  // Looks the box up by id in the slide it is handed instead of using the `box` prop, which is
  // only as new as the last render. The callback changes only with the id.
  const read = useCallback(
    ({ els }: SlideData) => {
      // The box may be gone from the slide by now; then there is nothing to read.
      const now = els.find(el => el.id === id)
      return now && { id, text: SHOWN.body(now) }
    },
    [id],
  )
  useSharedField(field, deck, slideId, read)
  return (
    <textarea
      ref={field}
      dir={chosenDirection(box.text) ?? 'auto'}
      aria-label={trWith('نص الشريحة {0}', number)}
      placeholder={tr(PROMPTS[box.ph ?? 'body'])}
      value={SHOWN.body(box)}
      onChange={({ target }) => onChange(slideId, id, 'body', target.value, target.selectionEnd)}
    />
  )
}

interface EntryProps {
  deck: Deck
  slide: SlideData
  number: number
  current: boolean
  onGo: (slideId: string) => void
  onChange: OnChange
}

/**
 * The memo lets an entry skip rendering while its props are the same. That needs onGo and onChange
 * to keep their identity, which is why OutlinePane wraps both in useCallback.
 */
const Entry = memo(({ deck, slide, number, current, onGo, onChange }: EntryProps) => {
  const { title, bodies } = outlineParts(slide)
  const item = useRef<HTMLLIElement>(null)
  const titleField = useRef<HTMLInputElement>(null)
  useSharedField(titleField, deck, slide.id, readTitle)
  // Runs on mount and when `current` changes, before the browser paints.
  useLayoutEffect(() => {
    // What is written next belongs to the new slide, as after Ctrl+M.
    const typed = document.activeElement as HTMLElement | null
    // Focus moves only if it was in another entry of the outline. Focus in the ribbon or on the
    // stage stays where it is.
    const typedIn = typed?.closest('.outline-entry')
    if (current && typedIn && typedIn !== item.current) {
      // The old field is left first, then the title is focused, or the first body when the slide
      // has no title. A slide with neither gets no focus.
      typed?.blur()
      const field = titleField.current ?? item.current?.querySelector('textarea')
      field?.focus({ preventScroll: true })
    }
    // The list stays still while the pointer is over this entry or the focus is in it, so a click
    // does not move the entry away from under the pointer.
    if (current && !item.current?.matches(':hover, :focus-within'))
      item.current?.scrollIntoView({ block: 'nearest' })
  }, [current])
  return (
    <li
      ref={item}
      className="outline-entry"
      aria-current={current}
      onPointerDown={() => onGo(slide.id)}
      onFocus={() => onGo(slide.id)}
    >
      <span className="outline-number figures">{number}</span>
      <Icon name="slide" size={16} />
      {title ? (
        <input
          ref={titleField}
          dir={chosenDirection(title.text) ?? 'auto'}
          aria-label={trWith('عنوان الشريحة {0}', number)}
          placeholder={tr(PROMPTS.title)}
          value={SHOWN.title(title)}
          onChange={({ target }) =>
            onChange(slide.id, title.id, 'title', target.value, target.selectionEnd ?? 0)
          }
        />
      ) : (
        <span className="hint">{tr('(لا يوجد عنوان)')}</span>
      )}
      {bodies.map(box => (
        <BodyField key={box.id} slideId={slide.id} {...{ deck, box, number, onChange }} />
      ))}
    </li>
  )
})

/** Behind the last field there is nothing to type in. F6 leaves the pane. */
function stayInLastField(event: KeyboardEvent<HTMLElement>): void {
  // The query gives document order, so this is the last body of the last slide, or its title if it
  // has no body. Shift+Tab still goes back, and a pane without fields gives undefined, which no
  // target equals.
  const last = [...event.currentTarget.querySelectorAll('input, textarea')].at(-1)
  if (event.key === 'Tab' && !event.shiftKey && event.target === last) event.preventDefault()
}

export function OutlinePane({ controller }: PointProps) {
  const { slides, state } = controller
  // Runs on pointer down and again on focus, so one click can call it twice with the same id.
  // While something is being edited, goTo is used in place of setCurrent.
  const onGo = useCallback(
    (id: string) => (controller.state.editingId ? controller.goTo(id) : controller.setCurrent(id)),
    [controller],
  )
  // One callback serves the fields of all slides; the ids and the part say which box is meant.
  const onChange = useCallback<OnChange>(
    (slideId, boxId, part, typed, caret) => {
      const { deck } = controller
      // Read from the deck at the time of typing, so the text before the change is the present one
      // and not that of the last render. Typing for a box that no longer exists is dropped.
      const box = deck.element(slideId, boxId)
      if (!box) return
      // The field knows only plain text, so the stored text goes in along with what was shown and
      // what was typed. The caret adds what the strings can't tell: when "aa" becomes "aaa", they
      // don't say where the new letter went in.
      const text = retyped(box.text, SHOWN[part](box), typed, caret)
      deck.updateEl(slideId, box.id, { text }, TYPING, caret)
    },
    [controller],
  )
  return (
    <ol
      className="slide-outline"
      data-region="pane"
      aria-label={tr('المخطط التفصيلي')}
      onKeyDown={stayInLastField}
      style={{ width: state.listWidth + WIDER }}
    >
      {slides.map((slide, index) => (
        <Entry
          key={slide.id}
          deck={controller.deck}
          slide={slide}
          number={index + 1}
          current={slide.id === state.currentId}
          onGo={onGo}
          onChange={onChange}
        />
      ))}
    </ol>
  )
}
