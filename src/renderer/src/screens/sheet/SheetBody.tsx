// What stands in the screen of an open workbook: the title bar, the workspace, and the question on leaving.

import { useCallback, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { cleanSensitivity } from '../../lib/sensitivity'
import { ControllerContext, type ScreenServices, SheetController } from '../../sheet/commands'
import type { Workbook } from '../../sheet/model/workbook'
import { type SheetSeed, saveWorkbookAs, saveWorkbookTo } from '../../sheet/tools/files'
import { LISTS, QuickAccess, Workspace } from '../../sheet/workspace'
import { useDialogs, useToast, useWindowChrome } from '../../ui'
import {
  type BodyProps,
  TitleBar,
  useDocumentFile,
  useDocumentName,
  useFailureNotice,
  useLeaving,
  useLinkedFile,
} from '../document'
import { workbookOf } from './content'
import { keepEntry } from './unfinishedEntry'
import { WORDS } from './words'
import './sheet.css'

export function SheetBody(props: BodyProps<SheetSeed>) {
  const { session, store, docId, online, document, onOpen, onClose } = props
  useWindowChrome('brand')
  const dialogs = useDialogs()
  const { toast, toastView } = useToast()
  useFailureNotice(document, toast)
  const name = useDocumentName(store, docId, true)
  const file = useDocumentFile({ document, store, docId, title: name.title, dialogs, toast })
  const book = workbookOf(document.ydoc)
  const sensitivity = cleanSensitivity(useBook(book, () => book.prop('sensitivity')))
  const hasSheets = useBook(book, () => book.sheets().length > 0)
  const [generation, setGeneration] = useState(0)

  const latest = useRef({ title: name.title, online })
  latest.current = { title: name.title, online }
  const [ctl, setCtl] = useState<SheetController | null>(null)
  const last = useRef<SheetController>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new generation starts with a new controller
  useLayoutEffect(() => {
    if (!hasSheets) return setCtl(null)
    const services: ScreenServices = {
      session,
      store,
      docId,
      dialogs,
      toast,
      file,
      drafts: document.drafts,
      onOpen,
      title: () => latest.current.title,
      online: () => !!latest.current.online,
      saved: () => document.saved(),
      onRestored: () => setGeneration(count => count + 1),
    }
    const made = new SheetController(book, services, LISTS)
    if (last.current?.book === book) made.resume(last.current)
    last.current = made
    setCtl(made)
    const stopKeeping = keepEntry(made, document)
    return () => {
      stopKeeping()
      made.close()
    }
  }, [book, hasSheets, generation, session, store, docId, dialogs, toast, file, onOpen, document])

  const { leave, question } = useLeaving({
    document,
    store,
    docId,
    title: name.title,
    words: WORDS,
    finish: () => {
      name.keep()
      return ctl?.editing.commit('none') ?? true
    },
    file,
    saveTo: async path => (ctl ? saveWorkbookTo(ctl, path) : 'failed'),
    saveCopy: async () => !!ctl && (await saveWorkbookAs(ctl)) === 'written',
    onClose,
  })

  const shown = hasSheets && ctl
  return (
    <ControllerContext value={ctl}>
      <div className="sheet-screen">
        <TitleBar
          session={session}
          document={document}
          online={online}
          name={name}
          words={WORDS}
          linked={useLinkedFile(store, docId)}
          without={['autoSave', 'account']}
          sensitivity={sensitivity}
          onLeave={() => void leave()}
          onNamed={() => ctl?.focusGrid()}
        >
          {shown && <QuickAccess />}
        </TitleBar>
        {shown && <Workspace key={shown.id} />}
        {question}
        {toastView}
      </div>
    </ControllerContext>
  )
}

/** Draws the screen again only when what `read` gives is another value. */
function useBook<T>({ ydoc }: Workbook, read: () => T): T {
  const subscribe = useCallback(
    (listener: () => void) => {
      ydoc.on('update', listener)
      return () => ydoc.off('update', listener)
    },
    [ydoc],
  )
  return useSyncExternalStore(subscribe, read)
}
