// Leaving a document: what was changed since it was opened is kept, or taken back on the person's word.

import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { isolate, tr, trWith } from '../../i18n'
import { APP_NAMES, currentApp, UNTITLED_TITLES } from '../../lib/apps'
import { setCloseGuard } from '../../lib/closeGuard'
import type { DocStore } from '../../lib/docStore'
import { saveVersion } from '../../lib/serverClient'
import { BEFORE_LEAVING } from '../../lib/versionNames'
import { Frame, useDialogs } from '../../ui'
import type { OpenedDocument } from './openDocument'
import { type SaveCopy, useStoring } from './useStoring'
import type { DocumentWords } from './words'

type Answer = 'save' | 'discard' | 'cancel'

interface Question {
  /** The server can keep a version of how the document is now. */
  canKeep: boolean
  busy?: boolean // that version is being kept
  settle: (answer: Answer) => void
}

interface LeavingOptions {
  document: OpenedDocument
  store: DocStore
  docId: string
  title: string
  words: DocumentWords
  /** Made for this screen: declining to save deletes it. */
  fresh: boolean
  /** Puts into the document what is still being typed beside it. False when that needs the person first. */
  finish?: () => boolean
  /** Writes the file once more that this screen last saved to, if there is one. It tells its failures itself. */
  saveAgain: () => Promise<unknown>
  /** For when the document cannot be stored. */
  saveCopy: SaveCopy
  onClose: () => void
}

const SOME_STAY = 'تعذّر التراجع عن بعض تغييراتك، فبقيت كما هي.'

/** `leave` ends the screen if the person agrees; the window's own close button asks the same. */
export function useLeaving(options: LeavingOptions): { leave: () => Promise<void>; question: ReactNode } {
  const [question, setQuestion] = useState<Question | null>(null)
  const { info } = useDialogs()
  const latest = useRef(options)
  latest.current = options
  const { store: storeEdits, question: unsaved } = useStoring(options.document, options.saveCopy)

  const confirmLeave = useCallback(async (): Promise<boolean> => {
    const { document, store, docId, fresh, saveAgain } = latest.current
    if (latest.current.finish?.() === false) return false
    if (!document.changes?.exist()) {
      await document.stored() // nothing of this window's own is at stake
      return true
    }
    const { saveState, autoSave } = document.getState()
    let canKeep = autoSave && saveState !== 'offline' && saveState !== 'failed'
    const ask = () => new Promise<Answer>(settle => setQuestion({ canKeep, settle }))
    let answer = await ask()
    if (answer === 'discard' && canKeep && !fresh) {
      setQuestion(asked => asked && { ...asked, busy: true })
      canKeep = await keepVersion(store, docId, document)
      if (!canKeep) answer = await ask() // decided once more, knowing that nothing is kept
    }
    setQuestion(null)
    if (answer === 'cancel') return false
    if (answer === 'save') {
      await saveAgain()
      return storeEdits()
    }
    if (fresh) {
      document.discarded = true
      store.remove(docId)
      return true
    }
    if (document.changes?.takeBack() === false) await info('عدم الحفظ', SOME_STAY)
    await document.stored()
    return true
  }, [storeEdits, info])

  useEffect(() => setCloseGuard(confirmLeave), [confirmLeave])

  const leave = useCallback(async () => {
    if (await confirmLeave()) latest.current.onClose()
  }, [confirmLeave])

  return { leave, question: question ? <LeaveQuestion {...options} {...question} /> : unsaved }
}

async function keepVersion(store: DocStore, docId: string, document: OpenedDocument): Promise<boolean> {
  try {
    if (!(await document.saved())) return false
    return await saveVersion(store.session, docId, BEFORE_LEAVING)
  } catch (error) {
    console.error('[versions]', error)
    return false
  }
}

function LeaveQuestion({ title, words, fresh, canKeep, busy, settle }: LeavingOptions & Question) {
  const untitled = currentApp === 'pdf' ? '' : UNTITLED_TITLES[currentApp]
  const name = title.trim() && title.trim() !== untitled ? title.trim() : tr(untitled)
  const kept = canKeep
    ? 'تُحفظ أولًا نسخة من وضعه الحالي في سجل النسخ.'
    : 'لا يمكن الآن حفظ نسخة من وضعه الحالي.'
  return (
    <Frame
      label={APP_NAMES[currentApp]}
      onClose={() => settle('cancel')}
      onSubmit={() => !busy && settle('save')}
    >
      <h2>{APP_NAMES[currentApp]}</h2>
      <p translate="no">{trWith('هل تريد حفظ التغييرات على «{0}»؟', isolate(name))}</p>
      <p className="hint leave-note">
        {fresh ? tr(words.isDeleted ?? '') : `${tr(words.goesBack ?? '')} ${tr(kept)}`}
      </p>
      <div className="modal-actions">
        <button type="submit" className="btn primary" autoFocus disabled={busy}>
          {tr('حفظ')}
        </button>
        <button type="button" className="btn" disabled={busy} onClick={() => settle('discard')}>
          {tr('عدم الحفظ')}
        </button>
        <button type="button" className="btn" disabled={busy} onClick={() => settle('cancel')}>
          {tr('إلغاء')}
        </button>
      </div>
    </Frame>
  )
}
