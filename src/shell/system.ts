// What the operating system does for the program, beside the browser. One file for each system implements it.
import type { SpeechNews } from './speech'
import type { DialogSetup, Dialogs, Rect } from './types'

export interface Frame {
  left: number
  right: number
  top: number
  bottom: number
}

export interface Picture {
  id: string
  name: string
  png: Buffer
}

export interface System {
  /** Null where the system has none. */
  dialogs: (setup: DialogSetup) => Dialogs | null
  /** The window manager's ids of a process's windows; null where it cannot be asked. */
  windowsOf: (processId: number) => Promise<string[] | null>
  showWindow: (nativeId: string, visible: boolean) => Promise<void>
  /** The window manager's own full screen, of which the browser knows nothing. Settled when it holds. */
  fillScreen: (nativeId: string, on: boolean) => Promise<void>
  fillsScreen: (nativeId: string) => Promise<boolean>
  /** Until a dialog ends, brings it to the front whenever the window that waits for it comes there. */
  keepInFront: (dialog: () => Promise<string | null>, parent: string, end: Promise<unknown>) => void
  /** What the window manager draws around a window. */
  frameOf: (nativeId: string) => Promise<Frame>
  /** Opens an address with the program that is set for it. */
  openAddress: (address: string) => Promise<void>
  /** Opens an e-mail draft in the mail program. Answers an error text, empty when it opened. */
  openMail: (path: string) => Promise<string>
  /** Prints without a dialog of the browser's; answers whether it printed. Missing: the browser's own dialog. */
  print?: (pdf: () => Promise<Uint8Array>) => Promise<boolean>
  /** Shows the file, selected, in its folder. */
  showInFolder: (path: string) => Promise<void>
  documentsFolder: () => Promise<string>
  /** The cultures, such as en-US, that the system's recogniser knows. */
  speechLanguages: () => Promise<string[]>
  /** Listens to the microphone until the answered function is called. */
  listen: (culture: string, onNews: (news: SpeechNews) => void) => () => void
  /** Opens voice typing for the window in front. Missing: the system has none. */
  dictate?: () => Promise<void>
  /** A secret that the system keeps for this user, made at the first call; null where it keeps none. */
  secretKey: (name: string) => Promise<Buffer | null>
  /** The screens, then the windows of other programs: those of this process are left out. */
  pictures: (screens: readonly { name: string; bounds: Rect }[], ownProcess: number) => Promise<Picture[]>
}
