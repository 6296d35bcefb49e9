// The words of a text box or a shape.

import { type ReactNode, use, useEffect } from 'react'
import { ensureFonts } from '../../../fonts'
import { tr } from '../../../i18n'
import { formatDate } from '../../insert'
import {
  type DeckTheme,
  isEmptyText,
  NUMBER_SIGN,
  PROMPTS,
  type RichText,
  type SlideElement,
} from '../../model'
import { deckDir, directionOf } from '../../text/direction'
import { SlideContext } from './context'
import { textStyle } from './elementLook'
import { textHtml } from './textHtml'

interface TextLayerProps {
  el: SlideElement
  theme: DeckTheme
  prompts?: boolean
  children?: ReactNode // in place of the words
}

/**
 * Walks the whole tree, a node's own marks before its children. Marks without a font add nothing,
 * and a font that is used twice is listed twice.
 */
const fontsIn = ({ marks = [], content = [] }: RichText): string[] => [
  ...marks.flatMap(mark => mark.attrs?.fontFamily ?? []),
  ...content.flatMap(fontsIn),
]

/** Of a real link the browser would show the address in a corner of the screen, also before an audience. A PDF needs it. */
function useWords(text?: RichText): string {
  const { printing } = use(SlideContext)
  // The replacement relies on `textHtml` writing `href` as the first attribute of a link. Typed
  // text cannot match it, because its "<" is escaped there.
  const html = text ? textHtml(text) : ''
  return printing ? html : html.replaceAll('<a href=', '<a role="link" data-address=')
}

export const RichWords = ({ text }: { text: RichText }) => (
  <div dangerouslySetInnerHTML={{ __html: useWords(text) }} />
)

function SlideNumber({ text }: Pick<SlideElement, 'text'>) {
  const number = String(use(SlideContext).number ?? NUMBER_SIGN)
  // The number is put into the finished markup, so the marks around the sign stay. Where the
  // context has no number, the sign stands for itself.
  const words = useWords(text)
  if (!text || isEmptyText(text)) return <p>{number}</p>
  return <div dangerouslySetInnerHTML={{ __html: words.replaceAll(NUMBER_SIGN, number) }} />
}

/**
 * The first match wins: a slide number, a date with a format, the element's own text, then the
 * prompt. A date without `fmt` therefore shows its text. Null tells `TextLayer` to draw no box.
 */
function wordsOf({ field, fmt, text, ph }: SlideElement, prompts?: boolean): ReactNode {
  if (field === 'slidenum') return <SlideNumber text={text} />
  if (field === 'date' && fmt) return <p dir={directionOf(formatDate(fmt))}>{formatDate(fmt)}</p>
  if (text && !isEmptyText(text)) return <RichWords text={text} />
  return prompts && ph ? <p className="slide-prompt">{tr(PROMPTS[ph])}</p> : null
}

export function TextLayer({ el, theme, prompts, children }: TextLayerProps) {
  const { font, text } = el
  const dir = deckDir(use(SlideContext))
  // Stands before the early return because hooks must run in the same order at each render. It
  // runs again only when the font or the text record changes, not when the element moves.
  useEffect(() => ensureFonts([...(font ? [font] : []), ...fontsIn(text ?? {})]), [font, text])
  const words = children || wordsOf(el, prompts)
  if (!words) return null
  return (
    <div className="slide-text" lang={el.lang} style={textStyle(el, theme, dir)}>
      {words}
    </div>
  )
}
