// The dialog in which a drawing is made, edited or signed, and where its result goes.

import { useState } from 'react'
import { type DrawingSpec, drawingWithChanges } from '../../../drawing'
import { DrawingDialog, SignDialog } from '../../../insertDialogs'
import { offerOrphan } from '../../../lib/orphans'
import { WAS_DELETED } from '../../../ui'
import type { DrawingRequest, PaneProps } from '../../actions'
import { lettersEditor } from '../notes/openNote'
import { askedPicture } from './askedPicture'
import { placeDrawing, selectedDrawing } from './insertion'

/**
 * Shows the dialog that fits the request's purpose and takes its result into the text. An
 * insertion goes to the editor that lettersEditor gives, while an edit or a signature replaces the
 * drawing the dialog was opened on. That drawing is remembered at the first render, since the
 * selection may move or vanish before the answer comes. If it is gone by then, the result is
 * offered as an orphan that can be put back.
 */
export function DrawingDialogs({
  editor,
  actions,
  request,
  onClose,
}: PaneProps & { request: DrawingRequest }) {
  const { spec, purpose } = request
  const [asked] = useState(() => askedPicture(editor))
  const onDone = (result: DrawingSpec) => {
    onClose()
    if (purpose === 'insert') return void placeDrawing(lettersEditor(editor), result)
    const change = () => {
      const now = selectedDrawing(editor)
      if (now) placeDrawing(editor, drawingWithChanges(spec, now, result), true)
      return !!now
    }
    const putBack = () => {
      if (asked.select()) change()
      else if (placeDrawing(editor, result)) asked.returned()
    }
    asked.select() // it loses the selection where others have made another line of its own
    if (!change()) offerOrphan(actions.ydoc, { message: WAS_DELETED, putBack })
  }
  if (purpose !== 'sign') {
    const notify = (message: string) => void actions.dialogs.info('مخطط', message)
    const isChange = purpose === 'edit'
    return <DrawingDialog spec={spec} isChange={isChange} onDone={onDone} onClose={onClose} notify={notify} />
  }
  if (spec.kind !== 'signature' && spec.kind !== 'esign') return null
  return <SignDialog spec={spec} onDone={onDone} onClose={onClose} />
}
