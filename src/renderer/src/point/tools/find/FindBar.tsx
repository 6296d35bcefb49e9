// The find bar above the canvas.

import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { tr } from '../../../i18n'
import { Icon, IconButton } from '../../../ui'
import type { PointProps } from '../../commands'
import { finderOf } from './finder'

/**
 * `by` is passed straight to `finder.step`, so it must stay -1 or 1.
 */
const STEPS = [
  { by: -1, icon: 'chevron-start', label: 'السابق' },
  { by: 1, icon: 'chevron-end', label: 'التالي' },
] as const

/**
 * Makes a handler that reacts to one key and lets all others through untouched, so several can be
 * called in turn on the same event.
 */
const onKey = (key: string, run: (event: KeyboardEvent) => void) => (event: KeyboardEvent) => {
  // While an input method is composing, Enter or Escape belongs to it: confirming a word must not
  // step to a hit or close the bar.
  if (event.key !== key || event.nativeEvent.isComposing) return
  event.preventDefault()
  run(event)
}

/** As Tab does it everywhere: what is typed next stands for what was there. */
function enter(box: HTMLInputElement | null): void {
  // The box may be null: the replacement field exists only while its row is shown.
  box?.focus()
  box?.select()
}

/**
 * The finder lives in the controller, not in React state. Its methods change it and ask the
 * controller for a redraw, and this component then reads it afresh.
 */
export function FindBar({ controller }: PointProps) {
  const finder = finderOf(controller)
  // `hits` is a getter that searches the deck again on each read, so it is read once per render
  // and the count and the buttons agree.
  const { state, hits } = finder
  const box = useRef<HTMLInputElement>(null)
  const byBox = useRef<HTMLInputElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every request brings the keyboard back
  useLayoutEffect(() => enter(box.current), [state?.request])
  // Must come after the hooks, which React needs in the same order on each render, whether the bar
  // is open or closed.
  if (!state) return null

  const disabled = !hits.length
  // Places count from 0, and -1 means no step yet: with five hits the bar shows "0 / 5" at first
  // and "3 / 5" at place 2. The `bdi` keeps the numbers in this order on a right-to-left page.
  const count = disabled ? (
    tr('لا نتائج')
  ) : (
    <bdi dir="ltr">{`${finder.placeAmong(hits) + 1} / ${hits.length}`}</bdi>
  )
  // Escape bubbles up from whichever control has the keyboard, so one handler serves the whole
  // bar.
  return (
    <search className="find-bar" aria-label={tr('بحث')} onKeyDown={onKey('Escape', () => finder.close())}>
      <div className="find-row">
        <span className="search-box">
          <Icon name="search" size={16} />
          <input
            ref={box}
            type="text"
            style={{ unicodeBidi: 'plaintext' }}
            aria-label={tr('بحث عن')}
            placeholder={tr('بحث في الشرائح')}
            value={state.query}
            onChange={({ target }) => finder.set({ query: target.value, at: -1 })}
            onKeyDown={event => {
              // Enter goes forward and Shift+Enter back; the keyboard stays in the box, so it can
              // be pressed again and again.
              onKey('Enter', ({ shiftKey }) => finder.step(shiftKey ? -1 : 1))(event)
              // Past the buttons between them: typed blindly there, the new words would be lost, and the old ones too.
              if (byBox.current && !event.shiftKey) onKey('Tab', () => enter(byBox.current))(event)
            }}
          />
        </span>
        <output className="find-count">{state.query && count}</output>
        {STEPS.map(({ by, icon, label }) => (
          <IconButton
            key={by}
            icon={icon}
            name={tr(label)}
            title={tr(label)}
            disabled={disabled}
            onClick={() => finder.step(by)}
          />
        ))}
        <button type="button" className="link-btn" onClick={() => finder.set({ replace: !state.replace })}>
          {tr(state.replace ? 'بحث فقط' : 'استبدال')}
        </button>
        <span className="find-close">
          <IconButton
            icon="close"
            name={tr('إغلاق البحث')}
            title={tr('إغلاق')}
            onClick={() => finder.close()}
          />
        </span>
      </div>
      {state.replace && (
        <div className="find-row second">
          <input
            ref={byBox}
            type="text"
            style={{ unicodeBidi: 'plaintext' }}
            aria-label={tr('استبدال بـ')}
            placeholder={tr('استبدال بـ')}
            value={state.by}
            onChange={({ target }) => finder.set({ by: target.value })}
            onKeyDown={event => {
              // Shift+Tab returns to the search box with its words selected, the counterpart of
              // Tab there. A plain Tab goes on to the buttons as usual.
              onKey('Enter', () => finder.replaceOne())(event)
              if (event.shiftKey) onKey('Tab', () => enter(box.current))(event)
            }}
          />
          <button type="button" className="btn" disabled={disabled} onClick={() => finder.replaceOne()}>
            {tr('استبدال')}
          </button>
          <button
            type="button"
            className="btn"
            data-once
            disabled={disabled}
            onClick={() => finder.replaceAll()}
          >
            {tr('استبدال الكل')}
          </button>
        </div>
      )}
    </search>
  )
}
