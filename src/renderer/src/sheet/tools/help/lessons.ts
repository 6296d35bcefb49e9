// The spreadsheet's guided lessons.

import type { TrainingLesson } from '../../../help/content'

/**
 * A step points at its target in one of two ways. A `selector` is a CSS selector for an element on
 * the page. A `button` is the label of a ribbon button, with `tab` naming the tab it is on. Both
 * are matched by text that is written elsewhere: 'غامق' is the label in the Font group and 'صيغ'
 * that of the Formulas tab, so a change of wording there has to be made here too, as does a change
 * to a class or id used in a selector. `otherwise` gives the second label of a button whose
 * wording depends on the state, as with protecting and unprotecting the sheet.
 */
export const SHEET_LESSONS: readonly TrainingLesson[] = [
  {
    id: 'sheet-first',
    title: 'مصنفك الأول',
    minutes: 2,
    steps: [
      { text: 'اكتب هنا اسم المصنف. يُحفظ كل ما تفعله تلقائيًا.', target: { selector: '#doc-title-input' } },
      {
        text: 'هذه هي الورقة. انقر على خلية واكتب، ثم اضغط Enter.',
        target: { selector: '[data-pane="main"] .grid' },
      },
      { text: 'هنا عنوان الخلية النشطة. اكتب عنوانًا آخر لتنتقل إليه.', target: { selector: '.name-box' } },
      { text: 'حدد صف العناوين واجعله غامقًا من هنا.', tab: 'الصفحة الرئيسية', target: { button: 'غامق' } },
      { text: 'أضف ورقة أخرى إلى المصنف من هنا.', target: { selector: '.sheet-tabs > .icon-btn' } },
    ],
  },
  {
    id: 'sheet-formulas',
    title: 'الصيغ والجمع التلقائي',
    minutes: 2,
    steps: [
      {
        text: 'انقر تحت عمود من الأرقام، ثم اضغط هنا ليُكتب مجموعها.',
        tab: 'الصفحة الرئيسية',
        target: { button: 'جمع تلقائي' },
      },
      { text: 'تُظهر الخلية النتيجة، وهنا ترى صيغتها وتعدّلها.', target: { selector: '.bar-editor textarea' } },
      { text: 'ابحث هنا عن دوال أخرى واقرأ ما تفعله.', tab: 'صيغ', target: { button: 'إدراج دالة' } },
      {
        text: 'إذا ظهر خطأ في خلية، فهذا الزر يجده ويشرح سببه.',
        tab: 'صيغ',
        target: { button: 'تدقيق الأخطاء' },
      },
    ],
  },
  {
    id: 'sheet-data',
    title: 'من البيانات إلى جدول ومخطط',
    minutes: 3,
    steps: [
      { text: 'انقر داخل بياناتك، ثم حوّلها إلى جدول من هنا.', tab: 'إدراج', target: { button: 'جدول' } },
      { text: 'اختر من هنا مخططًا يناسب بياناتك.', tab: 'إدراج', target: { button: 'مخططات موصى بها' } },
      { text: 'لخّص القائمة الطويلة بحسب فئاتها من هنا.', tab: 'إدراج', target: { button: 'PivotTable' } },
      {
        text: 'يُظهر هذا الزر أزرار التصفية على عناوين الأعمدة، أو يزيلها.',
        tab: 'بيانات',
        target: { button: 'تصفية' },
      },
    ],
  },
  {
    id: 'sheet-together',
    title: 'العمل مع الآخرين بأمان',
    minutes: 2,
    steps: [
      { text: 'اسأل عن خلية بتعليق، دون أن تغيّر ما فيها.', tab: 'مراجعة', target: { button: 'تعليق جديد' } },
      {
        text: 'اعرف من هنا من غيّر الخلايا، وما كان فيها.',
        tab: 'مراجعة',
        target: { button: 'إظهار التغييرات' },
      },
      {
        text: 'حين تنتهي، احمِ الورقة من التغيير غير المقصود.',
        tab: 'مراجعة',
        target: { button: 'حماية الورقة', otherwise: 'إلغاء حماية الورقة' },
      },
    ],
  },
]
