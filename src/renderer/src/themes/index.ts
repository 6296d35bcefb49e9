// Themes: colour and font schemes and effects, and the part of a file that holds them.

export * from './clean'
export * from './colors'
export * from './contrast'
export * from './designThemes'
export * from './schemes'
export type * from './types'
