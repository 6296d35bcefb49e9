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

export function useSubtitles(lang?: string): SubtitleText {
  const [text, setText] = useState(SILENCE)
  useEffect(() => {
    if (!lang || !bridge) return
    const { onSpeech, speechStart, speechStop } = bridge.show
    let clearing: ReturnType<typeof setTimeout> | undefined
    const unheard = onSpeech(({ kind, text }) => {
      if (kind === 'S') return
      clearTimeout(clearing)
      setText(kind === 'E' ? { ...SILENCE, error: text } : { line: text, partial: kind === 'H' })
      if (kind === 'F') clearing = setTimeout(setText, PHRASE_MS, SILENCE)
    })
    speechStart(lang).catch(error => setText({ ...SILENCE, error: error.message }))
    return () => {
      unheard()
      clearTimeout(clearing)
      speechStop().catch(error => console.error('[speech]', error))
    }
  }, [lang])
  return text
}
