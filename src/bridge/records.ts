// Records that travel between a page and the host.

export type { AccountUser, KnownAccount, Session } from '../common/session'

/** One entry of a file dialog's list of kinds. */
export interface FileFilter {
  name: string // Arabic; the host translates it
  extensions: string[] // without the dot
}

export interface NamedBytes {
  name: string
  data: Uint8Array
}

export interface FileBytes extends NamedBytes {
  path: string
}

/** A file that the host read for a page. */
export interface OpenedFile extends FileBytes {
  modified: number
}

export interface FolderFile extends NamedBytes {
  ext?: 'eml' // otherwise docx
}

export interface RecentFile {
  path: string
  name: string
  folder: string
  modified: number
  openedAt: number
}

export interface FileInfo {
  size: number
  modified: number
}

export type ChromeName = 'brand' | 'light' | 'canvas'

/** The colours behind and of a window's caption buttons, each "#" and six hexadecimal digits. */
export interface ChromeColors {
  color: string
  symbolColor: string
}

export type CloseAnswer = 'wait' | 'close' | 'cancel'

export interface HiddenWindow {
  id: number
  title: string
}

export interface WindowEntry extends HiddenWindow {
  focused: boolean
}

export interface WindowsState {
  sideBySide: boolean
  sync: boolean // the pair scrolls together
}

export type WindowArrangement = 'vertical' | 'stacked' | 'cascade' | 'tiled'

export interface ScreenPicture {
  id: string
  name: string
  image: string // a data URL
}

export interface FetchedImage {
  mime: string
  data: Uint8Array
}

export interface FetchedText {
  ok: boolean
  status: number
  type: string
  text: string
}

export interface Diagnostics {
  app: string
  shell: string
  engine: string
  runtime: string
  platform: string
  release: string
  arch: string
  locale: string
  memoryMb: number
  crashes: string[]
}

export interface ThesaurusMeaning {
  pos: string // Arabic, translated where it is shown
  synonyms: string[]
}

export interface ThesaurusResult {
  entry: string
  meanings: ThesaurusMeaning[]
}

export interface ProtectionHash {
  hash: string
  salt: string
  /** For word-processor windows: the hash of the bare password, which older documents hold. Accept either. */
  plain?: string
}

export type TranslateResult = { text: string } | { error: 'language' | 'limit' | 'service' | 'network' }

export interface FontFace {
  weight: number
  style: 'normal' | 'italic'
}

export interface DownloadedFont {
  family: string
  faces: FontFace[]
}

export interface UpdateInfo {
  status: 'off' | 'idle' | 'checking' | 'latest' | 'downloading' | 'ready' | 'error'
  enabled: boolean
  version: string | null
  percent: number
}

export interface DisplayInfo {
  id: number
  label: string
  primary: boolean
  width: number
  height: number
  current: boolean // holds the asking window
}

/** S: listening; H: the words so far; F: a whole phrase; E: recognition failed. */
export interface SpeechEvent {
  kind: 'S' | 'H' | 'F' | 'E'
  text: string
}

/** What the stage of a video export tells: that the video begins, the slide that starts (from 0), or how it ended. */
export type VideoReport =
  | { kind: 'ready' }
  | { kind: 'slide'; index: number; total: number; id: string }
  | { kind: 'done' }
  | { kind: 'failed' }

/**
 * Why there is no local session; or "emptied": there is one, in a database that had lost everything; or "replaced": in a
 * new one, since the old one was damaged.
 */
export type LocalTrouble = 'damaged' | 'disk' | 'emptied' | 'replaced'
