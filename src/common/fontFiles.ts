// Fonts that the host has as files: those that come with the program and downloaded ones. Pages ask for them here.

/**
 * On the page's own address: a browser loads fonts from web addresses only, never from a scheme that a program
 * makes up. Behind it stand a family's folder and the name of a file.
 */
export const FONT_PATH = '/quorvel-font/'

/** Beside the families: a list of them all with their faces. */
export const FACES_FILE = 'faces.json'

/** The folder of a family: blanks don't go well with addresses. */
export function fontFolder(family: string): string {
  return family.replaceAll(' ', '_')
}

export function fontFile({ weight, style }: { weight: number; style: 'normal' | 'italic' }): string {
  return `${weight}${style === 'italic' ? 'i' : ''}.ttf`
}
