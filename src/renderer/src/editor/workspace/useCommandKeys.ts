// Keys of the editing screen: a press runs the command that has its chord, whatever the keyboard's layout.

import type { Editor } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import { chordsOf } from '../../lib/chords'
import { holdsWords } from '../../ui'
import { type Command, type EditorContext, runCommand } from '../actions'
import { lettersEditor } from '../tools/notes/openNote'
import { splitHistory } from '../undo/steps'

const hasFrame = () => document.querySelector('.modal-backdrop') !== null

/** What has the keyboard: the text, its open note, a field with words of its own, or none, such as a button of a pane. */
function keyboardIn(editor: Editor): 'text' | 'note' | 'field' | 'other' {
  if (editor.view.dom.contains(document.activeElement)) return 'text'
  if (lettersEditor(editor).view.dom.contains(document.activeElement)) return 'note'
  return holdsWords(document.activeElement) ? 'field' : 'other'
}

/** A function key acts whatever is held with it; Shift may tell two commands apart. */
function looserNames(chord: string): string[] {
  const [, shift = '', key] = /(Shift\+)?(F\d+)$/.exec(chord) ?? []
  return key ? [shift + key, key] : []
}

/** The first command that has one of the press's names, the surer name first. */
function commandFor(
  commands: readonly Command[],
  chords: readonly string[],
  place: ReturnType<typeof keyboardIn>,
): Command | undefined {
  for (const chord of chords) {
    const found = commands.find(({ keys, everywhere, inNotes }) => {
      const isHere = place === 'text' || (place === 'note' && inNotes)
      const isHeard = everywhere === 'but in fields' ? isHere || place === 'other' : everywhere || isHere
      return isHeard && keys?.includes(chord)
    })
    if (found) return found
  }
}

export function useCommandKeys(commands: readonly Command[], context: EditorContext): void {
  const latest = useRef({ commands, context })
  latest.current = { commands, context }
  useEffect(() => {
    const answer = (event: KeyboardEvent, chords: readonly string[]) => {
      if (event.isComposing || event.defaultPrevented || hasFrame()) return
      const { commands, context } = latest.current
      const place = keyboardIn(context.editor)
      const command = commandFor(commands, chords, place)
      if (!command) return
      const editor = place === 'note' && command.inNotes ? lettersEditor(context.editor) : context.editor
      splitHistory(editor) // as for a button: what was typed just before or after is no part of it
      const isDone = runCommand(command, { ...context, editor })
      splitHistory(editor)
      // One that is not allowed now still owns its keys: the browser's own meaning would surprise. Escape has others.
      if (!isDone && event.key === 'Escape') return
      event.preventDefault()
      event.stopPropagation()
    }
    const listening = new AbortController()
    const { signal } = listening
    // On its way down: the editor knows its keys by the letter that they write, which fails under an Arabic layout.
    window.addEventListener('keydown', event => answer(event, chordsOf(event)), { capture: true, signal })
    // On its way up: a macro may have the very chord.
    window.addEventListener('keydown', event => answer(event, chordsOf(event).flatMap(looserNames)), {
      signal,
    })
    return () => listening.abort()
  }, [])
}
