// The built-in templates of the word processor, in the order in which they are offered.
import { TEMPLATES } from './basic'
import type { WordTemplate } from './blocks'
import { coverLetter, memo, minutes, onePageProposal, timesheet, trip } from './business'
import { grant, lessonPlan, newsletter, tocTutorial, tour } from './education'
import { eventFlyer, greeting, invitation, saleFlyer, thanksCard } from './occasions'

export { TEMPLATES, type WordTemplate }

export const WORD_GALLERY: readonly WordTemplate[] = [
  tour,
  tocTutorial,
  grant,
  minutes,
  onePageProposal,
  newsletter,
  trip,
  timesheet,
  memo,
  coverLetter,
  thanksCard,
  invitation,
  eventFlyer,
  saleFlyer,
  greeting,
  lessonPlan,
]

export const WORD_CATEGORIES = [
  { id: 'business', label: 'أعمال' },
  { id: 'cards', label: 'بطاقات' },
  { id: 'flyers', label: 'إعلانات' },
  { id: 'letters', label: 'رسائل' },
  { id: 'education', label: 'تعليم', en: 'Education' },
  { id: 'resumes', label: 'سير ذاتية ورسائل تقديم' },
  { id: 'holiday', label: 'مناسبات' },
]

/** The tiles of the start screen: the blank document first. */
export const startTemplates = (): WordTemplate[] => [TEMPLATES[0], ...WORD_GALLERY.slice(0, 5)]
