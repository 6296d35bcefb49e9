// The object `quorvel`: what a page can ask of the host, and hear from it.
import type { AppKind } from '../common/apps'
import type { VideoService } from '../common/videoService'
import type { EventName, Events, RequestName, Requests, SendName, Sends } from './channels'
import { pack, seal, unseal } from './pack'
import type { ChromeColors, ChromeName, FileFilter, VideoReport } from './records'

/** What carries the messages. */
export interface Wire {
  /**
   * The answer is `any` because one function serves every channel; `ask` puts the channel's own
   * type back. Arguments travel as one array, in the order of the parameters that `Requests`
   * names.
   */
  request: (channel: RequestName, args: unknown[]) => Promise<any>
  send: (channel: SendName, args: unknown[]) => void
  /** Answers a function that removes this listener. */
  listen: (channel: EventName, listener: (...payload: any[]) => void) => () => void
}

/**
 * A channel's signature as the page sees it: the same parameters, with the answer in a promise.
 * `Awaited` keeps a channel declared with a promise from giving a promise of a promise.
 */
type Request<C extends RequestName> = (
  ...args: Parameters<Requests[C]>
) => Promise<Awaited<ReturnType<Requests[C]>>>
type Listen<C extends EventName> = (listener: Events[C]) => () => void

/**
 * Taken from what `makeBridge` returns, so a member added there is in the type of `window.quorvel`
 * too, with no second list to keep.
 */
export type Bridge = ReturnType<typeof makeBridge>

/** What the program is, and what the system below it can do. */
export interface Abilities {
  version: string
  /** Opens the system's own voice typing. */
  dictate: boolean
  /**
   * Handed on as it came; pages find undefined where the host was told of none.
   */
  videoService?: VideoService
}

/**
 * Builds the whole object from one wire. The abilities are read once, here, so a later change to
 * them does not reach a bridge already made. Apart from `lastJob` the bridge keeps no state of its
 * own.
 */
export function makeBridge(wire: Wire, { version, dictate, videoService }: Abilities) {
  // The cast is a promise to the compiler only: nothing checks at run time that the host's answer
  // has the channel's type.
  const ask = <C extends RequestName>(channel: C, ...args: Parameters<Requests[C]>) =>
    wire.request(channel, args) as ReturnType<Request<C>>
  // Makes the page's function for a channel; nothing is sent until that is called. Arguments that
  // are left out stay out: `session.clear()` sends an empty array, not one with undefined in it.
  const request =
    <C extends RequestName>(channel: C): Request<C> =>
    (...args) =>
      ask(channel, ...args)
  // Gives the caller nothing to wait for, so a page cannot learn here whether the message arrived.
  const send =
    <C extends SendName>(channel: C): Sends[C] =>
    (...args: unknown[]) =>
      wire.send(channel, args)
  // Hands back the wire's own remover. The page must keep it, since the bridge has no other way to
  // stop a listener.
  const on =
    <C extends EventName>(channel: C): Listen<C> =>
    listener =>
      wire.listen(channel, listener)
  // The id of the job started last, as a promise that never rejects. It is 0 before the first
  // start, so a `cancel()` then asks the host to cancel job 0.
  let lastJob = Promise.resolve(0)

  return {
    /** The program's version. */
    version,
    /** Where the online-video service lives, as the host was told. */
    videoService,

    session: {
      load: request('session:load'),
      save: request('session:save'),
      clear: request('session:clear'),
      own: request('session:own'),
      use: request('session:use'),
      open: request('session:open'),
      known: request('session:known'),
      onSaved: on('session:saved'),
    },
    localSession: request('local:session'),
    localTrouble: request('local:trouble'),

    // The channel takes one record, so the separate arguments are gathered by name here; the file
    // functions below do the same.
    chooseSavePath: (defaultName: string, filters: FileFilter[]) =>
      ask('saveas:choose', { defaultName, filters }),
    writeSavedFile: (path: string, data: Uint8Array) => ask('saveas:write', { path, data }),
    writeSavedPdf: request('saveas:pdf'),
    renderPdfOverlay: (html: string, widthPt: number, heightPt: number) =>
      ask('pdf:overlay', { html, widthPt, heightPt }),
    saveFilesToFolder: request('merge:save-folder'),
    openFile: (filters: FileFilter[], folder?: string) => ask('file:open', { filters, folder }),
    openFiles: (filters: FileFilter[]) => ask('file:open-many', { filters }),
    openDataFile: (filters: FileFilter[]) => ask('file:open-data', { filters }),
    readDataFile: request('file:read-data'),
    takeIncomingFile: request('file:take-incoming'),
    onIncomingFile: on('file:incoming'),
    bringFileToFront: request('file:to-front'),
    tellShownFile: send('file:shown'),
    openMailDraft: request('mail:open-draft'),

    files: {
      recent: request('files:recent'),
      read: request('files:read'),
      touch: request('files:touch'),
      info: request('files:info'),
      documents: request('files:documents'),
      show: request('files:show'),
      forget: request('files:forget'),
    },

    openApp: (kind: AppKind, docId?: string) => ask('app:open', kind, docId),
    setWindowChrome: (name: ChromeName, colors: ChromeColors) => ask('window:chrome', name, colors),
    closing: {
      onRequest: on('close:request'),
      answer: send('close:answer'),
    },
    windows: {
      open: request('windows:open'),
      list: request('windows:list'),
      focus: request('windows:focus'),
      arrange: request('windows:arrange'),
      hide: request('windows:hide'),
      hidden: request('windows:hidden'),
      unhide: request('windows:unhide'),
      sideBySide: request('windows:side-by-side'),
      setSync: request('windows:sync'),
      reset: request('windows:reset'),
      state: request('windows:state'),
      onState: on('windows:state'),
      scrolled: send('windows:scrolled'),
      onScroll: on('windows:scroll'),
      fullscreen: request('windows:fullscreen'),
      /** The user has ended the full screen that this page asked for. */
      onFullscreenEnd: on('windows:fullscreen-ended'),
      /** Whether the user has put the window into full screen by key. */
      isKeyFullscreen: request('windows:key-fullscreen'),
      onKeyFullscreen: on('windows:key-fullscreen'),
      leaveFullscreen: request('windows:leave-fullscreen'),
    },

    print: request('print:show'),
    captureWindow: request('capture:window'),
    listScreenshots: request('screenshot:list'),
    paste: request('edit:paste'),
    pasteAsText: request('edit:paste-text'),
    fetchImage: request('net:fetch-image'),
    fetchText: request('net:fetch-text'),
    dataServices: request('net:data-services'),
    openExternal: request('open-external'),
    /** Missing where the system has no voice typing. */
    dictate: dictate ? request('dictate:start') : undefined,
    diagnostics: request('diagnostics:get'),
    setLanguage: request('language:set'),
    setSpellcheck: request('spell:set'),

    spell: {
      check: request('spell:check'),
      suggest: request('spell:suggest'),
      add: request('spell:add'),
    },
    thesaurus: request('thesaurus:lookup'),
    protectionHash: request('protect:hash'),
    translate: request('translate:text'),

    fonts: {
      downloaded: request('fonts:downloaded'),
      download: request('fonts:download'),
      preview: request('fonts:preview'),
      system: request('fonts:system'),
      onAdded: on('fonts:added'),
    },

    update: {
      state: request('update:state'),
      info: request('update:info'),
      check: request('update:check'),
      setEnabled: request('update:set-enabled'),
      onInfo: on('update:info'),
      install: request('update:install'),
      onReady: on('update:ready'),
    },

    show: {
      displays: request('show:displays'),
      /** Counts as a press in the page, without which the browser opens no audience window. */
      gesture: request('show:gesture'),
      speechLangs: request('show:speech-langs'),
      speechStart: request('show:speech-start'),
      speechStop: request('show:speech-stop'),
      onSpeech: on('show:speech'),
    },

    video: {
      // The payload becomes one byte array before anything is asked. For example `{ a: <2 bytes>
      // }` gives the text `{"a":{"~bytes":[0,2]}}`, 22 bytes long, and so 4 + 22 + 2 = 28 bytes in
      // all. A payload that holds `Stored` bytes makes `seal` throw at once; no job is asked for
      // and `lastJob` stays as it was.
      start(width: number, height: number, payload: unknown) {
        const job = ask('video:start', { width, height, payload: seal(pack(payload)) })
        // Set in the same turn as the request, with no await between: a `cancel()` right after
        // `start` waits for this job's id, say 7, and then cancels 7. Without the catch, that
        // `cancel()` would fail with the start's error; as it is, it sends 0.
        lastJob = job.catch(() => 0) // told to the one who started it
        return job
      },
      /** Without an id: the job that was started last, also while its payload is still on the way. */
      cancel: async (job?: number) => ask('video:cancel', job ?? (await lastJob)),
      // Undoes what `start` did to the payload. Byte arrays come back each with a buffer of its
      // own, and what went in as an ArrayBuffer comes out as a Uint8Array.
      payload: async (): Promise<unknown> => {
        const sealed = await ask('video:payload')
        // Null from the host is passed on as null, since `unseal` needs bytes to read a length
        // from.
        return sealed && unseal(sealed)
      },
      // The time is taken in the page at the moment of the call, so the delay on the way to the
      // listener does not count into `at`.
      report: (report: VideoReport) => send('video:report')(report, Date.now()),
      onFrame: on('video:frame'),
      onReport: on('video:report'),
    },
  }
}
