// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { closeEditors, openEditor, paragraph, words } from '../../testing/editors'
import { Reader, type ReaderState } from './reader'
import type { Utterance, Voice } from './speech'

// Runs the Reader on a small document with a fake speech engine that records utterances instead of
// speaking them. The tests fire onEnd themselves, and so decide when a paragraph is over.
afterEach(closeEditors)

const ARABIC = { name: 'Hoda', lang: 'ar-EG' }
const ENGLISH = { name: 'Ann', lang: 'en-US' }

async function read(voices: Voice[]) {
  const editor = openEditor([
    paragraph('skipped'),
    paragraph('مرحبا ', words('محذوف ', 'deletion'), 'بكم'),
    paragraph(),
    paragraph('one', { type: 'hardBreak' }, 'two'),
  ])
  // 'skipped' takes nine positions, seven letters and the paragraph's two ends, so the caret
  // stands beyond it.
  editor.commands.setTextSelection(12)
  const spoken: Utterance[] = []
  const states: ReaderState[] = []
  const speech = {
    voices: () => voices,
    onVoices: () => () => undefined,
    speak: (utterance: Utterance) => void spoken.push(utterance),
    cancel: vi.fn(),
    pause: vi.fn(),
    resume: vi.fn(),
  }
  const reader = new Reader(editor, speech, state => states.push(state))
  // The constructor reports the first state at once; a second one means that the reading has
  // started or has given up.
  await vi.waitUntil(() => states.length > 1, 20_000)
  return { reader, speech, spoken, state: () => states.at(-1) }
}

test("reads from the caret's paragraph in each one's voice, pauses, and forgets what it skipped", async () => {
  // English comes first, so that taking simply the first voice would fail.
  const { reader, speech, spoken, state } = await read([ENGLISH, ARABIC])
  reader.toggle()
  reader.toggle()
  expect([speech.pause.mock.calls.length, speech.resume.mock.calls.length]).toEqual([1, 1])
  reader.skip(1)
  // The end of an utterance that was skipped must not move the reading on.
  spoken[0].onEnd()
  expect(state()?.playing).toBe(true)
  // The empty paragraph was left out, so this was the last one and the reading stops.
  spoken[1].onEnd()
  expect(spoken.map(({ text, voice }) => [text, voice])).toEqual([
    ['مرحبا بكم', ARABIC],
    ['one two', ENGLISH],
  ])
  expect(state()?.playing).toBe(false)
})

test('says so when no voice is installed', async () => {
  const { spoken, state } = await read([])
  expect(spoken).toEqual([])
  expect(state()).toMatchObject({ playing: false, message: expect.stringContaining('لا يوجد صوت') })
})
