// The colour menu of the ribbon: the theme's colours over the standard ones.

import { ColorMenu } from '../../../ui'
import { themeSwatches } from '../../model/theme'

interface SwatchesProps {
  colors: readonly string[]
  /** The text of the entry that takes the colour away. */
  none: string
  current?: string
  /** Where the chooser starts without a current colour. */
  start: string
  onPick: (color?: string) => void
}

const distinct = (colors: readonly string[]) => [...new Set(colors.map(color => color.toLowerCase()))]

export function Swatches({ colors, none, start, ...menu }: SwatchesProps) {
  const rows = [
    { none },
    { title: 'ألوان النسق', colors: distinct(themeSwatches()) },
    { title: 'ألوان قياسية', colors: distinct(colors) },
    { more: 'ألوان أخرى…', start },
  ]
  return <ColorMenu rows={rows} {...menu} />
}
