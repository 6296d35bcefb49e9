// What letters of either side have of their own where the styles of a Word file set both apart.
import type { Editor } from '@tiptap/core'
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import type { Side } from '../schema/sides'
import { kindOf, lookOf, looksOf } from './fileLooks'
import type { FileLook } from './model/fileLooks'

export function sideOf(text: string): Side | null {
  const [letter] = /[\p{Script=Arabic}\p{Script=Latin}]/u.exec(text) ?? []
  return letter ? (/\p{Script=Arabic}/u.test(letter) ? 'rtl' : 'ltr') : null
}

interface Letters {
  fontFamily: string | null
  fontSize: string | null
}

const lettersOf = (look: Partial<Record<string, any>> = {}): Letters => ({
  fontFamily: look.fontFamily ?? null,
  fontSize: look.fontSize ?? null,
})

const isSame = (one: Letters, other: Letters) =>
  one.fontFamily === other.fontFamily && one.fontSize === other.fontSize

/** The style of the file that a line still has. A heading has the one of its level. */
const fileStyleOf = (editor: Editor, { type, attrs }: PmNode): FileLook | undefined =>
  type.name === 'heading' || !attrs.fileStyle
    ? undefined
    : looksOf(editor).find(({ kind, id, others }) => kind === 'style' && id === attrs.fileStyle && others)

/** A font or size that somebody set there is shared by letters of both sides. */
function inStyle({ letters, others }: FileLook, { fontFamily, fontSize }: Letters, side: Side): Letters {
  const looks = [lettersOf(letters), lettersOf(others)]
  const [is, was] = side === others?.side ? looks.reverse() : looks
  return {
    fontFamily: fontFamily === was.fontFamily ? is.fontFamily : fontFamily,
    fontSize: fontSize === was.fontSize ? is.fontSize : fontSize,
  }
}

/** What the style that gave these letters their look has for those of the other side; null where none did. */
function otherLettersOf(editor: Editor, { fontFamily, fontSize }: Letters, side: Side): Letters | null {
  if (!fontFamily && !fontSize) return null
  const pairs = looksOf(editor).flatMap(({ kind, letters, others }) => {
    if (kind !== 'style' || !others) return []
    const looks = [lettersOf(letters), lettersOf(others)] as const
    return [side === others.side ? looks : [looks[1], looks[0]]]
  })
  const same = pairs.find(([was]) => isSame(was, { fontFamily, fontSize }))
  if (same) return same[1]
  // A size of their own is shared by letters of both sides.
  const alike = fontFamily && pairs.find(([was]) => was.fontFamily === fontFamily)
  return alike ? { ...alike[1], fontSize } : null
}

function lettersFor(editor: Editor, line: PmNode, letters: Letters, side: Side): Letters {
  const style = fileStyleOf(editor, line)
  if (style) return inStyle(style, letters, side)
  const { others, letters: most } = lookOf(editor, kindOf(line))
  const look = lettersOf(others)
  const usual = lettersOf(most) // nothing, but where most text has another style than the usual one
  const isOther = side === others?.side
  const [was, is] = isOther ? [usual, look] : [look, usual]
  // Other styles may have the same letters on one side, as a title that differs in its size on the other.
  if (others && isSame(letters, was)) return is
  const styled = otherLettersOf(editor, letters, side)
  if (styled || !others) return styled ?? letters
  const { fontFamily, fontSize } = letters
  // Titles and cells have sizes of their own, which letters of both sides share. Their font is still that of their side.
  if (!(isOther ? [null, usual.fontFamily] : [look.fontFamily]).includes(fontFamily)) return letters
  const isUsualSize = fontSize === (isOther ? usual : look).fontSize
  return isOther
    ? { fontFamily: look.fontFamily, fontSize: isUsualSize ? look.fontSize : (fontSize ?? look.fontSize) }
    : { fontFamily: usual.fontFamily, fontSize: isUsualSize ? usual.fontSize : fontSize }
}

/** The same marks where nothing is to change. */
export function marksFor(
  editor: Editor,
  line: PmNode,
  marks: readonly Mark[],
  side: Side | null,
): readonly Mark[] {
  if (!side) return marks
  const { textStyle } = editor.schema.marks
  const style = marks.find(({ type }) => type === textStyle)
  const was = lettersOf(style?.attrs)
  const own = lettersFor(editor, line, was, side)
  if (own.fontFamily === was.fontFamily && own.fontSize === was.fontSize) return marks
  const attrs = { ...style?.attrs, ...own }
  const rest = style ? style.removeFromSet(marks) : marks
  return Object.values(attrs).some(Boolean) ? textStyle.create(attrs).addToSet(rest) : rest
}
