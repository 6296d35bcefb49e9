// The floating list of the font box. It draws only the rows in sight: there are thousands.

import {
  type CSSProperties,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { CATALOG, type FontState, fontState, isAvailable, previewFont } from '../../fonts'
import { tr } from '../../i18n'
import type { IconName } from '../icons'
import { Icon } from '../icons/Icon'
import { type FontRow, rowsInSight, rowTops, scrollTo } from './rows'

/** The marked row, and how it came to be: the list scrolls for a start or a step, not for the pointer. */
export interface ActiveRow {
  /**
   * Index into the whole list, headings counted, so the same number fits `rows`, `tops` and the
   * end of an option's id.
   */
  row: number
  by: 'start' | 'step' | 'pointer'
}

interface FontListProps {
  id: string
  /**
   * Must be mounted before the list is: its rectangle is read during the list's first render.
   */
  box: RefObject<HTMLElement | null>
  rows: readonly FontRow[]
  value: string
  active: ActiveRow
  setActive: (active: ActiveRow) => void
  arabicOnly: boolean
  setArabicOnly: (on: boolean) => void
  onPick: (family: string) => void
}

const PREVIEW_WAIT = 120 // ms; nothing is fetched for rows that are scrolled past
const ABOVE_START = 60 // px
/**
 * Taken off the popover's height to get that of the scrolling part, which is worked out and not
 * measured.
 */
const FILTER_BAR = 40 // px

/**
 * A quote or backslash in a name would end or bend the CSS string, so it gets a backslash: O'Hara
 * becomes 'O\'Hara'.
 */
const quoted = (family: string) => `'${family.replace(/['\\]/g, '\\$&')}'`
/** These draw signs in the place of letters: a name written in them could not be read. */
const SIGN_FONTS = /dingbats|\bsymbols?\b|wingdings|webdings|\bicons\b|emoji|barcode|^D050000L$/i

export const fontFace = (family: string) =>
  SIGN_FONTS.test(family) ? 'var(--font)' : `${quoted(family)}, var(--font)`

export function FontList(props: FontListProps) {
  const { id, box, rows, value, active, setActive, arabicOnly, setArabicOnly, onPick } = props
  const place = usePlace(box)
  const list = useRef<HTMLDivElement>(null)
  const [scroll, setScroll] = useState(0)
  // Holds one entry more than `rows`: a row's height is the next top less its own, and the last
  // entry is the height of the whole list.
  const tops = useMemo(() => rowTops(rows), [rows])
  const height = place.height - FILTER_BAR

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another marked row moves the list
  useLayoutEffect(() => {
    // The pointer is already on the row it marks; scrolling then would slide another row under it.
    // An empty list still has row 0 marked, hence the check that the row exists.
    if (!list.current || active.by === 'pointer' || !rows[active.row]) return
    const top = list.current.scrollTop
    // At a start the row comes to stand 60 px below the upper edge: a top of 3000 scrolls to 2940.
    // A step moves only as far as it must.
    const next =
      active.by === 'step' ? scrollTo(tops, active.row, top, height) : tops[active.row] - ABOVE_START
    list.current.scrollTop = Math.max(0, next)
    // Read back, since the browser caps the value at the end of the list. Set in a layout effect,
    // it gets the right rows drawn before the next paint.
    setScroll(list.current.scrollTop)
  }, [active])

  const hasFaces = useAfterPaint()
  // With rows of 30 px, a scroll of 3000 and a height of 420 this gives 98 and 116: two rows above
  // the window, 60 px below it, and `to` itself left out.
  const [from, to] = rowsInSight(tops, scroll, height)
  useEffect(() => {
    const timer = setTimeout(() => {
      for (const row of rows.slice(from, to))
        if (row.kind === 'font' && row.cloud) void previewFont(row.cloud)
    }, PREVIEW_WAIT)
    // Another range or new rows drop the waiting timer, so previews are asked for only after 120
    // ms of rest.
    return () => clearTimeout(timer)
  }, [rows, from, to])

  return (
    <div
      className="popover font-list"
      style={place}
      onMouseDown={event => {
        event.preventDefault() // typing goes on in the box
      }}
    >
      <div className="font-filter" role="group" aria-label={tr('اللغة')}>
        <button type="button" aria-pressed={!arabicOnly} onClick={() => setArabicOnly(false)}>
          {tr('كل اللغات')}
        </button>
        <button type="button" aria-pressed={arabicOnly} onClick={() => setArabicOnly(true)}>
          {tr('عربي')}
        </button>
        <span>{tr(`${CATALOG.length} خطًا مجانيًا`)}</span>
      </div>
      <div
        ref={list}
        id={`${id}-list`}
        className="font-rows"
        role="listbox"
        tabIndex={-1}
        aria-label={tr('كل الخطوط')}
        onScroll={event => setScroll(event.currentTarget.scrollTop)}
      >
        {!rows.length && <p className="font-none">{tr('لا يوجد خط بهذا الاسم.')}</p>}
        <div style={{ height: tops[rows.length] }}>
          {rows.slice(from, to).map((row, i) => {
            // The index in the whole list, not in the slice: keys, ids and the marked row must
            // stay the same while the list scrolls.
            const at = from + i
            // Rows out of sight aren't in the page to push the others down, so a row carries its
            // own top and height.
            const style = { top: tops[at], height: tops[at + 1] - tops[at] }
            if (row.kind === 'head') {
              return (
                <div key={at} className="font-head" role="presentation" style={style}>
                  {tr(row.label)}
                </div>
              )
            }
            return (
              <FontOption
                key={at}
                id={`${id}-${at}`}
                row={row}
                style={style}
                plain={!hasFaces}
                active={at === active.row}
                chosen={row.family.toLowerCase() === value.toLowerCase()}
                onPoint={() => setActive({ row: at, by: 'pointer' })}
                onPick={() => onPick(row.family)}
              />
            )
          })}
        </div>
      </div>
    </div>
  )
}

/**
 * A state without an entry here draws no sign.
 */
const SIGNS: Partial<Record<FontState, { icon: IconName; label: string }>> = {
  cloud: { icon: 'download', label: 'غير منزّل، يُنزَّل عند اختياره' },
  downloading: { icon: 'refresh', label: 'جارٍ التنزيل' },
  failed: { icon: 'warning', label: 'تعذّر التنزيل، اختره لإعادة المحاولة' },
}

interface FontOptionProps {
  id: string
  row: FontRow & { kind: 'font' }
  style: CSSProperties
  plain: boolean
  active: boolean
  chosen: boolean
  onPoint: () => void
  onPick: () => void
}

/**
 * Reads the font's state while drawing, so it relies on FontPicker drawing anew when the fonts'
 * version changes. A font that is neither available nor in the catalogue, as a theme's may be,
 * gets no face of its own. The marked row drops its mouse handler, or moving within it would set
 * the state again and again.
 */
function FontOption({ id, row, style, plain, active, chosen, onPoint, onPick }: FontOptionProps) {
  const { family, cloud, note } = row
  const state = fontState(family)
  const sign = SIGNS[state]
  // The preview's face is asked for once the row stays in sight; until then the name stands in plain letters.
  const face = isAvailable(family) ? fontFace(family) : cloud ? fontFace(`qv-preview-${family}`) : undefined
  return (
    <div
      id={id}
      role="option"
      aria-selected={active}
      className={active ? 'font-option active' : 'font-option'}
      style={style}
      onMouseMove={active ? undefined : onPoint}
      onClick={onPick}
    >
      <span className="font-name" dir="ltr" style={{ fontFamily: plain ? undefined : face }}>
        {family}
      </span>
      {note && <span className="font-note">{tr(note)}</span>}
      {chosen && <Icon name="check" size={14} />}
      {sign && (
        <span className={`font-sign ${state}`} role="img" aria-label={tr(sign.label)} title={tr(sign.label)}>
          <Icon name={sign.icon} size={14} />
        </span>
      )}
    </div>
  )
}

/** The browser reads every new face before it can draw: the list is there first, and its names dress a moment later. */
function useAfterPaint(): boolean {
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    // A frame's callback runs before the paint; the timeout inside it lets the paint go first.
    const frame = requestAnimationFrame(() => setTimeout(() => setPainted(true)))
    return () => cancelAnimationFrame(frame)
  }, [])
  return painted
}

const WIDTH = 300 // px
const EDGE = 6
const LEAST = 180
const MOST = 460

/**
 * Lines the list up with the box's right edge in right-to-left text, else with its left edge,
 * moved inwards where the window ends: in a window 1000 px wide, a box at 800 gets its list at
 * 694. The height is the room below the box, held between LEAST and MOST: 88 px of room becomes
 * 180, 588 becomes 460.
 */
function placeUnderBox(box: HTMLElement) {
  const { left, right, bottom } = box.getBoundingClientRect()
  const rtl = getComputedStyle(box).direction === 'rtl'
  const start = rtl ? right - WIDTH : Math.min(left, window.innerWidth - EDGE - WIDTH)
  return {
    left: Math.max(EDGE, start),
    top: bottom + 2,
    width: WIDTH,
    height: Math.min(MOST, Math.max(LEAST, window.innerHeight - bottom - 12)),
  }
}

function usePlace(box: RefObject<HTMLElement | null>) {
  // The box is measured in the first render, so the list never shows in a wrong place first.
  // FontPicker starts closed, which is why the ref is already filled here.
  const [place, setPlace] = useState(() => placeUnderBox(box.current!))
  useEffect(() => {
    const onResize = () => setPlace(placeUnderBox(box.current!))
    window.addEventListener('resize', onResize)
    return () => window.removeEventListener('resize', onResize)
  }, [box])
  return place
}
