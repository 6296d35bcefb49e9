// Set Up Show: how a deck is presented, and which of its slides.

import { type ReactNode, useId, useState } from 'react'
import { dialogResult, sameValue } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import { CheckBox, ChoiceInput, gridKeys, Modal, RadioGroup, Swatch } from '../../../ui'
import type { DialogEntry } from '../../commands'
import type { CustomShow, ShowSettings } from '../../model'
import { LASER_COLOR, PEN_COLOR } from '../../show'
import './showTools.css'

/**
 * Edits a draft of the deck's show settings and writes it back on submit. The sections get the
 * draft and a `change` callback that merges a patch into it; defaults are mostly kept as
 * undefined. On submit the settings seen on opening, the draft and the deck's present settings are
 * brought together. The choice of slides is settled apart from the rest, because a range and a
 * custom show exclude each other.
 */
const COLORS = ['#e81123', '#ff8c00', '#fff100', '#00a651', '#0b5394', '#000000', '#ffffff']

/**
 * 'speaker' is the default: picking it stores undefined, and a missing type is shown as it.
 */
const TYPES = [
  { value: 'speaker', label: 'يقدّمه متحدث (ملء الشاشة)' },
  { value: 'window', label: 'يستعرضه فرد (في نافذة)' },
  { value: 'kiosk', label: 'يُستعرض في كشك (ملء الشاشة)' },
] as const

/**
 * 'timed' is the default: `useTimings` is false for 'manual' and otherwise undefined.
 */
const ADVANCES = [
  { value: 'manual', label: 'يدويًا' },
  { value: 'timed', label: 'باستخدام التوقيتات، إن وجدت' },
] as const

interface SettingsProps {
  show: ShowSettings
  change: (patch: ShowSettings) => void
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <fieldset>
    <legend>{tr(title)}</legend>
    {children}
  </fieldset>
)

function ColorRow(props: {
  label: string
  colors: string[]
  value: string
  onPick: (color: string) => void
}) {
  return (
    <div className="show-colors" role="group" aria-label={tr(props.label)} onKeyDownCapture={gridKeys}>
      <span>{tr(props.label)}</span>
      {props.colors.map(color => (
        <Swatch
          key={color}
          round
          worded
          color={color}
          current={props.value}
          onClick={() => props.onPick(color)}
        />
      ))}
    </div>
  )
}

/**
 * The laser row offers only the first five of `COLORS`, so the order there matters: black and
 * white stand last and are left out.
 */
function Options({ show, change }: SettingsProps) {
  // A kiosk show is drawn as looping, with the box locked, but `show.loop` itself is not touched.
  // Going back to another type brings the user's own choice back.
  const isKiosk = show.type === 'kiosk'
  // Gives each box its own handler. Unticking stores undefined, not false.
  const flag = (name: 'loop' | 'noNarration' | 'noAnimation') => (on: boolean) =>
    change({ [name]: on || undefined })
  return (
    <Section title="خيارات العرض">
      <fieldset disabled={isKiosk}>
        <CheckBox
          label="تكرار باستمرار حتى الضغط على Esc"
          value={isKiosk || !!show.loop}
          onChange={flag('loop')}
        />
      </fieldset>
      <CheckBox label="عرض بدون سرد" value={!!show.noNarration} onChange={flag('noNarration')} />
      <CheckBox label="عرض بدون حركات" value={!!show.noAnimation} onChange={flag('noAnimation')} />
      <ColorRow
        label="لون القلم:"
        colors={COLORS}
        value={show.penColor ?? PEN_COLOR}
        onPick={penColor => change({ penColor })}
      />
      <ColorRow
        label="لون مؤشر الليزر:"
        colors={COLORS.slice(0, 5)}
        value={show.laserColor ?? LASER_COLOR}
        onPick={laserColor => change({ laserColor })}
      />
    </Section>
  )
}

interface SlideNumberProps {
  label: string
  value: number
  count: number
  disabled: boolean
  onChange: (typed: number) => void
}

/** It shows what is typed until it is left, whatever the range makes of that. */
function SlideNumber({ label, value, count, disabled, onChange }: SlideNumberProps) {
  // Null means that nothing is being typed and `value` is shown. Without this, emptying the first
  // field to type another number would put a 1 there at once, since the draft never goes below 1.
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <input
      type="number"
      aria-label={tr(label)}
      min={1}
      max={count}
      disabled={disabled}
      value={typed ?? value}
      onChange={({ target }) => {
        setTyped(target.value)
        // Fractions are cut, so 2.7 counts as 2. An empty field gives 0, which both callers turn
        // into a number within their limits.
        onChange(Math.floor(Number(target.value)))
      }}
      onBlur={() => setTyped(null)}
    />
  )
}

function WhichSlides({
  show,
  change,
  count,
  customs,
}: SettingsProps & { count: number; customs: CustomShow[] }) {
  const name = useId()
  // The id of a show that has been removed finds nothing, and the choice falls back to the range
  // or to all slides.
  const custom = customs.find(({ id }) => id === show.custom)
  const which = custom ? 'custom' : show.range ? 'range' : 'all'
  // Without a range the fields show the whole deck. In a deck of 10, typing 25 or 0 as the end
  // gives 10.
  const { from, to } = show.range ?? { from: 1, to: count }
  // Both fields are cleared first and `patch` is spread last, so picking one way of choosing
  // slides drops the other.
  const radio = (value: typeof which, label: string, patch: ShowSettings) => (
    <label className="check">
      <input
        type="radio"
        name={name}
        checked={which === value}
        disabled={value === 'custom' && !customs.length}
        onChange={() => change({ range: undefined, custom: undefined, ...patch })}
      />
      {tr(label)}
    </label>
  )
  // The two number fields can be used only while the range is the chosen way.
  const number = { count, disabled: which !== 'range' }
  return (
    <Section title="عرض الشرائح">
      {radio('all', 'الكل', {})}
      <div className="show-row">
        {radio('range', 'من:', { range: { from: 1, to: count } })}
        <SlideNumber
          {...number}
          label="من:"
          value={from}
          onChange={typed => change({ range: { from: Math.max(1, typed), to } })}
        />
        {tr('إلى:')}
        <SlideNumber
          {...number}
          label="إلى:"
          value={to}
          onChange={typed => change({ range: { from, to: typed > 0 ? Math.min(count, typed) : count } })}
        />
      </div>
      <div className="show-row">
        {radio('custom', 'عرض مخصص:', { custom: customs[0]?.id })}
        <ChoiceInput
          label="عرض مخصص:"
          disabled={!custom}
          value={(custom ?? customs[0])?.id ?? ''}
          options={customs.map(({ id, name }) => ({ value: id, label: name, own: true }))}
          onChange={id => change({ custom: id })}
        />
      </div>
    </Section>
  )
}

export const SET_UP_SHOW_DIALOG: DialogEntry = {
  family: 'show',
  Dialog: function SetUpShowDialog({ controller: { deck, slides }, onClose }) {
    // Holds the settings as they were on opening, even if the deck changes meanwhile; `submit`
    // compares against them.
    const [seen] = useState(deck.show)
    const [show, setShow] = useState(seen)
    // Builds on the `show` of this render, so a control must send all its fields in one patch: a
    // second call in the same event would undo the first.
    const change = (patch: ShowSettings) => setShow({ ...show, ...patch })
    const submit = () => {
      const made = dialogResult(seen, show, deck.show)
      const { type, loop, noNarration, noAnimation, useTimings, penColor, laserColor } = made
      // Either a range or a custom show.
      const isSame = seen.custom === show.custom && sameValue(seen.range, show.range)
      // The range and the custom show are taken as a pair from one side. If the user changed
      // neither, both come from the deck as it is now; otherwise both come from the draft. Mixing
      // the sides could leave a range and a custom show set together.
      const { custom, range: ends } = isSame ? deck.show : show
      // Ends typed the wrong way round are put in order: 8 to 3 becomes 3 to 8. The comparison
      // must be numeric, because a plain `sort` would put 10 before 9.
      const [from, to] = [ends?.from ?? 1, ends?.to ?? 1].sort((a, b) => a - b)
      // Without a range this stays undefined, and the 1s filled in above go unused.
      const range = ends && { from, to }
      onClose()
      // The settings are named one by one, so a new one has to be added both here and where `made`
      // is taken apart, or it will not reach the deck.
      deck.setShow({ type, loop, noNarration, noAnimation, range, custom, useTimings, penColor, laserColor })
    }
    return (
      <Modal wide title="إعداد العرض" submit="موافق" onSubmit={submit} onClose={onClose}>
        <div className="show-setup">
          <Section title="نوع العرض">
            <RadioGroup
              label="نوع العرض"
              options={TYPES}
              value={show.type ?? 'speaker'}
              onChange={type => change({ type: type === 'speaker' ? undefined : type })}
            />
          </Section>
          <Options show={show} change={change} />
          <WhichSlides show={show} change={change} count={slides.length} customs={deck.customShows} />
          <Section title="تقدم الشرائح">
            <RadioGroup
              label="تقدم الشرائح"
              options={ADVANCES}
              value={show.useTimings === false ? 'manual' : 'timed'}
              onChange={how => change({ useTimings: how === 'manual' ? false : undefined })}
            />
          </Section>
        </div>
      </Modal>
    )
  },
}
