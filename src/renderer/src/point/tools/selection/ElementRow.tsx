// One element in the selection pane: its name, which a double click opens for typing, and its eye.

import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { Icon, IconButton, type IconName } from '../../../ui'
import type { ElementKind, SlideElement } from '../../model'

/**
 * Draws a row as a button or, while `renaming` is set, as a text field. A double click or F2 opens
 * the field; Enter and Escape both end it by way of blur, which hands `onEnd` a name or null and
 * brings the button back. Selecting, hiding and the new name are left to the parent through
 * callbacks.
 */
const ICONS: Record<ElementKind, IconName> = {
  text: 'text-box',
  image: 'image',
  ink: 'pen',
  shape: 'shapes',
  table: 'table',
  media: 'video',
  camera: 'camera',
  zoom: 'section',
}

interface ElementRowProps {
  el: SlideElement
  name: string
  selected: boolean
  onSelect: (adding: boolean) => void
  onHide: (hide: boolean) => void
  onRename: (name: string) => void
  /** The row needs the keyboard no longer. */
  onDone: () => void
}

/** `onEnd` gets null when the typed name is not wanted. */
function NameBox({ name, onEnd }: { name: string; onEnd: (typed: string | null) => void }) {
  const box = useRef<HTMLInputElement>(null)
  // A ref and not state: `blur()` runs `onBlur` at once, before a state change could be rendered.
  const cancelled = useRef(false)
  // Runs before the browser paints, so the field appears with its whole name selected, ready to be
  // typed over.
  useLayoutEffect(() => {
    box.current?.focus()
    box.current?.select()
  }, [])
  const onKeyDown = ({ key, nativeEvent }: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it and must not end the
    // renaming.
    if (nativeEvent.isComposing || (key !== 'Enter' && key !== 'Escape')) return
    nativeEvent.preventDefault()
    cancelled.current = key === 'Escape'
    // Leaving the field is what ends the renaming, so Enter and a click elsewhere both hand over
    // the typed name; Escape has set `cancelled` first.
    box.current?.blur()
  }
  return (
    <input
      ref={box}
      dir="auto"
      aria-label={tr('اسم العنصر')}
      defaultValue={name}
      onKeyDown={onKeyDown}
      onBlur={({ target }) => onEnd(cancelled.current ? null : target.value.trim())}
    />
  )
}

export function ElementRow({ el, name, selected, onSelect, onHide, onRename, onDone }: ElementRowProps) {
  const [renaming, setRenaming] = useState(false)
  const eye = tr(el.hide ? 'إظهار' : 'إخفاء')
  return (
    <div className="pane-line selection-row" data-hidden={el.hide || undefined}>
      {renaming ? (
        <NameBox
          name={name}
          onEnd={typed => {
            // The button comes back in either case, but null leaves the name alone. An empty
            // string is passed on.
            setRenaming(false)
            if (typed !== null) onRename(typed)
          }}
        />
      ) : (
        <button
          type="button"
          className="pane-row"
          title={tr('انقر نقرًا مزدوجًا لإعادة التسمية')}
          aria-current={selected}
          onClick={({ ctrlKey, metaKey, shiftKey, detail }) => {
            onSelect(ctrlKey || metaKey || shiftKey)
            // `detail` is 0 when the keyboard pressed the button, so the focus then stays in the
            // list.
            if (detail) onDone() // after a click, Delete and the arrows act on the element
          }}
          onDoubleClick={() => setRenaming(true)}
          onKeyDown={({ key }) => key === 'F2' && setRenaming(true)}
        >
          <Icon name={el.media === 'audio' ? 'sound' : ICONS[el.kind]} size={16} />
          <bdi translate="no">{name}</bdi>
        </button>
      )}
      <IconButton
        icon={el.hide ? 'eye-off' : 'eye'}
        name={`${eye} ${name}`}
        title={eye}
        onClick={() => onHide(!el.hide)}
      />
    </div>
  )
}
