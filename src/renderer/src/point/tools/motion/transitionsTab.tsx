// The Transitions tab.

import { tr } from '../../../i18n'
import { Btn, CheckBox, type Choice, ChoiceInput, FieldRow, Group, Icon, Popover } from '../../../ui'
import type { PointCommands, PointProps, RibbonTab } from '../../commands'
import {
  hasMotion,
  infoOf,
  isSoundFile,
  MAIN_TRANSITIONS,
  SOUNDS,
  TRANSITION_LIST,
  type TransitionInfo,
} from '../../motion'
import { closing } from '../pickers'
import { EffectOptions, lasting, SecondsInput, waiting } from './controls'
import { TransitionIcon } from './glyphs'

/**
 * Upper bound in seconds for the duration field.
 */
const LONGEST = 59.99
/**
 * The seconds of 24 hours, the upper bound for the wait before an automatic advance.
 */
const DAY = 86_400

// A file is too long to be the value of an entry, so one that no sound has stands for it.
const OWN_FILE = ':file'
/**
 * A command among the values: SoundChoice catches it and opens the file picker, so it never
 * reaches setSound.
 */
const CHOOSE_FILE = ':choose'
/**
 * The empty value matches a slide without a sound, and setSound turns it into the removal of the
 * field.
 */
const BUILT_IN: Choice<string>[] = [
  { value: '', label: '[بلا صوت]' },
  ...SOUNDS.map(({ id, label, en }) => ({ value: id, label, en })),
]

/**
 * The button is disabled under the same hasMotion test that previewTransition makes before it
 * starts.
 */
function PreviewGroup({ cmd }: PointProps) {
  return (
    <Group title="معاينة">
      <Btn
        large
        icon={<Icon name="play" />}
        label="معاينة"
        disabled={!hasMotion(cmd.slide?.transition)}
        onClick={() => cmd.previewTransition()}
      />
    </Group>
  )
}

/**
 * The kind in use is looked up through infoOf even when the slide has no transition, so `current`
 * also supplies the options shown beside the gallery.
 */
function GalleryGroup({ cmd }: PointProps) {
  const transition = cmd.slide?.transition
  const current = infoOf(transition?.kind)
  // Builds both the row and the popover's grid. Both compare with the same current.id, so a
  // transition that stands in both lists is marked in both.
  const buttons = (list: readonly TransitionInfo[], onPick: (kind: string) => void) =>
    list.map(({ id, label }) => (
      <Btn
        key={id}
        large
        icon={<TransitionIcon kind={id} />}
        label={label}
        active={id === current.id}
        onClick={() => onPick(id)}
      />
    ))
  return (
    <Group title="الانتقال إلى هذه الشريحة">
      <div className="motion-row">{buttons(MAIN_TRANSITIONS, cmd.setTransition)}</div>
      <Popover compact icon={<Icon name="chevron-down" size={11} />} label="المزيد من الانتقالات">
        {close => (
          <div className="motion-grid transitions">
            {buttons(TRANSITION_LIST, closing(close, cmd.setTransition))}
          </div>
        )}
      </Popover>
      <EffectOptions opts={current.opts} current={transition?.opt} onPick={cmd.setTransitionOpt} />
    </Group>
  )
}

function SoundChoice({ cmd }: { cmd: PointCommands }) {
  // No slide and no sound both read as the empty value, which selects the first entry.
  const sound = cmd.slide?.transition?.sound ?? ''
  // The extra entry exists only while the slide's sound is a file; without it the field would have
  // no option for its value.
  const own = isSoundFile(sound) ? [{ value: OWN_FILE, label: 'صوت آخر' }] : []
  // A built-in sound is shown by its own id, and a data address as ':file'. The value comes from
  // the slide, so starting the picker and cancelling it leaves the choice as it was.
  return (
    <ChoiceInput
      label="صوت الانتقال"
      options={[...BUILT_IN, ...own, { value: CHOOSE_FILE, label: 'صوت آخر...' }]}
      value={own.length ? OWN_FILE : sound}
      onChange={value => (value === CHOOSE_FILE ? cmd.chooseSound() : cmd.setSound(value))}
    />
  )
}

/**
 * Reads all values from the slide's transition and writes each through its own command. The
 * duration is blank for a slide without motion, since there is nothing to time.
 */
function TimingGroup({ cmd }: PointProps) {
  const transition = cmd.slide?.transition
  // Absence means different things for the two: without `click` the box is ticked, without `after`
  // it is not. An `after` of 0 counts as ticked, because the test is against undefined. Ticking
  // starts at 0 and unticking sends null, which removes the field. Entering seconds also ticks the
  // box, as it sets the same field.
  const { click, after } = transition ?? {}
  return (
    <Group title="التوقيت">
      <div className="motion-fields">
        <FieldRow label="الصوت:">
          <SoundChoice cmd={cmd} />
        </FieldRow>
        <FieldRow label="المدة:">
          <SecondsInput
            label="المدة"
            value={hasMotion(transition) ? transition.dur : undefined}
            step={0.25}
            read={lasting(LONGEST)}
            onChange={cmd.setDuration}
          />
        </FieldRow>
        <Btn
          showLabel
          icon={<Icon name="copy" size={16} />}
          label="تطبيق على الكل"
          onClick={cmd.transitionToAll}
        />
      </div>
      <div className="motion-column">
        <span>{tr('التقدم إلى الشريحة')}</span>
        <CheckBox
          label="عند النقر بالماوس"
          value={click !== false}
          onChange={click => cmd.setAdvance({ click })}
        />
        <div className="motion-after">
          <CheckBox
            label="بعد:"
            value={after !== undefined}
            onChange={on => cmd.setAdvance({ after: on ? 0 : null })}
          />
          <SecondsInput
            label="بعد ثوانٍ"
            value={after ?? 0}
            step={0.5}
            read={waiting(DAY)}
            onChange={after => cmd.setAdvance({ after })}
          />
        </div>
      </div>
    </Group>
  )
}

/**
 * The groups keep no state of their own; each works out what it shows from cmd.slide when it
 * renders.
 */
export const TRANSITIONS_RIBBON_TAB: RibbonTab = {
  label: 'انتقالات',
  groups: [PreviewGroup, GalleryGroup, TimingGroup],
}
