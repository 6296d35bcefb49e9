// The screen's macros: the recording that runs, playing, and their shortcuts.

import type { Editor } from '@tiptap/core'
import { useCallback, useEffect, useMemo, useState } from 'react'
import type * as Y from 'yjs'
import { trWith } from '../../../i18n'
import { keepRecording, type MacroDraft, type RecordedMacro, readMacros, shortcutOf } from '../../../macros'
import { useDialogs } from '../../../ui'
import type { EditorActions, MacroActions } from '../../actions'
import { MacroRecorder, playMacro } from '../../macros'

/**
 * Holds the one recording that can run and hands out the actions on macros as a single object.
 * Starting puts a draft and a recorder into the state; stopping takes the steps from the recorder,
 * clears the state and passes draft and steps on to be kept. While nothing is recorded, a key
 * listener on the document plays macros by their shortcuts.
 */
interface MacroOptions extends Pick<EditorActions, 'openDialog' | 'toast'> {
  editor: Editor | null
  ydoc: Y.Doc
}

interface Recording {
  draft: MacroDraft
  recorder: MacroRecorder
}

export function useMacros({ editor, ydoc, openDialog, toast }: MacroOptions): MacroActions {
  const { info } = useDialogs()
  const [recording, setRecording] = useState<Recording | null>(null)
  const [paused, setPaused] = useState(false)
  // Runs when the recording changes or the component goes away. After a normal stop the recorder
  // therefore gets `stop` as well, following its `finish`.
  useEffect(() => () => recording?.recorder.stop(), [recording])

  const play = useCallback(
    async ({ steps }: RecordedMacro) => {
      const problem = editor && (await playMacro(editor, steps))
      if (problem) await info('توقف الماكرو', problem)
    },
    [editor, info],
  )

  useEffect(() => {
    if (recording) return
    const onKeyDown = (event: KeyboardEvent) => {
      const shortcut = (event.ctrlKey || event.altKey) && shortcutOf(event)
      if (!shortcut || document.querySelector('.modal-backdrop')) return
      // Read anew at each press, so a macro that was just added to the document is found.
      const macro = readMacros(ydoc).find(macro => macro.shortcut === shortcut)
      if (!macro) return
      event.preventDefault()
      event.stopPropagation()
      void play(macro)
    }
    // After the screen's commands, which keep their keys, and before the text.
    document.addEventListener('keydown', onKeyDown, true)
    // The `true` must match the one above, or the listener would stay.
    return () => document.removeEventListener('keydown', onKeyDown, true)
  }, [recording, ydoc, play])

  return useMemo(
    () => ({
      recording: !!recording,
      paused,
      play,
      show: () => openDialog('macros'),
      record: () => openDialog('record'),
      start: draft => {
        if (!editor) return
        setRecording({ draft, recorder: new MacroRecorder(editor) })
        // Put off until the current event is over. The editor may be gone by then, hence the
        // check.
        setTimeout(() => editor.isDestroyed || editor.view.focus())
      },
      pause: () => {
        if (!recording) return
        // The recorder is no part of React's state, so it is told directly; `paused` in the state
        // is for the display.
        recording.recorder.paused = !paused
        setPaused(!paused)
      },
      stop: () => {
        if (!recording) return
        const steps = recording.recorder.finish()
        setRecording(null)
        setPaused(false)
        if (keepRecording(ydoc, { ...recording.draft, steps }, info))
          toast(trWith('تم حفظ الماكرو ({0} خطوة)', steps.length))
      },
    }),
    [editor, ydoc, recording, paused, play, openDialog, info, toast],
  )
}
