// The file of an open document: one way of saving for every app. Before a file is written over that held more than the
// document has, a question names what would go; and what the file holds from then on is noted.

import { bridge, type FileFilter } from '../../../bridge'
import { COMMA, isolate, tr, trWith } from '../i18n'
import { fileKind, isUntitled } from '../lib/apps'
import type { DocStore } from '../lib/docStore'
import {
  becomesOwn,
  furtherBehind,
  isForeign,
  isOfficeFile,
  isPlainText,
  keepsDocument,
  type LinkedFile,
  titleOfFile,
} from '../lib/fileLinks'
import { extensionOf, nameOfPath } from '../lib/fileNames'
import { fileSign } from '../lib/fileSign'
import { saveFault } from '../lib/fileWords'
import type { HeldState } from '../lib/heldState'
import type { FiledState } from '../lib/localCopy'
import { StillKeys } from '../lib/stillKeys'
import type { Dialogs } from './dialogs'

export interface WrittenFile {
  /** Null when the host has written the file, as it does with a PDF. */
  bytes: Uint8Array | null
  /** Arabic names of what the document has and this kind of file does not keep. */
  lost?: readonly string[]
  /** Other programs may show some of it otherwise: said when the file is first written. */
  isShownOtherwise?: boolean
  /** It still has what opening the document's file left out. */
  isOriginal?: boolean
  /** But for these, which a change here or opening took from it. */
  gone?: readonly string[]
  /** A sentence about it that no name says. */
  note?: string
  /** The part of the document that this kind of file holds alone. */
  part?: string
  /** The document has more, of which nothing is said as nobody looks for it in a file: the recipients of letters. */
  isLess?: boolean
}

/** How an app writes its documents. */
export interface FileWriting {
  /** For the save dialog, in the interface language. */
  filters: readonly FileFilter[]
  /** The name to propose for a document without a file, with or without its extension. */
  name: string
  /** The extension to propose in place of one that does not keep the document. */
  extension: string
  /**
   * Null when the user was told why this document does not become such a file. `held` is the part of the document that
   * the file holds so far: empty for the one that it was opened with, undefined where it holds none.
   */
  write: (path: string, title: string, held?: string) => Promise<WrittenFile | null>
  /** Why it could not be written. */
  fault?: (error: unknown, name: string) => string | Promise<string>
  /** "Your document": where what the file lost is still to be found. */
  stays: string
  /** Asked before a new file is written without what changes took from the one that was opened: its name, and what. */
  leaves?: string
}

export interface FileOwner {
  store: DocStore
  docId: string
  dialogs: Dialogs
  toast: (text: string) => void
  title: () => string
  /** What is changed from now on will not be in the file. To be told whether the document's own file was written. */
  beginSaving: () => (isOwnWritten: boolean) => void
  /** Where it was changed since. */
  edited: () => 'here' | 'others' | undefined
  /** Whether the document keeps what came in its file beside what it shows. */
  hasOriginal: () => boolean
  /** To have the document later as it is now. */
  holdState: () => HeldState
  /** Notes what its own file was written from; null where that keeps everything. */
  noteFiled: (filed: FiledState | null) => Promise<void>
  /** The document goes on in another file: this one leads to a copy of what it was written from, if that was noted. */
  leaveIn: (file: LinkedFile) => Promise<void>
}

export type SaveEnd = 'written' | 'failed' | 'cancelled'

/** What is said of a document's file, beside its path. */
export const FILE_STATES = {
  same: 'في الملف كل تغييراتك.',
  behind: 'ليست آخر تغييراتك في الملف. احفظ لتكتبها فيه.',
}

const DIFFERING = 'قد يظهر بعض المستند بشكل مختلف في برامج أخرى.'
const OVERWRITING = 'الكتابة فوق الملف'
const GOES = 'إذا كتبت فوق «{0}» لن يكون فيه: {1}.'
const UNREAD = 'ما لم تقرأه نسخة سابقة من البرنامج'
const CHANGED = 'غيّر برنامج آخر «{0}» منذ فُتح هنا أو حُفظ. إذا كتبت فوقه ضاعت تلك التغييرات.'
const TAKEN =
  'حُفظ المستند «{1}» في «{0}» بعد هذا. إذا كتبت فوقه لن يكون فيه إلا هذا المستند؛ ويبقى الآخر في قائمتك.'
const CHOICES = [
  { value: 'other', label: 'حفظ باسم آخر' },
  { value: 'write', label: 'الكتابة فوقه' },
] as const

/** Asked before a file is written over; null when it is not to be written at all. */
export const askToOverwrite = (dialogs: Dialogs, warning: string) =>
  dialogs.choose(OVERWRITING, warning, CHOICES)

export const changedElsewhere = (path: string) => trWith(CHANGED, isolate(nameOfPath(path)))

export function refuseKind(dialogs: Dialogs, path: string): Promise<unknown> {
  const message = 'لا نعرف كيف نحفظ "{0}". اختر نوع الملف من القائمة في نافذة الحفظ.'
  return dialogs.info('صيغة غير مدعومة', trWith(message, isolate(nameOfPath(path))))
}

const withoutExtension = (path: string) => path.replace(/\.[^./\\]*$/, '')
/** Several documents of one file bear numbers; a year at the end of its own name is none. */
const isCalledAs = (title: string, path: string) =>
  [title, title.replace(/ \(\d+\)$/, '')].includes(titleOfFile(path))

/** A print takes the window's title. */
async function underTitle<T>(title: string, print: () => Promise<T>): Promise<T> {
  const before = document.title
  document.title = title
  try {
    return await print()
  } finally {
    if (document.title === title) document.title = before
  }
}

/** Whether the file has these bytes, whatever its time says. */
async function holds(path: string, sign: string | undefined): Promise<boolean> {
  const file = sign ? await bridge?.files.read(path) : null
  return !!file && (await fileSign(file.data)) === sign
}

/** What this screen knows of a file that it wrote; copies have no link that keeps it. */
interface Known {
  /** What the user was told that it does not keep. */
  lost: readonly string[]
  part?: string
  /** The file's time after that, and the sign of its bytes. Absent for a PDF, which may have been signed since. */
  modified?: number
  sign?: string
}

export class DocumentFile {
  /** The document's own file when this screen last wrote it. From then on Save writes there without a question. */
  #written: string | null = null
  readonly #known = new Map<string, Known>()

  #saving: Promise<unknown> = Promise.resolve()

  constructor(private readonly owner: FileOwner) {}

  /** Ends with the saving that has begun: before, nobody knows what the file holds. */
  async settled(): Promise<void> {
    await this.#saving
  }

  /** What opening the document's file left out. */
  leftOut(): readonly string[] {
    const { store, docId } = this.owner
    return store.fileOf(docId)?.leftOut ?? []
  }

  /** Where the document lives, also since another window has saved it elsewhere. */
  #own(): string | undefined {
    const { store, docId } = this.owner
    return store.fileOf(docId)?.path ?? this.#written ?? undefined // taken by another document: Save asks about that
  }

  /** The file that leaving and Save write to: it can take all changes, and the host lets us. */
  async target(): Promise<string | null> {
    const { store, docId } = this.owner
    const path = this.#written && this.#own()
    if (path) return this.#takenBy(path) ? null : path
    const own = store.fileOf(docId)
    if (!own || !(own.written || keepsDocument(own.path, fileKind(docId)))) return null
    return (await bridge?.files.info(own.path)) ? own.path : null
  }

  /** Where this screen has saved before, without a question; else where the user says. */
  async save(writing: FileWriting): Promise<SaveEnd> {
    await this.#saving // pressed twice, the second one knows the file only when the first has ended
    const own = this.#written && this.#own()
    return own ? this.saveTo(own, writing) : this.saveAs(writing)
  }

  async saveAs(writing: FileWriting): Promise<SaveEnd> {
    const path = await this.#ask(this.#proposal(writing), writing)
    return path ? this.saveTo(path, writing) : 'cancelled'
  }

  saveTo(path: string, writing: FileWriting): Promise<SaveEnd> {
    // One after the other: which file is the document's own is known only when the one before is written.
    const saving = this.#saving.then(() => this.#write(path, writing))
    this.#saving = saving
    return saving
  }

  async #write(path: string, writing: FileWriting): Promise<SaveEnd> {
    const { owner } = this
    const { store, docId, dialogs, toast } = owner
    const name = nameOfPath(path)
    if (isForeign(path, fileKind(docId))) {
      await refuseKind(dialogs, path)
      return 'failed'
    }
    const isPrint = extensionOf(path) === 'pdf'
    const own = this.#own()
    const isOwn = !isPrint && becomesOwn(path, own, fileKind(docId))
    const titleBefore = owner.title()
    const title = this.#titleFor(path, isOwn)
    const settle = owner.beginSaving()
    const keys = new StillKeys()
    let isOwnWritten = false
    let sign: string | undefined
    let held: HeldState | undefined
    try {
      const making = isPrint
        ? underTitle(title, () => writing.write(path, title))
        : writing.write(path, title, this.#partIn(path))
      if (isOwn) held = owner.holdState() // what is typed from now on is not in the file
      const file = await making
      if (!file) return 'failed'
      const { lost = [], isShownOtherwise = false, isOriginal = false } = file
      const link = store.links()[path]
      const known = link?.id === docId ? link : undefined // what another document lost there was told of that one
      const isFirst = !this.#known.has(path) && !known?.written
      const told = this.#known.get(path)?.lost ?? known?.lost ?? []
      const gone = (file.gone ?? []).filter(name => !told.includes(name))
      let isAsked = false
      if (file.bytes) {
        const warning = await this.#warning(path, lost, gone, isOriginal)
        const isLeaving = !warning && gone.length > 0 && !!writing.leaves
        if (warning || isLeaving) await keys.wait()
        isAsked = !!warning
        const answer = warning ? await askToOverwrite(dialogs, warning) : 'write'
        if (!answer) return 'cancelled'
        if (answer === 'other') {
          const other = await this.#ask(`${withoutExtension(path)} (2).${extensionOf(path)}`, writing)
          return other ? this.#write(other, writing) : 'cancelled'
        }
        if (isLeaving) {
          const question = trWith(writing.leaves!, isolate(name), gone.map(tr).join(COMMA))
          if (!(await dialogs.confirm('حفظ', question, { submit: 'حفظ' }))) return 'cancelled'
        }
        sign = await fileSign(file.bytes)
        await bridge?.writeSavedFile(path, file.bytes)
      }
      isOwnWritten = isOwn
      settle(isOwnWritten)
      if (!isPrint && title !== titleBefore) store.rename(docId, title)
      const written = {
        lost: [...lost, ...(file.gone ?? [])],
        part: file.part ?? this.#known.get(path)?.part,
      }
      this.#known.set(path, written)
      if (!isPrint) await this.#note(path, { ...written, sign }, isOwn, isOriginal)
      toast(trWith('تم حفظ {0}', name))
      if (held) {
        const left = own !== path && this.#linked(own)
        if (left) await owner.leaveIn(left)
        const hasMore = written.lost.length > 0 || file.isLess
        await owner.noteFiled(sign && hasMore ? { sign, state: held.state() } : null)
      }
      const news = (text: string, names: readonly string[]) => {
        const untold = names.filter(name => !told.includes(name))
        return untold.length ? [trWith(text, untold.map(tr).join(COMMA))] : []
      }
      const notes = [
        ...news(writing.stays, isAsked ? [] : lost),
        ...(isShownOtherwise && isFirst ? [tr(DIFFERING)] : []),
      ]
      if (notes.length || file.note) await keys.wait()
      if (notes.length) await dialogs.info('تم الحفظ', notes.join('\n'))
      if (file.note) await dialogs.info('تم الحفظ', file.note)
      return 'written'
    } catch (error) {
      console.error('[save]', error)
      const fault = writing.fault ?? saveFault
      await keys.wait()
      await dialogs.info('تعذّر الحفظ', await fault(error, name))
      return 'failed'
    } finally {
      keys.end()
      held?.end()
      settle(isOwnWritten)
    }
  }

  async #ask(proposal: string, { filters }: FileWriting): Promise<string | null> {
    return (await bridge?.chooseSavePath(proposal, [...filters])) ?? null
  }

  /** The file that was opened or saved, or one beside it where its kind does not keep the document. */
  #proposal({ name, extension }: FileWriting): string {
    const own = this.#own()
    if (!own) return name
    if (this.#written || keepsDocument(own, fileKind(this.owner.docId))) return own
    return `${withoutExtension(own)}.${extension}`
  }

  /**
   * A document without a name of its own, or with that of its file, is called as the file that it is saved as, and so is
   * what was made of one without a name, such as its letters. A print bears that name alone.
   */
  #titleFor(path: string, isOwn: boolean): string {
    const { store } = this.owner
    const title = this.owner.title()
    const own = this.#own()
    const follows = own && isOwn && isCalledAs(title, own)
    const name = titleOfFile(path)
    // Its number tells it from an earlier one of this file.
    if (follows && own === path && title !== name && store.list().some(doc => doc.title === name))
      return title
    return isUntitled(title.replace(/ \([^()]+\)$/, '')) || follows ? name : title
  }

  /** What writing over the file would take from it; null when there is nothing. */
  async #warning(
    path: string,
    lost: readonly string[],
    gone: readonly string[],
    isOriginal: boolean,
  ): Promise<string | null> {
    const { store, docId } = this.owner
    const link = store.links()[path]
    const written = this.#known.get(path)
    const present = (link || written) && (await bridge?.files.info(path))
    if (!present) return null
    // A file that was written here has lost all that it can lose.
    const isUnread = link?.id === docId && !link.written && !link.noted && !this.owner.hasOriginal()
    const names = [
      ...new Set([
        ...((!isOriginal && link?.leftOut) || (isUnread && isOfficeFile(path) ? [UNREAD] : [])),
        ...(!link || link.written || isPlainText(path) ? [] : lost),
        ...gone,
      ]),
    ]
    const name = isolate(nameOfPath(path))
    const { modified = 0, sign } = (link?.id !== docId && written) || link || {}
    const isChanged = modified > 0 && modified !== present.modified && !(await holds(path, sign))
    const other = isChanged ? this.#takenBy(path) : undefined
    const reasons = [
      isChanged && (other ? trWith(TAKEN, name, isolate(tr(other))) : changedElsewhere(path)),
      names.length > 0 && trWith(GOES, name, names.map(tr).join(COMMA)),
    ]
    return reasons.filter(Boolean).join('\n') || null
  }

  #linked(path: string | undefined): LinkedFile | undefined {
    const link = path && this.owner.store.links()[path]
    return link && link.id === this.owner.docId ? { path, ...link } : undefined
  }

  #partIn(path: string): string | undefined {
    const { store, docId } = this.owner
    const link = store.links()[path]
    return this.#known.get(path)?.part ?? (link?.id === docId ? (link.part ?? '') : undefined)
  }

  /** The title of the document that lives in this file by now, where it is another one. */
  #takenBy(path: string): string | undefined {
    const { store, docId } = this.owner
    const id = store.links()[path]?.id
    return id && id !== docId ? store.get(id)?.title : undefined
  }

  async #note(path: string, written: Known, isOwn: boolean, isOriginal: boolean): Promise<void> {
    const { store, docId } = this.owner
    const known = { ...written, modified: (await bridge?.files.info(path))?.modified ?? 0 }
    this.#known.set(path, known)
    if (isOwn) this.#written = path
    const link = store.links()[path]
    // Opened, a copy of the text or the cells shows just these.
    if (!isOwn && link?.id !== docId) return store.forgetFile(path)
    const leftOut = isOriginal ? (link ?? store.fileOf(docId))?.leftOut : undefined
    const behind = isOwn ? this.owner.edited() : undefined
    await store.linkFile(path, { id: docId, written: true, ...known, leftOut, behind })
    // Until then, a change found no file to note it of.
    if (isOwn && this.owner.edited() !== behind)
      await store.noteBehind(docId, noted => furtherBehind(noted, this.owner.edited()))
  }
}
