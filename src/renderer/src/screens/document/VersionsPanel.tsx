// The side pane of versions: what the server keeps of the document, to look at and to go back to.

import { type ReactNode, useCallback, useEffect, useState } from 'react'
import * as Y from 'yjs'
import type { Session } from '../../../../bridge'
import { tr } from '../../i18n'
import { watchKeptVersions } from '../../lib/leaving'
import type { VersionName } from '../../lib/restoring'
import { ApiError, fetchVersion, listVersions, saveVersion, type VersionEntry } from '../../lib/serverClient'
import { BEFORE_RESTORING, dateOf, labelOf, SAVED_VERSION } from '../../lib/versionNames'
import { PaneHead, useDialogs } from '../../ui'
import type { OpenedDocument } from './openDocument'

/** What an app does with a version of its documents. */
export interface VersionTools {
  /**
   * Called while the pane renders, and again at each later render, so it must not change the
   * version or anything else.
   */
  preview: (version: Y.Doc) => ReactNode
  /** Makes the open document equal to the version. False: the document did not let itself be changed. */
  restore: (version: Y.Doc, name: VersionName) => boolean
}

interface VersionsPanelProps extends VersionTools {
  session: Session
  docId: string
  document: OpenedDocument
  toast: (text: string) => void
  onClose: () => void
}

/**
 * Like the other messages of the pane, held untranslated: tr is applied where the error is drawn.
 */
const AUTOSAVE_OFF =
  'الحفظ التلقائي متوقف، فلا يصل ما كتبته إلى سجل النسخ. شغّله من أعلى النافذة ثم حاول مجددًا.'
const REFUSED = 'المستند محمي من التغيير، فلم تُستعد النسخة.'

/**
 * A press on an entry fetches that version into a Y.Doc of its own, which is previewed and, on
 * going back, handed to `restore`. Saving and going back share the same conditions: automatic
 * saving is on, and document.saved() confirms that the changes have arrived before the server is
 * asked to keep a version.
 */
export function VersionsPanel(props: VersionsPanelProps) {
  const { session, docId, document, toast, onClose, preview, restore } = props
  const dialogs = useDialogs()
  // Null until the first list arrives, so that the hint about having no versions shows only for a
  // list that is really empty.
  const [versions, setVersions] = useState<readonly VersionEntry[] | null>(null)
  const [error, setError] = useState('')
  // The entry and its content are set together, so what is restored is what the preview shows.
  const [chosen, setChosen] = useState<{ entry: VersionEntry; version: Y.Doc } | null>(null)
  // Disables the buttons for saving and for going back while either is under way, so that the two
  // cannot overlap.
  const [busy, setBusy] = useState(false)

  // Catches its own failures and then leaves the list as it was, with a message above it. Callers
  // can await it without a catch.
  const load = useCallback(async () => {
    try {
      setVersions(await listVersions(session, docId))
      setError('')
    } catch (failure) {
      // Status 0 is taken to mean that the server was not reached; other failures get the general
      // message.
      const offline = failure instanceof ApiError && failure.status === 0
      setError(offline ? 'سجل النسخ محفوظ في حسابك ويحتاج إلى اتصال بالخادم.' : 'تعذّر تحميل سجل النسخ.')
    }
  }, [session, docId])
  // `void` matters here: an effect may return only a cleanup function, not the promise of load.
  useEffect(() => void load(), [load])
  // What watchKeptVersions returns becomes the effect's cleanup, so another document or another
  // load replaces the watch.
  useEffect(() => watchKeptVersions(document.ydoc, () => void load()), [document, load])

  const open = async (entry: VersionEntry) => {
    try {
      // A separate Y.Doc is needed because Yjs merges updates and does not go back: applied to the
      // open document, an older state of it would change nothing.
      const version = new Y.Doc()
      Y.applyUpdate(version, await fetchVersion(session, docId, entry.id))
      setChosen({ entry, version })
    } catch (failure) {
      console.error('[versions]', failure)
      setError('تعذّر فتح هذه النسخة.')
    }
  }

  /** Before anything is asked: what has not been sent would be missing in the version. */
  const canKeep = () => {
    const { autoSave } = document.getState()
    // This also clears an earlier message once automatic saving is on again.
    setError(autoSave ? '' : AUTOSAVE_OFF)
    return autoSave
  }

  const saveNow = async () => {
    if (!canKeep()) return
    const answer = await dialogs.form(
      'حفظ نسخة',
      [{ name: 'label', label: 'اسم النسخة', placeholder: 'مثال: قبل المراجعة' }],
      'حفظ',
    )
    // A dismissed dialog ends it here, before anything is sent. An answer with a blank label goes
    // on, and the version is named SAVED_VERSION.
    if (!answer) return
    setBusy(true)
    try {
      // What has not arrived yet would be missing in the version.
      const saved =
        (await document.saved()) && (await saveVersion(session, docId, answer.label.trim() || SAVED_VERSION))
      // Both steps can answer with a falsy value instead of throwing. If document.saved() does, no
      // version is requested, and the throw leads to the same message as a failed request.
      if (!saved) throw new Error('not saved')
      toast('تم حفظ النسخة')
      // Since load handles its own failure, a list that cannot be fetched is not reported as a
      // version that was not saved.
      await load()
    } catch (failure) {
      console.error('[versions]', failure)
      setError('تعذّر حفظ النسخة. تأكد من الاتصال.')
    } finally {
      setBusy(false)
    }
  }

  const goBack = async () => {
    if (!chosen || !canKeep()) return
    const sure = await dialogs.confirm(
      'استعادة هذه النسخة',
      'سيصبح المستند مطابقًا لهذه النسخة على كل أجهزتك. ستُحفظ نسخة من الوضع الحالي أولًا لتستطيع الرجوع إليها.',
      { submit: 'استعادة' },
    )
    if (!sure) return
    setBusy(true)
    try {
      // The order is the user's way back: the present state has to be in a version before restore
      // changes the document. If either step fails, the document is left untouched.
      const isSafe = (await document.saved()) && (await saveVersion(session, docId, BEFORE_RESTORING))
      if (!isSafe) throw new Error('the present state is in no version')
      // A refusal is not a failed connection, so it gets its own message. The version stays
      // chosen, and the finally below still frees the buttons.
      if (!restore(chosen.version, chosen.entry)) {
        setError(REFUSED)
        return
      }
      toast('تمت استعادة النسخة')
      // Cleared only after success, so that after a failure the same version can be tried again
      // without fetching it anew.
      setChosen(null)
      await load()
    } catch (failure) {
      console.error('[versions]', failure)
      setError('تعذّرت الاستعادة. تأكد من الاتصال ثم حاول مجددًا.')
    } finally {
      setBusy(false)
    }
  }

  return (
    <aside className="side-pane versions-pane" aria-label={tr('سجل النسخ')}>
      <PaneHead title="سجل النسخ" icon="versions" onClose={onClose} />
      <div className="pane-body">
        <button type="button" className="btn wide" disabled={busy} onClick={saveNow}>
          {tr('حفظ نسخة الآن')}
        </button>
        {error && (
          <p className="error" role="alert">
            {tr(error)}
          </p>
        )}
        {versions?.length === 0 && (
          <p className="hint">{tr('لا توجد نسخ بعد. تُحفظ النسخ تلقائيًا أثناء الكتابة.')}</p>
        )}
        <ul>
          {versions?.map(version => (
            <li key={version.id}>
              <button
                type="button"
                className="version"
                aria-pressed={chosen?.entry.id === version.id}
                onClick={() => void open(version)}
              >
                <b dir="auto">{labelOf(version)}</b>
                <small>{dateOf(version)}</small>
              </button>
            </li>
          ))}
        </ul>
      </div>
      {chosen && (
        <div className="version-preview">
          <div className="version-page">{preview(chosen.version)}</div>
          <button type="button" className="btn primary wide" disabled={busy} onClick={goBack}>
            {tr('استعادة هذه النسخة')}
          </button>
        </div>
      )}
    </aside>
  )
}
