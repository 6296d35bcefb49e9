// The Layout tab: paper and margins.

import { tr, trWith } from '../../../i18n'
import { ChoiceMenu, Group, Icon, Popover } from '../../../ui'
import type { EditorActions, EditorContext, RibbonTab } from '../../actions'
import { type DocLayout, MARGIN_PRESETS, PAGE_SIZES, type PaperName } from '../../pageLayout'

type Margins = Pick<DocLayout, 'marginTop' | 'marginBottom' | 'marginLeft' | 'marginRight' | 'mirrorMargins'>

const INCH = 96 // px
const WIDE_INSIDE = 120
const [normal, narrow, moderate, wide] = Object.values(MARGIN_PRESETS)

const plain = (margins: Omit<Margins, 'mirrorMargins'>): Margins => ({ ...margins, mirrorMargins: false })
const INCH_ABOVE = { marginTop: INCH, marginBottom: INCH, marginLeft: WIDE_INSIDE }

const MARGIN_GALLERY: readonly { label: string; margins: Margins }[] = [
  { label: 'عادية', margins: plain(normal) },
  { label: 'ضيقة', margins: plain(narrow) },
  { label: 'متوسطة', margins: plain(moderate) },
  { label: 'عريضة', margins: plain(wide) },
  { label: 'معكوسة', margins: { ...INCH_ABOVE, marginRight: INCH, mirrorMargins: true } },
  { label: 'أوفيس 2003', margins: plain({ ...INCH_ABOVE, marginRight: WIDE_INSIDE }) },
]

const cm = (pixels: number) => Math.round((pixels / INCH) * 254) / 100

function marginText({ marginTop, marginBottom, marginLeft, marginRight, mirrorMargins }: Margins): string {
  const [left, right] = mirrorMargins ? ['داخل', 'خارج'] : ['يسار', 'يمين']
  return trWith(
    'أعلى {0}، أسفل {1}، {2} {3}، {4} {5} سم',
    cm(marginTop),
    cm(marginBottom),
    tr(left),
    cm(marginLeft),
    tr(right),
    cm(marginRight),
  )
}

const isSame = (layout: DocLayout, margins: Margins) =>
  (Object.keys(margins) as (keyof Margins)[]).every(name => (layout[name] || 0) === (margins[name] || 0))

const PAGE_SCALE = 16 // px of paper for one of its picture

function MarginPage({ margins }: { margins: Margins }) {
  const { marginTop, marginRight, marginBottom, marginLeft } = margins
  const inset = [marginTop, marginRight, marginBottom, marginLeft].map(side => `${side / PAGE_SCALE}px`)
  return (
    <span className="margin-page" aria-hidden="true">
      <span style={{ inset: inset.join(' ') }} />
    </span>
  )
}

interface MenuProps {
  actions: EditorActions
  close: () => void
}

function MarginMenu({ actions, close }: MenuProps) {
  const { layout, setLayout } = actions
  return (
    <div className="menu">
      {MARGIN_GALLERY.map(({ label, margins }) => {
        const isChosen = isSame(layout, margins)
        return (
          <button
            key={label}
            type="button"
            className={isChosen ? 'menu-item checked' : 'menu-item'}
            aria-label={trWith('هوامش {0}', tr(label))}
            aria-current={isChosen || undefined}
            onClick={() => {
              setLayout(margins)
              close()
            }}
          >
            <MarginPage margins={margins} />
            <span className="two-lines">
              <b>{tr(label)}</b>
              <small>{marginText(margins)}</small>
            </span>
          </button>
        )
      })}
    </div>
  )
}

const ORIENTATIONS = [
  { value: 'portrait', label: 'عمودي' },
  { value: 'landscape', label: 'أفقي' },
] as const

const SIZE_CHOICES = Object.entries(PAGE_SIZES).map(([name, { label }]) => ({
  value: name as PaperName,
  label,
}))

function LayoutPanel({ actions }: EditorContext) {
  const { layout, setLayout } = actions
  return (
    <Group title="إعداد الصفحة">
      <Popover large icon={<Icon name="margins" />} label="الهوامش">
        {close => <MarginMenu actions={actions} close={close} />}
      </Popover>
      <Popover
        large
        icon={<Icon name="page" className={layout.orientation === 'landscape' ? 'turned' : undefined} />}
        label="الاتجاه"
      >
        {close => (
          <ChoiceMenu
            options={ORIENTATIONS}
            current={layout.orientation}
            onPick={orientation => {
              setLayout({ orientation })
              close()
            }}
          />
        )}
      </Popover>
      <Popover large icon={<Icon name="page-size" />} label="الحجم">
        {close => (
          <ChoiceMenu
            options={SIZE_CHOICES}
            current={layout.size === 'Custom' ? undefined : layout.size}
            onPick={size => {
              setLayout({ size })
              close()
            }}
          />
        )}
      </Popover>
    </Group>
  )
}

export const layoutTab: RibbonTab = { label: 'تخطيط', Panel: LayoutPanel }
