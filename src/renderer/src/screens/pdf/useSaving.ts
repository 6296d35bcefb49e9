// Writing the PDF, or some of its pages, to a file of this computer.

import { type RefObject, useRef, useState } from 'react'
import { bridge } from '../../../../bridge'
import { isolate, tr, trWith } from '../../i18n'
import { nameOfPath } from '../../lib/fileNames'
import { isRefused, isWrongPlace, saveFault } from '../../lib/fileWords'
import { type PdfHistory, type PdfSnap, work } from '../../pdf'
import type { Dialogs, ShowToast } from '../../ui'
import { type Baked, bareName, blobOf, bytesOf } from './saving'
import type { useOwnFile } from './useOwnFile'
import type { PageTools } from './usePageTools'
import type { SavedState } from './useSavedState'

/**
 * Writes the PDF to a file with `save`, or only its chosen pages with `extract`. Both ask for a
 * path, bake the edits into bytes and leave the writing to `own.write`, which may end at another
 * path or at none. Only `save` marks the snap as saved and moves the PDF to the new file;
 * `extract` leaves the open document and its unsaved state alone.
 */
interface SavingOptions {
  latest: RefObject<PdfHistory>
  own: ReturnType<typeof useOwnFile>
  saved: SavedState
  tools: PageTools
  isSigned: boolean // by a certificate, as it was opened
  baked: (snap: PdfSnap) => Promise<Baked>
  confirm: Dialogs['confirm']
  info: Dialogs['info']
  toast: ShowToast
}

const PDF = [{ name: 'PDF', extensions: ['pdf'] }]
const pause = () => new Promise(resolve => setTimeout(resolve, 30))

/**
 * Answers undefined without a bridge, which the callers take like a dialog that was closed.
 */
const choosePath = async (name: string) => bridge?.chooseSavePath(`${name}.pdf`, PDF)

const SIGNED = {
  title: 'ملف موقّع رقميًا',
  text: 'لن يبقى التوقيع الرقمي في هذا الملف صالحًا بعد حفظ تعديلاتك. احفظها باسم آخر ليبقى الملف الموقّع كما هو.',
}

export function useSaving(options: SavingOptions) {
  const { latest, own, saved, tools, isSigned, baked, confirm, info, toast } = options
  const [notErased, setNotErased] = useState(0) // of the last save
  // Holds from the first click, through the dialogs too, whereas `saved.setSaving` begins only
  // once a path is chosen.
  const isSaving = useRef(false)
  const isTold = useRef(false) // that saving breaks the signature
  const { name } = own.file

  const tellSaved = (path: string) => toast(trWith('تم حفظ {0}', isolate(nameOfPath(path))))
  const tellNotSaved = (error: unknown, path: string | null | undefined, usual: string) => {
    console.error('[pdf]', error)
    return info('تعذّر الحفظ', path && isWrongPlace(error) ? saveFault(error, nameOfPath(path)) : usual)
  }

  const save = async () => {
    if (!tools.canChange || isSaving.current) return
    isSaving.current = true
    let path: string | null | undefined
    try {
      await pause()
      const { edits, rev } = latest.current.cur
      // Page tools can leave no edits behind, so `rev` is looked at as well: a page turned in a
      // file without edits still counts as a change.
      const breaks = isSigned && !isTold.current && (edits.size > 0 || rev !== 0)
      if (breaks && !(await confirm(SIGNED.title, SIGNED.text, { submit: 'حفظ باسم آخر' }))) return
      // Set only after the person agreed, so that a refusal brings the question again next time.
      isTold.current ||= breaks
      path = await choosePath(breaks ? `${bareName(name)} (2)` : bareName(name))
      if (!path) return
      saved.setSaving(true)
      // Read anew, since edits may have been made while the dialogs were open. This same snap is
      // marked as saved below, so what is edited during the writing still counts as unsaved.
      const snap = latest.current.cur
      const { data, covered } = await baked(snap)
      // The answer replaces `path`, because the person may pick another file when this one was
      // changed elsewhere.
      path = await own.write(path, await bytesOf(data), () => choosePath(`${bareName(name)} (2)`))
      if (!path) return
      saved.markSaved(snap)
      // Comes after the writing, which records the file's new time that `moveTo` looks up.
      own.moveTo(path)
      setNotErased(covered.length)
      tellSaved(path)
    } catch (error) {
      await tellNotSaved(
        error,
        path,
        isRefused(error)
          ? 'لم نتمكن من كتابة ملف PDF. قد يكون مفتوحًا في برنامج آخر. ملفك الأصلي لم يتغير.'
          : 'حدث خطأ أثناء تجهيز ملف PDF، فلم يُكتب. ملفك الأصلي لم يتغير.',
      )
    } finally {
      isSaving.current = false
      saved.setSaving(false)
    }
  }

  const extract = async () => {
    const { chosen } = tools
    if (!tools.canChange || !chosen.length) return
    // Pages count from 0 here and from 1 for the person: index 4 is named 5.
    const part = chosen.length > 1 ? trWith('{0} صفحة', chosen.length) : tr(`صفحة ${chosen[0]! + 1}`)
    const proposal = `${bareName(name)} - ${part}`
    const wanted = await choosePath(proposal)
    if (!wanted) return
    // Takes turns with the page tools, and does nothing if one of them is already running.
    await tools.alone(async () => {
      try {
        const { data, covered } = await baked(latest.current.cur)
        const { bytes } = await work('extractPages', [blobOf(data), chosen])
        const path = await own.write(wanted, bytes, () => choosePath(`${proposal} (2)`))
        if (!path) return
        // Only covered pages that went into the new file matter: with 1 and 4 covered and 4 and 5
        // chosen, one is reported.
        const left = covered.filter(page => chosen.includes(page)).length
        tellSaved(path)
        if (left)
          await info(
            'تنبيه',
            tr(
              `لم نتمكن من مسح أصل ${left} من التعديلات من داخل الصفحات المحفوظة فغطّيناه، فقد يبقى موجودًا. لا تعتمد عليه لإخفاء معلومات سرية.`,
            ),
          )
      } catch (error) {
        await tellNotSaved(error, wanted, 'لم نتمكن من حفظ الصفحات في ملف جديد.')
      }
    })
  }

  return { save, extract, notErased }
}
