// The numbers that an opened Word file gives its headings and clauses, kept for levels that it has no line on yet.
import { inRange, listOf, matching, NEEDED, recordWith } from '../../../../../common/cleaning'

/** What a heading of that level has in its attributes. */
export interface HeadingNumber {
  level: number // 1 to 6
  numbered: string
  numberList?: string
  numberLook?: string
  indent?: number
  textIndent?: number
}

/** What a line on one level of a counted list has in its attributes. */
export interface NumberLevel {
  /** The level of the headings that stand on it. */
  heading?: number
  /** The levels of the headings whose text begins on it. */
  under?: number[]
  numbered: string
  numberList?: string
  numberLook?: string
  indent?: number
  textIndent?: number
}

const NUMBERED = matching(/^\d\|[a-z,]{0,200}\|.{0,100}$/i)
const NUMBER_LIST = matching(/^\w{1,60}$/)
const NUMBER_LOOK = matching(/^[\w #.]{1,60}$/)
const ROOM = inRange(-500, 800)

export const cleanNumberLevels = listOf(
  recordWith<NumberLevel>(
    {
      heading: inRange(1, 6),
      under: listOf(inRange(1, 6)),
      numbered: NUMBERED,
      numberList: NUMBER_LIST,
      numberLook: NUMBER_LOOK,
      indent: ROOM,
      textIndent: ROOM,
    },
    { numbered: NEEDED },
  ),
)

export const cleanHeadingNumbers = listOf(
  recordWith<HeadingNumber>(
    {
      level: inRange(1, 6),
      numbered: NUMBERED,
      numberList: NUMBER_LIST,
      numberLook: NUMBER_LOOK,
      indent: ROOM,
      textIndent: ROOM,
    },
    { level: NEEDED, numbered: NEEDED },
  ),
)
