// The gallery's templates for work.
import {
  ask,
  BLUE,
  band,
  big,
  bullets,
  doc,
  GREEN,
  GREY,
  gap,
  heading,
  numbered,
  ORANGE,
  p,
  T,
  TEAL,
  table,
  type WordTemplate,
} from './blocks'

/**
 * The whole object is built while the module loads, so its wording is settled at that moment, and
 * another language needs a fresh import. An empty array given to table is a row without words: the
 * first table has its header and one such row, the task table its header and three. The agenda
 * points are not passed through ask, so they are ordinary text rather than prompts.
 */
export const minutes: WordTemplate = {
  id: 'minutes',
  title: T('محضر اجتماع الفريق', 'Team meeting minutes'),
  description: T('جدول أعمال وقرارات ومهام', 'Agenda, decisions and tasks'),
  categories: ['business'],
  content: doc(
    p(big(T('محضر اجتماع الفريق', 'Team meeting minutes'), GREEN, '26pt')),
    table([[T('التاريخ', 'Date'), T('المكان', 'Place'), T('رئيس الاجتماع', 'Chair')], []], GREEN),
    gap,
    heading(2, T('جدول الأعمال', 'Agenda'), GREEN),
    numbered(
      T('متابعة قرارات الاجتماع السابق', 'Follow-up on the last meeting'),
      T('موضوع الاجتماع', 'Today’s topic'),
      T('ما يستجد من أعمال', 'Any other business'),
    ),
    heading(2, T('القرارات والمهام', 'Decisions and tasks'), GREEN),
    table(
      [[T('المهمة', 'Task'), T('المسؤول', 'Owner'), T('الموعد', 'Due'), T('الحالة', 'Status')], [], [], []],
      GREEN,
      '#e9f2e7',
    ),
  ),
}

/**
 * The title and the client line sit in two bands of one colour because only the second goes
 * through ask: the title stays while the client line waits to be written over. The sections follow
 * the same split, with the heading outside ask and the advice below it inside. Keep to that when
 * adding a section, or its heading becomes a prompt too. Change both band colours together.
 */
export const onePageProposal: WordTemplate = {
  id: 'one-page-proposal',
  title: T('مقترح عمل من صفحة', 'One-page business proposal'),
  description: T('الملخص والمشكلة والحل', 'Summary, problem and solution'),
  categories: ['business'],
  content: doc(
    band('#dbe9e8', [big(T('مقترح عمل', 'Business proposal'), TEAL, '24pt')]),
    ask(
      band('#dbe9e8', [
        { text: T('مقدَّم إلى: اسم العميل · التاريخ', 'Prepared for: Client name · Date'), color: '#333333' },
      ]),
    ),
    gap,
    heading(2, T('الملخص', 'Summary'), TEAL),
    ask(
      p(
        T(
          'قل في جملتين ماذا تقترح وما الذي يكسبه العميل.',
          'Say in two sentences what you propose and what the client gains.',
        ),
      ),
    ),
    heading(2, T('المشكلة', 'The problem'), TEAL),
    ask(
      p(
        T(
          'صف ما يواجهه العميل اليوم وكم يكلفه.',
          'Describe what the client faces today and what it costs them.',
        ),
      ),
    ),
    heading(2, T('الحل', 'The solution'), TEAL),
    ask(
      bullets(
        T('ما الذي ستقدمه', 'What you will deliver'),
        T('كيف ستنفذه', 'How you will do it'),
        T('متى ينتهي العمل', 'When it will be done'),
      ),
    ),
    heading(2, T('التكلفة', 'Cost'), TEAL),
    ask(p(T('اذكر السعر وما يشمله وطريقة الدفع.', 'State the price, what it includes and how it is paid.'))),
  ),
}

// Two plain spaces would be marked as a slip of the keys.
const checks = (...items: string[]) => items.map(item => p(`☐ \u00a0${item}`))

/**
 * The result of checks is an array, handed to doc as one argument beside single blocks. The three
 * groups of 3, 3 and 2 items make eight paragraphs. Their boxes are characters in the text, so the
 * document holds no list here, and ticking one means changing that character.
 */
export const trip: WordTemplate = {
  id: 'trip',
  title: T('قائمة رحلة عمل', 'Business trip checklist'),
  description: T('ما تجهزه قبل السفر', 'What to prepare before you go'),
  categories: ['business'],
  content: doc(
    p(big(T('قائمة رحلة عمل', 'Business trip checklist'), BLUE, '24pt')),
    gap,
    heading(2, T('قبل السفر بأسبوع', 'A week before'), BLUE),
    checks(
      T('حجز التذاكر والفندق', 'Book the tickets and the hotel'),
      T('التأكد من جواز السفر والتأشيرة', 'Check your passport and visa'),
      T('تأكيد مواعيد الاجتماعات', 'Confirm the meetings'),
    ),
    heading(2, T('في الحقيبة', 'In your bag'), BLUE),
    checks(
      T('الحاسوب والشواحن', 'Laptop and chargers'),
      T('أوراق العمل وبطاقات التعريف', 'Papers and business cards'),
      T('الملابس والأدوية', 'Clothes and medicines'),
    ),
    heading(2, T('بعد العودة', 'When you are back'), BLUE),
    checks(
      T('تسليم إيصالات المصاريف', 'Hand in the receipts'),
      T('إرسال رسائل الشكر والمتابعة', 'Send thanks and follow-ups'),
    ),
  ),
}

/**
 * Underscores in the text itself, so the line to write on has the same number of characters behind
 * each label, whatever the label's length.
 */
const BLANK = '____________'
/**
 * Joins everything into one string, so labels and lines share one paragraph and one formatting.
 * The labels Employee and Week give "Employee: ", the underscores, a tab, "Week: " and the
 * underscores again. The tab stands only between entries, and where the next one starts depends on
 * the tab stops.
 */
const blanks = (...labels: string[]) => p(labels.map(label => `${label}: ${BLANK}`).join('\t'))

/**
 * The rows below the header name one cell of its four and leave the others to table. The week is
 * written out as five rows, Sunday to Thursday, so other working days mean editing them here.
 * Total is a plain label: nothing in the template adds up the hours.
 */
export const timesheet: WordTemplate = {
  id: 'timesheet',
  title: T('سجل دوام', 'Time sheet'),
  description: T('ساعات الأسبوع في جدول', 'The week’s hours in a table'),
  categories: ['business'],
  content: doc(
    p(big(T('سجل دوام', 'Time sheet'), TEAL, '26pt')),
    blanks(T('الموظف', 'Employee'), T('القسم', 'Department'), T('الأسبوع', 'Week')),
    table(
      [
        [T('اليوم', 'Day'), T('الحضور', 'In'), T('الانصراف', 'Out'), T('الساعات', 'Hours')],
        [T('الأحد', 'Sunday')],
        [T('الإثنين', 'Monday')],
        [T('الثلاثاء', 'Tuesday')],
        [T('الأربعاء', 'Wednesday')],
        [T('الخميس', 'Thursday')],
        [T('المجموع', 'Total')],
      ],
      TEAL,
      '#dff1f0',
    ),
    gap,
    blanks(T('توقيع الموظف', 'Employee’s signature'), T('توقيع المدير', 'Manager’s signature')),
  ),
}

/**
 * Label and placeholder are separate runs so that a prompt can cover the second alone: the test
 * with "Date:" and " Day and month" finds just "Day and month". The space belongs to the second
 * run, which therefore holds a character even without a placeholder, and ProseMirror allows no
 * empty text nodes.
 */
const labelled = (label: string, placeholder = '') => p([{ text: `${label}:`, b: true }, ` ${placeholder}`])

/**
 * To and From have a placeholder and go through ask. Date and Subject have none, so there is
 * nothing to write over and they stay outside it. The category names must match ids in
 * WORD_CATEGORIES, here two of them.
 */
export const memo: WordTemplate = {
  id: 'memo',
  title: T('مذكرة داخلية', 'Memo'),
  description: T('إلى ومن والموضوع', 'To, from and subject'),
  categories: ['business', 'letters'],
  content: doc(
    band('#fbe7c6', [big(T('مذكرة', 'Memo'), ORANGE, '40pt')]),
    gap,
    ask(
      labelled(T('إلى', 'To'), T('اسم المستلم', 'Recipient’s name')),
      labelled(T('من', 'From'), T('اسمك', 'Your name')),
    ),
    labelled(T('التاريخ', 'Date')),
    labelled(T('الموضوع', 'Subject')),
    gap,
    ask(
      p(
        T(
          'اكتب نص المذكرة هنا، وابدأ بأهم ما فيها.',
          'Write the memo here, starting with what matters most.',
        ),
      ),
    ),
  ),
}

/**
 * Listed under resumes and letters, not under business. The closing "Sincerely," is outside ask
 * because it is meant to be sent as it stands, while the advice in the body must be replaced. The
 * name is asked for twice, at the head and at the end, as two separate prompts that nothing here
 * ties together.
 */
export const coverLetter: WordTemplate = {
  id: 'cover-letter',
  title: T('رسالة تقديم لوظيفة', 'Cover letter'),
  description: T('ترافق سيرتك الذاتية', 'To go with your resume'),
  categories: ['resumes', 'letters'],
  content: doc(
    ask(
      p(big(T('اسمك الكامل', 'Your full name'), BLUE, '24pt')),
      p({ text: T('المدينة · رقم الهاتف · البريد الإلكتروني', 'City · Phone · E-mail'), color: GREY }),
    ),
    gap,
    ask(
      p(T('التاريخ', 'Date')),
      p(T('إلى مسؤول التوظيف في (اسم الشركة)،', 'To the hiring manager at (company name),')),
    ),
    gap,
    ask(
      p(
        T(
          'اذكر الوظيفة التي تتقدم إليها وكيف علمت بها.',
          'Name the job you are applying for and how you heard of it.',
        ),
      ),
      p(
        T(
          'اشرح لماذا تناسبها، بمثال أو مثالين من خبرتك.',
          'Explain why you suit it, with an example or two from your experience.',
        ),
      ),
      p(
        T(
          'اشكر القارئ على وقته، واطلب موعدًا للمقابلة.',
          'Thank the reader for their time, and ask for an interview.',
        ),
      ),
    ),
    gap,
    p(T('مع خالص التقدير،', 'Sincerely,')),
    ask(p(T('اسمك', 'Your name'))),
  ),
}
