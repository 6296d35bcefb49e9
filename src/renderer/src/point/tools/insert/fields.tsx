// What the dialogs of the Insert tab share: an address, and ways to choose slides.

import { useRef } from 'react'
import { isolate, tr, trWith } from '../../../i18n'
import { FieldRow, useNearSight } from '../../../ui'
import { type DeckTheme, plainText, type SlideData } from '../../model'
import { SlideView } from '../../stage/render'
import './insert.css'

const THUMB_WIDTH = 180

/**
 * A missing title and one of nothing but spaces both fall back to the numbered name. Callers pass
 * the number counted from 1.
 */
export function titleOf(slide: SlideData, number: number): string {
  return plainText(slide.els.find(el => el.ph === 'title')?.text).trim() || trWith('الشريحة {0}', number)
}

export const slideLabel = (slide: SlideData, number: number): string =>
  `${number}. ${isolate(titleOf(slide, number))}`

interface ValueProps {
  value: string
  onChange: (value: string) => void
}

export function AddressField({ value, onChange, onEnter }: ValueProps & { onEnter: () => void }) {
  return (
    <FieldRow label="العنوان" en="Address">
      <input
        dir="ltr"
        autoFocus
        placeholder="https://"
        value={value}
        onChange={event => onChange(event.target.value)}
        onKeyDown={event => {
          // Enter on a blank address does nothing here, so onEnter can count on a value with some
          // text in it. The value is not trimmed before it is used.
          if (event.key !== 'Enter' || !value.trim()) return
          event.preventDefault() // or it would go on into the box that gets the focus back
          onEnter()
        }}
      />
    </FieldRow>
  )
}

/**
 * An empty value is what chosenSlide gives for a slide that is gone. The disabled option then
 * stands in for it, or the browser would show the first slide as if it were chosen.
 */
export function SlideField({ slides, value, onChange }: ValueProps & { slides: readonly SlideData[] }) {
  return (
    <FieldRow label="الشريحة">
      <select value={value} onChange={event => onChange(event.target.value)}>
        {!value && (
          <option value="" disabled>
            {tr('الشريحة محذوفة')}
          </option>
        )}
        {slides.map((slide, i) => (
          <option key={slide.id} value={slide.id} translate="no">
            {slideLabel(slide, i + 1)}
          </option>
        ))}
      </select>
    </FieldRow>
  )
}

/** The slide with that id, or nothing where it is gone; the first while none was wanted. */
export const chosenSlide = (slides: readonly SlideData[], id?: string): string =>
  (id ? slides.find(slide => slide.id === id) : slides[0])?.id ?? ''

/**
 * Only an undefined caption gives way to the slide's label; an empty one would be shown as it is.
 */
interface SlideCardProps {
  slide: SlideData
  number: number
  theme: DeckTheme
  caption?: string
  picked: boolean
  onToggle: () => void
}

/**
 * The card holds no state of its own: picked comes from the dialog, and a click only asks for a
 * toggle.
 */
export function SlideCard({ slide, number, theme, caption, picked, onToggle }: SlideCardProps) {
  const card = useRef<HTMLButtonElement>(null)
  // The picture is drawn only while the card counts as near, which spares a long deck from
  // rendering all its slides at once. The label is there in either case, so the button keeps its
  // name.
  const isNear = useNearSight(card, 400)
  return (
    <button ref={card} type="button" className="slide-card" aria-pressed={picked} onClick={onToggle}>
      <span aria-hidden="true">
        {isNear && <SlideView slide={slide} theme={theme} width={THUMB_WIDTH} number={number} />}
      </span>
      <span dir="auto">{caption ?? slideLabel(slide, number)}</span>
    </button>
  )
}

/**
 * Gives a new array, as React state needs, and adds at the end, so the list keeps the order of
 * picking: taking 1 out of [0, 1, 2] gives [0, 2], and putting it back gives [0, 2, 1]. Items are
 * compared by identity, which suits the ids and positions used here.
 */
export const toggled = <T,>(list: readonly T[], item: T): T[] =>
  list.includes(item) ? list.filter(other => other !== item) : [...list, item]
