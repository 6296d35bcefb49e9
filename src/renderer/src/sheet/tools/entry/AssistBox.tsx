// The box under an editor: names that complete the word being typed, or the arguments of the function at the caret.

import { type CSSProperties, Fragment } from 'react'
import { tr } from '../../../i18n'
import { stop } from '../../../ui'
import { FUNCTION_INFO } from '../../calc'
import { useController, useWatch } from '../../commands'
import { acceptAssist, argumentTip, assistState, suggestions } from './assist'

const scrollTo = (item: HTMLElement | null) => item?.scrollIntoView({ block: 'nearest' })

/** It begins at its cell, unless the sheet ends or a pane stands before it would be whole. */
function keepInside(box: HTMLElement | null): void {
  if (!box?.offsetParent) return
  box.style.translate = ''
  const own = box.getBoundingClientRect()
  const room = box.offsetParent.getBoundingClientRect()
  const by = own.left < room.left ? room.left - own.left : Math.min(0, room.right - own.right)
  if (by) box.style.translate = `${by}px`
}

export function AssistBox({ place }: { place?: CSSProperties }) {
  const ctl = useController()
  const items = useWatch(suggestions)
  const tip = useWatch(argumentTip)
  const chosen = Math.min(
    useWatch(() => assistState.get(ctl).index),
    items.length - 1,
  )
  if (items.length) {
    return (
      <div
        ref={box => keepInside(box)}
        className="formula-assist"
        role="listbox"
        dir="ltr"
        translate="no"
        style={place}
      >
        {items.map((name, index) => (
          <button
            key={name}
            ref={index === chosen ? scrollTo : undefined}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={index === chosen}
            title={Object.hasOwn(FUNCTION_INFO, name) ? tr(FUNCTION_INFO[name][1]) : undefined}
            onMouseDown={stop}
            onClick={() => acceptAssist(ctl, name)}
          >
            {name}
          </button>
        ))}
      </div>
    )
  }
  if (!tip) return null
  const args = tip.list.split(', ')
  const current = Math.min(tip.arg, args.length - 1)
  return (
    <p
      ref={box => keepInside(box)}
      className="formula-assist formula-tip"
      dir="ltr"
      translate="no"
      style={place}
    >
      <b>{tip.name}</b>(
      {args.map((arg, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a list may name one argument twice
        <Fragment key={index}>
          {index > 0 && ', '}
          {index === current ? <mark>{arg}</mark> : arg}
        </Fragment>
      ))}
      )
    </p>
  )
}
