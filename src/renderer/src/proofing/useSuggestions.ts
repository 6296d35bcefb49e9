// What the spelling checker offers for a word.

import { useEffect, useState } from 'react'
import { bridge } from '../../../bridge'

async function suggestionsFor(word: string): Promise<string[]> {
  try {
    return (await bridge?.spell.suggest(word)) ?? []
  } catch (error) {
    console.error('[proof]', error)
    return []
  }
}

/** Undefined until the host has answered for this word, and for the empty one. */
export function useSuggestions(word: string): readonly string[] | undefined {
  const [answer, setAnswer] = useState<{ word: string; words: string[] }>()
  useEffect(() => {
    let isWanted = true
    if (word) void suggestionsFor(word).then(words => isWanted && setAnswer({ word, words }))
    return () => {
      isWanted = false
    }
  }, [word])
  return answer?.word === word ? answer.words : undefined
}
