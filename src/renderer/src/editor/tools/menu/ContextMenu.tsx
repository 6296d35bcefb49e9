// The document's own context menu: spelling, clipboard, dialogs, and the wrapping of a picture.

import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { bridge } from '../../../../../bridge'
import { tr, trAs } from '../../../i18n'
import { FloatingMenu, Icon } from '../../../ui'
import { type ContextMenuRequest, type EditorContext, useFollow } from '../../actions'
import { type MenuItem, menuItems } from './items'
import './menu.css'

/**
 * Shows the document's context menu at the pointer and runs the chosen entry. The entries are
 * computed anew on each render from the request, the editor's state and the spelling suggestions.
 * Suggestions arrive asynchronously, so the menu first appears without them and is mounted and
 * placed again once they are there. It ends itself when nothing is on offer, and when the window
 * is resized or loses the focus.
 */
interface ContextMenuProps extends EditorContext {
  request: ContextMenuRequest
  onClose: () => void
}

export function ContextMenu({ editor, actions, request, onClose }: ContextMenuProps) {
  const suggestions = useSuggestions(request.spell?.word)
  const context = { editor, actions }
  useFollow(editor, ({ state }) => state.selection)
  useEndWithWindow(onClose)
  const inside = useRef<HTMLSpanElement>(null)
  // The hidden span rendered inside the menu is a marker: its parent is the element whose height
  // is measured.
  const top = useTop(inside, request.y, suggestions)

  const items = menuItems(context, request, suggestions)
  const isEmpty = !items.length
  // onClose changes state outside this component, so it is called from an effect and not during
  // rendering. The hooks all stand above the early return, which keeps their order the same when
  // the menu is empty.
  useEffect(() => {
    if (isEmpty) onClose()
  }, [isEmpty, onClose])
  if (isEmpty) return null

  const close = () => {
    onClose()
    editor.view.focus()
  }
  return (
    // Placed anew when the suggestions have made it taller.
    <FloatingMenu
      key={suggestions ? 'all' : 'waiting'}
      x={request.x}
      y={top}
      label={tr('خيارات')}
      onClose={close}
    >
      <span ref={inside} hidden />
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the items of one moment
        <Entry key={index} item={item} close={close} />
      ))}
    </FloatingMenu>
  )
}

function Entry({ item, close }: { item: MenuItem; close: () => void }) {
  if (item.kind === 'line') return <hr className="menu-line" />
  if (item.kind === 'heading') return <div className="menu-title">{tr(item.label)}</div>
  const { label, en, icon, disabled, checked, own, run } = item
  return (
    <button
      type="button"
      role="menuitem"
      aria-current={checked || undefined}
      className="menu-item"
      disabled={disabled}
      onMouseDown={event => event.preventDefault()}
      onClick={() => {
        // Closing comes first because it gives the focus back to the editor. The other way round,
        // it would take the focus from a dialog that the command has just opened.
        close()
        run()
      }}
    >
      <span className="menu-icon">{(icon || checked) && <Icon name={icon ?? 'check'} size={16} />}</span>
      {own ? (
        <b dir="auto" translate="no">
          {label}
        </b>
      ) : (
        trAs(label, en)
      )}
    </button>
  )
}

const EDGE = 4 // px kept free at the window's lower edge

/** Under the pointer, or above it where the whole menu has no room below. */
function useTop(inside: RefObject<HTMLElement | null>, y: number, content: unknown): number {
  // Starts at the pointer. The layout effect corrects this before the browser paints, so no jump
  // is seen.
  const [top, setTop] = useState(y)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other content has another height
  useLayoutEffect(() => {
    const menu = inside.current?.parentElement
    if (!menu) return
    // The full height even if the menu scrolls: the outer height plus the content that is out of
    // view. With 200 outside, 198 inside and 300 of content, that is 302.
    const height = menu.offsetHeight + menu.scrollHeight - menu.clientHeight
    // In a window 800 high, a menu of 300 at y 700 would end at 1000, beyond 796, so it moves up
    // to 400. One of 700 at y 200 would get -500 and is held at 4 instead.
    setTop(y + height > window.innerHeight - EDGE ? Math.max(EDGE, y - height) : y)
  }, [inside, y, content])
  return top
}

/**
 * One shared array, so that useTop sees the same content on each render and does not measure again
 * for nothing.
 */
const NONE: readonly string[] = []

/** Null while the dictionary is being asked. */
function useSuggestions(word: string | undefined): readonly string[] | null {
  // The answer is kept with its word. After a change of word the old answer no longer matches, and
  // the result is null again until the new one comes.
  const [answer, setAnswer] = useState<{ word: string; list: readonly string[] } | null>(null)
  useEffect(() => {
    if (!word) return
    let isWanted = true
    const settle = (list: readonly string[]) => {
      if (isWanted) setAnswer({ word, list })
    }
    // Without a bridge this resolves to undefined, which settles as an empty list. A rejected call
    // settles the same way, so the menu does not wait forever.
    Promise.resolve(bridge?.spell.suggest(word)).then(
      list => settle(list ?? []),
      error => {
        console.error('[spelling]', error)
        settle([])
      },
    )
    return () => {
      // An answer that arrives after the word has changed or the menu has gone is dropped.
      isWanted = false
    }
  }, [word])
  if (!word) return NONE
  return answer?.word === word ? answer.list : null
}

function useEndWithWindow(onClose: () => void): void {
  // The ref holds the newest onClose, so the listeners are added once and still do not call an
  // outdated one.
  const latest = useRef(onClose)
  latest.current = onClose
  useEffect(() => {
    const end = () => latest.current()
    window.addEventListener('blur', end)
    window.addEventListener('resize', end)
    return () => {
      window.removeEventListener('blur', end)
      window.removeEventListener('resize', end)
    }
  }, [])
}
