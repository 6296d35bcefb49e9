// What the word processor tells about itself in the panes of help.

export { ARTICLES, TOPICS } from './articles'
export { LESSONS } from './lessons'
export { WHATS_NEW } from './news'

export const TOPIC_CHOICES = [
  'الحفظ والملفات',
  'المزامنة بين الأجهزة',
  'الطباعة وPDF',
  'ملفات Word',
  'المراسلات',
  'غير ذلك',
]
