// What each app brings to the shell. Every part is loaded on its own: a window loads nothing of the other apps.

import { type ComponentType, lazy } from 'react'
import type { OpenedFile, Session } from '../../../bridge'
import type { DocKind } from '../lib/apps'
import type { DocStore } from '../lib/docStore'
import type { DocumentSeed } from '../lib/documentSeed'
import type { SyncClient } from '../lib/syncClient'

export type OpenDocument = (id: string, seed?: DocumentSeed) => void

export interface EditorScreenProps {
  session: Session
  store: DocStore
  sync: SyncClient
  online: boolean | undefined // not known before the first attempt to connect has ended
  docId: string
  seed?: DocumentSeed
  onOpen: OpenDocument // another document in this window
  onOpenPdf: (file: OpenedFile) => void
  onClose: () => void // back to the start screen
}

export interface StartTemplate {
  id: string
  title: string // translated where it is shown
  description: string
  blank?: boolean // its document gets the untitled name
  /** What a document made from it starts with, `fresh` included. */
  seed: (userId: string) => DocumentSeed
}

/** What a way of opening a file is given. It makes the document, or tells why not. */
export interface OpenFlow {
  store: DocStore
  onOpen: OpenDocument
  onOpenPdf: (file: OpenedFile) => void
  notify: (title: string, message: string) => Promise<void>
}

/** An app's part of the start screen. */
export interface AppStart {
  /** The blank first, then five from the gallery. */
  tiles: readonly StartTemplate[]
  /** A template's picture, filling the width it is given in px. */
  Thumb: ComponentType<{ template: StartTemplate; width: number }>
  Gallery: ComponentType<{ onPick: (template: StartTemplate) => void }>
  /** Shows the open dialog, starting in the folder. */
  browse: (flow: OpenFlow, folder?: string) => Promise<void>
  openFile: (flow: OpenFlow, file: OpenedFile) => Promise<void>
}

interface DocApp {
  Editor: ComponentType<EditorScreenProps>
  start: () => Promise<AppStart>
}

/** A file on disk, or one made in the page: then without a path. */
export type PdfFile = Pick<OpenedFile, 'name' | 'data'> & Partial<OpenedFile> & { fresh?: boolean }

interface PdfApp {
  Screen: ComponentType<{
    file: PdfFile
    workId: string
    fresh?: boolean
    backLabel?: string
    onClose: () => void
  }>
  Home: ComponentType<{ onOpen: (file: PdfFile) => void }>
}

interface Screens extends Record<DocKind, DocApp> {
  pdf: PdfApp
  /** Draws a presentation for the export of a video: the whole page of the host's hidden window. */
  videoStage: ComponentType
}

export const SCREENS: Screens = {
  word: {
    Editor: lazy(() => import('./word/EditorScreen')),
    start: () => import('./word/start').then(module => module.WORD_START),
  },
  sheet: {
    Editor: lazy(() => import('./sheet/SheetScreen')),
    start: () => import('./sheet/start').then(module => module.SHEET_START),
  },
  point: {
    Editor: lazy(() => import('./point/PointScreen')),
    start: () => import('./point/start').then(module => module.POINT_START),
  },
  pdf: {
    Screen: lazy(() => import('./pdf/PdfScreen').then(module => ({ default: module.PdfScreen }))),
    Home: lazy(() => import('./pdf/PdfHome').then(module => ({ default: module.PdfHome }))),
  },
  videoStage: lazy(() => import('../point/stage/player/VideoExportStage')),
}
