// The word processor's lessons.

import type { TrainingLesson } from '../../help/content'
import { labelled } from '../../help/findTarget'

/**
 * Takes a beginner through the word processor in five short lessons, kept as plain data: nothing
 * here runs a lesson. The steps of a lesson follow the order of the work, so the mail merge starts
 * with the list of recipients and ends with making the letters. A step points at its target by a
 * CSS selector or by the Arabic name of a button, and `tab` names the tab that the target belongs
 * to. The title field, the page, the save button and the view buttons have none. The compiler
 * checks the shape of a step but not these strings, so a renamed button, tab or class has to be
 * changed here too.
 */
export const LESSONS: readonly TrainingLesson[] = [
  {
    id: 'first-document',
    title: 'مستندك الأول',
    minutes: 2,
    steps: [
      { text: 'اكتب اسم المستند هنا. به تجده في صفحة المستندات.', target: { selector: '#doc-title-input' } },
      {
        text: 'انقر على الصفحة واكتب. تتبع كل فقرة اتجاه لغتها.',
        target: { selector: '.doc-content.ProseMirror' },
      },
      { text: 'حدّد كلمة ثم اضغط هذا الزر لتصير عريضة.', tab: 'الرئيسية', target: { button: 'عريض' } },
      {
        text: 'ضع المؤشر في سطر واختر نمط عنوان من هذا المعرض.',
        tab: 'الرئيسية',
        target: { selector: '.rb-panel .style-gallery' },
      },
      {
        text: 'يُحفظ المستند في حسابك تلقائيًا. اضغط هنا لتحفظه في ملف على جهازك أيضًا.',
        target: { selector: labelled('حفظ') },
      },
    ],
  },
  {
    id: 'track-changes',
    title: 'المراجعة مع الآخرين',
    minutes: 2,
    steps: [
      {
        text: 'شغّل التعقب، فيظهر كل ما تضيفه أو تحذفه بلون مميز.',
        tab: 'مراجعة',
        target: { button: 'تعقب التغييرات' },
      },
      { text: 'حدّد نصًا واضغط هنا لتكتب تعليقًا بجانبه.', tab: 'مراجعة', target: { button: 'تعليق جديد' } },
      { text: 'ينقلك هذا الزر من تغيير إلى الذي يليه.', tab: 'مراجعة', target: { button: 'التغيير التالي' } },
      {
        text: 'اقبل التغيير ليصير جزءًا من النص، أو ارفضه بالزر المجاور.',
        tab: 'مراجعة',
        target: { button: 'قبول' },
      },
    ],
  },
  {
    id: 'mail-merge',
    title: 'رسالة واحدة لمستلمين كثيرين',
    minutes: 3,
    steps: [
      {
        text: 'ابدأ بقائمة المستلمين: اكتبها أو افتحها من ملف.',
        tab: 'مراسلات',
        target: { button: 'تحديد المستلمين' },
      },
      {
        text: 'ضع حقلًا كالاسم حيث يختلف النص من مستلم إلى آخر.',
        tab: 'مراسلات',
        target: { button: 'إدراج حقل دمج' },
      },
      { text: 'يدرج هذا الزر اسم المستلم وعنوانه كاملًا.', tab: 'مراسلات', target: { button: 'كتلة عنوان' } },
      {
        text: 'انظر إلى الرسالة كما ستصل إلى كل مستلم.',
        tab: 'مراسلات',
        target: { button: 'معاينة النتائج' },
      },
      { text: 'أخيرًا اصنع الرسائل كلها أو اطبعها.', tab: 'مراسلات', target: { button: 'إنهاء ودمج' } },
    ],
  },
  {
    id: 'contents',
    title: 'بحث بمحتويات وحواشٍ ومراجع',
    minutes: 2,
    steps: [
      {
        text: 'ضع المؤشر في أول المستند وأدرج جدولًا تلقائيًا. يُبنى من عناوينك.',
        tab: 'مراجع',
        target: { button: 'جدول المحتويات' },
      },
      {
        text: 'اضغط هنا لتكتب حاشية أسفل الصفحة. تُرقَّم الحواشي وحدها.',
        tab: 'مراجع',
        target: { button: 'إدراج حاشية سفلية' },
      },
      {
        text: 'أضف المصدر مرة واحدة، ثم استشهد به من هذه القائمة كلما احتجت.',
        tab: 'مراجع',
        target: { button: 'إدراج استشهاد' },
      },
    ],
  },
  {
    id: 'reading',
    title: 'القراءة والتنقل',
    minutes: 2,
    steps: [
      {
        text: 'يعرض هذا الزر المستند للقراءة، دون أدوات التحرير.',
        tab: 'عرض',
        target: { button: 'وضع القراءة' },
      },
      {
        text: 'هنا تختار لون الصفحة وتباعد النص بما يريح عينيك.',
        tab: 'عرض',
        target: { button: 'القارئ الشامل' },
      },
      {
        text: 'يعرض جزء التنقل عناوين المستند وصفحاته. اسحب عنوانًا لتنقل فصله كله.',
        tab: 'عرض',
        target: { selector: '[data-tour="navigation"]' },
      },
      { text: 'بهذه الأزرار تبدّل طريقة العرض من أي تبويب.', target: { selector: '.status-views' } },
    ],
  },
]
