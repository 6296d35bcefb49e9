// A slide with its speaker's notes on one page.

import { type Ref, use } from 'react'
import { tr } from '../../../i18n'
import {
  type Deck,
  type DeckTheme,
  type NotesHeaderFooter,
  type NotesPageSettings,
  PX_PER_POINT,
  WIDE_STAGE_W,
} from '../../model'
import { NOTES_SIZE, type NumberedSlide, notesBoxes, pageSize } from '../../print'
import { NotesField } from '../../stage/NotesField'
import { SlideContext, SlideView } from '../../stage/render'
import { PaperPage, placed } from './PaperPage'

/**
 * `number` comes with NumberedSlide and serves twice, as the slide's number and as the page number
 * in the marks.
 */
interface NotesPageProps extends NumberedSlide {
  theme: DeckTheme
  width: number
  settings: NotesPageSettings
  hf: NotesHeaderFooter
  /** A sample text stands in place of the notes. */
  sample?: boolean
  /** With it the notes can be typed in. */
  deck?: Deck
  /** Where the notes stand. */
  area?: Ref<HTMLDivElement>
}

/** In px. */
export const notesFontSize = ({ size = NOTES_SIZE }: NotesPageSettings, scale: number): number =>
  size * PX_PER_POINT * scale

const SAMPLE = 'انقر لتحرير أنماط نص الرئيسية. هنا تظهر ملاحظات كل شريحة، بهذا الحجم.'

/**
 * Picks one of three forms: the sample wins even if a deck is given, without a deck the notes are
 * plain text, and with one they are a field to type in.
 */
function Notes({ slide, sample, deck }: Pick<NotesPageProps, 'slide' | 'sample' | 'deck'>) {
  if (sample) return <div className="paper-notes sample">{tr(SAMPLE)}</div>
  if (!deck) {
    return (
      <div className="paper-notes" translate="no">
        {slide.notes}
      </div>
    )
  }
  // The key gives each slide a field of its own, so nothing held by the field of one slide carries
  // over to the next.
  return <NotesField key={slide.id} deck={deck} slideId={slide.id} className="paper-notes" />
}

export function NotesPage(props: NotesPageProps) {
  const { slide, number, theme, width, settings, hf, sample, deck, area } = props
  // The width of the stage goes into notesBoxes, which divides the page between slide and notes.
  // Without one in the context the wide stage counts.
  const { stageW = WIDE_STAGE_W } = use(SlideContext)
  const size = pageSize(width, settings.landscape)
  const boxes = notesBoxes(size, stageW)
  // Follows the page's scale, so the notes keep their proportion to the paper at any width. It is
  // set on the element around Notes, from which all three forms can inherit it.
  const fontSize = notesFontSize(settings, size.scale)
  return (
    <PaperPage size={size} hf={hf} page={number}>
      <div className="paper-slide" style={placed(boxes.slide)}>
        <SlideView slide={slide} theme={theme} width={boxes.slide.w} number={number} />
      </div>
      <div ref={area} style={{ ...placed(boxes.notes), fontSize }}>
        <Notes slide={slide} sample={sample} deck={deck} />
      </div>
    </PaperPage>
  )
}
