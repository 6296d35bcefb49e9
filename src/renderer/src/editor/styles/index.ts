// Named styles: paragraph styles that people make and name, and what the editor does with them.
import type { Extensions } from '@tiptap/core'
import { HeadingKeys, HeadingsWithoutStyle } from './headings'

export { applyNamedStyle, currentStyleId, forgetStyle } from './apply'
export * from './model'

export const stylesExtensions: Extensions = [HeadingsWithoutStyle, HeadingKeys]
