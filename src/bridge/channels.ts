// Channels between page and host: name, arguments, answer.
import type { AppKind } from '../common/apps'
import type {
  ChromeColors,
  ChromeName,
  CloseAnswer,
  Diagnostics,
  DisplayInfo,
  DownloadedFont,
  FetchedImage,
  FetchedText,
  FileBytes,
  FileFilter,
  FileInfo,
  FolderFile,
  HiddenWindow,
  KnownAccount,
  LocalTrouble,
  OpenedFile,
  ProtectionHash,
  RecentFile,
  ScreenPicture,
  Session,
  SpeechEvent,
  ThesaurusResult,
  TranslateResult,
  UpdateInfo,
  VideoReport,
  WindowArrangement,
  WindowEntry,
  WindowsState,
} from './records'

/** Asked by a page, answered by the host. */
export interface Requests {
  'session:load': () => Session | null
  'session:save': (session: Session) => void
  /** Expired: the account stays known, to be signed in to again. */
  'session:clear': (isExpired?: boolean) => void
  /** What the window is to work in: what it had before a reload, what its opener has, or the saved session. */
  'session:own': () => Session | null
  'session:use': (session: Session | null) => void
  /** Opens a document of another session in a window of its own. */
  'session:open': (session: Session, docId: string) => void
  /** The account that was signed in last, unless its user signed out. */
  'session:known': () => KnownAccount | null
  'local:session': () => Session | null
  'local:trouble': () => LocalTrouble | null

  'saveas:choose': (asked: { defaultName: string; filters: FileFilter[] }) => string | null
  'saveas:write': (file: { path: string; data: Uint8Array }) => void
  'saveas:pdf': (path: string) => void
  'pdf:overlay': (page: { html: string; widthPt: number; heightPt: number }) => Uint8Array
  'merge:save-folder': (files: FolderFile[]) => number | null
  'file:open': (asked: { filters: FileFilter[]; folder?: string }) => OpenedFile | null
  'file:open-many': (asked: { filters: FileFilter[] }) => FileBytes[]
  'file:open-data': (asked: { filters: FileFilter[] }) => FileBytes | null
  'file:read-data': (path: string) => Uint8Array | null
  /** A window that is busy gets none but its own, which it shows already: the file opens in another window. */
  'file:take-incoming': (isBusy?: boolean, own?: Pick<OpenedFile, 'path' | 'modified'>) => OpenedFile | null
  /** Whether another window shows this PDF; it comes to the front. */
  'file:to-front': (path: string) => boolean
  'mail:open-draft': (name: string, data: Uint8Array) => string

  'files:recent': () => RecentFile[]
  'files:read': (path: string) => OpenedFile | null
  'files:touch': (path: string) => void
  'files:info': (path: string) => FileInfo | null
  'files:documents': () => string
  'files:show': (path: string) => void
  'files:forget': (path: string) => void

  'app:open': (kind: AppKind, docId?: string) => void
  'window:chrome': (name: ChromeName, colors: ChromeColors) => void
  'windows:open': (docId?: string) => void
  'windows:list': () => WindowEntry[]
  'windows:focus': (id: number) => void
  'windows:arrange': (mode: WindowArrangement) => void
  'windows:hide': () => boolean
  'windows:hidden': () => HiddenWindow[]
  'windows:unhide': (id: number) => void
  'windows:side-by-side': (other: number | null) => void
  'windows:sync': (on: boolean) => void
  'windows:reset': () => void
  'windows:state': () => WindowsState
  /** Without a display, on the one that holds the window. */
  'windows:fullscreen': (on: boolean, display?: number) => void
  'windows:key-fullscreen': () => boolean
  'windows:leave-fullscreen': () => void

  'print:show': () => boolean
  'capture:window': () => string
  'screenshot:list': () => ScreenPicture[]
  'edit:paste': () => void
  'edit:paste-text': () => void
  'net:fetch-image': (address: string) => FetchedImage | null
  'net:fetch-text': (address: string) => FetchedText | null
  /** The addresses of the services for exchange rates and stock quotes. */
  'net:data-services': () => { rates: string; quotes: string }
  'open-external': (address: string) => void
  'dictate:start': () => void
  'diagnostics:get': () => Diagnostics
  'language:set': (language: 'ar' | 'en', reload: boolean) => void
  'spell:set': (enabled: boolean) => void

  'spell:check': (words: string[]) => string[]
  'spell:suggest': (word: string) => string[]
  'spell:add': (word: string) => void
  'thesaurus:lookup': (word: string) => ThesaurusResult | null
  'protect:hash': (password: string, salt?: string) => ProtectionHash
  'translate:text': (text: string, from: string, to: string) => TranslateResult

  'fonts:downloaded': () => DownloadedFont[]
  'fonts:download': (family: string, variants: string[]) => boolean
  'fonts:preview': (family: string, variants: string[]) => Uint8Array | null
  'fonts:system': () => string[]

  'update:state': () => string | null
  'update:info': () => UpdateInfo
  'update:check': () => void
  'update:set-enabled': (enabled: boolean) => UpdateInfo
  'update:install': () => void

  'show:displays': () => DisplayInfo[]
  'show:gesture': () => void
  'show:speech-langs': () => string[]
  'show:speech-start': (culture: string) => true
  'show:speech-stop': () => void

  // The payload passes sealed: a whole presentation, which the host never reads.
  'video:start': (asked: { width: number; height: number; payload: Uint8Array }) => number
  'video:cancel': (job: number) => void
  'video:payload': () => Uint8Array | null
}

/** Told by a page; nothing comes back. */
export interface Sends {
  'close:answer': (answer: CloseAnswer) => void
  /** The PDF that the window shows by now. */
  'file:shown': (path: string | null) => void
  'windows:scrolled': (ratio: number) => void
  'video:report': (report: VideoReport, at: number) => void
}

/** Told by the host. */
export interface Events {
  'file:incoming': () => void
  /** Another window has signed in. */
  'session:saved': (session: Session) => void
  'close:request': () => void
  'windows:state': (state: WindowsState) => void
  'windows:scroll': (ratio: number) => void
  'windows:fullscreen-ended': () => void
  'windows:key-fullscreen': (on: boolean) => void
  'fonts:added': (family: string) => void
  'update:info': (info: UpdateInfo) => void
  'update:ready': (version: string | null) => void
  'show:speech': (line: SpeechEvent) => void
  // `at`: when it was painted or reported, in ms since the epoch.
  'video:frame': (jpeg: Uint8Array, at: number) => void
  'video:report': (report: VideoReport, at: number) => void
}

export type RequestName = keyof Requests
export type SendName = keyof Sends
export type EventName = keyof Events
