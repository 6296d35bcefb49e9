// The presentation editor's guided lessons.

import type { TrainingLesson } from '../../../help/content'
import { labelled } from '../../../help/findTarget'

/**
 * Each step pairs its text with a target, given either as a CSS selector or as the Arabic label of
 * a button. Steps whose target stands on a ribbon tab name that tab as well. The labels are plain
 * strings that must stay equal to those of the controls: 'شريحة جديدة' here is the label
 * SlidesGroup gives its large button, so renaming one means renaming the other. The order of the
 * array is the order of the lesson.
 */
export const POINT_LESSONS: readonly TrainingLesson[] = [
  {
    id: 'point-first',
    title: 'عرضك التقديمي الأول',
    minutes: 2,
    steps: [
      { text: 'اكتب هنا اسم العرض. يُحفظ كل ما تفعله تلقائيًا.', target: { selector: '#doc-title-input' } },
      {
        text: 'أضف شريحة من هنا، واختر لها تخطيطًا.',
        tab: 'الصفحة الرئيسية',
        target: { button: 'شريحة جديدة' },
      },
      {
        text: 'هذه شرائحك. انقر على واحدة لتحرّرها، أو اسحبها لتغيّر مكانها.',
        target: { selector: '.slide-list' },
      },
      {
        text: 'اختر سمة، فتتغيّر ألوان كل الشرائح وخطوطها.',
        tab: 'تصميم',
        target: { selector: '.deck-theme-row' },
      },
      {
        text: 'ابدأ العرض من هنا أو بمفتاح F5، وأنهِه بمفتاح Esc.',
        tab: 'عرض الشرائح',
        target: { button: 'من البداية' },
      },
    ],
  },
  {
    id: 'point-draw',
    title: 'الرسم والتعليق',
    minutes: 1,
    steps: [
      { text: 'اختر قلمًا وارسم على الشريحة.', tab: 'رسم', target: { selector: '.rb-panel [data-pen]' } },
      { text: 'اختر الممحاة ومرّ بها على ما تريد محوه.', tab: 'رسم', target: { button: 'ممحاة' } },
      {
        text: 'افتح التعليقات من هنا لتترك ملاحظة على الشريحة.',
        target: { selector: `.rb-tabs-end ${labelled('تعليقات')}` },
      },
    ],
  },
]
