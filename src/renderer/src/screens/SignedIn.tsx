// The signed-in shell: one document list and one connection for the window, and the screen that stands in it.

import { Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { bridge, type KnownAccount, type OpenedFile, type Session } from '../../../bridge'
import { currentApp, type DocKind } from '../lib/apps'
import { hasQuestion } from '../lib/closeGuard'
import { DocStore } from '../lib/docStore'
import type { DocumentSeed } from '../lib/documentSeed'
import type { LinkedFile } from '../lib/fileLinks'
import { SyncClient } from '../lib/syncClient'
import { isWindowHeld } from '../lib/windowHold'
import { Boundary, useDialogs } from '../ui'
import { HomeScreen } from './HomeScreen'
import { areReturning, askTrouble, RETURNING_TITLE, TROUBLES } from './localTrouble'
import { type OpenDoc, useNextDoc } from './nextDoc'
import { type OpenFlow, type PdfFile, SCREENS } from './registry'
import { useShownFile } from './shownFile'
import { useTakeAlong } from './takeAlong'

const OPEN_DOC = `quorvel.openDoc.${currentApp}`
const OPEN_DOC_USER = `${OPEN_DOC}.user`

/** The open document belongs to one account: another one that signs in here starts afresh. */
function forgetOtherAccount(userId: string): void {
  const owner = sessionStorage.getItem(OPEN_DOC_USER)
  sessionStorage.setItem(OPEN_DOC_USER, userId)
  if (!owner || owner === userId) return
  sessionStorage.setItem(OPEN_DOC, '')
}

function firstDoc(userId: string): OpenDoc | null {
  let kept: string | null = null
  try {
    forgetOtherAccount(userId)
    kept = sessionStorage.getItem(OPEN_DOC)
  } catch (error) {
    console.error('[storage]', error) // counts as nothing kept
  }
  // A new window's address names its first document, and stays as it is: from then on the session knows what is open.
  const id = kept ?? new URLSearchParams(location.search).get('doc')
  return id ? { id } : null
}

function keepOpenDoc(id: string | undefined): void {
  try {
    sessionStorage.setItem(OPEN_DOC, id ?? '')
  } catch (error) {
    console.error('[storage]', error)
  }
}

interface SignedInProps {
  session: Session
  isNew: boolean // signed in on this page
  /** The account that was signed in last. */
  known: KnownAccount | null
  /** Opens what this computer has of that account. */
  onResume: (account: KnownAccount) => void
  onSignIn: (account: KnownAccount) => void
  onSignOut: () => void
  onSwitch: () => void
  /** `title`: that of the open document. */
  onExpired: (title?: string) => void
}

const app = currentApp as DocKind // a PDF window has a shell of its own

/**
 * Before a document's screen goes. React remembers the field with the keyboard until it hears of its end, which it does
 * not while it takes the field away; what the field refers to, and so the whole document, would stay in memory. A notice
 * about the document that opens stays, and keeps the keyboard.
 */
function leaveField(): void {
  const { activeElement: field } = document
  if (field instanceof HTMLElement && !field.closest('[role="dialog"]')) field.blur()
}

export function SignedIn(props: SignedInProps) {
  const { session, isNew, onExpired } = props
  const [doc, setDoc] = useState(() => firstDoc(session.user.id))
  const closeDoc = useCallback(() => {
    leaveField()
    setDoc(null)
  }, [])
  const { shown: pdf, show: showPdf, showAgain } = useShownFile()
  const [online, setOnline] = useState<boolean>()
  const [sync, setSync] = useState<SyncClient | null>(null)
  const { info } = useDialogs()

  const expired = useRef(() => onExpired())
  const last = session.local && props.known && !props.known.isEnded ? props.known : null
  const store = useMemo(() => {
    const ofLast = last && new DocStore({ ...last, token: '' }, () => undefined)
    return new DocStore(session, () => expired.current(), ofLast)
  }, [session, last])
  useEffect(() => {
    expired.current = () => onExpired(doc ? store.get(doc.id)?.title : undefined)
  })

  useEffect(() => {
    setOnline(session.token ? undefined : false)
    const client = new SyncClient(
      session.serverUrl,
      session.token,
      {
        onUnauthorized: () => expired.current(),
        onDocsChanged: () => void store.refresh(),
        onStatus: setOnline,
        onMerging: async ydoc => {
          // What two devices did apart is put right only in a document that its app watches.
          if (ydoc.share.has('sheets')) return (await import('./sheet/content')).watchMerge(ydoc)
          if (ydoc.share.has('slides')) return (await import('./point/merging')).watchMerge(ydoc)
          return (await import('./word/merging')).watchMerge(ydoc)
        },
      },
      session.user.id,
    )
    setSync(client)
    store.onResent = () => client.sendClosed()
    void store.refresh()
    return () => client.destroy()
  }, [session, store])

  const takeAlong = useTakeAlong(session, store, sync)
  useEffect(() => {
    if (isNew) takeAlong().catch(error => console.error('[take along]', error))
  }, [isNew, takeAlong])

  useEffect(() => {
    if (!session.local) return
    void askTrouble().then(trouble => {
      if (areReturning(trouble)) void info(RETURNING_TITLE, TROUBLES[trouble])
    })
  }, [session, info])

  useEffect(() => keepOpenDoc(doc?.id), [doc])

  const showDoc = useCallback((next: OpenDoc) => {
    leaveField()
    setDoc(next)
  }, [])
  const { open, sign } = useNextDoc(store, showDoc)
  const onOpen = useCallback(
    async (id: string, seed?: DocumentSeed) => {
      if (last && store.isOfLast(id)) {
        return bridge?.session.open({ ...last, token: '' }, id).catch(error => {
          console.error('[open]', error)
          void info('تعذّر فتح الملف', 'حدث خطأ غير متوقع. حاول مرة أخرى.')
        })
      }
      await open({ id, seed })
    },
    [store, last, info, open],
  )
  const onOpenPdf = useCallback(
    (file: PdfFile) => {
      showPdf(file)
      // The document under it comes back from its local copy: with its seed it would print again, and count as new.
      setDoc(under => under && { id: under.id })
    },
    [showPdf],
  )

  const shown = useRef(doc)
  shown.current = doc
  useEffect(() => {
    const flow: OpenFlow = { store, onOpen, onOpenPdf, notify: info }
    const own = () => (shown.current && store.fileOf(shown.current.id)) ?? undefined
    let turn = Promise.resolve()
    const take = () => {
      turn = turn.then(() => takeIncoming(flow, own)).catch(error => console.error('[open file]', error))
    }
    take()
    return bridge?.onIncomingFile(take)
  }, [store, onOpen, onOpenPdf, info])

  if (!sync || pdf === undefined) return null
  if (pdf) {
    return (
      <Boundary key={pdf.n} onRetry={showAgain} onLeave={() => showPdf(null)}>
        <Suspense>
          <SCREENS.pdf.Screen file={pdf.file} workId={pdf.workId} onClose={() => showPdf(null)} />
        </Suspense>
      </Boundary>
    )
  }
  const { Editor } = SCREENS[app]
  if (doc) {
    return (
      <Boundary key={doc.id} onRetry={() => setDoc({ id: doc.id })} onLeave={closeDoc}>
        {sign}
        <Suspense>
          <Editor
            session={session}
            store={store}
            sync={sync}
            online={online}
            docId={doc.id}
            seed={doc.seed}
            onOpen={onOpen}
            onOpenPdf={onOpenPdf}
            onClose={closeDoc}
          />
        </Suspense>
      </Boundary>
    )
  }
  return (
    <HomeScreen
      session={session}
      store={store}
      online={online}
      onOpen={onOpen}
      onOpenPdf={onOpenPdf}
      known={session.local ? props.known : null}
      onResume={props.onResume}
      onTakeAlong={() => void takeAlong(true)}
      onSignIn={props.onSignIn}
      onLogout={props.onSignOut}
      onSwitchAccount={props.onSwitch}
    />
  )
}

/**
 * A file that the host holds for this app. Asking again tells it that the window is free for another. What somebody is at
 * work on gives way to none; `own`: the file that it came from.
 */
async function takeIncoming(flow: OpenFlow, own: () => LinkedFile | undefined): Promise<void> {
  const file: OpenedFile | null | undefined = isWindowHeld()
    ? await bridge?.takeIncomingFile(true)
    : await bridge?.takeIncomingFile(await hasQuestion(), own())
  if (!file) return
  try {
    const start = await SCREENS[app].start()
    await start.openFile(flow, file)
  } finally {
    await takeIncoming(flow, own)
  }
}
