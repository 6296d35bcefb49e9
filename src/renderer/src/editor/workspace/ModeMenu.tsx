// Whether the document is changed, changed with every change tracked, or only read.

import { ChoiceMenu, Icon, type IconName, Popover } from '../../ui'
import type { EditorActions } from '../actions'

type Mode = 'edit' | 'review' | 'view'

const MODES: Record<Mode, { label: string; icon: IconName; choice: string }> = {
  edit: { label: 'تحرير', icon: 'pencil', choice: 'تحرير: تعديل المستند' },
  review: { label: 'مراجعة', icon: 'track', choice: 'مراجعة: تعقب التغييرات' },
  view: { label: 'عرض', icon: 'eye', choice: 'عرض: قراءة بدون تعديل' },
}

/**
 * In the order of the keys of MODES, which is thus the order in the menu.
 */
const CHOICES = (Object.keys(MODES) as Mode[]).map(value => ({ value, label: MODES[value].choice }))

/**
 * Viewing goes first: a document that is only read shows "view" even while its changes are
 * tracked.
 */
const modeOf = ({ viewing, tracking }: EditorActions): Mode =>
  viewing ? 'view' : tracking ? 'review' : 'edit'

/**
 * Viewing is set for each choice, so that the other two also end it. "view" itself leaves tracking
 * as it is.
 */
function setMode(actions: EditorActions, mode: Mode): void {
  actions.setViewing(mode === 'view')
  if (mode === 'edit' && actions.tracking) actions.setTracking('off')
  // Only where nothing is tracked yet; a tracking that is already on keeps its value and is not
  // set to "everyone".
  if (mode === 'review' && !actions.tracking) actions.setTracking('everyone')
}

export function ModeMenu({ actions }: { actions: EditorActions }) {
  const mode = modeOf(actions)
  const { label, icon } = MODES[mode]
  return (
    <Popover
      icon={<Icon name={icon} size={16} />}
      label={label}
      en={mode === 'edit' ? 'Editing' : undefined}
      showLabel
    >
      {close => (
        <ChoiceMenu
          options={CHOICES}
          current={mode}
          onPick={next => {
            // The mode is set before the menu closes.
            setMode(actions, next)
            close()
          }}
        />
      )}
    </Popover>
  )
}
