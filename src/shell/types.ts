// The desktop as the host sees it: records that the shell takes and gives.

export interface Size {
  width: number
  height: number
}

export interface Rect extends Size {
  x: number
  y: number
}

export interface Display {
  id: number
  label: string // empty when the system has no name for it
  primary: boolean
  bounds: Rect
  workArea: Rect // without panels and taskbars
}

export type WindowShape = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

export interface DialogKind {
  name: string
  extensions: string[]
}

/** The path is absolute; `kind` is the position of the chosen kind, null where the dialog cannot tell. */
export interface SaveChoice {
  path: string
  kind: number | null
  /** The dialog has asked before it took the name of a file that exists. */
  isAsked: boolean
}

export interface MessageBox {
  kind: 'error' | 'question'
  title: string
  text: string
  buttons: string[]
  /** The button that Escape and the close button press, counted from 0. */
  cancel: number
}

export interface DialogSetup {
  /** For the words that the system's dialogs bring themselves. */
  language: string
  /** The window manager's id of the window that waits. */
  parent?: string
}

/** Native dialogs, each standing before one window. Null: cancelled. */
export interface Dialogs {
  open: (asked: {
    title: string
    kinds: DialogKind[]
    folder?: string
    many?: boolean
  }) => Promise<string[] | null>
  save: (asked: {
    title: string
    kinds: DialogKind[]
    name: string
    folder?: string
  }) => Promise<SaveChoice | null>
  folder: (asked: { title: string }) => Promise<string | null>
  /** Answers the button, counted from 0. */
  message: (box: MessageBox) => Promise<number>
}
