// The save state in the title bar: whether the latest changes are in the account.

import { useEffect, useSyncExternalStore } from 'react'
import { tr } from '../../i18n'
import { Icon, type IconName } from '../../ui'
import type { OpenedDocument, OpenState } from './openDocument'

type Mark = 'paused' | 'offline' | 'saving' | 'saved' | 'failed'

const LOCAL = 'محفوظ على هذا الجهاز'
const ACCOUNT = 'محفوظ في حسابك'

const TEXTS: Record<Mark, { text: string; icon: IconName }> = {
  paused: { text: 'الحفظ التلقائي متوقف — محفوظ على هذا الجهاز', icon: 'cloud-off' },
  offline: { text: 'غير متصل — محفوظ على هذا الجهاز', icon: 'cloud-off' },
  failed: { text: 'محفوظ على هذا الجهاز', icon: 'cloud-off' },
  saving: { text: 'جارٍ الحفظ…', icon: 'cloud' },
  saved: { text: ACCOUNT, icon: 'cloud' },
}

/** Where a document lives that has no file. */
export const placeOf = (isLocal: boolean | undefined): string => (isLocal ? LOCAL : ACCOUNT)

export function markOf({ autoSave, saveState }: OpenState, online: boolean): Mark {
  if (!autoSave) return 'paused'
  return online ? saveState : 'offline'
}

/** Says once why the account does not take the document; the save state goes on showing it. */
export function useFailureNotice(document: OpenedDocument, toast: (text: string) => void): void {
  const failure = useSyncExternalStore(document.subscribe, () => document.getState().failure)
  useEffect(() => {
    if (failure) toast(failure)
  }, [failure, toast])
}

interface SaveStateLabelProps {
  state: OpenState
  online: boolean
  isLocal?: boolean
}

export function SaveStateLabel({ state, online, isLocal }: SaveStateLabelProps) {
  const mark = markOf(state, online)
  const { text, icon } = TEXTS[mark]
  const shown = tr(mark === 'saved' ? placeOf(isLocal) : text)
  return (
    <span className="save-state" role="status" data-state={mark} title={state.failure ?? shown}>
      <Icon name={icon} size={16} />
      <span>{shown}</span>
    </span>
  )
}
