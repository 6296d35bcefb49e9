// The frame of an editing screen: it opens the document, shows that it is waiting, and ends the screen when the document
// is gone. What stands in the screen is the app's own.

import { type ComponentType, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { tr } from '../../i18n'
import type { DocumentSeed } from '../../lib/documentSeed'
import { DraftsContext } from '../../lib/drafts'
import { Icon, useDialogs, useWindowChrome, WindowDragStrip } from '../../ui'
import type { EditorScreenProps } from '../registry'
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
  const { info } = useDialogs()
  const [document, setDocument] = useState<OpenDocument<Seed> | null>(null)

  const latest = useRef({ words, info, onClose, seed, content })
  latest.current = { words, info, onClose, seed, content }

  useEffect(() => {
    let ended = false
    const onEnd = async (why: Ending) => {
      if (ended || opened.discarded) return
      ended = true
      const { words, info, onClose } = latest.current
      if (why === 'deleted') await info(words.deletedTitle, words.deleted)
      else await info(words.deniedTitle, why === 'denied' ? words.denied : words.unreadable)
      if (why === 'deleted') void store.refresh()
      onClose()
    }
    const file = latest.current.seed?.file
    const opened = new OpenDocument<Seed>({
      userId: session.user.id,
      docId,
      title: store.get(docId)?.title ?? '',
      sync,
      content: latest.current.content,
      seed: latest.current.seed,
      onEnd,
      onStored: () => file && store.linkFile(file.path, docId, file.modified),
    })
    // A document that the list has not learned of yet, such as one from a link, is not lost.
    let listed = !!store.get(docId)
    const unsubscribe = store.subscribe(() => {
      const entry = store.get(docId)
      if (listed && !entry) void onEnd('deleted')
      listed = !!entry
    })
    setDocument(opened)
    return () => {
      ended = true
      unsubscribe()
      opened.close()
    }
  }, [session.user.id, store, sync, docId])

  if (!document) return <Opening phase="opening" words={words} onClose={onClose} />
  return <Opened {...props} document={document} Body={Body} />
}

function Opened<Seed extends DocumentSeed>(
  props: DocumentScreenProps<Seed> & { document: OpenDocument<Seed> },
) {
  const { screen, document, words, Body } = props
  const phase = useSyncExternalStore(document.subscribe, () => document.getState().phase)
  if (phase !== 'open') return <Opening phase={phase} words={words} onClose={screen.onClose} />
  return (
    <DraftsContext value={document.drafts}>
      <Body {...screen} seed={screen.seed as Seed | undefined} document={document} />
    </DraftsContext>
  )
}

interface OpeningProps {
  phase: Phase
  words: DocumentWords
  onClose: () => void
}

/** Nothing but the canvas at first: most documents are there before the eye is. */
function Opening({ phase, words, onClose }: OpeningProps) {
  useWindowChrome('canvas')
  return (
    <div className="opening">
      <WindowDragStrip />
      <div className="opening-card">
        <span className="opening-sign" aria-hidden="true" />
        <p role="status">{tr(phase === 'waiting' ? words.waiting : words.opening)}</p>
        <button type="button" className="btn" onClick={onClose}>
          <Icon name="back" size={18} />
          {tr(words.back)}
        </button>
      </div>
    </div>
  )
}
