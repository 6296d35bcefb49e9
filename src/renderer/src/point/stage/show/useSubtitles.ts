// Live subtitles: the line that the host's recogniser has heard last.

import { useEffect, useState } from 'react'
import { bridge } from '../../../../../bridge'

export interface SubtitleText {
  line: string
  /** The words may still change. */
  partial: boolean
  error?: string
}

const SILENCE: SubtitleText = { line: '', partial: false }
const PHRASE_MS = 4000
/** The audience need not read for a whole talk that there are none. */
const ERROR_MS = 8000

export function useSubtitles(lang?: string): SubtitleText {
  const [text, setText] = useState(SILENCE)
  useEffect(() => {
    if (!lang || !bridge) return
    const { onSpeech, speechStart, speechStop } = bridge.show
    let clearing: ReturnType<typeof setTimeout> | undefined
    const show = (text: SubtitleText, ms?: number) => {
      clearTimeout(clearing)
      setText(text)
      if (ms) clearing = setTimeout(setText, ms, SILENCE)
    }
    const fail = (error: string) => show({ ...SILENCE, error }, ERROR_MS)
    const unheard = onSpeech(({ kind, text }) => {
      if (kind === 'E') fail(text)
      else if (kind !== 'S') show({ line: text, partial: kind === 'H' }, kind === 'F' ? PHRASE_MS : undefined)
    })
    speechStart(lang).catch(error => fail(error.message))
    return () => {
      unheard()
      clearTimeout(clearing)
      speechStop().catch(error => console.error('[speech]', error))
    }
  }, [lang])
  return text
}
