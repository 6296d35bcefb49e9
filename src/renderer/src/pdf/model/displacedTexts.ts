// Texts that stand at the wrong letters: browsers shape a line of Arabic in two pieces at times, and then give the letters
// of one to the other. The names that the font has for most of its glyphs tell.

const FEWEST = 8 // glyphs
const MOST_DISPLACED = 0.5 // of the texts agree with the names
const LEAST_PLACED = 0.7

/** `texts` of the glyphs of one run, from left to right, each at its own glyph. Nothing for such as are so already. */
export function placedTexts(texts: readonly string[], names: readonly string[]): string[] | undefined {
  const agreeing = (some: readonly string[]) =>
    some.filter((text, i) => text === names[i]).length / names.length
  if (texts.length < FEWEST || agreeing(texts) > MOST_DISPLACED) return undefined
  const line = texts.toReversed().join('')
  let [best, most] = [undefined as string[] | undefined, LEAST_PLACED]
  for (let cut = 1; cut < line.length; cut++) {
    const typed = line.slice(cut) + line.slice(0, cut)
    let at = typed.length
    const placed = texts.map(({ length }) => typed.slice((at -= length), at + length))
    const share = agreeing(placed)
    if (share > most) [best, most] = [placed, share]
  }
  return best
}
