// The animation pane: the current slide's animations in playing order, on one scale of time.

import { Fragment } from 'react'
import { isolate, tr, trWith } from '../../../i18n'
import { Icon, IconButton, PaneHead } from '../../../ui'
import type { PointProps } from '../../commands'
import type { SlideAnimation, SlideData } from '../../model'
import { animInfo, pointWords, sequence, type TimedAnimation, timing, triggers } from '../../motion'
import { elName } from '../../structure'
import { canMove, StartChoice } from './controls'

/**
 * Draws the list of animations with their time bars, and the tools above and below it.
 * AnimationPane reads the slide, its animations and the current one from cmd, and renders Rows
 * when there is something to list. Rows gets the click groups and then the trigger groups from
 * timedGroups, takes the latest end as the common scale, and lets barOf turn times into
 * percentages. No state is kept here: a press calls a command on cmd, and the rows show the result
 * when they render again.
 */
const MOVES = [
  { dir: -1, icon: 'chevron-up', label: 'تحريك للأمام' },
  { dir: 1, icon: 'chevron-down', label: 'تحريك للخلف' },
] as const
const NARROWEST = 3 // percent of the track

/**
 * A group has either a step or a trigger: the step numbers its first row, the trigger gives it a
 * heading.
 */
interface TimedGroup {
  timed: TimedAnimation[]
  step?: number // 0 plays by itself
  trigger?: string
}

/**
 * When the sequence starts by itself, the first group gets step 0 and the first click is 1;
 * otherwise counting starts at 1. Three groups are thus 0, 1, 2 or 1, 2, 3. Rows leaves a step of
 * 0 blank.
 */
function timedGroups(slide: SlideData): TimedGroup[] {
  const { groups, auto } = sequence(slide)
  return [
    ...groups.map((group, index) => ({ timed: timing(group), step: auto ? index : index + 1 })),
    ...Array.from(triggers(slide), ([trigger, group]) => ({ timed: timing(group), trigger })),
  ]
}

function barOf({ anim, at }: TimedAnimation, scale: number) {
  // A duration of 0 counts as 0.05 seconds, and the floor keeps short bars visible: 0.1 s on a
  // scale of 10 s would be 1%, and becomes 3%.
  const width = Math.max(NARROWEST, (100 * (anim.dur || 0.05)) / scale)
  // The start is held back so that a widened bar stays inside the track: at 9.9 s of 10 s it would
  // start at 99%, but a 3% bar starts at 97%.
  return { insetInlineStart: `${Math.min(100 - width, (100 * at) / scale)}%`, width: `${width}%` }
}

function Rows({ slide, cmd }: { slide: SlideData } & Pick<PointProps, 'cmd'>) {
  const groups = timedGroups(slide)
  // The floor of 1 keeps barOf from dividing by 0 when all ends are 0.
  const scale = Math.max(1, ...groups.flatMap(({ timed }) => timed.map(({ end }) => end)))
  // Several rows can be current together, since the points of a list may be changed as one run.
  const current = cmd.curAnims.map(({ id }) => id)
  const nameOf = (id: string) => {
    const el = slide.els.find(el => el.id === id)
    return el ? elName(el, slide.els) : ''
  }
  const wordsOf = (anim: SlideAnimation) =>
    pointWords(
      anim,
      slide.els.find(({ id }) => id === anim.el),
    )
  // The key comes from the first animation, so a group must hold at least one.
  return groups.map(({ timed, step, trigger }) => (
    <Fragment key={timed[0].anim.id}>
      {trigger && <h3 className="menu-title">{trWith('المشغّل: {0}', isolate(nameOf(trigger)))}</h3>}
      {timed.map((entry, index) => {
        const { id, el, type, effect } = entry.anim
        return (
          <button
            key={id}
            type="button"
            className="pane-row anim-row"
            data-type={type}
            aria-current={current.includes(id)}
            onClick={() => cmd.chooseAnimation(id)}
          >
            <span className="anim-step">{index === 0 && step ? step : ''}</span>
            <span className="anim-dot" />
            <span className="anim-name">
              <bdi translate="no">{wordsOf(entry.anim) || nameOf(el)}</bdi>
              <small>{tr(animInfo(effect)?.label ?? effect)}</small>
            </span>
            <span className="anim-track">
              <span style={barOf(entry, scale)} />
            </span>
          </button>
        )
      })}
    </Fragment>
  ))
}

export function AnimationPane({ cmd, onClose }: PointProps & { onClose: () => void }) {
  const { slide, anims, curAnim } = cmd
  return (
    <aside className="side-pane" aria-label={tr('جزء الحركة')}>
      <PaneHead title="جزء الحركة" icon="animation" onClose={onClose} />
      <div className="anim-tools">
        <button
          type="button"
          className="btn"
          disabled={!anims.length}
          onClick={() => cmd.previewAnims(curAnim?.id)}
        >
          <Icon name="play" size={16} />
          {tr(curAnim ? 'تشغيل من' : 'تشغيل الكل')}
        </button>
        {MOVES.map(({ dir, icon, label }) => (
          <IconButton
            key={dir}
            icon={icon}
            name={tr(label)}
            title={tr(label)}
            disabled={!canMove(cmd, dir)}
            onClick={() => cmd.moveAnimation(dir)}
          />
        ))}
      </div>
      <div className="pane-body">
        {slide && anims.length ? (
          <Rows slide={slide} cmd={cmd} />
        ) : (
          <p className="hint">{tr('لا توجد حركات على هذه الشريحة. حدّد عنصرًا واختر حركة.')}</p>
        )}
      </div>
      {curAnim && (
        <div className="anim-tools foot">
          <StartChoice cmd={cmd} />
          <IconButton
            icon="trash"
            name={tr('إزالة الحركة')}
            title={tr('إزالة الحركة')}
            onClick={cmd.removeAnimation}
          />
        </div>
      )}
    </aside>
  )
}
