// The buttons and bars of a running show.

import type { ReactNode } from 'react'
import { tr } from '../../../i18n'
import { Icon, type IconName, stop } from '../../../ui'
import type { PointerTool, Rehearsal, Show } from '../../show'
import { BAR, clock } from '../../show'
import { useTicking } from './useWindows'

/**
 * Gives the other parts of a show their buttons, and builds the bars from them. A button holds no
 * state of the show: it calls the `show` it is handed, and its look is read from `show.state` at
 * the next drawing. That drawing must come from a parent that subscribes, save in the rehearsal
 * bar, which also ticks by itself because its clocks run on without a change of state.
 */
export interface ShowProps {
  show: Show
}

/**
 * The menu lists them in this order. The arrow is the tool that counts as none in hand.
 */
const TOOLS: readonly { tool: PointerTool; icon: IconName; label: string }[] = [
  { tool: 'laser', icon: 'laser', label: 'مؤشر الليزر' },
  { tool: 'pen', icon: 'pen', label: 'قلم' },
  { tool: 'highlighter', icon: 'highlight', label: 'قلم تمييز' },
  { tool: 'eraser', icon: 'erase', label: 'ممحاة' },
  { tool: 'arrow', icon: 'select', label: 'سهم' },
]

interface ShowButtonProps {
  /**
   * Handed over untranslated: the button passes it through `tr` itself, as it does the title.
   */
  label: string
  title?: string
  icon?: IconName
  pressed?: boolean
  onClick: () => void
  children?: ReactNode
}

/**
 * Without a title of its own the button shows its label there. When `pressed` is left out, so is
 * aria-pressed, and the button is not read out as a switch.
 */
export function ShowButton({ label, title = label, icon, pressed, onClick, children }: ShowButtonProps) {
  return (
    <button
      type="button"
      className="show-button"
      aria-label={tr(label)}
      aria-pressed={pressed}
      title={tr(title)}
      onMouseDown={stop}
      onClick={onClick}
    >
      {icon && <Icon name={icon} size={20} />}
      {children}
    </button>
  )
}

/**
 * The children written here win over any in the props, so the words are always the label's.
 */
const WordButton = (props: ShowButtonProps) => <ShowButton {...props}>{tr(props.label)}</ShowButton>

/**
 * `end` is handed over bare, like `previous` and `next` below, so these must work without `show`
 * before the dot.
 */
export const EndButton = ({ show }: ShowProps) => (
  <WordButton icon="close" label="إنهاء العرض" onClick={show.end} />
)

export const PreviousButton = ({ show }: ShowProps) => (
  <ShowButton icon="chevron-start" label="السابق" onClick={show.previous} />
)

export const NextButton = ({ show }: ShowProps) => (
  <ShowButton icon="chevron-end" label="التالي" onClick={show.next} />
)

function ToolMenu({ show }: ShowProps) {
  const eraseAll = () => {
    // Replaces the list with an empty one rather than emptying it, as the layer does when it
    // erases a single stroke.
    show.setStrokes([])
    show.set({ menu: false })
  }
  // Picking a tool closes the menu in the same change of state, so it is never drawn with the new
  // tool and still open.
  return (
    <div className="show-menu">
      {TOOLS.map(({ tool, ...look }) => (
        <WordButton
          key={tool}
          {...look}
          pressed={tool === show.state.tool}
          onClick={() => show.set({ tool, menu: false })}
        />
      ))}
      <WordButton icon="trash" label="مسح كل الحبر على الشريحة" onClick={eraseAll} />
    </div>
  )
}

/** What the toolbar and the presenter view both have. */
export function ToolButtons({ show }: ShowProps) {
  // The pen button looks pressed while the menu is open and also after it closes, as long as a
  // tool other than the arrow is in hand. Opening the grid closes the menu.
  const { menu, tool, screen } = show.state
  return (
    <>
      <div className="show-tools">
        <ShowButton
          icon="pen"
          label="أدوات القلم والليزر"
          pressed={menu || tool !== 'arrow'}
          onClick={() => show.set({ menu: !menu })}
        />
        {menu && <ToolMenu show={show} />}
      </div>
      <ShowButton icon="apps" label="رؤية كل الشرائح" onClick={() => show.set({ grid: true, menu: false })} />
      <ShowButton
        icon="eye-off"
        label="شاشة سوداء"
        pressed={screen === 'black'}
        onClick={() => show.toggleCover('black')}
      />
    </>
  )
}

export function Toolbar({ show }: ShowProps) {
  return (
    <div className="show-bar show-toolbar">
      <PreviousButton show={show} />
      <NextButton show={show} />
      <ToolButtons show={show} />
      <ShowButton icon="close" label="إنهاء العرض" onClick={show.end} />
    </div>
  )
}

/**
 * The bar is BAR high because the slide above it is fitted to the window less that same number;
 * the two must change together. The count is set left to right, so that "3 / 12" is not turned
 * round on a right-to-left page. It is empty once no slide is shown.
 */
export function ReadingBar({ show }: ShowProps) {
  return (
    <div className="show-bar reading-bar" style={{ height: BAR }}>
      <output dir="ltr">{show.slide && `${show.numberOf(show.slide)} / ${show.setup.slides.length}`}</output>
      <PreviousButton show={show} />
      <NextButton show={show} />
      <WordButton icon="close" label="إغلاق عرض القراءة" onClick={show.end} />
    </div>
  )
}

export function RehearsalBar({ show, rehearsal }: ShowProps & { rehearsal: Rehearsal }) {
  const tick = useTicking()
  // Read at each drawing from an object that changes in place, so these are as fresh as the last
  // tick.
  const { isPaused, seconds } = rehearsal.slideClock
  // Changes only the word at the start of the bar; the buttons do the same in both modes.
  const records = show.setup.mode === 'record'
  const togglePause = () => {
    rehearsal.setPaused(!isPaused)
    // Shows the new icon at once rather than up to half a second later.
    tick()
  }
  const repeat = () => {
    rehearsal.repeat()
    tick()
  }
  // Once the slides are over the first clock stands at zero, while the second still shows the
  // total.
  return (
    <div className="show-bar rehearsal-bar">
      <b data-live={rehearsal.isListening || undefined}>{tr(records ? 'تسجيل' : 'تمرين')}</b>
      <NextButton show={show} />
      <ShowButton
        icon={isPaused ? 'play' : 'pause'}
        label={isPaused ? 'متابعة التسجيل' : 'إيقاف التسجيل مؤقتًا'}
        onClick={togglePause}
      />
      <time>{clock(show.slide ? seconds : 0)}</time>
      <ShowButton icon="undo" label="إعادة" title="إعادة الشريحة" onClick={repeat} />
      <time className="quiet">{clock(show.totalClock.seconds)}</time>
    </div>
  )
}
