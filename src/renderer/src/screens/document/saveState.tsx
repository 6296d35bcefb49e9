// The save state in the title bar: whether the latest changes are in the account and in the file.

import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { tr } from '../../i18n'
import { Icon, type IconName } from '../../ui'
import type { OpenedDocument, OpenState } from './openDocument'
import type { DocumentWords } from './words'

type Mark = 'paused' | 'connecting' | 'offline' | 'saving' | 'saved' | 'failed' | 'unsaved'

const LOCAL = 'محفوظ على هذا الجهاز'
const ACCOUNT = 'محفوظ في حسابك'
export const UNSAVED =
  'تعذّر حفظ آخر تغييراتك، وقد يكون القرص ممتلئًا. أفرغ بعض المساحة أو احفظ نسخة في مكان آخر.'

const TEXTS: Record<Mark, { text: string; icon: IconName }> = {
  paused: { text: 'الحفظ التلقائي متوقف — محفوظ على هذا الجهاز', icon: 'cloud-off' },
  connecting: { text: 'جارٍ الاتصال…', icon: 'cloud' },
  offline: { text: 'غير متصل — محفوظ على هذا الجهاز', icon: 'cloud-off' },
  failed: { text: 'محفوظ على هذا الجهاز', icon: 'cloud-off' },
  unsaved: { text: 'غير محفوظ', icon: 'cloud-off' },
  saving: { text: 'جارٍ الحفظ…', icon: 'cloud' },
  saved: { text: ACCOUNT, icon: 'cloud' },
}

const NOT_IN_FILE = {
  local: 'محفوظ على هذا الجهاز، لا في الملف',
  account: 'محفوظ في حسابك، لا في الملف',
}

/** Where a document lives that has no file. */
export const placeOf = (isLocal: boolean | undefined): string => (isLocal ? LOCAL : ACCOUNT)

/** `online`: undefined while that isn't known yet. */
function markOf({ autoSave, saveState, copyFails }: OpenState, online: boolean | undefined): Mark {
  const isJoining = online === undefined || saveState === 'offline'
  const mark = !autoSave ? 'paused' : online === false ? 'offline' : isJoining ? 'connecting' : saveState
  return copyFails && mark !== 'saving' && mark !== 'saved' ? 'unsaved' : mark
}

/** The account's own words for a failure promise the copy on this computer. */
function failureOf(state: OpenState): string | undefined {
  return markOf(state, true) === 'unsaved' ? tr(UNSAVED) : state.failure
}

/** Says once why the account does not take the document; the save state goes on showing it. */
export function useFailureNotice(document: OpenedDocument, toast: (text: string) => void): void {
  const failure = useSyncExternalStore(document.subscribe, () => failureOf(document.getState()))
  useEffect(() => {
    if (failure) toast(failure)
  }, [failure, toast])
}

const QUIET_MS = 1000

/**
 * While somebody writes, the words stay as they were: "Saving…" shows only where a save still goes on when the keys have
 * been still for a while.
 */
function useStillMark(mark: Mark): Mark {
  const [isSlow, setSlow] = useState(false)
  const before = useRef(mark)
  if (mark !== 'saving') before.current = mark
  useEffect(() => {
    setSlow(false)
    if (mark !== 'saving') return
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => setSlow(true), QUIET_MS)
    }
    wait()
    window.addEventListener('keydown', wait, true)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('keydown', wait, true)
    }
  }, [mark])
  return isSlow ? mark : before.current
}

interface SaveStateLabelProps {
  state: OpenState
  online: boolean | undefined
  isLocal?: boolean
  /** Its file, where it has one. */
  file: { behind?: string } | null
  words: DocumentWords
}

export function SaveStateLabel({ state, online, isLocal, file, words }: SaveStateLabelProps) {
  const present = markOf(state, online)
  const mark = useStillMark(state.isWriting ? 'saving' : present)
  const { text, icon } = TEXTS[mark]
  const notInFile = NOT_IN_FILE[isLocal ? 'local' : 'account']
  // Without an account, the copy on this computer is all there is to reach.
  const isSaved = mark === 'saved' || (isLocal && (mark === 'connecting' || mark === 'offline'))
  const saved = file?.behind ? notInFile : placeOf(isLocal)
  const shown = tr(isSaved ? saved : (mark === 'offline' && words.offline) || text)
  return (
    <span className="save-state" role="status" data-state={present} title={failureOf(state) ?? shown}>
      <Icon name={isLocal && (isSaved || icon === 'cloud') ? 'drive' : icon} size={16} />
      {/* With room for the longest words, the name beside them stands still. */}
      <span className="save-state-words" data-longest={tr(file ? notInFile : placeOf(isLocal))}>
        <span>{shown}</span>
      </span>
    </span>
  )
}
