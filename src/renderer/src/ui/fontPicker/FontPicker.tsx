// The font box of a ribbon: a name to type or to pick from a list of every font there is to have.

import {
  type FocusEvent,
  type KeyboardEvent,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { catalogFont, ensureFont, fontsVersion, isAvailable, rememberFont, subscribeFonts } from '../../fonts'
import { tr } from '../../i18n'
import { usePopoverLayer } from '../layers'
import { stop } from '../ribbon/Btn'
import { type ActiveRow, FontList, fontFace } from './FontList'
import { firstFont, fontRows, pickedByEnter, properName, rowOf, stepRow, type ThemeFonts } from './rows'
import './fontPicker.css'

export interface FontPickerProps {
  value: string
  /** Called at once, also for a font that is still being downloaded. */
  onPick: (family: string) => void
  /**
   * Comes after `onPick`, once the download has ended without the font.
   */
  onFailed?: (family: string) => void
  /**
   * Listed only when both names are there.
   */
  theme?: ThemeFonts
  className?: string
  label?: string
  disabled?: boolean
}

/**
 * Focus opens the list, typing sets the query that the rows are built from, and Enter or a click
 * ends in `pick`. The focus stays in the input meanwhile; the marked row is only state, told to
 * screen readers through its id.
 */
export function FontPicker(props: FontPickerProps) {
  const { value, onPick, onFailed, theme, className = 'rb-select font', label = 'نوع الخط', disabled } = props
  // Draws the box and its list again when fonts change, and has the rows rebuilt, since a
  // downloaded font may move from one section to another.
  const version = useSyncExternalStore(subscribeFonts, fontsVersion)
  const [open, setOpen] = useState(false)
  const [query, setQuery] = useState<string | null>(null) // null: nothing typed since the list opened
  const [arabicOnly, setArabicOnly] = useState(false)
  const [active, setActive] = useState<ActiveRow>({ row: 0, by: 'start' })
  // Holds input, arrow and list, so it tells whether the focus is still within the picker; `box`
  // is the input alone.
  const root = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLInputElement>(null)
  // What had the focus before the picker, to give it back on closing.
  const before = useRef<HTMLElement | null>(null)
  const id = useId()

  // Taken apart so that the rows depend on two strings: a new theme object with the same names
  // doesn't rebuild thousands of rows.
  const { heading, body } = theme ?? {}
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the fonts themselves
  const rows = useMemo(
    () =>
      open
        ? fontRows({
            search: query ?? '',
            arabicOnly,
            theme: heading && body ? { heading, body } : undefined,
          })
        : [],
    [open, query, arabicOnly, heading, body, version],
  )

  // Only opening, typing and the filter choose a row anew: a font that arrives must not move the marked one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => {
    // With nothing typed the font in force is marked; after typing, the first hit, which is row 1
    // below its heading, or 0 when nothing matches.
    if (open) setActive({ row: query === null ? rowOf(rows, value) : firstFont(rows), by: 'start' })
  }, [open, query, arabicOnly])

  const show = () => {
    setQuery(null)
    setOpen(true)
  }
  const close = () => {
    setOpen(false)
    setQuery(null)
    // Where the focus has already gone elsewhere, it must not be pulled back.
    if (!root.current?.contains(document.activeElement)) return
    // The earlier element may have left the page in the meantime; then the input just lets go of
    // the focus.
    if (before.current?.isConnected) before.current.focus({ preventScroll: true })
    else box.current?.blur()
  }
  usePopoverLayer(open, root, close)

  // Closes first, so the focus is back in its old place when `onPick` runs. A blank name ends
  // there. A name that neither the computer nor the catalogue knows is still passed on, but
  // nothing is downloaded for it.
  const pick = (family: string) => {
    close()
    const name = properName(family)
    if (!name) return
    rememberFont(name)
    onPick(name)
    if (!isAvailable(name) && catalogFont(name)) void fetchFont(name, onFailed)
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0
    // Other keys go on to the input, so typing and moving the caret sideways work as usual.
    if (!step && event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    // Goes on from the row marked last, also when the pointer marked it. With the list closed, an
    // arrow key only opens it.
    if (step && open) setActive(({ row }) => ({ row: stepRow(rows, row, step), by: 'step' }))
    else if (step) show()
    else {
      const family = event.key === 'Enter' && open ? pickedByEnter(rows, active.row, query) : null
      if (family) pick(family)
      else close()
    }
  }

  const onFocus = (event: FocusEvent<HTMLInputElement>) => {
    // Focus that comes from within the picker, as from its arrow, must not replace the place to
    // return to.
    if (!root.current?.contains(event.relatedTarget))
      before.current = event.relatedTarget as HTMLElement | null
    event.target.select()
    show()
  }
  const onBlur = (event: FocusEvent) => {
    // No related target means that no other element took the focus, as when the window loses it;
    // the list then stays open.
    if (!event.relatedTarget || root.current?.contains(event.relatedTarget)) return
    // Not `close()`: the focus has a new home, so only the state is reset.
    setOpen(false)
    setQuery(null)
  }

  const name = tr(label)
  return (
    <div className="font-picker" ref={root} translate="no" onBlur={onBlur}>
      <input
        ref={box}
        className={className}
        role="combobox"
        aria-label={name}
        title={name}
        aria-expanded={open}
        aria-controls={`${id}-list`}
        aria-activedescendant={open ? `${id}-${active.row}` : undefined}
        aria-autocomplete="list"
        autoComplete="off"
        spellCheck={false}
        dir="ltr"
        disabled={disabled}
        value={query ?? value}
        style={{ fontFamily: isAvailable(value) ? fontFace(value) : undefined }}
        onFocus={onFocus}
        onMouseDown={event => {
          // The press would put a caret into the name that the focus has just selected.
          if (document.activeElement === box.current) {
            // In a box that has the focus, the press keeps its usual effect and the caret can be
            // placed.
            if (!open) show()
            return
          }
          event.preventDefault()
          box.current?.focus()
        }}
        onChange={event => {
          // Typing opens a closed list again. Erasing everything leaves '' and not null: the whole
          // list shows, but Enter then picks nothing.
          setOpen(true)
          setQuery(event.target.value)
        }}
        onKeyDown={onKeyDown}
      />
      <button
        type="button"
        className="font-picker-arrow"
        tabIndex={-1}
        aria-label={tr('كل الخطوط')}
        title={tr('كل الخطوط')}
        disabled={disabled}
        onMouseDown={stop}
        onClick={() => (open ? close() : box.current?.focus())}
      ></button>
      {open && (
        <FontList
          id={id}
          box={root}
          rows={rows}
          value={value}
          active={active}
          setActive={setActive}
          arabicOnly={arabicOnly}
          setArabicOnly={setArabicOnly}
          onPick={pick}
        />
      )}
    </div>
  )
}

async function fetchFont(family: string, onFailed: FontPickerProps['onFailed']): Promise<void> {
  if (!(await ensureFont(family))) onFailed?.(family)
}
