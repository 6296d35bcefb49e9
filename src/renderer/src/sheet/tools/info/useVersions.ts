// The versions that the server keeps of the workbook: listing them, adding one, and going back to one.

import { useEffect, useRef, useState } from 'react'
import * as Y from 'yjs'
import { watchKeptVersions } from '../../../lib/leaving'
import {
  ApiError,
  fetchVersion,
  listVersions,
  saveVersion,
  type VersionEntry,
} from '../../../lib/serverClient'
import { BEFORE_RESTORING, SAVED_VERSION } from '../../../lib/versionNames'
import type { SheetController } from '../../commands'
import { bookToData } from '../../model/bookData'
import type { BookData } from '../../model/records'
import { Workbook } from '../../model/workbook'
import { replaceForNow } from './restoring'

/** What has not reached the server yet would be missing in the version. */
async function keepVersion({ screen }: SheetController, label: string): Promise<void> {
  // The version is asked for only once the screen reports everything saved. A falsy answer from
  // either step stops here, so whatever a caller does after awaiting this relies on a version that
  // was really kept.
  const isKept = (await screen.saved()) && (await saveVersion(screen.session, screen.docId, label))
  // Thrown rather than returned, so that restoreVersion stops before it replaces anything and
  // `attempt` puts its failure text on show.
  if (!isKept) throw new Error('the version was not saved')
}

async function readVersion(
  { screen }: SheetController,
  { id }: VersionEntry,
): Promise<{ data: BookData; state: Uint8Array }> {
  // The version is loaded into a document of its own, so none of its updates merge into the open
  // workbook.
  const version = new Y.Doc()
  try {
    Y.applyUpdate(version, await fetchVersion(screen.session, screen.docId, id))
    // The state vector goes along with the data because replaceForNow needs both. They are taken
    // before `finally` destroys the document.
    return { data: bookToData(new Workbook(version)), state: Y.encodeStateVector(version) }
  } finally {
    version.destroy()
  }
}

async function pictureOf(data: BookData): Promise<string | undefined> {
  try {
    // Loaded inside the try, so a module that fails to load also ends in a dialog without a
    // picture.
    const { paint } = await import('../templates/paint')
    return await paint(data)
  } catch (error) {
    console.error('[versions]', error) // the version can be restored without it
  }
}

async function restoreVersion(ctl: SheetController, entry: VersionEntry): Promise<void> {
  const { data, state } = await readVersion(ctl, entry)
  const isSure = await ctl.dialogs.confirm(
    'استعادة هذه النسخة',
    'سيصبح المصنف مطابقًا لهذه النسخة على كل أجهزتك. تُحفظ نسخة من حالته الآن قبل الاستعادة.',
    { submit: 'استعادة', picture: await pictureOf(data) },
  )
  // Declining is no failure: the return is normal, and `attempt` shows no message.
  if (!isSure) return
  await keepVersion(ctl, BEFORE_RESTORING)
  // The workbook may have been closed during any of the awaits above, and the replacement must not
  // run on it then.
  if (ctl.closed) throw new Error('the workbook was closed')
  // The replacement runs while the arguments are worked out, so the toast appears after it and
  // carries the way back as its action.
  ctl.toast('تمت استعادة النسخة', replaceForNow(ctl, data, entry, state))
}

export function useVersions(ctl: SheetController) {
  const { screen, dialogs } = ctl
  const [isOpen, setOpen] = useState(false)
  // Null until a first list arrives. A failed reload leaves the former list in place.
  const [list, setList] = useState<readonly VersionEntry[] | null>(null)
  const [message, setMessage] = useState('')
  const [isBusy, setBusy] = useState(false)

  /** `failure` stays on show, whatever becomes of the list. */
  async function open(failure = '') {
    setOpen(true)
    setMessage(failure)
    try {
      setList(await listVersions(screen.session, screen.docId))
    } catch (error) {
      const isOffline = error instanceof ApiError && error.status === 0
      setMessage(
        failure ||
          (isOffline ? 'سجل النسخ محفوظ في حسابك ويحتاج إلى اتصال بالخادم.' : 'تعذّر تحميل سجل النسخ.'),
      )
    }
  }

  // The effect subscribes once per opening, while `open` is made anew on each render; the ref lets
  // the watcher call the newest one.
  const latest = useRef(open)
  latest.current = open
  const { ydoc } = ctl.book
  useEffect(() => (isOpen ? watchKeptVersions(ydoc, () => void latest.current()) : undefined), [isOpen, ydoc])

  async function attempt(work: () => Promise<void>, failure: string) {
    setBusy(true)
    try {
      await work()
    } catch (error) {
      console.error('[versions]', error)
      // Awaited, so the buttons stay busy until the list has been asked for again.
      await open(failure)
    } finally {
      setBusy(false)
    }
  }

  async function saveNow() {
    const fields = [{ name: 'label', label: 'اسم النسخة', placeholder: 'مثال: قبل المراجعة' }]
    const answer = await dialogs.form('حفظ نسخة', fields, 'حفظ')
    if (!answer) return
    await attempt(async () => {
      // A name of blanks only is trimmed to nothing and falls back to SAVED_VERSION.
      await keepVersion(ctl, answer.label.trim() || SAVED_VERSION)
      ctl.toast('تم حفظ النسخة')
      await open()
    }, 'تعذّر حفظ النسخة. تأكد من الاتصال.')
  }

  const restore = (version: VersionEntry) =>
    attempt(() => restoreVersion(ctl, version), 'تعذّرت الاستعادة. تأكد من الاتصال ثم حاول مجددًا.')

  const toggle = () => (isOpen ? setOpen(false) : void open())
  return { isOpen, list, message, isBusy, toggle, saveNow, restore }
}
