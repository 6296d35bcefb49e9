// The margins menu: its gallery, and the custom margins that this person set last.

import { tr, trAs, trWith } from '../../../i18n'
import { readPreference, writePreference } from '../../../lib/preferences'
import type { MenuCommand } from '../../../ui'
import type { EditorContext } from '../../actions'
import { type DocLayout, MARGIN_PRESETS } from '../../pageLayout'
import { readingSide, type Side } from '../../paragraph'
import { cm } from '../formatting/lengths'

const SIDES = ['marginTop', 'marginRight', 'marginBottom', 'marginLeft'] as const

export type Margins = Pick<DocLayout, (typeof SIDES)[number] | 'mirrorMargins'>

/**
 * Facing pages have their inside margin where the book is bound, which for the first one is where its lines begin. Here
 * that is the left margin, and in a document the one on that side; each way.
 */
export const boundAt = <Some extends Partial<Margins>>(side: Side, margins: Some): Some =>
  margins.mirrorMargins && side === 'rtl'
    ? { ...margins, marginLeft: margins.marginRight, marginRight: margins.marginLeft }
    : margins

const [normal, narrow, moderate, wide] = Object.values(MARGIN_PRESETS)
const WIDE_INSIDE = 120

const plain = (margins: Omit<Margins, 'mirrorMargins'>): Margins => ({ ...margins, mirrorMargins: false })

const MARGIN_GALLERY: readonly { label: string; margins: Margins }[] = [
  { label: 'عادية', margins: plain(normal) },
  { label: 'ضيقة', margins: plain(narrow) },
  { label: 'متوسطة', margins: plain(moderate) },
  { label: 'عريضة', margins: plain(wide) },
  { label: 'معكوسة', margins: { ...normal, marginLeft: WIDE_INSIDE, mirrorMargins: true } },
  { label: 'أوفيس 2003', margins: plain({ ...normal, marginLeft: WIDE_INSIDE, marginRight: WIDE_INSIDE }) },
]

const keyOf = (userId: string) => `quorvel:last-margins:${userId}`

/** Only the margins of a record, each a length. */
function marginsOf(record: Partial<Margins>): Margins {
  const sides = SIDES.map(side => [side, Number.isFinite(record[side]) ? record[side] : 0])
  return { ...Object.fromEntries(sides), mirrorMargins: !!record.mirrorMargins }
}

export const writeLastMargins = (userId: string, settings: Partial<Margins>): void =>
  writePreference(keyOf(userId), JSON.stringify(marginsOf(settings)))

function readLastMargins(userId: string): Margins | null {
  try {
    const stored = JSON.parse(readPreference(keyOf(userId)) ?? 'null')
    return stored && typeof stored === 'object' ? marginsOf(stored) : null
  } catch {
    return null // damaged: as if none had been set
  }
}

function marginText({ marginTop, marginBottom, marginLeft, marginRight, mirrorMargins }: Margins): string {
  const [left, right] = mirrorMargins
    ? [tr('داخل'), tr('خارج')]
    : [trAs('يسار', 'left'), trAs('يمين', 'right')]
  return trWith(
    'أعلى {0}، أسفل {1}، {2} {3}، {4} {5} سم',
    cm(marginTop),
    cm(marginBottom),
    left,
    cm(marginLeft),
    right,
    cm(marginRight),
  )
}

const sameMargins = (a: Margins, b: Margins) =>
  SIDES.every(side => a[side] === b[side]) && !a.mirrorMargins === !b.mirrorMargins

interface RuledPageProps {
  margins: Omit<Margins, 'mirrorMargins'>
  scale: number
  /** Of the paper; without it the picture has the size of a menu's. */
  size?: { w: number; h: number }
}

/** A page whose text area is drawn as lines. */
export function RuledPage({ margins, scale, size }: RuledPageProps) {
  const inset = SIDES.map(side => `${Math.max(0, margins[side]) * scale}px`).join(' ')
  return (
    <span
      className="ruled-page"
      style={size && { width: size.w * scale, height: size.h * scale }}
      aria-hidden="true"
    >
      <span style={{ inset }} />
    </span>
  )
}

export function marginRows({ editor, actions }: EditorContext): MenuCommand[] {
  const { layout, setLayout, userId } = actions
  const side = readingSide(editor.state.doc)
  const last = readLastMargins(userId)
  const rows = last ? [{ label: 'آخر إعداد مخصص', margins: last }, ...MARGIN_GALLERY] : MARGIN_GALLERY
  return rows.map(({ label, margins }) => {
    const own = boundAt(side, margins)
    return {
      label,
      name: `هوامش ${label}`,
      hint: marginText(margins),
      icon: <RuledPage margins={own} scale={1 / 16} />,
      checked: sameMargins(layout, own),
      run: () => setLayout(own),
    }
  })
}
