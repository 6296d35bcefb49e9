// The editing screen of one PDF.

import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { bridge } from '../../../../bridge'
import { isolate, tr, trWith } from '../../i18n'
import { APP_NAMES, currentApp } from '../../lib/apps'
import { chordsOf } from '../../lib/chords'
import { clipOf, writeClip } from '../../lib/clipboard'
import {
  htmlOfTables,
  newKey,
  type PageContent,
  type PdfEdit,
  type PdfMode,
  PdfPage,
  type PdfSnap,
  PdfThumbs,
  pickImage,
  SignatureDialog,
  type StampPicture,
  selectedText,
  stampBox,
  startHistory,
  work,
} from '../../pdf'
import { picturesIn } from '../../pictures'
import { Icon, Logo, useDialogs, useToast, useWindowChrome, WindowDragStrip } from '../../ui'
import { Notices } from './Notices'
import { PageBar } from './PageBar'
import { PdfToolbar } from './PdfToolbar'
import { type Baked, bake, bareName, blobOf, bytesOf, type WorkFile } from './saving'
import { useChosenPages } from './useChosenPages'
import { useHistory } from './useHistory'
import { useKeptWork } from './useKeptWork'
import { useOwnFile } from './useOwnFile'
import { usePageTools } from './usePageTools'
import { useShownPdf } from './useShownPdf'
import './pdf.css'
import { nameOfPath } from '../../lib/fileNames'
import { isWrongPlace, saveFault } from '../../lib/fileWords'

interface PdfScreenProps {
  file: WorkFile
  fresh?: boolean // made here and never saved
  backLabel?: string
  onClose: () => void
}

const PDF = [{ name: 'PDF', extensions: ['pdf'] }]
const NO_EDITS: readonly PdfEdit[] = []
const PICTURE_WIDTH = 240 // points, at most
const POINTS = 0.75 // for a pixel
const pause = () => new Promise(resolve => setTimeout(resolve, 30))

const startOf = ({ data, blob, lost }: WorkFile) =>
  lost
    ? startHistory(lost.data, lost.edits, lost.covered)
    : startHistory(blob ?? new Blob([data as BlobPart]))

export function PdfScreen({ file, fresh, backLabel = 'الرجوع إلى المستندات', onClose }: PdfScreenProps) {
  const { history, latest, dispatch } = useHistory(() => startOf(file))
  const { cur, past, future } = history
  const dialogs = useDialogs()
  const { form, confirm, info } = dialogs
  const own = useOwnFile(file, dialogs)
  const { name } = own.file
  const { toast, toastView } = useToast()

  const askPassword = async (wrong: boolean) => {
    const title = wrong ? 'كلمة المرور غير صحيحة' : 'هذا الملف محمي بكلمة مرور'
    const field = { name: 'password', label: 'كلمة مرور الملف', type: 'password' } as const
    return (await form(title, [field], 'فتح'))?.password ?? null
  }
  const { shown, failed, canEdit } = useShownPdf(cur, askPassword)
  const readOnly = canEdit !== true
  const count = shown?.sizes.length ?? 0

  const [saved, setSaved] = useState<PdfSnap | null>(
    fresh || (file.lost && !file.lost.comesBack?.isSaved) ? null : cur,
  )
  const savedNow = useRef(saved)
  const markSaved = (snap: PdfSnap) => {
    savedNow.current = snap
    setSaved(snap)
  }
  const isUnsaved = cur !== saved

  const [mode, setMode] = useState<PdfMode>('edit')
  const [zoom, setZoom] = useState(1)
  const [saving, setSaving] = useState(false)
  const { kept, onTyping } = useKeptWork(own.file, file.lost, cur, isUnsaved, saving)
  const [placing, setPlacing] = useState<StampPicture | null>(null)
  const [signing, setSigning] = useState(false)
  const [copying, setCopying] = useState(false) // the text of many pages takes a while
  const [notErased, setNotErased] = useState(0)
  const [contents, setContents] = useState<ReadonlyMap<number, PageContent>>(new Map()) // of pages seen so far

  const version = shown?.rev
  const workspace = useRef<HTMLDivElement>(null)
  const { selected, select, show, following } = useChosenPages(workspace, count, version)
  useEffect(() => {
    if (version !== undefined) setContents(new Map())
  }, [version])
  useEffect(() => {
    document.title = `${name} - ${APP_NAMES[currentApp === 'pdf' ? 'pdf' : 'word']}`
  }, [name])
  useWindowChrome(shown && !failed ? 'brand' : 'canvas')

  useEffect(() => {
    const onLeave = (event: BeforeUnloadEvent) => {
      const field = document.activeElement
      if (field instanceof HTMLElement && field.matches('.pdf-text-editor')) field.blur() // what was typed counts
      if (!kept.isHandedOver && latest.current.cur !== savedNow.current) event.preventDefault()
    }
    window.addEventListener('beforeunload', onLeave)
    return () => window.removeEventListener('beforeunload', onLeave)
  }, [latest, kept])

  // The pages keep these, so that one redraws only for its own edits.
  const apply = useCallback(
    (key: string, edit: PdfEdit | null) => dispatch({ type: 'apply', key, edit }),
    [dispatch],
  )
  const onContent = useCallback(
    (index: number, content: PageContent) => setContents(before => new Map(before).set(index, content)),
    [],
  )
  const onAddedText = useCallback(() => setMode('edit'), [])
  const notifyImageError = useCallback(
    () => void info('تعذّر إدراج الصورة', 'لم نتمكن من قراءة ملف الصورة.'),
    [info],
  )
  const notifyNoFont = useCallback(
    () => info('تعذّر تعديل النص', 'لا يوجد على هذا الجهاز خط يكتب بعض حروف هذا السطر، فبقي كما كان.'),
    [info],
  )
  const onPlace = useCallback(
    (index: number, x: number, y: number) => {
      const size = shown?.sizes[index]
      if (!placing || !size) return
      const key = newKey('stamp')
      const box = stampBox(placing, { width: size.w, height: size.h }, x, y)
      apply(key, { kind: 'stamp', key, page: index, ...box, src: placing.src, what: placing.what })
      setPlacing(null)
      setMode('edit')
    },
    [placing, shown, apply],
  )

  const isCurrent = shown?.rev === cur.rev
  const byPage = useMemo(() => {
    const pages = new Map<number, PdfEdit[]>()
    for (const edit of cur.edits.values()) {
      const page = pages.get(edit.page)
      if (page) page.push(edit)
      else pages.set(edit.page, [edit])
    }
    return pages
  }, [cur.edits])
  const stable = useRef(new Map<number, readonly PdfEdit[]>())
  const editsOf = (index: number): readonly PdfEdit[] => {
    const edits = (isCurrent && byPage.get(index)) || NO_EDITS
    const before = stable.current.get(index)
    if (before?.length === edits.length && before.every((edit, i) => edit === edits[i])) return before
    stable.current.set(index, edits)
    return edits
  }

  const baked = (snap: PdfSnap): Promise<Baked> => bake(snap, shown!)
  const tools = usePageTools({
    latest,
    dispatch,
    count,
    selected,
    select,
    canRun: !!shown && isCurrent && !readOnly,
    baked,
    keepBytes: data => kept.keepBytes(data),
    info,
    toast,
  })
  const { working, canChange } = tools

  const chooseMode = (next: PdfMode) => {
    setMode(next)
    setPlacing(null)
  }
  const place = (picture: StampPicture) => {
    setPlacing(picture)
    setMode('place')
  }
  const addPicture = async (from: () => Promise<string | null | undefined>) => {
    try {
      const src = await from()
      if (!src) return
      const picture = new Image()
      picture.src = src
      await picture.decode()
      const w = Math.min(PICTURE_WIDTH, picture.naturalWidth * POINTS)
      place({ src, w, h: (w * picture.naturalHeight) / picture.naturalWidth, what: 'picture' })
    } catch (error) {
      console.error('[pdf]', error)
      notifyImageError()
    }
  }

  const tellNotSaved = (error: unknown, path: string | null | undefined, usual: string) => {
    console.error('[pdf]', error)
    return info('تعذّر الحفظ', path && isWrongPlace(error) ? saveFault(error, nameOfPath(path)) : usual)
  }

  const choosePath = async (name: string) => bridge?.chooseSavePath(`${name}.pdf`, PDF)
  const isSaving = useRef(false)
  const save = async () => {
    if (!canChange || isSaving.current) return
    isSaving.current = true
    let path: string | null | undefined
    try {
      await pause()
      path = await choosePath(bareName(name))
      if (!path) return
      setSaving(true)
      const snap = latest.current.cur
      const { data, covered } = await baked(snap)
      path = await own.write(path, await bytesOf(data), () => choosePath(`${bareName(name)} (2)`))
      if (!path) return
      markSaved(snap)
      own.moveTo(path)
      setNotErased(covered.length)
      toast(trWith('تم حفظ {0}', isolate(nameOfPath(path))))
    } catch (error) {
      await tellNotSaved(
        error,
        path,
        'لم نتمكن من كتابة ملف PDF. قد يكون مفتوحًا في برنامج آخر. ملفك الأصلي لم يتغير.',
      )
    } finally {
      isSaving.current = false
      setSaving(false)
    }
  }

  const extract = async () => {
    const { chosen } = tools
    if (!canChange || !chosen.length) return
    const part = chosen.length > 1 ? trWith('{0} صفحة', chosen.length) : tr(`صفحة ${chosen[0]! + 1}`)
    const proposal = `${bareName(name)} - ${part}`
    const wanted = await choosePath(proposal)
    if (!wanted) return
    await tools.alone(async () => {
      try {
        const { data, covered } = await baked(latest.current.cur)
        const { bytes } = await work('extractPages', [blobOf(data), chosen])
        const path = await own.write(wanted, bytes, () => choosePath(`${proposal} (2)`))
        if (!path) return
        const left = covered.filter(page => chosen.includes(page)).length
        toast(trWith('تم حفظ {0}', isolate(nameOfPath(path))))
        if (left)
          await info(
            'تنبيه',
            tr(
              `لم نتمكن من مسح أصل ${left} من التعديلات من داخل الصفحات المحفوظة فغطّيناه، فقد يبقى موجودًا. لا تعتمد عليه لإخفاء معلومات سرية.`,
            ),
          )
      } catch (error) {
        await tellNotSaved(error, wanted, 'لم نتمكن من حفظ الصفحات في ملف جديد.')
      }
    })
  }

  const close = async () => {
    const leave =
      latest.current.cur === savedNow.current ||
      (await confirm('الخروج بدون حفظ؟', 'تعديلاتك على ملف PDF لم تُحفظ بعد، وستضيع عند الخروج.', {
        submit: 'خروج بدون حفظ',
        danger: true,
      }))
    if (!leave) return
    kept.end(true)
    onClose()
  }

  const undo = () => !working && dispatch({ type: 'undo' })
  const redo = () => !working && dispatch({ type: 'redo' })
  const keys: Record<string, () => void> = {
    F12: save,
    'Ctrl+S': save,
    'Ctrl+Z': undo,
    'Ctrl+Y': redo,
    'Ctrl+Shift+Z': redo,
    // The browser would stop at the last page that is drawn.
    ...(mode === 'read' && { 'Ctrl+A': () => getSelection()?.selectAllChildren(workspace.current!) }),
  }
  const onKey = (event: KeyboardEvent) => {
    if (document.querySelector('[aria-modal="true"]')) return
    if (event.key === 'Escape' && mode === 'place') return chooseMode('edit')
    const run = chordsOf(event)
      .map(chord => keys[chord])
      .find(Boolean)
    if (!run) return
    event.preventDefault()
    run()
  }
  /** A copied picture is placed by the next click, like one from a file. */
  const onPaste = ({ target, clipboardData }: ClipboardEvent) => {
    const isText = target instanceof HTMLElement && (target.isContentEditable || 'value' in target)
    if (isText || !clipboardData || !canChange || document.querySelector('[aria-modal="true"]')) return
    const clip = clipOf(clipboardData)
    void addPicture(async () => (await picturesIn(clip))[0])
  }
  const onCopy = (event: ClipboardEvent) => {
    const isField = event.target instanceof HTMLElement && 'value' in event.target
    const text =
      isField || mode !== 'read' || !shown ? null : selectedText(workspace.current!, { ...shown, editsOf })
    if (text === null) return
    event.preventDefault()
    if (typeof text === 'string') {
      const html = htmlOfTables(text)
      event.clipboardData?.setData('text/plain', text)
      if (html) event.clipboardData?.setData('text/html', html)
      return
    }
    setCopying(true)
    const copyAll = async () => {
      const all = await text
      const html = htmlOfTables(all)
      return html ? writeClip({ text: all, html }) : navigator.clipboard.writeText(all)
    }
    copyAll()
      .then(
        () => toast('تم نسخ النص'),
        error => {
          console.error('[pdf]', error)
          toast('تعذّر النسخ')
        },
      )
      .finally(() => setCopying(false))
  }
  const heard = useRef({ onKey, onPaste, onCopy })
  useEffect(() => {
    heard.current = { onKey, onPaste, onCopy }
  })
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => heard.current.onKey(event)
    const onPaste = (event: ClipboardEvent) => heard.current.onPaste(event)
    const onCopy = (event: ClipboardEvent) => heard.current.onCopy(event)
    window.addEventListener('keydown', onKey)
    window.addEventListener('paste', onPaste)
    window.addEventListener('copy', onCopy)
    return () => {
      window.removeEventListener('keydown', onKey)
      window.removeEventListener('paste', onPaste)
      window.removeEventListener('copy', onCopy)
    }
  }, [])

  if (failed) {
    return (
      <div className="pdf-blank">
        <WindowDragStrip />
        <p>{trWith('تعذّر فتح "{0}". قد يكون الملف تالفًا، أو أُلغي إدخال كلمة مروره.', isolate(name))}</p>
        <button type="button" className="btn primary" onClick={onClose}>
          {tr('رجوع')}
        </button>
      </div>
    )
  }
  if (!shown) {
    return (
      <div className="pdf-blank" role="status">
        <WindowDragStrip />
        <span className="pdf-spinner" />
        <p>{tr('جارٍ فتح الملف…')}</p>
      </div>
    )
  }
  return (
    <div className="pdf-screen" data-accent="pdf">
      <header className="title-bar patterned">
        <button
          type="button"
          className="icon-btn"
          aria-label={tr(backLabel)}
          title={tr(backLabel)}
          onClick={close}
        >
          <Icon name="back" />
        </button>
        <Logo size={26} app={currentApp === 'pdf' ? 'pdf' : 'word'} />
        <b className="pdf-name" dir="auto" translate="no">
          {name}
        </b>
        <span className="save-state">{trWith('{0} صفحة', count)}</span>
        {isUnsaved && <span className="save-state pdf-unsaved">{tr('غير محفوظ')}</span>}
      </header>
      <PdfToolbar
        mode={mode}
        placing={placing}
        readOnly={readOnly}
        saving={saving}
        working={working}
        canSave={canChange}
        canUndo={past.length > 0}
        canRedo={future.length > 0}
        zoom={zoom}
        onMode={chooseMode}
        onSign={() => setSigning(true)}
        onPicture={() => addPicture(pickImage)}
        onUndo={undo}
        onRedo={redo}
        onZoom={setZoom}
        onSave={save}
      />
      <PageBar tools={tools} count={count} onExtract={extract} />
      <Notices
        canEdit={canEdit}
        contents={[...contents.values()]}
        notErased={notErased}
        mode={mode}
        placing={placing}
      />
      <div className="pdf-body">
        <PdfThumbs
          pdf={shown.pdf}
          sizes={shown.sizes}
          editsOf={editsOf}
          selected={selected}
          canChange={canChange}
          onSelect={select}
          onShow={show}
          onMove={tools.move}
          onDelete={() => tools.chosen.length < count && tools.remove()}
        />
        <div ref={workspace} className="pdf-workspace" dir="ltr" {...following}>
          {shown.sizes.map(({ key, w, h }, index) => (
            <PdfPage
              key={key}
              pdf={shown.pdf}
              data={shown.data}
              index={index}
              width={w}
              height={h}
              zoom={zoom}
              mode={signing ? 'place' : mode} // nothing stays chosen behind the dialog
              readOnly={readOnly}
              edits={editsOf(index)}
              apply={apply}
              onTyping={onTyping}
              onContent={onContent}
              onAddedText={onAddedText}
              notifyImageError={notifyImageError}
              notifyNoFont={notifyNoFont}
              onPlace={onPlace}
            />
          ))}
        </div>
      </div>
      {signing && (
        <SignatureDialog
          onDone={picture => {
            setSigning(false)
            place(picture)
          }}
          onCancel={() => setSigning(false)}
        />
      )}
      {copying ? (
        <div className="toast" role="status">
          {tr('جارٍ نسخ النص…')}
        </div>
      ) : (
        toastView
      )}
    </div>
  )
}
