// Before a screen ends: its last edits are stored, or the person hears that they are not and may save a copy elsewhere.

import { type ReactNode, useCallback, useRef, useState } from 'react'
import { tr } from '../../i18n'
import { Frame } from '../../ui'
import type { OpenedDocument } from './openDocument'
import { UNSAVED } from './saveState'

type Answer = 'copy' | 'leave' | 'stay'

/** Asks for a place and writes a file there. True when it has; it tells its failures itself. */
export type SaveCopy = () => Promise<boolean>

/** `store` answers whether the screen may end. */
export function useStoring(
  document: OpenedDocument,
  saveCopy: SaveCopy,
): { store: () => Promise<boolean>; question: ReactNode } {
  const [asked, setAsked] = useState<{ settle: (answer: Answer) => void } | null>(null)
  const latest = useRef({ document, saveCopy })
  latest.current = { document, saveCopy }

  const store = useCallback(async () => {
    while (!(await latest.current.document.stored())) {
      const answer = await new Promise<Answer>(settle => setAsked({ settle }))
      setAsked(null)
      if (answer !== 'copy') return answer === 'leave'
      if (await latest.current.saveCopy()) break
    }
    return true
  }, [])

  return { store, question: asked && <UnsavedQuestion settle={asked.settle} /> }
}

function UnsavedQuestion({ settle }: { settle: (answer: Answer) => void }) {
  const title = tr('تعديلات غير محفوظة')
  return (
    <Frame label={title} onClose={() => settle('stay')} onSubmit={() => settle('copy')}>
      <h2>{title}</h2>
      <p>{tr(UNSAVED)}</p>
      <div className="modal-actions">
        <button type="submit" className="btn primary" autoFocus>
          {tr('حفظ نسخة في مكان آخر')}
        </button>
        <button type="button" className="btn" onClick={() => settle('leave')}>
          {tr('إغلاق بدون حفظ')}
        </button>
        <button type="button" className="btn" onClick={() => settle('stay')}>
          {tr('البقاء هنا')}
        </button>
      </div>
    </Frame>
  )
}
