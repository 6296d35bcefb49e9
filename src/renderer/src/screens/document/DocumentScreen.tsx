// The frame of an editing screen: it opens the document, shows that it is waiting, and ends the screen when the document
// is gone. What stands in the screen is the app's own.

import { type ComponentType, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import * as Y from 'yjs'
import { tr } from '../../i18n'
import { fileKind } from '../../lib/apps'
import type { DocumentSeed } from '../../lib/documentSeed'
import { DraftsContext } from '../../lib/drafts'
import { furtherBehind } from '../../lib/fileLinks'
import { orphansOf } from '../../lib/orphans'
import { Icon, useDialogs, useWindowChrome, WindowDragStrip } from '../../ui'
import type { EditorScreenProps } from '../registry'
import { OrphanCards } from './OrphanCard'
import { type DocumentContent, type Ending, OpenDocument, type Phase } from './openDocument'
import type { DocumentWords } from './words'
import './document.css'

export interface BodyProps<Seed extends DocumentSeed> extends Omit<EditorScreenProps, 'seed'> {
  seed?: Seed
  document: OpenDocument<Seed>
}

interface DocumentScreenProps<Seed extends DocumentSeed> {
  screen: EditorScreenProps
  content: DocumentContent<Seed>
  words: DocumentWords
  Body: ComponentType<BodyProps<Seed>>
}

export function DocumentScreen<Seed extends DocumentSeed>(props: DocumentScreenProps<Seed>) {
  const { screen, content, words, Body } = props
  const { session, store, sync, docId, onClose } = screen
  const seed = screen.seed as Seed | undefined
  const dialogs = useDialogs()
  const [document, setDocument] = useState<OpenDocument<Seed> | null>(null)

  const latest = useRef({ ...screen, words, dialogs, seed, content })
  latest.current = { ...screen, words, dialogs, seed, content }

  useEffect(() => {
    let ended = false
    const onEnd = async (why: Ending) => {
      if (ended || opened.discarded) return
      ended = true
      const { words, dialogs, onOpen, onClose } = latest.current
      if (why === 'deleted') {
        const isOpen = opened.getState().phase === 'open'
        const answer = isOpen && (await dialogs.decide(words.deletedTitle, words.deleted, KEEPING))
        if (answer === 'keep') {
          orphansOf(opened.ydoc).putAllBack()
          const id = await store.keep(docId, title).catch(error => {
            console.error('[local copy]', error) // a full disk: the new one has all from here, and the old one stays
            return store.create(title, fileKind(docId)).id
          })
          opened.passOn(id)
          return onOpen(id, { state: Y.encodeStateAsUpdate(opened.ydoc) })
        }
        if (answer) void store.forget(docId)
        else void store.refresh()
      } else await dialogs.info(words.deniedTitle, why === 'denied' ? words.denied : words.unreadable)
      onClose()
    }
    const file = latest.current.seed?.file
    let title = store.get(docId)?.title ?? ''
    const opened = new OpenDocument<Seed>({
      userId: session.user.id,
      docId,
      title,
      sync,
      content: latest.current.content,
      seed: latest.current.seed,
      onEnd,
      onStored: () => {
        const { path, modified = 0, sign, leftOut } = file ?? {}
        const behind = opened.getState().edited
        const link = { id: docId, modified, sign, leftOut, behind, noted: true }
        if (path) void store.linkFile(path, link).then(noteBehind) // until then, a change found no file to note it of
      },
      listed: store.settled,
    })
    const noteBehind = () => {
      const { edited } = opened.getState()
      const file = store.fileOf(docId)
      if (file && furtherBehind(file.behind, edited) !== file.behind)
        void store.noteBehind(docId, behind => furtherBehind(behind, opened.getState().edited)) // may be written by then
    }
    const stopNoting = opened.subscribe(noteBehind)
    // A document that the list has not learned of yet, such as one from a link, is not lost.
    let listed = !!store.get(docId)
    const unsubscribe = store.subscribe(() => {
      const entry = store.get(docId)
      if ((listed && !entry) || store.isDeleted(docId)) void onEnd('deleted')
      listed = !!entry
      title = entry?.title ?? title
    })
    setDocument(opened)
    return () => {
      ended = true
      unsubscribe()
      stopNoting()
      opened.close()
    }
  }, [session.user.id, store, sync, docId])

  if (!document) return <Opening phase="opening" words={words} onClose={onClose} />
  return <Opened {...props} document={document} Body={Body} />
}

const KEEPING = [
  { value: 'keep', label: 'الاحتفاظ به كمستند جديد' },
  { value: 'leave', label: 'إغلاق' },
] as const

function Opened<Seed extends DocumentSeed>(
  props: DocumentScreenProps<Seed> & { document: OpenDocument<Seed> },
) {
  const { screen, document, words, Body } = props
  const phase = useSyncExternalStore(document.subscribe, () => document.getState().phase)
  // After the effects of the body, which has its editor by then.
  useEffect(() => {
    if (phase === 'open') document.meetAccount()
  }, [document, phase])
  const ready = useSyncExternalStore(document.subscribe, () => document.getState().ready)
  if (phase !== 'open') {
    const onClose = () => {
      if (document.isUnmade) void document.discard().then(() => screen.store.remove(screen.docId))
      screen.onClose()
    }
    return <Opening {...{ phase, words, ready, onClose }} />
  }
  return (
    <DraftsContext value={document.drafts}>
      <Body {...screen} seed={screen.seed as Seed | undefined} document={document} />
      <OrphanCards ydoc={document.ydoc} />
    </DraftsContext>
  )
}

interface OpeningProps {
  phase: Phase
  /** How much of it is, from 0 to 1, where that takes long. */
  ready?: number
  words: DocumentWords
  onClose: () => void
}

/** Nothing but the canvas at first: most documents are there before the eye is. */
function Opening({ phase, ready, words, onClose }: OpeningProps) {
  useWindowChrome('canvas')
  return (
    <div className="opening">
      <WindowDragStrip />
      <div className="opening-card">
        <span className="opening-sign" aria-hidden="true" />
        <p role="status">{tr(phase === 'waiting' ? words.waiting : words.opening)}</p>
        {ready !== undefined && <progress value={ready} aria-label={tr(words.opening)} />}
        <button type="button" className="btn" onClick={onClose}>
          <Icon name="back" size={18} />
          {tr(words.back)}
        </button>
      </div>
    </div>
  )
}
