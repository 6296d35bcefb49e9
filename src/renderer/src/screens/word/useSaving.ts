// Copies that leave the account: files in the kinds that the word processor writes, PDF and paper.

import type { Editor } from '@tiptap/core'
import { useCallback, useMemo, useRef } from 'react'
import { flushSync } from 'react-dom'
import type * as Y from 'yjs'
import { bridge } from '../../../../bridge'
import { PRINT_LAYOUT, surfaceOf, type ViewState } from '../../editor/actions'
import { SAVE_FORMATS } from '../../editor/actions/formats'
import { saveInput } from '../../editor/actions/saveInput'
import { followFormulas } from '../../editor/table'
import { writeOpenNote } from '../../editor/tools/notes'
import { bringUpToDate } from '../../editor/tools/references/tables'
import { trWith } from '../../i18n'
import { extensionOf } from '../../lib/fileNames'
import { isRefused, isWrongPlace, saveFault } from '../../lib/fileWords'
import { printOnce, printWindow, whileMakingPages } from '../../lib/printing'
import type { Dialogs } from '../../ui'
import {
  type DocumentFile,
  type FileWriting,
  refuseKind,
  type SaveEnd,
  type WrittenFile,
} from '../../ui/documentFile'
import { fileBase } from './fileNames'
import { withPrintLinks } from './printLinks'
import { shareByEmail as mailCopy } from './shareByEmail'

const NOT_KEPT = 'هذا النوع من الملفات لا يحفظ: {0}. تبقى كلها في مستندك نفسه.'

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
  file: DocumentFile
}

export interface Saving {
  save: () => Promise<SaveEnd>
  saveAs: () => Promise<SaveEnd>
  saveTo: (path: string) => Promise<SaveEnd>
  printNow: () => Promise<void>
  shareByEmail: () => Promise<void>
}

export function useSaving(options: SavingOptions): Saving {
  const { file } = options
  const latest = useRef(options)
  latest.current = options

  const inPrintLayout = useCallback(async <T>(work: () => Promise<T>): Promise<T> => {
    const { editor, view, setView } = latest.current
    if (surfaceOf(view) === 'pages') {
      editor()?.storage.pagination.measure() // with the last letters, which the pages follow a little later
      return work()
    }
    flushSync(() => setView({ ...view, ...PRINT_LAYOUT }))
    await new Promise(resolve => setTimeout(resolve, SETTLE_MS))
    try {
      return await work()
    } finally {
      setView(view)
    }
  }, [])

  /** What is still being typed, and what follows from the rest. */
  const finish = useCallback(() => {
    const { editor, view, setView } = latest.current
    const open = editor()
    writeOpenNote(open)
    if (!open) return
    if (open.isEditable) followFormulas(open)
    bringUpToDate({ editor: open, actions: { view, setView: patch => setView({ ...view, ...patch }) } })
  }, [])

  const write = useCallback(
    async (path: string, title: string): Promise<WrittenFile | null> => {
      const { editor, ydoc, dialogs } = latest.current
      const open = editor()
      if (!open) return null
      const format = SAVE_FORMATS.find(({ extensions }) => extensions.includes(extensionOf(path)))
      if (!format) {
        await refuseKind(dialogs, path)
        return null
      }
      if (format.write === 'pdf') {
        const writePdf = async () => bridge?.writeSavedPdf(path)
        await whileMakingPages(() => inPrintLayout(() => withPrintLinks(latest.current.editor(), writePdf)))
        return { bytes: null }
      }
      const told: Partial<WrittenFile> = {}
      const input = saveInput(open, ydoc, title)
      const bytes = await format.write(input, losses => Object.assign(told, losses))
      // What the page lacks of an opened Word file stays in the document, and goes back into its own file alone.
      const hasMore = input.carried?.original && !told.isOriginal && extensionOf(path) !== 'dodo'
      const lost = hasMore ? [...new Set([...(told.lost ?? []), ...file.leftOut()])] : told.lost
      return { ...told, lost, bytes }
    },
    [file, inPrintLayout],
  )

  const fault = useCallback(async (error: unknown, name: string) => {
    if (isWrongPlace(error)) return saveFault(error, name)
    const isStored = await latest.current.stored()
    if (isStored && !isRefused(error))
      return trWith('حدث خطأ أثناء تجهيز "{0}"، فلم يُكتب. مستندك نفسه سليم ومحفوظ.', name)
    return isStored
      ? trWith('لم نتمكن من كتابة "{0}". قد يكون مفتوحًا في برنامج آخر. مستندك نفسه سليم ومحفوظ.', name)
      : trWith('لم نتمكن من كتابة "{0}". اختر مكانًا آخر فيه مساحة كافية.', name)
  }, [])

  const ways = useMemo(() => {
    const writing = (): FileWriting => {
      finish()
      return {
        filters: SAVE_FORMATS.map(({ name, extensions }) => ({ name, extensions: [...extensions] })),
        name: fileBase(latest.current.title),
        extension: 'docx',
        stays: NOT_KEPT,
        write,
        fault,
      }
    }
    return {
      save: () => file.save(writing()),
      saveAs: () => file.saveAs(writing()),
      saveTo: (path: string) => file.saveTo(path, writing()),
    }
  }, [file, write, fault, finish])

  const printNow = useCallback(() => {
    const print = () => {
      finish()
      return inPrintLayout(printWindow)
    }
    return printOnce(() => whileMakingPages(print))
  }, [inPrintLayout, finish])

  const shareByEmail = useCallback(async () => {
    const { editor, ydoc, title, dialogs } = latest.current
    const open = editor()
    finish()
    if (open) await mailCopy(fileBase(title), () => saveInput(open, ydoc, title), dialogs)
  }, [finish])

  return { ...ways, printNow, shareByEmail }
}
