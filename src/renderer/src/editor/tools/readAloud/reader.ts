// Reading a document aloud, paragraph by paragraph from the caret's, with the spoken word marked.

import type { Editor } from '@tiptap/core'
import type { Mapping } from '@tiptap/pm/transform'
import { guessLanguage } from '../../../proofing/translation'
import { onMoves, type TextBlock, textBlocks } from '../../positions'
import { showReading } from '../../review/proofingReading'
import { isDeleted } from '../../schema'
import type { Speech, Voice } from './speech'

/**
 * Speaks a document's paragraphs one after another, and marks the word being spoken. The
 * constructor fixes the list of paragraphs and schedules the start; from then on speak hands over
 * one paragraph at a time, and its end event calls speak for the next. Every interruption raises a
 * generation number, by which late events of an abandoned utterance are told apart. Edits made
 * meanwhile don't change what is read; they are collected as mappings, which move the marks to
 * their present places.
 */
export interface ReaderState {
  playing: boolean
  message: string
  voices: readonly Voice[]
  speed: number
  /** Its name. Empty: by the paragraph's language. */
  voice: string
}

const NO_VOICE = {
  ar: 'لا يوجد صوت عربي مثبت على هذا الجهاز.',
  en: 'لا يوجد صوت مثبت لهذه اللغة على هذا الجهاز.',
}
/** The browser lists its voices only a while after it was first asked. */
const VOICES_MS = 1000

/** The text that is spoken, and where each of its characters stands in the document. */
function readable({ node, pos }: TextBlock): { text: string; places: number[] } {
  // Both grow in step, one place for each character. A block at 10 with 'ab', a hard break and 'c'
  // gives 'ab c' and the places 11, 12, 13, 14. Deleted text adds nothing, so the places jump over
  // it.
  let text = ''
  const places: number[] = []
  node.forEach((child, offset) => {
    const piece = isDeleted(child) ? '' : (child.text ?? (child.type.name === 'hardBreak' ? ' ' : ''))
    text += piece
    for (let i = 0; i < piece.length; i++) places.push(pos + 1 + offset + i)
  })
  return { text, places }
}

/**
 * Keeps the blocks that end after the selection's start, so the caret's own paragraph is read from
 * its beginning. Those without any undeleted, visible text are dropped, which is why speak can
 * rely on a first place.
 */
export function paragraphsFrom({ state: { doc, selection } }: Editor): TextBlock[] {
  return textBlocks(doc).filter(
    ({ node, pos }) =>
      pos + node.nodeSize > selection.from &&
      node.children.some(child => child.text?.trim() && !isDeleted(child)),
  )
}

export class Reader {
  private state: ReaderState
  private readonly paragraphs: TextBlock[]
  /**
   * In the order of the edits. Places are from the time of construction, so each mark has to go
   * through all of them.
   */
  private readonly moves: Mapping[] = []
  private readonly stops: (() => void)[]
  private current = 0
  /** Rises whenever an utterance is given up: its events may still come. */
  private generation = 0
  private isPaused = false

  constructor(
    private readonly editor: Editor,
    private readonly speech: Speech,
    private readonly onChange: (state: ReaderState) => void,
  ) {
    this.state = { playing: false, message: '', voices: speech.voices(), speed: 1, voice: '' }
    this.paragraphs = paragraphsFrom(editor)
    // Starts only while the generation is still 0. The timer, arriving voices and the user's own
    // click may each come first, and speak raises the number, so the others then do nothing.
    const begin = () => this.generation || this.speak(0)
    const timer = setTimeout(begin, this.state.voices.length ? 150 : VOICES_MS)
    const takeVoices = () => {
      this.set({ voices: speech.voices() })
      if (this.state.voices.length) begin()
    }
    this.stops = [
      () => clearTimeout(timer),
      speech.onVoices(takeVoices),
      onMoves(editor, mapping => this.moves.push(mapping)),
    ]
    onChange(this.state)
  }

  /** Speed and voice hold from the next paragraph on. */
  set(patch: Partial<ReaderState>): void {
    this.state = { ...this.state, ...patch }
    this.onChange(this.state)
  }

  skip(by: number): void {
    // Stops at the first paragraph going back; going beyond the last one leaves speak nothing to
    // do but report that the reading is over.
    this.speak(Math.max(0, this.current + by))
  }

  /**
   * Pauses what plays and resumes what is paused. With neither, after the end or a failure, the
   * current paragraph is spoken from its start.
   */
  toggle(): void {
    const { playing } = this.state
    if (!playing && !this.isPaused) {
      this.skip(0)
      return
    }
    if (playing) this.speech.pause()
    else this.speech.resume()
    this.isPaused = playing
    this.set({ playing: !playing })
  }

  close(): void {
    for (const stop of this.stops) stop()
    this.silence()
  }

  private silence(): void {
    // Raised before the cancelling, so that an end event caused by it is already out of date and
    // cannot start the next paragraph.
    this.generation++
    this.isPaused = false
    this.speech.cancel()
    showReading(this.editor, null)
  }

  private speak(first: number): void {
    this.silence()
    const { generation } = this
    const { voices, voice: chosen, speed } = this.state
    let { message } = this.state
    // Goes on past paragraphs that have no voice, and leaves at the first that can be spoken. If
    // none is left, the last message about a missing voice remains with the stopped state.
    for (let index = first; index < this.paragraphs.length; index++) {
      this.current = index
      const { text, places } = readable(this.paragraphs[index])
      const language = guessLanguage(text)
      // Tags may be written 'ar-EG' or 'ar_EG'; the underscore is replaced because it would count
      // as part of the word and hide the boundary after 'ar'.
      const fitting = voices.filter(
        ({ lang }) => /^ar\b/i.test(lang.replace('_', '-')) === (language === 'ar'),
      )
      // The chosen voice is used only where it fits the language, so an Arabic choice does not
      // read English paragraphs.
      const voice = fitting.find(({ name }) => name === chosen) ?? fitting[0]
      if (!voice) {
        message = NO_VOICE[language]
        continue
      }
      const isLive = () => generation === this.generation
      const markWord = (start: number) => {
        // In 'one two' a start of 4 gives the length 3, and marks from places[4] to just after
        // places[6]. At least one character is marked, even at a space.
        const length = /^\S*/.exec(text.slice(start))![0].length || 1
        if (isLive() && start < text.length) this.mark(places[start], places[start + length - 1] + 1)
      }
      this.mark(places[0], places[0] + 1)
      this.set({ playing: true, message: '' })
      this.speech.speak({
        text,
        voice,
        rate: speed,
        onWord: markWord,
        onEnd: () => isLive() && this.speak(index + 1),
        onFail: () => {
          if (!isLive()) return
          this.silence()
          this.set({ playing: false, message: 'تعذّرت القراءة بهذا الصوت.' })
        },
      })
      return
    }
    this.set({ playing: false, message })
  }

  /** A range of the text as it was when the reading began. */
  private mark(start: number, end: number): void {
    if (this.editor.isDestroyed) return
    // The start leans forward and the end backward, so text typed at either edge stays outside the
    // mark. If the word was deleted the two meet, and the mark is removed.
    const from = this.moves.reduce((pos, mapping) => mapping.map(pos, 1), start)
    const to = this.moves.reduce((pos, mapping) => mapping.map(pos, -1), end)
    showReading(this.editor, from < to ? { from, to } : null)
    // Whoever writes meanwhile keeps their place.
    if (!this.moves.length)
      this.editor.view.dom.querySelector('.read-aloud-word')?.scrollIntoView?.({ block: 'nearest' })
  }
}
