// The Animations tab.

import { tr } from '../../../i18n'
import { Btn, ChoiceMenu, FieldRow, Group, Icon, Popover } from '../../../ui'
import type { PointProps, RibbonTab } from '../../commands'
import { ANIM_LIST, type AnimInfo, animInfo, MAIN_ANIMS, TYPE_LABELS } from '../../motion'
import { closing, MenuDrop, MenuItem } from '../pickers'
import { canMove, EffectOptions, lasting, SecondsInput, StartChoice, waiting } from './controls'
import { AnimIcon } from './glyphs'
import { ANIMATION_PANE, ANIMATIONS_TAB } from './state'

/**
 * Builds the ribbon groups for previewing, picking, adding and timing animations. The groups hold
 * no state of their own: they read the current animation from cmd, disable what needs one when it
 * is missing, and pass choices back as commands. EffectButtons serves both the short row of main
 * effects and the full grid, and AnimGrid serves both changing an effect and adding one, which
 * differ in the command given as onPick.
 */
const LONGEST = 59

/**
 * Leaving out current means that no button is marked, as in the grid for adding.
 */
interface PickProps {
  current?: string
  disabled?: boolean
  onPick: (effect: string) => void
}

function EffectButtons({ effects, current, disabled, onPick }: PickProps & { effects: readonly AnimInfo[] }) {
  return effects.map(({ id, type, label }) => (
    <Btn
      key={id}
      large
      icon={<AnimIcon type={type} />}
      label={label}
      active={id === current}
      disabled={disabled}
      onClick={() => onPick(id)}
    />
  ))
}

/**
 * The sections follow the order of TYPE_LABELS, and an effect appears only if its type has an
 * entry there. The remaining props go unchanged to the buttons of each section.
 */
function AnimGrid(props: PickProps) {
  return (
    <div className="anim-grid">
      {Object.entries(TYPE_LABELS).map(([type, label]) => (
        <section key={type} aria-label={tr(label)}>
          <h3 className="menu-title">{tr(label)}</h3>
          <div className="motion-grid">
            <EffectButtons effects={ANIM_LIST.filter(effect => effect.type === type)} {...props} />
          </div>
        </section>
      ))}
    </div>
  )
}

/**
 * Unlike the pane's button, this one passes no id, so the main sequence plays from its start
 * whatever is current.
 */
function PreviewGroup({ cmd }: PointProps) {
  return (
    <Group title="معاينة">
      <MenuDrop large icon={<Icon name="play" />} label="معاينة" disabled={!cmd.anims.length}>
        {close => (
          <>
            <MenuItem label="معاينة" close={close} onClick={() => cmd.previewAnims()} />
            <MenuItem
              label="معاينة تلقائية"
              checked={cmd.autoPreview}
              close={close}
              onClick={() => cmd.setAutoPreview(!cmd.autoPreview)}
            />
          </>
        )}
      </MenuDrop>
    </Group>
  )
}

/**
 * A pick here goes to setAnimation, which changes the current animation and creates one only for
 * an element that has none. The popover closes through closing, while the buttons in the row call
 * the command directly.
 */
function GalleryGroup({ cmd }: PointProps) {
  const { curAnim } = cmd
  // The test is for a selected element and not for a current animation, since an element without
  // one must be able to get its first.
  const disabled = !cmd.selectedEl
  return (
    <Group title="حركة">
      <div className="motion-row">
        <Btn
          large
          icon={<AnimIcon />}
          label="بلا"
          active={!curAnim}
          disabled={disabled}
          onClick={() => cmd.setAnimation('none')}
        />
        <EffectButtons
          effects={MAIN_ANIMS}
          current={curAnim?.effect}
          disabled={disabled}
          onPick={cmd.setAnimation}
        />
      </div>
      <Popover
        compact
        icon={<Icon name="chevron-down" size={11} />}
        label="المزيد من الحركات"
        disabled={disabled}
      >
        {close => <AnimGrid current={curAnim?.effect} onPick={closing(close, cmd.setAnimation)} />}
      </Popover>
      <EffectOptions
        opts={curAnim && animInfo(curAnim.effect)?.opts}
        current={curAnim?.opt}
        onPick={cmd.setAnimOpt}
      />
    </Group>
  )
}

function AdvancedGroup({ cmd }: PointProps) {
  // The painter's button stays enabled while it is armed, even with no current animation. Arming
  // empties the selection, which can leave none, and the button must still be able to switch the
  // painter off.
  const { curAnim, animPainterOn } = cmd
  return (
    <Group title="حركة متقدمة">
      <Popover large icon={<AnimIcon type="entr" plus />} label="إضافة حركة" disabled={!cmd.selectedEl}>
        {close => <AnimGrid onPick={closing(close, cmd.addAnimation)} />}
      </Popover>
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="animation" size={16} />}
          label="جزء الحركة"
          isOpen={cmd.panel === ANIMATION_PANE}
          onClick={() => cmd.showPanel(ANIMATION_PANE)}
        />
        <Popover showLabel icon={<Icon name="flash-fill" size={16} />} label="المشغّل" disabled={!curAnim}>
          {close => (
            <>
              <h3 className="menu-title">{tr('عند النقر على')}</h3>
              <ChoiceMenu
                options={cmd.triggerTargets.map(({ id, name, ar }) => ({
                  value: id,
                  label: name,
                  ar,
                  own: true,
                }))}
                current={curAnim?.trigger}
                onPick={id => closing(close, cmd.setTrigger)(id)}
              />
              <MenuItem
                label="عند النقر (بدون مشغّل)"
                disabled={!curAnim?.trigger}
                close={close}
                onClick={() => cmd.setTrigger(null)}
              />
            </>
          )}
        </Popover>
        <Btn
          showLabel
          icon={<Icon name="painter" size={16} />}
          label="نسخ الحركة"
          isTool
          active={animPainterOn}
          disabled={!curAnim && !animPainterOn}
          onClick={cmd.animPainter}
        />
      </div>
    </Group>
  )
}

/**
 * With no current animation the values are undefined, which disables both fields. The two readers
 * treat entries differently: a duration of 0 is ignored and 0.333 becomes 0.33, while a delay of 0
 * is accepted and its decimals are not rounded. Both are capped, so 75 becomes 59.
 */
function TimingGroup({ cmd }: PointProps) {
  const { curAnim } = cmd
  return (
    <Group title="التوقيت">
      <div className="motion-fields">
        <FieldRow label="البدء:">
          <StartChoice cmd={cmd} />
        </FieldRow>
        <FieldRow label="المدة:">
          <SecondsInput
            label="مدة الحركة"
            value={curAnim?.dur}
            step={0.25}
            read={lasting(LONGEST)}
            onChange={dur => cmd.setAnimTiming({ dur })}
          />
        </FieldRow>
        <FieldRow label="التأخير:">
          <SecondsInput
            label="تأخير الحركة"
            value={curAnim?.delay}
            step={0.25}
            read={waiting(LONGEST)}
            onChange={delay => cmd.setAnimTiming({ delay })}
          />
        </FieldRow>
      </div>
      <div className="motion-column">
        <span>{tr('إعادة ترتيب الحركة')}</span>
        <Btn
          showLabel
          icon={<Icon name="chevron-up" size={16} />}
          label="تحريك للأمام"
          disabled={!canMove(cmd, -1)}
          onClick={() => cmd.moveAnimation(-1)}
        />
        <Btn
          showLabel
          icon={<Icon name="chevron-down" size={16} />}
          label="تحريك للخلف"
          disabled={!canMove(cmd, 1)}
          onClick={() => cmd.moveAnimation(1)}
        />
      </div>
    </Group>
  )
}

/**
 * OrderBadges compares state.tab with the same constant that is the label here, so the two must
 * keep sharing it.
 */
export const ANIMATIONS_RIBBON_TAB: RibbonTab = {
  label: ANIMATIONS_TAB,
  groups: [PreviewGroup, GalleryGroup, AdvancedGroup, TimingGroup],
}
