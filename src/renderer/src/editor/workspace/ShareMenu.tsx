// Ways to hand the document to someone.

import { ChoiceMenu, Icon, Popover } from '../../ui'
import type { EditorActions } from '../actions'

/**
 * Offers the ways to share a document as a menu in a popover. The menu is drawn from WAYS, and a
 * pick closes the popover and then runs the entry with that value on the actions it was given.
 */
const WAYS = [
  {
    value: 'email',
    label: 'إرسال نسخة بالبريد الإلكتروني',
    run: ({ shareByEmail }: EditorActions) => shareByEmail(),
  },
  { value: 'save', label: 'حفظ نسخة على الجهاز', run: ({ saveAs }: EditorActions) => saveAs() },
] as const

export function ShareMenu({ actions }: { actions: EditorActions }) {
  return (
    <span className="rb-share">
      <Popover icon={<Icon name="share" size={16} />} label="مشاركة" showLabel>
        {close => (
          <ChoiceMenu
            options={WAYS}
            onPick={picked => {
              close()
              // Nothing waits for the result, and a value that is not in WAYS does nothing.
              void WAYS.find(({ value }) => value === picked)?.run(actions)
            }}
          />
        )}
      </Popover>
    </span>
  )
}
