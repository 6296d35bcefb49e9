// Leaving a document: what was changed since it was opened or its file written is kept, or taken back on the person's
// word. Keeping offers to write the file as well. `waysOut.ts` says when there is something to ask.

import { useCallback, useEffect, useRef, useState } from 'react'
import { isolate, tr, trWith } from '../../i18n'
import { APP_NAMES, currentApp, isUntitled, UNTITLED_TITLES } from '../../lib/apps'
import { mayLeave, setCloseGuard } from '../../lib/closeGuard'
import type { DocStore } from '../../lib/docStore'
import { furtherBehind } from '../../lib/fileLinks'
import { nameOfPath } from '../../lib/fileNames'
import { takeBackTelling } from '../../lib/leaving'
import { orphansOf } from '../../lib/orphans'
import { saveVersion } from '../../lib/serverClient'
import { BEFORE_LEAVING } from '../../lib/versionNames'
import { type Dialogs, Frame, useDialogs } from '../../ui'
import type { DocumentFile, SaveEnd } from '../../ui/documentFile'
import { settleCards } from './lettingGo'
import type { OpenedDocument } from './openDocument'
import { UNSAVED } from './saveState'
import { type WayOut, wayOut } from './waysOut'
import type { DocumentWords } from './words'

type Answer = 'file' | 'save' | 'discard' | 'cancel'

interface Question {
  about: WayOut
  /** Declining to save deletes the document. */
  isNew: boolean
  /** The file that can take the changes. */
  target: string | null
  /** The server can keep a version of how the document is now. */
  canKeep: boolean
  /** The file could not be written just now: leaving without it takes no more than Save. */
  hasFailed: boolean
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
  /** For when the document cannot be stored: asks for a place and writes a file there. True when it has. */
  saveCopy: () => Promise<boolean>
  /** Puts into the document what is still being typed or recorded beside it. False when that needs the person first. */
  finish?: () => boolean | Promise<boolean>
  onClose: () => void
}

const FILE_STAYS = 'إذا اخترت «عدم الحفظ» يبقى الملف كما هو، وتبقى تغييراتك محفوظة هنا.'
const OTHERS_STAY = {
  opened: 'إذا اخترت «عدم الحفظ» يبقى ما كتبه غيرك، ويُتراجع عن تغييراتك وحدها منذ فتحه.',
  saved: 'إذا اخترت «عدم الحفظ» يبقى ما كتبه غيرك، ويُتراجع عن تغييراتك وحدها منذ آخر حفظ في ملفه.',
}
const SOME_STAY = 'تعذّر التراجع عن بعض تغييراتك، فبقيت كما هي.'
const NOT_NOTED =
  'تعذّر تسجيل ذلك، وقد يكون القرص ممتلئًا. إذا أغلقت الآن فقد تجد ما لم ترد حفظه عند الفتح التالي. أفرغ بعض المساحة أولًا.'

/** `leave` ends the screen if the person agrees; the window's own close button asks the same. */
export function useLeaving(options: LeavingOptions) {
  const [question, setQuestion] = useState<Question | null>(null)
  const dialogs = useDialogs()
  const latest = useRef(options)
  latest.current = options
  /** What the file lacked before this sitting, and lacks again once its changes are taken back. */
  const before = useRef(options.store.fileOf(options.docId)?.behind)

  /** What there is to ask. From then on the file's link says what it lacks, however the screen ends. */
  const find = useCallback(async () => {
    const { document, store, docId, file, title } = latest.current
    const earlier = document.hasSaved ? undefined : before.current
    const { changes } = document
    const isAsMade = await document.isAsMade(title)
    // What was in a new document, and a slip has emptied, nobody could find again. One from a file is there as it was.
    const isAtStake = isAsMade && !store.fileOf(docId)
    const isChanged = !!changes && (changes.exist() || (isAtStake && changes.happened()))
    const isUndone = !isChanged && document.getState().edited === 'here'
    const edited = document.noteEdited(isChanged)
    await store.noteBehind(docId, behind =>
      furtherBehind(isUndone && behind === 'here' ? earlier : behind, edited),
    )
    const target = await file.target()
    const behind = store.fileOf(docId)?.behind
    const isWhole = !isChanged || document.getState().autoSave // other windows have what was changed here
    const way = wayOut({
      isUntouched: !isChanged && isAsMade,
      isChanged,
      isShownElsewhere: isWhole && (await document.isShownElsewhere()),
      behind: target ? behind : undefined,
    })
    return { way, isChanged, earlier, target }
  }, [])

  const look = useCallback(async () => {
    const found = await find()
    const { way, isChanged } = found
    const { document, store, docId } = latest.current
    if (way === 'delete') await remove(store, docId, document)
    if (way === 'keep' && isChanged) await store.noteBehind(docId, behind => furtherBehind(behind, 'left'))
    return found
  }, [find])

  const ask = useCallback(async (): Promise<boolean> => {
    const { document, store, docId, file, saveTo, words } = latest.current
    const keep = () => storeEdits(latest.current, dialogs)
    if ((await latest.current.finish?.()) === false || !(await settleCards(document.ydoc, dialogs)))
      return false
    await file.settled()
    const { way, isChanged, earlier, target } = await look()
    if (way === 'delete') return true
    if (way === 'keep') return isChanged ? keep() : document.stored().then(() => true) // else nothing is at stake
    const isNew = await document.isNew()
    const { saveState, autoSave } = document.getState()
    let canKeep = !!words.keepsVersion && autoSave && saveState !== 'offline' && saveState !== 'failed'
    let hasFailed = false
    const answered = () =>
      new Promise<Answer>(settle => setQuestion({ about: way, isNew, target, canKeep, hasFailed, settle }))
    const decided = async () => {
      let answer = await answered()
      if (answer === 'discard' && way === 'changes' && canKeep && !isNew) {
        setQuestion(asked => asked && { ...asked, busy: true })
        canKeep = await keepVersion(store, docId, document)
        if (!canKeep) answer = await answered() // decided once more, knowing that nothing is kept
      }
      setQuestion(null)
      // Others may have written over his words while he was asked.
      const isKept = answer === 'file' || answer === 'save'
      return !isKept || (await settleCards(document.ydoc, dialogs)) ? answer : 'cancel'
    }
    let answer = await decided()
    while (answer === 'file') {
      const end = await saveTo(target!)
      if (end !== 'failed') return end === 'written' && keep()
      hasFailed = true
      await store.noteBehind(docId, () => 'here') // so it is asked about the next time, too
      answer = await decided() // the person may have made room, or put the stick back
    }
    if (answer === 'cancel') return false
    if (answer === 'save' || way === 'file') {
      if (target && !hasFailed) await store.noteBehind(docId, () => 'declined')
      return keep()
    }
    // Asked once more: meanwhile someone else may have begun to write in it.
    if (isNew && (await document.isNew())) {
      await remove(store, docId, document)
      await untilNoted(() => store.isNoted(), dialogs)
      return true
    }
    const isGone = takeBackTelling(document.ydoc, () => document.changes?.takeBack() !== false)
    const others = document.noteEdited(false)
    await store.noteBehind(docId, () => (isGone ? furtherBehind(earlier, others) : 'declined'))
    if (!isGone) await dialogs.info('عدم الحفظ', SOME_STAY)
    await untilNoted(() => document.stored(), dialogs)
    // Where another device deletes the document, it stays deleted.
    if (isGone && !autoSave && !document.hasSaved) await store.dropHeldBack(docId)
    return true
  }, [look, dialogs])

  useEffect(() => {
    const giveWay = async () => {
      await latest.current.file.settled()
      orphansOf(latest.current.document.ydoc).putAllBack()
      return look()
    }
    const hasQuestion = async () => ['changes', 'file'].includes((await find()).way)
    return setCloseGuard(ask, { giveWay, hasQuestion })
  }, [ask, find, look])

  const leave = useCallback(async () => {
    if (await mayLeave()) latest.current.onClose()
  }, [])

  return { mayLeave, leave, question: question && <LeaveQuestion {...options} {...question} /> }
}

const NOT_STORED = [
  { value: 'copy', label: 'حفظ نسخة في مكان آخر' },
  { value: 'leave', label: 'إغلاق بدون حفظ' },
] as const

/** Answers whether the screen may end: its last edits are stored, or the person knows that they are not. */
async function storeEdits({ document, saveCopy }: LeavingOptions, dialogs: Dialogs): Promise<boolean> {
  while (!(await document.stored())) {
    const answer = await dialogs.choose('تعديلات غير محفوظة', UNSAVED, NOT_STORED, 'البقاء هنا')
    if (answer !== 'copy') return answer === 'leave'
    if (await saveCopy()) break
  }
  return true
}

const NOTED_LATER = [
  { value: 'again', label: 'إعادة المحاولة' },
  { value: 'leave', label: 'إغلاق على أي حال' },
] as const

/** What was not to be saved is gone only once a disk knows it. The person ends without that on his own word alone. */
async function untilNoted(isNoted: () => Promise<boolean>, dialogs: Dialogs): Promise<void> {
  while (!(await isNoted())) {
    if ((await dialogs.decide('عدم الحفظ', NOT_NOTED, NOTED_LATER)) === 'leave') return
  }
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
  const { document, store, docId, title, words, isNew, target, canKeep, hasFailed, about, busy, settle } =
    props
  const [toFile, setToFile] = useState(!hasFailed && store.fileOf(docId)?.behind !== 'declined')
  const untitled = currentApp === 'pdf' ? '' : UNTITLED_TITLES[currentApp]
  const name = isUntitled(title) ? tr(untitled) : title.trim()
  const linked = target ?? store.fileOf(docId)?.path
  const { keepsVersion = 'لا يمكن استعادة ما غيّرته بعد ذلك.' } = words
  const kept = canKeep || !words.keepsVersion ? keepsVersion : 'لا يمكن الآن حفظ نسخة من وضعه الحالي.'
  const [goesBack, othersStay] = document.hasSaved
    ? [words.goesBackToSaved, OTHERS_STAY.saved]
    : [words.goesBack, OTHERS_STAY.opened]
  const undone = document.hasOthersChanges ? othersStay : goesBack
  const declined =
    about === 'file' ? tr(FILE_STAYS) : isNew ? tr(words.isDeleted) : `${tr(undone)} ${tr(kept)}`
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
