// The start screen of the PDF app: opening, merging, making PDFs of pictures, and the files used last.

import { useEffect, useRef, useState } from 'react'
import { bridge, type FileBytes, type RecentFile } from '../../../../bridge'
import { nameInOrder, tr, trWith } from '../../i18n'
import { APP_NAMES } from '../../lib/apps'
import { friendlyDate, shortFolder, wholePath } from '../../lib/fileWords'
import { useRecentFiles } from '../../lib/recentFiles'
import { searchText } from '../../lib/textSearch'
import { expectPages, findLostWork, work } from '../../pdf'
import { Icon, type IconName, LanguageSwitch, Logo, useDialogs, useToast, useWindowChrome } from '../../ui'
import type { PdfFile } from '../registry'
import { AppSwitcher } from '../start/AppSwitcher'
import { FolderPath, SearchBox, throughFiles } from '../start/FileList'
import { useStartKeys } from '../start/useStartKeys'
import { bareName, blobOf, type WorkFile } from './saving'
import { whichAreUnread, whichPicturesAreUnread } from './unread'
import '../start/start.css'
import './pdf.css'

/**
 * Renders the start screen and turns each way into a document (the file picker, a recent file, a
 * merge, a set of pictures, lost work) into one WorkFile handed to `onOpen`. Bytes read or made
 * here pass through `light`, which moves them into a Blob. Merging and pictures share one routine,
 * `make`, driven by a MakeWish record with the kinds of file, the least number, the messages and
 * the work itself. While `busy` holds a text, the tiles are disabled and that text is shown as the
 * sign of work.
 */
interface PdfHomeProps {
  onOpen: (file: WorkFile) => void
}

/**
 * The same filter serves opening a single file and choosing the files to merge.
 */
const PDF = [{ name: 'PDF', extensions: ['pdf'] }]
const PICTURES = [{ name: 'صورة', extensions: ['png', 'jpg', 'jpeg', 'webp', 'gif', 'bmp'] }]

/**
 * Stands in `data` wherever the content lies in `blob` or `lost` instead. Whoever reads a WorkFile
 * must therefore look at those two first, as `startOf` in PdfScreen does.
 */
const EMPTY = new Uint8Array()

/** The shell holds on to what it is given for as long as the file is open: not to its bytes. */
const light = (file: PdfFile): WorkFile => ({ ...file, data: EMPTY, blob: new Blob([file.data as BlobPart]) })

/** A name without its last extension. */
const withoutKind = (name: string) => name.replace(/\.[^.]*$/, '')

/**
 * Each word of the query must occur in the name or the folder, in any order, so "tax home" finds
 * tax.pdf in a folder called home. An empty query has no words, `every` is then true, and the
 * whole list stays in its order.
 */
function findRecent(files: readonly RecentFile[], query: string): readonly RecentFile[] {
  const words = searchText(query).split(/\s+/).filter(Boolean)
  return files.filter(({ name, folder }) => {
    // Query and file go through the same searchText, so they are compared in the same form. The
    // space between name and folder keeps a word from matching across the border of the two.
    const text = searchText(`${name} ${folder}`)
    return words.every(word => text.includes(word))
  })
}

export function PdfHome({ onOpen }: PdfHomeProps) {
  const [query, setQuery] = useState('')
  const [busy, setBusy] = useState('')
  const { files, forget } = useRecentFiles()
  const { info } = useDialogs()
  const { toast, toastView } = useToast()
  useWindowChrome('light')
  useEffect(() => {
    document.title = APP_NAMES.pdf
  }, [])

  // What becomes ready after another file has been opened opens nothing any more.
  const isHere = useRef(true)
  // Holds the newest callback, so that the effect that looks for lost work can run on mounting
  // alone and still call the current `onOpen`.
  const open = useRef(onOpen)
  useEffect(() => {
    open.current = onOpen
  })
  useEffect(() => {
    // Set here and not only as the first value: React's strict mode runs the cleanup and then the
    // effect again on the same component, and the ref would otherwise stay false.
    isHere.current = true
    // Lost work carries its own content in `lost`, hence the empty data. A failed search is only
    // logged, and the start screen goes on as usual.
    findLostWork().then(
      lost => lost && isHere.current && open.current({ name: lost.name, data: EMPTY, lost }),
      error => console.warn('[pdf] unsaved work:', error),
    )
    return () => {
      isHere.current = false
    }
  }, [])

  // An empty answer, which a missing bridge gives too, ends without a message. Only a call that
  // throws leads to the dialog.
  const browse = async () => {
    try {
      const file = await bridge?.openFile(PDF)
      if (file) onOpen(light(file))
    } catch (error) {
      console.error('[pdf]', error)
      await info('تعذّر فتح الملف', 'الملف كبير جدًا أو لا يمكن قراءته.')
    }
  }

  // The keyboard follows the same rule as the tiles: nothing is opened while files are being made.
  useStartKeys({ onOpen: () => !busy && void browse() })

  const openRecent = async ({ path }: RecentFile) => {
    // A failed read is logged and becomes undefined, so it ends in the same toast as a missing
    // bridge. Without a bridge the whole chain is skipped, `catch` included.
    const file = await bridge?.files.read(path).catch(error => console.error('[pdf]', error))
    if (file) onOpen(light(file))
    else toast('تعذّر فتح الملف. ربما نُقل أو حُذف.')
  }

  /** Asks for files and makes one new PDF of them. */
  const make = async (wish: MakeWish) => {
    let chosen: FileBytes[]
    try {
      // No bridge and no answer both become an empty list, which ends quietly below, before any
      // sign of work is shown.
      chosen = (await bridge?.openFiles(wish.kinds)) ?? []
    } catch (error) {
      console.error('[pdf]', error)
      return info(...wish.cannotOpen)
    }
    if (!chosen.length) return
    // The `!` holds because an empty choice has already returned: with `least` 1 this line is
    // never true. A wish with a higher `least` must bring its own `tooFew`; one file chosen for a
    // merge (1 < 2) shows it.
    if (chosen.length < wish.least) return info(...wish.tooFew!)
    setBusy(wish.busy)
    try {
      const bytes = await wish.make(chosen)
      if (isHere.current) onOpen(light({ name: wish.name(chosen), data: bytes, fresh: true }))
    } catch (error) {
      console.error('[pdf]', error)
      const [title, message] = wish.failed
      // Asked only after a failure, because it reads the files again one by one. If it finds
      // nothing or fails itself, the general message is shown. `busy` still holds its text
      // meanwhile, since `finally` comes after this wait.
      const why = await wish.why?.(chosen).catch(() => undefined)
      void info(title, why ?? message) // not waited for: the sign of work must not go on behind it
    } finally {
      setBusy('')
    }
  }

  const shown = findRecent(files, query)
  // Icon, label, hint and action, in this order. The texts are translated only when drawn, and the
  // label is also the React key, so no two tiles may share one.
  const tiles: readonly (readonly [IconName, string, string, () => void])[] = [
    ['folder-open', 'فتح ملف PDF', 'اقرأ وعدّل النص والصور، ووقّع، ونظّم الصفحات', browse],
    ['merge-files', 'دمج ملفات PDF', 'اجمع عدة ملفات في ملف واحد بالترتيب الذي تختاره', () => make(MERGE)],
    ['file-image', 'صور إلى PDF', 'كل صورة في صفحة، مثل المسح الضوئي بالجوال', () => make(FROM_PICTURES)],
  ]
  return (
    <div className="start">
      <header className="start-top patterned">
        <span className="start-brand" translate="no">
          <Logo size={28} app="pdf" />
          <b>{APP_NAMES.pdf}</b>
        </span>
        <SearchBox
          label="بحث في ملفات PDF"
          placeholder="ابحث في ملفات PDF الأخيرة"
          value={query}
          onChange={setQuery}
        />
        <span className="start-state">
          <Icon name="drive" size={18} />
          <span>{tr('ملفاتك على هذا الجهاز')}</span>
        </span>
      </header>
      <nav className="start-nav" aria-label={tr('أقسام البداية')}>
        <AppSwitcher />
        <span className="bar-space" />
        <LanguageSwitch className="nav-language" />
      </nav>
      <main className="start-main" onKeyDown={throughFiles}>
        <h1>{tr(new Date().getHours() < 12 ? 'صباح الخير' : 'مساء الخير')}</h1>
        <div className="pdf-tiles">
          {tiles.map(([icon, label, hint, run]) => (
            <button key={label} type="button" className="pdf-tile" disabled={!!busy} onClick={run}>
              <Icon name={icon} size={32} />
              <span className="two-lines">
                <b>{tr(label)}</b>
                <small>{tr(hint)}</small>
              </span>
            </button>
          ))}
        </div>
        {busy && (
          <p className="pdf-busy" role="status">
            <span className="pdf-spinner" />
            {tr(busy)}
          </p>
        )}
        <section className="pdf-recent">
          <h2>{tr('الملفات الأخيرة')}</h2>
          {shown.length ? (
            <ul aria-label={tr('ملفات PDF الأخيرة')}>
              {shown.map(file => (
                <RecentRow key={file.path} file={file} onOpen={openRecent} onForget={forget} />
              ))}
            </ul>
          ) : (
            <p>
              {tr(query.trim() ? 'لا توجد ملفات بهذا الاسم.' : 'ملفات PDF التي تفتحها أو تحفظها تظهر هنا.')}
            </p>
          )}
        </section>
      </main>
      {toastView}
    </div>
  )
}

/**
 * Spread into `info` as its two arguments, so the title must stay first.
 */
type Message = readonly [title: string, message: string]

interface MakeWish {
  kinds: { name: string; extensions: string[] }[]
  /**
   * Fewer files than this end with `tooFew`, none at all with no message.
   */
  least: number
  tooFew?: Message
  cannotOpen: Message
  failed: Message
  why?: (files: readonly FileBytes[]) => Promise<string | undefined> // says more
  busy: string
  /**
   * Called only once `make` has succeeded, and never with an empty list.
   */
  name: (files: readonly FileBytes[]) => string
  /**
   * Must answer the bytes of the finished PDF. A rejection leads to `failed`, or to what `why`
   * finds.
   */
  make: (files: readonly FileBytes[]) => Promise<Uint8Array>
}

const MERGE: MakeWish = {
  kinds: PDF,
  least: 2,
  tooFew: [
    'اختر أكثر من ملف',
    'للدمج اختر ملفين أو أكثر معًا (اضغط Ctrl مع النقر لاختيار عدة ملفات). يمكنك أيضًا فتح ملف ثم إضافة صفحات إليه من «إدراج من ملف».',
  ],
  cannotOpen: ['تعذّر فتح الملفات', 'أحد الملفات كبير جدًا أو لا يمكن قراءته.'],
  failed: ['تعذّر الدمج', 'لم نتمكن من قراءة أحد الملفات. قد يكون محميًا بكلمة مرور أو تالفًا.'],
  why: whichAreUnread,
  busy: 'جارٍ دمج الملفات…',
  // The ending is taken off and put back, so the name ends in .pdf once whether or not the
  // translation keeps it.
  name: () => `${bareName(tr('ملف مدمج.pdf'))}.pdf`,
  make: async chosen => {
    // The same blobs serve the merge and the check after it. The check is awaited before the bytes
    // are returned, so its rejection counts as a failed merge and nothing is opened.
    const files = chosen.map(({ data }) => blobOf(data))
    const { bytes, added } = await work('mergeFiles', [files])
    await expectPages(files, added)
    return bytes
  },
}

const FROM_PICTURES: MakeWish = {
  kinds: PICTURES,
  least: 1,
  cannotOpen: ['تعذّر فتح الصور', 'إحدى الصور كبيرة جدًا أو لا يمكن قراءتها.'],
  failed: ['تعذّر التحويل', 'لم نتمكن من قراءة إحدى الصور.'],
  why: whichPicturesAreUnread,
  busy: 'جارٍ تحويل الصور…',
  // One picture lends its name, so scan.jpg becomes scan.pdf; several get a common name. `first!`
  // holds because `make` returns early on an empty choice.
  name: ([first, ...others]) => (others.length ? tr('صور.pdf') : `${withoutKind(first!.name)}.pdf`),
  make: async files => (await work('picturesToPdf', [files.map(({ data }) => blobOf(data))])).bytes,
}

interface RecentRowProps {
  file: RecentFile
  onOpen: (file: RecentFile) => void
  onForget: (file: RecentFile) => void
}

/**
 * The button that opens and the one that removes stand side by side, since HTML allows no button
 * inside another. A click on removing therefore does not open the file as well.
 */
function RecentRow({ file, onOpen, onForget }: RecentRowProps) {
  return (
    <li className="file-row">
      <button
        type="button"
        className="file-row-open"
        title={wholePath(file.path)}
        onClick={() => onOpen(file)}
      >
        <Icon name="file-pdf" size={24} />
        <span className="file-row-words">
          <b dir="auto">{nameInOrder(file.name)}</b>
          <FolderPath path={shortFolder(file.folder)} />
        </span>
        <time className="file-row-date" translate="no">
          {friendlyDate(file.openedAt)}
        </time>
      </button>
      <span className="file-row-tools">
        <button
          type="button"
          className="icon-btn"
          aria-label={trWith('إزالة {0} من القائمة', file.name)}
          title={tr('إزالة من القائمة')}
          onClick={() => onForget(file)}
        >
          <Icon name="close" size={18} />
        </button>
      </span>
    </li>
  )
}
