// What stands in the editing screen of an open presentation: its editor, under the frame's title bar.

import { useLayoutEffect, useRef, useState } from 'react'
import { tr } from '../../i18n'
import { setCloseGuard } from '../../lib/closeGuard'
import { Controller, type Host, Slot } from '../../point/commands'
import type { DeckSeed } from '../../point/files'
import { LISTS, Workspace } from '../../point/workspace'
import { useDialogs, useToast, useWindowChrome } from '../../ui'
import { type BodyProps, placeOf, TitleBar, useDocumentName, useFailureNotice, useStoring } from '../document'
import { WORDS } from './words'

export function PointBody(props: BodyProps<DeckSeed>) {
  const { session, store, sync, docId, online, document } = props
  useWindowChrome('brand')
  const dialogs = useDialogs()
  const { toast, toastView } = useToast()
  useFailureNotice(document, toast)
  const name = useDocumentName(store, docId, true)
  const [controller, setController] = useState<Controller | null>(null)
  const { store: stored, question } = useStoring(document, async () => !!(await controller?.cmd.saveAs()))

  const latest = useRef({ ...props, name })
  latest.current = { ...props, name }

  useLayoutEffect(() => {
    const host: Host = {
      ...{ session, store, docId, dialogs, toast },
      seed: latest.current.seed,
      remote: sync,
      title: () => latest.current.name.title,
      isOnline: () => latest.current.online,
      resync() {
        if (!document.getState().autoSave) return // switching it on begins one
        document.setAutoSave(false)
        document.setAutoSave(true)
      },
      async mayLeave() {
        latest.current.name.keep()
        return (await made.beforeLeaving()) && stored()
      },
      onOpen: (id, seed) => latest.current.onOpen(id, seed),
      onClose: () => latest.current.onClose(),
    }
    const made: Controller = new Controller(document.ydoc, host, LISTS)
    const unguard = setCloseGuard(host.mayLeave)
    setController(made)
    return () => {
      unguard()
      made.close()
    }
  }, [session, store, sync, docId, document, dialogs, toast, stored])

  if (!controller) return null
  const { cmd } = controller
  const { search } = LISTS
  const titleBar = () => {
    const path = store.pathOfDoc(docId)
    return (
      <TitleBar
        {...{ session, document, online, name }}
        words={WORDS}
        file={{ location: path ?? tr(placeOf(session.local)), path, onSaveAs: cmd.saveAs }}
        sensitivity={cmd.sensitivity}
        onLeave={cmd.close}
        onNamed={() => controller.focus()}
        onSearch={search && (text => search(controller, text))}
      >
        <Slot name="titleBar" controller={controller} />
      </TitleBar>
    )
  }
  return (
    <>
      <Workspace controller={controller} titleBar={titleBar} />
      {question}
      {toastView}
    </>
  )
}
