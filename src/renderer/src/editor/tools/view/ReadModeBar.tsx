// Read mode's bar, in the ribbon's place, with the buttons and keys that turn its screens.

import type { Editor } from '@tiptap/core'
import { type RefObject, useEffect, useMemo, useRef } from 'react'
import { tr, trWith } from '../../../i18n'
import { Btn, type Choice, holdsWords, Icon, Popover, stop } from '../../../ui'
import type { ReadSettings } from '../../actions'
import { readingSide } from '../../paragraph'
import { useScreens, useWholeScreens } from './screens'
import './views.css'

/**
 * One row of the menu for each setting. A `value` is both what is written under `field` and what
 * the current setting is compared with to mark its button. The options are typed as plain strings,
 * so the compiler doesn't check that they belong to their field.
 */
const ROWS: { field: keyof ReadSettings; label: string; options: Choice<string>[] }[] = [
  {
    field: 'column',
    label: 'عرض العمود',
    options: [
      { value: 'narrow', label: 'ضيق', en: 'Narrow' },
      { value: 'default', label: 'افتراضي' },
      { value: 'wide', label: 'عريض', en: 'Wide' },
    ],
  },
  {
    field: 'color',
    label: 'لون الصفحة',
    options: [
      { value: 'none', label: 'بلا' },
      { value: 'sepia', label: 'بني فاتح' },
      { value: 'inverse', label: 'معكوس' },
    ],
  },
  {
    field: 'layout',
    label: 'التخطيط',
    options: [
      { value: 'columns', label: 'أعمدة' },
      { value: 'paper', label: 'ورق' },
    ],
  },
]

/**
 * Keys that turn the same way whichever side the document reads from; 1 is onward and -1 is back.
 */
const TURNS: Record<string, 1 | -1> = { PageDown: 1, ' ': 1, PageUp: -1 }
/**
 * In a right-to-left document the next screen lies to the left, so there ArrowLeft goes onward.
 */
const ARROWS: Record<'rtl' | 'ltr', typeof TURNS> = {
  rtl: { ArrowLeft: 1, ArrowRight: -1 },
  ltr: { ArrowLeft: -1, ArrowRight: 1 },
}
/**
 * Elements that need these keys for themselves, matched on the target of the key or on anything
 * around it.
 */
const FIELDS = 'input, textarea, select, [contenteditable="true"]'
/** Between two turns by the wheel, which sends many events for one push. */
const WHEEL_MS = 300

interface ReadModeProps {
  editor: Editor
  settings: ReadSettings
  zoom: number
  area: RefObject<HTMLElement | null>
  onChange: (patch: Partial<ReadSettings>) => void
  onExit: () => void
  onFind: () => void
}

/**
 * Keys are heard on the whole window, so they turn screens wherever the focus is, but the wheel
 * only over the area. Both end in `turn`, which itself stops at the first and the last screen.
 */
function useTurning(
  area: ReadModeProps['area'],
  side: keyof typeof ARROWS,
  turn: (by: 1 | -1) => void,
  onExit: () => void,
): void {
  const turns = { ...TURNS, ...ARROWS[side] }
  // Renewed at every render, since `turn` is a new function each time. The listeners read it from
  // here, so they needn't be attached again, which would also forget when the wheel last turned.
  const latest = useRef({ turns, turn, onExit })
  latest.current = { turns, turn, onExit }
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const { key } = event
      const target = event.target as HTMLElement
      const { turns, turn, onExit } = latest.current
      // A key that something else has handled, or that belongs to a word being composed, turns
      // nothing. Without the look for a dialog, Escape in it would also leave the mode behind it.
      const isTaken = event.defaultPrevented || event.isComposing || document.querySelector('.modal-backdrop')
      if (isTaken || !(key === 'Escape' || key in turns)) return
      // Sliders and lists use the keys that turn, but not Escape, which leaves a text field first, and then the mode.
      if (key !== 'Escape' && target.closest?.(key === ' ' ? `${FIELDS}, button` : FIELDS)) return
      event.preventDefault()
      if (key !== 'Escape') turn(turns[key])
      else if (holdsWords(target)) target.blur()
      else onExit()
    }
    // Counted from the last turn, not the last event: of events at 1000, 1100, 1290 and 1300 ms,
    // the first and the last turn a screen.
    let turnedAt = 0
    const onWheel = ({ ctrlKey, deltaX, deltaY, timeStamp, currentTarget }: WheelEvent) => {
      const { scrollHeight, clientHeight } = currentTarget as HTMLElement
      // An area taller than its window scrolls down by itself, and a push that is mainly sideways
      // moves it without a turn. Neither may turn a screen on top of that.
      const scrollsItself = scrollHeight > clientHeight || Math.abs(deltaX) >= Math.abs(deltaY)
      if (ctrlKey || scrollsItself || timeStamp - turnedAt < WHEEL_MS) return
      turnedAt = timeStamp
      latest.current.turn(deltaY > 0 ? 1 : -1)
    }
    const listening = new AbortController()
    window.addEventListener('keydown', onKeyDown, { signal: listening.signal })
    // The handler never prevents the default, so it can be passive. One signal takes both
    // listeners away.
    area.current?.addEventListener('wheel', onWheel, { passive: true, signal: listening.signal })
    return () => listening.abort()
  }, [area])
}

function SettingsMenu({ settings, onChange }: Pick<ReadModeProps, 'settings' | 'onChange'>) {
  return (
    <div className="read-menu">
      {ROWS.map(({ field, label, options }) => (
        <div key={field} role="group" aria-label={tr(label)}>
          <span>{tr(label)}</span>
          {options.map(({ value, ...names }) => (
            <Btn
              key={value}
              showLabel
              {...names}
              active={settings[field] === value}
              onClick={() => onChange({ [field]: value })}
            />
          ))}
        </div>
      ))}
    </div>
  )
}

export function ReadModeBar({ editor, settings, zoom, area, onChange, onExit, onFind }: ReadModeProps) {
  // Everything that lays the text out anew is joined into one string, such as "columns narrow
  // 1.25". Strings compare by value, so the screens are only set up for measuring again when a
  // part of it differs.
  const { screen, screens, turn } = useScreens(editor, area, `${settings.layout} ${settings.column} ${zoom}`)
  // Paper has no columns for the edge to cut, so its scrolling isn't set to whole screens.
  useWholeScreens(editor, area, settings.layout === 'columns')
  // biome-ignore lint/correctness/useExhaustiveDependencies: as the page area asks it, once for each layout
  const side = useMemo(() => readingSide(editor.state.doc), [editor, settings.layout])
  useTurning(area, side, turn, onExit)
  // Only the picture and the side of the buttons depend on this; whether a button goes onward or
  // back is given by its `by`.
  const [onward, back] = side === 'rtl' ? (['left', 'right'] as const) : (['right', 'left'] as const)
  const turnButton = (label: string, icon: 'left' | 'right', by: 1 | -1) => (
    <button
      type="button"
      className="read-turn"
      data-side={icon}
      aria-label={tr(label)}
      title={tr(label)}
      onMouseDown={stop}
      onClick={() => turn(by)}
    >
      <Icon name={icon} size={22} />
    </button>
  )
  return (
    <>
      <div className="read-bar">
        <Btn showLabel icon={<Icon name="search" />} label="بحث" onClick={onFind} />
        <Popover showLabel icon={<Icon name="eye" />} label="عرض">
          {() => <SettingsMenu settings={settings} onChange={onChange} />}
        </Popover>
        <output>{trWith('الشاشة {0} من {1}', screen, screens)}</output>
        <Btn showLabel icon={<Icon name="pencil" />} label="تحرير المستند" onClick={onExit} />
      </div>
      {turnButton('الشاشة التالية', onward, 1)}
      {turnButton('الشاشة السابقة', back, -1)}
    </>
  )
}
