// The dialog in which a drawing is made, edited or signed, and where its result goes.

import { type DrawingSpec, drawingWithChanges } from '../../../drawing'
import { DrawingDialog, SignDialog } from '../../../insertDialogs'
import { IS_GONE } from '../../../ui'
import type { DrawingRequest, PaneProps } from '../../actions'
import { lettersEditor } from '../notes/openNote'
import { placeDrawing, selectedDrawing } from './insertion'

export function DrawingDialogs({
  editor,
  actions,
  request,
  onClose,
}: PaneProps & { request: DrawingRequest }) {
  const { spec, purpose } = request
  const onDone = (result: DrawingSpec) => {
    onClose()
    if (purpose === 'insert') return void placeDrawing(lettersEditor(editor), result)
    const now = selectedDrawing(editor)
    if (now) placeDrawing(editor, drawingWithChanges(spec, now, result), true)
    else actions.toast(IS_GONE)
  }
  if (purpose !== 'sign') {
    const notify = (message: string) => void actions.dialogs.info('مخطط', message)
    const isChange = purpose === 'edit'
    return <DrawingDialog spec={spec} isChange={isChange} onDone={onDone} onClose={onClose} notify={notify} />
  }
  if (spec.kind !== 'signature' && spec.kind !== 'esign') return null
  return <SignDialog spec={spec} onDone={onDone} onClose={onClose} />
}
