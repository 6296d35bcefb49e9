// Translating a text: the host sends it to the service in pieces that end with sentences.
import { bridge, type TranslateResult } from '../../../bridge'

export const TRANSLATE_LANGUAGES = [
  { value: 'ar', label: 'العربية' },
  { value: 'en', label: 'الإنجليزية' },
  { value: 'fr', label: 'الفرنسية' },
  { value: 'de', label: 'الألمانية' },
  { value: 'es', label: 'الإسبانية' },
  { value: 'tr', label: 'التركية' },
  { value: 'it', label: 'الإيطالية' },
  { value: 'ru', label: 'الروسية' },
  { value: 'zh', label: 'الصينية' },
]

export const TRANSLATE_ERRORS = {
  limit: 'تجاوزت الحد اليومي المجاني للخدمة. جرّب غدًا أو ترجم نصًا أقصر.',
  network: 'تعذّر الوصول إلى خدمة الترجمة. تأكد من الاتصال بالإنترنت.',
  service: 'لم تُجب خدمة الترجمة. حاول مرة أخرى بعد قليل.',
  language: 'هذه اللغة غير مدعومة.',
}

const SENTENCE = /[^.!?؟\n]*(?:[.!?؟]+\s*|\n\s*|$)/g

export const guessLanguage = (text: string): 'ar' | 'en' => (/[\u0600-\u06ff]/.test(text) ? 'ar' : 'en')

/** The languages to begin with. */
export function guessDirection(text: string): { from: string; to: string } {
  const from = guessLanguage(text)
  return { from, to: from === 'ar' ? 'en' : 'ar' }
}

/** None is blank or longer than `size`. */
export function translationChunks(text: string, size = 450): string[] {
  const pieces: string[] = []
  let piece = ''
  for (const sentence of text.match(SENTENCE) ?? []) {
    if (piece.length + sentence.length > size) {
      pieces.push(piece)
      piece = ''
    }
    piece += sentence
    while (piece.length > size) {
      const cut = piece.codePointAt(size - 1)! > 0xffff ? size - 1 : size // not between the halves of a character
      pieces.push(piece.slice(0, cut))
      piece = piece.slice(cut)
    }
  }
  return [...pieces, piece].filter(one => one.trim())
}

async function translatePiece(piece: string, from: string, to: string): Promise<TranslateResult> {
  try {
    const answer = await bridge?.translate(piece, from, to)
    return answer && ('error' in answer || answer.text.trim()) ? answer : { error: 'service' }
  } catch (error) {
    console.error('[translate]', error)
    return { error: 'service' }
  }
}

/** The first error ends it. */
export async function translateText(text: string, from: string, to: string): Promise<TranslateResult> {
  let whole = ''
  for (const piece of translationChunks(text)) {
    const answer = await translatePiece(piece, from, to)
    if ('error' in answer) return answer
    // A line that ends with its piece stays a line: each may be meant for a cell of its own.
    const gap = piece.slice(piece.trimEnd().length)
    whole += gap ? answer.text.trimEnd() + (gap.replace(/[^\n]/g, '') || ' ') : answer.text
  }
  return { text: whole.trim() }
}
