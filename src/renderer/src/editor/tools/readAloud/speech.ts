// The computer's voices, as far as reading aloud needs them.

export interface Voice {
  name: string
  lang: string
}

export interface Utterance {
  text: string
  voice: Voice
  rate: number
  /** With the index of the word's first character. */
  onWord: (index: number) => void
  onEnd: () => void
  onFail: () => void
}

export interface Speech {
  voices: () => readonly Voice[]
  /** The answer stops it. */
  onVoices: (listener: () => void) => () => void
  speak: (utterance: Utterance) => void
  cancel: () => void
  pause: () => void
  resume: () => void
}

export const pageSpeech: Speech = {
  voices: () => speechSynthesis.getVoices(),
  onVoices(listener) {
    speechSynthesis.addEventListener('voiceschanged', listener)
    return () => speechSynthesis.removeEventListener('voiceschanged', listener)
  },
  speak({ text, voice, rate, onWord, onEnd, onFail }) {
    const utterance = Object.assign(new SpeechSynthesisUtterance(text), { voice, lang: voice.lang, rate })
    utterance.onboundary = ({ name, charIndex }) => name !== 'sentence' && onWord(charIndex)
    utterance.onend = onEnd
    utterance.onerror = onFail
    speechSynthesis.speak(utterance)
  },
  cancel() {
    speechSynthesis.cancel()
    speechSynthesis.resume() // a pause outlasts what was cancelled
  },
  pause: () => speechSynthesis.pause(),
  resume: () => speechSynthesis.resume(),
}
