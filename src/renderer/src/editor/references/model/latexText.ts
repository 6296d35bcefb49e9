// Text as BibTeX files hold it: accents, letters and signs written as LaTeX commands.

const ACCENTS: Record<string, string> = {
  '`': '\u0300',
  "'": '\u0301',
  '^': '\u0302',
  '~': '\u0303',
  '=': '\u0304',
  u: '\u0306',
  '.': '\u0307',
  '"': '\u0308',
  r: '\u030a',
  H: '\u030b',
  v: '\u030c',
  d: '\u0323',
  c: '\u0327',
  k: '\u0328',
  b: '\u0331',
}
const LETTERS: Record<string, string> = {
  ...{ ss: 'ß', o: 'ø', O: 'Ø', l: 'ł', L: 'Ł', ae: 'æ', AE: 'Æ', oe: 'œ', OE: 'Œ', aa: 'å', AA: 'Å' },
  ...{ i: 'ı', j: 'ȷ', dh: 'ð', DH: 'Ð', th: 'þ', TH: 'Þ', dj: 'đ', DJ: 'Đ', ng: 'ŋ', NG: 'Ŋ' },
  ...{ textendash: '–', textemdash: '—', textasciitilde: '~', textbackslash: '\\' },
}
const SIGNS: Record<string, string> = { '---': '—', '--': '–', '``': '“', "''": '”', '~': ' ', $: '' }
const UNDOTTED: Record<string, string> = { ı: 'i', ȷ: 'j' }

/** Braces stay: they tell which words belong together. */
export function latexText(source: string): string {
  return source
    .replace(/\\([A-Za-z]+)(?:\{\}|\s+|(?![A-Za-z]))/g, (command, name) => LETTERS[name] ?? command)
    .replace(
      /\\(?:([`'^~=."])|([urHvdckb])(?![A-Za-z]))\s*(?:\{\s*(\p{L})\s*\}|(\p{L}))/gu,
      (_command, sign, name, inBraces, bare) => {
        const letter = inBraces ?? bare
        return ((UNDOTTED[letter] ?? letter) + ACCENTS[sign ?? name]).normalize('NFC')
      },
    )
    .replace(
      /\\[A-Za-z]+\s*|\\([^A-Za-z])|---?|``|''|[~$]/g,
      (found, escaped) => escaped ?? SIGNS[found] ?? '',
    )
}

export const withoutBraces = (text: string): string => text.replace(/[{}]/g, '')

/** For a value that LaTeX reads: its own signs as commands. */
export const escapeLatex = (text: string): string => text.replace(/[&%$#_]/g, '\\$&')
