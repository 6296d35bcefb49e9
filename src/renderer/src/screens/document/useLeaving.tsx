// Leaving a document: what was changed since it was opened or its file written is kept, or taken back on the person's
// word. Keeping offers to write the file as well. Of several windows that show the document, only the last one asks.

import { useCallback, useEffect, useRef, useState } from 'react'
import { isolate, tr, trWith } from '../../i18n'
import { APP_NAMES, currentApp, isUntitled, UNTITLED_TITLES } from '../../lib/apps'
import { setCloseGuard, setGiveWay } from '../../lib/closeGuard'
import type { DocStore } from '../../lib/docStore'
import { nameOfPath } from '../../lib/fileNames'
import { saveVersion } from '../../lib/serverClient'
import { BEFORE_LEAVING } from '../../lib/versionNames'
import { Frame, useDialogs } from '../../ui'
import type { DocumentFile, SaveEnd } from '../../ui/documentFile'
import type { OpenedDocument } from './openDocument'
import { type SaveCopy, useStoring } from './useStoring'
import type { DocumentWords } from './words'

type Answer = 'file' | 'save' | 'discard' | 'cancel'

interface Question {
  /** Declining to save deletes the document. */
  isNew: boolean
  /** The file that can take the changes. */
  target: string | null
  /** Its owner left it as it was the last time. */
  isApart: boolean
  /** The server can keep a version of how the document is now. */
  canKeep: boolean
  /** All was changed earlier, or in another window: it stays, and only the file is in question. */
  isOthers?: boolean
  busy?: boolean // that version is being kept
  settle: (answer: Answer) => void
}

interface LeavingOptions {
  document: OpenedDocument
  store: DocStore
  docId: string
  title: string
  words: DocumentWords
  file: DocumentFile
  /** Writes the document to the file. It tells its failures itself. */
  saveTo: (path: string) => Promise<SaveEnd>
  /** For when the document cannot be stored. */
  saveCopy: SaveCopy
  /** Puts into the document what is still being typed or recorded beside it. False when that needs the person first. */
  finish?: () => boolean | Promise<boolean>
  onClose: () => void
}

const FILE_STAYS = 'إذا اخترت «عدم الحفظ» يبقى الملف كما هو، وتبقى تغييراتك محفوظة هنا.'
const SOME_STAY = 'تعذّر التراجع عن بعض تغييراتك، فبقيت كما هي.'

/** `leave` ends the screen if the person agrees; the window's own close button asks the same. */
export function useLeaving(options: LeavingOptions) {
  const [question, setQuestion] = useState<Question | null>(null)
  const { info } = useDialogs()
  const latest = useRef(options)
  latest.current = options
  const { store: storeEdits, question: unsaved } = useStoring(options.document, options.saveCopy)
  /** Whether the file lacked changes before this sitting, and lacks them again once its changes are taken back. */
  const wasBehind = useRef(!!options.store.fileOf(options.docId)?.behind)

  const mayLeave = useCallback(async (): Promise<boolean> => {
    const { document, store, docId, file, saveTo, title, words } = latest.current
    if ((await latest.current.finish?.()) === false) return false
    await file.settled()
    const noteUnchanged = async () => {
      if (document.noteUnchanged())
        await store.noteFile(docId, { behind: !document.hasSaved && wasBehind.current })
    }
    if (await document.isUntouched(title)) {
      await remove(store, docId, document)
      return true
    }
    const isOwn = !!document.changes?.exist()
    const { saveState, autoSave } = document.getState()
    if (isOwn && autoSave && (await document.isShownElsewhere())) {
      await store.noteFile(docId, { behind: true, unasked: true })
      return storeEdits()
    }
    const { unasked, apart } = store.fileOf(docId) ?? {}
    const target = isOwn || (unasked && !apart) ? await file.target() : null
    if (!isOwn && (!target || (await document.isShownElsewhere()))) {
      await noteUnchanged()
      await document.stored() // nothing of this window's own is at stake
      return true
    }
    const isNew = await document.isNew()
    const isApart = !!apart
    let canKeep = !!words.keepsVersion && autoSave && saveState !== 'offline' && saveState !== 'failed'
    const ask = () =>
      new Promise<Answer>(settle =>
        setQuestion({ isNew, target, isApart, canKeep, isOthers: !isOwn, settle }),
      )
    let answer = await ask()
    if (answer === 'discard' && !isOwn) answer = 'save'
    if (answer === 'discard' && canKeep && !isNew) {
      setQuestion(asked => asked && { ...asked, busy: true })
      canKeep = await keepVersion(store, docId, document)
      if (!canKeep) answer = await ask() // decided once more, knowing that nothing is kept
    }
    setQuestion(null)
    if (answer === 'cancel') return false
    const written = answer === 'file' && (await saveTo(target!))
    if (written === 'cancelled') return false
    if (written) {
      await store.noteFile(docId, written === 'written' ? { apart: false } : { behind: true })
      return storeEdits()
    }
    if (answer === 'save') {
      await store.noteFile(docId, { behind: true, apart: !!target || isApart, unasked: false })
      return storeEdits()
    }
    // Asked once more: meanwhile someone else may have begun to write in it.
    if (isNew && (await document.isNew())) {
      await remove(store, docId, document)
      return true
    }
    await store.noteFile(docId, { unasked: false })
    if (document.changes?.takeBack() === false) await info('عدم الحفظ', SOME_STAY)
    else await noteUnchanged()
    await document.stored()
    return true
  }, [storeEdits, info])

  useEffect(() => setCloseGuard(mayLeave), [mayLeave])
  useEffect(
    () =>
      setGiveWay(async () => {
        const { document, store, docId, title } = latest.current
        if (await document.isUntouched(title)) await remove(store, docId, document)
        else if (document.changes?.happened()) await store.noteFile(docId, { unasked: true })
      }),
    [],
  )

  const leave = useCallback(async () => {
    if (await mayLeave()) latest.current.onClose()
  }, [mayLeave])

  return { mayLeave, leave, question: question ? <LeaveQuestion {...options} {...question} /> : unsaved }
}

/** The window may end with the answer: until then all must be noted. */
async function remove(store: DocStore, docId: string, document: OpenedDocument): Promise<void> {
  await document.discard()
  await store.remove(docId)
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

function LeaveQuestion(props: LeavingOptions & Question) {
  const { document, store, docId, title, words, isNew, target, isApart, canKeep, isOthers, busy, settle } =
    props
  const [toFile, setToFile] = useState(!isApart)
  const untitled = currentApp === 'pdf' ? '' : UNTITLED_TITLES[currentApp]
  const name = isUntitled(title) ? tr(untitled) : title.trim()
  const linked = target ?? store.fileOf(docId)?.path
  const { keepsVersion = 'لا يمكن استعادة ما غيّرته بعد ذلك.' } = words
  const kept = canKeep || !words.keepsVersion ? keepsVersion : 'لا يمكن الآن حفظ نسخة من وضعه الحالي.'
  const goesBack = document.hasSaved ? words.goesBackToSaved : words.goesBack
  const declined = isOthers ? tr(FILE_STAYS) : isNew ? tr(words.isDeleted) : `${tr(goesBack)} ${tr(kept)}`
  return (
    <Frame
      label={APP_NAMES[currentApp]}
      onClose={() => settle('cancel')}
      onSubmit={() => !busy && settle(target && toFile ? 'file' : 'save')}
    >
      <h2>{APP_NAMES[currentApp]}</h2>
      <p translate="no">{trWith('هل تريد حفظ التغييرات على «{0}»؟', isolate(name))}</p>
      {target && (
        <label className="leave-file" translate="no">
          <input type="checkbox" checked={toFile} onChange={event => setToFile(event.target.checked)} />
          <span>{trWith('كتابتها في الملف «{0}» أيضًا', isolate(nameOfPath(target)))}</span>
        </label>
      )}
      {linked && !(target && toFile) && (
        <p className="hint leave-apart" translate="no">
          {trWith(words.keptApart, isolate(nameOfPath(linked)))}
        </p>
      )}
      <p className="hint leave-note">{declined}</p>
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
