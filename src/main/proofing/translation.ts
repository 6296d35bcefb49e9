// Translation: a text of at most 500 characters, translated by a service on the web.
import type { TranslateResult } from '../../bridge'

const SERVICE = process.env.QUORVEL_TRANSLATE_URL || 'https://api.mymemory.translated.net/get'
const MAX_TEXT = 500
const TIMEOUT_MS = 20_000
const LANGUAGE = /^[a-z]{2}(-[A-Z]{2})?$/

/** The cut may go through a character of two units. */
const cut = (text: string) => text.slice(0, MAX_TEXT).replace(/[\ud800-\udbff]$/, '')

/**
 * Failures come back as one of four codes: language, limit, service or network.
 */
export async function translate(text: string, from: string, to: string): Promise<TranslateResult> {
  // The codes go into the query unencoded, so they must first match the pattern: "en" or "en-GB"
  // pass, "EN" does not.
  if (!LANGUAGE.test(from) || !LANGUAGE.test(to)) return { error: 'language' }
  try {
    const query = `q=${encodeURIComponent(cut(text))}&langpair=${from}|${to}`
    const response = await fetch(`${SERVICE}?${query}`, { signal: AbortSignal.timeout(TIMEOUT_MS) })
    if (response.status === 429) return { error: 'limit' }
    if (!response.ok) return { error: 'service' }
    // Awaited here so that a body that is no JSON, or is cut off by the timeout, ends in the
    // catch.
    return answerOf(await response.json())
  } catch {
    return { error: 'network' }
  }
}

function answerOf(answer: any): TranslateResult {
  const status = Number(answer?.responseStatus)
  const text = answer?.responseData?.translatedText
  // The body has a status of its own, and a used-up quota may also be told in place of the
  // translation, so both are looked at before the text is taken.
  if (status === 429 || /mymemory warning/i.test(String(text))) return { error: 'limit' }
  if (status !== 200 || typeof text !== 'string' || !text) return { error: 'service' }
  return { text }
}
