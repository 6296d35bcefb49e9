// Downloaded fonts: where pages ask the host for their files.

/**
 * On the page's own address: a browser loads fonts from web addresses only, never from a scheme that a program
 * makes up. Behind it stand a family's folder and the name of a file.
 */
export const FONT_PATH = '/quorvel-font/'

/** The folder of a family: blanks don't go well with addresses. */
export function fontFolder(family: string): string {
  return family.replaceAll(' ', '_')
}

export function fontFile({ weight, style }: { weight: number; style: 'normal' | 'italic' }): string {
  return `${weight}${style === 'italic' ? 'i' : ''}.ttf`
}
