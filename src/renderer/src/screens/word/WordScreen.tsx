// The editing screen of a word-processor document: its text, kept on this computer and merged through the account.

import { Collaboration } from '@tiptap/extension-collaboration'
import { EditorContent, useEditor } from '@tiptap/react'
import { StarterKit } from '@tiptap/starter-kit'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { IndexeddbPersistence } from 'y-indexeddb'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { tr } from '../../i18n'
import { localDbName } from '../../lib/serverClient'
import type { SaveState } from '../../lib/syncClient'
import { Icon, Logo, useDialogs, useWindowChrome, WindowDragStrip } from '../../ui'
import type { EditorScreenProps } from '../registry'
import './word.css'

/** After the local copy is known to be empty, the server has this long to bring the document. */
const SERVER_WAIT_MS = 2500

export default function WordScreen(props: EditorScreenProps) {
  const { session, store, sync, docId, seed, onClose } = props
  const [ydoc, setYdoc] = useState<Y.Doc | null>(null)
  const [ready, setReady] = useState(!!seed?.fresh)
  const [saveState, setSaveState] = useState<SaveState>('offline')
  const { info } = useDialogs()

  useEffect(() => {
    const doc = new Y.Doc()
    const awareness = new Awareness(doc)
    const local = new IndexeddbPersistence(localDbName(session.user.id, docId), doc)
    let timer: ReturnType<typeof setTimeout> | undefined
    const show = () => setReady(true)
    const leave = async (title: string, message: string) => {
      await info(title, message)
      onClose()
    }
    local.whenSynced.then(() => {
      if (doc.getXmlFragment('default').length) show()
      else timer = setTimeout(show, SERVER_WAIT_MS)
    })
    const detach = sync.attach(docId, doc, awareness, store.get(docId)?.title ?? '', {
      onSynced: show,
      onSaveState: setSaveState,
      onDeleted: () => leave('المستند محذوف', 'حُذف هذا المستند من جهاز آخر على نفس الحساب.'),
      onDenied: () => leave('لا يمكن فتح المستند', 'هذا المستند لا يتبع حسابك.'),
    })
    setYdoc(doc)
    return () => {
      clearTimeout(timer)
      detach()
      awareness.destroy()
      local.destroy().then(
        () => doc.destroy(),
        error => console.error('[local copy]', error),
      )
    }
  }, [session, store, sync, docId, info, onClose])

  if (!ydoc || !ready) return <Opening />
  return <WordBody {...props} ydoc={ydoc} saveState={saveState} />
}

function Opening() {
  useWindowChrome('canvas')
  return (
    <div className="opening">
      <WindowDragStrip />
      <p>{tr('جارٍ فتح المستند…')}</p>
    </div>
  )
}

const STATES: Record<SaveState, string> = {
  offline: 'محفوظ على هذا الجهاز',
  saving: 'جارٍ الحفظ…',
  saved: 'محفوظ',
  failed: 'محفوظ على هذا الجهاز',
}

interface WordBodyProps extends EditorScreenProps {
  ydoc: Y.Doc
  saveState: SaveState
}

function WordBody({ store, docId, onClose, ydoc, saveState }: WordBodyProps) {
  useWindowChrome('brand')
  const stored = useSyncExternalStore(store.subscribe, () => store.get(docId)?.title ?? '')
  const [typed, setTyped] = useState<string | null>(null) // while the name box has the focus
  const editor = useEditor(
    {
      extensions: [StarterKit.configure({ undoRedo: false }), Collaboration.configure({ document: ydoc })],
      autofocus: 'end',
      editorProps: { attributes: { 'aria-label': tr('مستند'), dir: 'auto' } },
    },
    [ydoc],
  )
  useEffect(() => {
    if (stored) document.title = stored
  }, [stored])

  const keepName = () => {
    if (typed !== null && typed.trim() !== stored) store.rename(docId, typed)
    setTyped(null)
  }
  return (
    <div className="word">
      <header className="title-bar patterned">
        <button
          type="button"
          className="icon-btn"
          aria-label={tr('الرجوع إلى المستندات')}
          title={tr('الرجوع إلى المستندات')}
          onClick={onClose}
        >
          <Icon name="back" />
        </button>
        <Logo size={26} />
        <input
          id="doc-title-input"
          className="document-name"
          dir="auto"
          aria-label={tr('اسم المستند')}
          value={typed ?? stored}
          onChange={event => setTyped(event.target.value)}
          onBlur={keepName}
        />
        <span className="save-state" role="status">
          {tr(STATES[saveState])}
        </span>
      </header>
      <main className="word-pages">
        <EditorContent editor={editor} className="word-page" />
      </main>
    </div>
  )
}
