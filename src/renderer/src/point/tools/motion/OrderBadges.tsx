// The clicks at which each element is animated, shown beside it on the editing stage.

import { COMMA } from '../../../i18n'
import type { PointProps } from '../../commands'
import { stepNumbers } from '../../motion'
import { ANIMATION_PANE, ANIMATIONS_TAB } from './state'

/**
 * Places a badge up and left of each visible animated element while the Animations tab or the
 * animation pane is open, taking the numbers from stepNumbers and the highlight from cmd.curAnim.
 */
const OUTSET = 14 // stage px

export function OrderBadges({ controller: { slide, state }, cmd }: PointProps) {
  if (!slide || (state.tab !== ANIMATIONS_TAB && state.panel !== ANIMATION_PANE)) return null
  const steps = stepNumbers(slide)
  // An element can be animated and yet have no entry in steps; it then shows the bolt instead of
  // numbers.
  const animated = new Set(cmd.anims.map(({ el }) => el))
  const current = cmd.curAnim?.el
  return slide.els
    .filter(({ id, hide, kind }) => animated.has(id) && !hide && !(state.inkHidden && kind === 'ink'))
    .map(({ id, x, y }) => (
      <span
        key={id}
        className={id === current ? 'order-badge current' : 'order-badge'}
        style={{ left: x - OUTSET, top: y - OUTSET }}
        translate="no"
      >
        {steps.get(id)?.join(COMMA.trim()) ?? '⚡'}
      </span>
    ))
}
