// The words of a table's cell where single ones look otherwise than the rest: lists, links, underlines, colours, fonts.

import { textIn, type XmlElement } from '../../../../office'
import { BLACK, mapMarks, type RichText } from '../../../model'
import { usualOf } from './cellRoom'
import { opaque, schemeColor } from './colors'
import { all, child, num } from './nodes'
import { fontOf, paragraphsOf, type Run } from './paragraphs'
import type { SlideScope } from './scope'
import { textOfBody } from './text'

const HERITAGE = { fontRef: undefined, base: undefined, size: 18, bulleted: false, fontScale: 1 }
const GROUND = { rough: false, bare: false } // each colour as the file has it

const hasLooks = ({ type, attrs, marks, content = [] }: RichText): boolean =>
  !!marks?.length || type === 'listItem' || !!attrs?.textAlign || content.some(hasLooks)

/** In a table, letters of another size follow the size of its text. */
const withRelativeSizes = (text: RichText, size: number): RichText =>
  mapMarks(text, marks =>
    marks.map(mark => {
      const { fontSize, ...others } = mark.attrs ?? {}
      if (!fontSize) return mark
      const share = Math.round((100 * Number.parseFloat(fontSize)) / size) / 100
      return { ...mark, attrs: { ...others, fontSize: `${share}em` } }
    }),
  )

/** How most words of a table look. */
export interface UsualLetters {
  size: number // points on the stage
  font?: string // nothing for that of the theme
}

export function usualLetters(table: XmlElement, { fit, theme, template }: SlideScope): UsualLetters {
  const runs = all(table, 'r').map(run => ({ look: child(run, 'rPr'), words: child(run, 't') }))
  const size = usualOf(runs.map(({ look }) => num(look, 'sz') ?? 1800)) ?? 1800
  return {
    size: Math.round((size / 10) * fit.scale) / 10,
    font: usualOf(
      runs.map(({ look, words }) => fontOf([look], words ? textIn(words) : '', theme.font, template)),
    ),
  }
}

export interface CellWords {
  text: RichText
  hasColors: boolean // of single words
  hasWeights: boolean
}

/** Nothing where all words look alike and have the table's size and font. */
export function cellWordsOf(
  cell: XmlElement,
  { size, font }: UsualLetters,
  scope: SlideScope,
): CellWords | undefined {
  const body = child(cell, 'txBody')
  const heritage = {
    ...HERITAGE,
    font: scope.theme.font,
    lists: [child(body, 'lstStyle')],
    ground: GROUND,
  }
  const paragraphs = paragraphsOf(body, heritage, scope)
  const runs = paragraphs.flatMap(each => each.runs).filter(({ text }) => text.trim())
  if (!runs.length) return undefined
  const differs = (key: 'color' | 'bold') => runs.some(run => run[key] !== runs[0][key])
  const [colors, weights] = [differs('color'), differs('bold')]
  const sizes = runs.some(run => run.size !== size)
  const plain = opaque(schemeColor('tx1', scope.look) ?? BLACK)
  /** What all words share is the cell's. */
  const apart = (run: Run): Run => {
    const isColored = colors && run.color !== plain
    return {
      ...run,
      color: isColored ? run.color : '',
      ownColor: isColored,
      size: sizes ? run.size : size,
      ownSize: sizes,
      bold: weights && run.bold,
      font: run.font === font ? undefined : (run.font ?? scope.theme.font),
    }
  }
  const { text } = textOfBody(
    paragraphs.map(each => ({
      ...each,
      runs: each.runs.map(apart),
      blank: { ...apart(each.blank), color: '' },
    })),
    'left',
  )
  if (!hasLooks(text)) return undefined
  return { text: withRelativeSizes(text, size), hasColors: colors, hasWeights: weights }
}
