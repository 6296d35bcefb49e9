// Copies that leave the account: files in the kinds that the word processor writes, PDF and paper.

import type { Editor } from '@tiptap/core'
import { useCallback, useMemo, useRef } from 'react'
import { flushSync } from 'react-dom'
import type * as Y from 'yjs'
import { bridge } from '../../../../bridge'
import { PRINT_LAYOUT, surfaceOf, type ViewState } from '../../editor/actions'
import { SAVE_FORMATS } from '../../editor/actions/formats'
import { saveInput } from '../../editor/actions/saveInput'
import { readList } from '../../editor/mailings/model/recipients'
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
import { takesCutText } from './cutText'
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
  // The callbacks below read their values here when they run, so they stay the same from one
  // drawing to the next and still work with the latest title and view. After a wait the values
  // have to be read again.
  const latest = useRef(options)
  latest.current = options

  /** Returns the way back. */
  const toPrintLayout = useCallback(async (): Promise<() => void> => {
    const { editor, view, setView } = latest.current
    if (surfaceOf(view) === 'pages') {
      editor()?.storage.pagination.measure() // with the last letters, which the pages follow a little later
      return () => undefined
    }
    // Drawn at once, so that the waiting time starts with the new view already in place. The way
    // back leads to the view that was read above.
    flushSync(() => setView({ ...view, ...PRINT_LAYOUT }))
    await new Promise(resolve => setTimeout(resolve, SETTLE_MS))
    return () => setView(view)
  }, [])

  /** Null if the user would rather make room for words that paper would not show. */
  const onPaper = useCallback(
    async <T>(work: () => Promise<T>, prepare?: () => void): Promise<T | null> => {
      // The preparation runs before the pages are measured, so that what it changes in the text is
      // on them. The question about cut text comes between the two spells of page making, not
      // within one.
      const back = await whileMakingPages(() => {
        prepare?.()
        return toPrintLayout()
      })
      // The view is restored in every case: after the work, after a refusal, and when the work
      // fails.
      try {
        const { editor, dialogs } = latest.current
        return (await takesCutText(editor(), dialogs)) ? await whileMakingPages(work) : null
      } finally {
        back()
      }
    },
    [toPrintLayout],
  )

  /** What is still being typed, and what follows from the rest. */
  const finish = useCallback(() => {
    // The open note is written first, since formulas and tables are worked out from the document.
    // Formulas are left alone where the editor may not be written in. bringUpToDate hands over
    // parts of a view, which are laid over the whole one.
    const { editor, view, setView } = latest.current
    const open = editor()
    writeOpenNote(open)
    if (!open) return
    if (open.isEditable) followFormulas(open)
    bringUpToDate({ editor: open, actions: { view, setView: patch => setView({ ...view, ...patch }) } })
  }, [])

  // The ending of the path chooses the format. Null means that nothing was written: there is no
  // editor, the kind is unknown, or the user turned back before a PDF.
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
        // The bridge writes the PDF to the path itself, so there are no bytes to hand back.
        const writePdf = async () => {
          await bridge?.writeSavedPdf(path)
          return { bytes: null }
        }
        return onPaper(() => withPrintLinks(latest.current.editor(), writePdf))
      }
      // Filled by the writer through its callback, so it can be read only after the writing has
      // been awaited.
      const told: Partial<WrittenFile> = {}
      const input = saveInput(open, ydoc, title)
      const bytes = await format.write(input, losses => Object.assign(told, losses))
      // What the page lacks of an opened Word file stays in the document, and goes back into its own file alone.
      const hasMore = input.carried?.original && !told.isOriginal && extensionOf(path) !== 'dodo'
      // Both lists may name the same loss, and the Set keeps one of them: 'a' with 'a' and 'b'
      // gives 'a' and 'b'.
      const lost = hasMore ? [...new Set([...(told.lost ?? []), ...file.leftOut()])] : told.lost
      return { ...told, lost, bytes, isLess: !!readList(ydoc) }
    },
    [file, onPaper],
  )

  // A wrong place is told first, without asking whether the document is stored. After that the
  // order matters: if it is stored and the system refused nothing, the fault lay in preparing the
  // file. The words that the document itself is intact appear only after stored() has answered
  // true.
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
    // Called anew for every save, not once with the memo, so the typing is finished and the title
    // read at the moment of saving.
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

  // finish goes along as the preparation and not before it, so it runs within the page making and
  // ahead of the measuring.
  const printNow = useCallback(() => printOnce(() => onPaper(printWindow, finish)), [onPaper, finish])

  // The typing is finished before the mail is prepared, because saveInput reads the document
  // later, when the copy is written. The title is the one at the start. Without an editor nothing
  // is sent.
  const shareByEmail = useCallback(async () => {
    const { editor, ydoc, title, dialogs } = latest.current
    const open = editor()
    finish()
    if (open) await mailCopy(fileBase(title), () => saveInput(open, ydoc, title), dialogs)
  }, [finish])

  return { ...ways, printNow, shareByEmail }
}
