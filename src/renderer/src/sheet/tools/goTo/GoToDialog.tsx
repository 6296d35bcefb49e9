// Go To: a reference or a defined name, typed or picked from those used before.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { type Hosted, type HostedProps, toolState, useController } from '../../commands'
import { namesOf } from '../../model/names'
import { ListBox, OkDialog, TextBox } from '../parts'

/**
 * GoToDialog is declared further down; function declarations are hoisted, so it can be used here
 * already.
 */
export const GO_TO_DIALOG: Hosted = { slot: 'editing', View: GoToDialog }

/** The latest first. */
const history = toolState(() => ({ texts: [] as string[] }))
/**
 * The thirteenth text drops off the end.
 */
const HISTORY_LENGTH = 12

function GoToDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const [text, setText] = useState('')
  const { texts } = history.get(ctl)
  // A key may carry a suffix after '@', which is cut off: 'Rate@2' is listed as 'Rate'. Keys that
  // differ only in the suffix give the same text twice, and the Set around the entries leaves one.
  const names = Object.keys(namesOf(ctl.book)).map(key => key.split('@')[0])

  // Reached both from the OK button, with the text trimmed, and by opening an entry of the list.
  const go = (target: string) => {
    // An invalid reference leaves the dialog open with its text, ready to be corrected, and stays
    // out of the history.
    if (!ctl.cmd.goToText(target)) {
      void ctl.dialogs.info('انتقال إلى', 'المرجع غير صالح.')
      return
    }
    // A Set keeps the first of equal items, so a target used before moves to the front: going to
    // C3 with A1, B2, C3 stored gives C3, A1, B2.
    history.set(ctl, { texts: [...new Set([target, ...texts])].slice(0, HISTORY_LENGTH) })
    onClose()
  }

  return (
    <OkDialog
      title="انتقال إلى"
      disabled={!text.trim()}
      onSubmit={() => go(text.trim())}
      onClose={onClose}
      actions={
        <button type="button" className="btn" onClick={() => ctl.cmd.editing.goSpecial()}>
          {tr('خاص…')}
        </button>
      }
    >
      <div className="field">
        <ListBox
          label="انتقال إلى"
          rows={7}
          entries={[...new Set([...texts, ...names])].map(value => ({ value, text: value }))}
          value={text}
          onChange={setText}
          onOpen={go}
        />
      </div>
      <TextBox label="المرجع" dir="ltr" autoFocus value={text} onChange={setText} />
    </OkDialog>
  )
}
