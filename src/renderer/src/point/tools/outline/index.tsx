// The outline: the title and the body of every slide as text to type in.

import { memo, useCallback, useLayoutEffect, useRef } from 'react'
import { tr, trWith } from '../../../i18n'
import { Icon } from '../../../ui'
import type { PointProps } from '../../commands'
import { PROMPTS, plainText, type SlideData, TYPING, textOf } from '../../model'
import { chosenDirection, hasList, inDirectionsOf, linesOf, outlineParts } from '../../structure'
import './outline.css'

/** Px more than the thumbnails have: lines of text need the room. */
const WIDER = 110

interface EntryProps {
  slide: SlideData
  number: number
  current: boolean
  onGo: (slideId: string) => void
  onChange: (slideId: string, part: 'title' | 'body', typed: string) => void
}

const Entry = memo(({ slide, number, current, onGo, onChange }: EntryProps) => {
  const { title, body } = outlineParts(slide)
  const lines = linesOf(body?.text)
  const item = useRef<HTMLLIElement>(null)
  useLayoutEffect(() => {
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
          dir={chosenDirection(title.text) ?? 'auto'}
          aria-label={trWith('عنوان الشريحة {0}', number)}
          placeholder={tr(PROMPTS.title)}
          value={plainText(title.text).replaceAll('\n', '')}
          onChange={({ target }) => onChange(slide.id, 'title', target.value)}
        />
      ) : (
        <span className="hint">{tr('(لا يوجد عنوان)')}</span>
      )}
      {body && (
        <textarea
          dir={chosenDirection(body.text) ?? 'auto'}
          aria-label={trWith('نص الشريحة {0}', number)}
          placeholder={tr(PROMPTS[body.ph ?? 'body'])}
          value={lines.join('\n')}
          onChange={({ target }) => onChange(slide.id, 'body', target.value)}
        />
      )}
    </li>
  )
})

export function OutlinePane({ controller }: PointProps) {
  const { slides, state } = controller
  const onGo = useCallback(
    (id: string) => (controller.state.editingId ? controller.goTo(id) : controller.setCurrent(id)),
    [controller],
  )
  const onChange = useCallback<EntryProps['onChange']>(
    (slideId, part, typed) => {
      const { deck } = controller
      const slide = deck.slide(slideId)
      const box = slide && outlineParts(slide)[part]
      if (!box) return
      const text = textOf(typed.split('\n'), part === 'body' && hasList(box.text))
      deck.updateEl(slideId, box.id, { text: inDirectionsOf(box.text, text) }, TYPING)
    },
    [controller],
  )
  return (
    <ol
      className="slide-outline"
      data-region="pane"
      aria-label={tr('المخطط التفصيلي')}
      style={{ width: state.listWidth + WIDER }}
    >
      {slides.map((slide, index) => (
        <Entry
          key={slide.id}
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
