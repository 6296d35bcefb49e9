// Themes: the records of colours, fonts and effects that every app and its files share.

export interface ColorScheme {
  id: string
  name: string
  dk2: string // headings and dark text
  lt2: string
  accents: string[] // six
  hlink: string
  folHlink: string
  soft?: string // minor headings; without it a lighter dk2
}

export interface FontScheme {
  id: string
  name: string
  heading: string
  body: string
}

export type EffectId = 'none' | 'subtle' | 'shadow' | 'glow' | 'bevel' | 'soft'
