// The notice that a downloaded version waits to be installed, shown over every screen.

import { useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import { tr, trWith } from '../i18n'

/**
 * Learns of a ready version in two ways, by event and by asking once, and shows the notice until
 * it is put off. Without a bridge it draws nothing. Putting it off lasts while this component
 * stays mounted.
 */
export function UpdateNotice() {
  const [version, setVersion] = useState<string | null>(null)
  const [dismissed, setDismissed] = useState(false)

  useEffect(() => {
    const update = bridge?.update
    if (!update) return
    const stop = update.onReady(setVersion)
    // The listener is already in place, so a version it reported before this answer is kept over
    // the answer.
    update.state().then(
      ready => setVersion(known => known ?? ready),
      error => console.error('[update]', error),
    )
    return stop
  }, [])

  if (!version || dismissed) return null
  return (
    <div className="update-notice" role="status">
      <span>{trWith('نسخة جديدة ({0}) جاهزة، وتُثبَّت عند إغلاق البرنامج.', version)}</span>
      <button type="button" className="btn primary" onClick={() => void bridge?.update.install()}>
        {tr('إعادة التشغيل الآن')}
      </button>
      <button type="button" className="btn" onClick={() => setDismissed(true)}>
        {tr('لاحقًا')}
      </button>
    </div>
  )
}
