// The numbers that the styles of an opened Word file give its headings, kept for levels that it has no heading of yet.
import { inRange, listOf, matching, NEEDED, recordWith } from '../../../../../common/cleaning'

/** What a heading of that level has in its attributes. */
export interface HeadingNumber {
  level: number // 1 to 6
  numbered: string
  numberLook?: string
  indent?: number
  textIndent?: number
}

export const cleanHeadingNumbers = listOf(
  recordWith<HeadingNumber>(
    {
      level: inRange(1, 6),
      numbered: matching(/^\d\|[a-z,]{0,200}\|.{0,100}$/i),
      numberLook: matching(/^[\w #.]{1,60}$/),
      indent: inRange(-500, 800),
      textIndent: inRange(-500, 800),
    },
    { level: NEEDED, numbered: NEEDED },
  ),
)
