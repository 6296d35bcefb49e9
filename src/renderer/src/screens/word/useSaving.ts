// Copies that leave the account: files in the kinds that the word processor writes, PDF and paper.

import type { Editor } from '@tiptap/core'
import { useCallback, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type * as Y from 'yjs'
import { bridge } from '../../../../bridge'
import { PRINT_LAYOUT, surfaceOf, type ViewState } from '../../editor/actions'
import { SAVE_FORMATS } from '../../editor/actions/formats'
import { saveInput } from '../../editor/actions/saveInput'
import { COMMA, tr, trWith } from '../../i18n'
import { extensionOf, nameOfPath } from '../../lib/fileNames'
import { saveFault } from '../../lib/fileWords'
import type { Dialogs } from '../../ui'
import { fileBase } from './fileNames'
import { shareByEmail as mailCopy } from './shareByEmail'

const NOT_KEPT = 'هذا النوع من الملفات لا يحفظ: {0}. تبقى كلها في مستندك نفسه.'

/** The folder is gone, or the disk full. */
const WRONG_PLACE = /\b(ENOENT|ENOSPC|EDQUOT)\b/

/** Until pages stand again after another view. */
const SETTLE_MS = 900

interface SavingOptions {
  editor: () => Editor | null
  ydoc: Y.Doc
  stored: () => Promise<boolean>
  title: string
  view: ViewState
  setView: (view: ViewState) => void
  dialogs: Dialogs
  toast: (text: string) => void
}

export interface Saving {
  /** The file that this screen last saved to; never a PDF. */
  lastSavePath: string | null
  save: () => Promise<void>
  saveAs: () => Promise<void>
  /** Save As that answers whether a file was written. */
  saveCopy: () => Promise<boolean>
  saveAgain: () => Promise<void>
  printNow: () => Promise<void>
  shareByEmail: () => Promise<void>
}

export function useSaving(options: SavingOptions): Saving {
  const [lastSavePath, setLastSavePath] = useState<string | null>(null)
  const latest = useRef({ ...options, lastSavePath })
  latest.current = { ...options, lastSavePath }

  const inPrintLayout = useCallback(async <T>(work: () => Promise<T>): Promise<T> => {
    const { view, setView } = latest.current
    if (surfaceOf(view) === 'pages') return work()
    flushSync(() => setView({ ...view, ...PRINT_LAYOUT }))
    await new Promise(resolve => setTimeout(resolve, SETTLE_MS))
    try {
      return await work()
    } finally {
      setView(view)
    }
  }, [])

  const saveTo = useCallback(
    async (target: string): Promise<boolean> => {
      const { editor, ydoc, title, dialogs, toast } = latest.current
      const open = editor()
      if (!open || !bridge) return false
      const name = nameOfPath(target)
      const format = SAVE_FORMATS.find(({ extensions }) => extensions.includes(extensionOf(target)))
      if (!format) {
        const message = trWith('لا نعرف كيف نحفظ "{0}". اختر نوع الملف من القائمة في نافذة الحفظ.', name)
        await dialogs.info('صيغة غير مدعومة', message)
        return false
      }
      const { write } = format
      const lost: string[] = []
      try {
        if (write === 'pdf') await inPrintLayout(() => bridge!.writeSavedPdf(target))
        else
          await bridge.writeSavedFile(
            target,
            await write(saveInput(open, ydoc, title), names => void lost.push(...names)),
          )
      } catch (error) {
        console.error('[save]', error)
        const message = WRONG_PLACE.test(String(error))
          ? saveFault(error, name)
          : (await latest.current.stored())
            ? trWith('لم نتمكن من كتابة "{0}". قد يكون مفتوحًا في برنامج آخر. مستندك نفسه سليم ومحفوظ.', name)
            : trWith('لم نتمكن من كتابة "{0}". اختر مكانًا آخر فيه مساحة كافية.', name)
        await dialogs.info('تعذّر الحفظ', message)
        return false
      }
      toast(trWith('تم حفظ {0}', name))
      // A PDF is a print, which may be signed or changed afterwards: a later Save must not write over it unasked.
      if (write === 'pdf') return true
      const isFirst = target !== latest.current.lastSavePath
      setLastSavePath(target)
      // Told once for each file: who saves again knows it.
      if (!lost.length || !isFirst) return true
      const list = lost.map(tr).join(COMMA)
      await dialogs.info('تم الحفظ', trWith(NOT_KEPT, list))
      return true
    },
    [inPrintLayout],
  )

  const saveCopy = useCallback(async () => {
    const { title, lastSavePath } = latest.current
    const filters = SAVE_FORMATS.map(({ name, extensions }) => ({ name, extensions: [...extensions] }))
    const target = await bridge?.chooseSavePath(lastSavePath ?? fileBase(title), filters)
    return !!target && saveTo(target)
  }, [saveTo])

  const saveAs = useCallback(async () => void (await saveCopy()), [saveCopy])

  const save = useCallback(async () => {
    const { lastSavePath } = latest.current
    await (lastSavePath ? saveTo(lastSavePath) : saveAs())
  }, [saveTo, saveAs])

  const saveAgain = useCallback(async () => {
    const { lastSavePath } = latest.current
    if (lastSavePath) await saveTo(lastSavePath)
  }, [saveTo])

  const printNow = useCallback(async () => {
    await inPrintLayout(async () => bridge?.print())
  }, [inPrintLayout])

  const shareByEmail = useCallback(async () => {
    const { editor, ydoc, title, dialogs } = latest.current
    const open = editor()
    if (open) await mailCopy(fileBase(title), () => saveInput(open, ydoc, title), dialogs)
  }, [])

  return { lastSavePath, save, saveAs, saveCopy, saveAgain, printNow, shareByEmail }
}
