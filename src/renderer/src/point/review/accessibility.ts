// What makes a deck hard to follow for someone who uses a screen reader or sees poorly.

import { trWith } from '../../i18n'
import { plainText, type SlideData, type SlideElement } from '../model'

/**
 * Lists what makes each slide hard to follow: no title with words, a picture without alternative
 * text, text under 12 points. `accessIssues` takes known answers from a cache and has `examine`
 * work out the rest, with the title issue first and then at most one per element, in their order.
 */
const MESSAGES = {
  title: 'الشريحة {0} بلا عنوان',
  alt: 'صورة بلا نص بديل في الشريحة {0}',
  small: 'نص صغير يصعب قراءته في الشريحة {0}',
}
type FaultKind = keyof typeof MESSAGES

export const FIX: Record<FaultKind, string> = {
  title: 'اكتب عنوانًا في عنصر العنوان، أو اختر تخطيطًا فيه عنوان.',
  alt: 'حدّد الصورة ثم مراجعة > نص بديل، واكتب ما تُظهره.',
  small: 'كبّر الخط إلى 12 نقطة أو أكثر.',
}

export interface AccessIssue {
  slide: number // counted from 0
  el?: string
  kind: FaultKind
  text: string // as shown
}

const LEAST_SIZE = 12 // points
const USUAL_SIZE = 18

const hasWords = (el: SlideElement) => !!plainText(el.text).trim()

function faultOf(el: SlideElement): FaultKind | null {
  if (el.hide || el.kind === 'ink') return null
  if (el.kind === 'image') return el.alt?.trim() ? null : 'alt'
  // Without a size of its own, an element counts as 18 points. 12 passes, 11 is reported if it has
  // words.
  return (el.size ?? USUAL_SIZE) < LEAST_SIZE && hasWords(el) ? 'small' : null
}

function examine({ els }: SlideData, slide: number): AccessIssue[] {
  const issueOf = (kind: FaultKind) => ({ slide, kind, text: trWith(MESSAGES[kind], slide + 1) })
  // `hide` is not looked at here, so a hidden title still counts.
  const issues: AccessIssue[] = els.some(el => el.ph === 'title' && hasWords(el)) ? [] : [issueOf('title')]
  for (const el of els) {
    const kind = faultOf(el)
    if (kind) issues.push({ ...issueOf(kind), el: el.id })
  }
  return issues
}

/**
 * Keyed by the slide object: a slide must be replaced, not altered in place, to be examined again.
 */
const cache = new WeakMap<SlideData, { index: number; issues: AccessIssue[] }>()

/** Only a slide that has changed or moved is examined again. */
export function accessIssues(slides: readonly SlideData[]): AccessIssue[] {
  return slides.flatMap((slide, index) => {
    let known = cache.get(slide)
    // The stored issues carry the slide's number, in their text too, so a moved slide needs new
    // ones.
    if (known?.index !== index) {
      known = { index, issues: examine(slide, index) }
      cache.set(slide, known)
    }
    return known.issues
  })
}
