// The places where dialogs, panes and the waiting sign appear.

import { useCallback } from 'react'
import { tr } from '../../i18n'
import { useGivingUp } from '../../ui'
import { type Hosted, useController, useWatch } from '../commands'

export function Slots({ list }: { list: readonly Hosted<any>[] }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: the lists never change
  return list.map((hosted, index) => <Slot key={index} hosted={hosted} />)
}

function Slot({ hosted }: { hosted: Hosted<any> }) {
  const ctl = useController()
  const open = useWatch(({ state }) => (ctl.isShown(hosted) ? state.slots[hosted.slot] : undefined))
  const turn = open?.turn
  // What has been replaced by another one in its slot does not close that.
  const onClose = useCallback(() => {
    if (ctl.state.slots[hosted.slot]?.turn === turn) ctl.hide(hosted)
  }, [ctl, hosted, turn])
  return open && <hosted.View key={turn} args={open.args} onClose={onClose} />
}

export function WaitingSign() {
  const isBusy = useWatch(({ state }) => state.busy > 0)
  const progress = useWatch(({ state }) => state.progress)
  useGivingUp(isBusy ? progress?.cancel : undefined)
  if (!isBusy) return null
  return (
    <div className="sheet-waiting">
      <span aria-hidden="true" />
      <p role="status">{tr('جارٍ العمل…')}</p>
      {progress && (
        <>
          <progress max={100} value={progress.percent} aria-label={tr('جارٍ العمل…')} />
          <button type="button" className="btn" onClick={progress.cancel}>
            {tr('إلغاء')}
          </button>
        </>
      )}
    </div>
  )
}
