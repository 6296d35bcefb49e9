// The editing screen of one PDF.

import { useCallback, useEffect, useRef, useState } from 'react'
import { isolate, nameInOrder, tr, trWith } from '../../i18n'
import { APP_NAMES, currentApp } from '../../lib/apps'
import {
  onPageKey,
  type PageContent,
  type PdfEdit,
  PdfPage,
  type PdfSnap,
  PdfThumbs,
  pickImage,
  SignatureDialog,
  startHistory,
} from '../../pdf'
import { Icon, Logo, useDialogs, useToast, useWindowChrome, WindowDragStrip } from '../../ui'
import { Notices } from './Notices'
import { PageBar } from './PageBar'
import { PdfToolbar } from './PdfToolbar'
import { type Baked, bake, type WorkFile } from './saving'
import { useChosenPages } from './useChosenPages'
import { useClipboard } from './useClipboard'
import { useFieldWay } from './useFieldWay'
import { useHistory } from './useHistory'
import { useInTurn } from './useInTurn'
import { useKeptWork } from './useKeptWork'
import { useKeys } from './useKeys'
import { useLeaving } from './useLeaving'
import { useOwnFile } from './useOwnFile'
import { usePageEdits } from './usePageEdits'
import { usePageFocus } from './usePageFocus'
import { usePageTools } from './usePageTools'
import { usePlacing } from './usePlacing'
import { useSavedState } from './useSavedState'
import { useSaving } from './useSaving'
import { useShownPdf } from './useShownPdf'
import { useStepToast } from './useStepToast'
import './pdf.css'

/**
 * Keeps the open document as a history of snapshots and draws the current one, `cur`. useShownPdf
 * loads it into `shown`, from which the pages and thumbnails are drawn, while edits and page
 * changes go to `dispatch` and come back as a new `cur`. Loading takes time, so `shown` can lag
 * behind; until their versions agree, the pages take no edits and the page tools may not run.
 * Saving and extracting get `baked`, which draws the pending edits into the bytes. Toolbar, page
 * bar and keyboard share the commands wrapped by useInTurn.
 */
interface PdfScreenProps {
  file: WorkFile
  workId: string // under which its unsaved work is kept
  fresh?: boolean // made here and never saved
  backLabel?: string
  onClose: () => void
}

/**
 * The order matters: files from the start screen carry empty `data`, with the content in `lost` or
 * `blob`, so `data` is used only when neither is there. Lost work also brings back its edits and
 * the list of pages with covered content.
 */
const startOf = ({ data, blob, lost }: WorkFile) =>
  lost
    ? startHistory(lost.data, lost.edits, lost.covered)
    : startHistory(blob ?? new Blob([data as BlobPart]))

export function PdfScreen(props: PdfScreenProps) {
  const { file, workId, fresh, backLabel = 'الرجوع إلى المستندات', onClose } = props
  const { history, latest, dispatch } = useHistory(() => startOf(file))
  const { cur, past, future } = history
  const dialogs = useDialogs()
  const { form, confirm, info } = dialogs
  const own = useOwnFile(file, dialogs)
  const { name } = own.file
  const { toast, toastView } = useToast()

  // Answers null when the dialog gives no values. `wrong` only changes the title, so that a second
  // question says why it is asked.
  const askPassword = async (wrong: boolean) => {
    const title = wrong ? 'كلمة المرور غير صحيحة' : 'هذا الملف محمي بكلمة مرور'
    const field = { name: 'password', label: 'كلمة مرور الملف', type: 'password' } as const
    return (await form(title, [field], 'فتح'))?.password ?? null
  }
  const { shown, failed, access } = useShownPdf(cur, askPassword)
  // Three states: null while the access is not yet known, then true or false. `readOnly` treats
  // null like false, so nothing can be edited too early, while Notices gets the value itself and
  // can tell the two apart.
  const canEdit = access?.canEdit ?? null
  const readOnly = canEdit !== true
  const count = shown?.sizes.length ?? 0
  const version = shown?.rev
  // With version 3 on the screen and 4 in `cur`, this is false: the pages drawn are still the
  // former ones, and an index may mean another page. Before anything is shown, `version` is
  // undefined and this is false too.
  const isCurrent = version === cur.rev

  // Names the state that counts as saved at the start. A file made here has none (null), nor has
  // lost work unless its `comesBack` says that it was saved. A file opened in the usual way starts
  // out as saved.
  const saved = useSavedState(cur, () => (fresh || (file.lost && !file.lost.comesBack?.isSaved) ? null : cur))
  const { isUnsaved, isSaving } = saved
  const { kept, onTyping } = useKeptWork(own.file, workId, cur, isUnsaved, isSaving)
  const close = useLeaving({ latest, saved, kept, confirm, onClose })

  const [zoom, setZoom] = useState(1)
  const [signing, setSigning] = useState(false)
  // Keyed by the page's index, not by its `key`, so entries past the end must be dropped when
  // pages go.
  const [contents, setContents] = useState<ReadonlyMap<number, PageContent>>(new Map()) // of pages seen so far
  const workspace = useRef<HTMLDivElement>(null)
  const { selected, select, show, resize, following } = useChosenPages(workspace, count, version)
  // After a change to its pages, what is known holds until each is read anew, else the notices would come and go.
  useEffect(() => {
    // When 5 pages become 3, the entries 0 to 2 stay and 3 and 4 go. Without this, the notices
    // would go on speaking of pages that no longer exist.
    if (version !== undefined) setContents(before => new Map([...before].filter(([index]) => index < count)))
  }, [version, count])
  useEffect(() => {
    // The same screen also runs with `currentApp` other than 'pdf'; the title and the logo then
    // take the name and sign of the word app.
    document.title = `${isolate(name)} - ${APP_NAMES[currentApp === 'pdf' ? 'pdf' : 'word']}`
  }, [name])
  useWindowChrome(shown ? 'brand' : 'canvas')

  // As the other apps do: a message over the start screen.
  const leaveUnread = useRef(() => {
    onClose()
    const reason = 'تعذّر فتح "{0}". قد يكون الملف تالفًا، أو أُلغي إدخال كلمة مروره.'
    void info('تعذّر فتح الملف', trWith(reason, isolate(name)))
  })
  useEffect(() => {
    // The function stays in a ref from the first render, so this effect depends on `failed` alone
    // and does not close and tell again when a callback or the name changes.
    if (failed) leaveUnread.current()
  }, [failed])

  // The pages keep these, so that one redraws only for its own edits.
  const apply = useCallback(
    (key: string, edit: PdfEdit | null) => dispatch({ type: 'apply', key, edit }),
    [dispatch],
  )
  // Builds on the map before it, not on the one from the last render, so pages that report in
  // quick succession do not overwrite each other's entry. The copy is needed because React takes
  // the same Map for no change.
  const onContent = useCallback(
    (index: number, content: PageContent) => setContents(before => new Map(before).set(index, content)),
    [],
  )
  const notifyImageError = useCallback(
    () => void info('تعذّر إدراج الصورة', 'لم نتمكن من قراءة ملف الصورة.'),
    [info],
  )
  const notifyNoFont = useCallback(
    () => info('تعذّر تعديل النص', 'لا يوجد على هذا الجهاز خط يكتب بعض حروف هذا السطر، فبقي كما كان.'),
    [info],
  )
  const notifyFixedText = useCallback(
    () => toast('لا يمكن تعديل هذا النص: إما أنه مائل أو لا يذكر الملف حروفه. يمكنك إضافة نص جديد.'),
    [toast],
  )
  const tellStep = useStepToast(cur, toast)
  // What Escape has discarded comes back with the next undo, until another step follows. Where steps can be redone, only its
  // message brings it back: it takes their place.
  const [givenUp, setGivenUp] = useState<{ snap: PdfSnap; putBack: () => void } | null>(null)
  const notifyGivenUp = useCallback(
    (putBack: () => void) => {
      // Read from `latest` and not from `cur`, so this callback need not change with each step and
      // the pages that receive it are not redrawn for it.
      const snap = latest.current.cur
      const putBackOnce = () => {
        setGivenUp(null) // also where no font can write it, else each further undo would try it again
        putBack()
      }
      // The message's button and the next undo share this one function. Whichever comes first
      // clears `givenUp`, so that undo does not put the text back a second time.
      setGivenUp({ snap, putBack: putBackOnce })
      tellStep(snap, 'تم إلغاء ما كتبته', { label: 'تراجع', run: putBackOnce })
    },
    [tellStep, latest],
  )
  // Any other snapshot ends the offer, as the text belongs to the state in which it was discarded.
  // Answering `last` itself where nothing changed spares a redraw.
  useEffect(() => setGivenUp(last => (last?.snap === cur ? last : null)), [cur])
  // Compares the snapshot again because the effect above runs only after drawing: the first render
  // with a new `cur` still sees the old `givenUp`.
  const discarded = givenUp?.snap === cur && !future.length ? givenUp : null
  // Null while an older version is on the screen, since the edits in `cur` belong to the pages of
  // the new one.
  const { editsOf, values } = usePageEdits(isCurrent ? cur.edits : null)
  const { mode, placing, chooseMode, place, addPicture, onPlace } = usePlacing(shown, apply, notifyImageError)
  const onAddedText = useCallback(() => chooseMode('edit'), [chooseMode])
  usePageFocus(workspace, mode, cur, version)
  const { entered, onFieldsLeft, onFieldsEntered } = useFieldWay(shown, show)

  // Draws with the file that is shown now. A snapshot without edits is answered with its own data,
  // and `shown` is not touched.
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
    tellStep,
  })
  const { working, canChange } = tools
  const { save, extract, notErased } = useSaving({
    latest,
    own,
    saved,
    tools,
    isSigned: !!access?.isSigned,
    baked,
    confirm,
    info,
    toast,
  })

  // After Escape has discarded text, the first undo brings the text back and the following one
  // undoes a step.
  const undo = () => (discarded ? discarded.putBack() : tools.step('undo'))
  const redo = () => tools.step('redo')
  const onPages = (run: () => unknown) => ({ run, isFree: canChange })
  const { turnLeft, turnRight, moveUp, moveDown, remove, insertFiles, insertBlank } = tools.actions
  // Undo and redo wait only for work that is going on, page changes for `canChange`. Saving is
  // also free in a read-only file: its button is disabled there, but the keys still lead to it.
  const inTurn = useInTurn({
    undo: { run: undo, isFree: !working },
    redo: { run: redo, isFree: !working },
    save: { run: save, isFree: canChange || readOnly },
    turnLeft: onPages(turnLeft),
    turnRight: onPages(turnRight),
    moveUp: onPages(moveUp),
    moveDown: onPages(moveDown),
    remove: onPages(remove),
    insertFiles: onPages(insertFiles),
    insertBlank: onPages(insertBlank),
    extract: onPages(extract),
  })
  // The keys use the same wrapped commands as the buttons, so both obey the same `isFree`. Escape
  // and Ctrl+A have an action only in the modes named; elsewhere their value is false.
  useKeys({
    F12: inTurn('save'),
    'Ctrl+S': inTurn('save'),
    'Ctrl+Z': inTurn('undo'),
    'Ctrl+Y': inTurn('redo'),
    'Ctrl+Shift+Z': inTurn('redo'),
    Escape: (mode === 'place' || mode === 'add-text') && (() => chooseMode('edit')),
    // The browser would stop at the last page that is drawn.
    'Ctrl+A': mode === 'read' && (() => getSelection()?.selectAllChildren(workspace.current!)),
  })
  // The clipboard gets the shown file only in reading mode, and null in the others.
  const reading = mode === 'read' ? shown : null
  const isCopying = useClipboard({ workspace, reading, editsOf, values, canChange, addPicture, toast })

  // Must stay below all hooks: React needs the same hooks in the same order at each render, with
  // or without a file to show.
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
          {nameInOrder(name)}
        </b>
        <span className="save-state">{trWith('{0} صفحة', count)}</span>
        {isUnsaved && <span className="save-state pdf-unsaved">{tr('غير محفوظ')}</span>}
      </header>
      <PdfToolbar
        mode={mode}
        placing={placing}
        readOnly={readOnly}
        saving={isSaving}
        canUndo={past.length > 0 || !!discarded}
        canRedo={future.length > 0}
        zoom={zoom}
        onMode={chooseMode}
        onSign={() => setSigning(true)}
        onPicture={() => addPicture(pickImage)}
        onUndo={inTurn('undo')}
        onRedo={inTurn('redo')}
        onZoom={next => resize(() => setZoom(next))}
        onSave={inTurn('save')}
      />
      <PageBar tools={tools} readOnly={readOnly} count={count} inTurn={inTurn} />
      <Notices
        canEdit={canEdit}
        isEncrypted={!!access?.isEncrypted}
        contents={[...contents.values()]}
        notErased={notErased}
        mode={mode}
        placing={placing}
      />
      <div className="pdf-body">
        <PdfThumbs
          pdf={shown.pdf}
          data={shown.data}
          sizes={shown.sizes}
          editsOf={editsOf}
          values={values}
          selected={selected}
          canChange={canChange}
          onSelect={select}
          onShow={show}
          onMove={tools.move}
          onDelete={() => !readOnly && tools.chosen.length < count && inTurn('remove')()}
        />
        <div
          ref={workspace}
          className="pdf-workspace"
          dir="ltr"
          data-region="document"
          onKeyDown={event => onPageKey(event, readOnly ? 'read' : mode)}
          {...following}
        >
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
              readOnly={readOnly || !isCurrent} // an edit would land on the page that stands there in the next version
              edits={editsOf(index)}
              values={values}
              apply={apply}
              onTyping={onTyping}
              onFieldsLeft={onFieldsLeft}
              entered={entered?.page === index ? entered.way : undefined}
              onFieldsEntered={onFieldsEntered}
              onContent={onContent}
              onAddedText={onAddedText}
              notifyImageError={notifyImageError}
              notifyNoFont={notifyNoFont}
              notifyFixedText={notifyFixedText}
              notifyGivenUp={notifyGivenUp}
              onPlace={onPlace}
              isStop={index === (selected.at(-1) ?? 0)}
            />
          ))}
        </div>
      </div>
      {signing && (
        <SignatureDialog
          onDone={picture => {
            // While `signing` is true, the pages are told 'place' whatever `mode` holds, and
            // clearing it gives them the real mode again. Cancelling does only that; a finished
            // signature also goes to `place`.
            setSigning(false)
            place(picture)
          }}
          onCancel={() => setSigning(false)}
        />
      )}
      {isCopying ? (
        <div className="toast" role="status">
          {tr('جارٍ نسخ النص…')}
        </div>
      ) : (
        toastView
      )}
    </div>
  )
}
