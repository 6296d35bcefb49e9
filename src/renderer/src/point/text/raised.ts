// Letters above or below their line, as in x² and H₂O. Files say by how many per cent of their size.

const SCALE = 2 / 3

/** The line stays as high as it is without them. */
export const raisedStyle = (by: number): string =>
  `font-size: ${SCALE.toFixed(3)}em; line-height: 0; vertical-align: ${(by / 100 / SCALE).toFixed(3)}em`

/** Other programs know such letters by it where they are pasted. */
export const raisedTag = (by: number): string => (by < 0 ? 'sub' : 'sup')
