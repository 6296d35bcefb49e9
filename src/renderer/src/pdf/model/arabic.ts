// Right-to-left text as the page draws it: letters in reading order, and only the blanks that are there.

export const RTL_LETTER = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/

export interface ReadPiece {
  text: string
  rtl: boolean
}

const isBlank = (text: string | undefined) => text !== undefined && !text.trim()
const single = (text: string) => text.replace(/ {2,}/g, ' ')

/**
 * The renderer turns right-to-left text round letter by letter, which swaps the letters of a glyph that stands for
 * two, such as lam-alef; and it guesses blanks. The glyphs, in drawing order, know better.
 */
export function repairArabic(pieces: readonly ReadPiece[], glyphs: readonly string[]): string[] {
  const drawsBlanks = glyphs.includes(' ')
  let cursor = 0
  return pieces.map(piece => {
    const text = piece.text.normalize('NFKC')
    const match = piece.rtl ? matchGlyphs([...text].reverse(), glyphs, cursor, drawsBlanks) : undefined
    if (match) {
      cursor = match.cursor
      return single(match.tokens.reverse().join(''))
    }
    let letters = [...text].filter(letter => !isBlank(letter)).length
    for (; letters > 0 && cursor < glyphs.length; cursor++)
      if (glyphs[cursor] !== ' ') letters -= [...glyphs[cursor]!].length
    return text
  })
}

/** The letters, in drawing order, as whole glyphs; nothing when they are not what is drawn here. */
function matchGlyphs(
  letters: readonly string[],
  glyphs: readonly string[],
  start: number,
  drawsBlanks: boolean,
): { tokens: string[]; cursor: number } | undefined {
  const tokens: string[] = []
  let [at, cursor] = [0, start]
  while (at < letters.length) {
    const glyph = glyphs[cursor]
    if (glyph === ' ') {
      tokens.push(' ')
      cursor++
      if (isBlank(letters[at])) at++
    } else if (isBlank(letters[at])) {
      if (!drawsBlanks) tokens.push(letters[at]!)
      at++
    } else {
      if (glyph === undefined) return undefined
      const { length } = [...glyph]
      // A glyph's own letters stand in reading order, those of the piece the other way round.
      const drawn = letters.slice(at, at + length).join('')
      if (drawn !== glyph) return undefined
      tokens.push(glyph)
      at += length
      cursor++
    }
  }
  return { tokens, cursor }
}
