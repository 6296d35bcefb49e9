// The Page Setup dialog: margins, paper and the place of the text on it, in centimetres.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, ChoiceBox, DialogTabs, Modal, NumberBox, RadioGroup } from '../../../ui'
import { type DocLayout, PAGE_SIZES, paperSize } from '../../pageLayout'
import type { Side } from '../../paragraph'
import { cm, toPx } from '../formatting/lengths'
import { RuledPage } from './margins'

/**
 * The ribbon opens the dialog at 'margins' or 'paper'; 'layout' is reached from inside it.
 */
export type SetupTab = 'margins' | 'paper' | 'layout'

const TABS = [
  { value: 'margins', label: 'الهوامش' },
  { value: 'paper', label: 'الورق' },
  { value: 'layout', label: 'التخطيط' },
] as const

export const ORIENTATIONS = [
  { value: 'portrait', label: 'عمودي', en: 'Portrait' },
  { value: 'landscape', label: 'أفقي', en: 'Landscape' },
] as const

/**
 * `Object.entries` types its keys as plain strings, so they are cast back to the layout's size
 * names.
 */
export const PAPERS = Object.entries(PAGE_SIZES).map(([name, { label }]) => ({
  value: name as DocLayout['size'],
  label,
}))
/**
 * 'Custom' is added for the dialog alone, because it means nothing without a width and a height,
 * and the ribbon's menu has no place to type them.
 */
const SIZES = [...PAPERS, { value: 'Custom', label: 'حجم مخصص' } as const]

const GUTTER_SIDES = [
  { value: 'left', label: 'يسار' },
  { value: 'top', label: 'أعلى' },
] as const
const PAGE_KINDS = [
  { value: 'normal', label: 'عادي' },
  { value: 'mirror', label: 'هوامش معكوسة' },
] as const
const ALIGNMENTS = [
  { value: 'top', label: 'أعلى' },
  { value: 'center', label: 'وسط' },
  { value: 'bottom', label: 'أسفل' },
] as const

const AUTOMATIC_DISTANCE = 48 // px, shown for a header or footer that has none of its own
const LEAST_TEXT = 60 // px
const LEAST_PAPER = 2 // cm
const PREVIEW = 130 // px, of the longer side

/**
 * Takes whatever `paperSize` needs, so it also works for a size that has been picked but is not
 * yet in the layout.
 */
function paperInCm(layout: Parameters<typeof paperSize>[0]) {
  const { w, h } = paperSize(layout)
  return { w: cm(w), h: cm(h) }
}

/**
 * Turns a layout into what the form shows, with lengths in centimetres; `patchOf` goes the other
 * way. A field added here needs its counterpart there, or its edits are lost on submit. A header
 * or footer distance of 0 falls through `||` and is shown as the automatic one.
 */
const valuesOf = (layout: DocLayout) => ({
  top: cm(layout.marginTop),
  bottom: cm(layout.marginBottom),
  left: cm(layout.marginLeft),
  right: cm(layout.marginRight),
  gutter: cm(layout.gutter),
  gutterPos: layout.gutterPos,
  mirror: layout.mirrorMargins,
  orientation: layout.orientation,
  size: layout.size,
  ...paperInCm(layout),
  headerDistance: cm(layout.headerDistance || AUTOMATIC_DISTANCE),
  footerDistance: cm(layout.footerDistance || AUTOMATIC_DISTANCE),
  first: layout.firstPageDifferent,
  vAlign: layout.vAlign,
})

type Values = ReturnType<typeof valuesOf>
/**
 * The names of those values that are numbers. It keeps `length` from being called with a field
 * such as 'vAlign' or 'mirror'.
 */
type Length = { [Name in keyof Values]: Values[Name] extends number ? Name : never }[keyof Values]

/** The page as it lies, and its margins with the gutter in them; in px. */
function pageOf({ w, h, orientation, top, bottom, left, right, gutter, gutterPos }: Values) {
  // The two sides are sorted first, so only `orientation` decides how the page lies. A paper typed
  // as 30 by 20 cm is still upright in portrait, 20 wide and 30 high.
  const [short, long] = [toPx(Math.min(w, h)), toPx(Math.max(w, h))]
  return {
    size: orientation === 'landscape' ? { w: long, h: short } : { w: short, h: long },
    margins: {
      marginTop: toPx(top + (gutterPos === 'top' ? gutter : 0)),
      marginBottom: toPx(bottom),
      marginLeft: toPx(left + (gutterPos === 'left' ? gutter : 0)),
      marginRight: toPx(right),
    },
  }
}

function isValid(values: Values): boolean {
  // The gutter is already part of the margins here and so counts against the text. On a page 600
  // px wide, margins of 250 and 300 px leave 50, which is under the 60 required.
  const { size, margins } = pageOf(values)
  return (
    size.w - margins.marginLeft - margins.marginRight >= LEAST_TEXT &&
    size.h - margins.marginTop - margins.marginBottom >= LEAST_TEXT &&
    Math.min(values.w, values.h) >= LEAST_PAPER
  )
}

function patchOf(values: Values): Partial<DocLayout> {
  // The layout is given whole pixels, while the form works in fractions of a centimetre.
  const px = (centimetres: number) => Math.round(toPx(centimetres))
  // For a custom paper the shorter side is passed as `customW` and the longer as `customH`, with
  // `orientation` saying separately how it lies. For a named paper the spread adds nothing, so the
  // patch leaves both fields out.
  const { w, h, size, gutterPos, orientation, vAlign } = values
  return {
    marginTop: px(values.top),
    marginBottom: px(values.bottom),
    marginLeft: px(values.left),
    marginRight: px(values.right),
    gutter: px(values.gutter),
    gutterPos,
    mirrorMargins: values.mirror,
    orientation,
    size,
    ...(size === 'Custom' && { customW: px(Math.min(w, h)), customH: px(Math.max(w, h)) }),
    headerDistance: px(values.headerDistance),
    footerDistance: px(values.footerDistance),
    firstPageDifferent: values.first,
    vAlign,
  }
}

interface PageSetupDialogProps {
  layout: DocLayout
  /** Where lines begin, and so where facing pages are bound. */
  side: Side
  /**
   * `seen` is the same patch made from the values at opening, which lets the receiver tell what
   * was changed in the dialog from what was not.
   */
  setLayout: (patch: Partial<DocLayout>, seen: Partial<DocLayout>) => void
  initialTab: SetupTab
  onClose: () => void
}

export function PageSetupDialog({
  layout,
  side: bound,
  setLayout,
  initialTab,
  onClose,
}: PageSetupDialogProps) {
  const [tab, setTab] = useState(initialTab)
  // Taken once, at the first render. A layout that changes while the dialog is open alters neither
  // this baseline nor the values being edited.
  const [opened] = useState(() => valuesOf(layout))
  const [values, setValues] = useState(opened)
  // Merges into the latest values and not into those of this render, so two patches in a row both
  // survive.
  const set = (patch: Partial<Values>) => setValues(before => ({ ...before, ...patch }))
  // Gives the value and the handler of one field, to be spread into its control. The type
  // parameter ties the two together, so a control cannot write a value of the wrong type.
  const bind = <Name extends keyof Values>(name: Name) => ({
    value: values[name],
    onChange: (value: Values[Name]) => set({ [name]: value }),
  })
  const length = (name: Length, max = 60) => ({ ...bind(name), min: 0, max, step: 0.1 })
  const side = (name: 'w' | 'h') => ({
    ...length(name, 55),
    min: LEAST_PAPER,
    // Typing a side makes the paper custom, as it no longer has a named size. This handler stands
    // after the spread so that it replaces the one from `bind`; `min` replaces the 0 in the same
    // way.
    onChange: (value: number) => set({ [name]: value, size: 'Custom' }),
  })
  // With mirrored margins the boxes are named inside and outside. If lines begin at the right, the
  // inside is the right margin, so the first box edits `right` and the second `left`; in all other
  // cases they keep left and right.
  const isTurned = values.mirror && bound === 'rtl'
  const page = pageOf(values)
  const valid = isValid(values)

  // Only the open tab's fields are rendered, but the values live in this component, so switching
  // tabs loses nothing. Picking a named paper also fills in its width and height, while 'Custom'
  // keeps the present ones.
  const fields = {
    margins: (
      <>
        <NumberBox label="أعلى (سم)" {...length('top')} />
        <NumberBox label="أسفل (سم)" {...length('bottom')} />
        <NumberBox
          label={values.mirror ? 'داخل (سم)' : 'يسار (سم)'}
          {...length(isTurned ? 'right' : 'left')}
        />
        <NumberBox
          label={values.mirror ? 'خارج (سم)' : 'يمين (سم)'}
          {...length(isTurned ? 'left' : 'right')}
        />
        <NumberBox label="هامش التجليد (سم)" {...length('gutter')} />
        <ChoiceBox label="موضع التجليد" options={GUTTER_SIDES} {...bind('gutterPos')} />
        <RadioGroup label="الاتجاه" options={ORIENTATIONS} {...bind('orientation')} />
        <ChoiceBox
          label="صفحات متعددة"
          options={PAGE_KINDS}
          value={values.mirror ? 'mirror' : 'normal'}
          onChange={kind => set({ mirror: kind === 'mirror' })}
        />
      </>
    ),
    paper: (
      <>
        <div className="whole-row">
          <ChoiceBox
            label="حجم الورق"
            options={SIZES}
            value={values.size}
            onChange={size => set(size === 'Custom' ? { size } : { size, ...paperInCm({ ...layout, size }) })}
          />
        </div>
        <NumberBox label="العرض (سم)" {...side('w')} />
        <NumberBox label="الارتفاع (سم)" {...side('h')} />
      </>
    ),
    layout: (
      <>
        <NumberBox label="الرأس من الحافة (سم)" {...length('headerDistance', 20)} />
        <NumberBox label="التذييل من الحافة (سم)" {...length('footerDistance', 20)} />
        <CheckBox label="صفحة أولى مختلفة" {...bind('first')} />
        <ChoiceBox label="المحاذاة العمودية" options={ALIGNMENTS} {...bind('vAlign')} />
      </>
    ),
  }

  const submit = () => {
    // Both patches go through the same conversion, so an untouched field is equal in the two even
    // where centimetres and whole pixels do not match exactly. A header without a distance of its
    // own likewise has the automatic one in both.
    setLayout(patchOf(values), patchOf(opened))
    onClose()
  }
  return (
    <Modal wide title="إعداد الصفحة" submit="موافق" disabled={!valid} onSubmit={submit} onClose={onClose}>
      <DialogTabs options={TABS} value={tab} onChange={setTab} />
      <div className="page-setup">
        <div key={tab} className="field-grid">
          {fields[tab]}
        </div>
        <div className="page-setup-preview">
          <RuledPage {...page} scale={PREVIEW / Math.max(page.size.w, page.size.h, 1)} />
        </div>
      </div>
      {!valid && (
        <p className="form-error" role="alert">
          {tr('الهوامش أكبر من الورق. صغّرها أو كبّر الورق.')}
        </p>
      )}
    </Modal>
  )
}
