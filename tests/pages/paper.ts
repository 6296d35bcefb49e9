// What printed pages say: the words of each sheet of a PDF.
import { runSync } from '../outside'

/** One text for each sheet: its letters and digits only. */
export function sheetTexts(pdf: Uint8Array): string[] {
  const text = runSync('pdftotext', ['-', '-'], { input: pdf }).toString()
  return text.split('\f').slice(0, -1).map(lettersOf)
}

/** Each letter in its plain form: fonts have one for every place in a word. */
export const lettersOf = (text: string): string => text.normalize('NFKC').replace(/[^\p{L}\p{N}]/gu, '')
