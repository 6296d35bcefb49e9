// What stands in the editing screen of an open presentation: its editor, under the frame's title bar.

import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { tr } from '../../i18n'
import { Controller, type Host, Slot } from '../../point/commands'
import type { DeckSeed } from '../../point/files'
import { LISTS, Workspace } from '../../point/workspace'
import { useDialogs, useToast, useWindowChrome } from '../../ui'
import {
  type BodyProps,
  placeOf,
  TitleBar,
  useDocumentFile,
  useDocumentName,
  useFailureNotice,
  useLeaving,
  useLinkedFile,
  useOthersLeaving,
} from '../document'
import { WORDS } from './words'

export function PointBody(props: BodyProps<DeckSeed>) {
  const { session, store, sync, docId, online, document } = props
  useWindowChrome('brand')
  const dialogs = useDialogs()
  const { toast, toastView } = useToast()
  useFailureNotice(document, toast)
  const name = useDocumentName(store, docId, true)
  const [controller, setController] = useState<Controller | null>(null)
  const file = useDocumentFile({ document, store, docId, title: name.title, dialogs, toast })
  const linked = useLinkedFile(store, docId)
  const { mayLeave, question } = useLeaving({
    ...{ document, store, docId, file, title: name.title, words: WORDS },
    async finish() {
      name.keep()
      return (await controller?.beforeLeaving()) ?? true
    },
    saveTo: async path => controller?.cmd.saveTo(path) ?? 'failed',
    saveCopy: async () => controller?.cmd.saveAs() ?? false,
    onClose: props.onClose,
  })

  const latest = useRef({ ...props, name })
  latest.current = { ...props, name }

  useLayoutEffect(() => {
    const host: Host = {
      ...{ session, store, docId, dialogs, toast, file, mayLeave },
      seed: latest.current.seed,
      remote: sync,
      title: () => latest.current.name.title,
      isOnline: () => !!latest.current.online,
      resync() {
        if (!document.getState().autoSave) return // switching it on begins one
        document.setAutoSave(false)
        document.setAutoSave(true)
      },
      onOpen: (id, seed) => latest.current.onOpen(id, seed),
      onClose: () => latest.current.onClose(),
    }
    const made = new Controller(document.ydoc, host, LISTS)
    setController(made)
    return () => made.close()
  }, [session, store, sync, docId, document, dialogs, toast, file, mayLeave])

  const history = useCallback(() => controller?.deck.undo, [controller])
  useOthersLeaving(document.ydoc, history, toast)

  if (!controller) return null
  const { cmd } = controller
  const { search } = LISTS
  const titleBar = () => (
    <TitleBar
      {...{ session, document, online, name, linked }}
      words={WORDS}
      file={{ location: tr(placeOf(session.local)), onSaveAs: () => void cmd.saveAs() }}
      sensitivity={cmd.sensitivity}
      onLeave={cmd.close}
      onNamed={() => controller.focus()}
      onSearch={search && (text => search(controller, text))}
    >
      <Slot name="titleBar" controller={controller} />
    </TitleBar>
  )
  return (
    <>
      <Workspace controller={controller} titleBar={titleBar} />
      {question}
      {toastView}
    </>
  )
}
